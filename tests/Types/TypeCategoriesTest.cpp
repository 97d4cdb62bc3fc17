// Names of types in messages, and the categories of types and families.
#include "Kernova/Datums/PredefRefNames.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementNames.h"
#include "TovelDB/Families/CategorySetSymbolPredicate.h"
#include "TovelDB/Families/FamilyCategories.h"
#include "TovelDB/Families/RestrictedSymbolAccess.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Views/MaterialElem.h"
#include "Types/FamilySymbol.h"
#include "Types/FamilySymbolPredicate.h"
#include "tests/Family/FamilyWorld.h"

#include <gtest/gtest.h>

namespace {

// Checks the names that types, families and materials get in messages, and which categories and
// category groups a type or family is matched with. The fixture combines FamilyWorld, which
// supplies the document, a family and the change and add helpers, with one type of that family.
// The tests that read the type call makeType first, because the pointer starts out null. They then
// ask the naming functions, the predicates or the category lists and compare the answers with
// fixed texts and ids.
struct TypeCategoriesTest : testing::Test, FamilyWorld {
    const RegenStepRepository::NoSteps isOnlyAsked{doc.getRegenStepRepository()};
    FamilySymbol* type = nullptr;

    // Sets the category before the type is created, all in one change. A second call adds a
    // further type to the same family and moves the pointer to it, and the family's new category
    // then replaces the one from the call before.
    void makeType(ElementId category) {
        change([&] {
            family->setFamilyCategoryId(category);
            type = add(family->createSymbol());
            type->setName("Small");
        });
    }
    bool matches(ElementId category) { return symbolMatchesFamCategory(&doc, category, ElemRecAccess(type), false); }
};

TEST_F(TypeCategoriesTest, MessagesNameEveryElement) {
    makeType(OST_Furniture);
    MaterialElem* oak = nullptr;
    change([&] {
        family->setName("Chair");
        oak = add(new MaterialElem(&doc, "Oak"));
    });
    AString name;
    EXPECT_TRUE(makeSymbolName(&doc, ElemRecAccess(type), true, &name));
    EXPECT_EQ(name, "Chair : Small");
    EXPECT_EQ(getShortDescriptiveName(type), "Chair : Small");
    // The flag decides whether the family's name comes first: true gave "Chair : Small", false
    // gives "Small" alone.
    EXPECT_TRUE(makeSymbolName(&doc, ElemRecAccess(type), false, &name));
    EXPECT_EQ(name, "Small");
    // A material is not a family type, so the call answers false. The text is then filled by the
    // next function, which puts the class name in front.
    EXPECT_FALSE(makeSymbolName(&doc, ElemRecAccess(oak), true, &name));
    getShortStatusPromptElemName(&name, oak);
    EXPECT_EQ(name, "MaterialElem : Oak");
    // A type is described by its family's name, but a family by its category's name.
    EXPECT_EQ(getShortDescriptiveName(family), "Furniture : Chair");
    EXPECT_EQ(RestrictedSymbolAccess::getSymbolFamilyId(ElemRecAccess(type)), family->getId());
    EXPECT_EQ(AString::loadStr(getResIdFromRefName(FamilyPredefRef::StrongReference)), "Strong reference");
}

TEST_F(TypeCategoriesTest, CategoryGroupsMatchTheirTypes) {
    struct Row {
        ElementId category;
        std::vector<ElementId> groups;
    };
    // Each row lists every group that must match the category. Planting is the one with two, since
    // it counts as a model category and as a site component.
    const Row rows[] = {
        {OST_Furniture, {OST_MatchModel}},
        {OST_Planting, {OST_MatchModel, OST_MatchSiteComponent}},
        {OST_DetailComponents, {OST_MatchDetail}},
        {OST_ProfileFamilies, {OST_MatchProfile}},
        {OST_GenericAnnotation, {OST_MatchAnnotation}},
    };
    for (const Row& row : rows) {
        makeType(row.category);
        EXPECT_TRUE(matches(OST_MatchAll));
        EXPECT_TRUE(matches(row.category));
        EXPECT_FALSE(matches(OST_Doors));
        // Groups that a row leaves out must not match, so the count of 1 or 0 is compared with the
        // answer. For planting, two of the five groups give true and three give false.
        for (const ElementId group :
             {OST_MatchModel, OST_MatchAnnotation, OST_MatchDetail, OST_MatchProfile, OST_MatchSiteComponent})
            EXPECT_EQ(matches(group), std::count(row.groups.begin(), row.groups.end(), group) == 1)
                << row.category.getInt() << " in " << group.getInt();
    }
}

TEST_F(TypeCategoriesTest, TypeListsOfferOnlyMasters) {
    makeType(OST_Furniture);
    FamilySymbol* slave = nullptr;
    // The id of the master passed to the constructor is what makes the new type a slave.
    change([&] { slave = add(new FamilySymbol(family, type->getId(), true, false)); });
    EXPECT_TRUE(slave->isASlave());
    // Collects the offer in a set, so the comparisons below do not depend on the order in which
    // types are found.
    const auto offeredBy = [&](const SymbolPredicate& predicate) {
        kvo::Set<ElementId> types;
        predicate.getAllSymbols(doc, &types);
        return types;
    };
    // The two predicates differ in the second argument alone. With true, this type is not offered,
    // although its category fits.
    const FamilySymbolPredicate furniture(OST_Furniture, false, true), curveDriven(OST_Furniture, true, true);
    EXPECT_EQ(offeredBy(furniture), (kvo::Set<ElementId>{type->getId()}));
    EXPECT_TRUE(offeredBy(curveDriven).empty());
    EXPECT_EQ(offeredBy(*curveDriven.copy()), offeredBy(furniture));
    EXPECT_TRUE(offeredBy(FamilySymbolPredicate(OST_Doors, false, true)).empty());
    EXPECT_TRUE(offeredBy(HylFamilySymbolPredicate(OST_Furniture, {})) == offeredBy(furniture));
    EXPECT_TRUE(type->isSimilarType(ElemRecAccess(slave)));
}

TEST_F(TypeCategoriesTest, AvailableFamilyCategoriesDependOnTheirUse) {
    Arr<ElementId> placed, inPlace, flat;
    // The first two calls differ in the last flag alone, and this decides whether walls are among
    // the categories. The third call swaps the two flags before it and gets title blocks instead
    // of furniture.
    getAcceptableFamilyCategories(&doc, true, false, false, &placed);
    getAcceptableFamilyCategories(&doc, true, false, true, &inPlace);
    getAcceptableFamilyCategories(&doc, false, true, false, &flat);
    EXPECT_TRUE(placed.contains(OST_Furniture) && inPlace.contains(OST_Furniture) && !flat.contains(OST_Furniture));
    EXPECT_TRUE(!placed.contains(OST_Walls) && inPlace.contains(OST_Walls));
    // A matching group such as OST_MatchAnnotation must not appear in a list of categories that a
    // family can have.
    EXPECT_TRUE(flat.contains(OST_TitleBlocks) && !flat.contains(OST_Levels) && !flat.contains(OST_MatchAnnotation));
}

}  // namespace
