// Types created while another type is regenerated, and which of them survive the rollback of the trial run.
#include "Module/FamilySwitches.h"
#include "Ostrel/ReportSinks.h"
#include "Regeneration/FamilySymbolRegenUndoAndFailureSwapper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/FamilyWorld.h"

#include <gtest/gtest.h>

namespace {

// Runs a FamilySymbolRegenUndoAndFailureSwapper inside a change and looks, once the change is
// over, at which types created during its lifetime still exist. The constructor makes one shared
// family next to the one that FamilyWorld brings, and addType creates types of either. The swapper
// hands back the survivors through the set it was given, so that set is declared outside the
// change and checked after the swapper's scope has closed.
struct KeptTypesTest : testing::Test, FamilyWorld {
    Family* shared = nullptr;

    KeptTypesTest() {
        change([&] {
            shared = add(new Family(&doc));
            shared->setShared(true);
        });
    }
    // Adds a type without steps for other elements.
    ElementId addType(const Family* of) {
        const RegenStepRepository::NoSteps quiet(doc.getRegenStepRepository());
        return add(of->createSymbol())->getId();
    }
};

TEST_F(KeptTypesTest, SharedFamilyTypesAreKeptUntilUndone) {
    ElementId outer, inner, deleted, own;
    kvo::Set<ElementId> kept, keptByInner;
    change([&] {
        FamilySymbolRegenUndoAndFailureSwapper trial(&doc, nullptr, &kept);
        outer = addType(shared);
        deleted = addType(shared);
        own = addType(family);
        {
            // This swapper ends before the outer one. Its own set receives only inner, while the
            // outer set has to list inner as well as outer.
            FamilySymbolRegenUndoAndFailureSwapper within(&doc, nullptr, &keptByInner);
            inner = addType(shared);
        }
        // Deleted while the trial still runs, so it must not come back as a kept type although its
        // family is shared.
        doc.deleteElementAndChildren(deleted);
    });
    EXPECT_EQ(keptByInner, (kvo::Set<ElementId>{inner}));
    EXPECT_EQ(kept, (kvo::Set<ElementId>{outer, inner}));
    for (ElementId id : {outer, inner}) {
        ASSERT_TRUE(doc.isElementValid(id));
        EXPECT_FALSE(doc.getElement(id)->isTransient());
    }
    EXPECT_FALSE(doc.isElementValid(own));
    EXPECT_FALSE(doc.isElementValid(deleted));
    // One undo must remove both kept types, so they belong to the same step as the rest of the
    // change.
    ASSERT_TRUE(undo());
    EXPECT_FALSE(doc.isElementValid(outer));
    EXPECT_FALSE(doc.isElementValid(inner));
    ASSERT_TRUE(redo());
    EXPECT_TRUE(doc.isElementValid(inner));
}

TEST_F(KeptTypesTest, NoTypesAreKeptWhenSwitchedOff) {
    const DebugModes::ScopedDebugMode off("DisableRemoveRedudantSharedSymbolRegen");
    ElementId id;
    kvo::Set<ElementId> kept;
    change([&] {
        FamilySymbolRegenUndoAndFailureSwapper trial(&doc, nullptr, &kept);
        id = addType(shared);
    });
    EXPECT_FALSE(doc.isElementValid(id));
    EXPECT_TRUE(kept.empty());
}

}  // namespace
