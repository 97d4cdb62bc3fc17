// Copied components are positioned correctly when pasted, in the same project or another.
#include "Annora/TextNote.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Views/DBView.h"
#include "tests/Instances/DoorWorld.h"

namespace {

// A project with a wall along the x axis and a door in it at x = 4. The tests copy one or both and
// check that the copies belong to each other, and not to the originals.
struct PastedInstancesTest : DoorWorld {
    VWall* wall = nullptr;
    FamilyInstance* door = nullptr;

    PastedInstancesTest() {
        change([&] {
            auto* ofProject = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior));  // the family has its own
            ofProject->setName("Masonry");
            // New walls should have this type and not the one from the family. It is also one of
            // the types that are transferred below.
            wallType = ofProject->getId();
            wall = addWall({0, 0, 0}, {10, 0, 0});
        });
        // The door is placed after the change that draws the wall, which has to exist as its host.
        door = place({4, 0, 0}, wall);
    }
    // The clipboards are shared between tests, so what is left on them must not reach the next
    // one.
    ~PastedInstancesTest() override { clearClipboards(); }

    // Returns the ids as the paste reports them. The inner check is for the paste, the outer one
    // for the change around it, which can fail by itself.
    static Arr<ElementId> paste(ADocument* target, const XYZ& shift, ElementId levelId = ElementId(),
                                ClipboardType::Enum clipboard = ClipboardType::Elements, DBView* view = nullptr) {
        Arr<ElementId> pasted;
        PasteOptions options;
        options.trf = Trf::translation(shift);
        options.levelId = levelId;
        EXPECT_EQ(
            changeIn(target,
                     [&] { EXPECT_EQ(pasteFromClipboard(target, view, options, &pasted, clipboard), Err_Success); }),
            Err_Success);
        return pasted;
    }
    // Keeps the order of the ids and leaves out those of other kinds, for which getElementAs gives
    // null.
    template <class T>
    static Arr<T*> findAmong(const ADocument& in, const Arr<ElementId>& ids) {
        Arr<T*> found;
        for (const ElementId id : ids)
            if (T* element = in.getElementAs<T>(id))
                found.push_back(element);
        return found;
    }
    // Counts in the whole document, so it also finds duplicates that a paste doesn't report.
    template <class T>
    static int count(const ADocument& in) {
        const std::vector<ElementId> ids = in.getAllElementIds();
        return findAmong<T>(in, Arr<ElementId>(ids.begin(), ids.end())).size();
    }
    // Expects one door that cuts one wall.
    static void expectDoorInWall(const ADocument& in, const Arr<ElementId>& ids, const XYZ& place) {
        const Arr<VWall*> walls = findAmong<VWall>(in, ids);
        const Arr<FamilyInstance*> doors = findAmong<FamilyInstance>(in, ids);
        // Assertions and not expectations, because the lines below read the first entry of both
        // lists.
        ASSERT_EQ(walls.size(), 1);
        ASSERT_EQ(doors.size(), 1);
        EXPECT_EQ(doors[0]->getHostId(), walls[0]->getId());
        const XYZ at = doors[0]->getTrf().getOrigin();
        EXPECT_TRUE(vecAlmostEqual(at, place)) << at.x << ' ' << at.y << ' ' << at.z;
        // The wall is 10 by 0.3 by 3, which is 9. The door takes 0.9 by 2.1 by 0.3 from it, which
        // is 0.567. A door that is hosted but doesn't cut would leave the full 9.
        EXPECT_NEAR(walls[0]->getGeometry()->computeVolume(), 9 - 0.567, 1e-9);
        // The door stands at the base of its wall, so both must be at the same height.
        EXPECT_NEAR(walls[0]->getCurve()->getEnd(0).z, place.z, 1e-9);
    }
};

TEST_F(PastedInstancesTest, ACopiedWallIncludesItsDoor) {
    const std::size_t before = doc.getAllElementIds().size();
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {wall->getId()}), Err_Success);
    expectDoorInWall(doc, paste(&doc, {0, 5, 0}), {4, 5, 0});
    // The original wall must still have its own door, and must not be cut again by the copy.
    expectDoorInWall(doc, {wall->getId(), door->getId()}, {4, 0, 0});
    const Level* upper = nullptr;
    change([&] { upper = addLevel(3.5); });
    // The shift is zero, so the height of 3.5 comes from the level alone.
    expectDoorInWall(doc, paste(&doc, {0, 0, 0}, upper->getId()), {4, 0, 3.5});
    // Takes back the second paste, the new level and the first paste. The number of elements must
    // then be as before, with no leftovers from the copies.
    for (int i = 0; i < 3; ++i)
        ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(doc.getAllElementIds().size(), before);
}

TEST_F(PastedInstancesTest, PastingTwiceIntoAProjectAddsTheFamilyOnce) {
    ADocument target;
    initStyleSettings(&target, UnitSystem::Metric);
    ElementId level;
    changeIn(&target, [&] { level = Drawing(&target).addLevel(2.8)->getId(); });
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {wall->getId()}), Err_Success);
    for (const double y : {0.0, 5.0}) {
        // Shift and level both stand for a height of 2.8, which must count once: the door is at
        // 2.8 and not at 5.6.
        expectDoorInWall(target, paste(&target, {0, y, 2.8}, level), {4, y, 2.8});
        EXPECT_EQ(count<Family>(target), 1);
        EXPECT_EQ(count<BasicWallType>(target), 2) << "the project's and the family's";
    }
    expectSamePlacesInFile(target);
}

TEST_F(PastedInstancesTest, ADoorPastedAloneStaysInItsWall) {
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {door->getId()}), Err_Success);
    // The door is moved by 3 along the wall, from x = 4 to 7. As it is 0.9 wide, the two doors
    // don't overlap and each takes its full 0.567.
    const Arr<FamilyInstance*> copies = findAmong<FamilyInstance>(doc, paste(&doc, {3, 0, 0}));
    ASSERT_EQ(copies.size(), 1);
    EXPECT_EQ(copies[0]->getHostId(), wall->getId());
    EXPECT_TRUE(vecAlmostEqual(copies[0]->getTrf().getOrigin(), XYZ(7, 0, 0)));
    EXPECT_NEAR(wall->getGeometry()->computeVolume(), 9 - 2 * 0.567, 1e-9);
}

// As when types are transferred between projects.
TEST_F(PastedInstancesTest, TypesCanBeTransferredWithoutInstances) {
    ADocument target;
    initStyleSettings(&target, UnitSystem::Metric);
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {type->getId(), wallType}, nullptr, ClipboardType::TransferStandards),
              Err_Success);
    // In the second round the types are already there. They must be reported among the pasted ids
    // again, while the number of families stays at one.
    for (int i = 0; i < 2; ++i) {
        const Arr<ElementId> pasted = paste(&target, {0, 0, 0}, ElementId(), ClipboardType::TransferStandards);
        const Arr<FamilySymbol*> types = findAmong<FamilySymbol>(target, pasted);
        ASSERT_EQ(types.size(), 1);
        AString name;
        EXPECT_EQ(types[0]->getName(&name), "900 x 2100");
        // The family wasn't named when copying, but its type can't do without it, so it has to
        // come along.
        EXPECT_TRUE(target.getElementAs<Family>(types[0]->getSymbolFamilyId()));
        EXPECT_EQ(findAmong<BasicWallType>(target, pasted).size(), 1);
        EXPECT_EQ(count<Family>(target), 1);
    }
    EXPECT_NE(copyToClipboard(&doc, nullptr, {wall->getId()}, nullptr, ClipboardType::TransferStandards), Err_Success)
        << "a wall is no type";
}

TEST_F(PastedInstancesTest, NotesArePastedIntoTheChosenView) {
    DBView* views[2];
    TextNote* note = nullptr;
    change([&] {
        // A reference to the pointer, since the loop fills the array.
        for (DBView*& view : views)
            view = draw(new DBViewDrafting(ElementId(), &doc, false, false));
        note = draw(new TextNote(&doc, ElementId(), "Seat", {1, 2, 0}));
        note->setOwnerDBView(views[0]);
    });
    ASSERT_EQ(copyToClipboard(&doc, views[0], {note->getId()}), Err_Success);
    // The first view is the one that the note was copied from, so pasting next to the original is
    // covered as well.
    for (DBView* view : views) {
        const Arr<TextNote*> copies =
            findAmong<TextNote>(doc, paste(&doc, {3, 0, 0}, ElementId(), ClipboardType::Elements, view));
        ASSERT_EQ(copies.size(), 1);
        EXPECT_EQ(copies[0]->getOwnerDBViewId(), view->getId());
        EXPECT_TRUE(vecAlmostEqual(copies[0]->getOrigin(), XYZ(4, 2, 0)));
    }
    EXPECT_EQ(note->getOwnerDBViewId(), views[0]->getId());
}

// Notes copied from the plans of several levels keep the distance between these levels. When the
// lowest one goes to the chosen level, the others move up by as many levels.
TEST_F(PastedInstancesTest, PastedNotesAppearInTheirNewLevelsPlans) {
    const Level* levels[] = {level, nullptr, nullptr};
    DBView* plans[3];
    Arr<ElementId> ids{wall->getId()};
    change([&] {
        // The levels are at 0, 3.5 and 7, and every one gets a plan.
        for (int i : {1, 2})
            levels[i] = addLevel(3.5 * i);
        for (int i : {0, 1, 2})
            plans[i] = draw(new DBViewPlan(&doc, ElementId(), levels[i]->getId()));
        for (int i : {0, 1}) {
            auto* note = draw(new TextNote(&doc, ElementId(), "Seat", {1, 2, 0}));
            note->setOwnerDBView(plans[i]);
            ids.push_back(note->getId());
        }
    });
    ASSERT_EQ(copyToClipboard(&doc, nullptr, ids), Err_Success);
    change([&] {
        // The lower note would go to the top level, and the upper one to a level above it, which
        // doesn't exist.
        EXPECT_EQ(pasteFromClipboard(&doc, nullptr, {{}, levels[2]->getId(), false, {}}), Err_Cancelled)
            << "the upper note has no level to go to";
    });
    // One level up, the lower note goes to the second plan and the upper one to the third. The
    // copies are expected in the order in which the notes were copied.
    const Arr<TextNote*> copies = findAmong<TextNote>(doc, paste(&doc, {0, 0, 0}, levels[1]->getId()));
    ASSERT_EQ(copies.size(), 2);
    for (int i : {0, 1})
        EXPECT_EQ(copies[i]->getOwnerDBViewId(), plans[i + 1]->getId());

    ADocument target;
    initStyleSettings(&target, UnitSystem::Metric);
    changeIn(&target, [&] {
        // The levels match those of the notes, so the missing plans are the only obstacle.
        for (const double z : {0.0, 3.5})
            Drawing(&target).addLevel(z);
    });
    const std::vector<ElementId> before = target.getAllElementIds();
    changeIn(&target, [&] { EXPECT_EQ(pasteFromClipboard(&target, nullptr), Err_Failure) << "there is no plan"; });
    // The wall alone could have been pasted, but a failed paste must not leave a part of the
    // selection behind.
    EXPECT_EQ(target.getAllElementIds(), before);
}

// A cupboard, and a wall with a door on a level at 3, are pasted into a project with levels at 0 and 2.8.
TEST(PastedBetweenProjectsTest, PastingAddsMissingFamiliesAndUsesTheNearestLevel) {
    struct : InsertWorld {
        using InsertWorld::InsertWorld;
        // Needed to create the fixture as an object, since TestBody is pure virtual in GoogleTest.
        void TestBody() override {}
    } source(OST_Doors, "900 x 2100", {-0.45, 0, 0.25}, {0.45, 0, 2.35}, 3.0);
    FamilySymbol* cupboard = nullptr;
    FamilyInstance* placed = nullptr;
    VWall* wall = nullptr;
    source.change([&] {
        auto* family = source.draw(new Family(&source.doc));
        family->setName("Cupboard");
        family->setFamilyCategoryId(OST_Casework);
        // After the loop, cupboard is the last type, "High", and this is the one that is placed.
        for (const char* name : {"Low", "High"}) {
            cupboard = source.draw(family->createSymbol());
            cupboard->setName(name);
        }
        XYZ at(1, 1, 3);
        placed = source.draw(FamilyInstance::create(&source.doc, at.data(), cupboard->getId()));
        wall = source.addWall({0, 0, 3}, {10, 0, 3});
    });
    const FamilyInstance* door = source.place({4, 0, 3}, wall);
    ADocument target;
    initStyleSettings(&target, UnitSystem::Metric);
    World::changeIn(&target, [&] {
        for (const double z : {0.0, 2.8})
            Drawing(&target).addLevel(z);
    });
    // Pastes without a shift or a level, so the height is left to the choice of the nearest level.
    const auto paste = [&](ElementId id) {
        Arr<ElementId> pasted;
        EXPECT_EQ(copyToClipboard(&source.doc, nullptr, {id}), Err_Success);
        World::changeIn(&target, [&] { EXPECT_EQ(pasteFromClipboard(&target, nullptr, {}, &pasted), Err_Success); });
        return pasted;
    };
    paste(placed->getId());
    const std::size_t withFamily = target.getAllElementIds().size();
    // The family has two types in the source, but only the one in use may be added.
    EXPECT_EQ(target.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()).size(), 1u);
    paste(placed->getId());
    // The family and its type are there already, so the second paste adds the instance and nothing
    // else.
    EXPECT_EQ(target.getAllElementIds().size(), withFamily + 1);

    const Arr<ElementId> pasted = paste(wall->getId());
    // The wall comes first and the door that it hosts second, and the ids are read in this order.
    ASSERT_EQ(pasted.size(), 2);
    const auto* copiedWall = target.getElementAs<VWall>(pasted[0]);
    const auto* copiedDoor = target.getElementAs<FamilyInstance>(pasted[1]);
    ASSERT_TRUE(copiedWall && copiedDoor);
    EXPECT_EQ(copiedDoor->getHostId(), copiedWall->getId());
    // The wall was on the level at 3. Of 0 and 2.8 the latter is nearer, and the wall must stand
    // on it instead of keeping its old height.
    EXPECT_NEAR(copiedWall->getBaseElevation_(), 2.8, 1e-9);
    // The door is compared relative to the level on either side, so it must have come down by 0.2
    // together with the wall.
    EXPECT_NEAR(copiedDoor->getTrf().getOrigin().z - 2.8, door->getTrf().getOrigin().z - 3, 1e-9);
    expectSamePlacesInFile(target);
}

}  // namespace
