/*
 * Exercises the parameter sets of a family: a default set and one more for each row of its type
 * table. The fixture defines parameter elements in a family document and fills the sets one by
 * one, which lets a test build sets that disagree. A call then updates, replaces or synchronises
 * parameters, and the sets are read back to see what was completed, merged, renamed or left alone.
 * The later tests reach the same kind of values from outside, through FamParamAccess, which works
 * on the current type or on a list of elements.
 */
#include "Annora/TagNote.h"
#include "Kernova/FamilyContent/ImposterLight.h"
#include "Ostrel/ReportSinks.h"
#include "Parameters/FamDocXCopy.h"
#include "Parameters/FamParamAccess.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Views/MaterialElem.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/FamilyWorld.h"
#include "tests/Regeneration/LoadedBoard.h"

#include <gtest/gtest.h>

namespace {

struct FamilyParametersTest : testing::Test, FamilyWorld {
    FamilyParametersTest() {
        makeFamilyDocument();
        family->setFamilyCategoryId(OST_Furniture);
    }
    // Adds the element before completing its definition, because the id that the definition must
    // carry comes from addElement. The element then acquires def, so each call needs a ParamDef of
    // its own.
    ElementId define(ParamElem* element, const AString& name, ParamDef* def) {
        const ElementId id = doc.addElement(element);
        def->setId_(id);
        def->setName_(name);
        element->acquireParamDef(def);
        return id;
    }
    ElementId addLength(const AString& name) {
        return define(new ParamElemFamily(&doc, family->getId(), false), name,
                      new ParamDefValue(ElementId(), UnitType::Length, AllowedValues::Entered));
    }
    ElementId addText(const AString& name) {
        return define(new ParamElemFamily(&doc, family->getId(), false), name, new ParamDefString);
    }
    ElementId addShared(const AString& name, ParamDef* def) {
        return define(new ParamElemExternal(&doc, GUIDvalue("00000000-0000-0000-0000-000000000001")), name, def);
    }
    // The new row becomes the current type, so after several calls the last one added is current.
    void addRow(const AString& name) {
        family->getFamilyTypeTableForWrite()->appendOne({name, FamilyParams()}, FamilyTypeTable::MakeCurrent);
    }
    // -1: the default set
    FamilyParams& set(int row) {
        return row < 0 ? *family->getDefaultParamsForWrite() : (*family->getFamilyTypeTableForWrite())[row].m_params;
    }
    // The outcome of getParam is not checked, so a missing parameter is not told apart here; the
    // tests use lookup() where presence matters.
    ParamStorage value(int row, ElementId id) {
        ParamStorage result;
        set(row).getParam(&doc, id, &result);
        return result;
    }
    AString nameOf(ElementId id) { return getParamDef(&doc, id)->getName(); }
};

TEST_F(FamilyParametersTest, LoadingCompletesMissingParametersInEveryType) {
    // Only row 1 gets values. The default set and row 0 are to receive both parameters with a zero
    // and an empty text, not with the 2.0 and "oak" of row 1.
    const ElementId width = addLength("W1"), note = addText("N1");
    addRow("A");
    addRow("B");
    set(1).addParam(&doc, width, 2.0);
    set(1).addParam(&doc, note, "oak");
    family->updateFamilyParams(false, true, nullptr, nullptr, nullptr);
    for (int row : {-1, 0}) {
        EXPECT_EQ(value(row, width), ParamStorage(0.0));
        EXPECT_EQ(value(row, note), ParamStorage(""));
        EXPECT_EQ(set(row).getNamedParam(0), width) << "in the order of the set that had them";
    }
    EXPECT_EQ(ReportSinks::getDumpText(), "");
}

// Properties such as the instance flag must be copied, too; otherwise the whole family would lose them when that type
// becomes current.
TEST_F(FamilyParametersTest, CompletedTypesCopyFlagsAndFormulas) {
    const ElementId width = addLength("W1"), half = addLength("W2"), open = addLength("W3");
    addRow("A");
    set(-1).addParam(&doc, width, 2.0);
    set(-1).addParam(&doc, half, 1.0);
    set(-1).addParam(&doc, open, ParamStorage());  // no value yet
    set(-1).setInstanceParam(width, true);
    set(-1).setReportingParam(open, true);
    const ParameterExpression formula(width);
    EXPECT_EQ(set(-1).setExpression(half, &formula), Err_Success);
    family->updateFamilyParams(false, true, nullptr, nullptr, nullptr);
    EXPECT_TRUE(set(0).isInstanceParam(width));
    EXPECT_TRUE(set(0).isReportingParam(open));
    EXPECT_TRUE(set(0).getExpression(half));
    // The switch fills the default set from row 0, so the defaults below show what that row really
    // held.
    change([&] { EXPECT_EQ(family->setCurrentType(0), Err_Success); });
    const FamilyParams& defaults = *family->getDefaultParams();
    EXPECT_TRUE(defaults.isInstanceParam(width) && defaults.isReportingParam(open) && defaults.getExpression(half));
}

TEST_F(FamilyParametersTest, UpgradesCopyValuesExceptTextsAndReportIt) {
    const ElementId width = addLength("W1"), note = addText("N1");
    addRow("A");
    set(0).addParam(&doc, width, 2.0);
    set(0).addParam(&doc, note, "oak");
    // With the first two flags the other way round from the loading test, the default set takes
    // row 0's 2.0 instead of a zero; the text still becomes empty.
    family->updateFamilyParams(true, false, nullptr, nullptr, nullptr);
    EXPECT_EQ(value(-1, width), ParamStorage(2.0));
    EXPECT_EQ(value(-1, note), ParamStorage(""));
    const AString dump = ReportSinks::getDumpText();
    EXPECT_TRUE(dump.contains("--- BEGIN Family parameterset inconsistencies in 'Door'")) << dump.c_str();
    EXPECT_TRUE(dump.contains("Adding missing param to type '<Default>': W1 [")) << dump.c_str();
    EXPECT_TRUE(dump.contains("--- END Family parameterset inconsistencies")) << dump.c_str();
}

// "Width" is also the name of the category's own parameter.
TEST_F(FamilyParametersTest, ClashesWithBuiltInParametersAreMergedOrRenamed) {
    const ElementId width = addLength("Width");
    set(-1).addParam(&doc, width, 2.0);
    // Both parameters are lengths, so the user's is merged: its 2.0 moves to FURNITURE_WIDTH and
    // its element is deleted.
    family->updateFamilyParams(false, false, nullptr, nullptr, nullptr);
    EXPECT_EQ(value(-1, FURNITURE_WIDTH), ParamStorage(2.0));
    EXPECT_FALSE(set(-1).lookup(width));
    EXPECT_EQ(doc.getElement(width), nullptr);

    const ElementId text = addText("Width"), first = addLength("Height"), second = addLength("Height");
    set(-1).addParam(&doc, text, "wide", 1);
    set(-1).addParam(&doc, first, 1.0, 1);
    set(-1).addParam(&doc, second, 2.0, 1);
    family->updateFamilyParams(false, false, nullptr, nullptr, nullptr);
    EXPECT_EQ(nameOf(text), "Width_x") << "another kind of value";
    // Which Height is handled first is left open, so both results are accepted. The second gets
    // another x because Height_x is taken by then.
    EXPECT_TRUE((nameOf(first) == "Height_x" && nameOf(second) == "Height_xx") ||
                (nameOf(second) == "Height_x" && nameOf(first) == "Height_xx"))
        << nameOf(first).c_str() << " " << nameOf(second).c_str();
}

TEST_F(FamilyParametersTest, SharedParametersKeepClashingNamesWithAWarning) {
    const ElementId shared = addShared("Width", new ParamDefString);
    set(-1).addParam(&doc, shared, "wide", 1);
    change([&] { family->updateFamilyParams(true, false, nullptr, nullptr, nullptr); });
    // A family parameter would have become Width_x, as above; a shared one keeps its name, and the
    // clash is shown as a single warning.
    EXPECT_EQ(nameOf(shared), "Width");
    EXPECT_EQ(doc.getFailures()->getShown().size(), 1u);
}

// Deleting a parameter that a type still uses would lose that type's value.
TEST_F(FamilyParametersTest, ParameterIsKeptWhileATypeStillNeedsIt) {
    const ElementId width = addLength("Width");
    addRow("A");
    set(-1).addParam(&doc, width, 2.0);
    set(0).addParam(&doc, width, 3.0);
    set(0).addParam(&doc, FURNITURE_WIDTH, 4.0, 1);
    // The default set can be changed over, but row 0 already has a FURNITURE_WIDTH of its own, so
    // its 3.0 stays under the old id and the call returns 1.
    EXPECT_EQ(family->replaceParam(width, FURNITURE_WIDTH), 1);
    EXPECT_TRUE(claimReport("Error calling FamilyParams::replaceParam"));
    EXPECT_EQ(value(-1, FURNITURE_WIDTH), ParamStorage(2.0));
    EXPECT_EQ(value(0, width), ParamStorage(3.0));

    set(-1).replaceParamImpl(&doc, FURNITURE_WIDTH, width);
    // The default set uses the user's parameter again, so the update meets the same clash of
    // names. It must not delete the element that row 0 still refers to.
    family->updateFamilyParams(false, false, nullptr, nullptr, nullptr);
    EXPECT_TRUE(claimReport("Error calling FamilyParams::replaceParam"));
    EXPECT_NE(doc.getElement(width), nullptr);
}

TEST_F(FamilyParametersTest, ReplacingAParameterRequiresTheSameValueType) {
    const ElementId width = addLength("W1"), note = addText("N1");
    set(-1).addParam(&doc, width, 2.0);
    // A failed replacement must leave the set as it was: first the source is a length and the
    // target a text, then the target id has no definition at all.
    EXPECT_EQ(family->replaceParam(width, note), 1);
    EXPECT_TRUE(claimReport("Storage type mismatch"));
    EXPECT_EQ(family->replaceParam(width, ElementId(99999)), 1);
    EXPECT_TRUE(claimReport("Missing ParamDef"));
    EXPECT_TRUE(set(-1).lookup(width));
}

TEST_F(FamilyParametersTest, WorkPlaneBasedFamiliesHaveADefaultElevation) {
    family->setWorkPlaneBased(true);
    EXPECT_NEAR(value(-1, FAMILY_WPB_DEFAULT_ELEVATION).getDbl(), 3.28084, 1e-5);
    // Clearing the flag takes the parameter out of the default set again, so it is there only for
    // work plane based families.
    family->setWorkPlaneBased(false);
    EXPECT_FALSE(set(-1).lookup(FAMILY_WPB_DEFAULT_ELEVATION));
}

// Otherwise the types would show two widths, one of them empty.
TEST_F(FamilyParametersTest, FurnitureMadeAWindowUsesTheWindowWidth) {
    const ElementId width = addLength("Width");
    set(-1).addParam(&doc, width, 2.0);
    // Changing the category does the merging itself; no call of updateFamilyParams is needed.
    family->setFamilyCategoryIdForAPI_(OST_Windows);
    EXPECT_EQ(value(-1, WINDOW_WIDTH), ParamStorage(2.0));
    EXPECT_FALSE(set(-1).lookup(width));
}

// The old category's parameter becomes a user parameter, and is renamed if the new category uses its name.
TEST_F(FamilyParametersTest, ParametersMissingInTheNewCategoryAreRenamed) {
    set(-1).addParam(&doc, FURNITURE_WIDTH, 2.0);
    family->setFamilyCategoryIdForAPI_(OST_Windows);
    EXPECT_FALSE(set(-1).lookup(FURNITURE_WIDTH));
    ElementId width;
    ASSERT_TRUE(set(-1).lookup(&doc, "Width_x", &width));
    EXPECT_EQ(value(-1, width), ParamStorage(2.0));
}

TEST_F(FamilyParametersTest, TheHostTypeIsShownAsHostingBehaviour) {
    // Pairs of host type and expected behaviour. The numbers differ between the two: 3 gives 4, 5
    // gives 2, and both 0 and 4 give 0.
    for (auto [hostType, behavior] : {std::pair{0, 0}, {1, 1}, {3, 4}, {4, 0}, {5, 2}, {6, 3}, {7, 5}}) {
        family->updateDummyRefTypeId(hostType);
        EXPECT_EQ(family->getParameterValue(FAMILY_HOSTING_BEHAVIOR)->asInteger(), behavior) << hostType;
    }
    Arr<ElementId> ids;
    family->listParams(&ids);
    EXPECT_TRUE(ids.contains(FAMILY_HOSTING_BEHAVIOR));
    // The last turn of the loop left host type 7, which gave 5, so the 0 comes from the family
    // being 2D.
    family->setIs2d(true);
    EXPECT_EQ(family->getParameterValue(FAMILY_HOSTING_BEHAVIOR)->asInteger(), 0);
}

TEST_F(FamilyParametersTest, InPlaceFamilyAndTypeSynchroniseValues) {
    const ElementId width = addLength("W1");
    set(-1).addParam(&doc, width, 2.0);
    FamilySymbol* type = add(family->createSymbol());
    family->setInPlace(true);
    // The owner symbol is the type that exchanges values with the family's default set: Up brings
    // the type's 5.0 into the set, Down takes the set's 6.0 to the type.
    family->setOwnerSymbolId(type->getId());
    type->getParamsForWrite()->setParam(width, 5.0);
    family->synchronizeParamValuesUp();
    EXPECT_EQ(value(-1, width), ParamStorage(5.0));
    set(-1).setParam(width, 6.0);
    family->synchronizeParamValuesDown();
    ParamStorage typeValue;
    type->getParams().getParam(&doc, width, &typeValue);
    EXPECT_EQ(typeValue, ParamStorage(6.0));
}

// Two parameters refer to the same new material. Another refers to a material that the destination already has with a
// different id.
TEST_F(FamilyParametersTest, ReferencedElementsAreCopiedOnce) {
    const ElementId oak = add(new MaterialElem(&doc, "Oak"))->getId(),
                    pine = add(new MaterialElem(&doc, "Pine"))->getId();
    for (auto [name, material] : {std::pair{"Top", oak}, {"Legs", oak}, {"Back", pine}})
        set(-1).addParam(&doc,
                         define(new ParamElemFamily(&doc, family->getId(), false), name, new ParamDefMaterialBrowse),
                         material);
    ADocument project;
    const size_t numBefore = project.getAllElementIds().size();
    // Pine is mapped beforehand, so it is neither copied nor given another id. Oak is met twice
    // but copied once, and its new id is entered in the map, so the project grows by one element.
    kvo::Map<ElementId, ElementId> map{{pine, ElementId(17)}};
    Transaction transaction({}, &project, AString("test"));
    xCopyParamValueElems(&doc, set(-1), &project, &map);
    EXPECT_EQ(transaction.commit(), 0);
    EXPECT_EQ(project.getAllElementIds().size(), numBefore + 1);
    EXPECT_EQ(map[pine], ElementId(17));
    const auto* copy = project.getElementAs<MaterialElem>(map[oak]);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getName(), "Oak");
    EXPECT_EQ(ReportSinks::getDumpText(), "");
}

// ---- Access from outside the family ----------------------------------------------------------------------------

TEST_F(FamilyParametersTest, CurrentTypeIsAccessedWhenNoElementsAreGiven) {
    const ElementId width = addLength("W1");
    addRow("A");
    set(0).addParam(&doc, width, 2.0);
    // With no ids the access goes to the current type, here row 0, which addRow made current.
    const FamParamAccess access(&doc, {});
    ParamStorage read;
    EXPECT_EQ(access.getParamVal(width, &read, nullptr), 0);
    EXPECT_EQ(read, ParamStorage(2.0));
    EXPECT_EQ(access.setParamVal(width, 3.0), 0);
    // Success is returned although nothing is written: the parameter is not added to the type, as
    // the lookup below shows.
    EXPECT_EQ(access.setParamVal(FURNITURE_WIDTH, 3.0), 0) << "a parameter that the type lacks";
    EXPECT_EQ(value(0, width), ParamStorage(3.0));
    EXPECT_FALSE(set(0).lookup(FURNITURE_WIDTH));

    EXPECT_EQ(access.getLightSourceDefBits(), 0);
    addNewElementToFamily(&doc, family, add(new ImposterLight(&doc, 3, Trf()))->getId());
    EXPECT_EQ(access.getLightSourceDefBits(), 3) << "how its lamp shines";
}

TEST_F(FamilyParametersTest, ReadingSeveralElementsReportsWhetherValuesDiffer) {
    const ElementId width = addLength("W1");
    const auto addWith = [&](double value) {
        Element* element = add(new TagNote(&doc));
        element->addParamDouble(width, value);
        return element->getId();
    };
    // The third id belongs to no element. It is passed over, and the value read is that of the
    // last element found, 3.0.
    const Arr<ElementId> ids{addWith(2.0), addWith(3.0), ElementId(99999)};
    const FamParamAccess access(&doc, ids);
    ParamStorage read;
    bool allSame = true;
    EXPECT_EQ(access.getParamVal(width, &read, &allSame), 0);
    EXPECT_EQ(read, ParamStorage(3.0));
    EXPECT_FALSE(allSame);
    EXPECT_EQ(access.setParamVal(width, 7.0), 0);
    // allSame is still false from the first read, so a true here must have been written by this
    // call.
    EXPECT_EQ(access.getParamVal(width, &read, &allSame), 0);
    EXPECT_TRUE(allSame);
    EXPECT_EQ(FamParamAccess(&doc, {ElementId(99999)}).getParamVal(width, &read, nullptr), 1) << "nothing to read";
    // The missing element can be reported more than once and claimReport takes one report at a
    // time, so the loop runs until none is left.
    while (claimReport("Element deleted")) {
    }
}

TEST_F(LoadedBoard, WritingToSeveralTypesUpdatesTheirFormulas) {
    const FamParamAccess access(&doc, {small->getId(), large->getId()});
    // The depth follows from the width by a formula: 900 mm gives 300 mm, a third, in both types.
    // It is read after the change has ended, when the formulas have been worked out.
    EXPECT_EQ(change([&] { EXPECT_EQ(access.setParamVal(FURNITURE_WIDTH, 900 * kMm), 0); }), Err_Success);
    for (const FamilySymbol* type : {small, large})
        EXPECT_NEAR(type->getParameterValue(depth)->asDouble(), 300 * kMm, 1e-9);
}

}  // namespace
