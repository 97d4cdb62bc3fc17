// The indices by which a family's types know its members. A member has its index in the family's content; copies that
// an array made have one from the history table instead, since an array makes them again when its count changes.
#pragma once
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class ArrMembHistTable;
class FamilyBase;

class EffectiveFamContents {
public:
    // Without a table the members' own indices hold.
    EffectiveFamContents(const ADocument* doc, const FamilyBase* family, ArrMembHistTable* table);

    int lookupIndex(ElementId member) const;  // -1 for elements that aren't members
    const kvo::Map<ElementId, int>& getIndices() const { return m_indices; }

private:
    kvo::Map<ElementId, int> m_indices;
};

// Gives the indices out while a type is regenerated, and notes which member got which.
class ArrMembHistMaker {
public:
    ArrMembHistMaker(const ADocument* doc, const FamilyBase* family, bool useTable, ArrMembHistTable* table,
                     kvo::Map<int, int>* effectiveOfIdx);
    int getEffectiveIdx(ElementId member) const { return m_contents.lookupIndex(member); }

private:
    EffectiveFamContents m_contents;
};
