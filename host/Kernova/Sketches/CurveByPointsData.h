// Keeps a line between two points: it follows them, and moving it moves them.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/CellInterface.h"

class CurveElem;
class Trf;

class CurveByPointsData : public Cell {
    A_CLASS(CurveByPointsData)
public:
    // Creates a reference line from the first point to the second. It is added to the document, but not to a family.
    // Null unless the ids are two points at different positions.
    static CurveElem* createThroughPointsInOrder(ADocument* doc, const Arr<ElementId>& pointIds);

    const Arr<ElementId>& getPointIds() const { return m_pointIds; }
    // Updates the curve from the points. If they have been deleted or coincide, returns an error and doesn't change the
    // curve.
    Err followPoints(CurveElem* curve) const;
    // Moves both points, or only the one at the given end. If `atoms` is given, only lists the affected atoms.
    Err transformPoints(const Trf& trf, int end, Arr<Atom>* atoms) const;

    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    void getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const override;
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    void addCopyChildren(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;

private:
    CurveByPointsData() = default;
    explicit CurveByPointsData(const Arr<ElementId>& pointIds) : m_pointIds(pointIds) {}

    Arr<ElementId> m_pointIds;
};
