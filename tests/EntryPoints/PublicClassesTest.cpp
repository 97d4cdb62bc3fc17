// The data classes of the public interface must keep their stored names, bases, field counts and data versions, which
// documents and other modules rely on.
#include "Ostrel/ADDTable.h"

#include <gtest/gtest.h>

namespace {
// What canCreate() has to answer for a row: true for Creatable, false for Abstract.
enum Kind { Creatable, Abstract };
// One expected class. As an aggregate with a default for its last member, a row may stop after the
// kind, and its stored name is then the same as its name.
struct PublicClass {
    const char* name;
    const char* base;
    // A count of 0 still demands a table, though an empty one. With -1, getFields() must return
    // null, and the version in that row is not compared.
    int fields;  // -1: only used with isKindOf
    int version;
    Kind kind;
    // The key of the lookup. PartTypeFamilyPiping is the row that differs: it is found as
    // PipePartTypeCell, so its class name would be the wrong key.
    const char* storedName = name;
};
// The order of the rows has no effect on the result, because the test looks up each one on its
// own.
constexpr PublicClass kClasses[] = {
    {"ColumnAttachment", "Cell", 10, 2, Creatable},
    {"DPartKeyForFamilyInstance", "DPartKeyWithUniqueSource", 2, 2, Creatable},
    {"ElementStructuralTypeFilter", "ElementQuickFilter", -1, 0, Abstract},
    {"FamInstAssemblyComponentDescriptor", "AssemblyComponentDescriptor", 13, 1, Creatable},
    {"FamilyConnectorPosition", "ConnectorPositionModifier", 0, 1, Creatable},
    {"FamilyInstanceConnectorHelper", "ConnectorHelper", 0, 0, Creatable},
    {"FamilyInstanceConnectorManager", "ConnectorManager", 0, 0, Creatable},
    {"FamilyInstanceFilter", "ElementSlowFilter", -1, 0, Abstract},
    {"FamilySlaveTrackerElem", "Element", 1, 1, Creatable},
    {"FamilySlaveTrackerGlobal", "UniqueElement", 1, 1, Creatable},
    {"FamilySymbolFilter", "ElementQuickFilter", -1, 0, Abstract},
    {"GeomPositioningCell", "Cell", 8, 3, Creatable},
    {"LocationLineOffsetData", "AObject", 7, 1, Creatable},
    {"MEPFamilyConnectorCalculation", "MEPConnectorCalculation", 1, 1, Abstract},
    {"MEPFamilyConnectorCalculationCtc", "MEPFamilyConnectorCalculation", 1, 1, Creatable},
    {"MEPFamilyConnectorCalculationElectrical", "MEPFamilyConnectorCalculation", 1, 1, Creatable},
    {"MEPFamilyConnectorCalculationHvac", "MEPFamilyConnectorCalculation", 6, 1, Creatable},
    {"MEPFamilyConnectorCalculationPiping", "MEPFamilyConnectorCalculation", 8, 1, Creatable},
    {"MEPFamilyConnectorDataCtc", "MEPFamilyConnectorDataModifier", 0, 1, Creatable},
    {"MEPFamilyConnectorDataElectrical", "MEPFamilyConnectorDataModifier", 0, 1, Creatable},
    {"MEPFamilyConnectorDataHvac", "MEPFamilyConnectorDataModifier", 1, 2, Creatable},
    {"MEPFamilyConnectorDataModifier", "MEPConnectorDataModifier", 0, 3, Creatable},
    {"MEPFamilyConnectorDataPiping", "MEPFamilyConnectorDataModifier", 0, 1, Creatable},
    {"MEPFamilyInstanceConnectionBehaviorModifier", "MEPConnectionBehaviorModifier", 0, 0, Creatable},
    {"MEPFamilySurfaceConnectorDataModifier", "MEPFamilyConnectorDataModifier", 0, 2, Creatable},
    {"MEPFamilySurfaceConnectorPosition", "FamilyConnectorPosition", 2, 1, Creatable},
    {"PartMakerMethodForFamilyInstance", "PartMakerMethod", 0, 2, Creatable},
    {"PartTypeFamily", "PartTypeBaseCell", 0, 1, Creatable},
    {"PartTypeFamilyPiping", "PartTypeFamily", 0, 4, Creatable, "PipePartTypeCell"},
    {"StructuralInstanceUsageFilter", "TypedElementSlowFilter", -1, 0, Abstract},
    {"StructuralMaterialTypeFilter", "TypedElementSlowFilter", -1, 0, Abstract},
    {"StructuralSection", "AObject", 2, 0, Abstract},
    {"StructuralSectionAnalysisParams", "AObject", 15, 0, Creatable},
    {"CategoryAndParamValueSymbolPredicate", "SymbolPredicate", -1, 0, Abstract},
};
}  // namespace

// Goes from the stored name to the runtime class, and from there to the base and the field table.
// A failed ASSERT leaves the whole test, so the rows after it are not checked in that run.
TEST(PublicClasses, PublicClassesKeepTheirNamesBasesAndFieldTables) {
    for (const PublicClass& expected : kClasses) {
        // Adds the class name to the failure messages, which would otherwise not tell which row of
        // the loop they belong to.
        SCOPED_TRACE(expected.name);
        const ARuntimeClass* found = ARuntimeClass::findClassByPersistentName(expected.storedName);
        // Has to be fatal, since the lines below dereference the result.
        ASSERT_TRUE(found);
        EXPECT_STREQ(expected.storedName, found->getPersistentName());
        // The base is compared by getName(), not by its persistent name, so the base column must
        // hold class names even where a base is stored under another one.
        EXPECT_STREQ(expected.base, found->getBaseClass()->getName());
        EXPECT_EQ(expected.kind == Creatable, found->canCreate());
        const ADDTable* table = found->getFields();
        // Compares two conditions: a row with 0 fields and no table fails, and so does a row with
        // -1 and a table.
        ASSERT_EQ(expected.fields >= 0, table != nullptr);
        if (table) {
            EXPECT_EQ(expected.fields, static_cast<int>(table->getEntries().size()));
            EXPECT_EQ(expected.version, table->getVersion());
        }
    }
}
