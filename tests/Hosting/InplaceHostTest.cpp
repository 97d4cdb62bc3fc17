// Inserts in walls and floors that are in-place families.
#include "Hosting/InplaceInsertionHelper.h"
#include "Hosting/InsertHostFaces.h"
#include "Instances/FamilyInstance.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "app/house/PlacementTool.h"
#include "tests/Family/FurnitureFamily.h"
#include "tests/Instances/SamePlaces.h"

namespace {

// Creates the host: a box from the origin to `size`, placed at `at`.
struct InplaceHostTest : FurnitureFamily {
    // Null until build() has placed the host. insert() dereferences it, so a test calls build()
    // before anything else.
    FamilyInstance* host = nullptr;

    // Works in three transactions. The solid is drawn while the document is still a family,
    // turnIntoProject() follows with a type for it, and an instance of that type is placed last.
    // `type` carries the result of the second step into the third.
    void build(ElementId category, XYZ size, XYZ at) {
        change([&] {
            table->setFamilyCategoryId(category);
            draw(new UnitsElem(&doc, AUnits(UnitSystem::Metric)));
            VarSketch* outline = addSketch(addSketchPlane(addLevel(0)),
                                           {{0, 0, 0}, {size.x, 0, 0}, {size.x, size.y, 0}, {0, size.y, 0}});
            // The box grows upwards from z = 0, so its top ends at at.z + size.z. A slab 0.4 thick
            // placed at 1.6 has its top at 2.
            ExtrusionElem::create(&doc, outline, 0, size.z);
        });
        FamilySymbol* type = nullptr;
        change([&] {
            turnIntoProject("Host");
            type = new FamilySymbol(table, ElementId(), false, false);
            draw(type);
            type->setName("Own shape");
        });
        change([&] { host = draw(FamilyInstance::create(&doc, at.data(), type->getId())); });
    }
    // Draws elements without opening a transaction of its own, so callers run it inside change().
    FamilySymbol* addInsertType(ElementId category, FamHost::FamilyHosts hostType) {
        auto* kind = new Family(&doc);
        draw(kind);
        kind->setFamilyCategoryId(category);
        // The family's placeholder host is a wall type even for floor, ceiling and roof inserts.
        // The kind of host is given separately by hostType.
        kind->addDummyRefId(draw(new BasicWallType(&doc, 0.2, WallFunction::Exterior))->getId(), ElementId());
        kind->addDummyRefTypeId(hostType);
        FamilySymbol* type = draw(kind->createSymbol());
        type->setName("Insert");
        return type;
    }
    // Places an insert by a ray instead of through PlacementTool: `from` is the start of the ray
    // and `direction` its way into the host. Needs a host from build().
    FamilyInstance* insert(ElementId category, FamHost::FamilyHosts hostType, XYZ from, XYZ direction) {
        FamilyInstance* instance = nullptr;
        change([&] {
            const FamilySymbol* type = addInsertType(category, hostType);
            instance = FamilyInstance::create(&doc, from.data(), type->getId(), nullptr, host->getId());
            InplaceInsertionHelper* place = instance->initInplaceInsertionHelper();
            place->setTargetRays(&from, &direction, &from);
            // The location is computed from the ray while the instance is still outside the
            // document. addElement() follows once the place is known.
            EXPECT_EQ(place->computeInsertLocationFromRays(host, false), Err_Success);
            doc.addElement(instance);
        });
        return instance;
    }
    // Runs after each test of this fixture, so a test has to leave placements that agree with
    // those in the file.
    void TearDown() override { expectSamePlacesInFile(doc); }
};

TEST_F(InplaceHostTest, AFlippedWindowStaysCentredInItsWall) {
    build(OST_Walls, {10, 0.5, 3}, {0, 0, 0});
    FamilyInstance* window = insert(OST_Windows, FamHost::Wall, {4, -1, 1}, {0, 1, 0});
    // The ray starts in front of the wall at y = -1. x and z are taken from it, while y becomes
    // the middle of the wall: 0.5 / 2 = 0.25.
    EXPECT_TRUE(vecAlmostEqual(window->getComputedInstOrigin(), XYZ(4, 0.25, 1)));
    // With the symbol's origin off centre, mirroring about the wrong point would shift the window.
    // That gives the flips below something to get wrong.
    change([&] {  // drawn away from its family's origin
        window->getComputedSymbol()->setOrigin({0.5, 0.2, 0});
        window->markAtomTouched(AtomType::InstancePlacement);
    });
    EXPECT_DOUBLE_EQ(window->getHostParam(), 4.0);
    EXPECT_DOUBLE_EQ(window->getElevation(), 1.0);
    // flipX() runs in each round and flipY() in the second, so the rounds check X flipped, then Y
    // alone, then both.
    for (int flips = 1; flips < 4; ++flips) {
        change([&] {
            window->flipX();
            if (flips == 2)
                window->flipY();
        });
        EXPECT_TRUE(vecAlmostEqual(window->getComputedInstOrigin(), XYZ(4, 0.25, 1))) << flips;
    }
    change([&] { window->setElevation(1.5); });
    EXPECT_TRUE(vecAlmostEqual(window->getComputedInstOrigin(), XYZ(4, 0.25, 1.5)));
    // The wall is 3 high, so a window at 7 would have nothing to sit in. The elevation stays at
    // the 1.5 set before.
    change([&] { window->setElevation(7.0); });
    EXPECT_DOUBLE_EQ(window->getElevation(), 1.5) << "there is no wall up there";
    // The wall moves by 2 in y, which takes the window from 0.25 to 2.25. Its elevation of 1.5
    // must survive the move.
    change([&] { host->setInstanceOrigin({0, 2, 0}); });
    EXPECT_TRUE(vecAlmostEqual(window->getComputedInstOrigin(), XYZ(4, 2.25, 1.5))) << "it goes with its wall";
    change([&] {  // matches the family, as after the type's next regeneration
        window->getComputedSymbol()->setOrigin({});
        window->markAtomTouched(AtomType::InstancePlacement);
    });
}

TEST_F(InplaceHostTest, ADrainIsPlacedOnTopOfItsFloor) {
    build(OST_Floors, {8, 6, 0.4}, {0, 0, 1.6});
    const FamilyInstance* drain = insert(OST_PlumbingFixtures, FamHost::Floor, {3, 2, 5}, {0, 0, -1});
    // The ray comes down from z = 5 and stops at the upper face: 1.6 + 0.4 = 2.
    EXPECT_TRUE(vecAlmostEqual(drain->getTrf().getOrigin(), XYZ(3, 2, 2)));
    InsertHostWidths widths;
    ASSERT_EQ(getInsertHostWidths(host, drain->getId(), &widths), Err_Success);
    EXPECT_NEAR(widths.narrow, 0.4, 1e-9);
    double wide = 0;
    EXPECT_EQ(
        DLLAccess_Tarnhold::getInstance()->getInsertHostWidths(host, drain->getId(), nullptr, &wide, nullptr, nullptr),
        Err_Success);
    EXPECT_NEAR(wide, 0.4, 1e-9);
    // Asks for the offset alone and passes null for the other results. A null `place` stands for
    // the drain's present position.
    const auto getOffset = [&](const Trf* place) {
        double offset = 0;
        EXPECT_EQ(DLLAccess_Tarnhold::getInstance()->getInsertHostWidths(host, drain->getId(), nullptr, nullptr,
                                                                         &offset, nullptr, place),
                  Err_Success);
        return offset;
    };
    Trf deeper = drain->getTrf();
    deeper.setOrigin({3, 2, 1.9});
    // The drain's own origin is at z = 2 and the trial one at 1.9, a difference of 0.1. The
    // absolute value leaves open which way the offset counts.
    EXPECT_NEAR(std::abs(getOffset(&deeper) - getOffset(nullptr)), 0.1, 1e-9);
    // The drain is looked up by the same id in the reopened document, where both its helper and
    // its place must have been kept.
    const std::unique_ptr<ADocument> opened(reopen().release());
    const auto* read = opened->getElementAs<FamilyInstance>(drain->getId());
    ASSERT_TRUE(read && read->getInplaceInsertionHelper());
    EXPECT_TRUE(vecAlmostEqual(read->getTrf().getOrigin(), XYZ(3, 2, 2)));
}

TEST_F(InplaceHostTest, SlabInsertsPlacedByCodeMatchClickedOnes) {
    build(OST_Floors, {8, 6, 0.4}, {0, 0, 1.6});
    const std::pair<ElementId, FamHost::FamilyHosts> kinds[] = {
        {OST_Floors, FamHost::Floor}, {OST_Ceilings, FamHost::Ceiling}, {OST_Roofs, FamHost::Roof}};
    for (const auto& [category, kind] : kinds) {
        FamilySymbol* type = nullptr;
        const FamilyInstance* placed = nullptr;
        change([&] {
            // Changing the category of the family turns the same box into a floor, a ceiling and a
            // roof in turn, so one host serves all three kinds.
            table->setFamilyCategoryId(category);
            type = addInsertType(OST_PlumbingFixtures, kind);
        });
        ASSERT_EQ(change([&] {
                      // This point lies in the middle of the slab, between 1.6 and 2, while the
                      // click below comes from z = 5. Both must end in the same transform.
                      placed = asKindOf<FamilyInstance>(place(type, {3, 2, 1.8}, host));
                  }),
                  Err_Success)
            << kind << doc.getFailures()->getRefusal();
        ASSERT_TRUE(placed) << reason;
        const FamilyInstance* clicked = PlacementTool(&doc, nullptr, type).click({3, 2, 5}, host);
        ASSERT_TRUE(clicked);
        EXPECT_TRUE(placed->getTrf().isEqual(clicked->getTrf())) << kind;
        // x = 9 is past the slab's edge at 8, so nothing may be placed. Deleting both inserts
        // leaves the host empty for the next kind.
        change([&] {
            EXPECT_FALSE(place(type, {9, 2, 1.8}, host)) << "beside it";
            doc.deleteElementsAndChildren(Arr<ElementId>{placed->getId(), clicked->getId()});
        });
    }
}

// The height of the door above its level can be fixed in the family or not.
TEST_F(InplaceHostTest, DoorsClickedIntoUpperWallsBelongToTheirLevel) {
    // The wall stands from z = 3 to 6, and its foot is level with the upper storey added below.
    build(OST_Walls, {10, 0.5, 3}, {0, 0, 3});
    FamilySymbol* type = nullptr;
    const Level* upstairs = nullptr;
    DBViewSection* elevation = nullptr;
    change([&] {
        upstairs = addLevel(3);
        elevation =
            draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Elevation));
        type = addInsertType(OST_Doors, FamHost::Wall);
    });
    for (const bool isFixed : {false, true}) {
        change([&] { type->getSymbolFamily()->setElevationFixed(isFixed); });
        // The click is at z = 4.5, but the door is expected at z = 3, the height of its level,
        // whether or not its elevation is fixed.
        const FamilyInstance* door = PlacementTool(&doc, elevation, type).click({4, -8, 4.5}, host);
        ASSERT_TRUE(door) << isFixed;
        EXPECT_EQ(door->getHostId(), host->getId());
        EXPECT_EQ(door->getAssocLevelId(), upstairs->getId());
        EXPECT_TRUE(vecAlmostEqual(door->getComputedInstOrigin(), XYZ(4, 0.25, 3))) << isFixed;
    }
}

TEST_F(InplaceHostTest, DrainsCanBeClickedIntoFloorsFromAbove) {
    build(OST_Floors, {8, 6, 0.4}, {0, 0, 1.6});
    Floor* plain = nullptr;
    FamilySymbol* type = nullptr;
    change([&] {
        type = addInsertType(OST_PlumbingFixtures, FamHost::Floor);
        const SketchPlane* plane = addSketchPlane(addLevel(2));
        plain = Floor::create(&doc, draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior))->getId(),
                              addSketch(plane, {{10, 0, 2}, {18, 0, 2}, {18, 6, 2}, {10, 6, 2}}));
    });
    // x = 3 lies in the box and x = 13 in the ordinary floor, which spans 10 to 18. Both have
    // their top at z = 2, so one expected height fits both.
    const struct {
        Element* floor;
        double x;
    } cases[] = {{host, 3}, {plain, 13}};
    for (const auto& [floor, x] : cases) {
        const FamilyInstance* drain = PlacementTool(&doc, nullptr, type).click({x, 2, 5}, floor);
        ASSERT_TRUE(drain) << x;
        EXPECT_EQ(drain->getHostId(), floor->getId());
        EXPECT_TRUE(vecAlmostEqual(drain->getTrf().getOrigin(), XYZ(x, 2, 2))) << x;
    }
    // x = 9 falls in the gap between the two floors, 8 to 10.
    EXPECT_FALSE(PlacementTool(&doc, nullptr, type).click({9, 2, 5}, host)) << "beside the floor";
}

}  // namespace
