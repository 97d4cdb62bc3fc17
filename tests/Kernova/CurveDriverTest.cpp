/*
 * Exercises curve elements through their drivers: directions at the ends, picks of a whole line or
 * one end, joints, and points that ride on a curve. Edits are made inside change(), and results
 * are read after it, when joined lines and dependent points must have caught up. Lines that merely
 * touch are not relied on to be joined; the tests that need a joint call autoJoin first. Where a
 * line is deleted, undo must bring back its place in the joint or its link to the point.
 */
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CDJoinInfo.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/PointCarriers.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/AtomType.h"
#include "World.h"

// Joining, offsetting and trimming depend on these directions.
TEST_F(World, TangentsPointAlongTheCurveOrIntoTheMember) {
    CurveElem* member = nullptr;
    change([&] {
        // Drawn from y = 5 down to 0, so the direction of the curve is -y.
        member = CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 5, 0}, {0, 0, 0})),
                                   addSketchPlane(addLevel(0))->getId(), CurveElem::Type::Model);
    });
    XYZ along, into;
    // The last argument chooses between the direction of the curve and the direction into the
    // member. At end 1 the two are opposite; at end 0 they agree, so a mix-up shows only at end 1.
    ASSERT_EQ(member->getCurveDriver()->getTangAtControl(1, &along, true, true), Err_Success);
    ASSERT_EQ(member->getCurveDriver()->getTangAtControl(1, &into, true, false), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(along, {0, -1, 0}));
    EXPECT_TRUE(vecAlmostEqual(into, {0, 1, 0}));
    ASSERT_EQ(member->getCurveDriver()->getTangAtControl(0, &into, true, false), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(into, {0, -1, 0}));
    // A positive offset goes to the right of the line as seen against the given normal: a line
    // along +x moves to y = -1.
    EXPECT_TRUE(vecAlmostEqual(GLine({0, 0, 0}, {9, 0, 0}).offset(1, {0, 0, 1})->getEnd(0), {0, -1, 0}));
}

TEST_F(World, GeomRefConvertsToAPickAndBack) {
    CurveElem* line = nullptr;
    const auto draws = [&] {
        line = CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, {5, 0, 0})),
                                 addSketchPlane(addLevel(0))->getId(), CurveElem::Type::Model);
    };
    change(draws);
    // The references differ in one part at a time or in several, and the comparison after the
    // round trip shows whether the pick dropped any of them.
    for (const GeomRef& ref : {GeomRef(line->getId()), GeomRef(line->getId(), -1, false, 1), GeomRef(line->getId(), 7),
                               GeomRef(line->getId(), 7, true), GeomRef(line->getId(), 7, true, 0)}) {
        Pick pick;
        GeomRef again;
        ASSERT_TRUE(line->convertGeomRefToPick(ref, &pick));
        ASSERT_TRUE(line->convertPickToGeomRef(pick, &again));
        EXPECT_EQ(again, ref);
    }
    // The end of a line can be dragged on its own, and its atoms are listed beforehand.
    Pick end;
    line->convertGeomRefToPick(GeomRef(line->getId(), -1, false, 1), &end);
    Arr<Atom> atoms;
    const double still[3] = {0, 0, 0}, way[3] = {1, 2, 0};
    // A move by nothing, with a list to fill, tells which atoms a drag would touch. Only the
    // dragged end may be listed. The real move below passes no list.
    EXPECT_EQ(line->movePick(still, end, &atoms), Err_Success);
    EXPECT_TRUE(atoms.contains(Atom(AtomType::CurveEnd, line->getId(), 1)));
    EXPECT_FALSE(atoms.contains(Atom(AtomType::CurveEnd, line->getId(), 0)));
    change([&] { EXPECT_EQ(line->movePick(way, end, nullptr), Err_Success); });
    EXPECT_TRUE(vecAlmostEqual(line->getCurve()->getEnd(0), {0, 0, 0}));
    // The end moves by (1, 2) from (5, 0), while the other end stays at the origin.
    EXPECT_TRUE(vecAlmostEqual(line->getCurve()->getEnd(1), {6, 2, 0}));
}

TEST_F(World, ConnectedEndsShareOneMemberList) {
    CurveElem* lines[3] = {};
    change([&] {
        const ElementId plane = addSketchPlane(addLevel(0))->getId();
        const XYZ ends[] = {{5, 0, 0}, {0, 5, 0}, {-5, 0, 0}};
        for (int i = 0; i < 3; ++i)
            lines[i] =
                CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, ends[i])), plane, CurveElem::Type::Model);
        autoJoin(&doc, true, {});
    });
    // Reads the list from the line's own driver each time, so the comparisons below set separately
    // stored lists against each other.
    const auto membersAt = [&](int line, int end) {
        CDJoinInfo info;
        lines[line]->getCurveDriver()->getControlJoinInfo(end, &info);
        return info.getMembers();
    };
    EXPECT_EQ(membersAt(0, 0).size(), 3);
    EXPECT_EQ(membersAt(1, 0), membersAt(0, 0));
    EXPECT_EQ(membersAt(2, 0), membersAt(0, 0));
    EXPECT_TRUE(lines[0]->getCurveDriver()->isEndJoinFirst(lines[0], 0));
    EXPECT_FALSE(lines[0]->getCurveDriver()->isJoinedAtEnd(1));

    change([&] { doc.deleteElementAndChildren(lines[1]->getId()); });
    // The two remaining lines must both forget the deleted one, and still agree.
    EXPECT_EQ(membersAt(0, 0).size(), 2);
    EXPECT_EQ(membersAt(2, 0), membersAt(0, 0));
    doc.getTransactions().undo();
    EXPECT_EQ(membersAt(0, 0).size(), 3);
}

TEST_F(World, JoinedLinesKeepTheirCorner) {
    CurveElem *level = nullptr, *upright = nullptr;
    change([&] {
        const SketchPlane* plane = addSketchPlane(addLevel(0));
        level = addLine(plane, {0, 0, 0}, {4, 0, 0});
        upright = addLine(plane, {4, 0, 0}, {4, 3, 0});
        autoJoin(&doc, true, {});
    });
    // Each move is a change of its own, and only one line is moved in each. The first takes the
    // corner from (4, 0) to (4, 1), the second on to (6, 1), and the line that was not moved has
    // to stretch to it.
    change([&] { move(level, {0, 1, 0}); });
    change([&] { move(upright, {2, 0, 0}); });
    EXPECT_TRUE(vecAlmostEqual(level->getCurve()->getEnd(1), {6, 1, 0}));
    EXPECT_TRUE(vecAlmostEqual(upright->getCurve()->getEnd(0), {6, 1, 0}));
}

TEST_F(World, PointFollowsItsCurveAndSurvivesItsDeletion) {
    CurveElem* line = nullptr;
    ReferencePoint* point = nullptr;
    change([&] {
        line = CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, {4, 0, 0})),
                                 addSketchPlane(addLevel(0))->getId(), CurveElem::Type::Model);
        point = ReferencePoint::create(&doc, Trf(), 0, nullptr, nullptr, ElementId());
        // The parameter 0.5 puts the point in the middle of the line, at x = 2. The reference is
        // handed over to the point with the move below.
        Owner<PointElementReference> middle(new PointOnCurveElementData(&doc, refTo(line), 0.5));
        EXPECT_EQ(point->setPointElementReference(std::move(middle), nullptr, false), Err_Success);
    });
    change([&] { move(line, {0, 3, 0}); });
    EXPECT_TRUE(vecAlmostEqual(point->getPosition(), {2, 3, 0}));
    change([&] { doc.deleteElementAndChildren(line->getId()); });
    // Without its line the point loses the reference but stays where it last was, at (2, 3, 0).
    EXPECT_FALSE(point->getPointElementReference());
    EXPECT_TRUE(vecAlmostEqual(point->getPosition(), {2, 3, 0}));
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_TRUE(point->getPointElementReference());
}

TEST_F(World, PointFollowsALineMovedByItsSketch) {
    RefPlane* right = nullptr;
    ReferencePoint* point = nullptr;
    change([&] {
        right = addPlane(0, 3);
        VarSketch* sketch = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
        // Curve 1 of the sketch is the side from (3, 0) to (3, 2), and the dimension ties it to
        // the plane at x = 3.
        addDimension(right, sketch->getCurveElem(1), {1, 0, 0}, sketch, true);
        point = ReferencePoint::create(&doc, Trf(), 0, nullptr, nullptr, ElementId());
        Owner<PointElementReference> middle(new PointOnCurveElementData(&doc, refTo(sketch->getCurveElem(1)), 0.5));
        EXPECT_EQ(point->setPointElementReference(std::move(middle), nullptr, false), Err_Success);
    });
    // Only the plane is moved. The side must follow it to x = 5, and the point must then follow
    // the side to its middle, (5, 1), all within one change.
    change([&] { move(right, {2, 0, 0}); });
    EXPECT_TRUE(vecAlmostEqual(point->getPosition(), {5, 1, 0}));
}
