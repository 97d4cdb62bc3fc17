// A type used as a parameter value is copied to another document with everything it needs there.
#include "LoadedBoard.h"
#include "Parameters/FamDocXCopy.h"
#include "TovelDB/Copying/ElemXCopyCore.h"
#include "TovelDB/Families/FamParamSwapper.h"

namespace {

// Copies types of a loaded family into a second document and checks that they share one copy of
// the family and can be changed there on their own. carry() has to run before copyOf(), which
// finds a copy through the map that carry() fills.
struct CarriedTypeTest : LoadedBoard {
    ADocument other;
    kvo::Map<ElementId, ElementId> map;

    CarriedTypeTest() { initStyleSettings(&other, UnitSystem::Metric); }
    void carry(std::initializer_list<const FamilySymbol*> types) {
        // One list of cores and one set of skipped ids serve all the types, so that a family they
        // share is brought along once.
        OwnerArr<ElemXCopyCore> cores;
        kvo::Set<ElementId> skipped;
        for (const FamilySymbol* type : types)
            EXPECT_TRUE(ElemXCopyCoreAdder::addCores(&doc, type, nullptr, &skipped, &cores));
        EXPECT_EQ(changeIn(&other, [&] { applyXCopyCores(&other, &map, cores); }), Err_Success);
    }
    FamilySymbol* copyOf(const FamilySymbol* type) { return other.getElementAs<FamilySymbol>(map[type->getId()]); }
};

TEST_F(CarriedTypeTest, CopiedTypesBringTheirFamilyOnce) {
    carry({small, large});
    const auto* copy = other.getElementAs<Family>(map[table->getId()]);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getContents().size(), table->getContents().size());
    ASSERT_TRUE(copyOf(small) && copyOf(large));
    EXPECT_EQ(copyOf(large)->getSymbolFamily(), copy);
    EXPECT_EQ(changeIn(&other, [&] { setWidth(copyOf(small), 900 * kMm); }), Err_Success);
    // The depth follows the width at a third of it, 200 for 600 and 300 for 900, while the source
    // type keeps its size.
    EXPECT_NEAR(volumeOf(copyOf(small)), 900 * 300 * 20 * kMm * kMm * kMm, 1e-9);
    EXPECT_NEAR(volumeOf(small), 600 * 200 * 20 * kMm * kMm * kMm, 1e-9);
}

}  // namespace
