/*
 * Supplies the choices of member parameters from constant tables and narrows each list to the
 * values that every selected member can take. The constructors near the end pair a table with a
 * predicate; the base class walks the table, runs the predicate on the members and looks up the
 * texts. A static object at the bottom passes on the function that creates the definitions for the
 * parameter table.
 */
#include "Structure/MemberParamDefs.h"

#include "CurveDrivers/CurveDriverEnumerations.h"
#include "CurveDrivers/SlantedColumnUtil.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Parameters/FamInstParams.h"
#include "Structure/StructureEnumerations.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamTable.h"

#include <algorithm>

// The table and the predicate are not in the field lists. Each derived constructor supplies them,
// also when it is called with the default id.
A_CLASS_DEF(ParamDefOfMembers, ParamDefCombo, A_ABSTRACT)
A_FIELDS(ParamDefOfMembers, 0)
A_CLASS_DEF(ParamDefColumnAttJust, ParamDefOfMembers, A_CREATE)
A_FIELDS(ParamDefColumnAttJust, 0)
A_CLASS_DEF(ParamDefColumnType, ParamDefOfMembers, A_CREATE)
A_FIELDS(ParamDefColumnType, 0)
A_CLASS_DEF(ParamDefFramingUsage, ParamDefOfMembers, A_CREATE)
A_FIELDS(ParamDefFramingUsage, 0)

void ParamDefOfMembers::getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const {
    list->clear();
    // A null selection keeps every choice, and so does an empty one, because all_of is true for no
    // elements. With a column and a beam selected, the style test fails for the beam, so no column
    // style is offered.
    for (const Choice& choice : m_choices)
        if (!selected || std::all_of(selected->begin(), selected->end(), [&](ElementId id) {
                return m_canTake(doc->getElementAs<FamilyInstance>(id), choice.value);
            }))
            list->add(choice.value);
}

// False both for a value that isn't in the table and for a text that fails to load. In the first
// case `text` is left as it was.
bool ParamDefOfMembers::getChoiceText(const ADocument*, int value, AString* text) const {
    const auto choice = std::ranges::find(m_choices, value, &Choice::value);
    return choice != m_choices.end() && text->loadString(choice->text);
}

namespace {

using Choice = ParamDefOfMembers::Choice;
using Justification = ColumnAttachmentJustification;
using Style = SlantedOrVericalColumnType;
using Usage = StructuralInstanceUsage;

// The definitions keep a span over this array and not a copy, so it needs static lifetime. Choices
// are offered in the order of the rows.
constexpr Choice kJustifications[] = {
    {Justification::Minimum, {"IDS_COL_ATTACHMENT_JUSTIFICATION_MIN", 46844}},
    {Justification::Midpoint, {"IDS_COL_ATTACHMENT_JUSTIFICATION_MID", 46845}},
    {Justification::Maximum, {"IDS_COL_ATTACHMENT_JUSTIFICATION_MAX", 46846}},
    {Justification::Tangent, {"String_Family_ColAttachJustificationTangent", 6311}},
};

constexpr Choice kStyles[] = {
    {Style::CT_Vertical, {"String_Essentials_Vertical", 6269}},
    {Style::CT_AngleDriven, {"String_Family_SlantedOrientationDriven", 6225}},
    {Style::CT_EndPointDriven, {"String_Family_SlantedEndPointDriven", 6224}},
};

constexpr Choice kUsages[] = {
    {Usage::Column, {"IDS_USAGE_COLUMN", 60740}},          {Usage::Rank3, {"IDS_USAGE_MAIN_BEAM", 60741}},
    {Usage::Rank4, {"IDS_USAGE_SECONDARY_BEAM", 60742}},   {Usage::Rank5, {"IDS_USAGE_TERTIARY_BEAM", 60743}},
    {Usage::Dominant, {"IDS_USAGE_STIFFENER", 60744}},     {Usage::Brace, {"IDS_USAGE_BRACE", 60745}},
    {Usage::BraceOther, {"IDS_USAGE_KNEE_BRACE", 60746}},  {Usage::TrussBeam, {"IDS_USAGE_TRUSS_BEAM", 60747}},
    {Usage::TrussBrace, {"IDS_USAGE_TRUSS_BRACE", 60748}}, {Usage::Other, {"IDS_OTHER", 10918}},
    {Usage::Unset, {"IDS_USAGE_NOT_SET", 60749}},
};

// Null passes for all but Tangent, so a selected element that isn't a component removes just that
// one choice.
bool canMeetTarget(const FamilyInstance* column, int justification) {
    return justification != Justification::Tangent || (column && column->isCurveDrivenColumn());
}

// Columns can always have independent ends. The other two styles depend on the individual column,
// which SlantedColumnUtil decides.
bool canStand(const FamilyInstance* column, int style) {
    return column && column->getStructType() == StructuralType::Column &&
           (style == Style::CT_EndPointDriven || SlantedColumnUtil::isColumnStyleAcceptable(column, style));
}

bool canBeUsedAs(const FamilyInstance* member, int usage) {
    if (!member || (usage == Usage::Unset && !member->isDummy()))  // the usage can be changed but not cleared
        return false;
    // A column takes Column and nothing else. For other members the wanted usage is accepted only
    // if getAllowedUsage returns it unchanged: if asking for Rank3 gives Rank4, Rank3 isn't
    // offered.
    return member->getStructType() == StructuralType::Column
               ? usage == Usage::Column
               : getAllowedUsage(member, static_cast<Usage::Enum>(usage)) == usage;
}

}  // namespace

ParamDefColumnAttJust::ParamDefColumnAttJust(ElementId id) : ParamDefOfMembers(id, kJustifications, canMeetTarget) {}
ParamDefColumnType::ParamDefColumnType(ElementId id) : ParamDefOfMembers(id, kStyles, canStand) {}
ParamDefFramingUsage::ParamDefFramingUsage(ElementId id) : ParamDefOfMembers(id, kUsages, canBeUsedAs) {}

// ---- The module's definitions --------------------------------------------------------------------------------------

namespace {

void addDefinitions(ParamTable* table) {
    using Alignment = SCEndGeometryAlignment;
    table->addParam(new ParamDefColumnType(SLANTED_COLUMN_TYPE_PARAM));  // takes ownership
    table->addParam(new ParamDefFramingUsage(INSTANCE_STRUCT_USAGE_PARAM));
    // Both column ends have the same four choices, but each needs a definition of its own because
    // the table takes over every pointer that it is given.
    for (const ElementId param : {SLANTED_COLUMN_GEOMETRY_TREATMENT_TOP, SLANTED_COLUMN_GEOMETRY_TREATMENT_BASE}) {
        auto* treatment = new ParamDefComboStatic(param);
        treatment->add(Alignment::LocationLine, {"String_Family_GeometryAlignmentLocationLine", 6299});
        treatment->add(Alignment::Top, {"String_Family_GeometryAlignmentTop", 6297});
        treatment->add(Alignment::Center, {"String_Family_GeometryAlignmentCenter", 6300});
        treatment->add(Alignment::Bottom, {"String_Family_GeometryAlignmentBottom", 6298});
        table->addParam(treatment);
    }
}

// The constructor runs during static initialization and receives the function as a callback, which
// is why no code here calls addDefinitions directly.
const ParamTableInit kInit(addDefinitions, false);

}  // namespace
