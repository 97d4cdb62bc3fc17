// The types and categories that users can choose from.
#include "Authoring/LoadedTypes.h"
#include "Family/FamilyUtil.h"
#include "Formex/CurveLoop.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Project/Options.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Types/FamilySymbol.h"
#include "Types/TypeLists.h"
#include "tests/Family/FamilyWorld.h"

#include <gtest/gtest.h>

namespace {

// Checks the lists from which users choose: profile types with their texts, the category path of
// the railing filter, and the categories that a family may switch to. The fixture adds helpers
// that create families and types, to be called inside a change. Each list is asked for after the
// change has ended and is compared with fixed results. Some tests also depend on state outside the
// family, such as a debug mode or the options, which holds for part of a test.
struct TypeListsTest : testing::Test, FamilyWorld {
    const RegenStepRepository::NoSteps isOnlyAsked{doc.getRegenStepRepository()};

    Family* addFamily(const char* name, ElementId category) {
        auto* added = add(new Family(&doc));
        added->setName(name);
        added->setFamilyCategoryId(category);
        return added;
    }
    // Gives the type as many empty loops as asked for. Empty ones are enough, because the profile
    // lists look at their number.
    FamilySymbol* addType(Family* of, const char* name, int numLoops = 1) {
        FamilySymbol* type = add(of->createSymbol());
        type->setName(name);
        for (int i = 0; i < numLoops; ++i)
            type->getProfileLoopsFW().append(new CurveLoop);
        return type;
    }
};

TEST_F(TypeListsTest, ProfilesAreListedByFamilyAndName) {
    constexpr auto kRail = static_cast<ProfileFamilyUsage::Enum>(3),
                   kMullion = static_cast<ProfileFamilyUsage::Enum>(2);
    FamilySymbol *round = nullptr, *small = nullptr, *tube = nullptr;
    change([&] {
        // Circle gets no usage and is expected in every row below, whichever usage is asked for.
        Family *rail = addFamily("Rail", OST_ProfileFamilies), *circle = addFamily("Circle", OST_ProfileFamilies);
        rail->setProfileUsage(kRail);
        // Created in an order that differs from the expected one, so the lists must sort by family
        // and type name themselves.
        tube = addType(rail, "Tube", 2);
        small = addType(rail, "Small");
        round = addType(circle, "Circle");
        // A slave of Small with a single loop. It would fit each condition that Small fits, but
        // types with a master must not be listed.
        add(new FamilySymbol(rail, small->getId(), true, false))->getProfileLoopsFW().append(new CurveLoop);
        // Has one loop like a profile, but belongs to furniture and is expected in no row.
        addType(addFamily("Chair", OST_Furniture), "Chair");
    });
    // The text joins the names of family and type, as in "Rail:Small". Where both are equal, as
    // with Circle, the name is shown once. Tube has two loops and drops out when a single loop is
    // required.
    const struct {
        bool singleLoopOnly;
        ProfileFamilyUsage::Enum usage;
        Arr<ElementId> ids;
        Arr<AString> texts;
    } rows[] = {
        {false,
         ProfileFamilyUsage::Any,
         {round->getId(), small->getId(), tube->getId()},
         {"Circle", "Rail:Small", "Rail:Tube"}},
        {true, kRail, {round->getId(), small->getId()}, {"Circle", "Rail:Small"}},
        {false, kMullion, {round->getId()}, {"Circle"}},
    };
    for (const auto& row : rows) {
        // Starts with an id that belongs to no expected type, so the test fails if the function
        // appends to the list instead of replacing it.
        Arr<ElementId> ids{ElementId(1)};
        Arr<AString> texts;
        getProfileFamSymbolIds(&doc, row.singleLoopOnly, row.usage, &ids, &texts);
        EXPECT_EQ(ids, row.ids);
        EXPECT_EQ(texts, row.texts);
        // The same question put to the second function, which takes the usage before the loop
        // condition and returns a set without texts.
        EXPECT_EQ(FamilyUtils::getProfileSymbols(&doc, row.usage, row.singleLoopOnly),
                  kvo::Set<ElementId>(ids.begin(), ids.end()));
    }
    EXPECT_EQ(tube->getSymbolFamilyForAPI(), tube->getSymbolFamily());
    // A missing document and a usage outside the enumeration are refused with different
    // exceptions, rather than answered with an empty set.
    EXPECT_THROW(FamilyUtils::getProfileSymbols(nullptr, ProfileFamilyUsage::Any, false), ArgumentNullException);
    EXPECT_THROW(FamilyUtils::getProfileSymbols(&doc, ProfileFamilyUsage::Enum(13), false),
                 ArgumentOutOfRangeException);
}

TEST_F(TypeListsTest, RailingFilterShowsTheCategoryPath) {
    // The old entry has to disappear, as the path is replaced by a single text made from both
    // category names.
    Arr<AString> path{"old"};
    FamilyUtil::getStairsRailingSelectionFilterPath(&doc, OST_Furniture, OST_Doors, &path);
    EXPECT_EQ(path, Arr<AString>{"Furniture: Doors"});
    // No category has this id, so the path becomes "Other" and a report is made, which the test
    // claims below.
    FamilyUtil::getStairsRailingSelectionFilterPath(&doc, OST_Furniture, ElementId(-77), &path);
    EXPECT_EQ(path, Arr<AString>{"Other"});
    EXPECT_TRUE(claimReport("Missing category"));
}

TEST_F(TypeListsTest, FamilyCanSwitchOnlyToSimilarCategories) {
    // Asks for the whole list on each call, so the answer follows the family's category at that
    // moment.
    const auto mayBecome = [&](ElementId category) {
        Arr<ElementId> categories;
        getAppropriateFamilyCategories(&doc, family, ElementId(), &categories, false);
        return categories.contains(category);
    };
    // Furniture may become doors, but not a panel, profile or annotation. Profiles, trusses and
    // balusters may keep their own category and must refuse the others in their rows.
    const struct {
        const char* name;
        ElementId own;
        Arr<ElementId> yes, no;
    } rows[] = {
        {"furniture",
         OST_Furniture,
         {OST_Furniture, OST_Doors},
         {OST_CurtainWallPanels, OST_ProfileFamilies, OST_GenericAnnotation}},
        {"a profile", OST_ProfileFamilies, {OST_ProfileFamilies}, {OST_Furniture, OST_DetailComponents}},
        {"a truss", OST_Truss, {OST_Truss}, {OST_Furniture}},
        {"a baluster", OST_StairsRailingBaluster, {OST_StairsRailingBaluster}, {OST_Furniture}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        change([&] { family->setFamilyCategoryId(row.own); });
        for (const ElementId category : row.yes)
            EXPECT_TRUE(mayBecome(category)) << category;
        for (const ElementId category : row.no)
            EXPECT_FALSE(mayBecome(category)) << category;
    }
    change([&] { family->setFamilyCategoryId(OST_Truss); });
    // The debug mode object is a temporary that lives until the whole expression ends, so the mode
    // is on while mayBecome runs. Truss may then become furniture, which the table above denies.
    // The inner parentheses keep the macro from splitting the expression at its comma.
    EXPECT_TRUE((DebugModes::ScopedDebugMode("InPlaceAndTemplateTrusses"), mayBecome(OST_Furniture)));

    // Once the family is a curtain panel, panels and windows are offered, and furniture is not,
    // although it is the family's own category.
    change([&] {
        family->setFamilyCategoryId(OST_Furniture);
        family->setCurtainPanel(true);
    });
    EXPECT_TRUE(mayBecome(OST_CurtainWallPanels) && mayBecome(OST_Windows));
    EXPECT_FALSE(mayBecome(OST_Furniture));
    change([&] { family->setFamilyCategoryId(OST_Mass); });
    EXPECT_TRUE(family->isAppropriateCategoryId(OST_Mass));
    EXPECT_FALSE(family->isAppropriateCategoryId(OST_Furniture));
}

// Families keep such a category if they already have it.
TEST_F(TypeListsTest, CategoriesOfHiddenDisciplinesAreNotOffered) {
    // The second argument is passed on as the last flag. When it is true, a category of a hidden
    // discipline is listed as well.
    const auto offers = [&](ElementId category, bool ownTest = false) {
        Arr<ElementId> categories;
        getAppropriateFamilyCategories(&doc, family, ElementId(), &categories, ownTest);
        return categories.contains(category);
    };
    change([&] { family->setFamilyCategoryId(OST_Furniture); });
    EXPECT_TRUE(offers(OST_StructuralFoundation));
    // The options are not part of this document, so the value is set back to 0 at the end for the
    // tests that follow.
    getOptions().m_hiddenDisciplines = CategoryDiscipline::Structure;
    EXPECT_FALSE(offers(OST_StructuralFoundation));
    EXPECT_TRUE(offers(OST_StructuralFoundation, true));
    // With the discipline still hidden, the category is listed again as soon as the family has it.
    change([&] { family->setFamilyCategoryId(OST_StructuralFoundation); });
    EXPECT_TRUE(offers(OST_StructuralFoundation));
    getOptions().m_hiddenDisciplines = 0;
}

}  // namespace
