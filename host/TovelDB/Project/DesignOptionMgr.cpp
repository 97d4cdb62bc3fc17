#include "TovelDB/Project/DesignOptionMgr.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(DesignOptionMgr, AppInfo, A_CREATE)
A_FIELDS(DesignOptionMgr, 1)
