// Dimensions in families match the solids: angles and lengths, labelled, locked or neither.
#include "Authoring/FamilyTypeAPI.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Ostrel/StdMessage.h"
#include "Pictal/GLine.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "tests/Loading/Shop.h"

#include <cmath>
#include <numbers>

namespace {

// Angle parameters hold radians. Multiplying by this converts degrees from the tables to radians,
// and dividing by it gives degrees back for messages.
constexpr double kDegree = std::numbers::pi / 180;

// Each test gets a fixture of its own, which is itself a family draft, so doc, author, family and
// change are used directly. The helpers that draw or label are called inside a change; results are
// read after it has ended.
struct AuthorsDimensionsTest : FamilyDraft, testing::Test {
    // Opens a change of its own, so call it between changes rather than in the callback of another
    // one. When it returns, tests read the solids at once, so they are expected to match the new
    // value by then.
    void give(ElementId param, double value) {
        change([&] { EXPECT_EQ(family->setValue(param, value), Err_Success); });
    }
    // Takes degrees but stores radians. The value should be the angle at which the geometry is
    // drawn; otherwise the first evaluation would have something to move.
    ElementId addAngle(const char* name, double degrees) {
        return author.addParameter(name, Owner<ParamDef>(new ParamDefValue(ElementId(), UnitType::Angle)),
                                   degrees * kDegree);
    }
    // The angle turns about normal by the right-hand rule, with center as the hinge. Between
    // planes, x points along the first one: with normal (0, -1, 0) and x (1, 0, 0), a second plane
    // rising towards (cos 30, 0, sin 30) is at 30 degrees. Swapping the elements therefore needs
    // the opposite normal and the other direction as x.
    AngularDim* addAngularDim(const Element* first, const Element* second, const XYZ& center, const XYZ& normal,
                              const XYZ& x) {
        // The order of the references matters, because the angle is measured from the first to the
        // second.
        OwnerArr<SegInPlaneRef> refs;
        for (const Element* element : {first, second})
            refs.append(new GeomSegInPlaneRef(Drawing::refTo(element)));
        return author.draw(new AngularDim(&doc, std::move(refs), center, 1, normal, x));
    }
    // Measures along a basis vector: axis 0 is x, 1 is y and 2 is z. The dimension is returned so
    // that a test can take the label away again or read its value.
    LinearConstraint* label(const Element* first, const Element* second, int axis, ElementId param) {
        LinearConstraint* dimension = author.addDimension(first, second, vecGetBasis(axis));
        EXPECT_EQ(dimension->setSegParamId(author.evaluator, 0, param), Err_Success);
        return dimension;
    }
    // Locks the line to the plane, wherever it was drawn.
    void align(VarSketch* sketch, int line, const RefPlane* plane, int axis) {
        LinearConstraint* dimension = author.addDimension(plane, sketch->getCurveElem(line), vecGetBasis(axis), sketch);
        // The value is set to 0 before the lock, so that what gets locked is the line lying on the
        // plane and not the gap with which it was drawn.
        dimension->setSegValue(author.evaluator, 0, 0);
        dimension->setSegLocked(author.evaluator, 0, true);
    }
};

}  // namespace

// A dragged plane has to be written back to its label before another call in the same change makes
// the family evaluate its parameters. Otherwise the old value would win and the plane would jump
// back.
TEST_F(AuthorsDimensionsTest, AMovedPlaneChangesItsSizeBeforeTheNextCall) {
    ElementId width, depth;
    RefPlane* right = nullptr;
    change([&] {
        width = author.addParameter("Width", 3), depth = author.addParameter("Depth", 1);
        const RefPlane* left = author.addPlane(0, 0);
        right = author.addPlane(0, 3);
        label(left, right, 0, width);
    });
    addType("Small"), addType("Large");
    // Reads the stored value from the table of types, so it can also look at a type that isn't
    // current.
    const auto widthOf = [&](int type) {
        ParamStorage value;
        (*family->getFamilyTypeTable())[type].m_params.getParam_(width, &value);
        return value.getDbl();
    };
    // Large was added last and is current while the plane moves. The move must be stored there
    // before the switch, giving 3 + 0.5 = 3.5, and Small must keep its 3.
    change([&] {
        Drawing::move(right, {0.5, 0, 0});
        family->setCurrentType(0);
    });
    EXPECT_NEAR(widthOf(0), 3, 1e-9);
    EXPECT_NEAR(widthOf(1), 3.5, 1e-9);
    // Setting another parameter also evaluates the family. Small is current now, so its width has
    // to become 3 + 1 = 4 first, and the plane has to stay at 4.
    change([&] {
        Drawing::move(right, {1, 0, 0});
        family->setValue(depth, 2.0);
    });
    EXPECT_NEAR(widthOf(0), 4, 1e-9);
    EXPECT_NEAR(right->getOrigin().x, 4, 1e-9);
    // The move still belongs to Small, which was current when it happened: 4 + 1 = 5, even though
    // the new type takes over in the same change.
    change([&] {
        Drawing::move(right, {1, 0, 0});
        EXPECT_EQ(family->addType("New"), Err_Success);
    });
    EXPECT_NEAR(widthOf(0), 5, 1e-9);
    // The type New has index 2, is current and started with the 5 of Small. This move makes it 6,
    // before the other way of creating types switches to Newer.
    change([&] {
        Drawing::move(right, {1, 0, 0});
        FamilyTypePair* type = nullptr;
        EXPECT_EQ(FamilyTypeAPI::createNewFamilyType(&doc, "Newer", &type), Err_Success);
    });
    EXPECT_NEAR(widthOf(2), 6, 1e-9);
}

// The same rule for calls that add a formula, a label or a binding: a pending move must reach its
// parameter before the new rule is evaluated.
TEST_F(AuthorsDimensionsTest, AMovedPlaneChangesItsSizeBeforeTheFamilyGetsNewRules) {
    ElementId width, depth, height;
    RefPlane *right = nullptr, *ends[2] = {};
    ExtrusionElem* board = nullptr;
    change([&] {
        width = author.addParameter("Width", 3), depth = author.addParameter("Depth", 1);
        height = author.addParameter("Height", 2);
        right = author.addPlane(0, 3);
        label(author.addPlane(0, 0), right, 0, width);
        for (const int i : {0, 1})
            ends[i] = author.addPlane(1, i);
        // The board is drawn at y = 8 to 9, away from the planes, so that they don't affect its
        // outline. It is needed for the binding of its end to Height.
        board =
            ExtrusionElem::create(&doc, author.addSketch(floor, {{0, 8, 0}, {1, 8, 0}, {1, 9, 0}, {0, 9, 0}}), 0, 2);
    });
    double expected = 3;
    // Moves the plane by 1 and makes the call in the same change. The first check raises the
    // expected width by 1, and the second one uses the raised value, so their order matters. The
    // three calls end at widths 4, 5 and 6.
    const auto moveAnd = [&](const auto& call) {
        change([&] {
            Drawing::move(right, {1, 0, 0});
            EXPECT_EQ(call(), Err_Success);
        });
        ParamStorage value;
        // No types are created in this test, so the value is read from the default parameters.
        family->getDefaultParams()->getParam_(width, &value);
        EXPECT_NEAR(value.getDbl(), ++expected, 1e-9);
        EXPECT_NEAR(right->getOrigin().x, expected, 1e-9);
    };
    // Depth becomes half of a width that has just been dragged to 4, so it must be 2 and not 1.5.
    moveAnd([&] { return family->setFormula(depth, "Width / 2"); });
    moveAnd([&] {
        return author.addDimension(ends[0], ends[1], {0, 1, 0})->setSegParamId(author.evaluator, 0, depth);
    });
    // After this third move, the width is 6. Depth follows by its formula and labels the distance
    // between the two end planes, so the second of them must be at y = 3.
    moveAnd([&] { return PEP::bindProp(board, ExtrusionElem::getEndParamId(1), height); });
    EXPECT_NEAR(ends[1]->getOrigin().y, expected / 2, 1e-9);
}

// Once its label is gone, a dimension may only measure. It mustn't remember the last value of the
// parameter and pull the plane back to it.
TEST_F(AuthorsDimensionsTest, ADimensionWithoutALabelConstrainsNothing) {
    // There are two ways to lose a label: the parameter is deleted, or the dimension is given an
    // invalid id. Both rounds use the same document, with new planes and parameters.
    for (const bool isParameterDeleted : {false, true}) {
        ElementId width, height;
        RefPlane* right = nullptr;
        LinearConstraint* dimension = nullptr;
        change([&] {
            width = author.addParameter("Width", 3), height = author.addParameter("Height", 4);
            right = author.addPlane(0, 3);
            dimension = label(author.addPlane(0, 0), right, 0, width);
            // This pair has nothing to do with the width. It is there so that the family can be
            // evaluated again later without touching the first dimension.
            label(author.addPlane(2, 0), author.addPlane(2, 4), 2, height);
        });
        change([&] {
            if (isParameterDeleted)
                family->removeUserParam(width);
            else
                dimension->setSegParamId(author.evaluator, 0, ElementId());
        });
        // Nothing holds the plane now, so it may go from 3 to 4, and the dimension must report the
        // 4.
        change([&] { Drawing::move(right, {1, 0, 0}); });
        EXPECT_NEAR(author.valueOf(dimension), 4, 1e-9);
        // Changing the other parameter evaluates the whole family. A leftover constraint would
        // show here by moving the plane from 4 back to 3.
        give(height, 5);
        EXPECT_NEAR(right->getOrigin().x, 4, 1e-9) << "it was thrown back";
        // In the second round, the width is already gone, and the result of removing it again is
        // ignored.
        change([&] {
            family->removeUserParam(width);
            family->removeUserParam(height);
        });
    }
}

// 4 wide and 3 high below a sloping top; its angle is measured between two planes.
TEST_F(AuthorsDimensionsTest, AnOutlineRotatesWithItsPlane) {
    // The solid is checked by its volume. The front is a 4 by 3 rectangle with a triangle of 4 by
    // 4 tan(slope) on top, and it is 1 deep, which gives 12 + 8 tan(slope).
    constexpr double drawn = 30 * kDegree;
    ElementId slope;
    const ExtrusionElem* lectern = nullptr;
    change([&] {
        slope = addAngle("Slope", 30);
        const RefPlane *left = author.addPlane(0, 0), *right = author.addPlane(0, 4), *bottom = author.addPlane(2, 0),
                       *base = author.addPlane(2, 3),
                       *top = author.draw(new RefPlane(&doc, ElementId(), ElementId(), {0, 1, 0}, {0, 0, 3},
                                                       {5 * std::cos(drawn), 0, 3 + 5 * std::sin(drawn)}));
        // The slope is measured at the upper left edge, (0, 0, 3), from the level plane at 3. That
        // edge has to stay where it is while the top rotates.
        addAngularDim(base, top, {0, 0, 3}, {0, -1, 0}, {1, 0, 0})->setSegParamId(author.evaluator, 0, slope);
        VarSketch* side = author.addSketch(author.addSketchPlane(author.addPlane(1, 0)),
                                           {{0, 0, 0}, {4, 0, 0}, {4, 0, 3 + 4 * std::tan(drawn)}, {0, 0, 3}});
        // The lines are numbered in the order of their corners: 0 is the bottom, 1 the right side,
        // 2 the sloping top and 3 the left side. The top is left out here because it isn't
        // parallel to an axis.
        align(side, 0, bottom, 2), align(side, 1, right, 0), align(side, 3, left, 0);
        // A distance is measured at right angles to the line, so the direction is the normal of
        // the top as it is drawn. The lock has to go on holding when the plane, and with it this
        // normal, has turned.
        author.addDimension(top, side->getCurveElem(2), {-std::sin(drawn), 0, std::cos(drawn)}, side, true);
        lectern = ExtrusionElem::create(&doc, side, 0, 1);
    });
    // The angles include 0, where the top is parallel to the base plane, and -10, where it slopes
    // downwards: 12 + 8 tan(-10) is about 10.59.
    for (const double degrees : {20.0, 40.0, 0.0, 25.0, -10.0}) {
        give(slope, degrees * kDegree);
        EXPECT_NEAR(Drawing::volumeOf(lectern), 12 + 8 * std::tan(degrees * kDegree), 1e-6) << degrees;
    }
}

// The hinge is on a plane that is moved by the height, while the lid is turned by the angle. Both
// can change at once, and neither may be lost.
TEST_F(AuthorsDimensionsTest, AnOpenLidStaysAtItsHingeWhenItsBoxChanges) {
    ElementId height, opening;
    const ExtrusionElem* lid = nullptr;
    const double drawn = 30 * kDegree;
    change([&] {
        height = author.addParameter("Height", 3), opening = addAngle("Opening", 30);
        const RefPlane *ground = author.addPlane(2, 0), *top = author.addPlane(2, 3);
        label(ground, top, 2, height);
        // The vector along points from the hinge to the free edge. The lid is 2 long in that
        // direction, 1 wide and 0.1 thick.
        const XYZ along(std::cos(drawn), 0, std::sin(drawn)), hinge(0, 0, 3), back(0, 1, 0);
        // This plane is built from its normal and a point on it, the hinge, where other tests here
        // give two points.
        auto* plane =
            author.draw(new RefPlane(&doc, ElementId(), Plane({-std::sin(drawn), 0, std::cos(drawn)}, hinge)));
        addAngularDim(top, plane, hinge, {0, -1, 0}, {1, 0, 0})->setSegParamId(author.evaluator, 0, opening);
        lid =
            ExtrusionElem::create(&doc,
                                  author.addSketch(author.addSketchPlane(plane),
                                                   {hinge, hinge + 2 * along, hinge + 2 * along + back, hinge + back}),
                                  0, 0.1);
    });
    for (const auto& [high, degrees] : {std::pair(4.0, 30.0), {2.0, 60.0}, {5.0, 20.0}}) {
        // Both values are set in one change, so the solver gets the new height and the new angle
        // together and not one after the other.
        change([&] {
            EXPECT_EQ(family->setValues({{height, ParamStorage(high)}, {opening, ParamStorage(degrees * kDegree)}}),
                      Err_Success);
        });
        Outline box;
        ASSERT_TRUE(lid->getBBox(&box));
        // The thickness goes along the normal (-sin, 0, cos), up and towards smaller x. The lowest
        // point is therefore the hinge, and the largest x is the lower free corner: at 60 degrees,
        // 2 cos 60 = 1.
        EXPECT_NEAR(box.getMin().z, high, 1e-6);
        EXPECT_NEAR(box.getMax().x, 2 * std::cos(degrees * kDegree), 1e-6);
    }
    // A negative opening is the same direction as 330 degrees. After the next change of the height
    // has evaluated the family again, the parameter must still hold the value that was given.
    give(opening, -30 * kDegree);
    give(height, 3);
    ParamStorage kept;
    family->getDefaultParams()->getParam_(opening, &kept);
    EXPECT_NEAR(kept.getDbl(), -30 * kDegree, 1e-9) << "not 330, because formulas may use it";
}

// The hinge may be anywhere on the base plane, and the slat on either side of it.
TEST_F(AuthorsDimensionsTest, ASlatTiltsOnTheSideWhereItWasDrawn) {
    // One slat to draw: the x of its hinge, the side to which it extends (1 or -1), and its angle
    // in degrees.
    struct Row {
        double hinge, side, drawn;
    };
    // None of the hinges is at x = 0, so this plane is near them without going through them. A
    // hinge must not be mistaken for a point on it.
    change([&] { author.addPlane(0, 0); });
    for (const auto& [x, side, drawn] : {Row{0.5, 1, 30}, {-0.5, -1, 30}, {0.5, -1, 90}, {0.5, 1, 0}}) {
        SCOPED_TRACE(testing::Message() << x << ", " << side << ", " << drawn);
        const XYZ hinge(x, 0, 2), across(0, 1, 0);
        // The free end, 1 away from the hinge. The side mirrors x alone, so at 60 degrees a slat
        // on the side -1 ends at (-0.5, 0, 0.866) from its hinge.
        const auto getEnd = [&, out = side](double degrees) {
            return hinge + XYZ(out * std::cos(degrees * kDegree), 0, std::sin(degrees * kDegree));
        };
        const XYZ end = getEnd(drawn);
        ElementId tilt;
        const RefPlane *base = nullptr, *plane = nullptr;
        const ExtrusionElem* slat = nullptr;
        change([&] {
            tilt = addAngle("Tilt", drawn);
            base = author.addPlane(2, 2);
            // The upright slat uses an ordinary plane across the x axis. Comparing with 90 exactly
            // is fine, because the value comes unchanged from the table.
            plane = drawn == 90 ? author.addPlane(0, x)
                                : author.draw(new RefPlane(&doc, ElementId(), ElementId(), across, hinge, end));
            // Normal and x change sign together with the side, so the angle grows upwards from the
            // base on the side where the slat was drawn.
            addAngularDim(base, plane, hinge, {0, -side, 0}, {side, 0, 0})->setSegParamId(author.evaluator, 0, tilt);
            slat = ExtrusionElem::create(
                &doc, author.addSketch(author.addSketchPlane(plane), {hinge, end, end + across, hinge + across}), 0,
                0.01);
        });
        // At 180 degrees, the slat's plane coincides with the base, so the planes alone no longer
        // tell on which side the slat is. The step to 60 shows that it hasn't been mixed up.
        for (const double degrees : {drawn, 180.0, 60.0}) {
            give(tilt, degrees * kDegree);
            Outline box;
            ASSERT_TRUE(slat->getBBox(&box));
            // Compares the middle of the box with the middle of the slat without its thickness.
            // The thickness of 0.01 shifts the middle by 0.005, which is within the tolerance. For
            // a hinge at 0.5 on the side 1 at 60 degrees, the middle is (0.75, 0.5, 2.433).
            EXPECT_LT(vecDist(0.5 * (box.getMin() + box.getMax()), 0.5 * (hinge + getEnd(degrees) + across)), 0.01);
        }
        // The next row draws its own planes and adds a parameter with the same name.
        change([&] {
            doc.deleteElementsAndChildren(kvo::Set<ElementId>{base->getId(), plane->getId()});
            family->removeUserParam(tilt);
        });
    }
}

// Level slats are in a plane that the ring only rotates within itself.
TEST_F(AuthorsDimensionsTest, SlatsInARingCanBeLevelForAWhile) {
    const XYZ hinge(3, 0, 2), across(0, 1, 0);
    const auto getEnd = [&](double degrees) {
        return hinge + XYZ(std::cos(degrees * kDegree), 0, std::sin(degrees * kDegree));
    };
    // A quarter turn about the z axis through the origin, so four members close the ring.
    Trf quarter;
    quarter.setToRotationAtPoint({}, {0, 0, 1}, std::numbers::pi / 2);
    for (const double drawn : {30.0, 0.0}) {
        ElementId tilt;
        const BaseArray* ring = nullptr;
        change([&] {
            tilt = addAngle("Tilt", drawn);
            const XYZ end = getEnd(drawn);
            const RefPlane *base = author.addPlane(2, 2),
                           *plane = author.draw(new RefPlane(&doc, ElementId(), ElementId(), across, hinge, end));
            addAngularDim(base, plane, hinge, -across, {1, 0, 0})->setSegParamId(author.evaluator, 0, tilt);
            const auto* slat = ExtrusionElem::create(
                &doc, author.addSketch(author.addSketchPlane(plane), {hinge, end, end + across, hinge + across}), 0,
                0.001);
            // The slat itself is the first member, and the tilt acts on it. The other members have
            // to tilt about their own hinges, which are turned about the z axis.
            ring = BaseArray::create(&doc, {slat->getId()}, quarter, 4);
        });
        // 180 and 0 are level, where the ring's rotation leaves the plane of a slat unchanged. The
        // steps in between check that members find their tilt again after that.
        for (const double degrees : {180.0, 60.0, 0.0, 90.0}) {
            give(tilt, degrees * kDegree);
            XYZ middle = 0.5 * (hinge + getEnd(degrees) + across);
            // The expected middle is turned along with the index. At 60 degrees, member 0 has its
            // middle at (3.25, 0.5, 2.433) and member 1 at (-0.5, 3.25, 2.433).
            for (int i = 0; i < 4; ++i, middle = quarter.mapPoint(middle)) {
                Outline box;
                ASSERT_TRUE(doc.getElement(ring->getMember(i)[0])->getBBox(&box));
                EXPECT_LT(vecDist(0.5 * (box.getMin() + box.getMax()), middle), 0.002) << drawn << ", " << degrees;
            }
        }
        // Five changes were made in this round: one for drawing and one for each of the four
        // angles. Undoing them leaves an empty family for the next round, so this number must
        // follow the list of angles.
        for (int i = 0; i < 5; ++i)
            doc.getTransactions().undo();
    }
}

// The slat is drawn flat and hinged at an edge that moves. Its hinge can't be found from coinciding planes.
TEST_F(AuthorsDimensionsTest, ASlatStaysAtItsHingeWhenItIsLevelOrUpright) {
    ElementId reach, tilt;
    const ExtrusionElem* slat = nullptr;
    change([&] {
        reach = author.addParameter("Reach", 3), tilt = addAngle("Tilt", 0);
        const RefPlane *wall = author.addPlane(0, 0), *edge = author.addPlane(0, 3), *level = author.addPlane(2, 4),
                       *plane = author.addPlane(2, 4);
        label(wall, edge, 0, reach);
        // The two planes coincide at 0 degrees and have no line of intersection. The hinge is
        // known from the centre of the dimension, which is on the edge plane at x = 3.
        addAngularDim(level, plane, {3, 0, 4}, {0, -1, 0}, {1, 0, 0})->setSegParamId(author.evaluator, 0, tilt);
        slat = ExtrusionElem::create(
            &doc, author.addSketch(author.addSketchPlane(plane), {{3, 0, 4}, {4, 0, 4}, {4, 1, 4}, {3, 1, 4}}), 0,
            0.001);
    });
    // These two are the state that the slat should be in. The loop updates them in the arguments
    // of its calls, just before the check.
    double hinge = 3, angle = 0;
    const auto expectAtHinge = [&] {
        Outline box;
        ASSERT_TRUE(slat->getBBox(&box));
        // The slat is 1 long and 1 wide, so this is the corner opposite the hinge. Its thickness
        // of 0.001 is within the tolerance.
        const XYZ end(hinge + std::cos(angle), 1, 4 + std::sin(angle));
        EXPECT_LT(vecDist(box.getMin(), {hinge, 0, 4}), 0.002) << hinge << ", " << angle / kDegree;
        EXPECT_LT(vecDist(box.getMax(), end), 0.002) << hinge << ", " << angle / kDegree;
    };
    // After 0, the slat is level with its base again, and at 90 it lies in the edge plane. The
    // hinge is moved by 0.5 in each of these positions, from 3 to 5 in the end, and has to be kept
    // both times.
    for (const double degrees : {60.0, 0.0, 90.0, 30.0}) {
        give(tilt, angle = degrees * kDegree);
        expectAtHinge();
        give(reach, hinge += 0.5);
        expectAtHinge();
    }
}

// Here the tilting plane is the first reference and the fixed one the second. The solver still has
// to move the tilting plane when the edge moves.
TEST_F(AuthorsDimensionsTest, ASlatFollowsItsHingeWhenItsAngleStartsFromIt) {
    ElementId reach;
    const ExtrusionElem* slat = nullptr;
    const XYZ hinge(3, 0, 4), along(std::cos(30 * kDegree), 0, std::sin(30 * kDegree)), across(0, 1, 0);
    change([&] {
        reach = author.addParameter("Reach", 3);
        const ElementId tilt = addAngle("Tilt", 30);
        const RefPlane *wall = author.addPlane(0, 0), *edge = author.addPlane(0, 3), *level = author.addPlane(2, 4),
                       *plane = author.draw(new RefPlane(&doc, ElementId(), ElementId(), across, hinge, hinge + along));
        label(wall, edge, 0, reach);
        // Measured from the slat down to the level, so x points along the slat and the normal is
        // +y: turning (cos 30, 0, sin 30) by 30 degrees about it gives (1, 0, 0).
        addAngularDim(plane, level, hinge, across, along)->setSegParamId(author.evaluator, 0, tilt);
        slat = ExtrusionElem::create(&doc,
                                     author.addSketch(author.addSketchPlane(plane),
                                                      {hinge, hinge + along, hinge + along + across, hinge + across}),
                                     0, 0.001);
    });
    // The tilt isn't touched. The hinge was drawn on the edge plane at x = 3 and must go with it
    // to 5, at the same height.
    give(reach, 5);
    Outline box;
    ASSERT_TRUE(slat->getBBox(&box));
    EXPECT_LT(vecDist(box.getMin(), {5, 0, 4}), 0.002);
}

// The hinge is on a plane that coincides with the first slat because it is as far behind it as another one is in front.
TEST_F(AuthorsDimensionsTest, ASlatStaysAtItsHingeBesideAnotherOne) {
    ElementId reach;
    const ExtrusionElem* slat = nullptr;
    const XYZ hinge(3, 0, 4), across(0, 1, 0);
    const auto getDirection = [](double degrees) {
        return XYZ(std::cos(degrees * kDegree), 0, std::sin(degrees * kDegree));
    };
    change([&] {
        reach = author.addParameter("Reach", 3);
        const ElementId gap = author.addParameter("Gap", 1);
        // Draws a plane through a point, rising at the given angle in the xz plane and parallel to
        // y.
        const auto addPlane = [&](const XYZ& point, double degrees) {
            return author.draw(
                new RefPlane(&doc, ElementId(), ElementId(), across, point, point + getDirection(degrees)));
        };
        const RefPlane *wall = author.addPlane(0, 0), *edge = author.addPlane(0, 3), *level = author.addPlane(2, 4);
        label(wall, edge, 0, reach);
        // The direction 120 is at right angles to 30, so front is parallel to first at a distance
        // of 1. The plane back is drawn in the same place as first, and second crosses both at the
        // hinge.
        const RefPlane *first = addPlane(hinge, 30), *front = addPlane(hinge + getDirection(120), 30),
                       *back = addPlane(hinge, 30), *second = addPlane(hinge, 120);
        // Both distances use the same parameter, which puts back where first is without a
        // dimension between the two.
        for (const RefPlane* plane : {first, back})
            author.addDimension(front, plane, getDirection(120))->setSegParamId(author.evaluator, 0, gap);
        // The angles are locked and not labelled: the first plane stays at 30 degrees above the
        // level, and the second at 30 degrees from the upright edge plane, which is the direction
        // 120.
        addAngularDim(level, first, hinge, -across, {1, 0, 0})->setSegLocked(author.evaluator, 0, true);
        addAngularDim(edge, second, hinge, -across, {0, 0, 1})->setSegLocked(author.evaluator, 0, true);
        const XYZ end = hinge + getDirection(120);
        slat = ExtrusionElem::create(
            &doc, author.addSketch(author.addSketchPlane(second), {hinge, end, end + across, hinge + across}), 0,
            0.001);
    });
    // The slat goes up and back from its hinge, so its largest x and its smallest z are both at
    // the hinge, which must have moved to (5, 0, 4).
    give(reach, 5);
    Outline box;
    ASSERT_TRUE(slat->getBBox(&box));
    EXPECT_NEAR(box.getMax().x, 5, 0.002);
    EXPECT_NEAR(box.getMin().z, 4, 0.002);
}

// No dimension holds the two planes at its hinge.
TEST_F(AuthorsDimensionsTest, ASlatFollowsTheDraggedPlanesAtItsHinge) {
    // These planes are free, so the test can drag them. The hinge must go along although no
    // parameter says where it is.
    RefPlane *edge = nullptr, *level = nullptr;
    const ExtrusionElem* slat = nullptr;
    const XYZ hinge(3, 0, 4), along(std::cos(30 * kDegree), 0, std::sin(30 * kDegree)), across(0, 1, 0);
    change([&] {
        edge = author.addPlane(0, 3), level = author.addPlane(2, 4);
        const auto* plane = author.draw(new RefPlane(&doc, ElementId(), ElementId(), across, hinge, hinge + along));
        addAngularDim(level, plane, hinge, -across, {1, 0, 0})
            ->setSegParamId(author.evaluator, 0, addAngle("Tilt", 30));
        slat = ExtrusionElem::create(&doc,
                                     author.addSketch(author.addSketchPlane(plane),
                                                      {hinge, hinge + along, hinge + along + across, hinge + across}),
                                     0, 0.001);
    });
    change([&] { Drawing::move(edge, {0.5, 0, 0}); });
    // Three moves in one change, two of them of the same plane. They have to add up: the edge goes
    // from 3.5 to 4.5, and the level from 4 to 5.
    change([&] {
        Drawing::move(level, {0, 0, 1});
        Drawing::move(edge, {0.5, 0, 0});
        Drawing::move(edge, {0.5, 0, 0});
    });
    const auto expectAt = [&](double x, double z) {
        Outline box;
        ASSERT_TRUE(slat->getBBox(&box));
        EXPECT_LT(vecDist(box.getMin(), {x, 0, z}), 0.002) << x;
    };
    expectAt(4.5, 5);
    // Without the edge plane, nothing tells the x of the hinge, so it has to stay at 4.5 while the
    // level still carries it up to 6.
    change([&] { doc.deleteElementAndChildren(edge->getId()); });
    change([&] { Drawing::move(level, {0, 0, 1}); });
    expectAt(4.5, 6);
}

// Both planes were drawn on either side of the hinge, so only the label shows whether the shutter is open.
TEST_F(AuthorsDimensionsTest, AShutterStaysAsItWasDrawn) {
    // A closed and a fully open shutter lie in the same plane. They differ in the angle, and in
    // whether the outline extends to the right or to the left of the hinge.
    for (const double drawn : {180.0, 0.0})
        for (const double x : {0.0, 5.0, -7.0}) {  // within the drawn part of the planes, at its end, and beyond
            ElementId opening;
            const RefPlane* plane = nullptr;
            const ExtrusionElem* shutter = nullptr;
            const XYZ hinge(x, 0, 0), up(0, 0, 2), out(std::cos(drawn * kDegree), 0, 0);
            change([&] {
                opening = addAngle("Opening", drawn);
                const RefPlane* wall = author.addPlane(1, 0);
                plane = author.addPlane(1, 0);
                // Wall and shutter are drawn alike in both cases, so nothing but the value of the
                // parameter tells 0 from 180.
                addAngularDim(wall, plane, hinge, {0, 0, 1}, {1, 0, 0})->setSegParamId(author.evaluator, 0, opening);
                shutter = ExtrusionElem::create(
                    &doc,
                    author.addSketch(author.addSketchPlane(plane), {hinge, hinge + out, hinge + out + up, hinge + up}),
                    0, 0.001);
            });
            for (const double degrees : {drawn, 90.0}) {
                // The first pass checks the shutter as it was drawn, without giving a value,
                // because labelling must not flip it. The second pass opens it to 90.
                if (degrees != drawn)
                    give(opening, degrees * kDegree);
                Outline box;
                ASSERT_TRUE(shutter->getBBox(&box));
                // The corner opposite the hinge, relative to it. The two corners of the box add up
                // to twice the hinge plus this: for x = 5 at 90 degrees, (10, 1, 2).
                const XYZ end(std::cos(degrees * kDegree), std::sin(degrees * kDegree), 2);
                EXPECT_LT(vecDist(box.getMin() + box.getMax(), 2 * hinge + end), 0.005) << x << ", " << degrees;
            }
            change([&] {
                doc.deleteElementAndChildren(plane->getId());
                family->removeUserParam(opening);
            });
        }
}

// The outline may start with either edge.
TEST_F(AuthorsDimensionsTest, AnEdgeOnAPlaneStaysThereWhenAnotherIsLabelledFromIt) {
    for (const int first : {0, 2}) {
        ElementId depth;
        const ExtrusionElem* board = nullptr;
        change([&] {
            depth = author.addParameter("Depth", 2);
            // The outline isn't locked to this plane. One of its edges merely lies on it, and that
            // has to decide which edge stays.
            author.addPlane(1, 0);
            std::vector<XYZ> corners{{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}};
            std::rotate(corners.begin(), corners.begin() + first, corners.end());
            VarSketch* outline = author.addSketch(floor, corners);
            author.addDimension(outline->getCurveElem(0), outline->getCurveElem(2), {0, 1, 0}, outline)
                ->setSegParamId(author.evaluator, 0, depth);
            board = ExtrusionElem::create(&doc, outline, 0, 1);
        });
        give(depth, 5);
        Outline box;
        ASSERT_TRUE(board->getBBox(&box));
        EXPECT_NEAR(box.getMin().y, 0, 1e-6) << first;
        EXPECT_NEAR(box.getMax().y, 5, 1e-6) << first;
        change([&] {
            doc.deleteElementAndChildren(board->getId());
            family->removeUserParam(depth);
        });
    }
}

// The rail is at a fixed distance from the right side, or isn't connected with it. The post is moved there and back.
TEST_F(AuthorsDimensionsTest, AnEdgeKeepsItsPlaneWhenAnotherOneMeetsIt) {
    ElementId post, width;
    change([&] { post = author.addParameter("Post", 1), width = author.addParameter("Width", 5); });
    for (const int axis : {0, 1}) {
        // In the round for x, the rail is locked at 1 from the last plane. In the round for y, it
        // has no dimension, and the edge has to keep it all the same.
        const bool isRailHeld = axis == 0;
        const XYZ dir = vecGetBasis(axis), across = vecGetBasis(1 - axis);
        give(post, 1);
        const ExtrusionElem* board = nullptr;
        change([&] {
            const RefPlane *first = author.addPlane(axis, 0), *last = author.addPlane(axis, 5),
                           *rail = author.addPlane(axis, 4);
            label(first, last, axis, width);
            if (isRailHeld)
                author.addDimension(rail, last, dir, nullptr, true);
            label(first, author.addPlane(axis, 1), axis, post);
            // The far edge of the board is drawn at 4, on the rail, without a dimension. Which
            // plane it belongs to is inferred from where it lies.
            board = ExtrusionElem::create(
                &doc, author.addSketch(floor, {3 * dir, 4 * dir, 4 * dir + across, 3 * dir + across}), 0, 1);
        });
        // The post arrives at 4, so two planes now go through the edge. The edge must not change
        // over to the post, even when planes are looked for again in this position.
        give(post, 4);
        change([&] { author.addPlane(2, 8); });  // outlines look for their nearest planes again
        give(post, 1);
        Outline box;
        ASSERT_TRUE(board->getBBox(&box));
        // Had the edge gone over to the post, it would have followed it back to 1.
        EXPECT_NEAR(box.getMax()[axis], 4, 1e-6);
    }
}

// The lid lies on a base whose height changes, and can be opened. Only the angle connects it to the base.
TEST_F(AuthorsDimensionsTest, AClosedLidStaysOnItsBox) {
    // The lid and the plane that it lies on coincide when drawn, so the order in which they were
    // created must not decide which of them moves.
    for (const bool isLidFirst : {false, true}) {
        ElementId height, opening;
        RefPlane* lid = nullptr;
        change([&] {
            height = author.addParameter("Height", 3), opening = addAngle("Opening", 0);
            const RefPlane* ground = author.addPlane(2, 0);
            RefPlane* const drawn[] = {author.addPlane(2, 3), author.addPlane(2, 3)};
            // If the lid comes first, it is plane 0 and the base is plane 1; otherwise it is the
            // other way round.
            lid = drawn[!isLidFirst];
            const RefPlane* base = drawn[isLidFirst];
            label(ground, base, 2, height);
            addAngularDim(base, lid, {0, 0, 3}, {0, -1, 0}, {1, 0, 0})->setSegParamId(author.evaluator, 0, opening);
        });
        // The closed positions come before and after the open ones. From 20 degrees at 3, the lid
        // is closed and lowered to 1 in one step, and then raised to 5 while it is closed.
        for (const auto& [high, degrees] : {std::pair(4.0, 0.0), {2.0, 20.0}, {3.0, 20.0}, {1.0, 0.0}, {5.0, 0.0}}) {
            SCOPED_TRACE(testing::Message() << isLidFirst << ", " << high << ", " << degrees);
            change([&] {
                EXPECT_EQ(family->setValues({{height, ParamStorage(high)}, {opening, ParamStorage(degrees * kDegree)}}),
                          Err_Success);
            });
            const XYZ normal = lid->getNrmVec(), at = lid->getOrigin();
            // The origin of a plane may slide within it, so the check works out the height of the
            // plane above x = 0, the hinge. From normal · (p - at) = 0 follows z = at.z + normal.x
            // / normal.z * at.x.
            EXPECT_NEAR(at.z + normal.x / normal.z * at.x, high, 1e-6) << "at its hinge";
            // A plane tilted by an angle has the normal (-sin, 0, cos), so this quotient is its
            // tangent. It stays the same if the normal points the other way.
            EXPECT_NEAR(std::atan(-normal.x / normal.z), degrees * kDegree, 1e-6);
        }
        change([&] { family->removeUserParam(height), family->removeUserParam(opening); });
    }
}

// The shelf is raised to the hinge of the lid and lowered again, and the post is moved to the hinge and back. The lid
// stays where it is.
TEST_F(AuthorsDimensionsTest, ALidIgnoresOtherPlanesAtItsHinge) {
    // The hinge is held by the base plane at 3. Planes that merely pass through it for a while
    // must not take it along when they leave.
    ElementId shelfHeight, distance;
    const RefPlane* lid = nullptr;
    change([&] {
        const ElementId height = author.addParameter("Height", 3), opening = addAngle("Opening", 20);
        shelfHeight = author.addParameter("Shelf", 1), distance = author.addParameter("Post", 1);
        const RefPlane *ground = author.addPlane(2, 0), *base = author.addPlane(2, 3), *back = author.addPlane(0, 0);
        label(ground, base, 2, height);
        lid = author.draw(new RefPlane(&doc, ElementId(), ElementId(), {0, 1, 0}, {0, 0, 3},
                                       {std::cos(20 * kDegree), 0, 3 + std::sin(20 * kDegree)}));
        addAngularDim(base, lid, {0, 0, 3}, {0, -1, 0}, {1, 0, 0})->setSegParamId(author.evaluator, 0, opening);
        label(ground, author.addPlane(2, 1), 2, shelfHeight);
        label(back, author.addPlane(0, 1), 0, distance);
    });
    // One value per step. The shelf coincides with the base at 3, and the post goes through the
    // hinge at 0; then each returns to 1.
    for (const auto& [param, value] :
         {std::pair(shelfHeight, 3.0), {shelfHeight, 1.0}, {distance, 0.0}, {distance, 1.0}}) {
        give(param, value);
        const XYZ normal = lid->getNrmVec(), at = lid->getOrigin();
        // The height of the lid above x = 0, which doesn't depend on where in the plane its origin
        // is.
        EXPECT_NEAR(at.z + normal.x / normal.z * at.x, 3, 1e-6) << value;
    }
}

// Both leaves are 2 wide. In the open door, they are at right angles to the wall, and their planes coincide with
// others.
TEST_F(AuthorsDimensionsTest, AFoldingDoorThatWasDrawnOpenCanBeClosed) {
    ElementId fold;
    const ExtrusionElem* leaves[2] = {};
    change([&] {
        fold = addAngle("Fold", 90);
        // The id isn't kept, because the two formulas refer to the parameter by its name.
        author.addParameter("Leaf", 2);
        const ElementId x = author.addParameter("Knee X", 0), y = author.addParameter("Knee Y", 2);
        // The knee is where the leaves meet. Its position is calculated from the fold: (0, 2) at
        // 90 degrees, as drawn, and (1.732, 1) at 30.
        EXPECT_EQ(family->setFormula(x, "Leaf * cos(Fold)"), Err_Success);
        EXPECT_EQ(family->setFormula(y, "Leaf * sin(Fold)"), Err_Success);
        RefPlane *start = author.addPlane(0, 0), *wall = author.addPlane(1, 0);
        // The start and the wall are the planes that stay in place, so changed lengths move the
        // planes of the knee.
        start->setDefinesOrigin(true), wall->setDefinesOrigin(true);
        const RefPlane *kneeX = author.addPlane(0, 0), *kneeY = author.addPlane(1, 2);
        label(start, kneeX, 0, x), label(wall, kneeY, 1, y);
        for (const int i : {0, 1}) {
            // Leaf 0 goes from the wall to the knee, and leaf 1 from the knee back to the wall.
            // Both are drawn along the same line, and both are 7 high.
            const XYZ hinge(0, 2 * i, 0), end(0, 2 - 2 * i, 0), up(0, 0, 7);
            auto* plane = author.draw(new RefPlane(&doc, ElementId(), ElementId(), {0, 0, 1}, hinge, end));
            // Leaf 0 turns about +z from the wall, and leaf 1 about -z from the plane of the knee.
            // The door therefore unfolds in a zigzag, with the end of leaf 1 at (4 cos, 0).
            addAngularDim(i ? kneeY : wall, plane, hinge, {0, 0, i ? -1.0 : 1.0}, {1, 0, 0})
                ->setSegParamId(author.evaluator, 0, fold);
            leaves[i] = ExtrusionElem::create(
                &doc, author.addSketch(author.addSketchPlane(plane), {hinge, end, end + up, hinge + up}), 0, 0.01);
        }
    });
    give(fold, 30 * kDegree);
    for (const int i : {0, 1}) {
        Outline box;
        ASSERT_TRUE(leaves[i]->getBBox(&box));
        // At 30 degrees, leaf 0 reaches from 0 to 1.732, and leaf 1 from there to 3.464. Both are
        // highest at the knee, y = 1. The tolerance leaves room for the thickness of 0.01.
        EXPECT_NEAR(box.getMin().x, 2 * i * std::cos(30 * kDegree), 0.011) << i;
        EXPECT_NEAR(box.getMax().x, 2 * (i + 1) * std::cos(30 * kDegree), 0.011) << i;
        EXPECT_NEAR(box.getMax().y, 1, 0.011) << i;
    }
}

// The upper arm of a lamp is 2 long, and its forearm 1. Their angles may be drawn in any order.
TEST_F(AuthorsDimensionsTest, AForearmStaysAtItsJoint) {
    // The order of the two angular dimensions, and the angles in degrees at which the lamp is
    // drawn.
    struct Row {
        bool isForearmFirst;
        double shoulder, elbow;  // as drawn
    };
    const auto along = [](double degrees) { return XYZ(std::cos(degrees * kDegree), 0, std::sin(degrees * kDegree)); };
    for (const Row& row : {Row{false, 30, 40}, {true, 90, 90}}) {
        SCOPED_TRACE(testing::Message() << row.shoulder << ", " << row.elbow);
        // The elbow is measured from the arm and not from the ground, so the forearm points in the
        // direction shoulder + elbow.
        const XYZ joint = 2 * along(row.shoulder), end = joint + along(row.shoulder + row.elbow), back(0, 1, 0);
        ElementId shoulder, elbow, ways[2];
        const RefPlane *arm = nullptr, *forearm = nullptr;
        const ExtrusionElem* form = nullptr;
        change([&] {
            shoulder = addAngle("Shoulder", row.shoulder), elbow = addAngle("Elbow", row.elbow);
            const RefPlane* base = nullptr;
            // Planes at the joint, one across x and one across z, are placed by formulas from the
            // angle of the shoulder. The dimension is measured from a plane 3 behind the base, so
            // at 120 degrees it is 2 cos 120 + 3 = 2 and not -1.
            for (const int axis : {0, 2}) {
                const RefPlane* start = author.addPlane(axis, -3);  // so far back that no length is negative
                // After the loop, base is the level plane, because the z axis comes last. The
                // shoulder is measured from it.
                base = author.addPlane(axis, 0);
                author.addDimension(start, base, vecGetBasis(axis), nullptr, true);
                // The 1 is a placeholder that the formula replaces. At a shoulder of 30 degrees,
                // Joint X is about 4.73 and Joint Z is 4.
                ElementId& way = ways[axis / 2] = author.addParameter(axis ? "Joint Z" : "Joint X", 1);
                const char* formula = axis ? "2 ft * sin(Shoulder) + 3 ft" : "2 ft * cos(Shoulder) + 3 ft";
                EXPECT_EQ(family->setFormula(way, formula), Err_Success);
                label(start, author.addPlane(axis, vecDot(joint, vecGetBasis(axis))), axis, way);
            }
            arm = author.draw(new RefPlane(&doc, ElementId(), ElementId(), back, {}, joint));
            forearm = author.draw(new RefPlane(&doc, ElementId(), ElementId(), back, joint, end));
            // Adds both dimensions, the elbow first if the row says so. When the elbow comes
            // first, the arm that it is measured from has no angle yet.
            for (const bool isElbow : {row.isForearmFirst, !row.isForearmFirst})
                (isElbow ? addAngularDim(arm, forearm, joint, -back, joint.unit())
                         : addAngularDim(base, arm, {}, -back, {1, 0, 0}))
                    ->setSegParamId(author.evaluator, 0, isElbow ? elbow : shoulder);
            VarSketch* outline =
                author.addSketch(author.addSketchPlane(forearm), {joint, end, end + back, joint + back});
            author.addDimension(outline->getCurveElem(3), outline->getCurveElem(1), end - joint, outline, true);
            form = ExtrusionElem::create(&doc, outline, 0, 0.001);
        });
        // First the shoulder alone changes, then the forearm is folded back onto the arm at 180,
        // and the last two rows change both angles.
        for (const auto& [a, b] : {std::pair(45.0, row.elbow), {0.0, 180.0}, {60.0, 90.0}, {120.0, 20.0}}) {
            change([&, a = a, b = b] {
                EXPECT_EQ(family->setValues({{shoulder, a * kDegree}, {elbow, b * kDegree}}), Err_Success);
            });
            Outline box;
            ASSERT_TRUE(form->getBBox(&box));
            // Two along the arm, half of the forearm and half of its width. For 60 and 90 degrees,
            // that is (0.567, 0.5, 1.982).
            const XYZ middle = 2 * along(a) + 0.5 * along(a + b) + 0.5 * back;
            EXPECT_LT(vecDist(0.5 * (box.getMin() + box.getMax()), middle), 0.002) << a << ", " << b;
        }
        // The next row adds parameters with the same names. The joint's formulas use the shoulder,
        // so the two lengths are removed before it.
        change([&] {
            doc.deleteElementsAndChildren(kvo::Set<ElementId>{arm->getId(), forearm->getId()});
            for (const ElementId param : {ways[0], ways[1], shoulder, elbow})
                family->removeUserParam(param);
        });
    }
}

// The strut is 2 long and leans away from the wall. Its foot was drawn at the level, which doesn't move with it.
TEST_F(AuthorsDimensionsTest, AStrutStaysAtItsFootWhicheverEndDefinesTheOrigin) {
    // Which of the level planes stays in place, which is created first, from which one the height
    // is measured, and the angle from the wall in degrees.
    struct Row {
        bool isHeadOrigin, isHeadFirst, isMeasuredDownwards;
        double drawn;
    };
    for (const Row& row : {Row{true, false, false, 60},
                           {true, false, true, 60},
                           {false, true, false, 90},
                           {false, true, true, 90},
                           {false, false, false, 90}}) {
        SCOPED_TRACE(testing::Message() << row.isHeadOrigin << row.isHeadFirst << row.isMeasuredDownwards);
        // At 90 degrees the strut is level, so the planes of its foot and its head coincide. At
        // 60, the head is 1 above the foot.
        const double high = 2 * std::cos(row.drawn * kDegree);
        const XYZ end(2 * std::sin(row.drawn * kDegree), 0, high), back(0, 1, 0);
        ElementId lean, height;
        const ExtrusionElem* strut = nullptr;
        kvo::Set<ElementId> drawn;
        change([&] {
            lean = addAngle("Lean", row.drawn), height = author.addParameter("Height", high);
            EXPECT_EQ(family->setFormula(height, "2 ft * cos(Lean)"), Err_Success);
            const RefPlane* wall = author.addPlane(0, 0);
            RefPlane* ends[2];  // foot and head
            // Index 0 is the foot and 1 the head. The loop creates them in the order of the row,
            // but stores them under the same indices.
            for (const int i : {row.isHeadFirst, !row.isHeadFirst})
                ends[i] = author.addPlane(2, i * high);
            // The plane that defines the origin must not move, so a changed height has to move the
            // other end.
            ends[row.isHeadOrigin]->setDefinesOrigin(true);
            label(ends[row.isMeasuredDownwards], ends[!row.isMeasuredDownwards], 2, height);
            const auto* plane = author.draw(new RefPlane(&doc, ElementId(), ElementId(), back, {}, end));
            // The lean is measured from the upright wall: turning z about +y leads to (sin, 0,
            // cos), away from the wall.
            addAngularDim(wall, plane, {}, back, {0, 0, 1})->setSegParamId(author.evaluator, 0, lean);
            strut = ExtrusionElem::create(
                &doc, author.addSketch(author.addSketchPlane(plane), {{}, end, end + back, back}), 0, 0.001);
            drawn = {wall->getId(), ends[0]->getId(), ends[1]->getId(), plane->getId()};
        });
        for (const double degrees : {30.0, 45.0}) {
            give(lean, degrees * kDegree);
            // If the head stays, the foot goes down. Drawn at 60 with the head at 1 and then set
            // to 30, the strut rises 1.732, so its foot is at -0.732. If the foot stays, it is at
            // 0.
            const double rise = 2 * std::cos(degrees * kDegree), foot = row.isHeadOrigin ? high - rise : 0;
            Outline box;
            ASSERT_TRUE(strut->getBBox(&box));
            EXPECT_NEAR(box.getMin().z, foot, 0.002) << degrees;
            EXPECT_NEAR(box.getMax().z, foot + rise, 0.002) << degrees;
        }
        // Height, whose formula reads Lean, is removed before it.
        change([&] {
            doc.deleteElementsAndChildren(drawn);
            family->removeUserParam(height), family->removeUserParam(lean);
        });
    }
}

// Mirroring reverses the sense of rotation. The angle must still be positive and open the lid
// upwards, now towards smaller x.
TEST_F(AuthorsDimensionsTest, AMirroredLidOpensTheOtherWay) {
    ElementId height, opening;
    kvo::Set<ElementId> drawn;
    const ExtrusionElem* lid = nullptr;
    change([&] {
        height = author.addParameter("Height", 3), opening = addAngle("Opening", 30);
        const RefPlane *ground = author.addPlane(2, 0), *top = author.addPlane(2, 3), *side = author.addPlane(0, 2);
        label(ground, top, 2, height);
        const XYZ hinge(2, 0, 3), back(0, 1, 0), end = hinge + 2 * XYZ(std::cos(30 * kDegree), 0, 0.5);
        const RefPlane* plane = author.draw(new RefPlane(&doc, ElementId(), ElementId(), back, hinge, end));
        AngularDim* angle = addAngularDim(top, plane, hinge, -back, {1, 0, 0});
        angle->setSegParamId(author.evaluator, 0, opening);
        VarSketch* outline = author.addSketch(author.addSketchPlane(plane), {hinge, end, end + back, hinge + back});
        // Locks the length of 2 between the hinge and the free edge.
        author.addDimension(outline->getCurveElem(3), outline->getCurveElem(1), end - hinge, outline, true);
        lid = ExtrusionElem::create(&doc, outline, 0, 0.001);
        // The top and the ground aren't mirrored, so the mirrored angle is still measured from the
        // same level plane, and the height still moves the hinge.
        drawn = {side->getId(), plane->getId(), angle->getId(), lid->getId()};
    });
    // The mirror is at x = 5, so the side plane and the hinge go from 2 to 8.
    change([&] { EXPECT_EQ(mirrorElements(&doc, drawn, Plane({1, 0, 0}, {5, 0, 0})), Err_Success); });
    for (const auto& [high, degrees] : {std::pair(3.0, 30.0), {4.0, 20.0}, {2.0, 0.0}, {3.0, 60.0}}) {
        change([&, high = high, degrees = degrees] {
            EXPECT_EQ(family->setValues({{height, ParamStorage(high)}, {opening, ParamStorage(degrees * kDegree)}}),
                      Err_Success);
        });
        Outline box;
        ASSERT_TRUE(lid->getBBox(&box));
        // The lid now extends from 8 towards smaller x. At 30 degrees it ends at 6.268, and its
        // free edge is 1 above the hinge.
        EXPECT_NEAR(box.getMin().x, 8 - 2 * std::cos(degrees * kDegree), 0.002) << degrees;
        EXPECT_NEAR(box.getMax().z, high + 2 * std::sin(degrees * kDegree), 0.002) << degrees;
    }
}

// As drawn, the joint happens to be above the edge of the desk.
TEST_F(AuthorsDimensionsTest, ALevelForearmIgnoresAPlaneAtItsJoint) {
    ElementId reach;
    const ExtrusionElem* form = nullptr;
    // The arm is 2 long and rises at 60 degrees from (-1, 0, 0), which puts the joint at x = 0 and
    // a height of √3. The forearm goes back from there, 1 long and level.
    const XYZ hinge(-1, 0, 0), joint(0, 0, std::sqrt(3)), end(-1, 0, joint.z), back(0, 1, 0);
    change([&] {
        reach = author.addParameter("Reach", 1);
        const RefPlane *edge = author.addPlane(0, 0), *post = author.addPlane(0, -1), *desk = author.addPlane(2, 0);
        label(post, edge, 0, reach);
        const auto* arm = author.draw(new RefPlane(&doc, ElementId(), ElementId(), back, hinge, joint));
        const RefPlane* forearm = author.addPlane(2, joint.z);
        addAngularDim(desk, arm, hinge, -back, {1, 0, 0})->setSegParamId(author.evaluator, 0, addAngle("Shoulder", 60));
        // The arm points at 60 degrees, and another 120 make 180, so the forearm is level and
        // points towards smaller x.
        addAngularDim(arm, forearm, joint, -back, (joint - hinge).unit())
            ->setSegParamId(author.evaluator, 0, addAngle("Elbow", 120));
        form = ExtrusionElem::create(
            &doc, author.addSketch(author.addSketchPlane(forearm), {joint, end, end + back, joint + back}), 0, 0.001);
    });
    // The post goes from -1 to -1.5 and takes the arm with it, so the joint goes from 0 to -0.5.
    // Had the forearm been attached to the edge of the desk, it would have stayed at x = 0.
    give(reach, 1.5);
    Outline box;
    ASSERT_TRUE(form->getBBox(&box));
    EXPECT_NEAR(box.getMin().x, -1.5, 1e-6);
    EXPECT_NEAR(box.getMax().x, -0.5, 1e-6);
}

// The lid is between two planes, and is opened all the way.
TEST_F(AuthorsDimensionsTest, PlanesAtADistanceRotateTogether) {
    ElementId height, opening;
    const RefPlane* faces[2] = {};
    change([&] {
        height = author.addParameter("Height", 3), opening = addAngle("Opening", 0);
        const RefPlane *ground = author.addPlane(2, 0), *top = author.addPlane(2, 3);
        label(ground, top, 2, height);
        // A plane through the hinge, across the direction in which the lid extends.
        author.addPlane(0, 0);
        for (const int i : {0, 1})
            faces[i] = author.addPlane(2, 3 + 0.5 * i);
        // Only the lower face has an angle. The upper one is held at 0.5 from it by this lock and
        // has to rotate with it.
        author.addDimension(faces[0], faces[1], {0, 0, 1}, nullptr, true);
        addAngularDim(top, faces[0], {0, 0, 3}, {0, -1, 0}, {1, 0, 0})->setSegParamId(author.evaluator, 0, opening);
    });
    for (const auto& [high, degrees] : {std::pair(4.0, 0.0), {4.0, 180.0}, {2.0, 180.0}, {5.0, 0.0}}) {
        change([&, high = high, degrees = degrees] {
            EXPECT_EQ(family->setValues({{height, ParamStorage(high)}, {opening, ParamStorage(degrees * kDegree)}}),
                      Err_Success);
        });
        // Turned by 180 degrees, the lid is upside down, so the second face is 0.5 below the first
        // one: at a height of 4, the faces are at 4 and 3.5. Keeping it above would mean that it
        // was only shifted.
        for (const int i : {0, 1})
            EXPECT_NEAR(faces[i]->getOrigin().z, high + (degrees == 0 ? 0.5 : -0.5) * i, 1e-6)
                << high << ", " << degrees;
    }
}

// The shutter was drawn closed: both sides are on planes of the window, and the one at the hinge comes last.
TEST_F(AuthorsDimensionsTest, AnOpenShutterStaysAtItsHingeWhenItsWidthChanges) {
    ElementId width, swing;
    const ExtrusionElem* shutter = nullptr;
    change([&] {
        width = author.addParameter("Width", 3), swing = addAngle("Swing", 0);
        const RefPlane *left = author.addPlane(0, 0), *right = author.addPlane(0, 3), *wall = author.addPlane(1, 0),
                       *leaf = author.addPlane(1, 0);
        label(left, right, 0, width);
        addAngularDim(wall, leaf, {0, 0, 0}, {0, 0, 1}, {1, 0, 0})->setSegParamId(author.evaluator, 0, swing);
        VarSketch* outline =
            author.addSketch(author.addSketchPlane(leaf), {{3, 0, 0}, {3, 0, 5}, {0, 0, 5}, {0, 0, 0}});
        author.addDimension(outline->getCurveElem(2), outline->getCurveElem(0), {1, 0, 0}, outline)
            ->setSegParamId(author.evaluator, 0, width);
        shutter = ExtrusionElem::create(&doc, outline, 0, 0.1);
    });
    // At 180 degrees, the leaf lies in the wall's plane again, but extends from the hinge to x =
    // -3, away from the right plane of the window.
    give(swing, std::numbers::pi);
    // The width moves the right plane as well, but the open shutter has to grow to the left, from
    // 0 to -5 and then -2.
    for (const double size : {5.0, 2.0}) {
        give(width, size);
        Outline box;
        ASSERT_TRUE(shutter->getBBox(&box));
        EXPECT_NEAR(box.getMin().x, -size, 1e-6);
        EXPECT_NEAR(box.getMax().x, 0, 1e-6) << size;
    }
}

// Nothing but its angle holds the table at the wall, and its front was drawn first.
TEST_F(AuthorsDimensionsTest, AFoldingTableStaysAtTheWallWhenItGetsDeeper) {
    ElementId depth;
    const ExtrusionElem* table = nullptr;
    change([&] {
        depth = author.addParameter("Depth", 2);
        // The wall, in which the back edge of the table lies. The outline has no dimension to it.
        author.addPlane(1, 0);
        const RefPlane *level = author.addPlane(2, 3), *plane = author.addPlane(2, 3);
        // The table extends towards -y, so the angle is measured from there. Its centre at y = 0
        // is what tells the solver which edge to keep.
        addAngularDim(level, plane, {0, 0, 3}, {-1, 0, 0}, {0, -1, 0})
            ->setSegParamId(author.evaluator, 0, addAngle("Fold", 0));
        VarSketch* outline =
            author.addSketch(author.addSketchPlane(plane), {{0, -2, 3}, {4, -2, 3}, {4, 0, 3}, {0, 0, 3}});
        author.addDimension(outline->getCurveElem(2), outline->getCurveElem(0), {0, 1, 0}, outline)
            ->setSegParamId(author.evaluator, 0, depth);
        table = ExtrusionElem::create(&doc, outline, 0, 0.1);
    });
    // The front goes from -2 to -3, although it is the first line of the outline, and the back
    // stays at 0.
    give(depth, 3);
    Outline box;
    ASSERT_TRUE(table->getBBox(&box));
    EXPECT_NEAR(box.getMin().y, -3, 1e-6);
    EXPECT_NEAR(box.getMax().y, 0, 1e-6);
}

// The head of a lamp is at the end of its arm, which is as wide as the head allows.
TEST_F(AuthorsDimensionsTest, AnOutlineFollowsTheFormThatItIsLockedTo) {
    for (const bool isLockedToFace : {false, true}) {
        ElementId reach;
        VarSketch* outline = nullptr;
        const ExtrusionElem *arm = nullptr, *head = nullptr;
        change([&] {
            reach = author.addParameter("Reach", 3);
            VarSketch* sketch = author.addSketch(floor, {{0, 0, 0}, {3, 0, 0}, {3, 1, 0}, {0, 1, 0}});
            author.addDimension(sketch->getCurveElem(3), sketch->getCurveElem(1), {1, 0, 0}, sketch)
                ->setSegParamId(author.evaluator, 0, reach);
            arm = ExtrusionElem::create(&doc, sketch, 0, 1), outline = sketch;
        });
        change([&] {
            // The end of the arm is either a face of the solid or the line from which that face
            // was made. Both are at x = 3, and the head has to follow either of them.
            const GeomRef end = isLockedToFace ? GeomRef(arm->getId(), arm->getSideFaceId(1))
                                               : Drawing::refTo(outline->getCurveElem(1));
            VarSketch* sketch = author.addSketch(floor, {{2, 2, 0}, {4, 2, 0}, {4, 3, 0}, {2, 3, 0}});
            // The sides of the head are at 4 and 2, so they are locked at 1 on either side of the
            // arm's end.
            for (const int side : {1, 3})
                LinearConstraint::create(&doc, {end, Drawing::refTo(sketch->getCurveElem(side))}, {1, 0, 0}, {0, 0, 1},
                                         sketch->getId())
                    ->setSegLocked(author.evaluator, 0, true);
            // This lock belongs to the outline of the arm, so the arm depends on the head in y,
            // while the head depends on the arm in x. Evaluating one outline completely before the
            // other isn't enough here.
            author.addDimension(outline->getCurveElem(2), sketch->getCurveElem(0), {0, 1, 0}, outline, true);
            head = ExtrusionElem::create(&doc, sketch, 0, 1);
        });
        // The arm's end goes to 5, and the head with it: from 4 to 6, still 2 wide.
        give(reach, 5);
        Outline box;
        ASSERT_TRUE(head->getBBox(&box));
        EXPECT_NEAR(box.getMin().x, 4, 1e-6) << isLockedToFace;
        EXPECT_NEAR(box.getMax().x, 6, 1e-6) << isLockedToFace;
        change([&] { family->removeUserParam(reach); });
    }
}

// The slats are instances of a loaded family, placed on the tilting plane and repeated upwards.
// The tilt has to turn each instance without turning the step of the array.
TEST_F(AuthorsDimensionsTest, SlatsOfALouvreStayAboveEachOtherWhenTheyTilt) {
    FamilyDraft slat;
    slat.makeBlockForPlanes({1, 4, 0.1}, "S");
    // The family is loaded from disk, so it is saved in a temporary folder first. The name of the
    // file, Slat, is the name by which it is found afterwards.
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&slat.doc, (file.folder + "/Slat.family").c_str()), Err_Success);
    ElementId tilt;
    const BaseArray* louvre = nullptr;
    change([&] {
        tilt = addAngle("Tilt", 30);
        const XYZ end(std::cos(30 * kDegree), 0, std::sin(30 * kDegree));
        const RefPlane *sill = author.addPlane(2, 0),
                       *plane = author.draw(new RefPlane(&doc, ElementId(), ElementId(), {0, 1, 0}, {}, end));
        addAngularDim(sill, plane, {}, {0, -1, 0}, {1, 0, 0})->setSegParamId(author.evaluator, 0, tilt);
        ASSERT_EQ(author.load((file.folder + "/Slat.family").c_str()), Err_Success);
        const Instance* first = author.place(author.findType("Slat", "S"), {}, author.addSketchPlane(plane));
        louvre = BaseArray::create(&doc, {first->getId()}, Trf::translation({0, 0, 1}), 4);
    });
    for (const double degrees : {60.0, 90.0, 0.0, 45.0}) {
        give(tilt, degrees * kDegree);
        for (int i = 0; i < 4; ++i) {
            const Trf place = doc.getElementAs<Instance>(louvre->getMember(i)[0])->getTrf();
            // Had the step tilted with the plane, the upper slats would have moved sideways. The
            // origins have to stay at the heights 0, 1, 2 and 3.
            EXPECT_LT(vecDist(place.getOrigin(), {0, 0, 1.0 * i}), 1e-6) << i << " at " << degrees;
            EXPECT_NEAR(place.getX().z, std::sin(degrees * kDegree), 1e-6) << i << " at " << degrees;
        }
    }
}

// A row and a ring, whose centre is 5 away from the joint of the arm.
TEST_F(AuthorsDimensionsTest, SocketsRotateWithTheirArmWhenTheirNumberAndSpacingChange) {
    FamilyDraft socket;
    socket.makeBlockForPlanes({0.1, 0.1, 0.1}, "S");
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&socket.doc, (file.folder + "/Socket.family").c_str()), Err_Success);
    ElementId number, spacing, angle, swivel;
    BaseArray *row = nullptr, *ring = nullptr;
    const auto along = [](double degrees) { return XYZ(std::cos(degrees * kDegree), std::sin(degrees * kDegree), 0); };
    // A rotation about a point 5 along the arm. Its axis is horizontal and at right angles to the
    // arm, so the ring lies in the arm's upright plane.
    const auto turn = [&](double degrees, double by) {
        Trf step;
        step.setToRotationAtPoint(5 * along(degrees), along(degrees + 90), by * kDegree);
        return step;
    };
    change([&] {
        number = author.addParameter("Sockets", Owner<ParamDef>(new ParamDefInt), 4);
        spacing = author.addParameter("Spacing", 1), angle = addAngle("Angle", 30), swivel = addAngle("Swivel", 30);
        const RefPlane *wall = author.addPlane(1, 0),
                       *arm = author.draw(new RefPlane(&doc, ElementId(), ElementId(), {0, 0, 1}, {}, 5 * along(30)));
        addAngularDim(wall, arm, {}, {0, 0, 1}, {1, 0, 0})->setSegParamId(author.evaluator, 0, swivel);
        ASSERT_EQ(author.load((file.folder + "/Socket.family").c_str()), Err_Success);
        // Places a socket on the arm's plane at a distance from the joint and repeats it four
        // times. Both arrays take their number from the same parameter.
        const auto repeat = [&](double place, const Trf& step) {
            const Instance* part =
                author.place(author.findType("Socket", "S"), place * along(30), author.addSketchPlane(arm));
            BaseArray* sockets = BaseArray::create(&doc, {part->getId()}, step, 4);
            sockets->setCountParam(number);
            return sockets;
        };
        // The row starts at 1 and goes outwards in steps of 1. The ring starts at 4, so its radius
        // is 1, and its steps are 30 degrees.
        row = repeat(1, Trf::translation(along(30))), ring = repeat(4, turn(30, 30));
        EXPECT_EQ(PEP::bindProp(row, ARRAY_DISTANCE, spacing), Err_Success);
        EXPECT_EQ(PEP::bindProp(ring, ARRAY_ANGLE, angle), Err_Success);
    });
    // The ring's angle is 40 degrees times the spacing: 20 for a spacing of 0.5 and 80 for 2.
    // Number, steps and direction all change together in the first two rows.
    for (const auto& [count, distance, degrees] : {std::tuple(6, 0.5, 75.0), {3, 2.0, -20.0}, {4, 2.0, 90.0}}) {
        change([&, count = count, distance = distance, degrees = degrees] {
            EXPECT_EQ(family->setValues({{number, count},
                                         {spacing, distance},
                                         {angle, 40 * distance * kDegree},
                                         {swivel, degrees * kDegree}}),
                      Err_Success);
        });
        // The loop below asks for this many members, so a wrong number has to end the test here.
        ASSERT_EQ(row->getCount(), count);
        const auto placeOf = [&](const BaseArray* sockets, int i) {
            return doc.getElementAs<Instance>(sockets->getMember(i)[0])->getTrf().getOrigin();
        };
        for (int i = 0; i < count; ++i) {
            // For the first row, the last socket is at 1 + 0.5 * 5 = 3.5 from the joint, in the
            // direction 75.
            EXPECT_LT(vecDist(placeOf(row, i), (1 + distance * i) * along(degrees)), 1e-6) << i << " of " << count;
            // The same socket in the ring has turned 5 * 20 = 100 degrees about a centre that has
            // itself moved with the arm.
            EXPECT_LT(vecDist(placeOf(ring, i), turn(degrees, 40 * distance * i).mapPoint(4 * along(degrees))), 1e-6)
                << i << " of " << count;
        }
    }
}

// The legs of a folding table, 2 long, are at right angles to each other when the table is drawn.
TEST_F(AuthorsDimensionsTest, TiltingPartsIgnoreEachOther) {
    ElementId width;
    const ExtrusionElem* legs[2] = {};
    change([&] {
        width = author.addParameter("Width", 6);
        const ElementId fold = addAngle("Fold", 45);
        const RefPlane *left = author.addPlane(0, 0), *right = author.addPlane(0, 6);
        author.addPlane(2, 3);
        label(left, right, 0, width);
        for (const int i : {0, 1}) {
            // The legs lean towards each other from hinges at x = 0 and x = 6. Their planes cross
            // below the table, at (3, 0, 0), but the legs are too short to meet.
            const XYZ hinge(6 * i, 0, 3), back(0, 1, 0),
                down = 2 * XYZ((i ? -1 : 1) * std::sin(45 * kDegree), 0, -std::cos(45 * kDegree));
            auto* plane = author.draw(new RefPlane(&doc, ElementId(), ElementId(), back, hinge, hinge + down));
            // The axis is reversed for the right leg, so one parameter opens both legs inwards.
            // Both angles are measured from straight down.
            addAngularDim(i ? right : left, plane, hinge, i ? back : -back, {0, 0, -1})
                ->setSegParamId(author.evaluator, 0, fold);
            legs[i] = ExtrusionElem::create(&doc,
                                            author.addSketch(author.addSketchPlane(plane),
                                                             {hinge, hinge + back, hinge + back + down, hinge + down}),
                                            0, 0.01);
        }
    });
    // The right leg has to go with its hinge to 9 and the left one has to stay at 0. Neither may
    // take the other's plane for an edge of its own, which would change its length.
    give(width, 9);
    for (const int i : {0, 1}) {
        Outline box;
        ASSERT_TRUE(legs[i]->getBBox(&box));
        EXPECT_NEAR(i ? box.getMax().x : box.getMin().x, 9 * i, 0.011) << i;
        EXPECT_NEAR(box.getMax().z, 3, 0.011) << i;
        // 2 long, 1 wide and 0.01 thick.
        EXPECT_NEAR(Drawing::volumeOf(legs[i]), 0.02, 1e-6) << i;
    }
}

// The head of a lamp, 3 long, is drawn on a tilting plane and constrained by nothing else.
TEST_F(AuthorsDimensionsTest, FormsKeepTheirShapeWhenTheirPlaneTilts) {
    ElementId tilt;
    const ExtrusionElem* head = nullptr;
    const XYZ joint(1, 0, 4), along(std::cos(30 * kDegree), 0, std::sin(30 * kDegree)), across(0, 1, 0);
    change([&] {
        tilt = addAngle("Tilt", 30);
        author.addPlane(0, 0);
        const RefPlane *level = author.addPlane(2, 4),
                       *plane =
                           author.draw(new RefPlane(&doc, ElementId(), ElementId(), across, joint, joint + 3 * along));
        addAngularDim(level, plane, joint, {0, -1, 0}, {1, 0, 0})->setSegParamId(author.evaluator, 0, tilt);
        // The outline has no dimensions, so its corners must be carried along with the plane.
        // Projecting them onto the new plane instead would shorten the head.
        head = ExtrusionElem::create(
            &doc,
            author.addSketch(author.addSketchPlane(plane),
                             {joint, joint + 3 * along, joint + 3 * along + across, joint + across}),
            0, 0.5);
    });
    for (const double degrees : {31.0, 90.0, 0.0, -45.0, 30.0}) {
        give(tilt, degrees * kDegree);
        EXPECT_NEAR(Drawing::volumeOf(head), 1.5, 1e-6) << degrees;
        const XYZ size = 3 * XYZ(std::cos(degrees * kDegree), 0, std::sin(degrees * kDegree));
        Outline box;
        ASSERT_TRUE(head->getBBox(&box));
        // The length of 3 contributes 3 |cos|, and the thickness of 0.5 contributes 0.5 |sin|,
        // which is a sixth of size.z. At 90 degrees, just 0.5 is left.
        EXPECT_NEAR(box.getSize().x, std::fabs(size.x) + std::fabs(size.z) / 6, 1e-6) << degrees;
    }
}

// The line is the symbol of an open door leaf in plan.
TEST_F(AuthorsDimensionsTest, LinesRotateWithThePlaneTheyAreLockedTo) {
    ElementId swing;
    const CurveElem* line = nullptr;
    change([&] {
        swing = addAngle("Swing", 45);
        const RefPlane *wall = author.addPlane(1, 0),
                       *leaf =
                           author.draw(new RefPlane(&doc, ElementId(), ElementId(), {0, 0, 1}, {0, 0, 0}, {3, 3, 0}));
        addAngularDim(wall, leaf, {0, 0, 0}, {0, 0, 1}, {1, 0, 0})->setSegParamId(author.evaluator, 0, swing);
        // The line is drawn on the floor and not in a sketch. It is √8 long and starts at the
        // hinge.
        line = CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, {2, 2, 0})), floor->getId(),
                                 CurveElem::Type::Symbolic);
        // Locks the distance of 0, measured at right angles to the leaf as it is drawn.
        author.addDimension(leaf, line, {-std::sqrt(0.5), std::sqrt(0.5), 0}, nullptr, true);
    });
    for (const double degrees : {90.0, 30.0}) {
        give(swing, degrees * kDegree);
        // The line has to keep its length and its start at the hinge, so at 90 degrees it ends at
        // (0, 2.83).
        const XYZ due = std::sqrt(8) * XYZ(std::cos(degrees * kDegree), std::sin(degrees * kDegree), 0);
        EXPECT_LT(vecDist(line->getCurve()->getEnd(1), due), 1e-6) << degrees;
    }
}

// The side from (5, 0) to (2, 3) is at an angle to the front.
TEST_F(AuthorsDimensionsTest, ALabelledAngleDrivesItsOutline) {
    ElementId angle;
    const ExtrusionElem* form = nullptr;
    change([&] {
        angle = addAngle("Angle", 45);
        VarSketch* outline = author.addSketch(floor, {{0, 0, 0}, {5, 0, 0}, {2, 3, 0}, {0, 3, 0}});
        // Three sides are locked to planes at y = 0, x = 0 and y = 3, so only the sloping side is
        // left for the angle to move.
        align(outline, 0, author.addPlane(1, 0), 1);
        align(outline, 3, author.addPlane(0, 0), 0);
        align(outline, 2, author.addPlane(1, 3), 1);
        // The corner at (5, 0) is between the directions (-3, 3) and (-1, 0), which are 45 degrees
        // apart, as the label says.
        AngularDim* dimension =
            addAngularDim(outline->getCurveElem(1), outline->getCurveElem(0), {5, 0, 0}, {0, 0, 1}, {-1, 0, 0});
        // Both lines belong to this outline, so the dimension is made part of it before it gets
        // its label.
        dimension->setSketchId(outline->getId());
        EXPECT_EQ(dimension->setSegParamId(author.evaluator, 0, angle), Err_Success);
        form = ExtrusionElem::create(&doc, outline, 0, 1);
    });
    for (const double degrees : {60.0, 90.0, 40.0}) {
        give(angle, degrees * kDegree);
        Outline box;
        ASSERT_TRUE(form->getBBox(&box));
        // The angle doesn't tell where the sloping side crosses the front, so the length of the
        // front is taken from the box. The back is shorter by 3 / tan(angle), and the mean of the
        // two times the depth of 3 is the area; the height is 1.
        EXPECT_NEAR(Drawing::volumeOf(form), 3 * (box.getMax().x - 1.5 / std::tan(degrees * kDegree)), 1e-6) << degrees;
    }
}

// A reporting parameter somewhere else in the family must not keep a new outline from being
// adjusted in the change that draws it.
TEST_F(AuthorsDimensionsTest, ReportingParametersDoNotPreventNewOutlines) {
    change([&] {
        const ElementId reported = author.addParameter("Reported", 1);
        family->getDefaultParamsForWrite()->setReportingParam(reported, true);
        // The planes are 1 apart, which is also the value of the parameter, and they are far from
        // the box below.
        label(author.addPlane(0, 10), author.addPlane(0, 11), 0, reported);
    });
    ElementId box;
    change([&] {
        // Drawn 3.5 apart but labelled with a depth of 3, so the back plane and the outline locked
        // to it have to move in the same change.
        const RefPlane *front = author.addPlane(1, 0), *back = author.addPlane(1, 3.5);
        label(front, back, 1, author.addParameter("Depth", 3));
        VarSketch* outline = author.addSketch(floor, {{0, 0, 0}, {1, 0, 0}, {1, 3.5, 0}, {0, 3.5, 0}});
        align(outline, 0, front, 1), align(outline, 2, back, 1);
        box = ExtrusionElem::create(&doc, outline, 0, 1)->getId();
    });
    // 1 wide, 3 deep and 1 high. It would be 3.5 if the outline had stayed as it was drawn.
    EXPECT_NEAR(Drawing::volumeOf(doc.getElement(box)), 3, 1e-6);
}

// The section of an angle bar, drawn without a sketch, as in profiles and details.
TEST_F(AuthorsDimensionsTest, LinesWithoutASketchKeepTheirCorners) {
    ElementId leg, thickness;
    std::vector<const CurveElem*> lines;
    // The L with legs of length a and thickness t, from its outer corner and in the order in which
    // the lines are drawn.
    const auto getCorners = [](double a, double t) {
        return std::vector<XYZ>{{0, 0, 0}, {a, 0, 0}, {a, t, 0}, {t, t, 0}, {t, a, 0}, {0, a, 0}};
    };
    change([&] {
        leg = author.addParameter("Leg", 4), thickness = author.addParameter("Thickness", 1);
        const RefPlane* planes[2][3];
        for (const int axis : {0, 1}) {
            for (const int i : {0, 1, 2})
                planes[axis][i] = author.addPlane(axis, i * i);  // 0, 1, 4
            // In both directions, the thickness and the leg are measured from the plane at 0.
            label(planes[axis][0], planes[axis][1], axis, thickness),
                label(planes[axis][0], planes[axis][2], axis, leg);
        }
        const std::vector<XYZ> corners = getCorners(4, 1);
        constexpr int kPlanes[] = {0, 2, 1, 1, 2, 0};
        for (int i = 0; i < 6; ++i) {
            lines.push_back(CurveElem::create(&doc, Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % 6])),
                                              floor->getId(), CurveElem::Type::Symbolic));
            author.addDimension(planes[1 - i % 2][kPlanes[i]], lines[i], vecGetBasis(1 - i % 2), nullptr, true);
        }
    });
    // With 8 and 4, the inner planes arrive where the outer ones were drawn. With 2 and 0.5, the
    // outer ones end up nearer than the inner ones were before. Lines must not change planes on
    // the way.
    for (const auto& [a, t] : {std::pair(8.0, 4.0), {2.0, 0.5}, {12.0, 2.0}}) {
        change([&, a = a, t = t] {
            StdMessage message;
            EXPECT_EQ(family->setValues({{leg, a}, {thickness, t}}, &message), Err_Success);
        });
        const std::vector<XYZ> corners = getCorners(a, t);
        // Line i goes from corner i to corner i + 1, and the last one back to corner 0. Checking
        // both ends of each line shows that neighbours still meet, though no sketch joins them.
        for (int i = 0; i < 6; ++i)
            for (const int end : {0, 1})
                EXPECT_LT(vecDist(lines[i]->getCurve()->getEnd(end), corners[(i + end) % 6]), 1e-6) << a << ", " << i;
    }
}

// The side is locked, dragged, and unlocked on request. It must end up where it was dragged.
TEST_F(AuthorsDimensionsTest, DraggingALockedSideCanUnlockAndMoveIt) {
    CurveElem* side = nullptr;
    change([&] {
        VarSketch* outline = author.addSketch(floor, {{0, 0, 0}, {6, 0, 0}, {6, 1, 0}, {0, 1, 0}});
        align(outline, 1, author.addPlane(0, 6), 0);
        ExtrusionElem::create(&doc, outline, 0, 1);
        side = outline->getCurveElem(1);
    });
    const auto drag = [&] { Drawing::move(side, {1, 0, 0}); };
    // With the lock in force, the side would return to the plane at 6. It has to end at 6 + 1 = 7,
    // so unlocking mustn't lose the move that led to it.
    EXPECT_EQ(World::changeIn(&doc, drag, true), Err_Success);
    EXPECT_NEAR(side->getCurve()->getEnd(0).x, 7, 1e-6);
}

TEST_F(AuthorsDimensionsTest, TypeFormulasCannotUseInstanceParameters) {
    change([&] {
        const ElementId height = author.addParameter("Height", 3), leg = author.addParameter("Leg", 2);
        // 304.8 mm are 1 ft, and lengths are in feet, so the formula gives the 2 that Leg already
        // has.
        EXPECT_EQ(family->setFormula(leg, "Height - 304.8 mm"), Err_Success);
        StdMessage message;
        // Leg still belongs to the type and reads Height. Instances of one type could then need
        // different values for it, so this is refused, with a message.
        EXPECT_EQ(family->setInstanceParam(height, true, &message), Err_InvalidInput);
        EXPECT_FALSE(message.isEmpty());
        // The order matters: the parameter with the formula becomes an instance parameter first,
        // and then the one that it reads may follow.
        EXPECT_EQ(family->setInstanceParam(leg, true), Err_Success);
        EXPECT_EQ(family->setInstanceParam(height, true), Err_Success);
        // The way back is refused for the same reason, as Height now belongs to the instance.
        EXPECT_EQ(family->setInstanceParam(leg, false), Err_InvalidInput);
    });
}
