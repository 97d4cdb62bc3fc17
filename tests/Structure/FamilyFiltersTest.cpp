// Filters that find the types of a family, the components of a type, and the members of a structural kind.
#include "EntryPoints/FamilyFilters.h"
#include "Ostrel/Exceptions.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "tests/FramingEnds/FramedHall.h"

namespace {

// Draws a beam, a brace and a column in one project and compares the ids that each filter collects
// with the ids of what was drawn. The filters run through one lambda that searches the whole
// project, so a stray match fails the test as surely as a missing one. After that come constructor
// arguments that must be refused, and a predicate that gathers symbols by category.
TEST_F(FramedHall, FiltersFindMembersByStructuralType) {
    const FamilySymbol* post = ColumnFamily().load(&project);
    const ElementId beam = drawLine({0, 0, 8}, {6, 0, 8})->getId(),
                    brace = drawLine({0, 5, 0}, {6, 5, 8}, StructuralType::Brace)->getId(),
                    column = drawColumn(post, {20, 0, 0})->getId();
    using Ids = std::vector<ElementId>;
    const auto find = [&](const ElementFilter& filter) {
        return FilteredElementCollector(&project).wherePasses(filter).getIds();
    };
    EXPECT_EQ(find(ElementStructuralTypeFilter(StructuralType::Beam)), Ids{beam});
    EXPECT_EQ(find(ElementStructuralTypeFilter(StructuralType::Brace)), Ids{brace});
    EXPECT_EQ(find(ElementStructuralTypeFilter(StructuralType::Column)), Ids{column});
    EXPECT_EQ(find(FamilyInstanceFilter(&project, post->getId())), Ids{column});
    EXPECT_EQ(find(FamilySymbolFilter(type->getSymbolFamilyId())), Ids{type->getId()});
    // Beam and brace share one framing type, so both are found and the post is not. Vectors are
    // compared, so the order counts as well.
    EXPECT_EQ(find(StructuralMaterialTypeFilter(StructuralMaterialType::Wood)), (Ids{beam, brace}));
    change([&] { project.getElementAs<FamilyInstance>(brace)->setStructUsage(StructuralInstanceUsage::Brace); });
    EXPECT_EQ(find(StructuralInstanceUsageFilter(StructuralInstanceUsage::Brace)), Ids{brace});
    EXPECT_THROW(FamilySymbolFilter{ElementId()}, ArgumentException);
    // The id is valid but belongs to an instance, where the filter needs a type.
    EXPECT_THROW(FamilyInstanceFilter(&project, beam), ArgumentException);
    EXPECT_THROW(ElementStructuralTypeFilter(StructuralType::Enum(9)), ArgumentOutOfRangeException);

    kvo::Set<ElementId> types;
    CategoryAndParamValueSymbolPredicate framing(OST_StructuralFraming, ElementId(), 0);
    framing.getAllSymbols(project, &types);
    EXPECT_EQ(types, kvo::Set<ElementId>{type->getId()});
    // Equal predicates can be merged; a value of 1 against 0 is enough to refuse.
    EXPECT_TRUE(framing.merge(*framing.copy()));
    EXPECT_FALSE(framing.merge(CategoryAndParamValueSymbolPredicate(OST_StructuralFraming, ElementId(), 1)));
}

}  // namespace
