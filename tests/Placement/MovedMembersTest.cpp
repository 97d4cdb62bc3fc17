// Beams, slanted columns and kerbs that are moved, rotated and mirrored with the elements they follow.
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Pictal/GCurve.h"
#include "Pictal/Pick.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"

namespace {

// Moves, turns and mirrors members whose position depends on something else, such as a level, a
// ramp or a wall, and checks that they end up where the transformation puts them. Most steps go
// through changeAndBack, which takes a change and a check. The check is told whether the change is
// in effect and gets the document to look in, so it has to fetch its elements from that document.
// The change stays applied afterwards, and later steps build on the positions reached before.
struct MovedMembersTest : FurnishedProject {
    // Compares both ends in order, so a member that was turned end for end would fail.
    static void expectLine(const FamilyInstance* member, const XYZ& from, const XYZ& to) {
        const GCurve* curve = member->getCurveDriver()->getCurve();
        for (const auto& [end, place] : {std::pair(0, from), std::pair(1, to)}) {
            const XYZ at = curve->getEnd(end);
            EXPECT_LT(vecDist(at, place), 1e-6) << end << ": " << at.x << ' ' << at.y << ' ' << at.z;
        }
    }
};

TEST_F(MovedMembersTest, ABeamSelectedWithItsLevelMovesOnce) {
    const FamilySymbol* type = BeamFamily().load(&doc);
    Level* level = nullptr;
    FamilyInstance* beam = nullptr;
    change([&] {
        level = addLevel(3);
        beam = draw(
            FamilyInstance::create(&doc, new GLine(XYZ(0, 0, 3), XYZ(8, 0, 3)), type->getId(), StructuralType::Beam));
    });
    // In the first round the level moves too and would lift the beam by 2 a second time if both
    // were applied. In the second round the beam moves alone, away from its level.
    for (const bool withLevel : {true, false})
        changeAndBack(
            [&] {
                const kvo::Set<ElementId> ids =
                    withLevel ? kvo::Set<ElementId>{beam->getId(), level->getId()} : kvo::Set<ElementId>{beam->getId()};
                EXPECT_EQ(transformElements(&doc, ids, Trf::translation({1, 0, 2})), Err_Success);
            },
            [&](const ADocument& document, bool isMoved) {
                // The second round starts from the moved beam. The count goes from 0 to 1 in the
                // first round and from 1 to 2 in the second, so the beam's height is 3, then 5,
                // then 7.
                const int moves = isMoved + !withLevel;
                expectLine(in(document, beam), XYZ(moves, 0, 3 + 2 * moves), XYZ(8 + moves, 0, 3 + 2 * moves));
            });
}

TEST_F(MovedMembersTest, RotatingASlantedColumnRotatesItsSection) {
    const FamilySymbol* type = ColumnFamily().load(&doc);
    const Level* upper = nullptr;
    FamilyInstance* column = nullptr;
    change([&] {
        upper = addLevel(10);
        column = ColumnFamily::place(this, type, {0, 0, 0}, floor, upper);
    });
    change([&] {
        // The column is converted first, as it is the slanted column's line whose upper end is
        // then pulled 3 to the side.
        ASSERT_EQ(StructColumnCurveDriver::convertVerticalColumnToSlanted(column), Err_Success);
        column->getCurveDriverForWrite()->setLineEnd(column, 1, {3, 0, 10});
    });
    // Taken when the column is already slanted, so the expected result contains the slope as well
    // as the turn.
    const Trf before = column->getTrf();
    Trf turn;
    turn.setToRotationAtPoint({0, 0, 0}, {0, 0, 1}, M_PI / 2);
    const auto expectTurned = [&](const ADocument& document, bool isTurned) {
        const Trf now = in(document, column)->getTrf();
        const Trf expected = isTurned ? turn * before : before;
        // The twelve numbers are the three axes and the origin. Checking them all shows that the
        // section turned too, and not just the line.
        for (int i = 0; i < 12; ++i)
            EXPECT_NEAR(now.data()[i], expected.data()[i], 1e-9) << i;
    };
    changeAndBack(
        [&] {
            EXPECT_EQ(rotateElements(&doc, {column->getId()}, GLine(XYZ(0, 0, 0), XYZ(0, 0, 1)), M_PI / 2),
                      Err_Success);
        },
        expectTurned);
    // Back to the unturned column. Otherwise the second way of turning it would start from the
    // result of the first and end at a half turn.
    ASSERT_TRUE(doc.getTransactions().undo());
    changeAndBack([&] { EXPECT_EQ(transformElements(&doc, {column->getId()}, turn), Err_Success); }, expectTurned);

    // Picks the handle at the upper end. The allowed direction is straight up even though the
    // column is slanted.
    Pick top(column->getId());
    top.pushTag(column->getStructColumnCurveDriver()->getDragCtrlTag(1));
    XYZ direction;
    EXPECT_EQ(column->getMoveHelper()->getActualMoveDir(&top, direction.data()), Err_Success);
    EXPECT_EQ(direction, XYZ(0, 0, 1)) << "its ends are dragged up and down";
}

TEST_F(MovedMembersTest, DesksOnRampsRotateAboutTheirOwnAxis) {
    Floor* ramp = nullptr;
    FamilyInstance* desk = nullptr;
    const FamilySymbol* type = addFamily("Desk", OST_Furniture, [&](Family* family) {
        // Lets the desk tilt with the floor it stands on instead of staying upright.
        family->setIsVertical(false);
        addBlock({0, 0, 0}, {1, 1, 1});
    });
    change([&] {
        // The slope rises 3 over a run of 4, so its length is 5 and the unit vector along it is
        // (0.8, 0, 0.6). The normal at right angles to it is (-0.6, 0, 0.8), which is the desk's
        // up direction below.
        const XYZ x = XYZ(4, 0, 3), y(0, 8, 0);
        auto* slope = draw(new RefPlane(&doc, ElementId(), ElementId(), y, XYZ(0, 0, 0), x));
        ramp = Floor::create(&doc, addLayers(0.2), addSketch(addSketchPlane(slope), {XYZ(0, 0, 0), x, x + y, y}));
        ramp->setAssocLevelId_Internal(floor->getId());
    });
    desk = placeIn(type, {2, 2, 0}, ramp);
    const XYZ up(-0.6, 0, 0.8);
    EXPECT_LT(vecDist(desk->getTrf().getZ(), up), 1e-9);
    const XYZ at = desk->getTrf().getOrigin();
    // The axis goes through the desk's own origin along its tilted z axis, so the desk turns
    // within the slope and its origin stays where it is.
    changeAndBack([&] { EXPECT_EQ(rotateElements(&doc, {desk->getId()}, GLine(at, at + up), M_PI / 2), Err_Success); },
                  [&](const ADocument& document, bool isTurned) {
                      const Trf trf = in(document, desk)->getTrf();
                      // A quarter turn about the slope's normal takes the x axis from uphill to
                      // level, across the ramp.
                      EXPECT_LT(vecDist(trf.getX(), isTurned ? XYZ(0, 1, 0) : XYZ(0.8, 0, 0.6)), 1e-6)
                          << trf.getX().x << ' ' << trf.getX().y << ' ' << trf.getX().z;
                      expectAt(in(document, desk), at);
                  });
}

// If this setting is on, a component keeps its distance from the walls next to it, measured again after it was moved.
TEST_F(MovedMembersTest, ACupboardMovesWithTheWallBesideIt) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {12, 0, 0}, addLayers(0.3)); });
    const FamilySymbol* type = addFamily("Cupboard", OST_Casework, [&](Family*) {
        addBlock({-1, -0.5, 0}, {1, 0.5, 2});
        // The distance to a wall is measured from these named planes, which match the front and
        // back of the block.
        addPlane(1, -0.5)->setReferenceName(FamilyPredefRef::Front);
        addPlane(1, 0.5)->setReferenceName(FamilyPredefRef::Back);
    });
    FamilyInstance* cupboard = place(type, {6, 3, 0});
    change([&] { cupboard->setUseOffsetPos(true); });
    // Takes the cupboard's y before the wall moves and expects it 1 further afterwards. The wall
    // keeps its new place, so each call leaves both of them 1 further on.
    const auto moveWall = [&](double y) {
        changeAndBack(
            [&] {
                move(wall, {0, 1, 0});
            },
            [&](const ADocument& document, bool isMoved) {
                expectAt(in(document, cupboard), {6, y + isMoved, 0});
            });
    };
    // From 3 to 5. If the old distance were kept, the wall's next move would pull the cupboard
    // back towards its former place.
    change([&] { transformElements(&doc, {cupboard->getId()}, Trf::translation({0, 2, 0})); });
    moveWall(5);
    // The cupboard is at 6 after the wall's move, and mirrored at y 8 it comes to 10. Its front
    // and back change sides, so the distance has to be measured anew here too.
    change([&] { mirrorElements(&doc, {cupboard->getId()}, Plane({0, 1, 0}, {0, 8, 0})); });
    moveWall(10);
    // From 11, mirrored at 10.5, to 10. This second mirroring turns the cupboard the first way
    // round again.
    change([&] { mirrorElements(&doc, {cupboard->getId()}, Plane({0, 1, 0}, {0, 10.5, 0})); });
    moveWall(10);
    // A half turn about (6, 9) takes y 11 to 7 and leaves x at 6.
    change([&] { rotateElements(&doc, {cupboard->getId()}, GLine({6, 9, 0}, {6, 9, 1}), M_PI); });
    moveWall(7);
}

}  // namespace
