// Definitions of the built-in parameters of the module's elements, one row each, in the order in which they are added
// to the host's table.
#include "Instances/InstanceEnumerations.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTable.h"

namespace {

// Selects the ParamDef subclass that makeDefinition creates, so a new kind also needs a case
// there. The enumeration is unscoped to allow bare names in the rows. In return, its names hide
// any host type called Element or Material, for example, within this namespace.
enum Kind { Value, YesNo, String, LongText, Integer, Count, Element, LevelOrPlane, Material, FixtureUnit, JoinStatus };
// Becomes the argument of setReadOnly in addDefinitions: Editable passes false and ReadOnly passes
// true.
enum Access { Editable, ReadOnly };

// An aggregate filled by position, so the order of the members is the order of the columns in
// kRows. Reordering them means reordering every row. Trailing members can be left out and then
// take their defaults: {HYL_ELEC_PANEL_NAME, String} is an editable text.
struct Row {
    // Passed as the first constructor argument to every kind of definition. Nothing here looks for
    // duplicates: two rows with the same id would hand two definitions to the table.
    ElementId id;
    // Has no default of its own. A row with nothing but an id would still compile and get the
    // first enumerator, Value, and with the other defaults become an editable length.
    Kind kind;
    // Rows that go on to name a unit have to spell the access out, even if it is Editable, because
    // members can't be skipped in the middle.
    Access access = Editable;
    // Read by the Value case of makeDefinition alone. A unit in a row of another kind, such as
    // Integer, would compile but have no effect.
    UnitType::Enum unit = UnitType::Length;  // only for values
    // Independent of the access: HYL_ELEC_MAINS is Computed and editable, while
    // ANALYTICAL_MODEL_LENGTH is Computed and read-only. Like the unit, it has no effect on other
    // kinds.
    AllowedValues::Enum allowed = AllowedValues::Entered;
};

// A new parameter of an existing kind needs just one row here; no other code in this file refers
// to single ids. Being constexpr, the table is complete before any dynamic initialization starts,
// so kInit can rely on it at once. Rows of kind Value state all five columns, even where they
// equal the defaults, so changing a default of Row doesn't affect them.
constexpr Row kRows[] = {
    // Analytical model
    {STRUCTURAL_ANALYTICAL_HARD_POINTS, YesNo},
    {STRUCTURAL_ANALYTICAL_TESS_DEVIATION, Value, Editable, UnitType::Length, AllowedValues::Entered},
    {STRUCTURAL_ANALYTICAL_TESSELLATE, YesNo},
    {ANALYTICAL_MODEL_START_Z_PROJECTION, LevelOrPlane},
    {ANALYTICAL_MODEL_END_Z_PROJECTION, LevelOrPlane},
    {ANALYTICAL_MODEL_COLUMN_TOP_EXTENSION, LevelOrPlane},
    {ANALYTICAL_MODEL_COLUMN_BASE_EXTENSION, LevelOrPlane},
    {ANALYTICAL_MODEL_FLOOR_PROJECTION, LevelOrPlane},
    {ANALYTICAL_MODEL_WALL_TOP_PROJECTION, LevelOrPlane},
    {ANALYTICAL_MODEL_WALL_BASE_PROJECTION, LevelOrPlane},
    {ANALYTICAL_MODEL_LENGTH, Value, ReadOnly, UnitType::Length, AllowedValues::Computed},
    {ANALYTICAL_MODEL_ROTATION, Value, ReadOnly, UnitType::Angle, AllowedValues::Offset},
    {ANALYTICAL_MODEL_AREA, Value, ReadOnly, UnitType::Area, AllowedValues::Computed},
    {ANALYTICAL_MODEL_PERIMETER, Value, ReadOnly, UnitType::Length, AllowedValues::Computed},
    // Connector section and size texts
    {HYL_SECTION, Integer, ReadOnly},
    {HYL_DUCT_SIZE_FORMATTED_PARAM, String, ReadOnly},
    {HYL_PIPE_SIZE_FORMATTED_PARAM, String, ReadOnly},
    // Instance placement, levels and attachments
    {STRUCTURAL_BEAM_END0_ELEVATION, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {STRUCTURAL_BEAM_END1_ELEVATION, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {BEAM_V_JUSTIFICATION_OTHER_VALUE, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {STRUCTURAL_BEND_DIR_ANGLE, Value, Editable, UnitType::Angle, AllowedValues::Offset},
    {HOST_ID_PARAM, Element, ReadOnly},
    {FAMILY_BASE_LEVEL_OFFSET_PARAM, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {FAMILY_TOP_LEVEL_OFFSET_PARAM, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {INSTANCE_ELEVATION_PARAM, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {INSTANCE_SILL_HEIGHT_PARAM, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {INSTANCE_HEAD_HEIGHT_PARAM, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {INSTANCE_FREE_HOST_PARAM, String, ReadOnly},
    {INSTANCE_FREE_HOST_OFFSET_PARAM, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {INSTANCE_MOVES_WITH_GRID_PARAM, YesNo},
    {INSTANCE_LENGTH_PARAM, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {STRUCTURAL_MATERIAL_PARAM, Material},
    {STRUCTURAL_FRAME_CUT_LENGTH, Value, ReadOnly, UnitType::Length, AllowedValues::Entered},
    {STRUCTURAL_ATTACHMENT_START_VALUE_DISTANCE, Value, Editable, UnitType::Length, AllowedValues::Entered},
    {STRUCTURAL_ATTACHMENT_END_VALUE_DISTANCE, Value, Editable, UnitType::Length, AllowedValues::Entered},
    {STRUCTURAL_ATTACHMENT_START_VALUE_RATIO, Value, Editable, UnitType::Number, AllowedValues::Offset},
    {STRUCTURAL_ATTACHMENT_END_VALUE_RATIO, Value, Editable, UnitType::Number, AllowedValues::Offset},
    {STRUCTURAL_ATTACHMENT_START_VALUE_ELEVATION, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {STRUCTURAL_ATTACHMENT_END_VALUE_ELEVATION, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {INSTANCE_MOVE_TOP_WITH_GRIDS, YesNo},
    {INSTANCE_MOVE_BASE_WITH_GRIDS, YesNo},
    {STRUCTURAL_ATTACHMENT_BASE_DISTANCE, Value, Editable, UnitType::Length, AllowedValues::Entered},
    {STRUCTURAL_ATTACHMENT_BASE_RATIO, Value, Editable, UnitType::Number, AllowedValues::Offset},
    {STRUCTURAL_ATTACHMENT_TOP_DISTANCE, Value, Editable, UnitType::Length, AllowedValues::Entered},
    {STRUCTURAL_ATTACHMENT_TOP_RATIO, Value, Editable, UnitType::Number, AllowedValues::Offset},
    {CURTAIN_WALL_PANEL_HOST_ID, Element, ReadOnly},
    {STRUCTURAL_BEAM_START_ATTACHMENT_DISTANCE, Value, Editable, UnitType::Length, AllowedValues::Entered},
    {STRUCTURAL_BEAM_END_ATTACHMENT_DISTANCE, Value, Editable, UnitType::Length, AllowedValues::Entered},
    {STRUCTURAL_BEAM_START_SUPPORT, YesNo},
    {STRUCTURAL_BEAM_END_SUPPORT, YesNo},
    {STRUCTURAL_ANALYTICAL_PROJECT_MEMBER_PLANE, LevelOrPlane},
    {COLUMN_TOP_ATTACHMENT_OFFSET_PARAM, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {COLUMN_BASE_ATTACHMENT_OFFSET_PARAM, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {COLUMN_TOP_ATTACHED_PARAM, YesNo, ReadOnly},
    {COLUMN_BASE_ATTACHED_PARAM, YesNo, ReadOnly},
    {ELEM_ROOM_ID, Element, ReadOnly},
    {SCHEDULE_BASE_LEVEL_OFFSET_PARAM, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {SCHEDULE_TOP_LEVEL_OFFSET_PARAM, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {STRUCTURAL_ANALYTICAL_COLUMN_RIGID_LINK, YesNo},
    // Planting
    {RENDER_PLANT_TRIM_HEIGHT, Value, Editable, UnitType::Length, AllowedValues::Entered},
    // Curtain system panels
    {CURTAIN_WALL_SYSPANEL_OFFSET, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {CURTAIN_WALL_SYSPANEL_THICKNESS, Value, Editable, UnitType::Length, AllowedValues::Computed},
    // Adaptive instance flip
    {FLEXIBLE_INSTANCE_FLIP, YesNo},
    // Framing positioning
    {START_EXTENSION, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {END_EXTENSION, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {START_JOIN_CUTBACK, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {END_JOIN_CUTBACK, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {Y_OFFSET_VALUE, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {Z_OFFSET_VALUE, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {START_Y_OFFSET_VALUE, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {START_Z_OFFSET_VALUE, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {END_Y_OFFSET_VALUE, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {END_Z_OFFSET_VALUE, Value, Editable, UnitType::Length, AllowedValues::Offset},
    // Framing join status
    {STRUCT_FRAM_JOIN_STATUS, JoinStatus, ReadOnly},
    // Electrical panels
    {HYL_ELEC_PANEL_SCHEDULE_HEADER_NOTES_PARAM, LongText},
    {HYL_ELEC_PANEL_SCHEDULE_FOOTER_NOTES_PARAM, LongText},
    {HYL_ELEC_PANEL_TOTAL_DEMAND_FACTOR_PARAM, Value, ReadOnly, UnitType::DemandFactor, AllowedValues::Offset},
    {HYL_ELEC_PANEL_TOTAL_CONNECTED_CURRENT_PARAM, Value, ReadOnly, UnitType::ElectricalCurrent, AllowedValues::Offset},
    {HYL_ELEC_PANEL_TOTAL_DEMAND_CURRENT_PARAM, Value, ReadOnly, UnitType::ElectricalCurrent, AllowedValues::Offset},
    {HYL_ELEC_LOADSUMMARY_LOADCLASSIFICATION_PARAM, String, ReadOnly},
    {HYL_ELEC_LOADSUMMARY_CONNECTED_LOAD_PARAM, String, ReadOnly},
    {HYL_ELEC_LOADSUMMARY_DEMAND_FACTOR_PARAM, String, ReadOnly},
    {HYL_ELEC_LOADSUMMARY_DEMAND_LOAD_PARAM, String, ReadOnly},
    {HYL_ELEC_LOADSUMMARY_CONNECTED_CURRENT_PARAM, String, ReadOnly},
    {HYL_ELEC_LOADSUMMARY_DEMAND_CURRENT_PARAM, String, ReadOnly},
    {HYL_ELEC_LOADSUMMARY_DEMAND_FACTOR_RULE_PARAM, String, ReadOnly},
    {HYL_ELEC_PANEL_CURRENT_PHASEA_PARAM, Value, Editable, UnitType::ElectricalCurrent, AllowedValues::Offset},
    {HYL_ELEC_PANEL_CURRENT_PHASEB_PARAM, Value, Editable, UnitType::ElectricalCurrent, AllowedValues::Offset},
    {HYL_ELEC_PANEL_CURRENT_PHASEC_PARAM, Value, Editable, UnitType::ElectricalCurrent, AllowedValues::Offset},
    {HYL_ELEC_PANEL_LOCATION_PARAM, String, ReadOnly},
    {HYL_ELECTRICAL_DATA, String, ReadOnly},
    {HYL_ELEC_PANEL_TOTALLOAD_PARAM, Value, ReadOnly, UnitType::ApparentPower, AllowedValues::Offset},
    {HYL_ELEC_PANEL_TOTALESTLOAD_PARAM, Value, ReadOnly, UnitType::ApparentPower, AllowedValues::Offset},
    {HYL_ELEC_PANEL_TOTALLOAD_OTHER_PARAM, Value, ReadOnly, UnitType::ApparentPower, AllowedValues::Offset},
    {HYL_ELEC_PANEL_TOTALESTLOAD_OTHER_PARAM, Value, ReadOnly, UnitType::ApparentPower, AllowedValues::Offset},
    {HYL_ELEC_PANEL_TOTALLOAD_POWER_PARAM, Value, ReadOnly, UnitType::ApparentPower, AllowedValues::Offset},
    {HYL_ELEC_PANEL_TOTALESTLOAD_POWER_PARAM, Value, ReadOnly, UnitType::ApparentPower, AllowedValues::Offset},
    {HYL_ELEC_PANEL_TOTALLOAD_LIGHT_PARAM, Value, ReadOnly, UnitType::ApparentPower, AllowedValues::Offset},
    {HYL_ELEC_PANEL_TOTALESTLOAD_LIGHT_PARAM, Value, ReadOnly, UnitType::ApparentPower, AllowedValues::Offset},
    {HYL_ELEC_PANEL_TOTALLOAD_HVAC_PARAM, Value, ReadOnly, UnitType::ApparentPower, AllowedValues::Offset},
    {HYL_ELEC_PANEL_TOTALESTLOAD_HVAC_PARAM, Value, ReadOnly, UnitType::ApparentPower, AllowedValues::Offset},
    {HYL_ELEC_PANEL_NAME, String},
    {HYL_ELEC_MAX_POLE_BREAKERS, Count},
    {HYL_ELEC_SHORT_CIRCUIT_RATING, String},
    {HYL_ELEC_MOUNTING, String},
    {HYL_ELEC_MAINS, Value, Editable, UnitType::ElectricalCurrent, AllowedValues::Computed},
    {HYL_ELEC_ENCLOSURE, String},
    {HYL_ELEC_MODIFICATIONS, String},
    {HYL_ELEC_CIRCUIT_PREFIX, String},
    {HYL_ELEC_CIRCUIT_PREFIX_SEPARATOR, String},
    {HYL_ELEC_PANEL_FEED_PARAM, String},
    {HYL_ELEC_PANEL_MAINSTYPE_PARAM, String},
    {HYL_ELEC_PANEL_MCB_RATING_PARAM, Value, Editable, UnitType::ElectricalCurrent, AllowedValues::Computed},
    {HYL_ELEC_PANEL_SUPPLY_FROM_PARAM, String, ReadOnly},
    {HYL_ELEC_PANEL_SUBFEED_LUGS_PARAM, YesNo},
    {HYL_ELEC_PANEL_BUSSING_PARAM, String},
    {HYL_ELEC_PANEL_GROUND_BUS_PARAM, YesNo},
    {HYL_ELEC_PANEL_NEUTRAL_BUS_PARAM, YesNo},
    {HYL_ELEC_PANEL_NEUTRAL_RATING_PARAM, Value, Editable, UnitType::DemandFactor, AllowedValues::Offset},
    {HYL_ELEC_PANEL_NUMPHASES_PARAM, Integer, ReadOnly},
    {HYL_ELEC_PANEL_NUMWIRES_PARAM, Integer, ReadOnly},
    // Electrical circuits
    {HYL_ELEC_CIRCUIT_FRAME_PARAM, Value, Editable, UnitType::ElectricalCurrent, AllowedValues::Entered},
    {HYL_ELEC_CIRCUIT_NUMBER_OF_ELEMENTS_PARAM, Integer, ReadOnly},
    {HYL_ELEC_CIRCUIT_NOTES_PARAM, String},
    {HYL_ELEC_CIRCUIT_WIRE_SIZE_PARAM, String},
    {HYL_ELEC_CIRCUIT_RATING_PARAM, Value, Editable, UnitType::ElectricalCurrent, AllowedValues::Entered},
    {HYL_ELEC_CIRCUIT_LENGTH_PARAM, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {HYL_ELEC_VOLTAGE_DROP_PARAM, Value, Editable, UnitType::ElectricalPotential, AllowedValues::Offset},
    {HYL_ELEC_APPARENT_CURRENT_PHASEC_PARAM, Value, Editable, UnitType::ElectricalCurrent, AllowedValues::Offset},
    {HYL_ELEC_APPARENT_CURRENT_PHASEB_PARAM, Value, Editable, UnitType::ElectricalCurrent, AllowedValues::Offset},
    {HYL_ELEC_APPARENT_CURRENT_PHASEA_PARAM, Value, Editable, UnitType::ElectricalCurrent, AllowedValues::Offset},
    {HYL_ELEC_APPARENT_CURRENT_PARAM, Value, Editable, UnitType::ElectricalCurrent, AllowedValues::Offset},
    {HYL_ELEC_TRUE_CURRENT_PHASEC_PARAM, Value, Editable, UnitType::ElectricalCurrent, AllowedValues::Offset},
    {HYL_ELEC_TRUE_CURRENT_PHASEB_PARAM, Value, Editable, UnitType::ElectricalCurrent, AllowedValues::Offset},
    {HYL_ELEC_TRUE_CURRENT_PHASEA_PARAM, Value, Editable, UnitType::ElectricalCurrent, AllowedValues::Offset},
    {HYL_ELEC_TRUE_CURRENT_PARAM, Value, Editable, UnitType::ElectricalCurrent, AllowedValues::Offset},
    {HYL_ELEC_TRUE_LOAD_PHASEA, Value, Editable, UnitType::ElectricalPower, AllowedValues::Offset},
    {HYL_ELEC_TRUE_LOAD_PHASEB, Value, Editable, UnitType::ElectricalPower, AllowedValues::Offset},
    {HYL_ELEC_TRUE_LOAD_PHASEC, Value, Editable, UnitType::ElectricalPower, AllowedValues::Offset},
    {HYL_ELEC_APPARENT_LOAD_PHASEA, Value, Editable, UnitType::ApparentPower, AllowedValues::Offset},
    {HYL_ELEC_APPARENT_LOAD_PHASEB, Value, Editable, UnitType::ApparentPower, AllowedValues::Offset},
    {HYL_ELEC_APPARENT_LOAD_PHASEC, Value, Editable, UnitType::ApparentPower, AllowedValues::Offset},
    {HYL_ELEC_CIRCUIT_NAME, String},
    {HYL_ELEC_CIRCUIT_WIRE_NUM_GROUNDS_PARAM, Integer},
    {HYL_ELEC_CIRCUIT_WIRE_NUM_NEUTRALS_PARAM, Integer},
    {HYL_ELEC_CIRCUIT_WIRE_NUM_HOTS_PARAM, Integer},
    {HYL_ELEC_CIRCUIT_WIRE_NUM_RUNS_PARAM, Integer},
    {HYL_ELEC_CIRCUIT_NUMBER, String, ReadOnly},
    {HYL_ELEC_CIRCUIT_PANEL_PARAM, String, ReadOnly},
    {CIRCUIT_LOAD_CLASSIFICATION_PARAM, String},
    {HYL_ELEC_CIRCUIT_START_SLOT, Integer, ReadOnly},
    {HYL_ELEC_CIRCUIT_PATH_OFFSET_PARAM, Value, Editable, UnitType::Length, AllowedValues::Offset},
    // Piping and fire protection
    {HYL_PIPE_MATERIAL_PARAM, Material},
    {HYL_PIPE_FRICTION_PARAM, Value, Editable, UnitType::PipeFriction, AllowedValues::Entered},
    {HYL_PIPE_VELOCITY_PARAM, Value, Editable, UnitType::PipeVelocity, AllowedValues::Entered},
    {HYL_PIPE_FRICTION_FACTOR_PARAM, Value, Editable, UnitType::Number, AllowedValues::Offset},
    {HYL_PIPE_RELATIVE_ROUGHNESS_PARAM, Value, Editable, UnitType::Number, AllowedValues::Offset},
    {HYL_PIPE_REYNOLDS_NUMBER_PARAM, Value, Editable, UnitType::Number, AllowedValues::Offset},
    {HYL_PIPE_INNER_DIAM_PARAM, Value, Editable, UnitType::PipeSize, AllowedValues::Offset},
    {HYL_PIPE_ADDITIONAL_FLOW_PARAM, Value, Editable, UnitType::PipeFlow, AllowedValues::Entered},
    {HYL_PIPE_VALVE_LOSS_CVFACTOR_PARAM, Value, Editable, UnitType::Number, AllowedValues::Offset},
    {HYL_PIPE_TYPE_VALVE_LOSS_CVFACTOR_PARAM, Value, Editable, UnitType::Number, AllowedValues::Offset},
    {HYL_PIPE_TYPE_FITTING_LOSS_KFACTOR_PARAM, Value, Editable, UnitType::Number, AllowedValues::Offset},
    {HYL_PIPE_INSULATION_THICKNESS, Value, Editable, UnitType::PipeSize, AllowedValues::Entered},
    {HYL_PIPE_CWFU_PARAM, FixtureUnit},
    {HYL_PIPE_HWFU_PARAM, FixtureUnit},
    {HYL_PIPE_WFU_PARAM, FixtureUnit},
    {HYL_FP_SPRINKLER_K_FACTOR_PARAM, Value, Editable, UnitType::Number, AllowedValues::Entered},
    {HYL_FP_SPRINKLER_TEMPERATURE_RATING_PARAM, Value, Editable, UnitType::Temperature, AllowedValues::Offset},
    {HYL_FP_SPRINKLER_ORIFICE_SIZE_PARAM, Value, Editable, UnitType::PipeSize, AllowedValues::Entered},
    {PIPING_CONNECTION_TYPE, String},
    {PIPING_GENDER_TYPE, String},
    {HYL_PIPE_SIZE_MINIMUM, Value, ReadOnly, UnitType::PipeSize, AllowedValues::Offset},
    {HYL_PIPE_SIZE_MAXIMUM, Value, ReadOnly, UnitType::PipeSize, AllowedValues::Offset},
    // Slanted column extensions
    {SLANTED_COLUMN_TOP_EXTENSION, Value, Editable, UnitType::Length, AllowedValues::Offset},
    {SLANTED_COLUMN_BASE_EXTENSION, Value, Editable, UnitType::Length, AllowedValues::Offset},
};

// Builds the definition of the one kind that needs more than a constructor call, as its choices
// are added one by one. The caller receives ownership, as with the other kinds.
ParamDef* makeJoinStatus(ElementId id) {
    // Kept as the concrete type, because the choices are added through it; it converts to ParamDef
    // only on return.
    auto* choices = new ParamDefComboStatic(id);
    // Each choice pairs an enumeration value with the resource of its text. The resource is given
    // by name and by number, so both have to be changed together. A further status would need its
    // own call here to become a choice.
    choices->add(StructuralFramingJoinStatus::BothJoinsEnabled,
                 ResourceId("String_Generated_Enum_StructuralFramingJoinStatus_BothJoinsEnabled", 6466));
    choices->add(StructuralFramingJoinStatus::NotBothJoinsEnabled,
                 ResourceId("String_Generated_Enum_StructuralFramingJoinStatus_NotBothJoinsEnabled", 6467));
    // Still without its access at this point. addDefinitions sets it afterwards, which makes
    // STRUCT_FRAM_JOIN_STATUS read-only like any other row with ReadOnly.
    return choices;
}

// Creates the definition for one row and leaves ownership to the caller. It uses the id and the
// kind, and for values also the unit and the allowed values. The access is not applied here, so a
// definition from this function alone doesn't reflect the whole row.
ParamDef* makeDefinition(const Row& row) {
    // There is no default label, so compilers can warn about a kind without a case.
    switch (row.kind) {
        case Value:
            // The only case that reads the last two columns. For ANALYTICAL_MODEL_ROTATION it
            // passes UnitType::Angle and AllowedValues::Offset.
            return new ParamDefValue(row.id, row.unit, row.allowed, false);
        case YesNo:
            // Used for editable switches as well as for states that are only shown, such as
            // COLUMN_TOP_ATTACHED_PARAM, which is read-only through its row.
            return new ParamDefYesNo(row.id, ElementId(), false);
        case String:
            // Also serves quantities that are shown as finished text, such as
            // HYL_DUCT_SIZE_FORMATTED_PARAM. Such rows have no unit, since a unit would be ignored
            // here.
            return new ParamDefString(row.id, true);
        case LongText:
            // A class of its own rather than ParamDefString; the header and footer notes of panel
            // schedules use it.
            return new ParamDefTextBrowseEdit(row.id, false);
        case Integer:
            // The bounds span the whole int range, so the definition excludes no number, not even
            // a negative one. HYL_ELEC_CIRCUIT_WIRE_NUM_HOTS_PARAM, for instance, is editable and
            // has no lower limit here.
            return new ParamDefInt(row.id, INT_MIN, INT_MAX);
        case Count:
            // The same class as for Integer, but with 0 as the lower bound: for
            // HYL_ELEC_MAX_POLE_BREAKERS, 0 and 42 are within the range and -1 is not. Choose this
            // kind for editable numbers that must not be negative.
            return new ParamDefInt(row.id, 0, INT_MAX);
        case Element:
            // The rows of this kind refer to a host or a room and are all read-only.
            return new ParamDefElementId(row.id);
        case LevelOrPlane:
            // Takes nothing but the id. All rows of this kind belong to the analytical model and
            // are editable.
            return new ParamDefLevelsAndNamedRefPlanes(row.id);
        case Material:
            // ParamReplacement.cpp recognizes material parameters by this class. With another
            // class here, its search for a family's single material parameter would no longer
            // match parameters defined by these rows.
            return new ParamDefMaterialBrowse(row.id, 0, -1);
        case FixtureUnit:
            // Fixture units have their own class, so their rows name no unit, unlike the other
            // piping quantities, which are of kind Value.
            return new ParamDefFixtureUnit(row.id);
        case JoinStatus:
            // Delegated, because the choices must be added before the definition is returned.
            return makeJoinStatus(row.id);
    }
    // Reached only by a kind without a case. addDefinitions uses the result without a check, so
    // every kind has to return a definition above.
    return nullptr;
}

// Callback for kInit. Turns each row into a definition, applies the access and hands it to the
// table. A row like {HYL_SECTION, Integer, ReadOnly} thus becomes a ParamDefInt over the full
// range with setReadOnly(true).
void addDefinitions(ParamTable* table) {
    // Goes through the rows from top to bottom, so moving a row also moves its place in the
    // sequence of addParam calls.
    for (const Row& row : kRows) {
        ParamDef* definition = makeDefinition(row);
        // Called for every row, also with false, so the result never depends on what a constructor
        // sets. It comes before addParam, while the definition still belongs to this function.
        definition->setReadOnly(row.access == ReadOnly);
        table->addParam(definition);  // takes ownership
    }
}

// Nothing calls addDefinitions directly. This object passes it to the host when the module's
// static objects are initialized, so it must stay even though no code reads it.
const ParamTableInit kInit(addDefinitions, false);

}  // namespace
