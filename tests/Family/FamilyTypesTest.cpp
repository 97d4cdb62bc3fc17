/*
 * Checks how a family names, numbers and deletes its types, derives default sizes from its
 * placeholders, and is found by name among loaded families. The tests work directly on the
 * document and the family named Door that FamilyWorld sets up. Most of the setup goes through add,
 * which opens no transaction, while deletions run inside change. Creating a default type can be
 * undone by itself, so the naming test needs no transaction of its own.
 */
#include "Family/FamilyMgr.h"
#include "FamilyWorld.h"
#include "Kernova/Datums/Level.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamilySymbol.h"

#include <gtest/gtest.h>

namespace {

struct FamilyTypesTest : testing::Test, FamilyWorld {
    // Asks for the name that the next default type would get, without creating one.
    AString defaultName() {
        AString name;
        family->getDefaultSymbolName(&name, &doc);
        return name;
    }
    static AString nameOf(const FamilySymbol* type) {
        AString name;
        return type->getName(&name);
    }
};

TEST_F(FamilyTypesTest, NewTypesAreNamedAfterTheirFamilyAndNumbered) {
    Family* other = add(new Family(&doc));
    other->setName("Window");
    FamilySymbol* foreign = add(other->createSymbol());
    foreign->setName("Door");
    EXPECT_EQ(defaultName(), "Door") << "types of other families do not count";

    // The first type takes the plain family name and later ones get a number: Door, Door 1, then
    // Door 2 as the next free name.
    FamilySymbol* first = family->createNewDefaultSymbol();
    FamilySymbol* second = family->createNewDefaultSymbol();
    ASSERT_TRUE(first && second);
    EXPECT_EQ(nameOf(first), "Door");
    EXPECT_EQ(nameOf(second), "Door 1");
    EXPECT_EQ(defaultName(), "Door 2");
    EXPECT_EQ(family->getFamilySymbolIds(), (kvo::Set<ElementId>{first->getId(), second->getId()}));

    // The id is read before the undo, since the type must not be used through its pointer
    // afterwards.
    const ElementId secondId = second->getId();
    EXPECT_TRUE(undo());
    EXPECT_EQ(doc.getElement(secondId), nullptr);
    // One undo removes the second type but not the first, so Door 1 is free again.
    EXPECT_EQ(defaultName(), "Door 1");
}

TEST_F(FamilyTypesTest, SlaveTypesAreDeletedWithTheirMaster) {
    const ElementId master = add(family->createSymbol())->getId();
    // The slave belongs to the same family and refers to its master by id, so the master must
    // exist first.
    const ElementId slave = add(new FamilySymbol(family, master, false, false))->getId();
    Arr<ElementId> masters, slaves;
    family->collectExistingMasterIds(&masters, &slaves, nullptr);
    EXPECT_EQ(masters, Arr<ElementId>{master});
    EXPECT_EQ(slaves, Arr<ElementId>{slave});
    // Deletion spreads from the master to the slave but not up to the family.
    change([&] { doc.deleteElementAndChildren(master); });
    EXPECT_EQ(doc.getElement(slave), nullptr);
    EXPECT_NE(doc.getElement(family->getId()), nullptr);
}

TEST_F(FamilyTypesTest, TheDefaultColumnHeightMatchesTheLevelSpacing) {
    const auto addLevel = [&](double z) {
        return Level::create(&doc, ElementId(), ElementId(), XYZ(0, 1, 0), XYZ(0, 0, z), XYZ(1, 0, z), "L", 1, false)
            ->getId();
    };
    // The height is the distance between the two level placeholders: 10 - 1 = 9.
    family->updateDummyRefIds({addLevel(1), addLevel(10)});
    family->updateDummyRefTypeId(FamHost::Level);
    Family* loaded = add(new Family(&doc));
    // The result is stored in the loaded family, while the levels are read from the family passed
    // in.
    loaded->computeAndSetDefaultColumnHeight(family);
    EXPECT_DOUBLE_EQ(loaded->getDefaultColumnHeight(), 9.0);
    loaded->computeAndSetDefaultHostThicknessAndHeightAboveLevel(family);
    EXPECT_DOUBLE_EQ(loaded->getDefaultHostThickness(), -1e30) << "two placeholders are no host";
    // Without a source family the height is reset to 0, so the 9 from before does not linger.
    loaded->computeAndSetDefaultColumnHeight(nullptr);
    EXPECT_DOUBLE_EQ(loaded->getDefaultColumnHeight(), 0.0);
}

TEST_F(FamilyTypesTest, LoadedFamiliesAreFoundByName) {
    FamilyMgr* manager = getFamilyMgrForWrite(&doc);
    ASSERT_TRUE(manager);
    // An existing manager is returned as it is, not replaced, so pointers to it stay usable.
    EXPECT_EQ(getOrCreateFamilyMgr(&doc), manager);
    manager->addLoadedFamily(family->getId());
    EXPECT_EQ(manager->getLoadedFamilyByName(&doc, "Door"), family);
    EXPECT_EQ(manager->getLoadedFamily(&doc, 0), family);
    // Being in the document is not enough; an unknown name gives null.
    EXPECT_EQ(manager->getLoadedFamilyByName(&doc, "Window"), nullptr);
}

}  // namespace
