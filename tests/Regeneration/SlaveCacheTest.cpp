// The document's cache of slaves stays correct when types are added, deleted or changed.
#include "Ostrel/ReportSinks.h"
#include "Regeneration/FamSymGlobalSlaveCache.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/FamilyWorld.h"

#include <gtest/gtest.h>

namespace {

// Follows the sets of slaves that the cache holds for two types through additions, deletions and
// undo. Each slave is added in a change of its own, so one undo takes back one slave. The cache
// has no entry until slaves are registered; after that the test expects it to follow the document
// without further calls.
struct SlaveCacheTest : testing::Test, FamilyWorld {
    FamilySymbol* master = nullptr;
    FamilySymbol* other = nullptr;

    SlaveCacheTest() {
        change([&] {
            master = add(family->createSymbol());
            other = add(family->createSymbol());
        });
    }
    FamilySymbol* addSlave(const FamilySymbol* of) {
        FamilySymbol* slave = nullptr;
        change([&] { slave = add(of->createFamilySymbol(family, of->getId(), false, false)); });
        return slave;
    }
    // Null if the master isn't in the cache.
    const kvo::Set<ElementId>* slavesOf(const FamilySymbol* type) {
        return FamSymGlobalSlaveCache::findSlavesOfMaster(&doc, type->getId());
    }
};

TEST_F(SlaveCacheTest, CacheFollowsAddedAndDeletedSlaves) {
    const ElementId first = addSlave(master)->getId();
    EXPECT_FALSE(slavesOf(master)) << "nobody has asked yet";
    FamSymGlobalSlaveCache::registerSlaves(&doc, master->getId(), {first});
    // Neither this slave nor the next is registered by hand, and other never was. Both still have
    // to turn up in the sets of their masters.
    const ElementId second = addSlave(master)->getId();
    const ElementId foreign = addSlave(other)->getId();

    using Ids = kvo::Set<ElementId>;
    EXPECT_EQ(*slavesOf(master), (Ids{first, second}));
    EXPECT_EQ(*slavesOf(other), Ids{foreign});

    change([&] { doc.deleteElementAndChildren(second); });
    EXPECT_EQ(*slavesOf(master), Ids{first});
    ASSERT_TRUE(undo());
    EXPECT_EQ(*slavesOf(master), (Ids{first, second}));
    // The first undo brought second back; this one removes foreign. A master left without slaves
    // has no entry at all, rather than an empty set.
    ASSERT_TRUE(undo());
    EXPECT_FALSE(slavesOf(other)) << "its only slave was undone";

    change([&] { doc.deleteElementAndChildren(master->getId()); });
    EXPECT_FALSE(FamSymGlobalSlaveCache::findSlavesOfMaster(&doc, master->getId()));
}

TEST_F(SlaveCacheTest, SlaveHasOnlyOneMaster) {
    const ElementId slave = addSlave(master)->getId();
    const ElementId sibling = addSlave(master)->getId();
    FamSymGlobalSlaveCache::registerSlaves(&doc, master->getId(), {slave, sibling});
    // The later registration wins: it is reported, the slave moves to other, and its sibling stays
    // where it was.
    FamSymGlobalSlaveCache::registerSlaves(&doc, other->getId(), {slave});
    EXPECT_TRUE(claimReport("Slave already in map"));
    EXPECT_EQ(*slavesOf(other), kvo::Set<ElementId>{slave});
    EXPECT_EQ(*slavesOf(master), kvo::Set<ElementId>{sibling});
}

}  // namespace
