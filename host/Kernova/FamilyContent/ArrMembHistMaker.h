// The indices with which a family's types identify its members. Normally this is a member's index in the family's
// content. Copies made by an array get one from the history table, because the array recreates them when its count
// changes.
#pragma once
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class ArrMembHistTable;
class FamilyBase;

class EffectiveFamContents {
public:
    // Without a table, all members use their own index.
    EffectiveFamContents(const ADocument* doc, const FamilyBase* family, ArrMembHistTable* table);

    int lookupIndex(ElementId member) const;  // -1 if the element isn't a member
    const kvo::Map<ElementId, int>& getIndices() const { return m_indices; }

private:
    kvo::Map<ElementId, int> m_indices;
};

// Hands out the indices while a type is regenerated and records which member got which.
class ArrMembHistMaker {
public:
    ArrMembHistMaker(const ADocument* doc, const FamilyBase* family, bool useTable, ArrMembHistTable* table,
                     kvo::Map<int, int>* effectiveOfIdx);
    int getEffectiveIdx(ElementId member) const { return m_contents.lookupIndex(member); }

private:
    EffectiveFamContents m_contents;
};
