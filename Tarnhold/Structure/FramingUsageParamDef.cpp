/*
 * Lets the user choose the usage of structural members from a list. One table ties each usage to
 * its text and serves both directions: getChoiceList offers its rows, filtered by the selected
 * members, and getChoiceText finds the text for a stored value. A static initialiser adds the
 * definition to the parameter table.
 */
#include "Structure/FramingUsageParamDef.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Parameters/FamInstParams.h"
#include "Structure/StructureEnumerations.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamTable.h"

#include <algorithm>

A_CLASS_DEF(ParamDefFramingUsage, ParamDefCombo, A_CREATE)
A_FIELDS(ParamDefFramingUsage, 0)

namespace {

using Usage = StructuralInstanceUsage;

// The order of the rows is the order in the list. A usage without a row can be neither offered nor
// named.
const struct {
    Usage::Enum usage;
    ResourceId text;
} kUsages[] = {
    {Usage::Column, {"IDS_USAGE_COLUMN", 60740}},          {Usage::Rank3, {"IDS_USAGE_MAIN_BEAM", 60741}},
    {Usage::Rank4, {"IDS_USAGE_SECONDARY_BEAM", 60742}},   {Usage::Rank5, {"IDS_USAGE_TERTIARY_BEAM", 60743}},
    {Usage::Dominant, {"IDS_USAGE_STIFFENER", 60744}},     {Usage::Brace, {"IDS_USAGE_BRACE", 60745}},
    {Usage::BraceOther, {"IDS_USAGE_KNEE_BRACE", 60746}},  {Usage::TrussBeam, {"IDS_USAGE_TRUSS_BEAM", 60747}},
    {Usage::TrussBrace, {"IDS_USAGE_TRUSS_BRACE", 60748}}, {Usage::Other, {"IDS_OTHER", 10918}},
    {Usage::Unset, {"IDS_USAGE_NOT_SET", 60749}},
};

// A column can only be a column. For other members a usage is possible if getAllowedUsage gives it
// back unchanged.
bool canBeUsedAs(const FamilyInstance* member, Usage::Enum usage) {
    if (!member)
        return false;
    return member->getStructType() == StructuralType::Column ? usage == Usage::Column
                                                             : getAllowedUsage(member, usage) == usage;
}

void addDefinition(ParamTable* table) { table->addParam(new ParamDefFramingUsage(INSTANCE_STRUCT_USAGE_PARAM)); }
const ParamTableInit kInit(addDefinition, false);

}  // namespace

void ParamDefFramingUsage::getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const {
    list->clear();
    // Without a selection, or with an empty one, all rows are offered. A selected element that
    // isn't a family instance rules out every row.
    for (const auto& row : kUsages)
        if (!selected || std::all_of(selected->begin(), selected->end(), [&](ElementId id) {
                return canBeUsedAs(doc->getElementAs<FamilyInstance>(id), row.usage);
            }))
            list->add(row.usage);
}

bool ParamDefFramingUsage::getChoiceText(const ADocument*, int value, AString* text) const {
    // An unknown value returns false and leaves the text as it was.
    const auto row =
        std::find_if(std::begin(kUsages), std::end(kUsages), [&](const auto& one) { return one.usage == value; });
    return row != std::end(kUsages) && text->loadString(row->text);
}
