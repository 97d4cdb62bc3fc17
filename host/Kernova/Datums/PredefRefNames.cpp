/*
 * Turns a predefined reference value into the resource id of its display text. The pairs stand in
 * one constant table, and the lookup walks it from the top and returns the first row that matches,
 * so the order of the rows doesn't matter while each value has a single row.
 */
#include "Kernova/Datums/PredefRefNames.h"

namespace {

struct NameRow {
    FamilyPredefRef::RefName m_name;
    ResourceId m_text;
};
constexpr NameRow kNames[] = {
    {FamilyPredefRef::Left, {"IDS_REF_LEFT", 60221}},
    {FamilyPredefRef::CenterLeftRight, {"IDS_REF_CENTER_X", 60222}},
    {FamilyPredefRef::Right, {"IDS_REF_RIGHT", 60223}},
    {FamilyPredefRef::Front, {"IDS_REF_FRONT", 60224}},
    {FamilyPredefRef::CenterFrontBack, {"IDS_REF_CENTER_Y", 60225}},
    {FamilyPredefRef::Back, {"IDS_REF_BACK", 60226}},
    {FamilyPredefRef::Bottom, {"IDS_REF_BOTTOM", 60227}},
    {FamilyPredefRef::CenterElevation, {"IDS_REF_CENTER_Z", 60228}},
    {FamilyPredefRef::Top, {"IDS_REF_TOP", 60229}},
    {FamilyPredefRef::NotAReference, {"IDS_REF_NONE", 60230}},
    {FamilyPredefRef::StrongReference, {"IDS_REF_STRONG", 60231}},
    {FamilyPredefRef::WeakReference, {"IDS_REF_WEAK", 60232}},
    {FamilyPredefRef::MemberLeft, {"IDS_REF_MEMBER_START", 60233}},
    {FamilyPredefRef::MemberRight, {"IDS_REF_MEMBER_END", 60234}},
    {FamilyPredefRef::StickSymbolLeft, {"IDS_REF_SYMBOL_START", 60235}},
    {FamilyPredefRef::StickSymbolRight, {"IDS_REF_SYMBOL_END", 60236}},
};

}  // namespace

ResourceId getResIdFromRefName(FamilyPredefRef::RefName name) {
    for (const NameRow& row : kNames)
        if (row.m_name == name)
            return row.m_text;
    // A value without a row gets a default ResourceId, which callers must test for before they use
    // it.
    return ResourceId();
}
