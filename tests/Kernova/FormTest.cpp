/*
 * Checks that extrusions, sweeps, combinations and texts follow the sketches, planes and levels
 * they are built on. The tests draw a form in one change, edit what it depends on, and then
 * compare its volume or bounding box with a value worked out by hand. Forms are rebuilt from their
 * sketches when a change ends, so most checks stand after it. An edit that gives no valid form
 * leaves the last valid one in place, and the document's failures tell whether the user was shown
 * a message. As elsewhere, getCurveElem(i) is the line that starts at corner i of an outline.
 */
#include "Formex/Plane.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/FamilyContent/FamMoveRestrictions.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Forms/SweepElem.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Ostrel/Matrix.h"
#include "Pictal/GArc.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "World.h"

#include <cmath>

TEST_F(World, FormFollowsItsLevelWithoutBeingMovedTwice) {
    Level* lower = nullptr;
    Level* upper = nullptr;
    SketchPlane* plane = nullptr;
    ExtrusionElem* column = nullptr;
    change([&] {
        lower = addLevel(0);
        upper = addLevel(9);
        plane = addSketchPlane(lower);
        // The column is 1 x 1 x 10 and stands on the lower level, so its volume is 10 at any
        // height.
        column = ExtrusionElem::create(&doc, addSketch(plane, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 10);
    });
    const Owner<ADocument> opened = reopen();
    // The second round shows that the links from level to plane to sketch to form are also there
    // after saving and reopening.
    for (ADocument* document : {&doc, opened.get()}) {
        const auto expectFrom = [&](double height) {
            Outline box;
            const Element* form = document->getElement(column->getId());
            // ASSERT_TRUE leaves only this lambda; the test itself goes on after it.
            ASSERT_TRUE(form->getBBox(&box));
            EXPECT_NEAR(box.getMin().z, height, 1e-9);
            EXPECT_NEAR(box.getMax().z, height + 10, 1e-9);
            EXPECT_NEAR(volumeOf(form), 10, 1e-9);
        };
        expectFrom(0);
        // The column must now reach from 10 to 20. If it followed its level and were also moved
        // with its sketch, it would reach from 20 to 30. Both levels change together, because the
        // lower one passes the upper one's old height of 9.
        changeIn(document, [&] {
            document->getElementAs<Level>(lower->getId())->setElevation_(10);
            document->getElementAs<Level>(upper->getId())->setElevation_(20);
        });
        expectFrom(10);
        ASSERT_TRUE(document->getTransactions().undo());
        expectFrom(0);
        ASSERT_TRUE(document->getTransactions().redo());
    }

    // The plane belongs to a level, so it can't be moved along its own normal.
    EXPECT_FALSE(plane->planeRefCanMoveAlongNorm_());
    FamMoveRestrictions restrictions;
    XYZ normal;
    ASSERT_EQ(plane->getNormFromPlaneRef(&normal), Err_Success);
    // The same normal is added twice, once for the level and once without an element. The second
    // adds no new direction, so the basis has one row.
    restrictions.addRestriction(normal, lower->getId());
    restrictions.addRestriction(normal, ElementId());
    Matrix basis;
    restrictions.computeBasis(&basis);
    EXPECT_EQ(basis.numRows(), 1);
    // Only the part along the restricted normal is removed: (3, 4, 10) loses its z and becomes (3,
    // 4, 0).
    EXPECT_TRUE(vecAlmostEqual(projectPerpToBasis(basis, {3, 4, 10}), {3, 4, 0}));
}

// Moves a plane during the regeneration, like the solver of a family, and records the value that a dimension has then.
class MovePlaneStep : public RegenStep {
public:
    // The step is registered under the plane's own atom. The pointer read is kept and written to
    // later, so its target must outlive the regeneration.
    MovePlaneStep(ElementId plane, const XYZ& way, ElementId dimension, double* read)
        : RegenStep(AtomType::DatumPlane, plane), m_way(way), m_dimensionId(dimension), m_read(read) {}
    // Called in two ways: with an array it is asked for the atoms it must wait for and names none,
    // and without one it does its work.
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        if (parents)
            return Err_Success;
        // The value is read before the plane moves, since the test is about what a solver finds at
        // that moment.
        ElementEvaluator evaluator;
        *m_read = doc->getElementAs<Dimension>(m_dimensionId)->getSegValue(evaluator, 0);
        return doc->getElement(getElementId())->move(m_way.data(), nullptr);
    }

private:
    XYZ m_way;
    ElementId m_dimensionId;
    double* m_read;
};

TEST_F(World, FormFollowsThePlanesThatItsSketchIsLockedTo) {
    RefPlane* right = nullptr;
    VarSketch* sketch = nullptr;
    ExtrusionElem* form = nullptr;
    LinearConstraint* width = nullptr;
    change([&] {
        RefPlane* left = addPlane(0, 0);
        right = addPlane(0, 3);
        sketch = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
        // Each of these two locks holds a side of the outline on a plane at distance 0, while the
        // width between the planes is neither locked nor part of the sketch.
        addDimension(left, sketch->getCurveElem(3), {1, 0, 0}, sketch, true);
        addDimension(right, sketch->getCurveElem(1), {1, 0, 0}, sketch, true);
        width = addDimension(left, right, {1, 0, 0}, nullptr, false);
        form = ExtrusionElem::create(&doc, sketch, 0, 1);
    });
    const Owner<ADocument> opened = reopen();
    for (ADocument* document : {&doc, opened.get()}) {
        // The outline starts at x = 0 and is 2 deep and 1 high, so its volume is 2 * x: 6 at first
        // and 10 once the right plane is at 5.
        const auto expectWidth = [&](double x) {
            const auto* line = document->getElementAs<CurveElem>(sketch->getCurveElemId(1));
            EXPECT_NEAR(line->getCurve()->getEnd(0).x, x, 1e-9);
            EXPECT_NEAR(valueOf(document->getElementAs<Dimension>(width->getId())), x, 1e-9);
            EXPECT_NEAR(volumeOf(document->getElement(form->getId())), 2 * x, 1e-9);
        };
        expectWidth(3);
        // Starts at 0 so that the 3 expected below also proves that the step was run.
        double read = 0;
        changeIn(document, [&] {
            document->addStepIfConsistent(new MovePlaneStep(right->getId(), {2, 0, 0}, width->getId(), &read));
        });
        // The plane ends at 5, but the step must have seen the width from before the move.
        EXPECT_DOUBLE_EQ(read, 3) << "the solver reads its targets before they are measured anew";
        expectWidth(5);
        ASSERT_TRUE(document->getTransactions().undo());
        expectWidth(3);
    }
}

// Only the sketch moves the line, and elements that depend on it must notice.
TEST_F(World, FormOnASideFaceFollowsThatFace) {
    RefPlane* right = nullptr;
    ExtrusionElem* knob = nullptr;
    LinearConstraint* distance = nullptr;
    GeomRef side;
    change([&] {
        right = addPlane(0, 3);
        VarSketch* sketch = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
        addDimension(right, sketch->getCurveElem(1), {1, 0, 0}, sketch, true);
        const ExtrusionElem* form = ExtrusionElem::create(&doc, sketch, 0, 1);
        // The form must have its faces before a plane can be put on one of them, so it is built
        // here and not only at the end of the change.
        doc.regenerate(RegenerateOptions("Form"));
        // The face is found through the tag of the line it was extruded from, not through its
        // position, so the reference still fits after the line has moved.
        side = GeomRef(form->getId(), form->getSideFaceId(sketch->getTagOfCurveElement(sketch->getCurveElemId(1))));
        auto* plane = draw(new SketchPlane(&doc, newGeomOnPlaneRef(side), ElementId()));
        knob = ExtrusionElem::create(&doc, addSketch(plane, {{3, 0, 0}, {3, 1, 0}, {3, 1, 1}, {3, 0, 1}}), 0, 1);
        // Measures from the plane at -1 to the side face at 3, which is 4 to begin with.
        distance = LinearConstraint::create(&doc, {refTo(addPlane(0, -1)), side}, {1, 0, 0}, {0, 0, 1});
    });
    // Only the plane is moved. The line follows its lock, the face follows the line, and the
    // knob's sketch plane follows the face: the knob begins at 3 + 2 = 5, and the distance is 5 +
    // 1 = 6.
    change([&] { move(right, {2, 0, 0}); });
    Outline box;
    ASSERT_TRUE(knob->getBBox(&box));
    EXPECT_NEAR(box.getMin().x, 5, 1e-9);
    EXPECT_NEAR(valueOf(distance), 6, 1e-9);
}

TEST_F(World, SketchStaysClosedWhenOneLineIsDragged) {
    VarSketch* sketch = nullptr;
    change([&] { sketch = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}}); });
    // The neighbors are stretched to meet the moved line at x = 4, while the left line opposite
    // keeps its place.
    change([&] { move(sketch->getCurveElem(1), {1, 0, 0}); });
    EXPECT_TRUE(vecAlmostEqual(sketch->getCurveElem(0)->getCurve()->getEnd(1), {4, 0, 0}));
    EXPECT_TRUE(vecAlmostEqual(sketch->getCurveElem(2)->getCurve()->getEnd(0), {4, 2, 0}));
    EXPECT_TRUE(vecAlmostEqual(sketch->getCurveElem(3)->getCurve()->getEnd(0), {0, 2, 0}));
}

// The sides beside it keep their lines, at any angle. The outline is a trapezium, with sharp or rounded corners.
TEST_F(World, DraggingASideOnlyResizesItsNeighbors) {
    // The corners (0, 0), (8, 0), (5, 3) and (3, 3) enclose (8 + 2) / 2 * 3 = 15, and the height
    // is 1, so areas and volumes are equal.
    for (const bool isRounded : {false, true}) {
        SCOPED_TRACE(isRounded);
        ExtrusionElem* board = nullptr;
        CurveElem *bottom = nullptr, *right = nullptr, *top = nullptr, *rounding = nullptr;
        change([&] {
            VarSketch* outline = draw(new VarSketch(&doc, addSketchPlane(addLevel(0))->getId()));
            const auto addLine = [&](const XYZ& from, const XYZ& to) {
                return outline->addCurve(Owner<GCurve>(new GLine(from, to)));
            };
            // The rounding at (8, 0) has a radius of 1, and touches lines that meet at 45 degrees.
            const double cut = isRounded ? 1 + std::sqrt(2) : 0, unit = std::sqrt(0.5);
            // The arc touches both lines at a distance of 1 / tan(22.5 degrees) = 1 + sqrt(2) from
            // the corner, which is the cut. One end lies that far back along the bottom, the other
            // as far up the slanted side. With a cut of 0 both are the corner itself.
            const XYZ start(8 - cut, 0, 0), end(8 - unit * cut, unit * cut, 0), center(8 - cut, 1, 0);
            bottom = addLine({0, 0, 0}, start);
            if (isRounded)
                rounding =
                    outline->addCurve(Owner<GCurve>(GArc::throughPoints(start, center + XYZ(1, 0, 0), end).release()));
            right = addLine(end, {5, 3, 0});
            top = addLine({5, 3, 0}, {3, 3, 0});
            addLine({3, 3, 0}, {0, 0, 0});
            board = ExtrusionElem::create(&doc, outline, 0, 1);
        });
        // What the rounding takes away: 0 for the sharp corner, about 1.236 for the round one. It
        // stays the same while the radius and the angle do, so it can be subtracted from each
        // expected area.
        const double cutOff = 15 - volumeOf(board);
        const auto dragTo = [&](CurveElem* side, const XYZ& way, double area) {
            change([&] { move(side, way); });
            EXPECT_NEAR(volumeOf(board), area - cutOff, 1e-9) << way.x << ", " << way.y;
        };
        // At y = 2 the slanted sides are 4 apart, and (8 + 4) / 2 * 2 = 12.
        dragTo(top, {0, -1, 0}, 12);
        dragTo(top, {2, 1, 0}, 15);  // it can't move along itself
        // At y = -1 the sides have spread to -1 and 9, so the area is (10 + 2) / 2 * 4 = 24.
        dragTo(bottom, {0, -1, 0}, 24);
        dragTo(bottom, {0, 1, 0}, 15);
        // Two neighbors move in one change, and their common corner must obey both. The right side
        // now meets the bottom at x = 10, and at y = 4 the sides are at 4 and 6, which leaves a
        // top of 2.
        change([&] {
            move(right, {2, 0, 0});
            move(top, {0, 1, 0});
        });
        EXPECT_NEAR(volumeOf(board), 0.5 * (10 + 2) * 4 - cutOff, 1e-9);
        // The arc must be shifted along with its lines, not stretched.
        if (isRounded)
            EXPECT_NEAR(asKindOf<GArc>(rounding->getCurve())->getRadius(), 1, 1e-9);
        EXPECT_TRUE(doc.getFailures()->getShown().empty());
    }
}

// Nothing holds the rounded ends along the sides.
TEST_F(World, DraggingASideOfASlotOnlyMakesItWider) {
    for (const int side : {0, 1}) {
        const ExtrusionElem* slot = nullptr;
        change([&] {
            VarSketch* outline = draw(new VarSketch(&doc, addSketchPlane(addLevel(0))->getId()));
            CurveElem* sides[2];
            for (const int i : {0, 1}) {
                // For i = 0 this gives the lower side from (0, 0) to (10, 0) and a half circle out
                // to x = 12; for i = 1 the upper side from (10, 4) back to (0, 4) and one out to x
                // = -2. The end of each piece is the start of the next, so the outline is closed.
                const double x = 10 * i, y = 4 * i, out = i ? -2 : 12;
                const XYZ start(x, y, 0), end(10 - x, y, 0), next(10 - x, 4 - y, 0);
                sides[i] = outline->addCurve(Owner<GCurve>(new GLine(start, end)));
                outline->addCurve(Owner<GCurve>(GArc::throughPoints(end, {out, 2, 0}, next).release()));
            }
            slot = ExtrusionElem::create(&doc, outline, 0, 1);
            // The side goes 2 outwards and 1 along itself. Only the first counts: the slot is then
            // 6 wide, the ends have a radius of 3 instead of 2, and they reach from -3 to 13. If
            // the 1 counted, they would lie off center.
            move(sides[side], {1, side ? 2.0 : -2.0, 0});
        });
        Outline box;
        ASSERT_TRUE(slot->getBBox(&box));
        EXPECT_NEAR(box.getMin().x, -3, 1e-6) << side;
        EXPECT_NEAR(box.getMax().x, 13, 1e-6) << side;
    }
}

TEST_F(World, ASideThatIsDraggedOntoAnotherStaysWhereItWas) {
    ExtrusionElem* board = nullptr;
    change([&] {
        board = ExtrusionElem::create(
            &doc, addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}}), 0, 1);
    });
    // The front side would land on the back one at y = 2 and leave no area, so the move is given
    // up and one message is shown.
    change([&] { move(board->getSketch()->getCurveElem(0), {0, 2, 0}); });
    EXPECT_EQ(doc.getFailures()->getShown().size(), 1u);
    // The later drag shows where the front side is: 4 x 2 x 1 = 8 is right only if it went back to
    // y = 0.
    change([&] { move(board->getSketch()->getCurveElem(1), {1, 0, 0}); });
    EXPECT_NEAR(volumeOf(board), 8, 1e-9);
}

TEST_F(World, SketchStaysConnectedAfterACornerIsCutOff) {
    // The board has a volume of 80. A stepped cut takes out 4 x 2 = 8 and leaves 72; a slanted one
    // takes out half of that and leaves 76.
    for (const bool isStepped : {false, true}) {
        SCOPED_TRACE(isStepped);
        ExtrusionElem* board = nullptr;
        change([&] {
            board = ExtrusionElem::create(
                &doc, addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {10, 0, 0}, {10, 8, 0}, {0, 8, 0}}), 0, 1);
        });
        const double left = isStepped ? 72 : 76;
        change([&] {
            Sketch* outline = board->getSketch();
            CurveElem *front = outline->getCurveElem(0), *right = outline->getCurveElem(1);
            // The outline is open from here until the two new lines have been added, so all four
            // edits must be in one change.
            front->getCurveDriverForWrite()->setLineEnd(front, 1, {6, 0, 0});
            right->getCurveDriverForWrite()->setLineEnd(right, 0, {10, 2, 0});
            // In the slanted case (8, 1) lies halfway between (6, 0) and (10, 2). The two new
            // lines then run in the same direction, so where they meet can't be found by crossing
            // them.
            const XYZ inner = isStepped ? XYZ(6, 2, 0) : XYZ(8, 1, 0);
            outline->addCurve(Owner<GCurve>(new GLine({6, 0, 0}, inner)));
            outline->addCurve(Owner<GCurve>(new GLine(inner, {10, 2, 0})));
        });
        EXPECT_NEAR(volumeOf(board), left, 1e-9);
        // The back side is still number 2, as the new lines come after the first four. It is 10
        // long, so moving it by 1 adds 10.
        change([&] { move(board->getSketch()->getCurveElem(2), {0, 1, 0}); });
        EXPECT_NEAR(volumeOf(board), left + 10, 1e-9);
        EXPECT_TRUE(doc.getFailures()->getShown().empty());
    }
}

TEST_F(World, OpenSketchKeepsTheLastValidForm) {
    VarSketch* sketch = nullptr;
    ExtrusionElem* form = nullptr;
    change([&] {
        sketch = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
        form = ExtrusionElem::create(&doc, sketch, 0, 1);
    });
    // Without its back line the outline no longer encloses anything. The sketch reports this, and
    // the form keeps its 3 x 2 x 1 = 6.
    change([&] { doc.deleteElementAndChildren(sketch->getCurveElemId(2)); });
    EXPECT_FALSE(sketch->isResultGood());
    EXPECT_NEAR(volumeOf(form), 6, 1e-9);
}

TEST_F(World, AFormWithoutThicknessKeepsItsShapeAndSaysWhy) {
    ExtrusionElem* board = nullptr;
    change([&] {
        board = ExtrusionElem::create(
            &doc, addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {0, 1, 0}}), 0, 1);
    });
    // The end is put at 0, where the start is. The call itself succeeds; that no solid can be made
    // shows only when the form is rebuilt.
    change([&] { EXPECT_EQ(board->setEndParam(1, 0), Err_Success); });
    EXPECT_NEAR(volumeOf(board), 2, 1e-9);
    const auto& shown = doc.getFailures()->getShown();
    ASSERT_EQ(shown.size(), 1u);
    EXPECT_TRUE(shown[0].text.contains("no thickness")) << shown[0].text;
    // A usable end is enough to recover: 2 x 1 x 3 = 6.
    change([&] { board->setEndParam(1, 3); });
    EXPECT_NEAR(volumeOf(board), 6, 1e-9);
}

TEST_F(World, CombinationUnitesSolidsAndSubtractsVoids) {
    // The boxes have a cross section of 1 x 1, so a volume is simply a length along x.
    const auto box = [&](double from, double to, bool isVoid) {
        return ExtrusionElem::create(
            &doc, addSketch(addSketchPlane(addLevel(0)), {{from, 0, 0}, {to, 0, 0}, {to, 1, 0}, {from, 1, 0}}), 0, 1,
            isVoid);
    };
    GeomCombination* whole = nullptr;
    ExtrusionElem* hole = nullptr;
    change([&] {
        hole = box(0.5, 1, true);
        // The solids overlap between 1 and 2 and together cover 0 to 4. The hole from 0.5 to 1
        // takes away 0.5, which leaves 3.5.
        whole = GeomCombinationUtils::onTwoPrimitives(box(0, 2, false), box(1, 4, false));
        ASSERT_TRUE(whole);
        EXPECT_EQ(GeomCombinationUtils::onPrimAndCombination(hole, whole), Err_Success);
        EXPECT_FALSE(GeomCombinationUtils::onTwoPrimitives(hole, box(7, 8, false)));  // already combined
    });
    EXPECT_NEAR(volumeOf(whole), 3.5, 1e-9);
    // The hole now reaches from 0.5 to 2, so 4 - 1.5 = 2.5 is left.
    change([&] { move(hole->getSketch()->getCurveElem(1), {1, 0, 0}); });
    EXPECT_NEAR(volumeOf(whole), 2.5, 1e-9);
    change([&] { doc.deleteElementAndChildren(hole->getId()); });
    EXPECT_NEAR(volumeOf(whole), 4, 1e-9);

    kvo::Map<ElementId, ElementId> copies;
    // The map leads from the id of an original to the id of its copy, for the members as well as
    // for the combination.
    change([&] { EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {whole->getId()}, &copies), Err_Success); });
    const auto* copy = doc.getElementAs<GeomCombination>(copies[whole->getId()]);
    const ElementId first = whole->getFirstSolid()->getId(), copyOfFirst = copy->getFirstSolid()->getId();
    EXPECT_EQ(copyOfFirst, copies[first]) << "a copy has members of its own";
    EXPECT_EQ(GeomCombination::getContainingGeomCombination(copy->getFirstSolid()), copy);
    // Emptied so that the lookup below can't find the member's copy from the first round.
    copies.clear();
    // A member that is copied alone becomes a free form and must not join the combination of its
    // original.
    change([&] { EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {first}, &copies), Err_Success); });
    EXPECT_FALSE(GeomCombination::getContainingGeomCombination(doc.getElement(copies[first])));
}

TEST_F(World, NewOutlineStaysClosedWhenALineMoves) {
    const ExtrusionElem* board = nullptr;
    change([&] {
        VarSketch* outline = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}});
        board = ExtrusionElem::create(&doc, outline, 0, 1);
        // The line moves in the same change that draws it, before the outline has been through a
        // regeneration. The corners must hold even then: 4 x 3 x 1 = 12.
        Drawing::move(outline->getCurveElem(2), {0, 1, 0});
    });
    EXPECT_NEAR(volumeOf(board), 12, 1e-9);
}

TEST_F(World, SweepFollowsItsPathAndItsProfile) {
    SweepElem* rail = nullptr;
    VarSketch* path = nullptr;
    change([&] {
        path = draw(new VarSketch(&doc, addSketchPlane(addLevel(0))->getId()));
        path->addCurve(Owner<GCurve>(new GLine({0, 0, 0}, {6, 0, 0})));
        // The profile stands at x = 3, in the middle of the path, but the sweep covers the whole
        // path: 1 x 2 x 6 = 12.
        VarSketch* profile = addSketch(addSketchPlane(addPlane(0, 3)), {{3, 0, 0}, {3, 1, 0}, {3, 1, 2}, {3, 0, 2}});
        VarSketch* along = addSketch(addSketchPlane(addPlane(1, 0)), {{0, 0, 0}, {1, 0, 0}, {1, 0, 2}, {0, 0, 2}});
        // This outline lies in the plane y = 0, which contains the path, so create() must return
        // null.
        EXPECT_FALSE(SweepElem::create(&doc, path, along));  // it must be perpendicular to the path
        rail = SweepElem::create(&doc, path, profile);
        ASSERT_TRUE(rail);
    });
    EXPECT_NEAR(volumeOf(rail), 12, 1e-9);
    // Only the path gets longer; the profile stays at x = 3, and the volume becomes 1 x 2 x 9 =
    // 18.
    change([&] { path->getCurveElem(0)->setCurve(Owner<GCurve>(new GLine({0, 0, 0}, {9, 0, 0}))); });
    EXPECT_NEAR(volumeOf(rail), 18, 1e-9);
    const auto expectBox = [&](const XYZ& min, const XYZ& max) {
        Outline box;
        rail->getBBox(&box);
        EXPECT_LT(vecDist(box.getMin(), min) + vecDist(box.getMax(), max), 1e-9);
    };
    expectBox({0, 0, 0}, {9, 1, 2});
    // Moving the rail must take its path and profile along, or it would be rebuilt in its old
    // place.
    change([&] { move(rail, {4, 5, 6}); });
    expectBox({4, 5, 6}, {13, 6, 8});
    const GLine upright({0, 0, 0}, {0, 0, 1});
    change([&] { EXPECT_EQ(rotateElements(&doc, {rail->getId()}, upright, std::acos(0.0)), Err_Success); });
    // A quarter turn about the z axis takes (x, y) to (-y, x): y from 5 to 6 becomes x from -6 to
    // -5, and x from 4 to 13 becomes y.
    expectBox({-6, 4, 6}, {-5, 13, 8});
}

// A board of 4 x 1 x 1 with a hole of 1 x 1 x 1.
TEST_F(World, BoardAndItsHoleMoveAndCopyTogether) {
    const auto box = [&](double from, double to, bool isVoid) {
        return ExtrusionElem::create(
            &doc, addSketch(addSketchPlane(addLevel(0)), {{from, 0, 0}, {to, 0, 0}, {to, 1, 0}, {from, 1, 0}}), 0, 1,
            isVoid);
    };
    GeomCombination* whole = nullptr;
    Arr<ElementId> members;
    change([&] {
        members = {box(0, 4, false)->getId(), box(1, 2, true)->getId()};
        whole = GeomCombination::create(&doc, members);
    });
    // The box shows where the board is, and the volume of 3 shows that the hole came along: a hole
    // left behind would give 4.
    const auto expectAt = [&](const Element* combination, const XYZ& min, const XYZ& max) {
        Outline box;
        ASSERT_TRUE(combination && combination->getBBox(&box));
        EXPECT_LT(vecDist(box.getMin(), min) + vecDist(box.getMax(), max), 1e-9)
            << box.getMin().x << " " << box.getMin().y;
        EXPECT_NEAR(volumeOf(combination), 3, 1e-9);
    };
    change([&] { EXPECT_EQ(transformElements(&doc, {whole->getId()}, Trf::translation({0, 5, 0})), Err_Success); });
    expectAt(whole, {0, 5, 0}, {4, 6, 1});
    change([&] {  // selected together with one of its members, which must move only once
        EXPECT_EQ(transformElements(&doc, {whole->getId(), members[0]}, Trf::translation({0, -5, 0})), Err_Success);
    });
    expectAt(whole, {0, 0, 0}, {4, 1, 1});
    const GLine upright({0, 0, 0}, {0, 0, 1});
    change([&] { EXPECT_EQ(rotateElements(&doc, {whole->getId()}, upright, std::acos(0.0)), Err_Success); });
    expectAt(whole, {-1, 0, 0}, {0, 4, 1});
    // The mirror plane is x = 0, so the box from -1 to 0 lands on 0 to 1, and y stays as it is.
    change([&] { EXPECT_EQ(mirrorElements(&doc, {whole->getId()}, Plane({1, 0, 0}, {0, 0, 0})), Err_Success); });
    expectAt(whole, {0, 0, 0}, {1, 4, 1});

    kvo::Map<ElementId, ElementId> copies;
    // Only the members are named here, yet as all of them are copied, their combination must be
    // copied too and appear in the map.
    change([&] { EXPECT_EQ(copyElementsInPlace(&doc, nullptr, members, &copies), Err_Success); });
    expectAt(doc.getElement(copies[whole->getId()]), {0, 0, 0}, {1, 4, 1});
    // Repeating the combination or all of its members must give the same row.
    for (const Arr<ElementId>& repeated : {Arr<ElementId>{whole->getId()}, members}) {
        BaseArray* row = nullptr;
        change([&] { row = BaseArray::create(&doc, repeated, Trf::translation({3, 0, 0}), 3); });
        ASSERT_TRUE(row);
        const Element* last = nullptr;
        // Keeps the last combination in the list, which has to be the third of the row: two steps
        // of 3 put it at x = 6.
        for (ElementId id : doc.getAllElementIds())
            if (const auto* found = doc.getElementAs<GeomCombination>(id))
                last = found;
        expectAt(last, {6, 0, 0}, {7, 4, 1});
        // Removes this row before the next round puts another in the same place.
        change([&] { doc.deleteElementAndChildren(row->getId()); });
    }
}

// From (0, 0) via (6, 0) and (6, 4) to (9, 4), drawn in any order and direction.
TEST_F(World, SweepIsIndependentOfPathDrawingOrder) {
    const XYZ corners[] = {{0, 0, 0}, {6, 0, 0}, {6, 4, 0}, {9, 4, 0}};
    // The pairs are indices into corners. The later drawings start in the middle or reverse some
    // of the lines, so neither the order nor the direction can be used to join them.
    const std::vector<std::pair<int, int>> drawings[] = {
        {{0, 1}, {1, 2}, {2, 3}}, {{1, 2}, {1, 0}, {2, 3}}, {{2, 3}, {0, 1}, {2, 1}}, {{3, 2}, {1, 2}, {0, 1}}};
    for (const auto& drawing : drawings) {
        SweepElem* rail = nullptr;
        VarSketch* path = nullptr;
        change([&] {
            path = draw(new VarSketch(&doc, addSketchPlane(addLevel(0))->getId()));
            // This path has two free ends, at (0, 0) and at (9, 4).
            path->setMayBeOpen(true);
            for (const auto& [from, to] : drawing)
                path->addCurve(Owner<GCurve>(new GLine(corners[from], corners[to])));
            rail = SweepElem::create(
                &doc, path,
                addSketch(addSketchPlane(addPlane(1, 2)), {{5.5, 2, -1}, {6.5, 2, -1}, {6.5, 2, 1}, {5.5, 2, 1}}));
            ASSERT_TRUE(rail);
        });
        // The legs are 6 + 4 + 3 = 13 long and the profile is 1 x 2. It is centered on the path,
        // so what a corner gains on its outer side it loses on the inner one.
        EXPECT_NEAR(volumeOf(rail), 13 * 2, 1e-9);
    }
}

// The profile is at the front or at the back.
TEST_F(World, SweepFollowsAClosedPath) {
    // With 0 the profile stands on the line y = 0, with 3 it reaches up to the line y = 4. Either
    // way it lies inside the path, halfway along that line.
    for (const double front : {0, 3}) {
        SweepElem* frame = nullptr;
        change([&] {
            VarSketch* path = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {6, 0, 0}, {6, 4, 0}, {0, 4, 0}});
            VarSketch* profile = addSketch(addSketchPlane(addPlane(0, 3)),
                                           {{3, front, 0}, {3, front + 1, 0}, {3, front + 1, 2}, {3, front, 2}});
            frame = SweepElem::create(&doc, path, profile);
            ASSERT_TRUE(frame);
        });
        // The frame fills 6 x 4 except for an opening of 4 x 2, and is 2 high: 16 * 2 = 32.
        EXPECT_NEAR(volumeOf(frame), (6 * 4 - 4 * 2) * 2, 1e-9);
        // Four legs with four sides each make 16 faces, so there is no room in the count for end
        // faces.
        EXPECT_EQ(frame->getGeometry()->getNumFaces(), 16);
        EXPECT_FALSE(frame->getGeometryFromId(frame->getEndFaceId(0)));  // it has no ends
    }
}

TEST_F(World, ModelTextIsExtrudedFromItsPlane) {
    Text3dElem* text = nullptr;
    RefPlane* wall = nullptr;
    change([&] {
        wall = addPlane(1, 2);
        const SketchPlane* plane = addSketchPlane(wall);
        EXPECT_FALSE(Text3dElem::create(&doc, plane, {0, 2, 0}, " ", 10, 1)) << "nothing to see";
        EXPECT_FALSE(Text3dElem::create(&doc, plane, {0, 2, 0}, std::string(5000, 'I').c_str(), 10, 1)) << "too long";
        text = Text3dElem::create(&doc, plane, {0, 2, 0}, "I", 10, 2);
    });
    // The depth of 2 times the area of the letter.
    EXPECT_NEAR(volumeOf(text), 2 * 15.2, 1e-9);
    change([&] { move(wall, {0, 3, 0}); });
    Outline box;
    text->getBBox(&box);
    // The text may be extruded to either side of the wall, so either its smallest or its largest y
    // has to be at 2 + 3 = 5.
    EXPECT_NEAR(std::min(std::abs(box.getMin().y - 5), std::abs(box.getMax().y - 5)), 0, 1e-9);

    // A harder text than a single I: two lines, letters with openings in them, and signs made of
    // separate parts.
    change([&] { EXPECT_EQ(text->setText("Width = 2.4/3 (max)\nL-X"), Err_Success); });
    EXPECT_TRUE(text->getGeometry()->validate());
    const double volume = volumeOf(text);
    const GLine axis({0, 0, 0}, {1, 0, 0});
    // The angle is 1 radian, so the text ends up in a slanted plane, where its volume must still
    // be the same.
    change([&] { EXPECT_EQ(rotateElements(&doc, {text->getId()}, axis, 1), Err_Success); });
    EXPECT_NEAR(volumeOf(text), volume, 1e-9);
    // A negative depth is refused by the call itself, unlike an end without thickness above, which
    // is noticed only when the form is rebuilt.
    change([&] { EXPECT_EQ(text->setDepth(-1), Err_InvalidInput); });
    EXPECT_TRUE(doc.getTransactions().undo());
}
