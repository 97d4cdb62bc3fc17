// The elements that a family's instances expose as references, by member index, with the kind and name of the
// reference. Instances can use it without opening the family's content.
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
    // For an index without an entry: NotAReference, and an empty name.
    FamilyInstanceReferenceType::Enum getReferenceType(int index) const;
    AString getReferenceName(int index) const;
    int findIndexByName(const AString& name) const;  // the lowest index; -1 if there is none
    void getIndicesOfType(FamilyInstanceReferenceType::Enum type, Arr<int>* indices) const;
    void dump(ADumpContext& out) const;

private:
    kvo::Map<int, std::pair<FamilyInstanceReferenceType::Enum, AString>> m_idxToRefMap;
};

AString getReferenceTypeName(FamilyInstanceReferenceType::Enum type);
