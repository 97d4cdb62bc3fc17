// A family document with two planes, a level, and a board between the planes that is 3 wide, 2 deep and 1 high.
#pragma once
#include "tests/Family/FurnitureFamily.h"

struct BoardFamily : FurnitureFamily {
    RefPlane* left = nullptr;
    RefPlane* right = nullptr;
    Level* floor = nullptr;
    VarSketch* sketch = nullptr;
    ExtrusionElem* board = nullptr;

    BoardFamily() {
        change([&] {
            table->addUserParam(FURNITURE_WIDTH, 3.0);
            table->addUserParam(FURNITURE_HEIGHT, 1.0);
            left = addPlane(0, 0);
            right = addPlane(0, 3);
            floor = addLevel(0);
            sketch = addSketch(addSketchPlane(floor), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
            addDimension(left, sketch->getCurveElem(3), {1, 0, 0}, sketch, true);
            addDimension(right, sketch->getCurveElem(1), {1, 0, 0}, sketch, true);
            board = ExtrusionElem::create(&doc, sketch, 0, 1);
        });
    }
    // Labels the distance between two references with the parameter.
    void label(const GeomRef& first, const GeomRef& second, const XYZ& dir, const XYZ& normal, ElementId param) {
        change([&] {
            LinearConstraint* dimension = LinearConstraint::create(&doc, {first, second}, dir, normal, ElementId());
            ASSERT_TRUE(dimension);
            dimension->setSegParamId(evaluator, 0, param);
        });
    }
    Err set(ElementId param, double value) {
        Err result = Err_Success;
        const Err commit = change([&] { result = table->setValue(param, value); });
        return result == Err_Success ? commit : result;
    }
};
