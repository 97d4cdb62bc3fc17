// The types of user-defined parameters, with their numbers and their names in column headers.
#include "TovelDB/Parameters/ParamTypeSpec.h"

#include "Ostrel/AString.h"
#include "TovelDB/Parameters/ParamDef.h"

#include <climits>
#include <cstring>

// Type -1 belongs to no kind, so this also differs from a default ParamTypeSpec, whose type is
// None (0).
const ParamTypeSpec invalidParamTypeSpec = {-1, -1, 0, 0};

namespace {

// Continues ParamType::None; FamilyType is defined in ParamType.
enum Kind : int { Text = 1, Integer = 2, YesNo = 3, Value = 4, Material = 5, Image = 6, MultilineText = 7 };

// One word that may stand in the brackets of a column header, with its kind and unit type. The
// unit type is -1 for kinds whose values have no unit.
struct KindName {
    const char* m_name;
    int m_kind;
    int m_unitType;
};

// The rows with kind Value differ only in their unit type. MultilineText has no row, so a header
// can't ask for it.
constexpr KindName kKindNames[] = {
    {"text", Text, -1},
    {"integer", Integer, -1},
    {"yesno", YesNo, -1},
    {"number", Value, UnitType::Number},
    {"length", Value, UnitType::Length},
    {"area", Value, UnitType::Area},
    {"volume", Value, UnitType::Volume},
    {"angle", Value, UnitType::Angle},
    {"current", Value, UnitType::ElectricalCurrent},
    {"potential", Value, UnitType::ElectricalPotential},
    {"power", Value, UnitType::ElectricalPower},
    {"load", Value, UnitType::ApparentPower},
    {"flow", Value, UnitType::PipeFlow},
    {"temperature", Value, UnitType::Temperature},
    {"material", Material, -1},
    {"image", Image, -1},
    {"type", ParamType::FamilyType, -1},
};

}  // namespace

bool ParamDefValue::getTypeSpec(ParamTypeSpec* type) const {
    *type = {Value, m_unitType, m_allowed, m_flag};
    return true;
}

// The four numbers have no room for limits, so an integer with a restricted range returns false,
// and paramDefToParamType turns that into the invalid spec.
bool ParamDefInt::getTypeSpec(ParamTypeSpec* type) const {
    *type = {Integer, -1, 0, 0};
    return m_lowest == INT_MIN && m_highest == INT_MAX;
}

bool ParamDefYesNo::getTypeSpec(ParamTypeSpec* type) const {
    *type = {YesNo, -1, 0, 0};
    return true;
}

bool ParamDefString::getTypeSpec(ParamTypeSpec* type) const {
    *type = {Text, -1, 0, 0};
    return true;
}

bool ParamDefTextBrowseEdit::getTypeSpec(ParamTypeSpec* type) const {
    *type = {MultilineText, -1, 0, 0};
    return true;
}

bool ParamDefMaterialBrowse::getTypeSpec(ParamTypeSpec* type) const {
    *type = {Material, -1, 0, 0};
    return true;
}

bool ParamDefImageSymbolBrowseEdit::getTypeSpec(ParamTypeSpec* type) const {
    *type = {Image, -1, 0, 0};
    return true;
}

// The detail holds the category id here, whereas for numbers it holds the unit type. It can only
// be interpreted together with m_type.
bool ParamDefFamType::getTypeSpec(ParamTypeSpec* type) const {
    *type = {ParamType::FamilyType, m_categoryId.getInt(), 0, 0};
    return true;
}

ParamTypeSpec paramDefToParamType(const ParamDef* definition) {
    ParamTypeSpec type;
    return definition && definition->getTypeSpec(&type) ? type : invalidParamTypeSpec;
}

// Makes the definition, then converts it back to check that nothing in the spec was lost.
// `definition` is assigned only on success.
Err paramTypeToParamDef(const ParamTypeSpec& type, Owner<ParamDef>* definition) {
    ParamDef* made = nullptr;
    switch (type.m_type) {
        case Text:
            made = new ParamDefString();
            break;
        case Integer:
            made = new ParamDefInt();
            break;
        case YesNo:
            made = new ParamDefYesNo();
            break;
        case Value:
            made = new ParamDefValue(ElementId(), static_cast<UnitType::Enum>(type.m_detail),
                                     static_cast<AllowedValues::Enum>(type.m_allowedValues), type.m_flags != 0);
            break;
        case Material:
            made = new ParamDefMaterialBrowse();
            break;
        case Image:
            made = new ParamDefImageSymbolBrowseEdit();
            break;
        case MultilineText:
            made = new ParamDefTextBrowseEdit();
            break;
        case ParamType::FamilyType:
            made = new ParamDefFamType(ElementId(), ElementId(type.m_detail));
            break;
        default:
            return Err_InvalidInput;
    }
    // Owned before the check, so that the early return below deletes the rejected definition.
    Owner<ParamDef> owned(made);
    // For example, {Text, -1, 1, 0} makes a ParamDefString, which reports {Text, -1, 0, 0}. The
    // allowed values would be dropped silently, so the spec is refused.
    if (paramDefToParamType(made) != type)  // some of the fields don't apply to this type
        return Err_InvalidInput;
    *definition = std::move(owned);
    return Err_Success;
}

// The first test is needed because two invalid specs are equal: without it, two null pointers or
// two integers with limits would count as compatible.
bool paramTypeSpecsAreStrictlyCompatible(const ParamDef* a, const ParamDef* b) {
    const ParamTypeSpec type = paramDefToParamType(a);
    return type != invalidParamTypeSpec && type == paramDefToParamType(b);
}

bool isParamTypeForUserParams(const ParamTypeSpec& type) { return type != invalidParamTypeSpec; }

// The outputs are set to their defaults before the brackets are parsed, so `name` is filled in
// even if an error is returned. Only `displayUnit` may be null.
Err parseColumnHeader(const AString& header, AString* name, int* paramType, int* unitType, AString* displayUnit, bool) {
    const std::string text = header.c_str();
    const size_t open = text.rfind('[');
    const size_t close = text.rfind(']');
    // Only the last pair of brackets counts, and only blanks may follow it. In "Width [length] x"
    // the whole text is the name, and the column contains plain numbers.
    const bool hasBracket = open != std::string::npos && close != std::string::npos && open < close &&
                            text.find_first_not_of(" \t", close + 1) == std::string::npos;
    auto trim = [](std::string part) {
        // A part with nothing but blanks has no first character to keep and is erased completely.
        part.erase(0, part.find_first_not_of(" \t") == std::string::npos ? part.size() : part.find_first_not_of(" \t"));
        while (!part.empty() && (part.back() == ' ' || part.back() == '\t'))
            part.pop_back();
        return part;
    };
    *name = AString(trim(hasBracket ? text.substr(0, open) : text).c_str());
    *paramType = ParamType::None;
    *unitType = UnitType::Number;
    if (displayUnit)
        *displayUnit = AString();
    if (!hasBracket)
        return Err_Success;

    // In "Width [length mm]" the brackets are at 6 and 16, so this takes 16 - 6 - 1 = 9 characters
    // from position 7: "length mm". The first blank then separates the kind "length" from the unit
    // "mm".
    const std::string inside = trim(text.substr(open + 1, close - open - 1));
    const size_t blank = inside.find_first_of(" \t");
    const AString kind(inside.substr(0, blank).c_str());
    const AString unit(blank == std::string::npos ? "" : trim(inside.substr(blank)).c_str());
    for (const KindName& row : kKindNames) {
        if (kind.compareNoCase(row.m_name) != 0)
            continue;
        *paramType = row.m_kind;
        // Kinds without a unit leave the default, so a material column also reports
        // UnitType::Number. Callers have to look at the kind first.
        if (row.m_unitType >= 0)
            *unitType = row.m_unitType;
        double one = 0.0;
        // The unit is tested by scanning a sample such as "1 mm"; the resulting number isn't used.
        // A kind without a unit type rejects any unit before the scan, which therefore never gets
        // -1 as its unit type.
        if (!unit.isEmpty() && (row.m_unitType < 0 || !AUnits().scan(row.m_unitType, "1 " + unit, &one)))
            return Err_Failure;
        if (displayUnit)
            *displayUnit = unit;
        return Err_Success;
    }
    // Reached for an unknown word and also for empty brackets, since an empty kind matches no row.
    return Err_Failure;
}
