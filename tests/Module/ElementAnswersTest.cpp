// Queries of other modules on walls, their doors, and in-place families.
#include "Kernova/Datums/Ref.h"
#include "Module/UserAnswer.h"
#include "Module/UserInterfaceHooks.h"
#include "Placement/SnapReferences.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Views/DBView.h"
#include "Wallix/WallCutoutGStep.h"
#include "tests/Instances/DoorWorld.h"

namespace {

using IdSet = kvo::Set<ElementId>;

// Two doors in a wall.
struct ElementAnswersTest : DoorWorld {
    // One shared object answers the queries of all the tests here.
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    VWall* wall = nullptr;
    FamilyInstance* doors[2] = {};

    ElementAnswersTest() {
        // The wall runs along x at y = 5 and has to exist before the doors, which are placed in it
        // at x = 3 and x = 7.
        change([&] { wall = addWall({0, 5, 0}, {10, 5, 0}); });
        doors[0] = place({3, 5, 0}, wall);
        doors[1] = place({7, 5, 0}, wall);
    }
    // The computed symbol of the first door, which is the type that the queries below are expected
    // to return.
    ElementId typeId() const { return doors[0]->getComputedSymbol()->getId(); }
};

TEST_F(ElementAnswersTest, DoorsAreDimensionedInPlansByCentresOrSides) {
    DBViewPlan* plan = nullptr;
    change([&] {
        plan = draw(new DBViewPlan(&doc, ElementId(), level->getId()));
        // Cuts the plan at a height of 1, which passes through the doors, as they are 2.1 high.
        plan->setCutPlaneOffset(1);
    });
    // Centres give one reference per door, two in all; sides give two per door, four in all.
    for (const bool middlesOnly : {true, false}) {
        OwnerArr<SegInPlaneRef> refs;
        ASSERT_EQ(module->getInsertReferenceFacesInView(plan, wall, middlesOnly, {0, 1, 0}, &refs), Err_Success);
        // Sets make the order of the answers irrelevant but hide repeated ones, which is why the
        // number of references is checked separately.
        std::set<std::pair<ElementId, int>> found, expected;
        for (const SegInPlaneRef* ref : refs)
            found.emplace(ref->getElementId(), ref->getGeomRef(0)->getGeomTag());
        for (const FamilyInstance* door : doors)
            for (const int face : middlesOnly ? std::vector<int>{1} : std::vector<int>{0, 2})
                expected.emplace(door->getId(), door->getComputedSymbol()->getRefFaceId(face));
        EXPECT_EQ(found, expected);
        EXPECT_EQ(refs.size(), int(expected.size())) << "each once";
    }
    OwnerArr<SegInPlaneRef> refs;
    // The direction is now the one in which the wall runs. The call still succeeds, but with an
    // empty list.
    EXPECT_EQ(module->getInsertReferenceFacesInView(plan, wall, true, {1, 0, 0}, &refs), Err_Success);
    EXPECT_TRUE(refs.empty()) << "nothing to measure across the wall";
}

TEST_F(ElementAnswersTest, CentresOfWallsAndInstancesAreCentreReferences) {
    GeomRef middle;
    ASSERT_EQ(getCenterReference(doors[0], 0, &middle), Err_Success);
    EXPECT_TRUE(module->isWallCenterReference(&doc, middle));
    // Face 0 is a side of the door, not its centre, and must be refused although it belongs to the
    // same instance.
    EXPECT_FALSE(module->isWallCenterReference(
        &doc, GeomRef(doors[0]->getId(), doors[0]->getComputedSymbol()->getRefFaceId(0), true)));
    EXPECT_TRUE(module->isWallCenterReference(&doc, GeomRef(wall->getId(), wall->getCenterFaceId_())));
    // The same pair of checks for the wall itself: its centre face counts, its end face does not.
    EXPECT_FALSE(module->isWallCenterReference(&doc, GeomRef(wall->getId(), wall->getEndFace_(0)->getTag())));
}

TEST_F(ElementAnswersTest, CopyingIntoFamiliesDependsOnTheElementKind) {
    const DBViewPlan* plan = nullptr;
    change([&] { plan = draw(new DBViewPlan(&doc, ElementId(), level->getId())); });
    // The door type is like a family but cannot be copied by itself, the plan is neither, and a
    // null element gets no for every answer.
    const struct {
        const Element* element;
        bool canBeCopied, isFamilyLike, isDoor;
    } rows[] = {{wall, true, false, false},
                {doors[0], true, true, true},
                {doors[0]->getComputedSymbol(), false, true, false},
                {plan, false, false, false},
                {nullptr, false, false, false}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.element ? row.element->getClassName() : "nothing");
        // Starts with a fresh value, so the comparison below proves that the call resets it, also
        // when the answer is no.
        GUIDvalue failure = GUIDvalue::createNew();
        EXPECT_EQ(module->canCopyElementIntoFamily(row.element, &failure), row.canBeCopied);
        EXPECT_EQ(failure, GUIDvalue());
        EXPECT_EQ(module->isFamilyLikeElement(row.element), row.isFamilyLike);
        EXPECT_EQ(module->isFamilyInstanceOfCategory(row.element, OST_Doors), row.isDoor);
    }
    IdSet ids{wall->getId(), doors[0]->getId(), typeId()};
    // Of the wall, a door and its type, just the type is related. The removal below takes out both
    // the door and its type and leaves the wall.
    EXPECT_EQ(module->collectRelatedElementIds(&doc, ids), IdSet{typeId()});
    module->removeDimensionTypeWarningAndInstanceIds(&doc, &ids);
    EXPECT_EQ(ids, IdSet{wall->getId()});

    const Opening* hole = nullptr;
    change([&] {
        // A rectangle in the plane of the wall, y = 5, between the two doors.
        const XYZ corners[] = {{4.5, 5, 1}, {5.5, 5, 1}, {5.5, 5, 2}, {4.5, 5, 2}};
        hole = Opening::create(&doc, wall->getId(),
                               addSketch(addSketchPlane(addPlane(1, 5)), {std::begin(corners), std::end(corners)}));
    });
    const ElementId sketch = hole->getSketchId(), line = hole->getSketch()->getCurveElemId(0);
    // Given without its opening, the sketch is left out and its line is returned. With the opening
    // in the set both are returned, but not the opening itself.
    EXPECT_EQ(module->collectRelatedElementIds(&doc, {sketch, line}), IdSet{line});
    EXPECT_EQ(module->collectRelatedElementIds(&doc, {sketch, line, hole->getId()}), (IdSet{sketch, line}));
}

TEST_F(ElementAnswersTest, InPlaceFamiliesAreSelectedWithTheirHosts) {
    Family* shelf = nullptr;
    FamilyInstance* placed = nullptr;
    RefPlane* member = nullptr;
    change([&] {
        shelf = draw(new Family(&doc));
        shelf->setInPlace(true);
        member = addPlane(0, 1);
        addNewElementToFamily(&doc, shelf, member->getId());
        // Records the wall as something the shelf refers to. That is what lets a selected wall
        // lead to the shelf below.
        shelf->updateDummyRefIds({wall->getId()});
        FamilySymbol* ofShelf = draw(shelf->createSymbol());
        XYZ origin;
        placed = draw(FamilyInstance::create(&doc, origin.data(), ofShelf->getId()));
        // These two links lead from the family to its symbol and on to the placed instance, so
        // they can be set only after both exist.
        ofShelf->setOwnerInstanceId(placed->getId());
        shelf->setOwnerSymbolId(ofShelf->getId());
    });
    IdSet selection{placed->getId()}, found;
    module->collectOwnerInstancesOfInPlaceFamily(&doc, member, &selection, &found);
    EXPECT_TRUE(found.empty()) << "it is selected already";
    // The instance is no longer selected but the wall is, so the instance is now found from the
    // family's member.
    selection = {wall->getId()};
    module->collectOwnerInstancesOfInPlaceFamily(&doc, member, &selection, &found);
    EXPECT_EQ(found, IdSet{placed->getId()});

    found.clear();
    module->collectDependentInPlaceFamilies(&doc, {placed->getId(), doors[0]->getId()}, &found);
    EXPECT_TRUE(found.empty());
    // An instance without a group brings in nothing. The id of the plane serves as the group's id
    // here, and then both the family and the plane are found.
    change([&] { placed->setGroupId(member->getId()); });
    module->collectDependentInPlaceFamilies(&doc, {placed->getId()}, &found);
    EXPECT_EQ(found, (IdSet{shelf->getId(), member->getId()}));
    // Taken back so that the made-up group does not stay in the document.
    change([&] { placed->setGroupId(ElementId()); });
}

// The hooks below are lambdas without captures, so what they are told and what they answer is kept
// outside them.
AString s_asked, s_reported;
int s_answer = UserAnswer::No;

TEST_F(ElementAnswersTest, LeftoverWallCutsCanBeRemovedFromAFamily) {
    Family* shop = nullptr;
    // The doors still cut the wall when it moves into the family, so it has one leftover cut for
    // each of them.
    change([&] {
        shop = draw(new Family(&doc));
        shop->setName("Shop");
        addNewElementToFamily(&doc, shop, wall->getId());
    });
    setUIIFunInst_askTargetPositionInvalidDummy([](const AString& text) {
        s_asked = text;
        return s_answer;
    });
    setUIIFunInst_reportTargetPositionInvalidDummy([](const AString& text) { s_reported = text; });
    Arr<HostObj*> hosts;
    // Cancel gives 1 and no hosts. Yes gives 0 and hands over the wall, without removing the cuts
    // yet.
    s_answer = UserAnswer::Cancel;
    EXPECT_EQ(module->checkWallCutoutGSteps(true, &doc, shop, &hosts), 1);
    EXPECT_TRUE(hosts.empty());
    s_answer = UserAnswer::Yes;
    EXPECT_EQ(module->checkWallCutoutGSteps(true, &doc, shop, &hosts), 0);
    EXPECT_EQ(hosts, Arr<HostObj*>{wall});
    EXPECT_TRUE(s_asked.contains("[Shop] has 2 WallCutoutGStepBase GSteps:")) << s_asked;
    EXPECT_TRUE(s_asked.contains("[900 x 2100]")) << s_asked;

    // Measured after the question but before the removal, so that the difference comes from the
    // removal alone.
    const double before = volumeOf(wall);
    // Works on the hosts gathered by the call before, so no family is needed.
    EXPECT_EQ(module->checkWallCutoutGSteps(false, &doc, nullptr, &hosts), 0);
    EXPECT_EQ(s_reported, "Success (maybe)!");
    // Both door holes are filled: 2 times 0.9 wide, 2.1 high and 0.3 thick, which is 1.134.
    EXPECT_NEAR(volumeOf(wall) - before, 2 * 0.9 * 2.1 * 0.3, 1e-6);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(volumeOf(wall), before, 1e-6);
    ASSERT_TRUE(doc.getTransactions().undo());  // the wall belongs to the building again
    // The hooks are not part of the fixture and would otherwise stay in place for later tests.
    setUIIFunInst_askTargetPositionInvalidDummy(nullptr);
    setUIIFunInst_reportTargetPositionInvalidDummy(nullptr);
}

}  // namespace
