// The solid of test content: an upright block, with faces named by the step that makes it.
#pragma once

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Pictal/GLine.h"

inline Owner<Geometry> makeBlock(GeomGenerator* generator, const XYZ& from, const XYZ& to) {
    const XYZ corners[] = {{from.x, from.y, 0}, {to.x, from.y, 0}, {to.x, to.y, 0}, {from.x, to.y, 0}};
    Owner<CurveLoop> loop(new CurveLoop);
    for (int i = 0; i < 4; ++i) {
        Owner<GCurve> side(new GLine(corners[i], corners[(i + 1) % 4]));
        side->setTag(i);
        loop->append(std::move(side));
    }
    OwnerArr<CurveLoop> loops;
    loops.append(std::move(loop));
    Owner<Geometry> solid(new Geometry);
    solid->setGenerator(generator);
    extrudeLoops(solid.get(), loops, {0, 0, 1}, from.z, to.z);
    return solid;
}
