#include "TovelDB/Project/PreviewTempElementsTracking.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(PreviewTempElementsTracking, AppInfo, A_CREATE)
A_FIELDS(PreviewTempElementsTracking, 0)
