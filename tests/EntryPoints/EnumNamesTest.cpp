/*
 * Checks that enum values are turned into the right names and display texts, and that values
 * without a name give null and those without a text an empty string.
 */
#include "Connectors/FamilyConnectorEnumerations.h"
#include "Family/FamilyEnumerations.h"
#include "Instances/InstanceEnumerations.h"
#include "Ostrel/AString.h"
#include "Ostrel/EnumNames.h"
#include "Structure/StructureEnumerations.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

#include <gtest/gtest.h>

TEST(EnumNames, EnumNamesMatchTheirValues) {
    // The first argument only supplies the enum type, and its value is ignored. This allows
    // numbers to be tested that have no enumerator, such as -1.
    const auto name = [](auto kind, int value) { return Enum::getNameAsConstChar(decltype(kind)(value)); };
    EXPECT_EQ(nullptr, name(ColumnAttachmentCutStyle::Enum(), 3));
    EXPECT_EQ(nullptr, name(FamilySurfaceConnectorIndex::Enum(), 0));
    EXPECT_STREQ("SurfaceConnectorBase", name(FamilySurfaceConnectorIndex::Enum(), 1000));
    EXPECT_STREQ("Max", name(OffsetYReferenceType::Enum(), 4));
    EXPECT_EQ(nullptr, name(OffsetZReferenceType::Enum(), 5));
    EXPECT_STREQ("NotAReference", name(FamilyInstanceReferenceType::Enum(), 11));
    EXPECT_EQ(nullptr, name(StructuralType::Enum(), -1));
}

TEST(EnumNames, JoinStatusHasADisplayText) {
    const auto text = [](int value) { return Enum::getText(StructuralFramingJoinStatus::Enum(value)); };
    EXPECT_EQ("Not both ends can join", text(1));
    EXPECT_EQ("", text(2));
}
