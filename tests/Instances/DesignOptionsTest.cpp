// Two alternative kitchens are drawn for a house, and a view shows one of them.
#include "Formex/CurveTools.h"
#include "Inkwell/ViewPicture.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Drawing.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Project/DesignOptionRules.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/Presence.h"
#include "Zonara/RoomElem.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/DrawnFamily.h"
#include "tests/support/FileDamage.h"

namespace {

// The fixture has one set with two options, a plan that can show either, and a wall of the main
// model. The option that is worked on and the option that the plan shows are set apart from each
// other, by workOn() and show(). Small is the primary option until a test changes that, so the
// plan shows it where no other choice has been made.
struct DesignOptionsTest : FurnishedProject {
    DesignOptionSet* kitchens = nullptr;
    DesignOption *small = nullptr, *large = nullptr;
    DBViewPlan* plan = nullptr;
    VWall* outside = nullptr;
    // The wall type that the tests' walls share. It is 0.3 thick.
    ElementId layers;
    double inFamilies = 0;  // the area that the plan cuts in families
    // This initializer runs before the constructor's body, so the door family is already loaded
    // when inFamilies is measured. The opening is 0.8 wide and 2 high.
    const FamilySymbol* door = addInsertFamily("Door", OST_Doors, {-0.4, 0, 0}, {0.4, 0, 2});

    DesignOptionsTest() {
        change([&] {
            kitchens = draw(new DesignOptionSet(&doc, "Kitchens"));
            small = kitchens->addOption("Small");
            large = kitchens->addOption("Large");
            plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
            // At 1.2 the plane passes through doors, which are 2 high, so an opening shows up as
            // missing area in the plan.
            plan->setCutPlaneOffset(1.2);
            layers = addLayers(0.3);
        });
        // This has to be measured before the outside wall is drawn. Tests subtract it, and what
        // remains is the area of the project's own walls.
        inFamilies = ViewPicture(plan).getCutArea();
        change([&] { outside = addWall({0, 0, 0}, {10, 0, 0}, layers); });
    }
    // What is drawn or placed after this belongs to the given option, until the next call.
    // kMainModel ends the work on options.
    void workOn(ElementId option) {
        change([&] { EXPECT_EQ(DesignOptionMgr::getOrCreate(&doc)->setActiveOption(option), Err_Success); });
    }
    void show(const DesignOption* option) {
        change([&] { EXPECT_EQ(showOption(plan, option->getId()), Err_Success); });
    }
};

// Either the array itself or the repeated desk is moved to an option.
TEST_F(DesignOptionsTest, ARowMovesToAnOptionAsAWhole) {
    const FamilyInstance* desk = place(addFamily("Desk", OST_Furniture, [&](Family*) { addBlock({}, {1, 1, 1}); }), {});
    BaseArray* row = nullptr;
    // Three members, 2 apart. The desks are 1 wide and do not touch.
    change([&] { row = BaseArray::create(&doc, {desk->getId()}, Trf::translation({2, 0, 0}), 3); });
    // Asks each member for its option, so one that stays behind is reported with its index.
    const auto expectIn = [&](ElementId option) {
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(doc.getElement(row->getMember(i)[0])->getDesignOptionId(), option) << i;
    };
    change([&] { row->setDesignOptionId(large->getId()); });
    expectIn(large->getId());
    // Only one desk is moved here, and the other two have to follow it.
    change([&] { doc.getElement(desk->getId())->setDesignOptionId(small->getId()); });
    expectIn(small->getId());
    // The members are known to be in the small option by now. Deleting the large one shows that
    // the array has left it as well, since it would be deleted with the option otherwise.
    change([&] { doc.deleteElementAndChildren(large->getId()); });
    EXPECT_TRUE(doc.getElement(row->getId()));
}

TEST_F(DesignOptionsTest, AComponentFollowsItsHostIntoAnOption) {
    VWall* inside = nullptr;
    // The wall starts at y = 1, clear of the outside wall, so no join between them plays a part.
    change([&] { inside = addWall({5, 1, 0}, {5, 6, 0}, layers); });
    FamilyInstance* first = placeIn(door, {5, 2, 0}, inside);
    const FamilySymbol* socket = addSocketFamily();
    const Element* onWall = nullptr;
    // The wall's axis is at x = 5 and half its thickness is 0.15, so 5.15 lies on its face.
    change([&] { onWall = Drawing(&doc).place(socket, {5.15, 5, 1}, inside); });
    ASSERT_TRUE(onWall);
    // A null option stands for the main model, whose elements have an invalid option id.
    const auto expectIn = [&](const ADocument& in, const DesignOption* option) {
        const ElementId id = option ? option->getId() : ElementId();
        for (const Element* element : {static_cast<const Element*>(inside), static_cast<const Element*>(first), onWall})
            EXPECT_EQ(in.getElement(element->getId())->getDesignOptionId(), id) << element->debugGetClassName();
    };
    // Covers the ways from the main model into an option, from one option to the other, back out,
    // and in again. Only the wall is moved, and its door and socket must follow each time.
    for (const DesignOption* option : {large, small, static_cast<DesignOption*>(nullptr), large}) {
        change([&] { inside->setDesignOptionId(option ? option->getId() : ElementId()); });
        expectIn(doc, option);
    }
    expectIn(*reopen(), large);
    // No option has been made active in this test, so the new door can only get its option from
    // the wall.
    const FamilyInstance* second = placeIn(door, {5, 4, 0}, inside);
    EXPECT_EQ(second->getDesignOptionId(), large->getId()) << "placed in a wall of the option";
    // Small comes again at the end to show that the elements are hidden once more after they have
    // been visible.
    for (const DesignOption* shown : {small, large, small}) {
        show(shown);
        for (const Element* element : {static_cast<const Element*>(inside), static_cast<const Element*>(first)})
            EXPECT_EQ(plan->isElementVisible(element), shown == large);
        EXPECT_TRUE(plan->isElementVisible(outside));
    }
    // Deleting an option deletes its elements and makes another option the primary one.
    change([&] { EXPECT_EQ(kitchens->setPrimaryOption(large), Err_Success); });
    // The plan now names the option that is about to be deleted, so it has to fall back to the one
    // that is left.
    show(large);
    // The ids are noted beforehand, because the deleted elements can only be asked for by id.
    const ElementId gone[] = {inside->getId(), first->getId(), second->getId()};
    change([&] { doc.deleteElementAndChildren(large->getId()); });
    for (const ElementId id : gone)
        EXPECT_FALSE(doc.getElement(id));
    EXPECT_TRUE(small->isPrimary());
    EXPECT_EQ(getShownOption(*plan, kitchens->getId()), small->getId());
    // One undo brings back the option and also the plan's choice of it.
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(getShownOption(*plan, kitchens->getId()), large->getId());
}

TEST_F(DesignOptionsTest, SeparatingDoorsFromTheirWallsOptionShowsAWarning) {
    FamilyInstance* back = placeIn(door, {3, 0, 0}, outside);
    // Moving the host takes the door along, so nothing is separated yet and no warning may appear.
    change([&] { outside->setDesignOptionId(large->getId()); });
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    // The wall stays in the large option throughout. The door alone goes first to the other option
    // and then to the main model, and each case has its own text.
    const std::pair<ElementId, const char*> options[] = {
        {small->getId(), "The host is used by elements of another design option."},
        {ElementId(), "The host is used by elements of the main model."}};
    for (const auto& [option, text] : options) {
        // Without this the warning of the first round would still be counted in the second.
        doc.getFailures()->clearShown();
        change([&] { back->setDesignOptionId(option); });
        ASSERT_EQ(doc.getFailures()->getShown().size(), 1) << text;
        EXPECT_STREQ(doc.getFailures()->getShown()[0].text.c_str(), text);
    }
}

// One option has a door in a wall of the main model, and a wall that joins it.
TEST_F(DesignOptionsTest, HiddenOptionsDoNotCutTheMainModel) {
    // With the large option active, the door and the side wall go into it, while the outside wall
    // that they touch stays in the main model.
    workOn(large->getId());
    const FamilyInstance* back = placeIn(door, {3, 0, 0}, outside);
    VWall* side = nullptr;
    change([&] {
        side = addWall({10, 0, 0}, {10, 5, 0}, layers);
        autoJoin(&doc, false, {outside->getId(), side->getId()});
    });
    workOn(DesignOptionMgr::kMainModel);
    EXPECT_EQ(back->getDesignOptionId(), large->getId());
    EXPECT_EQ(side->getDesignOptionId(), large->getId());
    // The plan shows the small option, so the wall must appear with its full 10 * 0.3 = 3, without
    // the opening and without a change at the joined end.
    EXPECT_NEAR(ViewPicture(plan).getCutArea() - inFamilies, 10 * 0.3, 1e-6) << "the primary one is the other";
    show(large);
    // A lower bound that leaves room for the corner: the outside wall keeps 10 - 0.8 = 9.2 of its
    // length, counted as 9, and the side wall has 5, counted as 4. The sum of 3.9 is more than the
    // outside wall has alone, so the side wall must be there.
    EXPECT_GT(ViewPicture(plan).getCutArea() - inFamilies, 4 * 0.3 + 9 * 0.3);
    EXPECT_TRUE(plan->isElementVisible(back));
}

// Each option has its own door in a wall of the main model.
TEST_F(DesignOptionsTest, DoorsOfAPastedWallStayInTheirOptions) {
    // Both doors stand at the same place in the wall, which is possible because they are in
    // different options.
    for (const DesignOption* option : {small, large}) {
        workOn(option->getId());
        placeIn(door, {3, 0, 0}, outside);
    }
    // Picks the doors out of the copies, which also contain the wall, and collects their options.
    // A second door in the same option fails the check on insertion.
    const auto getOptionsOfDoors = [&](const Arr<ElementId>& copies) {
        kvo::Set<ElementId> options;
        for (const ElementId id : copies)
            if (const auto* copy = doc.getElementAs<FamilyInstance>(id)) {
                EXPECT_TRUE(options.insert(copy->getDesignOptionId()).second) << "two in one option";
            }
        return options;
    };
    workOn(DesignOptionMgr::kMainModel);
    const auto paste = [&](double y) {
        Arr<ElementId> pasted;
        doc.getFailures()->clearShown();
        change([&] {
            // Only the wall is copied, and its doors have to come along by themselves.
            EXPECT_EQ(copyToClipboard(&doc, nullptr, {outside->getId()}), Err_Success);
            PasteOptions options;
            options.trf = Trf::translation({0, y, 0});
            EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success);
        });
        // The message is evaluated only when the check fails, so there is a first failure to read.
        EXPECT_TRUE(doc.getFailures()->getShown().empty()) << doc.getFailures()->getShown()[0].text.c_str();
        return getOptionsOfDoors(pasted);
    };
    // The wall is pasted into the main model, so each door can keep its own option.
    EXPECT_EQ(paste(10), (kvo::Set<ElementId>{small->getId(), large->getId()}));
    workOn(large->getId());
    // The pasted wall belongs to the large option, and a door of the small one cannot stand in it.
    // Only one door is copied.
    EXPECT_EQ(paste(20), kvo::Set<ElementId>{large->getId()}) << "the wall is in this option, too";
    kvo::Map<ElementId, ElementId> copies;
    change([&] {
        copyElementsInPlace(&doc, nullptr, {outside->getId()}, &copies);
        // The copy is made exactly on top of the original and is moved away afterwards. Only the
        // wall is moved.
        transformElements(&doc, {copies.at(outside->getId())}, Trf::translation({0, 30, 0}));
    });
    Arr<ElementId> ids;
    // The map leads from originals to copies, and the copies are what is to be examined.
    for (const auto& [original, copy] : copies)
        ids.push_back(copy);
    EXPECT_EQ(getOptionsOfDoors(ids), kvo::Set<ElementId>{large->getId()}) << "copied in place";
}

TEST_F(DesignOptionsTest, FurnitureBelongsToTheRoomOfItsOption) {
    const FamilySymbol* chairs = addFamily("Chair", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 1}); });
    // Leaves its option active when it returns. Both rooms start at the origin and are 4 deep, so
    // they overlap, which only rooms of different options do here.
    const auto addRoom = [&](const DesignOption* option, double width, const char* number) {
        workOn(option->getId());
        change([&] {
            auto* room = RoomElem::create(&doc, makePolygon({{0, 0, 0}, {width, 0, 0}, {width, 4, 0}, {0, 4, 0}}), 3);
            const StringParameterValue text(number);
            EXPECT_EQ(room->setParameterValue(ROOM_NUMBER, &text), Err_Success);
        });
    };
    addRoom(small, 3, "Small");
    addRoom(large, 8, "Large");
    // The large option is still active from the call above, so this chair is placed in it.
    const FamilyInstance* inLarge = place(chairs, {1, 1, 0});
    workOn(DesignOptionMgr::kMainModel);
    // The first chair lies within both rooms. The second, at x = 6, is beyond the small room's
    // width of 3 and within the large one's 8.
    const FamilyInstance *here = place(chairs, {1, 1, 0}), *there = place(chairs, {6, 1, 0});
    const auto roomOf = [](const FamilyInstance* chair) {
        return std::string(chair->getParameterValue(INSTANCE_ROOM_NUMBER)->asString().c_str());
    };
    EXPECT_EQ(roomOf(inLarge), "Large");
    EXPECT_EQ(roomOf(here), "Small") << "the primary option stands beside the main model";
    // Only the large room reaches this far, and it is not in the primary option, so a chair of the
    // main model has no room there.
    EXPECT_EQ(roomOf(there), "");
}

TEST_F(DesignOptionsTest, PastedElementsBelongToTheActiveOption) {
    // Returns the first of the pasted elements, which the test uses as the wall. The clipboards
    // are emptied so that nothing is carried over to the next paste.
    const auto pasteOutside = [&] {
        Arr<ElementId> copies;
        PasteOptions options;
        options.trf = Trf::translation({0, 5, 0});
        EXPECT_EQ(copyToClipboard(&doc, nullptr, {outside->getId()}), Err_Success);
        change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &copies), Err_Success); });
        clearClipboards();
        return doc.getElement(copies[0]);
    };
    placeIn(door, {3, 0, 0}, outside);
    workOn(large->getId());
    Element* copy = pasteOutside();
    EXPECT_EQ(copy->getDesignOptionId(), large->getId());
    // The original door is in the main model, so its copy has to change options along with the
    // wall.
    for (const ElementId id : asKindOf<VWall>(copy)->findInserts())
        EXPECT_EQ(doc.getElement(id)->getDesignOptionId(), large->getId());
    workOn(small->getId());
    kvo::Map<ElementId, ElementId> copies;
    // The source is in the large option and the small one is active. The active option decides,
    // not that of the source.
    change([&] { EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {copy->getId()}, &copies), Err_Success); });
    for (const auto& [id, made] : copies)
        EXPECT_EQ(doc.getElement(made)->getDesignOptionId(), small->getId());
    workOn(DesignOptionMgr::kMainModel);
    EXPECT_FALSE(pasteOutside()->getDesignOptionId().isValid());
}

// The family's components can be placed in all options and in the main model.
TEST_F(DesignOptionsTest, DeletingAnOptionKeepsTheFamiliesLoadedInIt) {
    workOn(large->getId());
    // The family is loaded while the large option is active, which must not make it a part of that
    // option.
    const ElementId type = loadDrawnFamily(&doc, "Stool.family", OST_Furniture, [](ADocument* family) {
                               Drawing drawing(family);
                               VarSketch* seat = drawing.addSketch(drawing.addSketchPlane(drawing.addPlane(2, 0)),
                                                                   {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
                               ExtrusionElem::create(family, seat, 0, 1);
                           })->getId();
    workOn(DesignOptionMgr::kMainModel);
    // The stool is in the main model, so it would lose its type if the family went with the
    // option.
    const ElementId stool = place(doc.getElementAs<FamilySymbol>(type), {1, 1, 0})->getId();
    change([&] {
        // Types and families serve all options. Even when they are assigned to one directly, they
        // have to outlive it.
        for (const ElementId shared : {type, doc.getElementAs<FamilySymbol>(type)->getSymbolFamilyId(), layers})
            doc.getElement(shared)->setDesignOptionId(large->getId());
    });
    const TempFile old;
    EXPECT_EQ(DocumentFile::saveAs(&doc, old.path), Err_Success);
    // Changes the saved file itself, so that opening it has to take the family out of the option
    // again and report that.
    FileDamage::putIntoOption(old.path, doc.getElementAs<FamilySymbol>(type)->getSymbolFamilyId(), large->getId());
    const Owner<ADocument> opened = DocumentFile::open(old.path).document;
    EXPECT_TRUE(claimReport("removed from design options"));
    // Ids are the same in both documents, so the open one and the repaired one go through the same
    // deletion.
    for (ADocument* in : {&doc, opened.get()}) {
        World::changeIn(in, [&] { in->deleteElementAndChildren(large->getId()); });
        for (const ElementId id : {type, stool, layers, outside->getId()})
            EXPECT_TRUE(in->getElement(id)) << id.getInt();
    }
}

}  // namespace
