// Inserts and attached components keep their position when the shape of their host changes because a wall of the room
// is moved or an end or edge is dragged. They move with the host when the host itself is moved.
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/ObjectText.h"
#include "Pictal/GArc.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Wallix/HostInfill.h"
#include "Wallix/WallOpening.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/Phases.h"

#include <array>
#include <numbers>

namespace {

// Four walls joined to form a room. Each has a door, a drawn opening, and a socket on both sides.
struct DraggedHostsTest : FurnishedProject {
    // As a member it stays in force for as long as the fixture exists, which includes the body of
    // each test.
    const DebugModes::ScopedDebugMode check{"CheckKeptData"};  // faces and holes follow types that change
    // Entry i points out of the room from wall i, whose corners run anticlockwise: wall 0 lies on
    // y = 0 and moves to y = -2. The floor box test uses the same order for the edges of its slab.
    static constexpr XYZ outwards[] = {{0, -2, 0}, {2, 0, 0}, {0, 2, 0}, {-2, 0, 0}};
    VWall* walls[4] = {};
    // Something that belongs to a wall. Its position is a function because it has to be read again
    // after each change.
    struct Thing {
        // Index into `walls`, compared with `movedWall` in `expectAfter`. Tests with a single host
        // use 0.
        int wall;
        std::string name;
        std::function<XYZ()> where;
    };
    std::vector<Thing> things;

    void build() {
        const XYZ corners[] = {{0, 0, 0}, {12, 0, 0}, {12, 9, 0}, {0, 9, 0}};
        change([&] {
            const ElementId layers = addLayers(0.3);
            for (int i = 0; i < 4; ++i)
                walls[i] = addWall(corners[i], corners[(i + 1) % 4], layers);
            // Joins the corners, so that moving one wall also changes the length of its two
            // neighbours.
            autoJoin(&doc, true, {});
        });
        const FamilySymbol* doors = addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1});
        const FamilySymbol* sockets = addSocketFamily();
        for (int i = 0; i < 4; ++i) {
            // `left` is the direction to the left when looking along the wall. For wall 0, `along`
            // is (1, 0, 0) and `left` is (0, 1, 0), which points into the room.
            const XYZ along = (corners[(i + 1) % 4] - corners[i]).unit(), left = vecCross({0, 0, 1}, along);
            // In the middle of the wall, for wall 0 at (6, 0, 0).
            add(i, "door", placeIn(doors, 0.5 * (corners[i] + corners[(i + 1) % 4]), walls[i]));
            // The sockets sit on the surfaces, half of the thickness of 0.3 away from the axis.
            // For wall 0 they are at (2, 0.15, 1) on the left and (2, -0.15, 1) on the right.
            for (const int side : {0, 1})
                add(i, side ? "socket on the right" : "socket on the left",
                    placeOn(sockets, walls[i], walls[i]->getSideFaceId(side, true),
                            corners[i] + 2 * along + (side ? -0.15 : 0.15) * left + XYZ(0, 0, 1), along));
            const Opening* opening = nullptr;
            // For wall 0 the opening reaches from (2.5, 0, 1.5) to (3.5, 0, 2.5), so it stays
            // clear of the door, which begins at 5.55.
            const XYZ at = corners[i] + 2.5 * along + XYZ(0, 0, 1.5);
            change([&] { opening = createWallOpening(walls[i], at, at + along + XYZ(0, 0, 1)); });
            // The start of the first sketch curve stands for the position of the opening. The
            // pointer is captured by value because the local variable is gone when the function is
            // called.
            things.push_back(
                {i, "opening", [opening] { return opening->getSketch()->getCurveElem(0)->getCurve()->getEnd(0); }});
        }
    }
    void add(int wall, const char* name, const FamilyInstance* instance) {
        things.push_back({wall, name, [instance] { return instance->getTrf().getOrigin(); }});
    }
    FamilyInstance* addBeam(const XYZ& from, const XYZ& to, const FamilySymbol* type) {
        FamilyInstance* beam = nullptr;
        change([&] {
            beam = draw(FamilyInstance::create(&doc, new GLine(from, to), type->getId(), StructuralType::Beam));
        });
        return beam;
    }
    // Places a component on the side that faces `outwards`, at a point in the beam's own or its type's geometry.
    const FamilyInstance* addToSide(const FamilyInstance* beam, const FamilySymbol* type, const XYZ& point,
                                    const XYZ& outwards = {0, -1, 0}) {
        // A beam either has its own geometry or shares that of its computed symbol. The faces must
        // come from the one in use, and the reference has to say which one it is, hence `!isOwn`.
        const bool isOwn = instanceHasOwnGeometry(beam);
        const Geometry* solid = isOwn ? beam->getGeometry() : beam->getComputedSymbol()->getGeometry();
        Pick side;
        for (int i = 0; i < solid->getNumFaces(); ++i) {
            // Curved faces have no plane and are skipped. The normal is compared in the
            // coordinates of the chosen geometry. If several faces match, the last one is used.
            const auto* plane = asKindOf<Plane>(solid->getFace(i)->getSurface());
            if (plane && vecAlmostEqual(plane->getNorm(), outwards))
                beam->convertGeomRefToPick(GeomRef(beam->getId(), solid->getFace(i)->getTag(), !isOwn), &side);
        }
        FamilyInstance* added = nullptr;
        change([&] {
            // The direction (1, 0, 0) has to lie in the face, which holds for faces that look
            // along y or z, as in the tests below.
            EXPECT_EQ(FreeInstCreator::createPointBasedInstanceOnFace(&doc, nullptr, type->getId(), side, point,
                                                                      {1, 0, 0}, floor->getId(), &added, false),
                      Err_Success);
        });
        return added;
    }
    // Runs `work` as one change and checks that the things of `movedWall` have moved by `way`
    // while the others have stayed. Pass -1 if nothing may move, since no thing has that index.
    // The things must be registered in `things` before the call.
    template <class Work>
    void expectAfter(Work work, int movedWall, const XYZ& way) {
        std::vector<XYZ> before;
        for (const Thing& thing : things)
            before.push_back(thing.where());
        EXPECT_EQ(change(work), Err_Success);
        for (size_t i = 0; i < things.size(); ++i) {
            // The default XYZ is a zero vector, so things of other walls are due at their old
            // position.
            const XYZ now = things[i].where(), due = before[i] + (things[i].wall == movedWall ? way : XYZ());
            EXPECT_LT(vecDist(now, due), 1e-6)
                << things[i].name << " of wall " << things[i].wall << ": " << now.x << ' ' << now.y;
        }
    }
};

TEST_F(DraggedHostsTest, MovingAWallMovesOnlyItsOwnComponents) {
    build();
    // The moves add up, as nothing is undone. Moving wall 0 lengthens walls 1 and 3 at one end,
    // and their components must not slide along with that end.
    for (int i = 0; i < 4; ++i)
        expectAfter([&] { move(walls[i], outwards[i]); }, i, outwards[i]);
}

// The openings cut a wall, a slab and a beam. Each is drawn on a plane that doesn't move.
TEST_F(DraggedHostsTest, SketchedOpeningsMoveWithTheirHosts) {
    const VWall* wall = nullptr;
    const Floor* slab = nullptr;
    const FamilyInstance* beam = addBeam({0, 5, 6}, {10, 5, 6}, BeamFamily().load(&doc));
    change([&] {
        const ElementId layers = addLayers(0.5);
        wall = addWall({0, 0, 0}, {10, 0, 0}, layers);
        slab = addSlab({20, 0, 0}, {30, 9, 0}, layers, floor);
    });
    // `axis` is the normal of the sketch plane, `corner` the first point of the rectangle, and `x`
    // and `y` are its sides. The wall and the beam are cut from the side, the slab from above.
    const struct {
        const Element* host;
        int axis;
        XYZ corner, x, y;
    } rows[] = {{wall, 1, {2, 0, 1}, {1, 0, 0}, {0, 0, 1}},
                {slab, 2, {22, 2, 0}, {1, 0, 0}, {0, 1, 0}},
                {beam, 1, {2, 5, 5.5}, {1, 0, 0}, {0, 0, 0.2}}};
    for (const auto& [host, axis, corner, x, y] : rows) {
        const double whole = volumeOfAll(host);
        const Opening* hole = nullptr;
        // The plane goes through the corner: y = 0 for the wall, z = 0 for the slab, y = 5 for the
        // beam.
        change([&] {
            hole = Opening::create(&doc, host->getId(),
                                   addSketch(addSketchPlane(addPlane(axis, corner[axis])),
                                             {corner, corner + x, corner + x + y, corner + y}));
        });
        ASSERT_TRUE(hole) << axis;
        const double left = volumeOfAll(host);
        // Makes sure that there is a hole at all; otherwise the comparisons after the moves would
        // prove nothing. The wall, for example, loses 1 x 1 x 0.5 = 0.5.
        EXPECT_LT(left, whole - 1e-3) << host->debugGetClassName();
        // A shift, then a quarter turn about the origin, applied to the result of the shift. If
        // the sketch stayed behind, the hole would miss its host and the volume would grow back to
        // `whole`. The shifted wall, for example, begins at x = 30, far from a hole at 2 to 3.
        for (const Trf& way : {Trf::translation({30, 1, 0}), Trf({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, XYZ())}) {
            EXPECT_EQ(change([&] { transformElements(&doc, {host->getId()}, way); }), Err_Success);
            EXPECT_NEAR(volumeOfAll(host), left, 1e-6) << host->debugGetClassName();
        }
        // The text is only read if the check fails, and then there is at least one message.
        EXPECT_TRUE(doc.getFailures()->getShown().empty()) << doc.getFailures()->getShown()[0].text;
    }
}

TEST_F(DraggedHostsTest, SketchedOpeningsKeepTheirHeightInTheWall) {
    const VWall* wall = nullptr;
    change([&] {
        // The wall is 9 high. The outline takes away what is above a line that rises from 6 to 8,
        // and it goes up to 20 to be well beyond the top.
        wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.5), 9);
        Opening::create(&doc, wall->getId(),
                        addSketch(addSketchPlane(addPlane(1, 0)), {{0, 0, 6}, {10, 0, 8}, {10, 0, 20}, {0, 0, 20}}));
    });
    const auto expectGable = [&](const char* when) {
        // The remaining height is 7 on average, so 10 x 7 x 0.5 = 35 is left of the 45 of the full
        // wall. A sketch that moved up or down against the wall would change this.
        EXPECT_NEAR(volumeOf(wall), 35, 1e-6) << when;
        EXPECT_TRUE(doc.getFailures()->getShown().empty()) << when;
    };
    expectGable("drawn");
    // The second set includes the level of the wall, so that both are moved together.
    const kvo::Set<ElementId> alone{wall->getId()}, all{wall->getId(), floor->getId()};
    // The edits are made one after another without undoing, so each starts from the state that the
    // previous one left.
    const std::pair<const char*, std::function<void()>> edits[] = {
        {"its level is raised", [&] { floor->setElevation_(4); }},
        {"it is moved, and stays on its level",
         [&] {
             transformElements(&doc, alone, Trf::translation({1, 0, 2}));
         }},
        {"it is moved with its level",
         [&] {
             transformElements(&doc, all, Trf::translation({1, 0, 2}));
         }},
        {"it is turned",
         [&] {
             rotateElements(&doc, alone, GLine({0, 0, 0}, {0, 0, 1}), 0.5);
         }},
        {"its level is lowered", [&] { floor->setElevation_(-1); }},
        {"it is raised above its level", [&] { doc.getElementAs<VWall>(wall->getId())->setHeightAboveLevel(2); }},
    };
    for (const auto& [when, edit] : edits) {
        // Stops at the first edit that fails, because the later ones build on it.
        ASSERT_EQ(change(edit), Err_Success) << when;
        expectGable(when);
    }
}

TEST_F(DraggedHostsTest, SketchedOpeningsMoveWithARowOfWalls) {
    const VWall* wall = nullptr;
    const BaseArray* row = nullptr;
    change([&] {
        wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.5));
        Opening::create(&doc, wall->getId(),
                        addSketch(addSketchPlane(addPlane(1, 0)), {{2, 0, 1}, {3, 0, 1}, {3, 0, 2}, {2, 0, 2}}));
    });
    // Taken while the wall is still on its own, so it also shows whether joining the array changes
    // the opening.
    const double left = volumeOfAll(wall);
    change([&] { row = BaseArray::create(&doc, {wall->getId()}, Trf::translation({0, 9, 0}), 2); });
    ASSERT_TRUE(row);
    // Moves the array by its own id. The wall isn't named, and its sketch must still come along.
    EXPECT_EQ(change([&] { transformElements(&doc, {row->getId()}, Trf::translation({30, 1, 0})); }), Err_Success);
    EXPECT_NEAR(volumeOfAll(wall), left, 1e-6);
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

// Its solid begins 0.1 in front of the wall.
TEST_F(DraggedHostsTest, ASignWithAGapBehindItTurnsWithItsWallWithoutAWarning) {
    const FamilySymbol* type = addFamily("Sign", OST_GenericModel, [&](Family* family) {
        family->setWorkPlaneBased(true);
        family->setUseFamilyOrigin(true);
        // The planes x = 0 and y = 0 fix the origin, so the placement point is the corner of the
        // block.
        for (const int axis : {0, 1})
            addPlane(axis, 0)->setDefinesOrigin(true);
        // In a family based on a work plane, z points away from the host. Starting at 0.1 leaves
        // the gap.
        addBlock({0, 0, 0.1}, {1, 0.5, 0.2});
    });
    const VWall* wall = nullptr;
    const FamilyInstance* sign = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.5)); });
    // y = -0.25 is the surface of the wall, which is 0.5 thick.
    change([&] { sign = asKindOf<FamilyInstance>(Drawing::place(type, {4, -0.25, 1}, wall)); });
    ASSERT_TRUE(sign);
    // Four quarter turns make a full turn, so the sign must end where it began. The messages are
    // checked after each of them.
    for (int turn = 1; turn <= 4; ++turn) {
        EXPECT_EQ(change([&] {
                      rotateElements(&doc, {wall->getId()}, GLine({0, 0, 0}, {0, 0, 1}), M_PI / 2);
                  }),
                  Err_Success);
        EXPECT_TRUE(doc.getFailures()->getShown().empty()) << turn;
    }
    expectAt(sign, {4, -0.25, 1});
}

TEST_F(DraggedHostsTest, ComponentsStayWhenWallEndsAreDragged) {
    build();
    // The ends are dragged outwards first, to -2 and 14, then back inwards, to 1 and 12. The
    // sockets at x = 2 are the components closest to the first end, so the wall still reaches them
    // when it begins at 1.
    for (const auto& [end, x] : {std::pair(0, -2), {1, 14}, {0, 1}, {1, 12}})
        expectAfter([&] { walls[0]->getCurveDriverForWrite()->setLineEnd(walls[0], end, XYZ(x, 0, 0)); }, -1, {});
}

// The new door belongs to the wall, not to the infill that it was placed in.
TEST_F(DraggedHostsTest, DoorsPlacedInAnInfillBelongToItsWall) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.5)); });
    const FamilySymbol* doors = addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1});
    FamilyInstance* former = placeIn(doors, {4, 0, 0}, wall);
    change([&] {
        addPhase(&doc);  // the phase of everything built so far
        // The door is demolished in a second, later phase, which creates the infill that is used
        // as the host below.
        former->setPhaseDemolished_(addPhase(&doc));
    });
    const FamilyInstance* door = nullptr;
    change([&] {
        door = asKindOf<FamilyInstance>(
            Drawing::place(doors, {4, 0, 0}, HostInfill::find(&doc, wall->getId(), former->getId())));
    });
    ASSERT_TRUE(door);
    // The infill was given as the host, but the wall must be recorded.
    EXPECT_EQ(door->getHostId(), wall->getId());
    expectAt(door, {4, 0, 0});
}

TEST_F(DraggedHostsTest, ShorteningAWallKeepsSignsOnItsInfills) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.5)); });
    FamilyInstance* door = placeIn(addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1}), {4, 0, 0}, wall);
    change([&] {
        addPhase(&doc);  // the phase of everything built so far
        door->setPhaseDemolished_(addPhase(&doc));
    });
    const HostInfill* masonry = HostInfill::find(&doc, wall->getId(), door->getId());
    ASSERT_TRUE(masonry);
    // The infill is flush with the wall, so its surface is also 0.25 from the axis.
    const XYZ place(4, 0.25, 1);
    // The face is looked up on the infill, not on the wall, so the sign depends on the wall only
    // through the masonry.
    const FamilyInstance* sign =
        placeOn(addSocketFamily(), masonry, masonry->getFaceIdForInsert(0, &place), place, {1, 0, 0});
    const XYZ before = sign->getTrf().getOrigin();
    // The wall now begins at x = 1. The former door reaches from 3.55 to 4.45, so its infill is
    // still within the wall, and neither it nor the sign may move.
    change([&] { wall->getCurveDriverForWrite()->setLineEnd(wall, 0, {1, 0, 0}); });
    expectAt(sign, before);
    // Here the whole wall moves, and the sign must follow although its host is the infill.
    change([&] { move(wall, {0, 2, 0}); });
    expectAt(sign, before + XYZ(0, 2, 0));
}

TEST_F(DraggedHostsTest, ComponentsStayWhenARoundWallIsLengthened) {
    VWall* wall = nullptr;
    change([&] {
        // An arc around the origin with a radius of 10, from angle -1 to 1, so it is 20 long and
        // its middle is at (10, 0, 0).
        const GArc arc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, -1, 1);
        wall = makeNewWall(WallClass::Basic, &doc, arc, addLayers(0.5), floor->getId(), 3);
    });
    add(0, "door", placeIn(addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1}), {10, 0, 0}, wall));
    // On the inner surface, at a radius of 10 - 0.25, and at a height of 2.5, above the door of
    // 2.1.
    add(0, "sign", placeOn(addSocketFamily(), wall, wall->getSideFaceId(0, true), {9.75, 0, 2.5}, {0, 1, 0}));
    // Each end is extended by an angle of 0.5, first the start, then the end. The wall grows from
    // 20 to 25 and then to 30, and the middle is no longer halfway in between. The things must
    // stay anyway.
    for (const int end : {0, 1})
        expectAfter([&] { wall->getCurveDriverForWrite()->setCurveEndParam(wall, end, end ? 1.5 : -1.5); }, -1, {});
}

// Doors and signs keep their relative position along the wall, even if it is bent less and a fixed distance would put
// them beyond its end.
TEST_F(DraggedHostsTest, BendingAWallKeepsRelativePositions) {
    const FamilySymbol *doors = addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1}),
                       *signs = addSocketFamily();
    // Positions as a share of the length of the wall, each with a door and a sign. With the arc of
    // height 5, which is about 23.2 long, 0.9 is about 20.9 from the start. That is more than the
    // whole length of 20 once the wall is straight.
    constexpr double parts[] = {0.04, 0.5, 0.9};
    // Each round builds another wall, first round, then straight. They are 100 apart in y, so they
    // don't touch.
    for (const double first : {5.0, 0.0}) {
        const auto makeCurve = [&](double y, double z = 0) {  // the height of the wall comes from its level
            // The ends stay 20 apart and `y` is the height of the arc above them. At 0 the three
            // points would be on one line, so a straight line is made instead.
            const XYZ start(10, 20 * first, z), end(-10, 20 * first, z), middle(0, 20 * first + y, z);
            return y > 0 ? Owner<GCurve>(GArc::throughPoints(start, middle, end))
                         : Owner<GCurve>(new GLine(start, end));
        };
        VWall* wall = nullptr;
        change(
            [&] { wall = makeNewWall(WallClass::Basic, &doc, *makeCurve(first), addLayers(0.5), floor->getId(), 3); });
        // The checks below find the part by index, so only the things of the current wall may be
        // in the list.
        things.clear();
        for (const double part : parts) {
            const XYZ at = wall->getCurve()->getPoint(part), along = wall->getCurve()->getTangent(part);
            add(0, "door", placeIn(doors, at, wall));
            // The sign is on the left surface, 0.25 from the axis, and above the door.
            add(0, "sign",
                placeOn(signs, wall, wall->getSideFaceId(0, true),
                        at + 0.25 * vecCross({0, 0, 1}, along) + XYZ(0, 0, 2.5), along));
        }
        // Less and more bent in turn. The 0 turns the round wall into a straight one, and 10 makes
        // a half circle of it, so the type of the curve changes as well.
        for (const double y : {7.0, 1.0, 0.0, 10.0}) {
            // The new curve is given at a height of `y / 2`, for example 3.5 for 7, to show that
            // this height is ignored.
            EXPECT_EQ(change([&] { wall->getCurveDriverForWrite()->setCurve(wall, makeCurve(y, y / 2), true, true); }),
                      Err_Success);
            for (size_t i = 0; i < things.size(); ++i) {
                const std::string what =
                    things[i].name + (first > 0 ? ", round, " : ", straight, ") + std::to_string(y);
                double part = 0;
                wall->getCurve()->projectPoint(things[i].where(), nullptr, &part, true);
                // Each part added a door and then a sign, so things 2 and 3 belong to `parts[1]`.
                EXPECT_NEAR(part, parts[i / 2], 1e-6) << what;
                // Leaves room for the 0.25 between the sign and the axis, but not for a thing left
                // beside the wall.
                EXPECT_LT(vecDist2d(wall->getCurve()->getPoint(part), things[i].where()), 0.3) << what;
                // Things with an odd index are signs at 2.5, the others are doors on the floor.
                EXPECT_NEAR(things[i].where().z, i % 2 ? 2.5 : 0.0, 1e-6) << what;
            }
        }
    }
}

TEST_F(DraggedHostsTest, ChangingAWallsRadiusKeepsLampsOnTheirSign) {
    // The ends stay at x = 10 and -10; only the height of the arc changes.
    const auto makeArc = [](double y) { return GArc::throughPoints({10, 0, 0}, {0, y, 0}, {-10, 0, 0}); };
    VWall* wall = nullptr;
    change([&] { wall = makeNewWall(WallClass::Basic, &doc, *makeArc(5), addLayers(0.5), floor->getId(), 3); });
    const FamilySymbol* type = addSocketFamily();
    // The top of the arc is at y = 5 and the wall is 0.5 thick, so its inner surface is at 4.75.
    const FamilyInstance* sign = placeOn(type, wall, wall->getSideFaceId(0, true), {0, 4.75, 1}, {1, 0, 0});
    // In the sign's own coordinates, on its front at z = 0.1. The same point is mapped again after
    // each change.
    const XYZ place(0.15, 0.3, 0.1);
    // The lamp hangs on the sign and the sign on the wall, so the change has to pass through two
    // hosts.
    const FamilyInstance* lamp = addToSide(sign, type, sign->getTrf().mapPoint(place), {0, 0, 1});
    ASSERT_TRUE(lamp);
    for (const double y : {8.0, 2.0}) {
        // The arc is released from its owner because `setCurve` is given an owner of the base
        // class.
        change(
            [&] { wall->getCurveDriverForWrite()->setCurve(wall, Owner<GCurve>(makeArc(y).release()), true, true); });
        // The due position is taken from where the sign is now, so this checks that the two stay
        // together, wherever the wall takes them.
        expectAt(lamp, sign->getTrf().mapPoint(place));
    }
}

TEST_F(DraggedHostsTest, AFloorBoxStaysWhenSlabEdgesAreDragged) {
    Floor* slab = nullptr;
    change([&] { slab = addSlab({0, 0, 0}, {8, 6, 0}, addLayers(0.5), floor); });
    Arr<int> top;
    ASSERT_EQ(slab->getTopOrBottomFaces(true, &top), Err_Success);
    // The top of the slab is at z = 0.
    const FamilyInstance* box = placeOn(addSocketFamily(), slab, top[0], {3, 2, 0}, {1, 0, 0});
    add(0, "floor box", box);
    // Edge i looks the same way as wall i of the room, so `outwards` fits. In the end the slab
    // reaches from (-2, -2) to (10, 8), and the box must not have moved at all.
    for (int edge = 0; edge < 4; ++edge)
        expectAfter([&] { move(slab->getSketch()->getCurveElem(edge), outwards[edge]); }, -1, {});
    // Now the slab itself is moved. The box was added with index 0, so it is expected to come
    // along.
    expectAfter([&] { move(slab, {1, 2, 0}); }, 0, {1, 2, 0});
    change([&] { rotateElements(&doc, {slab->getId()}, GLine(XYZ(0, 0, 0), XYZ(0, 0, 1)), M_PI / 2); });
    // It was at (3, 2) and moved by (1, 2) to (4, 4). A quarter turn about the origin takes (4, 4)
    // to (-4, 4).
    expectAt(box, {-4, 4, 0});
    EXPECT_LT(vecDist(box->getTrf().getX(), {0, 1, 0}), 1e-9);
}

// Attached components become mirror images and rotate with their host, whether they are selected or not.
TEST_F(DraggedHostsTest, AttachedComponentsAreMirroredAndRotatedWithTheirHosts) {
    VWall *wall = nullptr, *round = nullptr;
    Floor* slab = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.5);
        wall = addWall({0, 0, 0}, {10, 0, 0}, layers);
        slab = addSlab({0, 0, 0}, {8, 6, 0}, layers, floor);
        // The centre is at (0, 20) and the radius is 10, so the surfaces are at y = 29.75 and
        // 30.25 where x = 0.
        round = makeNewWall(WallClass::Basic, &doc, GArc({0, 20, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0.2, 2.5), layers,
                            floor->getId(), 3);
    });
    const FamilySymbol* sockets = addSocketFamily();
    Arr<int> top;
    ASSERT_EQ(slab->getTopOrBottomFaces(true, &top), Err_Success);
    const struct {
        const Element* host;
        const FamilyInstance* thing;
    } all[] = {
        {wall, placeOn(sockets, wall, wall->getSideFaceId(0, true), {3, 0.25, 1}, {1, 0, 0})},
        {wall, placeOn(sockets, wall, wall->getSideFaceId(1, true), {6, -0.25, 1}, {1, 0, 0})},
        {slab, placeOn(sockets, slab, top[0], {3, 2, 0}, {1, 0, 0})},
        {round, placeOn(sockets, round, round->getSideFaceId(0, true), {0, 29.75, 1}, {1, 0, 0})},
        {round, placeOn(sockets, round, round->getSideFaceId(1, true), {0, 30.25, 1}, {1, 0, 0})},
    };
    const GLine axis({9, 0, 0}, {9, 0, 1});
    // The same mirror plane and half turn as those given to `mirrorElements` and `rotateElements`
    // below, for the calls that take a transformation.
    Trf mirror, turn;
    mirror.setMirrorTrf({9, 0, 0}, {1, 0, 0});
    turn.setToRotationAtPoint({9, 0, 0}, {0, 0, 1}, M_PI);
    // Comparing boxes also finds a component that has its origin in the right place but is turned
    // the wrong way.
    const auto getCorners = [](const FamilyInstance* thing) {
        Outline box;
        thing->getBBox(&box);
        return std::array{box.getMin(), box.getMax()};
    };
    // Each of the five components goes through 16 cases: mirrored or turned, by its own function
    // or by a transformation, pinned or not, and selected with its host or not.
    for (const auto& [host, thing] : all)
        for (const auto& [trf, byTrf] : {std::pair(mirror, false), {turn, false}, {mirror, true}, {turn, true}})
            for (const bool isPinned : {false, true})
                for (const kvo::Set<ElementId>& ids :
                     {kvo::Set<ElementId>{host->getId()}, {host->getId(), thing->getId()}}) {
                    // A negative determinant tells the mirror image from the turn.
                    SCOPED_TRACE(host->debugGetClassName() + std::string(trf.det() < 0 ? " mirrored" : " turned"));
                    // A change of its own, so that the undo at the end takes back the mirroring or
                    // turning and not the pin. The next round sets the pin anew.
                    change([&] { lockElement(&doc, thing->getId(), isPinned); });
                    // The corners are collected in a new box because mirroring swaps smallest and
                    // largest: x from 3 to 3.2 becomes 14.8 to 15 when mirrored at 9. Both
                    // operations keep the box parallel to the axes, so two corners are enough.
                    Outline due;
                    for (const XYZ& corner : getCorners(thing))
                        due.addPoint(trf.mapPoint(corner));
                    EXPECT_EQ(change([&] {
                                  byTrf           ? transformElements(&doc, ids, trf)
                                  : trf.det() < 0 ? mirrorElements(&doc, ids, Plane({1, 0, 0}, {9, 0, 0}))
                                                  : rotateElements(&doc, ids, axis, M_PI);
                              }),
                              Err_Success);
                    EXPECT_LT(vecDist(getCorners(thing)[0], due.getMin()), 1e-6) << isPinned << ids.size();
                    EXPECT_LT(vecDist(getCorners(thing)[1], due.getMax()), 1e-6) << isPinned << ids.size();
                    ASSERT_TRUE(doc.getTransactions().undo());
                }
}

TEST_F(DraggedHostsTest, DoorsRotateOnlyAboutTheirRoundWallsAxis) {
    VWall* wall = nullptr;
    change([&] {
        // The wall runs around the origin. Only a turn about that point keeps the door on the arc.
        const GArc arc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, -1, 1);
        wall = makeNewWall(WallClass::Basic, &doc, arc, addLayers(0.5), floor->getId(), 3);
    });
    const FamilyInstance* door =
        placeIn(addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1}), {10, 0, 0}, wall);
    // The turn about (3, 0) must be refused, the one about the origin accepted.
    for (const double x : {3, 0})
        for (const bool byTrf : {false, true}) {
            Trf turn;
            turn.setToRotationAtPoint({x, 0, 0}, {0, 0, 1}, 0.5);
            const Err err = change([&] {
                byTrf ? transformElements(&doc, {door->getId()}, turn)
                      : rotateElements(&doc, {door->getId()}, GLine({x, 0, 0}, {x, 0, 1}), 0.5);
            });
            EXPECT_EQ(err == Err_Success, x == 0) << byTrf;
            // The host parameter is an angle here: 0 where the door was placed, 0.5 after the
            // turn. After a refusal it must not have changed.
            EXPECT_NEAR(door->getHostParam(), x == 0 ? 0.5 : 0, 1e-9) << byTrf;
            // A refused turn has left nothing to undo. An undo would then take back an earlier
            // step, such as placing the door.
            if (err == Err_Success) {
                ASSERT_TRUE(doc.getTransactions().undo());
            }
        }
}

TEST_F(DraggedHostsTest, ASignIsDemolishedWithItsWall) {
    VWall* wall = nullptr;
    ElementId later;
    change([&] {
        const ElementId first = addPhase(&doc);
        later = addPhase(&doc);
        wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.5));
        wall->setPhaseCreated_(first);
    });
    const FamilyInstance* sign =
        placeOn(addSocketFamily(), wall, wall->getSideFaceId(0, true), {3, 0.25, 1}, {1, 0, 0});
    // Puts the sign into the phase of its wall, so that both begin together.
    change([&] { doc.getElement(sign->getId())->setPhaseCreated_(wall->getCreatedPhaseId()); });
    // The invalid id takes the demolition back, and the sign must return with its wall.
    for (const ElementId phase : {later, ElementId()}) {
        change([&] { wall->setPhaseDemolished_(phase); });
        EXPECT_EQ(sign->getDemolishedPhaseId(), phase);
        EXPECT_EQ(sign->getCreatedPhaseId(), wall->getCreatedPhaseId());
    }
}

// Doors keep facing outwards when mirrored, whether they are selected, not selected or pinned.
TEST_F(DraggedHostsTest, DoorsAreMirroredWithTheirWalls) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.3)); });
    const FamilyInstance* door =
        placeIn(addInsertFamily("Door", OST_Doors, {-0.5, 0, 0}, {0.5, 0, 2}), {3, 0, 0}, wall);
    // The direction follows from the flag and the y axis of the frame together. Not flipped with
    // the axis along +y and flipped with the axis along -y both give true, so it doesn't matter in
    // which of the two a mirror image is stored.
    const bool looksAlongY = door->flippedY() != (door->getTrf().getY().y > 0);
    for (const bool isPinned : {true, false})
        for (const kvo::Set<ElementId>& ids : {kvo::Set<ElementId>{wall->getId()}, {wall->getId(), door->getId()}}) {
            // A change of its own, so the undo below takes back only the mirroring.
            change([&] { lockElement(&doc, door->getId(), isPinned); });
            EXPECT_EQ(change([&] { mirrorElements(&doc, ids, Plane({1, 0, 0}, {9, 0, 0})); }), Err_Success);
            // Mirrored at x = 9, a point at 3 goes to 15.
            expectAt(door, {15, 0, 0});
            EXPECT_EQ(door->flippedY() != (door->getTrf().getY().y > 0), looksAlongY) << isPinned << ids.size();
            ASSERT_TRUE(doc.getTransactions().undo());
        }
    PasteOptions options;
    // The copies are mirrored at the same plane while they are pasted, so they must come out like
    // the doors above.
    options.trf.setMirrorTrf({9, 0, 0}, {1, 0, 0});
    Arr<ElementId> pasted;
    EXPECT_EQ(change([&] {
                  EXPECT_EQ(copyToClipboard(&doc, nullptr, {wall->getId(), door->getId()}), Err_Success);
                  EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success);
              }),
              Err_Success);
    // Clears what was copied, so that it isn't left for the tests that follow.
    clearClipboards();
    // The wall is among the pasted elements too; the cast picks out the door.
    for (const ElementId id : pasted)
        if (const auto* copy = doc.getElementAs<FamilyInstance>(id)) {
            expectAt(copy, {15, 0, 0});
            EXPECT_EQ(copy->flippedY() != (copy->getTrf().getY().y > 0), looksAlongY) << "pasted";
        }
    EXPECT_EQ(pasted.size(), 2);
    // With the host pinned, mirroring must fail as a whole, and the selected door must not be
    // flipped by itself.
    change([&] { lockElement(&doc, wall->getId(), true); });
    EXPECT_NE(change([&] {
                  mirrorElements(&doc, {wall->getId(), door->getId()}, Plane({1, 0, 0}, {9, 0, 0}));
              }),
              Err_Success);
    EXPECT_EQ(door->flippedY() != (door->getTrf().getY().y > 0), looksAlongY);
}

// The counter cuts no opening but still belongs to its wall.
TEST_F(DraggedHostsTest, ACounterStaysInsideWhenItsWallIsMirrored) {
    const FamilySymbol* counters = addFamily("Counter", OST_Casework, [&](Family* family) {
        // Stands in for the host while the family is drawn. It is registered as the reference,
        // which ties the counters to walls when they are placed.
        const VWall* place = addWall({-2, 0, 0}, {2, 0, 0}, addLayers(0.3));
        family->updateDummyRefIds({place->getId()});
        family->addDummyRefTypeId(FamHost::Wall);
        family->setUseFamilyOrigin(true);
        for (int axis : {0, 1})
            addPlane(axis, 0)->setDefinesOrigin(true);
        // The block begins at the surface of the wall, at -0.15, and reaches into the room to -1.
        // There is no void, so nothing is cut.
        addBlock({-1, -1, 0}, {1, -0.15, 1});
    });
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.3)); });
    const FamilyInstance* counter = placeIn(counters, {3, 0, 0}, wall);
    for (const bool isPinned : {true, false})
        for (const kvo::Set<ElementId>& ids : {kvo::Set<ElementId>{wall->getId()}, {wall->getId(), counter->getId()}}) {
            change([&] { lockElement(&doc, counter->getId(), isPinned); });
            EXPECT_EQ(change([&] { mirrorElements(&doc, ids, Plane({1, 0, 0}, {9, 0, 0})); }), Err_Success);
            Outline box;
            ASSERT_TRUE(counter->getBBox(&box));
            // The counter reaches from x = 2 to 4, which becomes 14 to 16.
            EXPECT_NEAR(box.getMin().x, 14, 1e-9) << isPinned << ids.size();
            // It stays on the side of negative y. If it had changed sides, the box would begin at
            // 0.15.
            EXPECT_NEAR(box.getMin().y, -1, 1e-9) << isPinned << ids.size();
            ASSERT_TRUE(doc.getTransactions().undo());
        }
}

// One lamp is on the left front corner of the desk, another on its front. The desk is flipped.
TEST_F(DraggedHostsTest, LampsOnADeskAreFlippedWithIt) {
    // The origin of the family is a corner of the block, so the desk reaches from (5, 5, 0) to (9,
    // 7, 1), and flipping takes place about x = 5 or y = 5.
    FamilyInstance* desk = place(addFamily("Desk", OST_Furniture,
                                           [&](Family* family) {
                                               family->setUseFamilyOrigin(true);
                                               for (int axis : {0, 1})
                                                   addPlane(axis, 0)->setDefinesOrigin(true);
                                               addBlock({0, 0, 0}, {4, 2, 1});
                                           }),
                                 {5, 5, 0});
    const FamilySymbol* lamps = addSocketFamily();
    // The desk shares the geometry of its symbol, so the reference to the face is marked
    // accordingly with `true`.
    const Geometry* solid = desk->getComputedSymbol()->getGeometry();
    Pick top;
    for (int i = 0; i < solid->getNumFaces(); ++i) {
        XYZ centre, normal;
        // The function returns 0 on success. The top is the face whose normal points up.
        if (!solid->getFace(i)->evaluateAtCenterOfEnvelope(&centre, &normal) && normal.z > 0.5)
            desk->convertGeomRefToPick(GeomRef(desk->getId(), solid->getFace(i)->getTag(), true), &top);
    }
    FamilyInstance* lamp = nullptr;
    change([&] {
        FreeInstCreator::createPointBasedInstanceOnFace(&doc, nullptr, lamps->getId(), top, {5.5, 5.5, 1}, {1, 0, 0},
                                                        floor->getId(), &lamp, false);
    });
    ASSERT_TRUE(lamp);
    const auto expectLamp = [&](const XYZ& at, const char* what) {
        const XYZ is = lamp->getTrf().getOrigin();
        EXPECT_LT(vecDist(is, at), 1e-9) << what << ": " << is.x << ' ' << is.y << ' ' << is.z;
    };
    // The front is the side at y = 5 that looks along -y, the default of `addToSide`.
    const FamilyInstance* onFront = addToSide(desk, lamps, {6, 5, 0.3});
    // `left` and `front` are the lower bounds in x and y. The lamp is 0.4 high, so it must reach
    // from 0.3 to 0.7 after each flip, without tipping over.
    const auto expectUpright = [&](double left, double front) {
        Outline box;
        EXPECT_TRUE(onFront->getBBox(&box));
        EXPECT_LT(vecDist(box.getMin(), {left, front, 0.3}), 1e-9) << box.getMin().x << ' ' << box.getMin().z;
        EXPECT_NEAR(box.getMax().z, 0.7, 1e-9);
    };
    // The lamp is 0.2 wide and stands out by 0.1, so it takes up x from 6 to 6.2 and y from 4.9 to
    // 5.
    expectUpright(6, 4.9);
    change([&] { desk->flipX(); });
    // Mirrored at x = 5, 5.5 becomes 4.5, and the lamp on the front, at 6 to 6.2, goes to 3.8 to
    // 4.
    expectLamp({4.5, 5.5, 1}, "hand");
    expectUpright(3.8, 4.9);
    change([&] { desk->flipY(); });
    expectLamp({4.5, 4.5, 1}, "hand and facing");
    // The front is still at y = 5 but now looks along +y, so the lamp begins at 5 instead of 4.9.
    expectUpright(3.8, 5);
    change([&] { desk->flipX(); });
    expectLamp({5.5, 4.5, 1}, "facing");
    expectUpright(6, 5);
    change([&] { desk->flipHost(); });
    // Only the facing was flipped before. The result is the same as after a half turn about the
    // desk's origin: 6 to 6.2 becomes 3.8 to 4, and 5 to 5.1 becomes 4.9 to 5.
    expectUpright(3.8, 4.9);
    change([&] {
        // The lamp is a member of the group as well as a component on the desk. It must still be
        // flipped just once, which brings it back to where it was at first.
        ElementGroup* group = ElementGroup::create(&doc, {desk->getId(), onFront->getId()}, "Desk");
        group->beginModification();
        desk->flipX();
        EXPECT_EQ(group->finishModification(), Err_Success);
    });
    expectUpright(6, 4.9);
}

// A message lists the additional walls that are cut, but not those whose openings are closed again.
TEST_F(DraggedHostsTest, ADoorCutsBothWallLeavesWhileTheyTouch) {
    const FamilySymbol* doors = addInsertFamily("Door", OST_Doors, {-0.5, 0, 0}, {0.5, 0, 2});
    VWall *inner = nullptr, *outer = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.3);
        inner = addWall({0, 0, 0}, {10, 0, 0}, layers);
        // Both walls are 0.3 thick and 0.3 apart, so their surfaces touch.
        outer = addWall({0, 0.3, 0}, {10, 0.3, 0}, layers);
    });
    const FamilyInstance* door = placeIn(doors, {4, 0, 0}, inner);
    const auto expect = [&](double opened, size_t numWarnings) {
        // Each wall has 10 x 3 x 0.3 = 9, and the opening takes 1 x 2 x 0.3 = 0.6 from it.
        EXPECT_NEAR(volumeOfAll(inner), 9 - 0.6, 1e-6);
        EXPECT_NEAR(volumeOfAll(outer), 9 - opened, 1e-6);
        EXPECT_EQ(door->getExtraHostIds().size(), opened > 0 ? 1 : 0);
        EXPECT_EQ(doc.getFailures()->getShown().size(), numWarnings);
    };
    // The one message is about the second wall, which the door cuts without having been told to.
    expect(0.6, 1);
    change([&] { transformElements(&doc, {outer->getId()}, Trf::translation({0, 5, 0})); });
    // The messages aren't cleared in between, so the count stays at 1 if closing the opening adds
    // none.
    expect(0, 1);
}

// The door is 1 wide and 2 high, in a wall 3 high.
TEST_F(DraggedHostsTest, ADoorStickingOutOfItsWallIsReported) {
    const FamilySymbol* doors = addInsertFamily("Door", OST_Doors, {-0.5, 0, 0}, {0.5, 0, 2});
    VWall *wall = nullptr, *next = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.3);
        // The second wall continues the first one in a straight line.
        wall = addWall({0, 0, 0}, {10, 0, 0}, layers), next = addWall({10, 0, 0}, {15, 0, 0}, layers);
    });
    const FamilyInstance* door = placeIn(doors, {7, 0, 0}, wall);
    // True if the change leads to exactly one message, about this door. Earlier messages are
    // cleared first.
    const auto isToldAfter = [&](auto work) {
        doc.getFailures()->clearShown();
        EXPECT_EQ(change(work), Err_Success);
        const auto& shown = doc.getFailures()->getShown();
        return shown.size() == 1 && shown[0].text.contains("sticks out") && shown[0].elements.count(door->getId());
    };
    const auto pullTo = [&](double x) {
        // `x` is captured by value because the function runs after `pullTo` has returned.
        return [&, x] { EXPECT_FALSE(wall->getCurveDriverForWrite()->setLineEnd(wall, 1, {x, 0, 0})); };
    };
    // The door reaches from 6.5 to 7.5, so it just fits.
    EXPECT_FALSE(isToldAfter(pullTo(7.5)));
    EXPECT_TRUE(isToldAfter(pullTo(7.3)));
    // It sticks out further than before, but a message comes only when a door begins to stick out.
    EXPECT_FALSE(isToldAfter(pullTo(7.2))) << "it did already";
    EXPECT_FALSE(isToldAfter(pullTo(10)));
    // The height counts too: the door is 2 high. Between the two cases the wall was long enough
    // again, so this is reported as new.
    EXPECT_TRUE(isToldAfter([&] { wall->setHeight(1.9); }));
    EXPECT_FALSE(isToldAfter([&] { wall->setHeight(3); }));
    // The door now reaches from 9.3 to 10.3, and the next wall takes the last 0.3.
    EXPECT_FALSE(isToldAfter([&] { move(doc.getElement(door->getId()), {2.8, 0, 0}); })) << "it goes through both";
    // Neither the door nor its wall is changed here; the rest of the opening loses the wall that
    // it was in.
    EXPECT_TRUE(isToldAfter([&] { doc.deleteElementAndChildren(next->getId()); }));
}

// The door is at 7 and 1 wide. Two partitions, 0.3 thick, end next to it.
TEST_F(DraggedHostsTest, APartitionThatEndsInADoorIsReportedOnce) {
    const FamilySymbol* doors = addInsertFamily("Door", OST_Doors, {-0.5, 0, 0}, {0.5, 0, 2});
    VWall *wall = nullptr, *partition = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.3);
        wall = addWall({0, 0, 0}, {10, 0, 0}, layers), partition = addWall({4, 0, 0}, {4, 5, 0}, layers);
        // The second partition is on the other side of the wall. It isn't moved; the door comes to
        // it at the end.
        addWall({9, 0, 0}, {9, -5, 0}, layers);
        autoJoin(&doc, true, {});
    });
    const FamilyInstance* door = placeIn(doors, {7, 0, 0}, wall);
    const auto isToldAfter = [&](auto work) {
        doc.getFailures()->clearShown();
        EXPECT_EQ(change(work), Err_Success);
        const auto& shown = doc.getFailures()->getShown();
        // More than one message is wrong in any case, including those where the function returns
        // false.
        EXPECT_LE(shown.size(), 1u);
        return shown.size() == 1 && shown[0].text.contains("ends in the opening") &&
               shown[0].elements.count(door->getId());
    };
    // The way is relative, so the moves below add up from x = 4.
    const auto movePartition = [&](double way) { return [&, way] { move(partition, {way, 0, 0}); }; };
    // The partition is at 6.35 and reaches to 6.5, exactly where the opening begins.
    EXPECT_FALSE(isToldAfter(movePartition(2.35))) << "beside it";
    // At 6.45 it reaches to 6.6, which is 0.1 into the opening.
    EXPECT_TRUE(isToldAfter(movePartition(0.1)));
    EXPECT_FALSE(isToldAfter(movePartition(0.5))) << "told already";
    // Back at 4.95 it is clear of the door, so there is nothing to tell.
    EXPECT_FALSE(isToldAfter(movePartition(-2)));
    // The door goes to 8.8 and reaches from 8.3 to 9.3. The partition at 9, from 8.85 to 9.15, now
    // ends in it, although only the door was moved.
    EXPECT_TRUE(isToldAfter([&] { move(doc.getElement(door->getId()), {1.8, 0, 0}); }));
}

// The wall where the partition ends is replaced in a later phase by one with a door.
TEST_F(DraggedHostsTest, PartitionsEndingInALaterDoorAreReported) {
    const FamilySymbol* doors = addInsertFamily("Door", OST_Doors, {-0.5, 0, 0}, {0.5, 0, 2});
    VWall *former = nullptr, *later = nullptr;
    ElementId layers, phases[2];
    change([&] {
        for (ElementId& phase : phases)
            phase = addPhase(&doc);
        layers = addLayers(0.3);
        former = addWall({0, 0, 0}, {10, 0, 0}, layers);
        former->setPhaseCreated_(phases[0]);
        // Ends at x = 7 in the former wall, where the door in the later wall will be.
        addWall({7, 0, 0}, {7, 5, 0}, layers)->setPhaseCreated_(phases[0]);
        autoJoin(&doc, true, {});
    });
    change([&] { former->setPhaseDemolished_(phases[1]); });
    change([&] { later = addWall({0, 0, 0}, {10, 0, 0}, layers); });
    // Joins once more, now that the later wall exists.
    change([&] { autoJoin(&doc, true, {}); });
    // Only messages that come from placing the door are to be counted.
    doc.getFailures()->clearShown();
    const FamilyInstance* door = placeIn(doors, {7, 0, 0}, later);
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].elements.count(door->getId()));
}

// The door is in a high wall, right next to its corner with a low one.
TEST_F(DraggedHostsTest, DoorsDoNotCutALowerWallBesideThem) {
    const FamilySymbol* doors = addInsertFamily("Door", OST_Doors, {-0.5, 0, 0}, {0.5, 0, 2});
    VWall *high = nullptr, *low = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.3);
        high = addWall({0, 0, 0}, {10, 0, 0}, layers), low = addWall({10, 0, 0}, {10, 5, 0}, layers, 1);
        autoJoin(&doc, true, {});
    });
    // Above the low wall, from 1 to 3, the high wall fills the corner alone. It is longer there by
    // half a thickness, 0.15 x 0.3 = 0.045 for each unit of height.
    const double above = 2 * 0.045;
    EXPECT_NEAR(volumeOfAll(high), 9 + above, 1e-6);
    // The second door reaches from 8.85 to 9.85, and the low wall begins at 10 - 0.15 = 9.85.
    for (const double at : {5.0, 9.35}) {
        placeIn(doors, {at, 0, 0}, high);
        // Both doors are in the wall in the second round, so it has lost twice 0.6.
        EXPECT_NEAR(volumeOfAll(high), 9 + above - (at > 5 ? 1.2 : 0.6), 1e-6);
        // 5 x 1 x 0.3, the full volume of the low wall.
        EXPECT_NEAR(volumeOfAll(low), 1.5, 1e-6);
    }
}

// The void of the door extends below its foot.
TEST_F(DraggedHostsTest, DoorVoidsMayStickOutOfTheWall) {
    const FamilySymbol* doors = addFamily("Door", OST_Doors, [&](Family* family) {
        const VWall* place = addWall({-2, 0, 0}, {2, 0, 0}, addLayers(0.3));
        family->updateDummyRefIds({place->getId()});
        family->addDummyRefTypeId(FamHost::Wall);
        family->setHasAnyCuts(true, false);
        // The void is deeper than the wall and begins at -0.3, while the solid part of the door
        // begins at 0.
        const Element* hole = addBlock({-0.5, -1, -0.3}, {0.5, 1, 2}, true);
        ASSERT_TRUE(ComplexOpening::create(&doc, place->getId(), hole->getId()));
        addBlock({-0.5, -0.15, 0}, {0.5, 0.15, 2});
    });
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.3)); });
    doc.getFailures()->clearShown();
    placeIn(doors, {7, 0, 0}, wall);
    // The part of the void below the foot of the wall is no reason for a message.
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    // The upper end of the door is at 2, so now it is really too high for the wall.
    change([&] { wall->setHeight(1.9); });
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].text.contains("sticks out"));
}

TEST_F(DraggedHostsTest, ShorteningADeskBelowItsLampShowsAWarning) {
    const FamilySymbol *lamps = addSocketFamily(), *desks = addStretchedFamily("Desk", OST_Furniture);
    FamilyInstance *desk = place(desks, {5, 3, 0}), *lamp = nullptr;
    const auto isToldAt = [&](double width) {
        doc.getFailures()->clearShown();
        const DoubleParameterValue value(width);
        // Setting the parameter returns 0 on success.
        EXPECT_EQ(change([&] { EXPECT_FALSE(desk->setParameterValue(FURNITURE_WIDTH, &value)); }), Err_Success);
        return !doc.getFailures()->getShown().empty();
    };
    EXPECT_FALSE(isToldAt(4));
    // The lamp is 3 away from the origin of the desk in x, so a width of 3.1 still reaches it, but
    // 2 doesn't.
    change([&] { lamp = asKindOf<FamilyInstance>(Drawing::place(lamps, {8, 3.5, 1}, desk)); });
    ASSERT_TRUE(lamp) << reason;
    EXPECT_FALSE(isToldAt(3.1));
    EXPECT_TRUE(isToldAt(2));
    // Made wide enough again, the desk has the lamp on it and the warning doesn't come back.
    EXPECT_FALSE(isToldAt(4));
}

// After a split, each lamp belongs to the part that it is on.
TEST_F(DraggedHostsTest, ExtendingOrSplittingABeamKeepsLampsInPlace) {
    const FamilySymbol *lamps = addSocketFamily(), *beams = BeamFamily().load(&doc);
    FamilyInstance* beam = addBeam({0, 0, 8}, {20, 0, 8}, beams);
    constexpr double y = -0.25;
    // One lamp on each half of the beam, both 0.2 below its line.
    const FamilyInstance* placed[] = {addToSide(beam, lamps, {5, y, 7.8}), addToSide(beam, lamps, {15, y, 7.8})};
    // `host` is the beam that the second lamp should belong to. The first one stays with the
    // original.
    const auto expect = [&](double shift, ElementId host) {
        expectAt(placed[0], {5 + shift, y, 7.8});
        expectAt(placed[1], {15 + shift, y, 7.8});
        EXPECT_EQ(placed[0]->getHostId2Cut(), beam->getId());
        EXPECT_EQ(placed[1]->getHostId2Cut(), host);
    };
    expect(0, beam->getId());
    // The beam is extended at both ends, to -6 and 30. The first lamp is then 11 from the start
    // instead of 5, but it stays at x = 5.
    for (const int end : {0, 1})
        change([&] { beam->getCurveDriverForWrite()->setLineEnd(beam, end, {end ? 30.0 : -6.0, 0, 8}); });
    expect(0, beam->getId());
    change([&] { transformElements(&doc, {beam->getId()}, Trf::translation({2, 0, 0})); });
    expect(2, beam->getId());
    ElementId rest;
    change([&] {
        // The lamps are at 7 and 17 by now, so the cut at 10 goes between them. The original keeps
        // the first part, and `rest` receives the id of the new one.
        EXPECT_EQ(SplitHelper::createHelper(beam)->splitElem(&doc, {10, 0, 8}, {0, 0, -1}, 0.1, nullptr, &rest),
                  Err_Success);
    });
    expect(2, rest);
}

// Also tests moving a post to the old position of the other one, or beyond it.
TEST_F(DraggedHostsTest, LampsKeepTheirPlaceWhenTheBeamsPostsMove) {
    const FamilySymbol *lamps = addSocketFamily(), *posts = ColumnFamily().load(&doc);
    const Level* upper = nullptr;
    kvo::Set<ElementId> moved;
    change([&] {
        upper = addLevel(8);
        // Only the ids of the posts are kept. The beam isn't among the elements that are moved
        // below.
        for (const double x : {0.0, 20.0})
            moved.insert(ColumnFamily::place(this, posts, {x, 0, 0}, floor, upper)->getId());
    });
    const FamilyInstance* beam = addBeam({0, 0, 8}, {20, 0, 8}, BeamFamily().load(&doc));
    // Joins the beam to the posts, so that it follows when they move.
    change([&] { autoJoin(&doc, true, {}); });
    const FamilyInstance* lamp = addToSide(beam, lamps, {5, -0.25, 7.8});
    XYZ at(5, -0.25, 7.8);
    Trf half;
    half.setToRotationAtPoint({20, 5, 0}, {0, 0, 1}, std::numbers::pi);
    // The moves add up. The posts are at x = 30 and 50 before the fourth one, which puts the
    // second post at 30, where the first has been. The half turn then swaps their places.
    for (const Trf& way : {Trf::translation({0, 6, 0}), Trf::translation({0, -9, 0}), Trf::translation({30, 0, 0}),
                           Trf::translation({-20, 1, 0}), half}) {
        change([&] { transformElements(&doc, moved, way); });
        // The due position is carried on from round to round. Before the half turn the lamp is at
        // (15, -2.25), and the turn about (20, 5) takes it to (25, 12.25), on the side that now
        // looks along +y.
        expectAt(lamp, at = way.mapPoint(at));
    }
}

// The new type has no solids yet when the transaction starts.
TEST_F(DraggedHostsTest, ChangingABeamsTypeKeepsLampsOnItsSide) {
    const FamilySymbol *lamps = addSocketFamily(), *beams = BeamFamily().load(&doc),
                       *wideBeams = BeamFamily{.width = 2.0}.load(&doc);
    FamilyInstance* beam = addBeam({0, 0, 8}, {20, 0, 8}, beams);
    const FamilyInstance* lamp = addToSide(beam, lamps, {5, -0.25, 7.8});
    change([&] { EXPECT_EQ(Drawing::changeType(beam, wideBeams->getId()), Err_Success); });
    // The side of the wider beam is at half of 2, so the lamp comes out from -0.25 to -1 and keeps
    // its place along the beam.
    expectAt(lamp, {5, -1, 7.8});
    // A later move shows that the lamp is still attached to the beam after the change of type.
    change([&] { transformElements(&doc, {beam->getId()}, Trf::translation({2, 3, 0})); });
    expectAt(lamp, {7, 2, 7.8});
}

// The joined beam has its own geometry, which also has vertical sides.
TEST_F(DraggedHostsTest, ALampRisesWithAJoinedBeam) {
    const FamilySymbol *lamps = addSocketFamily(),
                       *beams = BeamFamily{.material = StructuralMaterialType::Concrete}.load(&doc);
    FamilyInstance* beam = addBeam({0, 0, 8}, {20, 0, 8}, beams);
    // Meets the end of the first beam at a right angle, so that there is something to join.
    addBeam({20, 0, 8}, {20, 10, 8}, beams);
    change([&] { autoJoin(&doc, false, {beam->getId()}); });
    // Decides which geometry `addToSide` searches. Without this, the test would pass without
    // covering the case.
    ASSERT_TRUE(instanceHasOwnGeometry(beam));
    const FamilyInstance* lamp = addToSide(beam, lamps, {15, -0.25, 8});
    // The end rises by 15 over a length of 20, so the beam becomes 25 long.
    change([&] { beam->getCurveDriverForWrite()->setLineEnd(beam, 1, {20, 0, 23}); });
    // The distance to the fixed start is kept, not the share of the length: 15 / 25 = 0.6, which
    // gives x = 12 and z = 8 + 9. The old share of 0.75 would give x = 15.
    expectAt(lamp, {12, -0.25, 17});  // 15 along the line, which is now 25 long
}

// In older files, planes were measured from the first corner of their face.
TEST_F(DraggedHostsTest, WorkPlanesFromOldFilesStayInPlace) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({4, 0, 0}, {12, 0, 0}, addLayers(0.3)); });
    const FamilyInstance* sign =
        placeOn(addSocketFamily(), wall, wall->getSideFaceId(0, true), {6, 0.15, 1}, {1, 0, 0});
    // Changes the origin of the plane's frame in the file.
    const std::string text(ObjectWriter().write(*doc.getElement(sign->getFreeFamilyHostId())));
    const size_t from = text.find("\"m_refFrame\":"), to = text.find(",\"m_adjustingTrf\":");
    // `find` returns the largest value if there is no match, so this also fails if one of the
    // names is missing.
    ASSERT_TRUE(from < to && to < text.size());
    // The axes are unchanged, and the last three numbers put the origin at x = 4, where the wall
    // begins.
    const std::string frame = text.substr(from, to - from), other = "\"m_refFrame\":[1,0,0,0,1,0,0,0,1,4,0,0]";
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    // The inner replacement lowers the version of the sketch planes, so that they are read like
    // those of an older file; the outer one puts in the other frame. The database is a temporary
    // object, so it is closed at the end of the statement, before the document is opened.
    SqlDatabase(file.path, SqlDatabase::OpenExisting)
        .exec(("UPDATE elements SET fields = replace(replace(unpack(fields), '\"SketchPlane\",\"@v\":6', "
               "'\"SketchPlane\",\"@v\":1'), '" +
               frame + "', '" + other + "')")
                  .c_str());
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    ASSERT_TRUE(opened);
    // Has everything computed anew, so that the sign is placed by the plane that was read and not
    // just left at its stored position.
    World::changeIn(opened.get(), [&] { markAllAtomsTouched(opened.get()); });
    expectAt(in(*opened, sign), {6, 0.15, 1});
}

}  // namespace
