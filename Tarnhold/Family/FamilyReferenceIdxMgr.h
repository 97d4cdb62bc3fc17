// Which elements of a family's contents its instances expose as references, by their member index: the kind of
// reference and its name. With it instances answer without opening the family's content.
#pragma once

#include "Family/FamilyEnumerations.h"
#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"

class ADumpContext;

class FamilyReferenceIdxMgr {
    A_RECORD(FamilyReferenceIdxMgr)
public:
    void setReference(int index, FamilyInstanceReferenceType::Enum type, const AString& name = AString());
    // NotAReference, and no name, for an index without entry.
    FamilyInstanceReferenceType::Enum getReferenceType(int index) const;
    AString getReferenceName(int index) const;
    int findIndexByName(const AString& name) const;  // the lowest; -1 when there is none
    void getIndicesOfType(FamilyInstanceReferenceType::Enum type, Arr<int>* indices) const;
    void dump(ADumpContext& out) const;

private:
    kvo::Map<int, std::pair<FamilyInstanceReferenceType::Enum, AString>> m_idxToRefMap;
};

AString getReferenceTypeName(FamilyInstanceReferenceType::Enum type);
