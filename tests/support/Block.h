// The solid used in test content: an upright block whose faces get their ids from the step that creates it.
#pragma once

#include "Formex/CurveTools.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"

inline Owner<Geometry> makeBlock(GeomGenerator* generator, const XYZ& from, const XYZ& to) {
    OwnerArr<CurveLoop> loops;
    loops.append(makePolygon({{from.x, from.y, 0}, {to.x, from.y, 0}, {to.x, to.y, 0}, {from.x, to.y, 0}}));
    Owner<Geometry> solid(new Geometry);
    solid->setGenerator(generator);
    extrudeLoops(solid.get(), loops, {0, 0, 1}, from.z, to.z);
    return solid;
}
