/*
 * Registers the class for creation, with the centre line as its field.
 */
#include "TovelDB/Helpers/DesignPropertyManager.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(DesignPropertyManager, AObject, A_CREATE)
A_FIELDS(DesignPropertyManager, 1, A_F(m_centerLineId))

DesignPropertyManager::~DesignPropertyManager() = default;
