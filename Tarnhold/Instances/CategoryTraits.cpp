/*
 * Looks up fixed behaviour flags for a category in a constant table, so that callers ask about one
 * trait instead of listing categories themselves. The lookup is a linear search and keeps no
 * state.
 */
#include "Instances/CategoryTraits.h"

#include "TovelDB/Document/BuiltInIds.h"

#include <algorithm>

namespace {

// `traits` is a sum of CategoryTrait bits, so a single row can carry several independent answers.
struct Row {
    ElementId category;
    int traits;
};

using enum CategoryTrait::Enum;
// The order of the rows doesn't matter to the search, but each category must have one row only:
// the search stops at the first match, so traits in a second row would be ignored.
constexpr Row kRows[] = {
    {OST_CableTrayFitting, IsService},
    {OST_Casework, StandsInRooms},
    {OST_Columns, StandsInRooms},
    {OST_CommunicationDevices, StandsInRooms | NeedsRoom | NeedsSpaceIfConnected | IsService | KeepsSymbolUpright},
    {OST_ConduitFitting, IsService},
    {OST_DataDevices, StandsInRooms | NeedsRoom | NeedsSpaceIfConnected | IsService | KeepsSymbolUpright},
    {OST_Doors, StandsInRooms},
    {OST_DuctAccessory, StandsInRooms | NeedsRoom | IsService},
    {OST_DuctFitting, StandsInRooms | NeedsRoom | IsService},
    {OST_DuctTerminal, StandsInRooms | NeedsRoom | NeedsSpaceIfConnected | IsService},
    {OST_ElectricalEquipment, StandsInRooms | NeedsRoom | NeedsSpace | IsService},
    {OST_ElectricalFixtures, StandsInRooms | NeedsRoom | NeedsSpaceIfConnected | IsService | KeepsSymbolUpright},
    {OST_FireAlarmDevices, StandsInRooms | NeedsRoom | NeedsSpaceIfConnected | IsService | KeepsSymbolUpright},
    {OST_Furniture, StandsInRooms},
    {OST_FurnitureSystems, StandsInRooms},
    {OST_GenericModel, StandsInRooms},
    {OST_LayoutPathBase_Pipings, IsService},
    {OST_LayoutPath_Bases, IsService},
    {OST_LightingDevices, StandsInRooms | NeedsRoom | NeedsSpaceIfConnected | IsService | KeepsSymbolUpright},
    {OST_LightingFixtures, StandsInRooms | NeedsRoom | NeedsSpace | IsService},
    {OST_MechanicalEquipment, StandsInRooms | NeedsRoom | NeedsSpace | IsService},
    {OST_NurseCallDevices, StandsInRooms | NeedsRoom | NeedsSpaceIfConnected | IsService | KeepsSymbolUpright},
    {OST_Parking, StandsInRooms},
    {OST_PipeAccessory, StandsInRooms | NeedsRoom | IsService},
    {OST_PipeFitting, StandsInRooms | NeedsRoom | IsService},
    {OST_Planting, StandsInRooms},
    {OST_PlumbingFixtures, StandsInRooms | NeedsRoom},
    {OST_SecurityDevices, StandsInRooms | NeedsRoom | NeedsSpaceIfConnected | IsService | KeepsSymbolUpright},
    {OST_Site, StandsInRooms},
    {OST_SpecialityEquipment, StandsInRooms | NeedsRoom | NeedsSpaceIfConnected},
    {OST_Sprinklers, StandsInRooms | NeedsRoom | IsService | KeepsSymbolUpright},
    {OST_StructuralColumns, StandsInRooms},
    {OST_StructuralFoundation, StandsInRooms},
    {OST_TelephoneDevices, StandsInRooms | NeedsRoom | NeedsSpaceIfConnected | IsService | KeepsSymbolUpright},
    {OST_Windows, StandsInRooms},
};

}  // namespace

bool hasTrait(ElementId category, CategoryTrait::Enum trait) {
    // A category without a row has no traits at all. The comparison with the end must come first,
    // because there is no row to read in that case. For example, sprinklers have 1 + 2 + 16 + 32 =
    // 51: testing NeedsRoom gives 51 & 2 = 2, which is true, while NeedsSpace gives 51 & 4 = 0,
    // which is false.
    const auto* row = std::ranges::find(kRows, category, &Row::category);
    return row != std::end(kRows) && (row->traits & trait);
}
