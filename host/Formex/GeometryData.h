// What is kept of a solid to tell whether another one is the same, moved: its measures and the points that mark it.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class Geometry;
class TrfRange;

class GeometryData : public AObject {
    A_CLASS(GeometryData)
public:
    GeometryData() = default;
    explicit GeometryData(const Geometry& geometry);
    bool isValid() const { return m_isValid; }  // open shells and empty geometry can't be compared

    // By measures alone, whatever the place. Neither is less when they are the same.
    bool isLessForCompatibilityOrdering(const GeometryData& other) const;
    bool hasSameMeasures(const GeometryData& other) const;

    // Whether both lists describe the same solids. By their measures, and with the second flag also by their shape and
    // place: the range then keeps the moves that carry every solid of the first list onto one of the second. The output
    // tells that only the place or the shape made the difference.
    static bool compareAndShrinkTrfRange(const OwnerArr<GeometryData>& datas, const OwnerArr<GeometryData>& others,
                                         TrfRange& range, bool byMeasures, bool byGeometry,
                                         bool* onlyPlaceDiffers = nullptr);

    // The record names no elements.
    void addDeletionParents(kvo::Set<ElementId>*) const {}
    bool updateForDeletion(AObject* /*owner*/, const kvo::Closure1<ElementId, bool>&) { return false; }

    // AObject
    void dump(ADumpContext& out) const override;

private:
    void addMoves(const GeometryData& other, TrfRange* moves) const;

    bool m_isValid = false;
    double m_volume = 0, m_area = 0;
    int m_numFaces = 0;
    Arr<XYZ> m_marks;     // corners, then middles of edges, then those of round edges
    Arr<int> m_numMarks;  // of each kind
};
