// Components of older documents keep their tags, positions and appearance.
#include "Annora/IndependentTag.h"
#include "Family/FamilyElemIPFRef.h"
#include "Gathra/ElementGroup.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "TovelDB/Views/DBView.h"
#include "UpgradeRows.h"
#include "tests/Authoring/Building.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/ColumnFamily.h"

namespace {

// Checks that placed family instances survive the opening of older documents, and that damaged
// ones are repaired or removed. Some tests turn the project into an OldDocument, optionally
// rewrite its stored text, and inspect what open returns. Others give expectUpgrades a table whose
// entries hold the name of an upgrade, a step that damages the live document, and a check of the
// opened one. Instances keep their ids, so pointers into the live document are used to find their
// counterparts.
struct OldInstances : FurnishedProject {
    void TearDown() override {}  // the tests leave damaged elements behind
    // The instance belongs to the live document and only lends its id, so it must still exist
    // there when a check runs. The result is null if opening removed the counterpart, which some
    // checks expect.
    static const FamilyInstance* get(const ADocument& in, const FamilyInstance* instance) {
        return in.getElementAs<FamilyInstance>(instance->getId());
    }
};

// The tag was stored in the door, in the door's coordinates. A tag for doors takes precedence over a tag for all
// categories.
TEST_F(OldInstances, OldDoorsGetTagsInEachPlan) {
    const FamilySymbol* doorType = addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1});
    const DBView* plan = nullptr;
    const VWall* wall = nullptr;
    change([&] {
        wall = addWall({0, 0, 0}, {9, 0, 0}, addLayers(0.3));
        plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
    });
    const FamilyInstance* doors[] = {placeIn(doorType, {2, 0, 0}, wall), placeIn(doorType, {5, 0, 0}, wall)};
    // The order matters. The tag for all categories is the only default in the first pass and
    // remains set in the second, where the door tag has to win over it. In reverse order, the
    // second pass would find the door tag again and fail.
    for (const ElementId category : {OST_MultiCategoryTags, getTagForCategory(OST_Doors)}) {
        const FamilySymbol* tagType = addFamily("Tag", category, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 1}); });
        change([&] { getSymbolIdMgrForWrite(&doc)->setDefFamilySymId(category, tagType->getId()); });
        OldDocument old(doc, 225);
        // This must match the beginning of the stored instance exactly, including its "@v" value,
        // or there is nothing to replace. The replacement repeats it and appends the old tag
        // fields.
        const std::string today = "\"@class\":\"FamilyInstance\",\"@v\":34,";
        old.rewrite(doors[0]->getId(), today, today + "\"m_planTagOrig\":[0.25,0.5,0],\"m_planTagOrigInited\":true,");
        const ADocument* opened = old.open();
        const auto tags = opened->getElementTable().getIds(IndependentTag::s_GetARunTimeClass());
        // Only the first door was given a stored tag, so the second must not get one.
        ASSERT_EQ(tags.size(), 1u);
        const auto* tag = opened->getElementAs<IndependentTag>(tags[0]);
        EXPECT_EQ(tag->getOwnerDBViewId(), plan->getId());
        EXPECT_EQ(tag->getTypeId(), tagType->getId());
        // The stored point is relative to the door, so the door's transform has to take it to the
        // position in the project.
        EXPECT_TRUE(vecAlmostEqual(tag->getHead(), get(*opened, doors[0])->getTrf().mapPoint({0.25, 0.5, 0})));
        old.expectDone();
    }
}

// The upgrade of columns must not make the copies identical to the first member again.
TEST_F(OldInstances, ArrayCopiesKeepTheirOwnSizesAfterUpgrading) {
    const FamilySymbol* post = ColumnFamily().load(&doc);
    // The width is an instance parameter with a default of 2, which is what allows one member of
    // the array to differ from another.
    const FamilySymbol* deskType = addFamily("Desk", OST_Furniture, [&](Family* family) {
        family->addUserParam(FURNITURE_WIDTH, 2.0);
        family->getDefaultParamsForWrite()->setInstanceParam(FURNITURE_WIDTH, true);
        addBlock({0, 0, 0}, {2, 1, 1});
    });
    const FamilyInstance* desk = place(deskType, {3, 2, 0});
    BaseArray* array = nullptr;
    change([&] {
        const FamilyInstance* column = ColumnFamily::place(this, post, {0, 0, 0}, floor, addLevel(8));
        // The column shares the array with the desk, so upgrading the column concerns an array
        // whose desks have different widths.
        array = BaseArray::create(&doc, {desk->getId(), column->getId()}, Trf::translation({0, 5, 0}), 2);
    });
    // Member 1 is the copy, and element 0 in it is the desk, because the desk comes first in the
    // list given to create.
    const ElementId copy = array->getMember(1)[0];
    const DoubleParameterValue wide(3);
    // The copy becomes 3 wide while the first desk stays at 2. If opening copied the first member
    // again, the width read below would be 2.
    change([&] { EXPECT_EQ(doc.getElement(copy)->setParameterValue(FURNITURE_WIDTH, &wide), Err_Success); });
    OldDocument old(doc, 1165);
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    EXPECT_EQ(opened->getElement(copy)->getParameterValue(FURNITURE_WIDTH)->asDouble(), 3);
    old.expectDone();
}

// Bolts used to be model elements in the drawing of a joint.
TEST_F(OldInstances, DetailsMoveToTheirFamilysPlan) {
    // Produces the old state: a family that is both 2D and a model family, with a plan in it to
    // which the details can move.
    const auto makeFlat = [&](Family* family) {
        family->setIs2d(true);
        family->setIsModel(true);
        draw(new DBViewPlan(&doc, ElementId(), addLevel(0)->getId()));
    };
    const FamilySymbol* bolt = addFamily("Bolt", OST_DetailComponents, [&](Family* family) {
        makeFlat(family);
        addBlock({0, 0, 0}, {1, 1, 1});
    });
    const FamilySymbol* joint = addFamily("Joint", OST_DetailComponents, [&](Family* family) {
        makeFlat(family);
        addBlock({0, 0, 0}, {2, 2, 1});
        Arr<ElementId> bolts;
        for (XYZ at : {XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(0, 1, 0)}) {
            FamilyInstance* one = draw(FamilyInstance::create(&doc, at.data(), bolt->getId()));
            one->setVisibility(FamElemVisibility(false));
            bolts.append(one->getId());
        }
        // Two bolts are grouped and the third is left loose, so the move to the plan has to work
        // in both cases.
        ElementGroup::create(&doc, {bolts[0], bolts[1]}, "Pair");
    });
    OldDocument old(doc, 1401);
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    EXPECT_TRUE(old.opened.leftOut.empty());
    // The bolts are looked for in the joint's own document, which is reached through its family
    // and opened by GUID.
    const FamilyDocument* own = opened->getElementAs<Family>(joint->getSymbolFamilyId())->getFamilyDocument();
    ASSERT_TRUE(own);
    const ContentDocAccessorMutable access(old.opened.document.get(), own->getGUID());
    const ADocument* content = access.getContentDoc();
    int numBolts = 0;
    for (ElementId id : content->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
        ++numBolts;
        // An instance that still is a model element has no plan as its owner view, so the lookup
        // gives null.
        EXPECT_TRUE(content->getElementAs<DBViewPlan>(content->getElement(id)->getOwnerDBViewId()));
    }
    // Without this count, the loop would also pass if the bolts had been lost.
    EXPECT_EQ(numBolts, 3);
    old.expectDone();
}

TEST_F(OldInstances, DamagedInstancesAreRepairedInPlace) {
    const FamilySymbol* doorType = addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1});
    const FamilySymbol* deskType = addFamily("Desk", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 1}); });
    const FamilySymbol* headType = addFamily("Head", OST_LevelHeads, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 1}); });
    VWall *wall = nullptr, *gone = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.3);
        wall = addWall({0, 0, 0}, {9, 0, 0}, layers);
        gone = addWall({0, 5, 0}, {9, 5, 0}, layers);
    });
    // The two doors differ only in their host. The one in the wall that stays shows that the
    // upgrade does not delete inserts in general.
    const FamilyInstance *kept = placeIn(doorType, {2, 0, 0}, wall), *hostless = placeIn(doorType, {2, 5, 0}, gone);
    FamilyInstance *desk = place(deskType, {3, 2, 0}), *head = place(headType, {0, 0, 0});
    // Only the wall is taken out of the document, so its door remains without a host. The level
    // head needs no damage step, since a placed instance of that category is already what the
    // upgrade removes.
    expectUpgrades(
        doc, 606,
        {
            {"UpgradeDeleteInsertsWithInvalidHosts", [&] { doc.removeElement_(gone->getId()); },
             [&](const ADocument& opened) {
                 EXPECT_FALSE(get(opened, hostless));
                 EXPECT_TRUE(get(opened, kept));
             }},
            {"DeleteIllegalAnnotationFamInstsUpgrader", [] {},
             [&](const ADocument& opened) { EXPECT_FALSE(get(opened, head)); }},
            {"UpgradeFamInstVisibilityIfTypeIsWrong", [&] { desk->setVisibility(FamElemVisibility(false)); },
             [&](const ADocument& opened) { EXPECT_TRUE(get(opened, desk)->getVisibility().isUndefined()); }},
            {"UpgradeRemoveIrrelevantParametrizedProps",
             [&] {
                 // Binds the height to the width, although the Desk family built in this test adds
                 // neither parameter. Such a binding has to disappear while the desk itself stays.
                 auto* bindings = new ParametrizedPropsCell;
                 bindings->m_bindings[FURNITURE_HEIGHT] = FURNITURE_WIDTH;
                 desk->addCell(bindings);
             },
             [&](const ADocument& opened) { EXPECT_FALSE(PEP::isBoundAny(get(opened, desk))); }},
        });
}

// In-place families used to have one-part references, and separate values.
struct OldInPlace : Building {};

// The type and the instance are both damaged, in their references and in their parameters. A width
// added to the type and a height added to the instance must be gone after opening.
TEST_F(OldInPlace, InPlaceShelvesStayAtTheirWall) {
    const VWall* wall = nullptr;
    ElementId board;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
    FamilyInstance* shelf = drawShelf(wall, &board);
    FamilySymbol* type = shelf->getComputedSymbol();
    Family* own = type->getSymbolFamily();
    // The steps below replace reference 0 of the shelf, its type and its family, so there must be
    // exactly one.
    ASSERT_EQ(shelf->getNumRefs(), 1);
    // The dummy id and the box are taken before the damage, because the checks compare the
    // repaired shelf with them.
    const ElementId dummy = own->getDummyRefId(0);
    const Outline box = boxOf(shelf);
    const auto get = [&](const ADocument& opened) { return opened.getElementAs<FamilyInstance>(shelf->getId()); };
    expectUpgrades(
        doc, 391,
        {
            {"upgradeInplaceFamilyRefs",
             [&] {
                 // The old form splits the link: the instance and the type name the wall, and the
                 // family names the dummy. Opening must join the two ids in one FamilyElemIPFRef.
                 shelf->setFamilyRef(0, new FamilyElemRef(wall->getId()));
                 type->setFamilyRef(0, new FamilyElemRef(wall->getId()));
                 own->setDummyRef(0, new FamilyElemRef(dummy));
             },
             [&](const ADocument& opened) {
                 const auto* ref = asKindOf<const FamilyElemIPFRef>(get(opened)->getFamilyRef(0));
                 ASSERT_TRUE(ref);
                 EXPECT_EQ(ref->getRefId(), wall->getId());
                 EXPECT_EQ(ref->getOtherElemId(), dummy);
                 // The wall reference could be right and the shelf still be displaced, so both
                 // corners of its box are compared too.
                 EXPECT_TRUE(vecAlmostEqual(boxOf(get(opened)).getMin(), box.getMin()) &&
                             vecAlmostEqual(boxOf(get(opened)).getMax(), box.getMax()));
             }},
            {"CorrectParamTypnessInFamSyms",
             [&] { type->getParamsForWrite()->addParam(&doc, FURNITURE_WIDTH, ParamStorage(2.0)); },
             [&](const ADocument& opened) {
                 EXPECT_FALSE(get(opened)->getComputedSymbol()->getParams().lookup(FURNITURE_WIDTH));
             }},
            {"RemoveTypeParamsFromInstances",
             [&] { shelf->getInstanceParamsForWrite()->addParam(&doc, FURNITURE_HEIGHT, ParamStorage(2.0)); },
             [&](const ADocument& opened) { EXPECT_FALSE(get(opened)->getInstanceParams().lookup(FURNITURE_HEIGHT)); }},
        });
}

}  // namespace
