// Keeps a line between points: it follows them, and goes with them.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/CellInterface.h"

class CurveElem;
class Trf;

class CurveByPointsData : public Cell {
    A_CLASS(CurveByPointsData)
public:
    // A reference line from the first point to the second one, in the document but in no family. Null unless both are
    // points that lie apart.
    static CurveElem* createThroughPointsInOrder(ADocument* doc, const Arr<ElementId>& pointIds);

    const Arr<ElementId>& getPointIds() const { return m_pointIds; }
    // Lays the curve where the points are; non-zero when they are gone or meet, and then it stays.
    Err followPoints(CurveElem* curve) const;
    // Moves both points, or that at one end. With atoms it only names what it would touch.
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
