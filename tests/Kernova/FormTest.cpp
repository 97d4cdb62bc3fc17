#include "Kernova/FamMoveRestrictions.h"
#include "Kernova/GeomCombination.h"
#include "Kernova/SweepElem.h"
#include "Kernova/Text3dElem.h"
#include "Ostrel/Matrix.h"
#include "TovelDB/CopyElementsInPlace.h"
#include "TovelDB/MoveHelper.h"
#include "TovelDB/RegenerateOptions.h"
#include "World.h"

#include <cmath>

TEST_F(World, FormStandsOnItsLevelAndItsTieToItIsNotCountedTwice) {
    Level* lower = nullptr;
    Level* upper = nullptr;
    SketchPlane* plane = nullptr;
    ExtrusionElem* column = nullptr;
    change([&] {
        lower = addLevel(0);
        upper = addLevel(9);
        plane = addSketchPlane(lower);
        column = ExtrusionElem::create(&doc, addSketch(plane, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 10);
    });
    EXPECT_NEAR(volumeOf(column), 10, 1e-9);

    change([&] {
        lower->setElevation_(10);
        upper->setElevation_(20);
    });
    Outline box;
    ASSERT_TRUE(column->getBBox(&box));
    EXPECT_NEAR(box.getMin().z, 10, 1e-9);
    EXPECT_NEAR(box.getMax().z, 20, 1e-9);
    EXPECT_NEAR(volumeOf(column), 10, 1e-9);

    EXPECT_FALSE(plane->planeRefCanMoveAlongNorm_());
    FamMoveRestrictions restrictions;
    XYZ normal;
    ASSERT_EQ(plane->getNormFromPlaneRef(&normal), Err_Success);
    restrictions.addRestriction(normal, lower->getId());
    restrictions.addRestriction(normal, ElementId());
    Matrix basis;
    restrictions.computeBasis(&basis);
    EXPECT_EQ(basis.numRows(), 1);
    EXPECT_TRUE(vecAlmostEqual(projectPerpToBasis(basis, {3, 4, 10}), {3, 4, 0}));
}

TEST_F(World, FormFollowsThePlanesThatItsSketchIsLockedTo) {
    RefPlane* right = nullptr;
    VarSketch* sketch = nullptr;
    ExtrusionElem* form = nullptr;
    LinearConstraint* width = nullptr;
    change([&] {
        RefPlane* left = addPlane(0, 0);
        right = addPlane(0, 3);
        sketch = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
        addDimension(left, sketch->getCurveElem(3), {1, 0, 0}, sketch, true);
        addDimension(right, sketch->getCurveElem(1), {1, 0, 0}, sketch, true);
        width = addDimension(left, right, {1, 0, 0}, nullptr, false);
        form = ExtrusionElem::create(&doc, sketch, 0, 1);
    });
    EXPECT_NEAR(volumeOf(form), 6, 1e-9);
    EXPECT_DOUBLE_EQ(valueOf(width), 3);

    change([&] { move(right, {2, 0, 0}); });
    EXPECT_NEAR(sketch->getCurveElem(1)->getCurve()->getEnd(0).x, 5, 1e-9);
    EXPECT_NEAR(valueOf(width), 5, 1e-9);
    EXPECT_NEAR(volumeOf(form), 10, 1e-9);

    doc.getTransactions().undo();
    EXPECT_NEAR(volumeOf(form), 6, 1e-9);
    EXPECT_DOUBLE_EQ(valueOf(width), 3);
}

// The sketch moves the line, nobody else does: whoever reads it has to notice.
TEST_F(World, WhatStandsOnASideFollowsTheDimensionsOfTheForm) {
    RefPlane* right = nullptr;
    ExtrusionElem* knob = nullptr;
    LinearConstraint* distance = nullptr;
    GeomRef side;
    change([&] {
        right = addPlane(0, 3);
        VarSketch* sketch = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
        addDimension(right, sketch->getCurveElem(1), {1, 0, 0}, sketch, true);
        const ExtrusionElem* form = ExtrusionElem::create(&doc, sketch, 0, 1);
        doc.regenerate(RegenerateOptions("Form"));
        side = GeomRef(form->getId(), form->getSideFaceId(sketch->getTagOfCurveElement(sketch->getCurveElemId(1))));
        auto* plane = draw(new SketchPlane(&doc, newGeomOnPlaneRef(side), ElementId()));
        knob = ExtrusionElem::create(&doc, addSketch(plane, {{3, 0, 0}, {3, 1, 0}, {3, 1, 1}, {3, 0, 1}}), 0, 1);
        distance = LinearConstraint::create(&doc, {refTo(addPlane(0, -1)), side}, {1, 0, 0}, {0, 0, 1});
    });
    change([&] { move(right, {2, 0, 0}); });
    Outline box;
    ASSERT_TRUE(knob->getBBox(&box));
    EXPECT_NEAR(box.getMin().x, 5, 1e-9);
    EXPECT_NEAR(valueOf(distance), 6, 1e-9);
}

TEST_F(World, SketchMovesAsAWholeWhenOneLineIsDragged) {
    VarSketch* sketch = nullptr;
    change([&] { sketch = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}}); });
    change([&] { move(sketch->getCurveElem(1), {1, 0, 0}); });
    EXPECT_TRUE(vecAlmostEqual(sketch->getCurveElem(0)->getCurve()->getEnd(1), {4, 0, 0}));
    EXPECT_TRUE(vecAlmostEqual(sketch->getCurveElem(2)->getCurve()->getEnd(0), {4, 2, 0}));
    EXPECT_TRUE(vecAlmostEqual(sketch->getCurveElem(3)->getCurve()->getEnd(0), {0, 2, 0}));
}

TEST_F(World, OpenSketchLeavesTheLastGoodForm) {
    VarSketch* sketch = nullptr;
    ExtrusionElem* form = nullptr;
    change([&] {
        sketch = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
        form = ExtrusionElem::create(&doc, sketch, 0, 1);
    });
    change([&] { doc.deleteElementAndChildren(sketch->getCurveElemId(2)); });
    EXPECT_FALSE(sketch->isResultGood());
    EXPECT_NEAR(volumeOf(form), 6, 1e-9);
}

TEST_F(World, CombinationUnitesSolidsAndTakesVoidsAway) {
    const auto box = [&](double from, double to, bool isVoid) {
        return ExtrusionElem::create(
            &doc, addSketch(addSketchPlane(addLevel(0)), {{from, 0, 0}, {to, 0, 0}, {to, 1, 0}, {from, 1, 0}}), 0, 1,
            isVoid);
    };
    GeomCombination* whole = nullptr;
    ExtrusionElem* hole = nullptr;
    change([&] {
        hole = box(0.5, 1, true);
        whole = GeomCombinationUtils::onTwoPrimitives(box(0, 2, false), box(1, 4, false));
        ASSERT_TRUE(whole);
        EXPECT_EQ(GeomCombinationUtils::onPrimAndCombination(hole, whole), Err_Success);
        EXPECT_FALSE(GeomCombinationUtils::onTwoPrimitives(hole, box(7, 8, false)));  // it belongs to the first
    });
    EXPECT_NEAR(volumeOf(whole), 3.5, 1e-9);
    change([&] { move(hole->getSketch()->getCurveElem(1), {1, 0, 0}); });
    EXPECT_NEAR(volumeOf(whole), 2.5, 1e-9);
    change([&] { doc.deleteElementAndChildren(hole->getId()); });
    EXPECT_NEAR(volumeOf(whole), 4, 1e-9);

    kvo::Map<ElementId, ElementId> copies;
    change([&] { EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {whole->getId()}, &copies), Err_Success); });
    const auto* copy = doc.getElementAs<GeomCombination>(copies[whole->getId()]);
    const ElementId first = whole->getFirstSolid()->getId(), copyOfFirst = copy->getFirstSolid()->getId();
    EXPECT_EQ(copyOfFirst, copies[first]) << "a copy has members of its own";
    EXPECT_EQ(GeomCombination::getContainingGeomCombination(copy->getFirstSolid()), copy);
    copies.clear();
    change([&] { EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {first}, &copies), Err_Success); });
    EXPECT_FALSE(GeomCombination::getContainingGeomCombination(doc.getElement(copies[first])));
}

TEST_F(World, SweepFollowsItsPathAndItsProfile) {
    SweepElem* rail = nullptr;
    VarSketch* path = nullptr;
    change([&] {
        path = draw(new VarSketch(&doc, addSketchPlane(addLevel(0))->getId()));
        path->addCurve(Owner<GCurve>(new GLine({0, 0, 0}, {6, 0, 0})));
        VarSketch* profile = addSketch(addSketchPlane(addPlane(0, 3)), {{3, 0, 0}, {3, 1, 0}, {3, 1, 2}, {3, 0, 2}});
        VarSketch* along = addSketch(addSketchPlane(addPlane(1, 0)), {{0, 0, 0}, {1, 0, 0}, {1, 0, 2}, {0, 0, 2}});
        EXPECT_FALSE(SweepElem::create(&doc, path, along));  // it must stand square on the path
        rail = SweepElem::create(&doc, path, profile);
        ASSERT_TRUE(rail);
    });
    EXPECT_NEAR(volumeOf(rail), 12, 1e-9);
    change([&] { path->getCurveElem(0)->setCurve(Owner<GCurve>(new GLine({0, 0, 0}, {9, 0, 0}))); });
    EXPECT_NEAR(volumeOf(rail), 18, 1e-9);
    const auto expectBox = [&](const XYZ& min, const XYZ& max) {
        Outline box;
        rail->getBBox(&box);
        EXPECT_LT(vecDist(box.getMin(), min) + vecDist(box.getMax(), max), 1e-9);
    };
    expectBox({0, 0, 0}, {9, 1, 2});
    change([&] { move(rail, {4, 5, 6}); });
    expectBox({4, 5, 6}, {13, 6, 8});
    const GLine upright({0, 0, 0}, {0, 0, 1});
    change([&] { EXPECT_EQ(rotateElements(&doc, {rail->getId()}, upright, std::acos(0.0)), Err_Success); });
    expectBox({-6, 4, 6}, {-5, 13, 8});
}

TEST_F(World, LetteringStandsOutOfItsPlane) {
    Text3dElem* text = nullptr;
    RefPlane* wall = nullptr;
    change([&] {
        wall = addPlane(1, 2);
        const SketchPlane* plane = addSketchPlane(wall);
        EXPECT_FALSE(Text3dElem::create(&doc, plane, {0, 2, 0}, " ", 10, 1)) << "nothing to see";
        text = Text3dElem::create(&doc, plane, {0, 2, 0}, "I", 10, 2);
    });
    EXPECT_NEAR(volumeOf(text), 2 * 15.2, 1e-9);
    change([&] { move(wall, {0, 3, 0}); });
    Outline box;
    text->getBBox(&box);
    EXPECT_NEAR(std::min(std::abs(box.getMin().y - 5), std::abs(box.getMax().y - 5)), 0, 1e-9);

    change([&] { EXPECT_EQ(text->setText("Width = 2.4/3 (max)\nL-X"), Err_Success); });
    EXPECT_TRUE(text->getGeometry()->validate());
    const double volume = volumeOf(text);
    const GLine axis({0, 0, 0}, {1, 0, 0});
    change([&] { EXPECT_EQ(rotateElements(&doc, {text->getId()}, axis, 1), Err_Success); });
    EXPECT_NEAR(volumeOf(text), volume, 1e-9);
    change([&] { EXPECT_EQ(text->setDepth(-1), Err_InvalidInput); });
    EXPECT_TRUE(doc.getTransactions().undo());
}
