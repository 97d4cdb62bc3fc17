// Elements that changed, found by where they stand, so that joining asks only those near the element that they may
// join.
#pragma once

#include "Kernova/Curves/PlanIndex.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/VecOps.h"

class ElemRecAccess;
class Element;

class ChangedElemsWithQuadTree {
public:
    // Elements that lie no further apart than the tolerance count as touching.
    explicit ChangedElemsWithQuadTree(const Arr<Element*>& elements, double tolerance = kVecTolerance);

    const Arr<Element*>& getElements() const { return m_elements; }

    // Visits those whose box comes as near to the element's as the reach, in the order of the list.
    void initIterForElement(const ElemRecAccess& element, double reach);
    Element* next();  // null at the end

private:
    Arr<Element*> m_elements;
    Arr<Outline> m_places;
    PlanIndex<int> m_index;
    Arr<int> m_near;
    int m_numVisited = 0;
};

class StructChangedElems : public ChangedElemsWithQuadTree {
public:
    explicit StructChangedElems(const Arr<Element*>& elements, double tolerance = kVecTolerance);
    // The place of an element in the list, for what is recorded beside it when braces are broken up; -1 for others.
    int getBraceBreakupIdx(ElementId id) const;

private:
    kvo::Map<ElementId, int> m_numbers;
};
