// Walls that meet share a join, end at each other and stay connected.
#include "Formex/Plane.h"
#include "Formex/SolidQueries.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Curves/SplitCurve.h"
#include "Pictal/GArc.h"
#include "Pictal/GRep.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/CompoundStructure.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCurveDriver.h"
#include "Wallix/WallNeighbors.h"
#include "tests/Kernova/World.h"
#include "tests/support/Phases.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// Lays out walls at known coordinates, joins them with autoJoin(), edits some of them and checks
// what the joins do to the rest. Results are read back as volumes, ends of curves, bounding boxes
// and the members of a join. Walls of the fixture's type are 0.5 thick and 10 high, so each unit
// of length has a volume of 5. Solids are measured after the change() that affects them has
// returned, and one change() is one step for undo(). Loops that join a new layout in each round
// delete it, undo it or move on to another place, so that the rounds don't join each other.
struct WallJoinTest : World {
    ElementId type, level;
    WallJoinTest() {
        change([&] {
            type = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
            level = addLevel(0)->getId();
        });
    }
    // Takes the type and level that the fixture has at the time of the call, so a test can assign
    // another type between two walls. The wall has its end 0 at the start of the line and its end
    // 1 at the other.
    VWall* addWall(const XYZ& start, const XYZ& end) {
        return makeNewWall(WallClass::Basic, &doc, GLine(start, end), type, level, 10);
    }
    // Lists the members of the join at this end in their order, including the wall itself. The
    // list is empty if the end is free. Equal lists for two walls show that they are in the same
    // join and agree on its order. In an EndInfo, 0 and 1 are the ends of a wall, while 2 and 3
    // are its left and right sides, where another wall ends.
    static Arr<EndInfo> membersAt(const Element* wall, int end) {
        Arr<EndInfo> members;
        wall->getCurveDriver()->getElemsAtControlJoin(end, &members);
        return members;
    }
};

// Follows one corner through a move, a deletion and two undos. A mitre is cut through the point
// where the lines meet, so what a wall gains on one side it loses on the other, and its volume is
// still that of its line: 10 * 5 and 8 * 5.
TEST_F(WallJoinTest, WallsMitreAtCornersAndStayJoined) {
    VWall *along = nullptr, *across = nullptr;
    change([&] {
        along = addWall({0, 0, 0}, {10, 0, 0});
        across = addWall({10, 0, 0}, {10, 8, 0});
        autoJoin(&doc, true, {});
    });
    EXPECT_EQ(membersAt(along, 1), membersAt(across, 0));
    EXPECT_NEAR(volumeOf(along), 50, 1e-9);  // longer on the outside, shorter on the inside
    EXPECT_NEAR(volumeOf(across), 40, 1e-9);
    Outline box;
    along->getBBox(&box);
    // The outer side goes on by half the thickness of the other wall, to 10.25, and the inner one
    // stops at 9.75. Times the height of 10, that gives the two side areas below.
    EXPECT_NEAR(box.getMax().x, 10.25, 1e-9);
    EXPECT_NEAR(along->getSideFace_(0)->getArea(), 97.5, 1e-9) << "the side without inserts ends there too";
    EXPECT_NEAR(along->getSideFace_(1)->getArea(), 102.5, 1e-9);

    change([&] { move(across, {2, 0, 0}); });
    EXPECT_NEAR(volumeOf(along), 60, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(along->getCurve()->getEnd(1), {12, 0, 0}));
    change([&] { doc.deleteElementAndChildren(across->getId()); });
    along->getBBox(&box);
    EXPECT_NEAR(box.getMax().x, 12, 1e-9) << "a free end is square";
    // One undo brings the deleted wall back, the other one reverts the move. The corner must be
    // mitred again and not only have its old lines.
    ASSERT_TRUE(doc.getTransactions().undo());
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(volumeOf(along), 50, 1e-9);
}

// A house 10 high with a garden wall 4 high, which is then made equally high, raised and made thicker.
TEST_F(WallJoinTest, HigherWallEndsSquareAboveALowerCorner) {
    VWall *house = nullptr, *garden = nullptr;
    change([&] {
        house = addWall({0, 0, 0}, {10, 0, 0}), garden = addWall({10, 0, 0}, {10, 8, 0});
        garden->setHeight(4);
        autoJoin(&doc, true, {});
    });
    const auto expect = [&](double length, double above, double ofGarden) {
        Outline box;
        house->getBBox(&box);
        EXPECT_NEAR(box.getMax().x, length, 1e-9);
        EXPECT_NEAR(volumeOf(house), 50 + above, 1e-9);
        EXPECT_NEAR(volumeOf(garden), ofGarden, 1e-9);
    };
    // Up to 4, the corner is mitred and the house has the volume of its line. Above, its end is
    // square and reaches 10.25, which adds 0.25 * 0.5 = 0.125 for each unit of height, here for 6
    // of them.
    expect(10.25, 6 * 0.125, 16);
    // The tag of the end face is kept to show that it survives when the end changes from two parts
    // to a single mitre.
    const int end = house->getEndFace_(1)->getTag();
    change([&] { garden->setHeight(10); });
    expect(10.25, 0, 40);
    EXPECT_EQ(house->getEndFace_(1)->getTag(), end);
    change([&] { garden->setHeightAboveLevel(3); });
    // The garden wall now stands from 3 to 13. The mitre is between 3 and 10, where both exist.
    // The house is square for 3 below it, and the garden wall for 3 above it.
    expect(10.25, 3 * 0.125, 40 + 3 * 0.125);
    change([&] {
        garden->setHeightAboveLevel(0);
        garden->setHeight(4);
        Drawing::changeType(garden, draw(new BasicWallType(&doc, 1, WallFunction::Exterior))->getId());
    });
    // Half of the new thickness of 1 takes the house to 10.5. Above the garden wall, that adds 0.5
    // * 0.5 = 0.25 for each unit of height. The garden wall itself has 8 * 1 * 4.
    expect(10.5, 6 * 0.25, 32);
}

// The higher wall's end above the lower wall must be supported by it and extend to its outer corner.
TEST_F(WallJoinTest, HigherWallIsSupportedAtItsCorner) {
    for (const double degrees : {30, 60, 90, 135, 170}) {
        VWall *high = nullptr, *low = nullptr;
        // The angle is the one between the walls, and their outer sides meet this far beyond the
        // joint. At 90 degrees it is 0.25. At 30 degrees it is about 0.93, and at 170 degrees only
        // 0.02.
        const double angle = degrees * M_PI / 180, beyond = 0.25 / std::tan(angle / 2);
        change([&] {
            high = addWall({0, 0, 0}, {10, 0, 0});
            low = addWall({10, 0, 0}, {10 - 8 * std::cos(angle), 8 * std::sin(angle), 0});
            low->setHeight(4);
            autoJoin(&doc, true, {});
        });
        Outline box;
        high->getBBox(&box);
        EXPECT_NEAR(box.getMax().x, 10 + beyond, 1e-9) << degrees;
        // At a sharp angle, the low wall leans back under the high one. A square end would stick
        // out behind it by a triangle that is 0.5 wide and 0.5 / tan(angle) long, so this area is
        // cut off. At 30 degrees it is 0.217, which leaves 0.25 of the 0.467 beyond the joint.
        // From 90 degrees on, the low wall supports the whole rectangle.
        const double missing = degrees < 90 ? 0.125 / std::tan(angle) : 0;  // outside the lower wall
        EXPECT_NEAR(volumeOf(high), 50 + 6 * (0.5 * beyond - missing), 1e-9) << degrees;
        change([&] { doc.deleteElementsAndChildren(Arr<ElementId>{high->getId(), low->getId()}); });
    }
}

// The high wall is 2 thick, the low one only 0.5, and they meet at about 24 degrees. Above 4,
// there is nothing for the high wall to be mitred with. Its volume must still be 10 * 2 * 10, so
// it neither falls short of the joint nor grows beyond it on balance.
TEST_F(WallJoinTest, HigherThickWallReachesItsJointWithALowThinOne) {
    VWall *high = nullptr, *low = nullptr;
    change([&] {
        high = addWall({0, 0, 0}, {10, 0, 0});
        Drawing::changeType(high, draw(new BasicWallType(&doc, 2, WallFunction::Exterior))->getId());
        low = addWall({10, 0, 0}, {19, 4, 0});
        low->setHeight(4);
        autoJoin(&doc, true, {});
    });
    EXPECT_NEAR(volumeOf(high), 200, 1e-9);
}

// Two walls are in one line, and a third one joins them. Above the low wall, the other two form the corner.
TEST_F(WallJoinTest, HigherWallsFormTheCornerAboveALowerOne) {
    const XYZ ends[] = {{-10, 0, 0}, {10, 0, 0}, {0, 10, 0}};
    for (const int low : {0, 1, 2}) {
        VWall* walls[3] = {};
        change([&] {
            for (const int i : {0, 1, 2})
                walls[i] = addWall({0, 0, 0}, ends[i]);
            walls[low]->setHeight(4);
            autoJoin(&doc, true, {});
        });
        // The two walls in line keep the volume of their lines in each case. The third one ends at
        // their side up to a height of 4 and loses 0.25 * 0.5 * 4 = 0.5. If it is the low one,
        // that is all of its height. If not, it is mitred above with the remaining high wall and
        // loses nothing there.
        for (const int i : {0, 1, 2})
            EXPECT_NEAR(volumeOf(walls[i]), (i == low ? 20 : 50) - (i < 2 ? 0 : 0.5), 1e-9) << i << " of " << low;
        change([&] {
            doc.deleteElementsAndChildren(Arr<ElementId>{walls[0]->getId(), walls[1]->getId(), walls[2]->getId()});
        });
    }
}

// The wall of a hall, 7 high, continues as that of a wing, 4 high. The gable of the hall is 10 high.
TEST_F(WallJoinTest, CornerOfThreeWallsHasNoGapsOrOverlaps) {
    const XYZ ends[] = {{-10, 0, 0}, {10, 0, 0}, {0, 10, 0}};
    const double heights[] = {7, 4, 10};
    for (const double width : {0.3, 0.5, 0.8})
        for (const int first : {0, 1, 2}) {
            const VWall* walls[3] = {};
            change([&] {
                const ElementId gable = draw(new BasicWallType(&doc, width, WallFunction::Exterior))->getId();
                // The wall that is drawn first changes from round to round, because the shape of
                // the corner must not depend on the order in which the walls were made.
                for (const int i : {first, (first + 1) % 3, (first + 2) % 3})
                    walls[i] = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, ends[i]), i == 2 ? gable : type,
                                           level, heights[i]);
                autoJoin(&doc, true, {});
            });
            // There are three walls at a height of 2, two at 5.5 and just the gable at 8.5.
            for (const double z : {2.0, 5.5, 8.5})
                for (const double x : {-0.45, -0.13, 0.17, 0.49})  // not on a mitre
                    for (const double y : {-0.48, -0.1, 0.2, 0.46}) {
                        // The factors are below 0.5 in size, so the points stay in the rectangle
                        // where the gable crosses the line of the other two. It is as wide as the
                        // gable and 0.5 deep. With a width of 0.8, x = 0.49 becomes 0.392, just
                        // within the side at 0.4.
                        const XYZ point(x * width, 0.5 * y, z);
                        EXPECT_EQ(std::ranges::count_if(walls,
                                                        [&](const VWall* wall) {
                                                            return classifyPointInSolid(*wall->getGRep()->getGeometry(),
                                                                                        point) == 1;
                                                        }),
                                  1)
                            << width << ' ' << first << ": " << point.x << ' ' << point.y << ' ' << z;
                    }
            change([&] {
                doc.deleteElementsAndChildren(Arr<ElementId>{walls[0]->getId(), walls[1]->getId(), walls[2]->getId()});
            });
        }
}

// One of them is 4 high, the others are 10. Every point of the corner must belong to exactly one wall.
TEST_F(WallJoinTest, WallsAtAnyAngleLeaveNoGapsOrOverlaps) {
    for (const auto& angles : {std::array{0, 45, 90}, {0, 120, 240}, {0, 90, 225}, {0, 100, 130}})
        for (const int low : {0, 1, 2}) {
            VWall* walls[3] = {};
            XYZ ways[3];
            change([&] {
                for (const int i : {0, 1, 2}) {
                    // These directions have a length of 1, so the cross product below is directly
                    // the distance from the line of a wall.
                    ways[i] = XYZ(std::cos(angles[i] * M_PI / 180), std::sin(angles[i] * M_PI / 180), 0);
                    walls[i] = addWall({0, 0, 0}, 10 * ways[i]);
                }
                walls[low]->setHeight(4);
                autoJoin(&doc, true, {});
            });
            for (const double z : {2.0, 7.0})
                for (double x = -0.61; x < 0.6; x += 0.137)
                    for (double y = -0.62; y < 0.6; y += 0.131) {
                        int found = 0;
                        bool isExpected = false;
                        for (const int i : {0, 1, 2}) {
                            const Geometry& solid = *walls[i]->getGRep()->getGeometry();
                            found += classifyPointInSolid(solid, {x, y, z}) == 1;
                            // A point needs a wall if it is in front of the joint, less than 0.25
                            // from the line, and not above the low wall. At a height of 7, the low
                            // wall doesn't count, so its part of the corner may be empty.
                            isExpected |= (z < 4 || i != low) && vecDot({x, y, 0}, ways[i]) > 0 &&
                                          std::fabs(vecCross({x, y, 0}, ways[i]).z) < 0.25;
                        }
                        // One wall is right in any case, since a corner may also fill the space
                        // between the strips. No wall is right only where none is needed. Two
                        // walls fail everywhere, because they overlap.
                        EXPECT_TRUE(found == 1 || (found == 0 && !isExpected))
                            << angles[1] << ' ' << angles[2] << ", " << low << ": " << x << ' ' << y << ' ' << z;
                    }
            change([&] {
                doc.deleteElementsAndChildren(Arr<ElementId>{walls[0]->getId(), walls[1]->getId(), walls[2]->getId()});
            });
        }
}

// A curved wall with a radius of 6 and a straight one, 0.25 and 1.5 thick. At 34 degrees, the line between the corners
// of their sides passes behind the curved wall.
TEST_F(WallJoinTest, ThinCurvedWallAndThickOneLeaveNoGapsOrOverlaps) {
    ElementId types[2];
    change([&] {
        for (const int i : {0, 1})
            types[i] = draw(new BasicWallType(&doc, i == 0 ? 0.25 : 1.5, WallFunction::Exterior))->getId();
    });
    for (const double degrees : {-34, 0, 34, 146, 180, 214}) {
        const double turn = degrees * M_PI / 180;
        const XYZ joint(6, 0, 0), way(std::cos(turn), std::sin(turn), 0);
        const VWall* walls[2] = {};
        change([&] {
            // The arc runs from -1.5 radians to 0 and so reaches the joint from below, with its
            // end 1.
            const GArc arc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 6, -1.5, 0);
            walls[0] = makeNewWall(WallClass::Basic, &doc, arc, types[0], level, 10);
            walls[1] = makeNewWall(WallClass::Basic, &doc, GLine(joint, joint + 5 * way), types[1], level, 10);
            autoJoin(&doc, true, {});
        });
        // The straight wall leaves the circle to the outside at -34, 0 and 34 degrees, and goes to
        // the inside at the other angles.
        const bool isOutside = way.x > 0;
        for (const double radius : {5.85, 5.9, 5.99, 6.1, 6.15})
            for (double angle = -0.41; angle < 0.4; angle += 0.023) {
                const XYZ point(radius * std::cos(angle), radius * std::sin(angle), 5);
                const double aside = vecCross(way, point - joint).z;
                // The thick wall goes through to the far side of the curved one: to a radius of
                // 5.875 if it is outside, or 6.125 if it is inside. The curved wall stops at its
                // side, 0.75 from the line. The sign changes with the direction, as the arc is to
                // the right of a wall that leads outwards and to the left of one that leads
                // inwards.
                const bool isInCurvedOne = std::fabs(radius - 6) < 0.125 && (isOutside ? aside : -aside) < -0.75,
                           isInStraightOne = std::fabs(aside) < 0.75 && (isOutside ? radius > 5.875 : radius < 6.125);
                const auto isWithin = [&](const VWall* wall) {
                    return classifyPointInSolid(*wall->getGRep()->getGeometry(), point) == 1;
                };
                // The expected value is a bool that counts as 0 or 1, so this finds overlaps, gaps
                // and walls that stick out.
                EXPECT_EQ(std::ranges::count_if(walls, isWithin), isInCurvedOne || isInStraightOne)
                    << degrees << ": " << radius << ' ' << angle;
            }
        change([&] { doc.deleteElementsAndChildren(Arr<ElementId>{walls[0]->getId(), walls[1]->getId()}); });
    }
}

// Two stretches of a straight or curved garden wall, with a slight bend between them. Each ends at the joint, and not
// where its sides meet those of the other one.
TEST_F(WallJoinTest, WallsOfDifferentThicknessMeetAtAFlatAngle) {
    ElementId thick;
    change([&] { thick = draw(new BasicWallType(&doc, 1, WallFunction::Exterior))->getId(); });
    for (const bool isCurved : {false, true})
        for (const double bend : {0.02, 0.2, -0.2}) {
            const VWall* walls[2] = {};
            change([&] {
                // These are the directions at the joint after the bend: one to the outside of the
                // second wall and one along it. The second arc starts at the origin like the
                // second line, since its centre is 6 back from there.
                const XYZ across(std::cos(bend), std::sin(bend), 0), along(-across.y, across.x, 0);
                const GArc arcs[] = {{{-6, 0, 0}, {1, 0, 0}, {0, 1, 0}, 6, -2, 0},
                                     {-6 * across, across, along, 6, 0, 2}};
                const GLine lines[] = {GLine({0, -12, 0}, {0, 0, 0}), GLine({0, 0, 0}, 12 * along)};
                // The cast gives both branches of the condition a common type. An arc and a line
                // have none without it.
                for (const int i : {0, 1})
                    walls[i] =
                        makeNewWall(WallClass::Basic, &doc, isCurved ? static_cast<const GCurve&>(arcs[i]) : lines[i],
                                    i == 0 ? thick : type, level, 10);
                autoJoin(&doc, true, {});
            });
            EXPECT_EQ(membersAt(walls[0], 1), membersAt(walls[1], 0));
            // Lines and arcs are both 12 long, as the arcs cover 2 radians at a radius of 6. With
            // thicknesses of 1 and 0.5, that gives 120 and 60.
            EXPECT_NEAR(volumeOf(walls[0]), 120, 0.1) << isCurved << ' ' << bend;
            EXPECT_NEAR(volumeOf(walls[1]), 60, 0.1) << isCurved << ' ' << bend;
            Outline box;
            walls[1]->getBBox(&box);
            // With a bend of 0.02, the sides are 0.25 apart at the joint and would meet only about
            // 12 further on. A wall that was cut there would reach far below 0. For curved walls,
            // the 0 makes this check pass, so it only tests the straight ones.
            EXPECT_GT(isCurved ? 0 : box.getMin().y, -0.1) << bend;
            change([&] { doc.deleteElementsAndChildren(Arr<ElementId>{walls[0]->getId(), walls[1]->getId()}); });
        }
}

// The front walls are on their own storeys, those next to them are one storey higher.
TEST_F(WallJoinTest, CornerIsCompleteAcrossSeveralStoreys) {
    double volume = 0;
    change([&] {
        const ElementId levels[] = {level, addLevel(10)->getId()};
        Arr<VWall*> walls;
        for (const int storey : {0, 1})
            for (const XYZ& end : {XYZ(10, 0, 0), XYZ(0, 8, 0)}) {
                // The walls along x stand at 0 to 10 and 10 to 20, those along y at 1 to 11 and 11
                // to 21. Each wall thus meets parts of two storeys.
                walls.push_back(makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, end), type, levels[storey], 10));
                walls.back()->setHeightAboveLevel(end.y > 0 ? 1 : 0);
            }
        autoJoin(&doc, true, {});
    });
    for (const ElementId id : doc.getAllElementIds())
        if (const auto* wall = doc.getElementAs<VWall>(id))
            volume += volumeOf(wall);
    // From 0 to 1, there is only the front wall with its square end at 10.25. From 1 to 20, both
    // have mitres or end at each other, which gives 18 in length. From 20 to 21, only the side
    // wall is left, with 8.25.
    EXPECT_NEAR(volume, 0.5 * (10.25 + 19 * (10.25 + 7.75) + 8.25), 1e-9);
}

// Changes the thickness of a type and not a wall. The neighbour, which has another type, must be
// rebuilt all the same, because its end depends on the thickness of the wall that it meets.
TEST_F(WallJoinTest, CornerFollowsTheThicknessOfItsWalls) {
    VWall *along = nullptr, *across = nullptr;
    change([&] {
        along = addWall({0, 0, 0}, {10, 0, 0});
        // Replaces the type in the fixture, so just the second wall gets the one that is edited
        // later.
        type = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
        across = addWall({10, 0, 0}, {10, 8, 0});
        autoJoin(&doc, true, {});
    });
    // The structure is copied, edited and set again. Its only layer becomes 1.5 thick, so the
    // outer side of the first wall ends 0.75 beyond the joint.
    change([&] {
        CompoundStructure layers = doc.getElementAs<BasicWallType>(type)->getCompoundStructure();
        layers.getLayersForWrite()[0].m_width = 1.5;
        doc.getElementAs<BasicWallType>(type)->setCompoundStructure(layers);
    });
    Outline box;
    along->getBBox(&box);
    EXPECT_NEAR(box.getMax().x, 10.75, 1e-9);
    EXPECT_NEAR(volumeOf(along), 50, 1e-9);
    EXPECT_NEAR(volumeOf(across), 120, 1e-9);
}

// The eastern wall will be demolished when the house is extended. Until then, it keeps its corner, whichever walls are
// joined.
TEST_F(WallJoinTest, WallsOfALaterPhaseKeepCurrentCorners) {
    VWall *north = nullptr, *east = nullptr, *wing = nullptr;
    change([&] {
        addPhase(&doc, "Today");
        north = addWall({0, 9, 0}, {9, 9, 0});
        east = addWall({9, 9, 0}, {9, 0, 0});
        autoJoin(&doc, true, {});
    });
    change([&] {
        east->setPhaseDemolished_(addPhase(&doc, "Later"));
        wing = addWall({9, 9, 0}, {15, 9, 0});
        // Just the new wall is named here, but it has to enter the join that the other two already
        // have.
        autoJoin(&doc, false, {wing->getId()});
    });
    // The wall that will be demolished stays a member next to the new one. If it were dropped, it
    // would no longer follow in the move below.
    EXPECT_EQ(membersAt(east, 0).size(), 3);
    EXPECT_EQ(membersAt(wing, 0), membersAt(north, 1));
    change([&] { move(north, {0, 1, 0}); });
    EXPECT_TRUE(vecAlmostEqual(east->getCurve()->getEnd(0), {9, 10, 0}));
}

// Two walls end at the sides of a third one, one from either side. The joins must survive a move
// and a reversal, and one of them is then undone without affecting the other.
TEST_F(WallJoinTest, WallsButtAgainstTheSidesOfOthers) {
    VWall *through = nullptr, *left = nullptr, *right = nullptr;
    change([&] {
        through = addWall({0, 0, 0}, {20, 0, 0});
        // The line starts 0.1 beside that of the long wall. This is within its half thickness of
        // 0.25, so the wall still counts as ending there.
        left = addWall({5, 0.1, 0}, {5, 8, 0});
        right = addWall({9, -8, 0}, {9, 0, 0});
        autoJoin(&doc, true, {});
    });
    // The long wall is listed first, with the side at which it is met: 2 is on its left, 3 on its
    // right.
    EXPECT_EQ(membersAt(left, 0), (Arr<EndInfo>{EndInfo(through->getId(), 2), EndInfo(left->getId(), 0)}));
    EXPECT_EQ(membersAt(right, 1), (Arr<EndInfo>{EndInfo(through->getId(), 3), EndInfo(right->getId(), 1)}));
    EXPECT_EQ(through->getCurveDriver()->getNumSideJoins(), 2);
    // A wall that is met at its side loses nothing. The others stop at its face, 0.25 before its
    // line, so they have 7.75 of their 8.
    EXPECT_NEAR(volumeOf(through), 100, 1e-9);
    EXPECT_NEAR(volumeOf(left), 7.75 * 5, 1e-9);
    EXPECT_NEAR(volumeOf(right), 7.75 * 5, 1e-9);
    // The long wall comes nearer to one of them and leaves the other. One is shortened by 1, the
    // other is lengthened by 1.
    change([&] { move(through, {0, 1, 0}); });
    EXPECT_NEAR(volumeOf(left), 6.75 * 5, 1e-9);
    EXPECT_NEAR(volumeOf(right), 8.75 * 5, 1e-9);

    // They are on the other sides of the reversed curve.
    change([&] { through->getCurveDriverForWrite()->flipSideJoinSides(through, nullptr); });
    EXPECT_EQ(membersAt(left, 0)[0].getEnd(), 3);
    EXPECT_EQ(membersAt(right, 1)[0].getEnd(), 2);
    // After this, only the wall on the other side is still joined there.
    change([&] { EXPECT_EQ(unjoinEnd(&doc, EndInfo(left->getId(), 0)), Err_Success); });
    EXPECT_EQ(through->getCurveDriver()->getNumSideJoins(), 1);
    EXPECT_FALSE(left->getCurveDriver()->isJoinedAtEnd(0));
}

// Each is 10 long. The thin one ends where the corner of the others starts, and none overlaps another.
TEST_F(WallJoinTest, ThickestWallsFormTheCornerInAnyDrawingOrder) {
    ElementId thick;
    change([&] { thick = draw(new BasicWallType(&doc, 2, WallFunction::Interior))->getId(); });
    const XYZ ends[] = {{-10, 0, 0}, {10, 0, 0}, {0, 10, 0}};
    // The order must start sorted, because next_permutation() stops after the last one in sorting
    // order. From here, it goes through all six. The do loop tests the first one too.
    int order[] = {0, 1, 2};
    XYZ corner;
    do {
        const VWall* walls[3] = {};
        // Earlier walls are not deleted. Groups are 40 apart, and their walls are only 10 long, so
        // they never touch.
        corner += XYZ(40, 0, 0);
        change([&] {
            for (const int i : order)
                walls[i] =
                    makeNewWall(WallClass::Basic, &doc, GLine(corner, corner + ends[i]), i ? thick : type, level, 10);
            autoJoin(&doc, true, {});
        });
        // The thick walls form the corner and keep 10 * 2 * 10. The thin one stops 1 before the
        // joint, at half of their thickness, and has 9 * 5.
        for (const int i : {0, 1, 2})
            EXPECT_NEAR(volumeOf(walls[i]), i ? 200 : 45, 1e-9) << i << " of " << order[0] << order[1] << order[2];
    } while (std::next_permutation(order, order + 3));
}

// Walls are on their level, whatever the height of their lines, and may extend beyond the next level.
TEST_F(WallJoinTest, WallsOfAStoreyJoinRegardlessOfLineHeight) {
    VWall *through = nullptr, *corner = nullptr, *above = nullptr, *low = nullptr, *high = nullptr;
    change([&] { through = addWall({0, 0, 0}, {20, 0, 0}); });
    // Raises the level after the first wall was drawn. Its line was made at 0, and the walls below
    // are drawn at heights of 0, 2 and 30 on the same level.
    change([&] { doc.getElementAs<Level>(level)->setElevation_(2); });
    change([&] {
        low = addWall({5, 0, 0}, {5, 8, 0});
        high = addWall({9, 0, 2}, {9, 8, 2});
        // This one is on a level at 8 and so starts below the top of the long wall, which stands
        // from 2 to 12.
        above = makeNewWall(WallClass::Basic, &doc, GLine({13, 0, 8}, {13, 8, 8}), type, addLevel(8)->getId(), 10);
        corner = addWall({20, 0, 30}, {20, 8, 30});
        autoJoin(&doc, true, {});
    });
    // All three end at the face of the long wall for their whole height. That includes the one
    // from the upper level, which rises 6 above it.
    for (const VWall* wall : {low, high, above})
        EXPECT_NEAR(volumeOf(wall), 7.75 * 5, 1e-9);
    EXPECT_NEAR(volumeOf(corner), 8 * 5, 1e-9);
    change([&] { move(through, {0, 1, 0}); });
    for (const VWall* wall : {low, high, above})
        EXPECT_NEAR(volumeOf(wall), 6.75 * 5, 1e-9);
    // The corner wall is mitred and has the full length of its line, 7 after the move. The long
    // one only changes its place.
    EXPECT_NEAR(volumeOf(corner), 7 * 5, 1e-9);
    EXPECT_NEAR(volumeOf(through), 20 * 5, 1e-9);
}

// The short wall exists before the long one, and its line starts 0.1 away from where that is drawn
// later. Joining pulls the start of the line onto the long wall at 0, while the solid begins at
// the face, 0.25 from there.
TEST_F(WallJoinTest, WallJoinedLaterExtendsToItsNeighbour) {
    VWall* left = nullptr;
    change([&] { left = addWall({5, 0.1, 0}, {5, 8, 0}); });
    change([&] {
        addWall({0, 0, 0}, {20, 0, 0});
        autoJoin(&doc, true, {});
    });
    EXPECT_NEAR(left->getCurve()->getEnd(0).y, 0, 1e-9);
    EXPECT_NEAR(volumeOf(left), 7.75 * 5, 1e-9);
}

// Both neighbours move by 10, but the wall between them is just 2 long. After the first move, one
// neighbour is at 10 and the other still at 2, so the wall would have to be reversed if it
// followed at once. It must come out with its direction and length unchanged.
TEST_F(WallJoinTest, WallMovesWithBothNeighboursBeyondItsLength) {
    VWall *between = nullptr, *sides[2];
    change([&] {
        between = addWall({0, 0, 0}, {2, 0, 0});
        for (int i = 0; i < 2; ++i)
            sides[i] = addWall({2.0 * i, 0, 0}, {2.0 * i, 8, 0});
        autoJoin(&doc, true, {});
    });
    for (const double way : {10, -10}) {
        change([&] { move(sides[0], {way, 0, 0}), move(sides[1], {way, 0, 0}); });
        // The second round starts where the first one ended and leads back to 0, as nothing is
        // undone in between.
        const double start = way > 0 ? 10 : 0;
        EXPECT_NEAR(between->getCurve()->getEnd(0).x, start, 1e-9);
        EXPECT_NEAR(between->getCurve()->getEnd(1).x, start + 2, 1e-9);
    }
}

// A join has one order for all of its members, and the order decides which walls form the corner.
// The first two do, and later ones end at them. This sets a new order and checks that it shows up
// in each member and in the solids.
TEST_F(WallJoinTest, AllMembersOfAJoinShareTheSameOrder) {
    VWall* walls[3] = {};
    change([&] {
        const XYZ ends[] = {{10, 0, 0}, {-10, 0, 0}, {0, 10, 0}};
        for (int i = 0; i < 3; ++i)
            walls[i] = addWall({0, 0, 0}, ends[i]);
        autoJoin(&doc, false, {walls[2]->getId()});
    });
    const EndInfo ends[] = {EndInfo(walls[0]->getId(), 0), EndInfo(walls[1]->getId(), 0),
                            EndInfo(walls[2]->getId(), 0)};
    EXPECT_NEAR(volumeOf(walls[2]), 9.75 * 5, 1e-9) << "it ends on the two that go straight on";
    change([&] {
        // A list that leaves out a member is refused. The next call gives all three and is
        // accepted.
        EXPECT_EQ(setJoinOrder(&doc, {ends[2], ends[0]}), Err_InvalidInput);
        EXPECT_EQ(setJoinOrder(&doc, {ends[2], ends[0], ends[1]}), Err_Success);
    });
    for (const VWall* wall : walls)
        EXPECT_EQ(membersAt(wall, 0), (Arr<EndInfo>{ends[2], ends[0], ends[1]}));
    // The first two are now the wall across and one of those in line. They are mitred and have
    // full volume, while the last one stops 0.25 before the joint.
    EXPECT_NEAR(volumeOf(walls[2]), 50, 1e-9);
    EXPECT_NEAR(volumeOf(walls[1]), 9.75 * 5, 1e-9);
}

// Positive to the left when leaving the member.
TEST_F(WallJoinTest, JoinAnglesAndSidesFollowCurveDirection) {
    // Gives the end of a wall that is 10 long at 45 degrees.
    const double half = std::sqrt(0.5) * 10;
    struct Case {
        XYZ end;
        double angle;
        // It is -1 for a wall that goes straight on, 0 for one on the left and 1 for one on the
        // right.
        int side;
        // Despite its name, it is true for directions that are nearly parallel: straight on, or
        // back beside the member with an angle of 5.7 degrees between them. It is false at 90 and
        // at 45 degrees.
        bool isSquare;
    } cases[] = {{{10, 0, 0}, 0, -1, true},
                 {{0, 10, 0}, M_PI / 2, 0, false},
                 {{half, -half, 0}, -M_PI / 4, 1, false},
                 {{-10, 1, 0}, M_PI - std::atan(0.1), 0, true}};
    change([&] {
        const VWall* member = addWall({-10, 0, 0}, {0, 0, 0});
        for (const Case& test : cases) {
            const VWall* other = addWall({0, 0, 0}, test.end);
            double angle = 0;
            bool isSquare = false;
            // The walls are not joined here. The angle comes from their curves and from the ends
            // that are given, so an expected join can be tested before it is made.
            ASSERT_EQ(
                getJoinAngle(member, member->getCurveDriver(), 1, other, other->getCurveDriver(), 0, &angle, &isSquare),
                Err_Success);
            EXPECT_NEAR(angle, test.angle, 1e-9);
            EXPECT_EQ(isSquare, test.isSquare) << angle;
            EXPECT_EQ(whichSideIsJoinOn(other, 0, member), test.side);
            EXPECT_TRUE(joinIntersectsElem(member, 1, other, 0, 1e-9));
            // The far ends are only tested for the second and third case. For the other two, the
            // rest of the condition is false, whatever the call returns.
            EXPECT_FALSE(joinIntersectsElem(member, 0, other, 1, 1e-9) && test.side >= 0 && !test.isSquare);
        }
    });
}

// Draws two neighbours and four walls that each miss one condition. Two walls are neighbours if
// their faces touch over some length or if one continues the other, on the same storey.
TEST_F(WallJoinTest, FindsNeighboursFaceToFaceOrInLine) {
    VWall* wall = nullptr;
    Arr<VWall*> expected;
    change([&] {
        wall = addWall({0, 0, 0}, {10, 0, 0});
        // The first one continues the wall, drawn in the opposite direction. The second one is 0.5
        // away from line to line, which is twice the half thickness, so the faces touch.
        expected = {addWall({20, 0, 0}, {10, 0, 0}), addWall({-2, 0.5, 0}, {4, 0.5, 0})};
        // The four others are a wall with a gap of 0.1, one that isn't parallel, one that starts
        // beyond the end, and one on the next storey.
        addWall({0, 0.6, 0}, {10, 0.6, 0});
        addWall({0, -0.5, 0}, {10, -0.4, 0});
        addWall({11, -0.5, 0}, {15, -0.5, 0});
        makeNewWall(WallClass::Basic, &doc, GLine({0, -0.5, 0}, {9, -0.5, 0}), type, addLevel(10)->getId(), 3);
    });
    // Comparing the lists also checks that the neighbours are found in the order in which they
    // were drawn.
    EXPECT_EQ(findNeighborWalls(&doc, wall), expected);
    // This search goes on from neighbour to neighbour. The wall from 11 to 15 doesn't touch the
    // first one, but it touches the one that continues it, so it is the third.
    EXPECT_EQ(findAllParallelNbrs(&doc, wall).size(), 3) << "one stands beside the wall that goes on";
    EXPECT_TRUE(findAllParallelNbrs(&doc, wall, [](const VWall&) { return false; }).empty());
}

// Splitting a wall gives each join to the part where it belongs: the corner to the second part,
// and the walls that end at its side to the part in front of them. The two parts are joined to
// each other.
TEST_F(WallJoinTest, SplitWallPassesOnItsJoins) {
    VWall *wall = nullptr, *rest = nullptr, *corner = nullptr, *before = nullptr, *behind = nullptr;
    change([&] {
        wall = addWall({0, 0, 0}, {20, 0, 0});
        corner = addWall({20, 0, 0}, {20, 8, 0});
        before = addWall({5, 0, 0}, {5, 8, 0});
        behind = addWall({15, 0, 0}, {15, 8, 0});
        autoJoin(&doc, true, {});
    });
    const double volume = volumeOf(wall);
    change([&] {
        // The second part begins as a full copy, which the document takes over from the owner. The
        // split then sets both curves.
        Owner<Element> copy = doc.copyElement(wall->getId());
        rest = static_cast<VWall*>(doc.getElement(doc.addElement(copy.release())));
        // The position is a fraction of the length. One so near the end would leave a part with
        // almost no length, so it is refused. Both walls must still be usable for the next call,
        // which splits 20 at 10.
        EXPECT_EQ(splitHorizAtRuntime(&doc, wall, rest, 1e-6), Err_InvalidInput);
        EXPECT_EQ(splitHorizAtRuntime(&doc, wall, rest, 0.5), Err_Success);
    });
    EXPECT_TRUE(vecAlmostEqual(wall->getCurve()->getEnd(1), {10, 0, 0}));
    EXPECT_TRUE(vecAlmostEqual(rest->getCurve()->getEnd(0), {10, 0, 0}));
    EXPECT_NEAR(volumeOf(wall) + volumeOf(rest), volume, 1e-6);
    EXPECT_EQ(membersAt(wall, 1), membersAt(rest, 0));
    EXPECT_EQ(membersAt(rest, 1), membersAt(corner, 0));
    // The walls at 5 and 15 are on different sides of the split at 10. They must name the part
    // that they really end at.
    EXPECT_TRUE(before->getCurveDriver()->isAttachedAtEndTo(0, wall->getId()));
    EXPECT_TRUE(behind->getCurveDriver()->isAttachedAtEndTo(0, rest->getId()));
    // Copy and split are in one change, so one undo brings back a single wall with its corner. The
    // second part no longer exists after this.
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(membersAt(wall, 1), membersAt(corner, 0));
}

// One of two walls in a corner is dragged beyond the other, then back behind it, and finally to the corner again.
TEST_F(WallJoinTest, DraggingAWallEndChangesItsLength) {
    for (const bool atStart : {false, true}) {
        VWall *pulled = nullptr, *other = nullptr;
        const int end = atStart ? 0 : 1;
        change([&] {
            pulled = atStart ? addWall({10, 0, 0}, {0, 0, 0}) : addWall({0, 0, 0}, {10, 0, 0});
            other = addWall({10, 0, 0}, {10, 8, 0});
            autoJoin(&doc, true, {});
        });
        // Lengths above 10 pass the other wall, 10 is the corner, and 6 is short of it. The
        // sequence has changes between these in both directions. As autoJoin() isn't called again,
        // the dragging itself must join the end.
        for (const double length : {14.0, 6.0, 10.0, 14.0, 10.0, 10.1, 6.0}) {
            change([&] {
                EXPECT_EQ(pulled->getCurveDriverForWrite()->setLineEnd(pulled, end, {length, 0, 0}), Err_Success);
            });
            // The dragged wall has the volume of its line in each state: as a mitre, with a free
            // end, or as the wall that goes past.
            EXPECT_NEAR(volumeOf(pulled), 5 * length, 1e-6);
            // If it is passed, the other wall ends at the side and has 7.75 * 5. This already
            // holds at 10.1, where the end is still within the thickness of the other wall.
            EXPECT_NEAR(volumeOf(other), length > 10 ? 38.75 : 40, 1e-6) << length;
            EXPECT_EQ(membersAt(other, 0).size(), length < 10 ? 0 : 2) << length;
        }
        change([&] { doc.deleteElementsAndChildren(Arr<ElementId>{pulled->getId(), other->getId()}); });
    }
}

// The ends of both walls are dragged there, one after the other.
TEST_F(WallJoinTest, CornersStayClosedWhereverTheyAreDragged) {
    for (const XYZ& corner : {XYZ(8, 0, 0), XYZ(12, 0, 0), XYZ(10, -2, 0), XYZ(10, 2, 0), XYZ(12, 3, 0)}) {
        VWall* walls[2] = {};
        change([&] {
            walls[0] = addWall({0, 0, 0}, {10, 0, 0});
            walls[1] = addWall({10, 0, 0}, {10, 8, 0});
            autoJoin(&doc, true, {});
        });
        // The first end leaves the other wall for a moment. Both are moved within one change, so
        // the corner must be judged by where the two ends are when it is complete.
        change([&] {
            for (const int i : {0, 1})
                EXPECT_EQ(walls[i]->getCurveDriverForWrite()->setLineEnd(walls[i], 1 - i, corner), Err_Success);
        });
        EXPECT_EQ(membersAt(walls[0], 1).size(), 2) << corner.x << " " << corner.y;
        EXPECT_EQ(membersAt(walls[0], 1), membersAt(walls[1], 0));
        change([&] { doc.deleteElementsAndChildren(Arr<ElementId>{walls[0]->getId(), walls[1]->getId()}); });
    }
}

// The partition gets its new end first. Until the outer walls follow, it ends below them.
TEST_F(WallJoinTest, ACornerOfThreeWallsStaysClosedWhenItIsDragged) {
    VWall *walls[2] = {}, *partition = nullptr;
    change([&] {
        walls[0] = addWall({0, 12, 0}, {10, 12, 0});
        walls[1] = addWall({10, 12, 0}, {20, 12, 0});
        partition = addWall({10, 0, 0}, {10, 12, 0});
        autoJoin(&doc, true, {});
    });
    // At the first step, the partition ends 1 below the line of the outer walls. If its end were
    // released then, the last check would find only two members.
    change([&] {
        partition->getCurveDriverForWrite()->setLineEnd(partition, 1, {10, 11, 0});
        walls[0]->getCurveDriverForWrite()->setLineEnd(walls[0], 1, {10, 11, 0});
        walls[1]->getCurveDriverForWrite()->setLineEnd(walls[1], 0, {10, 11, 0});
    });
    EXPECT_EQ(membersAt(partition, 1).size(), 3);
}

// The line of a wall that is moved inwards crosses the circle of a semicircular one twice, at the same distance.
TEST_F(WallJoinTest, RoundedEndStaysClosedWhenItsWallsAreMoved) {
    VWall *sides[2] = {}, *round = nullptr;
    change([&] {
        sides[0] = addWall({0, 0, 0}, {20, 0, 0});
        // The half circle starts at the end of the first wall, bulges to the right and ends where
        // the second one begins. Its diameter is the distance between them.
        round =
            makeNewWall(WallClass::Basic, &doc, GArc({20, 6, 0}, {0, -1, 0}, {1, 0, 0}, 6, 0, M_PI), type, level, 10);
        sides[1] = addWall({20, 12, 0}, {0, 12, 0});
        autoJoin(&doc, true, {});
    });
    // With a shift of 1, the line is 5 from the centre and crosses the circle about 3.3 to the
    // left and to the right of its old end. Either choice keeps the walls joined, so only the
    // common end is checked.
    for (const double way : {0.1, 0.25, 1.0}) {
        change([&] { move(sides[0], {0, way, 0}); });
        change([&] { move(sides[1], {0, -way, 0}); });
        EXPECT_TRUE(vecAlmostEqual(round->getCurve()->getEnd(0), sides[0]->getCurve()->getEnd(1))) << way;
        EXPECT_TRUE(vecAlmostEqual(round->getCurve()->getEnd(1), sides[1]->getCurve()->getEnd(0))) << way;
        ASSERT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo());
    }
}

// A gable between two long walls that extend beyond it.
TEST_F(WallJoinTest, WallMovedToItsNeighboursEndsFormsCorners) {
    VWall *gable = nullptr, *sides[2] = {};
    change([&] {
        gable = addWall({10, 0, 0}, {10, 8, 0});
        for (const int i : {0, 1})
            sides[i] = addWall({0, 8.0 * i, 0}, {14, 8.0 * i, 0});
        autoJoin(&doc, true, {});
    });
    EXPECT_NEAR(volumeOf(gable), 7.5 * 5, 1e-6);
    // The sides reach to 14. A shift by 2 leaves the gable between them at 12, where it loses 0.25
    // at both ends. A shift by 4 takes it to their ends and makes mitred corners. After a shift by
    // 7, it is beyond them and free.
    for (const auto& [way, length, members] : {std::tuple(2, 7.5, 2), {4, 8.0, 2}, {7, 8.0, 0}}) {
        // The lambda gets a copy, since a name from a structured binding can't be captured by
        // every compiler. The conversion avoids a narrowing from int in the braces.
        change([&, by = way] { move(gable, {double(by), 0, 0}); });
        EXPECT_NEAR(volumeOf(gable), length * 5, 1e-6) << way;
        EXPECT_EQ(membersAt(gable, 0).size(), members) << way;
        EXPECT_NEAR(volumeOf(sides[0]), 14 * 5, 1e-6) << way;
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// The back wall of a hall is moved outwards, but the wing next to the hall stays.
TEST_F(WallJoinTest, WallFollowingOneNeighbourPassesTheOther) {
    VWall *between = nullptr, *back = nullptr, *wing = nullptr;
    change([&] {
        between = addWall({0, 0, 0}, {0, 8, 0});
        back = addWall({-10, 8, 0}, {0, 8, 0}), wing = addWall({0, 8, 0}, {6, 8, 0});
        autoJoin(&doc, true, {});
    });
    const auto expect = [&](double length, bool isPassed) {
        // The wall between them follows the back wall, whereas the wing must not change its
        // length.
        EXPECT_NEAR(between->getCurve()->exactLengthSlowlyComputed(), length, 1e-9);
        EXPECT_EQ(wing->getCurveDriver()->isEndAtSideJoin(0), isPassed);
        EXPECT_NEAR(wing->getCurve()->exactLengthSlowlyComputed(), 6, 1e-9);
    };
    // The line between them grows from 8 to 13. The wing is still at 8, so its end turns from a
    // member of the corner into a wall that ends at the side.
    change([&] { move(back, {0, 5, 0}); });
    expect(13, true);
    change([&] { move(back, {0, -5, 0}); });
    expect(8, false);
    EXPECT_EQ(membersAt(wing, 0).size(), 3);
    change([&] { move(back, {0, 5, 0}); });
    // Deleting the wall that caused the stretch doesn't shrink it again, and the wing is still
    // joined at the side.
    change([&] { doc.deleteElementAndChildren(back->getId()); });
    expect(13, true);
}

// Two walls are in one line, and a third one ends between them. Whichever of the two is moved, and in either direction,
// all three must stay connected.
TEST_F(WallJoinTest, WallStaysConnectedToBothCollinearNeighbours) {
    for (const int moved : {0, 1})
        for (const double way : {3.0, -3.0}) {
            VWall *line[2] = {}, *stem = nullptr;
            change([&] {
                line[0] = addWall({-10, 0, 0}, {0, 0, 0}), line[1] = addWall({0, 0, 0}, {6, 0, 0});
                stem = addWall({0, 0, 0}, {0, 8, 0});
                autoJoin(&doc, true, {});
            });
            change([&] { move(line[moved], {0, way, 0}); });
            // The stem goes up from the joint, so it must start at the lower of the two walls.
            // With 3, the moved wall is above and the stem passes it with a length of 8. With -3,
            // the stem follows down to a length of 11 and passes the one that stayed.
            const VWall* passed = line[way > 0 ? moved : 1 - moved];
            EXPECT_NEAR(stem->getCurve()->exactLengthSlowlyComputed(), way > 0 ? 8 : 11, 1e-9) << moved << ' ' << way;
            EXPECT_TRUE(passed->getCurveDriver()->isEndAtSideJoin(passed == line[0] ? 1 : 0)) << moved << ' ' << way;
            // The passed wall stops at the side of the stem and loses 0.25 of its 10 or 6.
            EXPECT_NEAR(volumeOf(passed), (passed == line[0] ? 9.75 : 5.75) * 5, 1e-6) << moved << ' ' << way;
            change([&] {
                doc.deleteElementsAndChildren(Arr<ElementId>{line[0]->getId(), line[1]->getId(), stem->getId()});
            });
        }
}

// The moved wall ends at the side of a wall that continues there. The others still form their corner.
TEST_F(WallJoinTest, WallMovedByLessThanItsThicknessLeavesItsCorner) {
    for (const int numSteps : {1, 2}) {
        VWall *front = nullptr, *beside = nullptr, *moved = nullptr, *slanting = nullptr, *beyond = nullptr;
        change([&] {
            front = addWall({0, 0, 0}, {30, 0, 0});
            beside = addWall({0, 0, 0}, {0, -10, 0}), moved = addWall({0, 0, 0}, {0, 10, 0});
            addWall({40, 0, 0}, {60, 0, 0});
            addWall({40, 10, 0}, {52, 10, 0}), addWall({52, 10, 0}, {60, 10, 0});
            beyond = addWall({52, 10, 0}, {54, 18, 0}), slanting = addWall({50, 0, 0}, {52, 10, 0});
            autoJoin(&doc, true, {});
        });
        // The total shift is 0.3 in both cases, less than the thickness of 0.5. Two steps of 0.15
        // within one change must lead to the same result as a single one.
        change([&] {
            for (int i = 0; i < numSteps; ++i)
                EXPECT_EQ(transformElements(&doc, {moved->getId(), slanting->getId()},
                                            Trf::translation({0.3 / numSteps, 0, 0})),
                          Err_Success);
        });
        // The moved wall now ends at the side of the front wall and has 9.75. The front wall and
        // the one below it are mitred, so both have the volume of their lines.
        EXPECT_NEAR(volumeOf(moved), 9.75 * 5, 1e-6) << numSteps;
        EXPECT_NEAR(volumeOf(front), 150, 1e-6) << numSteps;
        EXPECT_NEAR(volumeOf(beside), 50, 1e-6) << numSteps;
        // This one rises by 10 over a width of 2. Its height between the faces is 9.5, and for
        // each unit it is hypot(1, 0.2), about 1.02, long.
        EXPECT_NEAR(volumeOf(slanting), 9.5 * std::hypot(1, 0.2) * 5, 1e-6) << numSteps;
        // The other wall at the upper joint doesn't follow. It stays joined with the two that are
        // in line.
        EXPECT_TRUE(vecAlmostEqual(beyond->getCurve()->getEnd(0), {52, 10, 0})) << numSteps;
        EXPECT_EQ(membersAt(beyond, 0).size(), 3) << numSteps;
        ASSERT_TRUE(doc.getTransactions().undo());
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// One of four walls that meet in a point is taken away. It is 20 from the others, so it is
// released with a free end and its full 8 * 5. The three others stay joined, and the user is told
// once.
TEST_F(WallJoinTest, WallMovedOutOfACrossingIsUnjoined) {
    VWall* arms[4] = {};
    change([&] {
        const XYZ ends[] = {{10, 0, 0}, {-8, 0, 0}, {0, 9, 0}, {0, -7, 0}};
        for (int i = 0; i < 4; ++i)
            arms[i] = addWall({0, 0, 0}, ends[i]);
        autoJoin(&doc, true, {});
    });
    change([&] { move(arms[1], {0, 20, 0}); });
    EXPECT_TRUE(membersAt(arms[1], 0).empty());
    EXPECT_NEAR(volumeOf(arms[1]), 40, 1e-9);
    EXPECT_EQ(membersAt(arms[3], 0).size(), 3);
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].text.contains("no longer meet"));
}

// Three rooms, each 10 long, with a wall across the first one. Another wall ends at it.
TEST_F(WallJoinTest, WallMovedToTheNextRoomRejoinsThere) {
    VWall *partition = nullptr, *stub = nullptr;
    change([&] {
        for (const double x : {0, 10, 20, 30})
            addWall({x, 0, 0}, {x, 20, 0});
        partition = addWall({0, 8, 0}, {10, 8, 0});
        stub = addWall({5, 8, 0}, {5, 12, 0});
        autoJoin(&doc, true, {});
    });
    // The rows build on each other, as nothing is undone between them. Each shift applies to the
    // place that the row before led to.
    const struct {
        XYZ way, start;
        bool isJoined;  // joined between two walls again
        int numTold;
    } rows[] = {{{3, 0, 0}, {0, 8, 0}, true, 0},
                {{10, 0, 0}, {10, 8, 0}, true, 1},
                {{10.1, 2, 0}, {20, 10, 0}, true, 0},
                {{10, 0, 0}, {30, 10, 0}, false, 1},
                {{-10, 0, 0}, {20, 10, 0}, true, 0}};
    // A shift by 3 stays within the first room, so the ends return to the same walls. The next one
    // leads to the second room and leaves the stub behind at 5, which is reported. A shift by 10.1
    // still ends exactly at the wall at 20. Beyond 30, there is only one wall to join, which is
    // reported again.
    for (const auto& row : rows) {
        // Messages would add up from row to row without this.
        doc.getFailures()->clearShown();
        change([&] { transformElements(&doc, {partition->getId()}, Trf::translation(row.way)); });
        EXPECT_TRUE(vecAlmostEqual(partition->getCurve()->getEnd(0), row.start)) << row.start.x;
        // Between two walls, it loses 0.25 at both ends and has 9.5 * 5. With one free end, it has
        // 9.75 * 5.
        EXPECT_NEAR(volumeOf(partition), row.isJoined ? 47.5 : 48.75, 1e-6) << row.start.x;
        EXPECT_EQ(doc.getFailures()->getShown().size(), row.numTold) << row.start.x;
    }
    EXPECT_FALSE(stub->getCurveDriver()->isJoinedAtEnd(0));
}

// A hall with a narrow porch. In the garden, there are no walls to reach.
TEST_F(WallJoinTest, MovedPartitionReachesTheSurroundingWalls) {
    const XYZ corners[] = {{4, 0, 0},   {10, 0, 0}, {10, 10, 0}, {16, 10, 0},
                           {16, 20, 0}, {0, 20, 0}, {0, 10, 0},  {4, 10, 0}};
    VWall* partition = nullptr;
    change([&] {
        for (int i = 0; i < 8; ++i)
            addWall(corners[i], corners[(i + 1) % 8]);
        partition = addWall({4, 4, 0}, {10, 4, 0});
        autoJoin(&doc, true, {});
    });
    const struct {
        double way, start, end;
        bool isJoined;
    } rows[] = {{10, 0, 16, true}, {-9, 4, 10, true}, {-15, 4, 10, false}};
    // The partition starts at 4 in the porch. At 14, it is in the hall and grows to its full
    // width, from 0 to 16. At 5, it is back in the porch and shrinks to 4 and 10. At -10, it finds
    // no walls, so it keeps its length and is reported.
    for (const auto& row : rows) {
        doc.getFailures()->clearShown();
        change([&] { transformElements(&doc, {partition->getId()}, Trf::translation({0, row.way, 0})); });
        const GCurve& line = *partition->getCurve();
        EXPECT_NEAR(line.getEnd(0).x, row.start, 1e-9) << row.way;
        EXPECT_NEAR(line.getEnd(1).x, row.end, 1e-9) << row.way;
        EXPECT_EQ(doc.getFailures()->getShown().empty(), row.isJoined) << row.way;
        for (const int end : {0, 1})
            EXPECT_EQ(partition->getCurveDriver()->isJoinedAtEnd(end), row.isJoined) << row.way;
    }
}

// A partition between two crossings, or a crossing and a continuous wall, is moved along the walls on its right, to
// their middle or to the corners at their ends.
TEST_F(WallJoinTest, APartitionThatLeavesTwoCrossingsIsJoinedAtBothEnds) {
    int number = 0;
    for (const bool isContinuous : {false, true})
        for (const auto& [way, volume] : {std::pair(5, 47.5), {10, 50}}) {
            VWall* partition = nullptr;
            // Each of the four layouts is 100 from the last one. They stay in the document, and
            // their walls must not meet.
            const double base = 100.0 * ++number;
            const auto add = [&](double x, double y, double toX, double toY) {
                return addWall({x, base + y, 0}, {toX, base + toY, 0});
            };
            change([&] {
                add(0, 0, 10, 0), add(10, 0, 20, 0), add(10, 0, 10, -8);
                if (isContinuous)
                    add(0, 10, 20, 10);
                else
                    add(0, 10, 10, 10), add(10, 10, 20, 10), add(10, 10, 10, 18);
                partition = add(10, 0, 10, 10);
                autoJoin(&doc, true, {});
            });
            // At the crossings, the walls that the partition leaves are still joined to each
            // other. It has to find its new neighbours among them instead of staying with the old
            // join.
            change([&] { move(partition, {double(way), 0, 0}); });
            // In the middle of the walls, both ends stop at their faces, with 9.5 * 5. A shift by
            // 10 leads to their ends, where the corners are mitred and the volume is 10 * 5.
            EXPECT_NEAR(volumeOf(partition), volume, 1e-9) << way << ' ' << isContinuous;
        }
}

// The second partition takes the place of the first one at the crossings.
TEST_F(WallJoinTest, PartitionsThatAreMovedTogetherAreAllJoined) {
    VWall* partitions[2] = {};
    change([&] {
        for (const double y : {0, 10})
            addWall({0, y, 0}, {10, y, 0}), addWall({10, y, 0}, {20, y, 0});
        addWall({10, 0, 0}, {10, -8, 0}), addWall({10, 10, 0}, {10, 18, 0});
        for (const int i : {0, 1})
            partitions[i] = addWall({10 - 5.0 * i, 0, 0}, {10 - 5.0 * i, 10, 0});
        autoJoin(&doc, true, {});
    });
    // The first partition goes from 10 to 15 and the second from 5 to 10, so one needs a join that
    // the other is leaving. Both must end at the faces on either side.
    change([&] {
        transformElements(&doc, {partitions[0]->getId(), partitions[1]->getId()}, Trf::translation({5, 0, 0}));
    });
    for (const VWall* partition : partitions)
        EXPECT_NEAR(volumeOf(partition), 47.5, 1e-9);
}

// The end wall of a house and the partition next to it are moved outwards, by more than the distance between them.
TEST_F(WallJoinTest, PartitionMovesTogetherWithTheOuterWall) {
    VWall *front = nullptr, *gable = nullptr, *partition = nullptr;
    change([&] {
        front = addWall({0, 0, 0}, {20, 0, 0}), gable = addWall({0, 0, 0}, {0, 10, 0});
        addWall({0, 10, 0}, {20, 10, 0});
        partition = addWall({2, 0, 0}, {2, 10, 0});
        addWall({2, 4, 0}, {20, 4, 0});
        autoJoin(&doc, true, {});
    });
    // The gable goes to -3 and the partition from 2 to -1. That is outside the house as it was,
    // where there is no front wall yet. The front has to grow to 23 with the gable before the
    // partition can be joined to it.
    change([&] { transformElements(&doc, {gable->getId(), partition->getId()}, Trf::translation({-3, 0, 0})); });
    EXPECT_NEAR(volumeOf(front), 23 * 5, 1e-9);
    EXPECT_NEAR(volumeOf(partition), 9.5 * 5, 1e-9);
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

// The gable of a house continues behind it. The back wall is moved beyond the gable's end, and the partition follows.
TEST_F(WallJoinTest, WallsEndingAtAWallDoNotHoldIt) {
    VWall *back = nullptr, *partition = nullptr;
    change([&] {
        addWall({0, 0, 0}, {0, 11, 0}), addWall({20, 0, 0}, {20, 10, 0});
        back = addWall({0, 10, 0}, {20, 10, 0}), partition = addWall({8, 0, 0}, {8, 10, 0});
        autoJoin(&doc, true, {});
    });
    // At 13, the back wall is above the end of the left wall at 11, so that corner opens and is
    // reported. The wall must not be shortened or held back for it. The partition, which ends at
    // its side, grows from 10 to 13.
    change([&] { transformElements(&doc, {back->getId()}, Trf::translation({0, 3, 0})); });
    EXPECT_NEAR(back->getCurve()->approxLength(), 20, 1e-9);
    EXPECT_NEAR(partition->getCurve()->approxLength(), 13, 1e-9);
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].text.contains("no longer meet"));
}

// A point that is picked for a wall may be higher than its start. Only the horizontal distance
// counts: the line to a height of 3 gives 10 and not 10.44, both for a new wall and for an end
// that is set later.
TEST_F(WallJoinTest, WallStaysLevelWhenItsEndIsPickedHigher) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 3}); });
    EXPECT_NEAR(volumeOf(wall), 50, 1e-9);
    change([&] { EXPECT_EQ(wall->getCurveDriverForWrite()->setLineEnd(wall, 1, {12, 0, 10}), Err_Success); });
    EXPECT_NEAR(volumeOf(wall), 60, 1e-9);
}

// After the rotation by 90 degrees, the first wall is on the line of y = 0, to the left of the
// origin. The line of the other rises by 2 over 10 and would cross it only at x = -45. Neither
// wall may be extended that far, so both keep their ends.
TEST_F(WallJoinTest, WallDoesNotExtendToAFarIntersection) {
    VWall *turned = nullptr, *next = nullptr;
    change([&] {
        turned = addWall({0, 0, 0}, {0, 9, 0}), next = addWall({0, 9, 0}, {10, 11, 0});
        autoJoin(&doc, true, {});
    });
    change([&] { rotateElements(&doc, {turned->getId()}, GLine({0, 0, 0}, {0, 0, 1}), M_PI / 2); });
    EXPECT_NEAR(turned->getCurve()->exactLengthSlowlyComputed(), 9, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(next->getCurve()->getEnd(0), {0, 9, 0}));
}

// The corner of two walls, 10 and 8 long. The first one is rotated about its far end.
TEST_F(WallJoinTest, WallRotatedAwayLeavesItsCorner) {
    for (const double degrees : {10, 35, 60, 85, 90, 95, 120, 180}) {
        VWall *first = nullptr, *second = nullptr;
        change([&] {
            first = addWall({0, 0, 0}, {10, 0, 0}), second = addWall({10, 0, 0}, {10, 8, 0});
            autoJoin(&doc, true, {});
        });
        change([&] { rotateElements(&doc, {first->getId()}, GLine({0, 0, 0}, {0, 0, 1}), degrees * M_PI / 180); });
        // The turned line passes the second wall at a height of 10 * tan(angle). At 35 degrees,
        // that is 7, which leaves 1 of its 8. Above 38.7 degrees, it is beyond its far end.
        const bool canMeet = degrees < 38;  // beyond that, the second one would have to be reversed
        EXPECT_EQ(membersAt(first, 1).size(), canMeet ? 2 : 0) << degrees;
        EXPECT_EQ(membersAt(second, 0).size(), canMeet ? 2 : 0) << degrees;
        // The first wall is shifted a little and turned back. The corner may close again or stay
        // open, but the lengths must remain reasonable.
        change([&] { move(first, {0, 0.1, 0}); });
        change([&] { rotateElements(&doc, {first->getId()}, GLine({0, 0, 0}, {0, 0, 1}), -degrees * M_PI / 180); });
        for (const VWall* wall : {first, second}) {
            const double length = wall->getCurve()->exactLengthSlowlyComputed();
            EXPECT_LT(length, 25) << degrees;
            // The tolerance is worth 0.5 in length, enough for an end that stops at a face. A
            // solid that runs on to a distant crossing would exceed it.
            EXPECT_NEAR(volumeOf(wall), 5 * length, 2.5) << degrees << ", it ends where its line does";
        }
        if (!canMeet) {
            EXPECT_NEAR(second->getCurve()->exactLengthSlowlyComputed(), 8, 1e-9) << degrees;
        }
        change([&] { doc.deleteElementsAndChildren(Arr<ElementId>{first->getId(), second->getId()}); });
    }
}

// A partition between two walls is rotated about its middle, alone or as a group. Its line crosses theirs within 20, or
// beyond, or not at all. Then one of its ends is dragged a little.
TEST_F(WallJoinTest, ARotatedPartitionStaysInItsRoom) {
    // At 45 degrees, the ends are 6 to the left and right of the middle, still on the outer walls,
    // and the partition grows to 12 * sqrt(2). At 75 degrees, they would be 22 away, beyond the
    // walls. At 90 degrees, it is parallel to them. In these two cases, it keeps its 12.
    for (const bool isGrouped : {false, true})
        for (const auto& [degrees, length] : {std::pair(45, 12 * std::sqrt(2)), {75, 12.0}, {90, 12.0}}) {
            VWall* partition = nullptr;
            ElementId moved;
            change([&] {
                addWall({0, 0, 0}, {20, 0, 0});
                addWall({20, 12, 0}, {0, 12, 0});
                partition = addWall({10, 0, 0}, {10, 12, 0});
                autoJoin(&doc, true, {});
                moved = isGrouped ? ElementGroup::create(&doc, {partition->getId()}, "Partition")->getId()
                                  : partition->getId();
            });
            change([&] { rotateElements(&doc, {moved}, GLine({10, 6, 0}, {10, 6, 1}), degrees * M_PI / 180); });
            EXPECT_NEAR(partition->getCurve()->exactLengthSlowlyComputed(), length, 1e-6) << degrees << isGrouped;
            // The drag of 0.1 is tested without a group. It is a change of its own, so it needs
            // one more undo before the two for the whole layout.
            if (!isGrouped) {
                const XYZ end = partition->getCurve()->getEnd(0) + XYZ(0, -0.1, 0);
                change([&] { partition->getCurveDriverForWrite()->setLineEnd(partition, 0, end); });
                EXPECT_NEAR(partition->getCurve()->exactLengthSlowlyComputed(), length, 0.2) << degrees;
                ASSERT_TRUE(doc.getTransactions().undo());
            }
            ASSERT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo());
        }
}

// One of two partitions that form a corner is rotated about its free end, until it reaches an outer wall.
TEST_F(WallJoinTest, WallRotatedOutOfItsCornerIsJoinedToTheNextWall) {
    VWall *partition = nullptr, *outer = nullptr;
    change([&] {
        outer = addWall({20, 12, 0}, {0, 12, 0});
        addWall({8, 0, 0}, {8, 6, 0});
        partition = addWall({8, 6, 0}, {14, 6, 0});
        autoJoin(&doc, true, {});
    });
    // The start goes from the corner at (8, 6) to (14, 12), exactly on the line of the outer wall.
    // It is joined to the side there and stops 0.25 before the line, with 5.75 * 5.
    change([&] { rotateElements(&doc, {partition->getId()}, GLine({14, 6, 0}, {14, 6, 1}), -M_PI / 2); });
    EXPECT_TRUE(partition->getCurveDriver()->isAttachedAtEndTo(0, outer->getId()));
    EXPECT_NEAR(volumeOf(partition), 28.75, 1e-6);
}

// A house of 20 x 12 with a partition is rotated by 90 degrees or mirrored, wall by wall. In between, its corners are
// open.
TEST_F(WallJoinTest, AHouseTurnedWallByWallStaysClosed) {
    for (const bool isMirrored : {false, true}) {
        std::vector<VWall*> walls;
        change([&] {
            const XYZ corners[] = {{0, 0, 0}, {20, 0, 0}, {20, 12, 0}, {0, 12, 0}};
            for (int i = 0; i < 4; ++i)
                walls.push_back(addWall(corners[i], corners[(i + 1) % 4]));
            walls.push_back(addWall({8, 0, 0}, {8, 12, 0}));
            autoJoin(&doc, true, {});
        });
        // The walls are turned one at a time but in a single change. The early ones have left the
        // late ones by then, so no join may be given up or reported before the last one has
        // followed.
        change([&] {
            for (const VWall* wall : walls)
                if (isMirrored)
                    mirrorElements(&doc, {wall->getId()}, Plane({1, 0, 0}, {0, 0, 0}));
                else
                    rotateElements(&doc, {wall->getId()}, GLine({10, 6, 0}, {10, 6, 1}), M_PI / 2);
        });
        EXPECT_TRUE(doc.getFailures()->getShown().empty());
        // The four corners have two members each. So do the ends of the partition, as the outer
        // wall counts as one with its side.
        for (const VWall* wall : walls)
            for (const int end : {0, 1})
                EXPECT_EQ(membersAt(wall, end).size(), 2) << isMirrored << " " << wall->getId().getInt() << " " << end;
        ASSERT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo());
    }
}

// A partition ends between two outer walls of 10. It is rotated until its line only crosses theirs beyond them, moved
// past the end of one of them, or redrawn there.
TEST_F(WallJoinTest, OuterWallsStayWhenThePartitionBetweenThemLeaves) {
    VWall *walls[2] = {}, *partition = nullptr;
    change([&] {
        walls[0] = addWall({0, 0, 0}, {10, 0, 0});
        walls[1] = addWall({10, 0, 0}, {20, 0, 0});
        partition = addWall({10, 0, 0}, {10, 12, 0});
        autoJoin(&doc, true, {});
    });
    // Each of these takes the partition away in another manner. They run one by one on the same
    // layout, with an undo after each.
    const std::function<void()> changes[] = {
        [&] {
            // After 60 degrees, the line would reach the outer walls only at x = 30.8, far beyond
            // their end at 20. The next one, at 90 degrees, makes it parallel to them.
            rotateElements(&doc, {partition->getId()}, GLine({10, 12, 0}, {10, 12, 1}), M_PI / 3);
        },
        [&] {
            rotateElements(&doc, {partition->getId()}, GLine({10, 12, 0}, {10, 12, 1}), M_PI / 2);
        },
        [&] {
            transformElements(&doc, {partition->getId()}, Trf::translation({12, 0, 0}));
        },
        [&] {
            partition->getCurveDriverForWrite()->setLineEnd(partition, 0, {22, 0, 0});
        }};
    for (const auto& leave : changes) {
        change(leave);
        for (const VWall* wall : walls)
            EXPECT_NEAR(wall->getCurve()->exactLengthSlowlyComputed(), 10, 1e-6);
        // The two outer walls must stay joined with each other, without the partition.
        EXPECT_EQ(membersAt(walls[0], 1), membersAt(walls[1], 0));
        EXPECT_EQ(membersAt(walls[0], 1).size(), 2);
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// A round house is made of half or quarter circles. A partition from their joint to the centre is rotated.
TEST_F(WallJoinTest, ARoundHouseStaysClosedWhenAPartitionIsRotated) {
    for (const int numWalls : {2, 4})
        for (const double degrees : {30, 90, 150}) {
            SCOPED_TRACE(AString::format("%d walls, %g degrees", numWalls, degrees).c_str());
            std::vector<const VWall*> walls;
            const VWall* partition = nullptr;
            change([&] {
                for (int i = 0; i < numWalls; ++i) {
                    // The walls divide the circle evenly and each starts where the last one ends.
                    // The joint at 180 degrees, where the partition begins, exists for two walls
                    // as well as for four.
                    const double start = 2 * M_PI * i / numWalls, end = 2 * M_PI * (i + 1) / numWalls;
                    const GArc arc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 6, start, end);
                    walls.push_back(makeNewWall(WallClass::Basic, &doc, arc, type, level, 10));
                }
                partition = addWall({-6, 0, 0}, {0, 0, 0});
                autoJoin(&doc, true, {});
            });
            // The end moves along the circle, to the side of one wall or, with four walls and 90
            // degrees, to the next joint.
            change([&] {
                rotateElements(&doc, {partition->getId()}, GLine({0, 0, 0}, {0, 0, 1}), degrees * M_PI / 180);
            });
            double length = 0.0;
            for (const VWall* wall : walls)
                length += wall->getCurve()->exactLengthSlowlyComputed();
            // This is the full circle with a radius of 6. No wall may have been shortened or
            // stretched to follow the partition.
            EXPECT_NEAR(length, 12 * M_PI, 1e-6);
            EXPECT_TRUE(partition->getCurveDriver()->isJoinedAtEnd(0));
            ASSERT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo());
        }
}

// A thin partition ends where two outer walls form a bend. It is drawn first or last, and then one of the outer walls
// is moved aside.
TEST_F(WallJoinTest, PartitionAtABendEndsOnTheOuterWallThatItMeets) {
    ElementId thin;
    change([&] { thin = draw(new BasicWallType(&doc, 0.3, WallFunction::Interior))->getId(); });
    for (const bool isFirst : {false, true})
        for (const double way : {0.5, -0.5}) {
            SCOPED_TRACE(AString::format("%d, %g", isFirst, way).c_str());
            VWall *walls[2] = {}, *partition = nullptr;
            const auto addPartition = [&] {
                partition = makeNewWall(WallClass::Basic, &doc, GLine({10, 0, 0}, {10, 12, 0}), thin, level, 10);
            };
            change([&] {
                if (isFirst)
                    addPartition();
                walls[0] = addWall({0, 0, 0}, {10, 0, 0});
                walls[1] = addWall({10, 0, 0}, {18, 8, 0});
                if (!isFirst)
                    addPartition();
                autoJoin(&doc, true, {});
            });
            change([&] { move(walls[0], {0, way, 0}); });
            EXPECT_TRUE(doc.getFailures()->getShown().empty());
            // The second wall rises at 45 degrees, so a shift of the first one up or down moves
            // their common point by the same amount along x.
            for (const int i : {0, 1})
                EXPECT_TRUE(vecAlmostEqual(walls[i]->getCurve()->getEnd(1 - i), {10 + way, way, 0}));
            // The partition stays at x = 10. If the first wall goes up, it reaches to 10.5 and the
            // partition ends on it at 0.5. If it goes down, it stops at 9.5, and there the second
            // wall passes through (10, 0).
            EXPECT_TRUE(vecAlmostEqual(partition->getCurve()->getEnd(0), {10, std::max(way, 0.0), 0}));
            EXPECT_TRUE(partition->getCurveDriver()->isAttachedAtEndTo(0, walls[way > 0 ? 0 : 1]->getId()));
            ASSERT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo());
        }
}

// The end of a house of 20 is moved by more than the length of the outer wall beside it, together with the partition.
TEST_F(WallJoinTest, OuterWallMovesWithTheWallsAtBothEnds) {
    VWall *side = nullptr, *gable = nullptr, *partition = nullptr;
    change([&] {
        addWall({0, 0, 0}, {10, 0, 0});
        side = addWall({10, 0, 0}, {20, 0, 0});
        gable = addWall({20, 0, 0}, {20, 12, 0});
        partition = addWall({10, 0, 0}, {10, 12, 0});
        autoJoin(&doc, true, {});
    });
    // The walls at both ends of the outer one go 12 further, which is more than its 10. If it
    // followed them one after the other, it could collapse or turn round. It must be moved as a
    // whole, from 22 to 32.
    change([&] { transformElements(&doc, {gable->getId(), partition->getId()}, Trf::translation({12, 0, 0})); });
    EXPECT_TRUE(vecAlmostEqual(side->getCurve()->getEnd(0), {22, 0, 0}));
    EXPECT_TRUE(vecAlmostEqual(side->getCurve()->getEnd(1), {32, 0, 0}));
}

// The outer wall consists of three walls of 10. At its new place, the partition crosses another one.
TEST_F(WallJoinTest, APartitionMovedToTheNextOuterWallStaysWhole) {
    VWall *next = nullptr, *partition = nullptr;
    change([&] {
        addWall({0, 0, 0}, {10, 0, 0});
        addWall({10, 0, 0}, {20, 0, 0});
        next = addWall({20, 0, 0}, {30, 0, 0});
        partition = addWall({10, 0, 0}, {10, 12, 0});
        addWall({22, 4, 0}, {28, 4, 0});
        autoJoin(&doc, true, {});
    });
    // At x = 25, the partition passes a wall at a height of 4 before it reaches the outer one at
    // 0. It must go through and keep its 12 instead of stopping at the first wall that it meets.
    change([&] { transformElements(&doc, {partition->getId()}, Trf::translation({15, 0, 0})); });
    EXPECT_NEAR(partition->getCurve()->exactLengthSlowlyComputed(), 12, 1e-6);
    EXPECT_TRUE(partition->getCurveDriver()->isAttachedAtEndTo(0, next->getId()));
}

// A wall of 10 is rotated about its start or moved along itself, away from a partition of 8, and then redrawn near its
// former place. Another wall may be joined to its far end.
TEST_F(WallJoinTest, PartitionStaysWhenItsWallLeavesIt) {
    for (const bool hasCorner : {false, true})
        for (const double degrees : {-60, 70, 0})
            for (const bool isOneTransaction : {false, true}) {
                SCOPED_TRACE(AString::format("%d, %g degrees, %d", hasCorner, degrees, isOneTransaction).c_str());
                VWall *wall = nullptr, *partition = nullptr, *next = nullptr;
                change([&] {
                    wall = addWall({0, 0, 0}, {10, 0, 0}), partition = addWall({7, 0, 0}, {7, 8, 0});
                    next = addWall({hasCorner ? 10.0 : 50.0, 0, 0}, {hasCorner ? 10.0 : 50.0, -9, 0});
                    autoJoin(&doc, true, {});
                });
                // An angle of 0 stands for the move along the wall's own line, from 0 to 12. The
                // partition at 7 is then beside no wall.
                const auto leave = [&] {
                    if (degrees != 0)
                        rotateElements(&doc, {wall->getId()}, GLine({0, 0, 0}, {0, 0, 1}), degrees * M_PI / 180);
                    else
                        move(wall, {12, 0, 0});
                };
                // The new line passes 2 below the start of the partition, which could be extended
                // to it. The partition has to stay where it is, whether this happens in the same
                // change or a later one.
                const auto redraw = [&] { wall->getCurveDriverForWrite()->setLineEnds(wall, {0, -2, 0}, {9, -2, 0}); };
                if (isOneTransaction)
                    change([&] { leave(), redraw(); });
                else
                    change(leave), change(redraw);
                EXPECT_TRUE(vecAlmostEqual(partition->getCurve()->getEnd(0), {7, 0, 0}));
                EXPECT_TRUE(membersAt(partition, 0).empty());
                change([&] {
                    doc.deleteElementsAndChildren(Arr<ElementId>{wall->getId(), partition->getId(), next->getId()});
                });
            }
}

// A front of two walls, the second from a later wing. Another wall may end between them.
TEST_F(WallJoinTest, WallStaysWhenTheCollinearOneIsRotated) {
    for (const bool isThreefold : {false, true})
        for (const double pivot : {0.0, 5.0, 10.0}) {
            VWall *front = nullptr, *next = nullptr, *across = nullptr;
            change([&] {
                front = addWall({0, 0, 0}, {10, 0, 0}), next = addWall({10, 0, 0}, {20, 0, 0});
                across = addWall({isThreefold ? 10.0 : 50.0, 0, 0}, {isThreefold ? 10.0 : 50.0, 8, 0});
                autoJoin(&doc, true, {});
            });
            // About its start, the far end of the front wall drops by 1.0, and about its middle by
            // 0.5. About its far end, it stays at the joint.
            change([&] { rotateElements(&doc, {front->getId()}, GLine({pivot, 0, 0}, {pivot, 0, 1}), -0.1); });
            EXPECT_NEAR(next->getCurve()->exactLengthSlowlyComputed(), 10, 1e-6) << isThreefold << ' ' << pivot;
            EXPECT_NEAR(front->getCurve()->exactLengthSlowlyComputed(), 10, 0.1) << isThreefold << ' ' << pivot;
            Outline box;
            ASSERT_TRUE(next->getBBox(&box));
            // The wall that wasn't turned must begin near the old joint. The tolerance leaves room
            // for a mitre or for an end at a face.
            EXPECT_NEAR(box.getMin().x, 10, 0.3) << isThreefold << ' ' << pivot;
            // The wall across can reach down to the turned one and keep them connected. Without
            // it, a join is only required if the joint itself stays in place.
            if (isThreefold || pivot == 10) {
                EXPECT_GT(membersAt(next, 0).size(), 1) << isThreefold << ' ' << pivot;
            }
            change([&] {
                doc.deleteElementsAndChildren(Arr<ElementId>{front->getId(), next->getId(), across->getId()});
            });
        }
}

// The first of two walls in line is bent by less than its thickness. A partition may end between them. The lines only
// cross at the far end of the first wall.
TEST_F(WallJoinTest, WallStaysWhenTheCollinearOneIsBent) {
    for (const bool hasPartition : {false, true})
        for (const int bent : {0, 1}) {
            VWall* walls[2] = {};
            change([&] {
                walls[0] = addWall({0, 0, 0}, {10, 0, 0});
                walls[1] = addWall({10, 0, 0}, {20, 0, 0});
                if (hasPartition)
                    addWall({10, 0, 0}, {10, 8, 0});
                autoJoin(&doc, true, {});
            });
            // The end near the joint drops by 0.1, on a length of 10. If the other wall were
            // extended to where the lines cross, it would be twice as long.
            change([&] {
                EXPECT_EQ(walls[bent]->getCurveDriverForWrite()->setLineEnd(walls[bent], 1 - bent, {10, -0.1, 0}),
                          Err_Success);
            });
            EXPECT_NEAR(walls[1 - bent]->getCurve()->exactLengthSlowlyComputed(), 10, 1e-6) << hasPartition << bent;
            ASSERT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo());
        }
}

// A hall of 10 x 8 with a wing of 6 x 8 on its right.
TEST_F(WallJoinTest, AMirroredWingJoinsTheOtherEndOfTheHall) {
    Arr<ElementId> wing;
    VWall* hall[4] = {};
    change([&] {
        const XYZ corners[] = {{0, 0, 0}, {10, 0, 0}, {10, 8, 0}, {0, 8, 0}};
        for (int i = 0; i < 4; ++i)
            hall[i] = addWall(corners[i], corners[(i + 1) % 4]);
        wing = {addWall({10, 0, 0}, {16, 0, 0})->getId(), addWall({16, 0, 0}, {16, 8, 0})->getId(),
                addWall({16, 8, 0}, {10, 8, 0})->getId()};
        autoJoin(&doc, true, {});
    });
    // The plane is in the middle of the hall, so the wing goes from the right, 10 to 16, to the
    // left, 0 to -6. It leaves two corners of the hall and enters the other two.
    change([&] { mirrorElements(&doc, {wing.begin(), wing.end()}, Plane({1, 0, 0}, {5, 0, 0})); });
    for (int i = 0; i < 3; ++i) {
        const auto* wall = doc.getElementAs<VWall>(wing[i]);
        EXPECT_NEAR(wall->getCurve()->exactLengthSlowlyComputed(), i == 1 ? 8 : 6, 1e-9) << i;
        // The first wall starts and the last one ends at a corner of the hall, with three members
        // there. The outer corners of the wing have two.
        EXPECT_EQ(membersAt(wall, 0).size(), i == 2 || i == 1 ? 2 : 3) << i;
        EXPECT_EQ(membersAt(wall, 1).size(), i == 2 ? 3 : 2) << i;
    }
    EXPECT_EQ(membersAt(hall[0], 1).size(), 2) << "the corner that they left";
}

}  // namespace
