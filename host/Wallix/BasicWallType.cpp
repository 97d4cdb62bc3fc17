/*
 * Builds a wall type around a one-layer compound structure, and leaves the type untouched when its
 * function is set to the value it already has.
 */
#include "Wallix/BasicWallType.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/BuiltInIds.h"

A_CLASS_DEF(BasicWallType, HostObjAttr, A_CREATE)
A_FIELDS(BasicWallType, 1, A_F(m_function))

BasicWallType::BasicWallType(ADocument* doc, double width, WallFunction::Enum function)
    : HostObjAttr(doc), m_function(function) {
    setCategoryId(OST_Walls);
    CompoundStructure structure;
    // The single layer is a core layer, so neither side has shell layers.
    structure.getLayersForWrite().push_back({width, ElementId(), true, false});
    setCompoundStructure(structure);
}

void BasicWallType::setFunction(WallFunction::Enum function) {
    if (function == m_function)
        return;
    preTouch();
    m_function = function;
}
