/*
 * Checks the state that a family element keeps about itself: its elevation, placeholders, category
 * and kind, and how it is written, read and dumped. The tests share no state, as each gets its own
 * family from the fixture. Some edit it inside change(), which makes undo steps that can be
 * counted; others call it directly and look at the result. Several rules depend on order, such as
 * making a family in-place before it can take an elevation.
 */
#include "Annora/FilledRegion.h"
#include "Family/FamilyElemIPFRef.h"
#include "Family/FamilyEnumerations.h"
#include "FamilyWorld.h"
#include "Kernova/Datums/RefPlane.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/BuiltInIds.h"

#include <gtest/gtest.h>

namespace {

struct FamilyElementTest : testing::Test, FamilyWorld {};

TEST_F(FamilyElementTest, OnlyInPlaceFamiliesHaveAnElevation) {
    // The family isn't in place yet, so the value is dropped without an error and leaves no undo
    // step.
    change([&] { family->setInplaceFamElevation(3.0); });
    EXPECT_EQ(family->getInplaceFamElevation(), 0.0);
    EXPECT_EQ(numUndoSteps(), 0);

    change([&] {
        // Has to come first, or the elevation would be ignored as above.
        family->setInPlace(true);
        family->setInplaceFamElevation(3.0);
    });
    const int before = numUndoSteps();
    // The tolerance lies between 1e-10 and 1e-8: this step is ignored, while the next one is
    // recorded.
    change([&] { family->setInplaceFamElevation(3.0 + 1e-10); });
    EXPECT_EQ(numUndoSteps(), before) << "a change below the tolerance is none";
    change([&] { family->setInplaceFamElevation(3.0 + 1e-8); });
    EXPECT_TRUE(undo());
    // An exact comparison on purpose. Undo restores what was stored before the last step, so 3.0
    // also proves that 3.0 + 1e-10 was never stored.
    EXPECT_EQ(family->getInplaceFamElevation(), 3.0);
}

TEST_F(FamilyElementTest, TheHostTypeDeterminesWhereInstancesCanBePlaced) {
    // A host type with the answers expected for it when it is the family's single placeholder.
    struct Case {
        FamHost::FamilyHosts hostType;
        bool isStandAlone, mayHaveFreeHost, hasGenericHost;
    };
    for (const Case& c : {Case{FamHost::None, true, false, false}, Case{FamHost::Wall, false, false, false},
                          Case{FamHost::WorkPlane, true, true, true}}) {
        // Placeholders add up, so those of the previous case must go first.
        family->clearDummyRefs();
        // The family stands in as its own placeholder, which gives getGenericHostId() an id that
        // can be recognised.
        family->addDummyRefId(family->getId(), ElementId());
        family->addDummyRefTypeId(c.hostType);
        EXPECT_EQ(family->isStandAlone(), c.isStandAlone) << c.hostType;
        EXPECT_EQ(family->mayHaveFreeHost(), c.mayHaveFreeHost) << c.hostType;
        EXPECT_EQ(family->hasGenericHost(), c.hasGenericHost) << c.hostType;
        // Without a generic host the answer is an invalid id, not that of the placeholder.
        EXPECT_EQ(family->getGenericHostId(), c.hasGenericHost ? family->getId() : ElementId()) << c.hostType;
    }
    family->clearDummyRefs();
    EXPECT_TRUE(family->mayHaveFreeHost()) << "without placeholders";
    // The category overrides the answer: nothing else has changed since the check above.
    family->setFamilyCategoryId(OST_StairsRailingBaluster);
    EXPECT_FALSE(family->mayHaveFreeHost()) << "balusters stand on their railing";
}

// ---- Dummy references ------------------------------------------------------------------------------------------

TEST_F(FamilyElementTest, RemovingAPlaceholderRemovesTheFirstMatch) {
    // The id 7 occurs twice, so the result 9, 7 shows that the first one went and that the order
    // of the rest is kept.
    family->updateDummyRefIds({ElementId(7), ElementId(9), ElementId(7)});
    EXPECT_TRUE(family->isDummyRefId(ElementId(9)));
    family->QuilletProto_removeDummyRefId(ElementId(7));
    Arr<ElementId> ids;
    family->getDummyRefIds(&ids);
    EXPECT_EQ(ids, (Arr<ElementId>{ElementId(9), ElementId(7)}));
    // Two placeholders are left, so index 2 is past the end and gives null instead of an
    // exception.
    EXPECT_EQ(family->getDummyRef(2), nullptr);
}

TEST_F(FamilyElementTest, InPlacePlaceholdersHaveACounterpart) {
    // The second id is the counterpart. It is stored at once but not handed out until the family
    // is in place.
    family->addDummyRefId(ElementId(5), ElementId(12));
    EXPECT_EQ(family->getDummysCounterpart(ElementId(5)), ElementId()) << "not in place";
    family->setInPlace(true);
    EXPECT_EQ(family->getDummysCounterpart(ElementId(5)), ElementId(12));
    // An id that is no placeholder gives an invalid id.
    EXPECT_EQ(family->getDummysCounterpart(ElementId(6)), ElementId());
}

TEST_F(FamilyElementTest, SettingTheSamePlaceholderAgainIsRefused) {
    family->addDummyRefId(ElementId(5), ElementId());
    // The family still holds this object, so setting it again would replace a placeholder by
    // itself.
    FamilyRef* ref = family->getDummyRef(0);
    EXPECT_ANY_THROW(family->setDummyRef(0, ref));
    // The refusal leaves the old placeholder intact.
    EXPECT_EQ(family->getDummyRefId(0), ElementId(5));
}

// ---- Entry points ----------------------------------------------------------------------------------------------

TEST_F(FamilyElementTest, OnlyOwnerFamiliesCanChangeToACompatibleCategory) {
    // This setter doesn't ask whether the family is loaded, unlike the one for the API, so it can
    // prepare the test.
    family->setFamilyCategoryId(OST_Furniture);
    EXPECT_ANY_THROW(family->setFamilyCategoryIdForAPI(OST_Doors)) << "a loaded family";
    // From here on the family is the owner of its document, and the category alone decides.
    makeFamilyDocument();
    EXPECT_ANY_THROW(family->setFamilyCategoryIdForAPI(OST_DetailComponents));
    // The failed call must not have changed the category halfway.
    EXPECT_EQ(family->getFamilyCategoryIdForAPI(), OST_Furniture);
    family->setFamilyCategoryIdForAPI(OST_Doors);
    EXPECT_EQ(family->getFamilyCategoryIdForAPI(), OST_Doors);
}

TEST_F(FamilyElementTest, ADamagedPlaceholderIsRefused) {
    change([&] { family->addDummyRefId(ElementId(5), ElementId()); });
    std::string text(ObjectWriter().write(*family));
    const size_t at = text.find("{\"@class\":\"FamilyElemRef\"");
    ASSERT_NE(at, text.npos) << text;
    // Counts braces to find the end of the object, since it may contain others. In {a{b}} the
    // depth returns to 0 at position 5, and the increment in the condition leaves end at 6, one
    // past the last brace.
    int depth = 0;
    size_t end = at;
    do
        depth += (text[end] == '{') - (text[end] == '}');
    while (end++ < text.size() && depth > 0);
    const kvo::Set<GUIDvalue> none;
    ObjectReader reader(&doc, &none);
    // Reading itself accepts the null; the missing placeholder is noticed in upgrade(), so that is
    // where the exception is expected.
    const Owner<Family> read = reader.read<Family>(text.replace(at, end - at, "null"));
    EXPECT_THROW(reader.upgrade(), CorruptDataException);
}

TEST_F(FamilyElementTest, ADumpListsThePlaceholders) {
    family->addDummyRefId(ElementId(5), ElementId());
    // The text goes to the debug output and is fetched from the sinks afterwards.
    family->dumpElem(dbgOut(), false);
    const AString text = ReportSinks::getDumpText();
    EXPECT_TRUE(text.contains("   Has 1 FamilyRefs")) << text.c_str();
    // The line holds the index of the placeholder, its id, and its class with the id it refers to.
    EXPECT_TRUE(text.contains("0) [id=5] FamilyElemRef: 5")) << text.c_str();
}

TEST_F(FamilyElementTest, TheKindOfFamilyDeterminesWhatCanBeDrawn) {
    // Sets the masking flag on construction, so that both kinds of region can be constants without
    // a document.
    struct Region : FilledRegion {
        explicit Region(bool isMasking) { setMasking(isMasking); }
    };
    const auto allows = [&](const Element& element) { return family->canCreateInstanceInFamily(&element); };
    const RefPlane plane;
    const Region masking(true), filled(false);
    // The first two values describe the family, the other three say what may be drawn in it.
    struct Case {
        bool is2d, isModel;
        bool plane, masking, filled;
    };
    // A 3D model family takes planes and masking regions but no filled ones, a 2D model family
    // takes all three, and a 2D family that isn't a model takes both regions but no plane.
    for (const Case& c : {Case{false, true, true, true, false}, Case{true, true, true, true, true},
                          Case{true, false, false, true, true}}) {
        family->setIs2d(c.is2d);
        family->setIsModel(c.isModel);
        EXPECT_EQ(allows(plane), c.plane) << c.is2d << c.isModel;
        EXPECT_EQ(allows(masking), c.masking) << c.is2d << c.isModel;
        EXPECT_EQ(allows(filled), c.filled) << c.is2d << c.isModel;
    }
}

}  // namespace
