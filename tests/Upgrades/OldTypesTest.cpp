// Types and families of older documents get all current data.
#include "Annora/TextNoteData.h"
#include "Kernova/Dimensions/DimensionStyle.h"
#include "Kernova/Dimensions/LeaderStyle.h"
#include "Kernova/Views/MarkTypes.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/Viewport.h"
#include "UpgradeRows.h"
#include "tests/support/BareFamily.h"

namespace {

// Elements are drawn in the current document and found again by id in the opened one, so a test
// can keep its pointers from drawing and use them for both.
struct OldTypes : FamilyProject {
    FamilySymbol* addKind(const char* name, ElementId category) {
        return addFamily(name, category, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 1}); });
    }
    // Each call makes a new parameter element, even for a name already in use. Two calls with the
    // same name therefore give two ids, which the conversion of type values relies on.
    ElementId addText(const char* name) {
        ElementId id;
        change([&] {
            auto* element = draw(new ParamElemFamily(&doc, ElementId(), false));
            auto* definition = new ParamDefString(element->getId());
            definition->setName_(name);
            element->acquireParamDef(definition);
            id = element->getId();
        });
        return id;
    }
    // The new type belongs to the same family as its master and refers to the master by id. The
    // cast is needed because getSymbolFamily gives a const family here.
    FamilySymbol* addHidden(const FamilySymbol* master) {
        FamilySymbol* type = nullptr;
        change([&] {
            type =
                draw(new FamilySymbol(const_cast<Family*>(master->getSymbolFamily()), master->getId(), false, false));
        });
        return type;
    }
    template <class T>
    static const T* get(const ADocument& in, const T* element) {
        return in.getElementAs<T>(element->getId());
    }
    // An element without the parameter gives an empty storage, so a missing value shows up as a
    // failed comparison and not as a null access. The element itself must exist in the document,
    // as its lookup is not checked.
    static ParamStorage valueOf(const ADocument& in, const Element* element, ElementId paramId) {
        const Owner<ParameterValue> value = get(in, element)->getParameterValue(paramId);
        return value ? value->asStorage() : ParamStorage();
    }
};

TEST_F(OldTypes, OldTypeValuesAreConverted) {
    FamilySymbol* desk = addKind("Desk", OST_Furniture);
    FamilySymbol* door = addKind("M_exterior door", OST_Doors);
    FamilySymbol* gate = addKind("Gate", OST_Doors);
    FamilySymbol* tag = addKind("Tag", OST_RoomTags);
    // The label has an obsolete part and a current one in a single note. The note must survive the
    // upgrade, since one of its parts is still valid.
    FamilySymbol* label = addFamily("Label", OST_MEPSpaceTags, [&](Family*) {
        ParamFormatting gone, number;
        gone.m_paramId = ROOM_ACTUAL_OTHER_LOAD_PARAM_OBSOLETE;
        number.m_paramId = ROOM_NUMBER;
        draw(new TagNote(&doc))->setParamFormattingArr({gone, number});
    });
    // Both "Finish" parameters have the same name but different ids: one will be known to the
    // family, the other only to its type.
    const ElementId ofFamily = addText("Finish"), ofType = addText("Finish"), operation = addText("Operation");
    // Each row names an upgrade, then gives a function that prepares the current document and one
    // that checks the opened document. The rows share the types drawn above, so a change made for
    // one row is also present for the others.
    expectUpgrades(
        doc, 63,
        {
            {"FixParamsInFamilySymbols",
             [&] {
                 // The family knows the parameter by one id with the default "none", and the type
                 // has "oak" under the other id. After the upgrade the type must have "oak" under
                 // the family's id, and nothing under its own.
                 desk->getSymbolFamily()->getDefaultParamsForWrite()->addParam(&doc, ofFamily,
                                                                               ParamStorage(AString("none")));
                 desk->getParamsForWrite()->addParam(&doc, ofType, ParamStorage(AString("oak")));
             },
             [&](const ADocument& opened) {
                 const FamilyParams& params = get(opened, desk)->getParams();
                 ParamStorage value;
                 EXPECT_FALSE(params.lookup(ofType));
                 EXPECT_EQ(params.getParam_(ofFamily, &value), Err_Success);
                 EXPECT_EQ(value, ParamStorage(AString("oak")));
             }},
            {"UpgradeRemoveOldIFCParams",
             [&] {
                 // The door has only the text parameter, whose value must move to
                 // DOOR_OPERATION_TYPE. The gate already has a value there, so "Slide" must not be
                 // overwritten, and its text parameter stays as it was.
                 door->addParamAString(operation, "Swing");
                 gate->addParamAString(operation, "By the porter");
                 gate->addParamAString(DOOR_OPERATION_TYPE, "Slide");
             },
             [&](const ADocument& opened) {
                 EXPECT_EQ(valueOf(opened, door, DOOR_OPERATION_TYPE), ParamStorage(AString("Swing")));
                 EXPECT_FALSE(get(opened, door)->getAStringParams().getParam(operation));
                 EXPECT_EQ(valueOf(opened, gate, DOOR_OPERATION_TYPE), ParamStorage(AString("Slide")));
                 EXPECT_EQ(valueOf(opened, gate, operation), ParamStorage(AString("By the porter")));
             }},
            {"setExteriorDoorFunctionValue", [] {},
             [&](const ADocument& opened) { EXPECT_EQ(valueOf(opened, door, FUNCTION_PARAM), ParamStorage(1)); }},
            {"upgradeTextAttrAndTagsToHaveLeaderStyleParam",
             [&] {
                 // Loose arrow values on the tag type are to become a LeaderStyle that the type
                 // refers to through LEADER_ARROWHEAD. The size of 0.01 must reappear on that
                 // style, and ARROW_TYPE must be gone from the tag type.
                 tag->addParamInt(ARROW_TYPE, 2);
                 tag->addParamDouble(ARROW_SIZE, 0.01);
             },
             [&](const ADocument& opened) {
                 const auto* style =
                     opened.getElementAs<LeaderStyle>(valueOf(opened, tag, LEADER_ARROWHEAD).getElemId());
                 ASSERT_TRUE(style);
                 EXPECT_TRUE(style->looksLike(8, false, 0.01, 1.570796326794895));
                 EXPECT_EQ(valueOf(opened, style, ARROW_SIZE), ParamStorage(0.01));
                 EXPECT_EQ(valueOf(opened, style, LEADER_ARROW_WIDTH), ParamStorage(1.570796326794895));
                 EXPECT_FALSE(get(opened, tag)->getIntParams().getParam(ARROW_TYPE));
             }},
            {"upgradeSpaceActualLoadsRemoveTagLabel", [] {},
             [&](const ADocument& opened) { ASSERT_EQ(get(opened, label)->getTagNotes().size(), 1); }},
        });
}

// Labels are recreated from those in their families.
TEST_F(OldTypes, OldTagTypesDropObsoleteParameters) {
    // The floor and window rows use these two in opposite directions: a floor tag goes from the
    // first to the second, a window tag from the second to the first. The category therefore
    // decides which of them is kept.
    constexpr ElementId kDefaultThickness{-1001557}, kFoundationThickness{-1001902};
    // A row lists the label's parameters before and after opening. An obsolete parameter beside a
    // valid one is just dropped, as in "Load". Where nothing would be left, as in "Zone" and
    // "Loads", a single ROOM_NUMBER takes the place of the whole label, however many parts it had.
    struct Row {
        const char* name;
        ElementId category;
        std::vector<ElementId> old, now;
        const FamilySymbol* type = nullptr;
    } rows[] = {
        {"Zone", OST_RoomTags, {ROOM_ZONE_PARAM_OBSOLETE}, {ROOM_NUMBER}},
        {"Load", OST_MEPSpaceTags, {ROOM_ACTUAL_OTHER_LOAD_PARAM_OBSOLETE, ROOM_NAME}, {ROOM_NAME}},
        {"Loads",
         OST_MEPSpaceTags,
         {ROOM_ACTUAL_MECHANICAL_LOAD_PARAM_OBSOLETE, ROOM_ACTUAL_OTHER_LOAD_PARAM_OBSOLETE},
         {ROOM_NUMBER}},
        {"Floor", OST_FloorTags, {kDefaultThickness}, {kFoundationThickness}},
        {"Window", OST_WindowTags, {kFoundationThickness}, {kDefaultThickness}},
    };
    // The rows are taken by reference because each one stores its type for the checks after
    // opening.
    for (Row& row : rows)
        row.type = addFamily(row.name, row.category, [&](Family* family) {
            family->setIs2d(true);
            Arr<ParamFormatting> label;
            for (ElementId id : row.old)
                label.append(ParamFormatting{id, "", "", {}});
            draw(new TagNote(&doc))->setParamFormattingArr(label);
        });
    OldDocument old(doc, 400);
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    for (const Row& row : rows) {
        // This has to stop the test on failure, as the first note is accessed right below.
        ASSERT_EQ(get(*opened, row.type)->getTagNotes().size(), 1) << row.name;
        std::vector<ElementId> shown;
        for (const ParamFormatting& part : get(*opened, row.type)->getTagNotes()[0]->getParamFormattingArr())
            shown.push_back(part.m_paramId);
        EXPECT_EQ(shown, row.now) << row.name;
    }
    old.expectDone();
}

TEST_F(OldTypes, UnneededHiddenTypesAreDeleted) {
    FamilySymbol* desk = addKind("Desk", OST_Furniture);
    FamilySymbol* lost = addKind("Lost", OST_Furniture);
    FamilyInstance* placed = place(desk, {0, 0, 0});
    // The first two hidden types have the desk as their master and differ only in whether an
    // instance will use them. The third starts in the family of "Lost" and is moved to the desk's
    // family later, so that its master belongs to a different family.
    FamilySymbol *used = addHidden(desk), *unused = addHidden(desk), *deviant = addHidden(lost);
    FamilyInstance* ofDeviant = place(desk, {5, 0, 0});
    // The id is taken while the family still exists, because a later step removes that family.
    const ElementId lostFamily = lost->getSymbolFamilyId();
    expectUpgrades(
        doc, 425,
        {
            {"DeleteChildlessSlaveFamSyms", [&] { placed->getInstanceInfoForWrite().setSymbolId(used->getId()); },
             [&](const ADocument& opened) {
                 EXPECT_TRUE(get(opened, used));
                 EXPECT_FALSE(get(opened, unused));
             }},
            {"DeleteDeviantSlaveFamSyms",
             [&] {
                 // An instance uses this type, so lack of use cannot be the reason for its
                 // deletion. What must count is that its family is now the desk's while its master
                 // is still a type of "Lost".
                 ofDeviant->getInstanceInfoForWrite().setSymbolId(deviant->getId());
                 deviant->setFamily(desk->getSymbolFamilyId());
             },
             [&](const ADocument& opened) { EXPECT_FALSE(get(opened, deviant)); }},
            {"CheckFamSymFamilyUpgrader", [&] { doc.removeElement_(lostFamily); },
             [&](const ADocument& opened) { EXPECT_FALSE(get(opened, lost)); }},
        });
    ReportSinks::clear();  // each upgrade reports a type without a family
}

// Of several families with exactly the same name, the last one keeps it.
TEST_F(OldTypes, FamiliesWithEqualNamesAreRenamed) {
    const FamilySymbol* kinds[] = {addKind("Desk", OST_Furniture), addKind("Chair", OST_Furniture),
                                   addKind("Stool", OST_Furniture)};
    expectUpgrades(doc, OldDocument::kLastNumber,
                   {
                       {"MakeFamilyNamesUniqueUpgrader",
                        [&] {
                            // The families are drawn under different names and get the same one
                            // only here, for the old document.
                            for (const FamilySymbol* kind : kinds)
                                const_cast<Family*>(kind->getSymbolFamily())->setName("Desk");
                        },
                        [&](const ADocument& opened) {
                            // Numbers are given in the order of drawing: the first two become
                            // "Desk 1" and "Desk 2", and the third stays "Desk".
                            const char* expected[] = {"Desk 1", "Desk 2", "Desk"};
                            for (int i = 0; i < 3; ++i)
                                EXPECT_EQ(get(opened, kinds[i])->getSymbolFamily()->getName(), expected[i]);
                        }},
                   });
}

TEST_F(OldTypes, DimensionTypesKeepAnArrowhead) {
    LeaderStyle* arrow = nullptr;
    change([&] {
        // The dimension style refers to this arrow, so the upgrade has to keep the element and
        // change its tick type from None to Replacement. Deleting it would leave LEADER_ARROWHEAD
        // without a target.
        arrow = draw(new LeaderStyle(&doc, "Arrow"));
        arrow->setTickType(TickType::None);
        draw(new DimensionStyle(&doc))->addParamElementId(LEADER_ARROWHEAD, arrow->getId());
    });
    expectUpgrades(doc, 237,
                   {
                       {"upgradeLeaderStylesRemoveTickTypeNone", [] {},
                        [&](const ADocument& opened) {
                            ASSERT_TRUE(get(opened, arrow));
                            EXPECT_EQ(get(opened, arrow)->getTickType(), TickType::Replacement);
                        }},
                   });
}

// This test uses a family document of its own instead of the project of the fixture, because the
// styles have to end up in the family that owns the document.
TEST(OldFamilyDocument, OldFamilyDocumentOwnsItsDimensionStyles) {
    ADocument desk;
    const Family* family = nullptr;
    Element *dimensions = nullptr, *arrow = nullptr;
    EXPECT_EQ(World::changeIn(&desk,
                              [&] {
                                  family = startBareFamily(&desk);
                                  Drawing drawing(&desk);
                                  // While this object lives, new elements get no family. It must
                                  // come after the family is started and before the styles are
                                  // drawn. The assertion below makes sure that the styles really
                                  // begin outside the family.
                                  const FamIdSetter ofNone(&desk, ElementId());
                                  arrow = drawing.draw(new LeaderStyle(&desk, "Arrow"));
                                  dimensions = drawing.draw(new DimensionStyle(&desk));
                                  dimensions->addParamElementId(LEADER_ARROWHEAD, arrow->getId());
                              }),
              Err_Success);
    ASSERT_FALSE(dimensions->isInAFamily());
    OldDocument old(desk, 237);
    const ADocument* opened = old.open();
    // Opening is expected to report this, and the report is claimed so that it counts as expected.
    EXPECT_TRUE(claimReport("No UnitsElem"));
    ASSERT_TRUE(opened);
    for (const Element* style : {dimensions, arrow}) {
        ASSERT_TRUE(opened->getElement(style->getId()));
        // Ownership is checked from both sides: the style names the family, and the family lists
        // the style among its contents.
        EXPECT_EQ(opened->getElement(style->getId())->getFamilyId(), family->getId());
        EXPECT_TRUE(opened->getOwnerFamilyBase()->containsElementId(style->getId()));
    }
    old.expectDone();
}

TEST_F(OldTypes, OldViewportsGetLabelTypes) {
    const FamilySymbol* title = addKind("View title", OST_ViewportLabel);
    Viewport* viewport = nullptr;
    // The viewport is drawn without a view or a type, so the type found after opening must come
    // from the upgrade.
    change([&] { viewport = draw(new Viewport(&doc, ElementId(), ElementId())); });
    expectUpgrades(doc, 63,
                   {
                       {"upgradeViewportAttrAndTags", [] {},
                        [&](const ADocument& opened) {
                            const auto* type =
                                opened.getElementAs<ViewportAttributes>(get(opened, viewport)->getTypeId());
                            ASSERT_TRUE(type);
                            // The only label type in the project was drawn above, and the new
                            // viewport type has to pick it up.
                            EXPECT_EQ(type->getLabelTypeId(), title->getId());
                            AString name;
                            EXPECT_EQ(type->getName(&name), "Viewport 1");
                        }},
                   });
}

// Damaged families that contain each other must be searched for filled regions only once.
TEST_F(OldTypes, MutuallyNestedDetailFamiliesOpen) {
    Family* details[2] = {};
    const FamilySymbol* detail = nullptr;
    const FamilySymbol* cabinet = addFamily("Cabinet", OST_Furniture, [&](Family*) {
        addBlock({0, 0, 0}, {1, 1, 1});
        for (Family*& nested : details) {
            nested = draw(new Family(&doc));
            // The array decays to a pointer to its first element, so the comparison holds only in
            // the first round: that family becomes "Hinge", the next one "Screw".
            nested->setName(&nested == details ? "Hinge" : "Screw");
            nested->setFamilyCategoryId(OST_DetailComponents);
            nested->setIs2d(true);
            nested->setIsModel(true);
        }
        detail = draw(details[0]->createSymbol());
    });
    {
        const ADocument::LoadingScope unnoticed(&doc);
        // Each family gets the other's id: 0 receives 1, and 1 receives 0. A search that follows
        // contents without remembering what it has visited would never end.
        for (int i : {0, 1})
            details[i]->getContentsForWrite()->insert(details[1 - i]->getId());
    }
    OldDocument old(doc, 852);
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    // The cabinet holds both families, so a search of its contents runs into the cycle. It must
    // still be there afterwards.
    EXPECT_TRUE(get(*opened, cabinet));
    ReportSinks::clear();  // repairs are reported
}

}  // namespace
