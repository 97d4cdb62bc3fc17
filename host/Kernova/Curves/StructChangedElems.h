// A spatial index of changed elements, so that joining only checks elements near each other.
#pragma once

#include "Kernova/Curves/PlanIndex.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/VecOps.h"

class ElemRecAccess;
class Element;

class ChangedElemsWithQuadTree {
public:
    // Elements within the tolerance of each other count as touching.
    explicit ChangedElemsWithQuadTree(const Arr<Element*>& elements, double tolerance = kVecTolerance);

    const Arr<Element*>& getElements() const { return m_elements; }

    // Iterates over the elements whose box is within reach of the element's, in the order of the list.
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
    // The element's index in the list, for data kept per brace while braces are split up; -1 for other elements.
    int getBraceBreakupIdx(ElementId id) const;

private:
    kvo::Map<ElementId, int> m_numbers;
};
