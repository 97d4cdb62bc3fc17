// Built-in parameters that need special treatment in types. Used by the sources of FamilySymbol.
#pragma once

#include "TovelDB/Document/BuiltInIds.h"

#include <algorithm>
#include <iterator>

namespace FamilySymbolParams {

// Stored in the family; read-only for its types.
inline constexpr ElementId kClassification[] = {OMNICLASS_CODE, OMNICLASS_DESCRIPTION, MODEL_FAMILY_CLASSIFICATION};

// In display order.
inline constexpr ElementId kThermal[] = {ANALYTIC_CONSTRUCTION_LOOKUP_TABLE, ANALYTICAL_HEAT_TRANSFER_COEFFICIENT,
                                         ANALYTICAL_THERMAL_RESISTANCE, ANALYTICAL_SOLAR_HEAT_GAIN_COEFFICIENT,
                                         ANALYTICAL_VISUAL_LIGHT_TRANSMITTANCE};

// Determined by the curtain grid.
inline constexpr ElementId kPanelSizes[] = {CURTAIN_WALL_PANELS_WIDTH, CURTAIN_WALL_PANELS_HEIGHT, FAMILY_HEIGHT_PARAM,
                                            FAMILY_WIDTH_PARAM};

// Left out of the parameter list of every type in the category OST_PlumbingFixtures; see isHidden.
inline constexpr ElementId kPlumbingConnections[] = {
    PLUMBING_FIXTURES_TRAP,           PLUMBING_FIXTURES_DRAIN,           PLUMBING_FIXTURES_SUPPLY_PIPE,
    PLUMBING_FIXTURES_SUPPLY_FITTING, PLUMBING_FIXTURES_VENT_CONNECTION, PLUMBING_FIXTURES_WASTE_CONNECTION,
    PLUMBING_FIXTURES_CW_CONNECTION,  PLUMBING_FIXTURES_HW_CONNECTION};

// Compared with the category of the family, not of the type. Only a family in one of these
// categories, for which isNew2010() also holds, gets the two lists below applied.
inline constexpr ElementId kRailingCategories[] = {
    OST_StairsRailing,        OST_RailingSystemHardware, OST_StairsRailingBaluster, OST_StairsRailingRail,
    OST_RailingSystemSegment, OST_RailingSystemPost,     OST_RailingSystemPanel};
// Applies to types in the category OST_StairsRailingBaluster. The type's own category is tested
// here, in addition to the family's.
inline constexpr ElementId kHiddenOnBalusters[] = {ElementId(-1008633), ElementId(-1008625), ElementId(-1008624),
                                                   ElementId(-1008623), ElementId(-1008622)};
// The same for types in the category OST_StairsRailing. Types in the other railing categories hide
// nothing from either list.
inline constexpr ElementId kHiddenOnRailings[] = {ElementId(-1008621), ElementId(-1008620), ElementId(-1004005)};

}  // namespace FamilySymbolParams
