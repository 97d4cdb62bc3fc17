// Families are drawn in place in a building, finished, and opened again.
#include "Annora/TextNote.h"
#include "Annora/TextNoteAttributes.h"
#include "Authoring/AdHocEditing.h"
#include "Gathra/ElementGroup.h"
#include "Instances/CreateFamInstUserData.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Module/UserInterfaceHooks.h"
#include "Ostrel/ReportSinks.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/LoadedFamilySaver.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "TovelDB/Transactions/PostedWarning.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbolPredicate.h"
#include "Volumo/DLLAccess_Volumo.h"
#include "Wallix/SketchedHost.h"
#include "tests/Authoring/Building.h"
#include "tests/support/DrawnFamily.h"

#include <set>
#include <string>

namespace {

using IdMap = kvo::Map<ElementId, ElementId>;

// A wall along X with a shelf on its left side, and another wall that meets it at a corner.
struct ShelfOnAWall : Building {
    // The wall along X carries the shelf. Its end 1 is at (10, 0), where the other wall starts.
    VWall *along = nullptr, *across = nullptr;
    FamilyInstance* shelf = nullptr;
    // The board is kept as an id, because the tests look it up in reopened documents as well.
    ElementId boardId;

    // The walls are joined before the shelf is drawn, so the corner already exists when the family
    // is made.
    ShelfOnAWall() {
        change([&] {
            along = addWall({0, 0, 0}, {10, 0, 0});
            across = addWall({10, 0, 0}, {10, 8, 0});
            autoJoin(&doc, true, {});
        });
        shelf = drawShelf(along, &boardId);
    }
    // Compares the extent in Y alone, which is the direction away from a wall along X. A new shelf
    // reaches from 0.25 to 1.25.
    static void expectDepth(const Element* instance, double from, double to) {
        EXPECT_NEAR(boxOf(instance).getMin().y, from, 1e-9);
        EXPECT_NEAR(boxOf(instance).getMax().y, to, 1e-9);
    }
    // The result includes the wall itself, so a corner of two walls gives 2.
    static int countWallsAt(const VWall* wall, int end) {
        Arr<EndInfo> members;
        wall->getCurveDriver()->getElemsAtControlJoin(end, &members);
        return members.size();
    }
};

TEST_F(ShelfOnAWall, InPlaceShelvesFollowTheirWallAndStayEditable) {
    // Takes the document as a parameter and finds the elements by id, so that it can run on the
    // original and on a reopened copy. It makes four undo steps: moving, opening, deepening and
    // finishing.
    const auto moveAndDeepen = [&](ADocument& building) {
        auto* wall = building.getElementAs<VWall>(along->getId());
        const Element* instance = building.getElement(shelf->getId());
        expectDepth(instance, 0.25, 1.25);
        changeIn(&building, [&] { move(wall, {0, 1, 0}); });
        expectDepth(instance, 1.25, 2.25);
        open(building, instance->getId());
        expectDepth(building.getElement(boardId), 1.25, 2.25);
        changeIn(&building, [&] {
            auto* board = building.getElementAs<ExtrusionElem>(boardId);
            // The board is 1 deep and becomes 1.5 deep, so the shelf ends at 1.25 + 1.5 = 2.75.
            board->setEndParam(1, 1.5 * board->getEndParam(1));
        });
        ASSERT_EQ(finish(building), instance);
        expectDepth(instance, 1.25, 2.75);
        EXPECT_EQ(countWallsAt(wall, 1), 2) << "the corner joins its two walls alone";
    };
    ASSERT_TRUE(shelf);
    moveAndDeepen(doc);
    // Takes back the four steps of moveAndDeepen(), so that the copy saved next and the last run
    // both start from the first position.
    for (int step = 0; step < 4; ++step)
        ASSERT_TRUE(doc.getTransactions().undo());
    const Owner<ADocument> opened = reopen();
    moveAndDeepen(*opened);
    moveAndDeepen(doc);
}

// There is no second instance, because deleting the first would delete it, too.
TEST_F(Building, AnInPlaceFamilyHasOnlyOneInstance) {
    const auto addCounter = [&] { addBox({2, 2, 0}, {5, 3, 1}); };
    const FamilyInstance* counter = drawInPlace(OST_Casework, "Counter", addCounter);
    ASSERT_TRUE(counter);
    kvo::Set<ElementId> offered;
    FamilySymbolPredicate(OST_Casework, false, false).getAllSymbols(doc, &offered);
    EXPECT_TRUE(offered.empty());
    // Has to be called while a change is open. It runs once in an ordinary change and once while
    // another family is being drawn.
    const auto expectRefused = [&] {
        EXPECT_FALSE(place(counter->getComputedSymbol(), {9, 9, 0}));
        EXPECT_TRUE(reason.contains("drawn in place")) << reason;
    };
    change(expectRefused);
    change([&] {
        FamilyInstance* second = nullptr;
        // This way does not go through place(). Initializing still succeeds, and the refusal comes
        // when the instance is to be made.
        FreeInstCreator creator(&doc, nullptr, counter->getTypeId(), true);
        EXPECT_EQ(creator.initialize(), Err_Success);
        EXPECT_EQ(creator.createFamilyInstance(&second, FreeInstCreator::Permanent), Err_Forbidden);
    });
    change([&] {
        // The symbol is copied without its instance, which would be a way to a second one. Copying
        // the instance itself works and makes a new family, as ACopiedShelfFollowsItsCopiedWall
        // shows.
        EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {counter->getComputedSymbol()->getId()}, nullptr),
                  Err_InvalidInput);
        EXPECT_EQ(copyToClipboard(&doc, nullptr, {counter->getTypeId()}), Err_InvalidInput);
    });
    EXPECT_FALSE(doc.getElementAs<Family>(counter->getFamInstFamilyId())->createNewDefaultSymbol());
    // An ordinary loaded family of the same category, needed as the partner for the exchange of
    // types below.
    const FamilySymbol* desks = loadDrawnFamily(&doc, "Desk", OST_Casework, [](ADocument*) {});
    FamilyInstance* desk = nullptr;
    change([&] { desk = asKindOf<FamilyInstance>(place(desks, {9, 9, 0})); });
    const ElementId ids[] = {counter->getId(), desk->getId()}, types[] = {counter->getTypeId(), desk->getTypeId()};
    for (const int i : {0, 1}) {
        // Gives the counter the desk's type first, then the desk the counter's type. Both
        // directions must be refused, and the old type must still be there after the change.
        change([&] { Drawing::changeType(doc.getElement(ids[i]), types[1 - i]); });
        EXPECT_TRUE(doc.getFailures()->getRefusal().contains("drawn in place")) << i;
        EXPECT_EQ(doc.getElement(ids[i])->getTypeId(), types[i]);
    }
    drawInPlace(OST_Casework, "Desk", [&] {
        addCounter();
        expectRefused();
    });
}

// The file would be empty. The elements can be copied while the family is open.
TEST_F(Building, InPlaceFamiliesCannotBeSavedAsFiles) {
    const FamilyInstance* counter = drawInPlace(OST_Casework, "Counter", [&] { addBox({2, 2, 0}, {5, 3, 1}); });
    Owner<ADocument> taken;
    ProjectRef scratch;
    // The failure must also leave the output document empty.
    EXPECT_EQ(LoadedFamilySaver(&doc, counter->getFamInstFamilyId()).exec(scratch, true, &taken, nullptr), Err_Failure);
    EXPECT_FALSE(taken);
}

TEST_F(Building, AMovedCounterIsEditedAtItsNewPlace) {
    FamilyInstance* counter = drawInPlace(OST_Casework, "Counter", [&] { addBox({2, 2, 0}, {5, 3, 1}); });
    ASSERT_TRUE(counter);
    // Moves the box from 2..5 to 6..9 in X, so its place in the building now differs from the one
    // it was drawn at.
    change([&] { move(counter, {4, 0, 0}); });
    EXPECT_NEAR(boxOf(counter).getMax().x, 9, 1e-9);
    // Makes three undo steps: opening, drawing and finishing.
    const auto extend = [&](ADocument& building) {
        open(building, counter->getId());
        // The id of the box was not kept, so the box is searched for in the contents of the
        // family. It is the one extrusion there.
        ElementId boxId;
        for (const auto& [id, index] : getOwnerFamily(&building)->getContents())
            if (building.getElementAs<ExtrusionElem>(id))
                boxId = id;
        // While the family is open, its forms stand where the instance stands, at 6 to 9 and not
        // at 2 to 5.
        EXPECT_NEAR(boxOf(building.getElement(boxId)).getMin().x, 6, 1e-9);
        EXPECT_NEAR(boxOf(building.getElement(boxId)).getMax().x, 9, 1e-9);
        changeIn(&building, [&] {
            // The new box touches the old one at x = 9. Its level is looked up by id, since the
            // fixture's pointer belongs to the first document.
            Drawing drawing(&building);
            VarSketch* outline = drawing.addSketch(drawing.addSketchPlane(building.getElementAs<Level>(floor->getId())),
                                                   {{9, 2, 0}, {10, 2, 0}, {10, 3, 0}, {9, 3, 0}});
            ExtrusionElem::create(&building, outline, 0, 1);
        });
        const FamilyInstance* instance = finish(building);
        ASSERT_TRUE(instance);
        EXPECT_NEAR(boxOf(instance).getMax().x, 10, 1e-9);
        // The old box has 3 x 1 x 1 = 3 and the new one 1, which makes 4.
        EXPECT_NEAR(volumeOfAll(instance), 4, 1e-9);
    };
    extend(doc);
    for (int step = 0; step < 3; ++step)
        ASSERT_TRUE(doc.getTransactions().undo());
    // Undoing the opening has to end the editing as well. Otherwise the wall drawn below would
    // become a part of the family.
    EXPECT_FALSE(doc.getOwnerFamilyId().isValid());
    EXPECT_EQ(EditModeMgr::getDepth(&doc), 0);
    const Owner<ADocument> opened = reopen();
    extend(*opened);
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 20, 0}, {10, 20, 0}); });
    EXPECT_FALSE(wall->isInAFamily());
}

TEST_F(Building, ACounterBecomesAMassWithItsCategory) {
    const FamilyInstance* counter = drawInPlace(OST_Casework, "Counter", [&] { addBox({2, 2, 0}, {5, 3, 1}); });
    ASSERT_TRUE(counter);
    const ElementId familyId = counter->getFamInstFamilyId();
    // Goes to the mass category and back, so that the data has to be exchanged in both directions.
    for (const ElementId category : {OST_Mass, OST_Casework}) {
        change([&] { doc.getElementAs<Family>(familyId)->setFamilyCategoryId(category); });
        // Setting the category does not suffice for this test: the instance's user data is brought
        // in line here, outside change(). A second call must add no undo step.
        resynchFamInstUserData(&doc, familyId);
        EXPECT_EQ(DLLAccess_Volumo::getInstance().isMassUserData(counter->getFamInstUserData()), category == OST_Mass);
        const int changes = doc.getTransactions().getNumUndoSteps();
        resynchFamInstUserData(&doc, familyId);
        EXPECT_EQ(doc.getTransactions().getNumUndoSteps(), changes) << "there was nothing left to do";
    }
}

// The parameter has a value to show, but it can't be set.
TEST_F(Building, InPlaceArchesHaveAReadOnlyUsage) {
    const FamilyInstance* arch = drawInPlace(OST_StructuralFraming, "Arch", [&] { addBox({2, 2, 0}, {9, 3, 1}); });
    EXPECT_TRUE(arch->getParameterValue(INSTANCE_STRUCT_USAGE_PARAM));
    EXPECT_FALSE(arch->isParameterModifiable(INSTANCE_STRUCT_USAGE_PARAM));
}

TEST_F(Building, AnInPlaceFoundationReportsItsLength) {
    const FamilyInstance* body = drawInPlace(OST_Casework, "Body", [&] { addBox({2, 2, 0}, {5, 3, 1}); });
    ASSERT_TRUE(body);
    open(doc, body->getId());
    // The category is changed while the family is open, and the length is read from the instance
    // after finishing.
    change([&] { getOwnerFamily(&doc)->setFamilyCategoryId(OST_StructuralFoundation); });
    body = finish(doc);
    ASSERT_TRUE(body);
    const Owner<ParameterValue> length = body->getParameterValue(CONTINUOUS_FOOTING_LENGTH);
    ASSERT_TRUE(length && length->isDouble());
    // The box measures 3 x 1 x 1, and the length is its long side, from 2 to 5.
    EXPECT_NEAR(length->asDouble(), 3, 1e-6);
}

// Opening a grouped component opens its group for editing, too. Both states must survive saving,
// and finishing in the reopened document must end both.
TEST_F(Building, AFamilySavedWhileOpenReturnsToItsGroup) {
    FamilyInstance* counter = drawInPlace(OST_Casework, "Counter", [&] { addBox({2, 2, 0}, {5, 3, 1}); });
    ASSERT_TRUE(counter);
    ElementId group;
    change([&] { group = ElementGroup::create(&doc, {counter->getId()}, "Kitchen")->getId(); });
    open(doc, counter->getId());
    EXPECT_EQ(doc.getEditedGroupId(), group);
    const Owner<ADocument> opened = reopen();
    // The group and the family are both open, yet they count as one level.
    EXPECT_EQ(EditModeMgr::getDepth(opened.get()), 1);
    EXPECT_EQ(opened->getEditedGroupId(), group);
    const FamilyInstance* instance = finish(*opened);
    ASSERT_TRUE(instance);
    EXPECT_EQ(instance->getGroupId(), group);
    EXPECT_EQ(EditModeMgr::getDepth(opened.get()), 0);
    EXPECT_FALSE(opened->isFamilyOwned());
}

TEST_F(ShelfOnAWall, ACopiedShelfFollowsItsCopiedWall) {
    IdMap copies;
    change([&] {
        ASSERT_EQ(copyElementsInPlace(&doc, nullptr, {along->getId(), shelf->getId()}, &copies), Err_Success);
        // The copies are made at the place of the originals and moved by 20 in the same change, so
        // the new shelf starts at 20.25.
        transformElements(&doc, {copies.at(along->getId()), copies.at(shelf->getId())}, Trf::translation({0, 20, 0}));
    });
    const ElementId newWall = copies.at(along->getId()), newShelf = copies.at(shelf->getId());
    // Moves one wall after the other and checks both shelves each time, so a shelf tied to the
    // wrong wall would show. The two moves are the two steps undone below.
    const auto expectOnlyNewShelfMoves = [&](ADocument& building) {
        expectDepth(building.getElement(newShelf), 20.25, 21.25);
        changeIn(&building, [&] { move(building.getElement(newWall), {0, 1, 0}); });
        expectDepth(building.getElement(newShelf), 21.25, 22.25);
        expectDepth(building.getElement(shelf->getId()), 0.25, 1.25);
        changeIn(&building, [&] { move(building.getElement(along->getId()), {0, 1, 0}); });
        expectDepth(building.getElement(newShelf), 21.25, 22.25);
        expectDepth(building.getElement(shelf->getId()), 1.25, 2.25);
        const auto* first = building.getElementAs<FamilyInstance>(shelf->getId());
        const auto* second = building.getElementAs<FamilyInstance>(newShelf);
        // An in-place family has a single instance, so the copy needs a family of its own, and
        // with it another name.
        EXPECT_NE(first->getFamInstFamily(), second->getFamInstFamily());
        EXPECT_NE(first->getFamInstFamily()->getName(), second->getFamInstFamily()->getName());
    };
    expectOnlyNewShelfMoves(doc);
    for (int step = 0; step < 2; ++step)
        ASSERT_TRUE(doc.getTransactions().undo());
    const Owner<ADocument> opened = reopen();
    expectOnlyNewShelfMoves(*opened);
    expectOnlyNewShelfMoves(doc);
}

// Without its wall among the copied elements, the copy is tied to no wall. It must not follow the
// original's wall either.
TEST_F(ShelfOnAWall, AShelfCopiedWithoutItsWallIsIndependent) {
    IdMap copies;
    change([&] {
        ASSERT_EQ(copyElementsInPlace(&doc, nullptr, {shelf->getId()}, &copies), Err_Success);
        transformElements(&doc, {copies.at(shelf->getId())}, Trf::translation({5, 3, 0}));
    });
    const Element* second = doc.getElement(copies.at(shelf->getId()));
    // The copy is moved by 3 in Y, from 0.25 to 3.25, and by 5 in X, from 2 to 7.
    expectDepth(second, 3.25, 4.25);
    EXPECT_NEAR(boxOf(second).getMin().x, 7, 1e-9);
    change([&] { move(along, {0, 1, 0}); });
    expectDepth(shelf, 1.25, 2.25);
    expectDepth(second, 3.25, 4.25);
}

// The shelf keeps its shape and place without the wall, also after it is opened and finished once
// more.
TEST_F(ShelfOnAWall, AShelfStaysWhenItsWallIsDeleted) {
    const ElementId wallId = along->getId();
    change([&] { doc.deleteElementAndChildren(wallId); });
    expectDepth(shelf, 0.25, 1.25);
    open(doc, shelf->getId());
    for (const auto& [id, index] : getOwnerFamily(&doc)->getContents())
        EXPECT_FALSE(doc.getElementAs<VWall>(id)) << "nothing is left of the wall";
    ASSERT_EQ(finish(doc), shelf);
    expectDepth(shelf, 0.25, 1.25);
    // Takes back finishing, opening and the deletion. The wall is then found by its id, and the
    // shelf has to follow it again.
    for (int step = 0; step < 3; ++step)
        ASSERT_TRUE(doc.getTransactions().undo());
    change([&] { move(doc.getElement(wallId), {0, 1, 0}); });
    expectDepth(shelf, 1.25, 2.25);
}

// Components can't contain text notes.
TEST_F(Building, NotesAddedWhileEditingStayOutsideTheFamily) {
    const ElementType* letters = nullptr;
    const TextNote* note = nullptr;
    change([&] { letters = draw(new TextNoteAttributes(&doc, "Notes", 0.1)); });
    drawInPlace(OST_Furniture, "Shelf", [&] {
        addBox({0, 1, 0}, {2, 2, 1});
        // The note is drawn while the family is open, but the family declines it, so it has to
        // remain an element of the building.
        note = draw(new TextNote(&doc, letters->getId(), "Oak", {0, 3, 0}));
        EXPECT_FALSE(doc.getOwnerFamilyBase()->canCreateInstanceInFamily(note));
    });
    EXPECT_FALSE(note->isInAFamily());
}

// Draws a wall, a slab, a level, a view and a wall type while the family is open. Deleting the
// component must take none of them along.
TEST_F(Building, BuildingElementsDrawnMeanwhileOutliveTheFamily) {
    kvo::Set<ElementId> ofBuilding;
    const FamilyInstance* counter = drawInPlace(OST_Casework, "Counter", [&] {
        // The slab is sketched on the same plane as the counter's box, and it must survive
        // although the box is deleted.
        const SketchPlane* plane = addBox({2, 2, 0}, {5, 3, 1})->getSketch()->getSketchPlane();
        const auto* slab =
            Floor::create(&doc, wallType, addSketch(plane, {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}}));
        ofBuilding = {addWall({0, 0, 0}, {9, 0, 0})->getId(), slab->getId()};
        const Level* upper = addLevel(10);
        ofBuilding.insert({upper->getId(), draw(new DBViewPlan(&doc, ElementId(), upper->getId()))->getId(),
                           draw(new BasicWallType(&doc, 1, WallFunction::Exterior))->getId()});
    });
    change([&] { doc.deleteElementAndChildren(counter->getId()); });
    for (const ElementId id : ofBuilding)
        EXPECT_TRUE(doc.getElement(id)) << id.getInt();
}

TEST_F(Building, OnlyOneFamilyCanBeEditedAtATime) {
    const FamilyInstance* counter = drawInPlace(OST_Casework, "Counter", [&] { addBox({2, 2, 0}, {5, 3, 1}); });
    ASSERT_TRUE(counter);
    open(doc, counter->getId());
    const Family* family = getOwnerFamily(&doc);
    // Tries to start a new family, to start an ad hoc one, to open the same one again and to
    // finish it in the ad hoc way. The open family must be untouched by these attempts.
    change([&] {
        EXPECT_NE(module()->beginNewInPlaceFamily(&doc, OST_Casework, "Second"), Err_Success);
        EXPECT_NE(module()->beginEditingAdHocFamily(&doc, OST_Casework, nullptr), Err_Success);
        EXPECT_NE(beginEditingFamilyInPlace(&doc, doc.getElementAs<FamilyInstance>(counter->getId())), Err_Success);
        EXPECT_NE(module()->finishEditingAdHocFamily(&doc), Err_Success) << "it was not opened so";
    });
    EXPECT_EQ(getOwnerFamily(&doc), family);
    EXPECT_EQ(finish(doc), counter);
    // Finishing with no open family counts as a success, but it leaves a report that has to be
    // claimed.
    EXPECT_EQ(module()->finishInPlaceFamily(&doc, nullptr), Err_Success);
    EXPECT_TRUE(claimReport("Missing family"));
}

// Deleting the component while it is open must close its family, so that another one can be drawn
// at once.
TEST_F(Building, DeletingAnOpenFamilyEndsEditing) {
    const auto addCounter = [&] { addBox({2, 2, 0}, {5, 3, 1}); };
    const ElementId counter = drawInPlace(OST_Casework, "Counter", addCounter)->getId();
    open(doc, counter);
    change([&] { doc.deleteElementAndChildren(counter); });
    EXPECT_FALSE(doc.isFamilyOwned());
    EXPECT_TRUE(drawInPlace(OST_Casework, "Desk", addCounter));
    // Takes back finishing and drawing the desk, then the deletion. The counter is open again
    // after that, and finishing it must work.
    for (int step = 0; step < 3; ++step)
        ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(finish(doc), doc.getElement(counter));
}

TEST_F(Building, VoidsThatCutNothingAreDeletedIfTheUserAgrees) {
    change([&] {
        // Begun by hand and not with drawInPlace(), because the first attempt to finish is
        // expected to fail.
        ASSERT_EQ(module()->beginNewInPlaceFamily(&doc, OST_Casework, "Counter"), Err_Success);
        addBox({2, 2, 0}, {5, 3, 1});
    });
    ElementId voidId;
    change([&] {
        // The void lies at 7 to 8 in X and the counter at 2 to 5, so there is nothing to cut.
        VarSketch* outline = addSketch(addSketchPlane(floor), {{7, 2, 0}, {8, 2, 0}, {8, 3, 0}, {7, 3, 0}});
        voidId = ExtrusionElem::create(&doc, outline, 0, 1, true)->getId();
    });
    ElementId id;
    // With no handler set, finishing fails. The void stays and the family remains open, so a
    // second attempt is possible.
    EXPECT_NE(module()->finishInPlaceFamily(&doc, &id), Err_Success) << "nobody agreed";
    EXPECT_TRUE(doc.getElement(voidId));
    // The handler refers to this object, so it has to live until finish() has returned.
    Agree user;
    doc.getFailures()->setHandler([&](FailuresAccessor& failures) { return user.preprocessFailures(&failures); });
    const FamilyInstance* counter = finish(doc);
    ASSERT_TRUE(counter);
    EXPECT_FALSE(doc.getElement(voidId));
    // The counter keeps its full 3 x 1 x 1 = 3.
    EXPECT_NEAR(volumeOfAll(counter), 3, 1e-9);
}

TEST_F(Building, AnEmptyInPlaceFamilyIsDeletedOnFinishing) {
    change([&] { ASSERT_EQ(module()->beginNewInPlaceFamily(&doc, OST_Casework, "Nothing"), Err_Success); });
    const ElementId familyId = doc.getOwnerFamilyId();
    // Plays a user who declines the deletion. Finishing then fails and the same family stays open.
    setUIIFunInst_confirmDeleteEmptyFamily([] { return false; });
    EXPECT_NE(module()->finishInPlaceFamily(&doc, nullptr), Err_Success);
    EXPECT_EQ(doc.getOwnerFamilyId(), familyId) << "the user goes on drawing";
    // The hook is not tied to a document, so it has to be taken out again. Without it the empty
    // family is deleted with no question.
    setUIIFunInst_confirmDeleteEmptyFamily(nullptr);
    EXPECT_EQ(module()->finishInPlaceFamily(&doc, nullptr), Err_Success);
    EXPECT_FALSE(doc.getElement(familyId));
    EXPECT_FALSE(doc.getOwnerFamilyId().isValid());
}

// The first family gets the plain name, and the second gets a space and the number 1 added.
TEST_F(Building, InPlaceFamiliesWithTheSameNameAreNumbered) {
    const auto drawCounter = [&](double x) {
        const FamilyInstance* counter = drawInPlace(OST_Casework, "Counter", [&] { addBox({x, 5, 0}, {x + 2, 6, 3}); });
        return std::string(counter->getFamInstFamily()->getName().c_str());
    };
    EXPECT_EQ(drawCounter(5), "Counter");
    EXPECT_EQ(drawCounter(9), "Counter 1");
}

TEST_F(Building, PastedFormsBelongToTheOpenFamily) {
    drawInPlace(OST_Casework, "Counter", [&] {
        // The box is copied while its family is open and pasted after that family was finished, so
        // the clipboard must not depend on the open state.
        EXPECT_EQ(copyToClipboard(&doc, nullptr, {addBox({0, 0, 0}, {1, 1, 1})->getId()}), Err_Success);
    });
    const FamilyInstance* bench = drawInPlace(OST_Casework, "Bench", [&] {
        addBox({9, 0, 0}, {10, 1, 1});
        PasteOptions options;
        // Puts the pasted box at 7 to 8, clear of the bench's own box at 9 to 10. The volumes then
        // add up to 1 + 1 = 2.
        options.trf = Trf::translation({7, 0, 0});
        EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, nullptr), Err_Success);
    });
    // The clipboard is not part of the document, so its content would reach the tests that follow.
    clearClipboards();
    EXPECT_NEAR(volumeOfAll(bench), 2, 1e-9);
}

TEST_F(Building, AnAdHocFamilyIsEditedInPlace) {
    VWall* wall = nullptr;
    // Has to be called after each finish, since each one leaves such a report.
    const auto claimLevel = [] { EXPECT_TRUE(claimReport("refers to: ")) << "its level stays behind"; };
    change([&] {
        ASSERT_EQ(module()->beginEditingAdHocFamily(&doc, OST_GenericModel, nullptr), Err_Success);
        addBox({2, 2, 0}, {5, 3, 1});
        // A wall drawn in this mode belongs to the family, whereas one drawn during in-place
        // editing stays in the building.
        wall = addWall({0, 0, 0}, {10, 0, 0});
    });
    EXPECT_TRUE(wall->isInAFamily());
    const ElementId familyId = doc.getOwnerFamilyId();
    ASSERT_EQ(module()->finishEditingAdHocFamily(&doc), Err_Success);
    claimLevel();
    FamilyInstance* instance = nullptr;
    // Finishing returns no instance, so it is searched for. The building holds just this one.
    for (ElementId id : doc.getAllElementIds())
        if (auto* found = doc.getElementAs<FamilyInstance>(id))
            instance = found;
    ASSERT_TRUE(instance && instance->getFamInstFamilyId() == familyId);
    // The wall reaches to 10, so a maximum of 5 shows that it does not count in the instance's
    // box.
    EXPECT_NEAR(boxOf(instance).getMax().x, 5, 1e-9);
    // After this move the family's own coordinates differ from the building's by 4, which the
    // checks below rely on.
    change([&] { move(instance, {4, 0, 0}); });
    change([&] { ASSERT_EQ(beginEditingAdHocFam(&doc, instance), Err_Success); });
    // While the family is open, the wall stands where the instance is, from x = 4. After finishing
    // it is back at 0, with the same volume.
    EXPECT_NEAR(boxOf(wall).getMin().x, 4, 1e-9);
    EXPECT_NEAR(volumeOf(wall), 50, 1e-9);
    // Drawn in the building's coordinates, next to the counter that now stands at 6 to 9.
    change([&] { addBox({9, 2, 0}, {10, 3, 1}); });
    // Saved while the family is open, so both documents can be finished and must give the same
    // result.
    const Owner<ADocument> opened = reopen();
    for (ADocument* building : {&doc, opened.get()}) {
        ASSERT_EQ(module()->finishEditingAdHocFamily(building), Err_Success);
        claimLevel();
        EXPECT_NEAR(boxOf(building->getElement(instance->getId())).getMax().x, 10, 1e-9);
        EXPECT_NEAR(boxOf(building->getElement(wall->getId())).getMin().x, 0, 1e-9) << "in its own coordinates";
        EXPECT_NEAR(volumeOf(building->getElement(wall->getId())), 50, 1e-9);
    }
}

TEST_F(Building, AComponentShowsItsNewAdHocFamily) {
    FamilyInstance* desk = nullptr;
    change([&] {
        auto* family = draw(new Family(&doc));
        family->setFamilyCategoryId(OST_GenericModel);
        {
            // The box becomes a part of the family because it is drawn while this object lives.
            // The block ends before the instance is drawn, which belongs to the building.
            const FamIdSetter content(&doc, family->getId());
            addBox({0, 0, 0}, {1, 1, 1});
        }
        XYZ at;
        desk = draw(FamilyInstance::create(&doc, at.data(), draw(family->createSymbol())->getId()));
    });
    EXPECT_NEAR(boxOf(desk).getMax().x, 1, 1e-9);
    change([&] {
        // With an existing instance passed, the new family takes the place of its old one, and no
        // further component is made.
        ASSERT_EQ(module()->beginEditingAdHocFamily(&doc, OST_GenericModel, desk), Err_Success);
        addBox({2, 2, 0}, {5, 3, 1});
    });
    ASSERT_EQ(module()->finishEditingAdHocFamily(&doc), Err_Success);
    claimReport("refers to: ");
    EXPECT_NEAR(boxOf(desk).getMax().x, 5, 1e-9);
    // The new box alone has 3. With the old 1 x 1 x 1 box still there, it would be 4.
    EXPECT_NEAR(volumeOfAll(desk), 3, 1e-9);
}

// The family was made for one side. The failure's resolution gives the mirrored component its own family, in which it
// keeps its position.
TEST_F(Building, AMirroredAdHocComponentGetsItsOwnFamily) {
    change([&] {
        ASSERT_EQ(module()->beginEditingAdHocFamily(&doc, OST_GenericModel, nullptr), Err_Success);
        // The two boxes form an L with unequal legs, so the mirrored outline differs from the
        // drawn one. Their volume is 3 + 3 = 6.
        addBox({2, 2, 0}, {5, 3, 1});
        addBox({2, 3, 0}, {3, 6, 1});
    });
    ASSERT_EQ(module()->finishEditingAdHocFamily(&doc), Err_Success);
    claimReport("refers to: ");
    FamilyInstance* instance = nullptr;
    for (ElementId id : doc.getAllElementIds())
        if (auto* found = doc.getElementAs<FamilyInstance>(id))
            instance = found;
    ASSERT_TRUE(instance);
    // Mirrors at the plane x = 0, which takes the extent in X from 2..5 to -5..-2 and leaves Y and
    // Z alone.
    change([&] { EXPECT_EQ(mirrorElements(&doc, {instance->getId()}, Plane({1, 0, 0}, {0, 0, 0})), Err_Success); });
    const ADocWarnings::List warnings = doc.getDocWarnings()->getWarnings();
    ASSERT_EQ(warnings.size(), 1u);
    const Owner<FailureMessage> warning(warnings[0]->createBasicFailureMessage(&doc, false));
    ASSERT_FALSE(warning->getResolutions().empty());
    // The resolution changes elements, so it is run inside a change. The warning has to be gone
    // afterwards.
    change([&] { EXPECT_EQ(warning->getResolutions()[0].resolution->execute(&doc), Err_Success); });
    EXPECT_TRUE(doc.getDocWarnings()->getWarnings().empty());
    // Both distances are added, so one comparison covers both corners of the box.
    EXPECT_LT(vecDist(boxOf(instance).getMin(), {-5, 2, 0}) + vecDist(boxOf(instance).getMax(), {-2, 6, 1}), 1e-9);
    EXPECT_NEAR(volumeOfAll(instance), 6, 1e-9);
    std::set<std::string> names;
    const std::vector<ElementId> families = doc.getElementTable().getIds(Family::s_GetARunTimeClass());
    for (ElementId id : families)
        names.insert(doc.getElementAs<Family>(id)->getName().c_str());
    // A set drops duplicates, so equal sizes mean that no two families share a name.
    EXPECT_EQ(names.size(), families.size());
}

}  // namespace
