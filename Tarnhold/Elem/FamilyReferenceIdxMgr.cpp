// Maps a reference's index to its type and name. Lookups by index use the map's find, while those
// by name or type walk the entries. A missing index is an ordinary answer, NotAReference or an
// empty name. The dump words each type through getReferenceTypeName, which loads its text as a
// string resource.
#define A_SOURCE "Elem\\FamilyReferenceIdxMgr"
#include "Elem/FamilyReferenceIdxMgr.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/ResourceId.h"

#include <iterator>

A_RECORD_DEF(FamilyReferenceIdxMgr)
A_FIELDS(FamilyReferenceIdxMgr, 1, A_F(m_idxToRefMap))

void FamilyReferenceIdxMgr::setReference(int index, FamilyInstanceReferenceType::Enum type, const AString& name) {
    // An index that is already present gets its type and name replaced.
    m_idxToRefMap[index] = {type, name};
}

FamilyInstanceReferenceType::Enum FamilyReferenceIdxMgr::getReferenceType(int index) const {
    const auto found = m_idxToRefMap.find(index);
    return found == m_idxToRefMap.end() ? FamilyInstanceReferenceType::NotAReference : found->second.first;
}

AString FamilyReferenceIdxMgr::getReferenceName(int index) const {
    const auto found = m_idxToRefMap.find(index);
    return found == m_idxToRefMap.end() ? AString() : found->second.second;
}

int FamilyReferenceIdxMgr::findIndexByName(const AString& name) const {
    if (name.trimmed().empty())
        return -1;
    // The blank test above trims, but this compares the name as given. If two entries share a
    // name, the first in the map's order wins.
    for (const auto& [index, reference] : m_idxToRefMap)
        if (reference.second == name)
            return index;
    return -1;
}

void FamilyReferenceIdxMgr::getIndicesOfType(FamilyInstanceReferenceType::Enum type, Arr<int>* indices) const {
    if (!indices) {
        A_WARN("Null pIdxArr");
        return;
    }
    // Matches are appended; what the array already holds stays.
    for (const auto& [index, reference] : m_idxToRefMap)
        if (reference.first == type)
            indices->append(index);
}

void FamilyReferenceIdxMgr::dump(ADumpContext& out) const {
    for (const auto& [index, reference] : m_idxToRefMap)
        out.printf("[%d] : %s : %s\n", index, getReferenceTypeName(reference.first).c_str(), reference.second.c_str());
    out.Flush();
}

AString getReferenceTypeName(FamilyInstanceReferenceType::Enum type) {
    static constexpr const char* texts[] = {
        "String_Reference_Left",   "String_Reference_CenterLeftRight", "String_Reference_Right",
        "String_Reference_Front",  "String_Reference_CenterFrontBack", "String_Reference_Back",
        "String_Reference_Bottom", "String_Reference_CenterElevation", "String_Reference_Top",
        "String_Reference_Strong", "String_Reference_Weak",            "String_Reference_NotAReference",
    };
    return type >= 0 && type < static_cast<int>(std::size(texts)) ? AString::loadStr(texts[type]) : AString("???");
}
