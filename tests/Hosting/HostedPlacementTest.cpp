// Components on ramps and roofs, in a ceiling grid, and between two walls.
#include "Family/Family.h"
#include "Formex/CurveLoop.h"
#include "Formex/Plane.h"
#include "Hosting/FaceSearch.h"
#include "Hosting/HostAmongWalls.h"
#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "tests/Instances/SamePlaces.h"
#include "tests/Kernova/World.h"

namespace {

// The types made here have no geometry of their own, except for the opening in the window test, so
// the tests compare transforms and hosts instead of shapes.
struct HostedPlacementTest : World {
    Level* floor = nullptr;
    ElementId layers;  // 0.5 thick

    HostedPlacementTest() {
        change([&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            doc.setOwnerFamilyId(ElementId());
            floor = addLevel(0);
            layers = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
        });
    }
    // A hosted family names its kind of host through a dummy reference: the id and the type of the
    // reference are added as a pair. A family with FamHost::None gets neither and can stand
    // freely.
    ElementId makeType(ElementId category, FamHost::FamilyHosts hostType) {
        ElementId id;
        change([&] {
            auto* kind = draw(new Family(&doc));
            kind->setFamilyCategoryId(category);
            if (hostType != FamHost::None) {
                kind->addDummyRefId(layers, ElementId());
                kind->addDummyRefTypeId(hostType);
            }
            FamilySymbol* type = draw(kind->createSymbol());
            type->setName("Type");
            id = type->getId();
        });
        return id;
    }
    // The host may be a sketch plane as well as a wall, floor or ceiling, but not null. Where the
    // instance ends up is decided by the host, so its origin can differ from `at`.
    FamilyInstance* place(ElementId type, XYZ at, const Element* host) {
        FamilyInstance* instance = nullptr;
        change([&] {
            instance = draw(FamilyInstance::create(&doc, at.data(), type, nullptr, host->getId(), floor->getId()));
        });
        return instance;
    }
    // A rectangle that starts at `through` and is spanned by the two directions.
    VarSketch* addSlope(const XYZ& through, const XYZ& x, const XYZ& y) {
        // Draws elements, so it has to be called inside change().
        auto* plane = draw(new RefPlane(&doc, ElementId(), ElementId(), y, through, through + x));
        return addSketch(addSketchPlane(plane), {through, through + x, through + x + y, through + y});
    }
    // The tolerance is 1e-4 because the expected directions are written with four decimals.
    static void expectTrf(const FamilyInstance* instance, const XYZ& origin, const XYZ& x, const XYZ& y) {
        const Trf& trf = instance->getTrf();
        const auto expectNear = [](const char* what, const XYZ& a, const XYZ& b) {
            EXPECT_LT(vecDist(a, b), 1e-4) << what << " " << a.x << " " << a.y << " " << a.z;
        };
        expectNear("origin", trf.getOrigin(), origin);
        expectNear("x", trf.getX(), x);
        expectNear("y", trf.getY(), y);
    }
    // Runs after each test, so the state in which a test leaves the project is checked too.
    void TearDown() override { expectSamePlacesInFile(doc); }
};

TEST_F(HostedPlacementTest, ADeskStandsPerpendicularToItsRamp) {
    const ElementId type = makeType(OST_Furniture, FamHost::None);
    Floor* ramp = nullptr;
    change([&] {
        ramp = Floor::create(&doc, layers, addSlope({0, 0, 3}, {20, 0, 2}, {0, 8, 0}));
        ramp->setAssocLevelId_Internal(floor->getId());
    });
    // The ramp is at 3 + 0.1 * 10 = 4 there. The given 0.5 counts from its surface, which gives
    // 4.5. The x axis is {20, 0, 2} divided by its length.
    const FamilyInstance* desk = place(type, {10, 2, 0.5}, ramp);
    expectTrf(desk, {10, 2, 4.5}, {0.9950, 0, 0.0995}, {0, 1, 0});
}

// The seat is placed in the transaction that creates the ramp, then moved along it. Whether the move includes the rise
// makes no difference.
TEST_F(HostedPlacementTest, ASeatStaysOnItsRamp) {
    const ElementId type = makeType(OST_Furniture, FamHost::None);
    const Floor* ramp = nullptr;
    Instance* seat = nullptr;
    change([&] {
        ramp = Floor::create(&doc, layers, addSlope({30, 5, 3}, {20, 0, 2}, {0, 8, 0}));
        seat = Drawing(&doc).place(doc.getElementAs<FamilySymbol>(type), {40, 7, 4}, ramp);
    });
    ASSERT_TRUE(seat);
    EXPECT_NEAR(seat->getTrf().getOrigin().z, 4, 1e-6);
    // The moves add up, and the ramp has the height 3 + 0.1 * (x - 30). At x = 43 that is 4.3,
    // with the rise included in the move, and at 38 it is 3.8, without it. The third move lifts
    // the seat 1.5 off the ramp, and the last keeps this distance: 4.3 + 1.5 = 5.8.
    const std::pair<XYZ, double> moves[] = {
        {{3, 1, 0.3}, 4.3}, {{-5, 0, 0}, 3.8}, {{0, 0, 1.5}, 5.3}, {{5, 0, 0}, 5.8}};
    for (const auto& [way, height] : moves) {
        change([&] { transformElements(&doc, {seat->getId()}, Trf::translation(way)); });
        EXPECT_NEAR(seat->getTrf().getOrigin().z, height, 1e-6);
    }
    // The mirror plane is vertical, as is the axis of the rotation below. Ramp and seat go
    // together, so the height must not change.
    change([&] { mirrorElements(&doc, {ramp->getId(), seat->getId()}, Plane({1, 0, 0}, {5, 0, 0})); });
    EXPECT_NEAR(seat->getTrf().getOrigin().z, 5.8, 1e-6);
    change([&] { rotateElements(&doc, {ramp->getId(), seat->getId()}, GLine({7, 7, 0}, {7, 7, 1}), 1.2); });
    EXPECT_NEAR(seat->getTrf().getOrigin().z, 5.8, 1e-6);
}

TEST_F(HostedPlacementTest, ADrainIsPlacedOnTopOfItsFloor) {
    const ElementId type = makeType(OST_PlumbingFixtures, FamHost::Floor);
    Floor* slab = nullptr;
    change([&] { slab = Floor::create(&doc, layers, addSlope({0, 0, 2}, {8, 0, 0}, {0, 6, 0})); });
    // The given z = 0 is ignored in favour of the top face, which is at the height of the sketch.
    expectTrf(place(type, {3, 2, 0}, slab), {3, 2, 2}, {1, 0, 0}, {0, 1, 0});
}

TEST_F(HostedPlacementTest, ARoofWindowIsPlacedAtTheRoofsUnderside) {
    const ElementId type = makeType(OST_Windows, FamHost::Roof);
    Roof* roof = nullptr;
    // The slope rises by 6 over 8, so at y = 4 the roof is at 3. Its direction {0, 8, 6} has the
    // length 10, which gives the y axis {0, 0.8, 0.6}.
    change([&] { roof = Roof::create(&doc, layers, addSlope({0, 0, 0}, {10, 0, 0}, {0, 8, 6})); });
    const FamilyInstance* window = place(type, {4, 4, 0}, roof);
    expectTrf(window, {4, 4, 3}, {1, 0, 0}, {0, 0.8, 0.6});
}

TEST_F(HostedPlacementTest, ALampKeepsItsPlaceInTheCeilingGrid) {
    const ElementId type = makeType(OST_LightingFixtures, FamHost::Ceiling);
    CeilingType* grid = nullptr;
    Ceiling* ceiling = nullptr;
    SurfacePattern pattern;
    pattern.m_patternId = layers;  // any element id will do
    change([&] {
        grid = draw(new CeilingType(&doc));
        grid->setCompoundStructure(doc.getElementAs<HostObjAttr>(layers)->getCompoundStructure());
        EXPECT_EQ(grid->setSurfacePattern(pattern), Err_Success);
        ceiling = Ceiling::create(&doc, grid->getId(), addSlope({-9, -9, 8}, {18, 0, 0}, {0, 18, 0}));
    });
    const FamilyInstance* lamp = place(type, {3, 1, 8}, ceiling);
    expectTrf(lamp, {3, 1, 8}, {1, 0, 0}, {0, 1, 0});
    // The flip reverses both axes, which is half a turn in plan, and keeps the origin.
    change([&] { const_cast<FamilyInstance*>(lamp)->flipX(); });
    expectTrf(lamp, {3, 1, 8}, {-1, 0, 0}, {0, -1, 0});
    ASSERT_TRUE(doc.getTransactions().undo());
    // The lamp moves with the grid: the quarter turn takes {3, 1} to {-1, 3}, and the new origin
    // adds {0.5, 0.25}, which gives {-0.5, 3.25}.
    pattern.m_origin = {0.5, 0.25, 0};
    pattern.m_angle = std::acos(0.0);
    change([&] { EXPECT_EQ(grid->setSurfacePattern(pattern), Err_Success); });
    expectTrf(lamp, {-0.5, 3.25, 8}, {0, 1, 0}, {-1, 0, 0});
    // This is a different pattern and not the same one shifted, so the lamp stays although the
    // origin changes too.
    pattern.m_patternId = floor->getId();
    pattern.m_origin = {5, 5, 0};
    change([&] { EXPECT_EQ(grid->setSurfacePattern(pattern), Err_Success); });
    expectTrf(lamp, {-0.5, 3.25, 8}, {0, 1, 0}, {-1, 0, 0});
    // The first undo takes back the other pattern and the second the shifted one. The lamp has to
    // return with the grid.
    ASSERT_TRUE(doc.getTransactions().undo());
    ASSERT_TRUE(doc.getTransactions().undo());
    expectTrf(lamp, {3, 1, 8}, {1, 0, 0}, {0, 1, 0});
}

// Works for all flips, and after mirroring the lamp together with its ceiling.
TEST_F(HostedPlacementTest, RemovingTheCeilingGridDoesNotMoveLamps) {
    const ElementId type = makeType(OST_LightingFixtures, FamHost::Ceiling);
    CeilingType* grid = nullptr;
    Ceiling* ceiling = nullptr;
    SurfacePattern pattern;
    pattern.m_patternId = layers;
    change([&] {
        grid = draw(new CeilingType(&doc));
        grid->setCompoundStructure(doc.getElementAs<HostObjAttr>(layers)->getCompoundStructure());
        EXPECT_EQ(grid->setSurfacePattern(pattern), Err_Success);
        ceiling = Ceiling::create(&doc, grid->getId(), addSlope({-9, -9, 8}, {18, 0, 0}, {0, 18, 0}));
    });
    // Bit 1 stands for flipX and bit 2 for flipY, so the four numbers cover all combinations.
    for (const int flips : {0, 1, 2, 3}) {
        FamilyInstance* lamp = place(type, {3, 1, 8}, ceiling);
        change([&] {
            if (flips & 1)
                lamp->flipX();
            if (flips & 2)
                lamp->flipY();
        });
        const Trf placed = lamp->getTrf();
        // Mirroring twice at the same plane has to give the first transform again, so the flips
        // that mirroring sets must cancel out.
        for (int times : {1, 2})
            EXPECT_EQ(change([&] {
                          mirrorElements(&doc, {ceiling->getId(), lamp->getId()}, Plane({1, 0, 0}, {0, 0, 0}));
                      }),
                      Err_Success)
                << times;
        EXPECT_TRUE(lamp->getTrf().isEqual(placed)) << "mirrored twice, flips " << flips;
        change([&] { EXPECT_EQ(grid->setSurfacePattern({}), Err_Success); });
        EXPECT_TRUE(lamp->getTrf().isEqual(placed)) << "without the grid, flips " << flips;
        // Restores the state for the next pass. Without the grid, the next lamp would be placed on
        // a plain ceiling and its removal would test nothing.
        change([&] {
            EXPECT_EQ(grid->setSurfacePattern(pattern), Err_Success);
            doc.deleteElementAndChildren(lamp->getId());
        });
    }
}

// There are two floors side by side, and nothing beyond them.
TEST_F(HostedPlacementTest, SocketsMovedOffTheirFloorAttachToTheNext) {
    const ElementId type = makeType(OST_ElectricalFixtures, FamHost::WorkPlane);
    Floor* floors[2] = {};
    ElementId plane;
    change([&] {
        doc.getElementAs<FamilySymbol>(type)->getSymbolFamily()->setWorkPlaneBased(true);
        for (int i : {0, 1})
            floors[i] = Floor::create(&doc, layers, addSlope({10.0 * i, 0, 3}, {10, 0, 0}, {0, 8, 0}));
        // Its top is at 3.5 and it is 0.5 thick, so its underside is at the height of the socket.
        // That must not make it a host.
        Floor::create(&doc, layers, addSlope({40, 0, 3.5}, {10, 0, 0}, {0, 8, 0}));
    });
    change([&] {
        // The plane refers to the top face of the first floor, and through it the socket gets this
        // floor as its reference.
        Arr<int> top;
        EXPECT_EQ(floors[0]->getTopOrBottomFaces(true, &top), Err_Success);
        const GeomRef face = floors[0]->getGeomRefForGeomTag(top[0]);
        plane = draw(new SketchPlane(&doc, newGeomOnPlaneRef(face), ElementId()))->getId();
    });
    FamilyInstance* socket = place(type, {4, 2, 3}, doc.getElement(plane));
    EXPECT_EQ(socket->getWorkPlaneRefId(), floors[0]->getId());
    // Asking for a new host must not change anything while the present one still fits.
    change([&] { postFindNewHostCallback(socket); });
    EXPECT_EQ(socket->getWorkPlaneRefId(), floors[0]->getId()) << "it stands well";
    for (const auto& [x, host] : {std::pair{14.0, floors[1]->getId()}, std::pair{44.0, ElementId()}}) {
        // Sets the origin directly and marks it as touched, so that the change reacts to it. The
        // host is read after the change has ended.
        change([&] {
            socket->setInstanceOrigin({x, 2, 3});
            socket->markAtomTouched(AtomType::WorkPlaneOrigin);
        });
        // At x = 14 the second floor takes over. At 44 there is no host, but the socket still
        // keeps its place and direction.
        EXPECT_EQ(socket->getWorkPlaneRefId(), host) << x;
        expectTrf(socket, {x, 2, 3}, {1, 0, 0}, {0, 1, 0});
    }
}

TEST_F(HostedPlacementTest, WindowsMovedIntoTheNextWallBelongToIt) {
    const ElementId type = makeType(OST_Windows, FamHost::Wall);
    VWall* first = nullptr;
    VWall* second = nullptr;
    change([&] {
        first = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {10, 0, 0}), layers, floor->getId(), 3);
        // Runs towards the first wall, so positions along it count down in x. This is what makes
        // the new host parameter and the flips below differ from the old ones.
        second = makeNewWall(WallClass::Basic, &doc, GLine({20, 0, 0}, {10, 0, 0}), layers, floor->getId(), 3);
        Owner<CurveLoop> opening(new CurveLoop);
        const XYZ corners[] = {{-1, 0, 0}, {1, 0, 0}, {1, 0, 1}, {-1, 0, 1}};
        for (int i = 0; i < 4; ++i)
            opening->append(Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % 4])));
        auto* made = doc.getElementAs<FamilySymbol>(type);
        // The opening is a closed loop, 2 wide and 1 high, and cuts along y, through the thickness
        // of the wall.
        made->addCut(std::move(opening), XYZ(0, 1, 0), 0);
        made->getRefsForWrite()->append(new FamilyElemRef(layers));  // fits walls of this type
    });
    FamilyInstance* window = place(type, {8, 0, 1}, first);
    change([&] {
        window->addExtraHostId(second->getId());
        // Puts the window at x = 13, beyond the end of its host at 10 but inside the second wall,
        // which was just added as an extra host.
        window->setHostParam(13);
    });
    const Trf before = window->getTrf();
    change([&] { updateMultiHostData(&doc, window); });
    EXPECT_EQ(window->getHostId(), second->getId());
    EXPECT_EQ(window->getExtraHostIds(), Arr<ElementId>{first->getId()});
    // The second wall starts at x = 20 and runs backwards, so x = 13 is 7 along it.
    EXPECT_DOUBLE_EQ(window->getHostParam(), 7);
    // The new host has the opposite direction. Both flips make up for that, which is why the
    // transform can stay the same.
    EXPECT_TRUE(window->flippedX() && window->flippedY());
    EXPECT_TRUE(window->getTrf().isEqual(before));
}

}  // namespace
