// Combining parameters from several sources in one family: names are made unique, and incomplete parameters are
// rejected.
#include "Ostrel/ReportSinks.h"
#include "Parameters/FamilyParamUtil.h"
#include "Parameters/ParamValueSets.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "tests/Family/BoardFamily.h"

namespace {

struct FamilyParamUtilTest : BoardFamily {
    AString nameOf(ElementId id) const { return getParamDef(&doc, id)->getName(); }
};

TEST_F(FamilyParamUtilTest, DuplicateParametersAreNumberedExceptBuiltInOnes) {
    ElementId ids[3];
    change([&] {
        // The letter gives the index: "A" is stored in ids[0] and "C" in ids[2].
        for (const char* name : {"A", "B", "C"})
            ids[name[0] - 'A'] = addParameter(name, 1);
        const AString taken = nameOf(FURNITURE_WIDTH);
        for (const ElementId id : ids)
            doc.getElementAs<ParamElem>(id)->getParamDefForWrite()->setName_(taken);
        // All three now share the built-in parameter's name. That one keeps it, and the others are
        // numbered from 2: Width_2, Width_3, Width_4.
        renameDuplicateFamParams(table, false);
    });
    EXPECT_EQ(nameOf(FURNITURE_WIDTH), "Width");
    EXPECT_EQ(nameOf(ids[0]), "Width_2");
    EXPECT_EQ(nameOf(ids[1]), "Width_3");
    EXPECT_EQ(nameOf(ids[2]), "Width_4");
}

TEST_F(FamilyParamUtilTest, OnlyDefinedParametersAreCopiedToAnotherDocument) {
    ADocument other;
    kvo::Map<ElementId, ElementId> copies;
    ElementId whole, broken;
    change([&] {
        whole = addParameter("Span", 4);
        // This element gets no ParamDef, so it has nothing that could be copied.
        broken = draw(new ParamElemFamily(&doc, ElementId(), false))->getId();
    });
    FamilyParams params;
    params.addParam(nullptr, whole, 4.0);
    params.addParam(nullptr, broken, 5.0);
    const std::size_t before = other.getAllElementIds().size();
    // The copy adds elements to the other document, so the change is made in that one, not in doc.
    changeIn(&other, [&] { xCopyExcessFamParams(&doc, params, &other, &copies, OST_GenericAnnotation); });
    EXPECT_TRUE(claimReport("Could not copy the ParamDef"));
    // Only the defined parameter gets an entry in the map and an element in other; the incomplete
    // one leaves just the report.
    ASSERT_EQ(copies.size(), 1u);
    EXPECT_EQ(other.getAllElementIds().size(), before + 1);
    EXPECT_EQ(getParamDef(&other, copies[whole])->getName(), "Span");
}

TEST_F(FamilyParamUtilTest, CopiedValuesReplaceAllOfTheSameStorageType) {
    const ElementId kept(-1), replaced(-2), excess(-3);
    Family source(&doc), destination(&doc);
    // The source holds only a real number. The destination's real numbers are therefore replaced
    // as a whole: -2 goes from 1.0 to 2.0 and -3 disappears, while the whole number 7 under -1
    // stays.
    source.setParameterStorage(replaced, 2.0);
    destination.setParameterStorage(replaced, 1.0);
    destination.setParameterStorage(excess, 3.0);
    destination.setParameterStorage(kept, 7);
    copyParamValueSets(&destination, &source, {});
    EXPECT_TRUE(claimReport("Expect an empty param Ids set."));
    ParamStorage value;
    ASSERT_TRUE(destination.getParameterStorage(replaced, &value));
    EXPECT_EQ(value.getDbl(), 2);
    EXPECT_FALSE(destination.getParameterStorage(excess, &value));
    EXPECT_TRUE(destination.getParameterStorage(kept, &value)) << "the source has no whole numbers";
}

TEST_F(FamilyParamUtilTest, UnusedParametersAreTrivial) {
    ElementId span;
    change([&] { span = addParameter("Span", 3); });
    // The label puts the new parameter to use, which leaves only the built-in width and height
    // trivial.
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, span);
    const auto getTrivial = [&] {
        kvo::Set<ElementId> ids;
        computeTrivialParamIds(table, &ids);
        return ids;
    };
    EXPECT_EQ(getTrivial(), (kvo::Set<ElementId>{FURNITURE_WIDTH, FURNITURE_HEIGHT}));
    // Being read by a formula counts as use, so the width leaves the set.
    change([&] { EXPECT_EQ(table->setFormula(span, "Width"), Err_Success); });
    EXPECT_EQ(getTrivial(), kvo::Set<ElementId>{FURNITURE_HEIGHT}) << "the span follows from the width";
}

}  // namespace
