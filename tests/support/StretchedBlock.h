// The solid of most furniture in the tests: a block on the ground whose width is a parameter.
#pragma once

#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"

// From the origin to `size`, or raised by `height`. Call this while drawing the family.
inline ExtrusionElem* drawStretched(Drawing* author, ElementId width, const XYZ& size, double height = 0) {
    const RefPlane *left = author->addPlane(0, 0), *right = author->addPlane(0, size.x);
    VarSketch* outline = author->addSketch(author->addSketchPlane(author->addLevel(0)),
                                           {{0, 0, 0}, {size.x, 0, 0}, {size.x, size.y, 0}, {0, size.y, 0}});
    author->addDimension(left, outline->getCurveElem(3), {1, 0, 0}, outline, true);
    author->addDimension(right, outline->getCurveElem(1), {1, 0, 0}, outline, true);
    author->addDimension(left, right, {1, 0, 0})->setSegParamId(author->evaluator, 0, width);
    return ExtrusionElem::create(author->paper, outline, height, height + size.z);
}
