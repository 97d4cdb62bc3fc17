// A fingerprint of a solid, used to find out whether another one is the same except for its position. Contains measures
// and characteristic points.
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
    bool isValid() const { return m_isValid; }  // false for open shells and empty geometry, which can't be compared

    // Compares only the measures, independently of the position. Equal solids are not less than each other.
    bool isLessForCompatibilityOrdering(const GeometryData& other) const;
    bool hasSameMeasures(const GeometryData& other) const;

    // Whether both lists describe the same solids, compared by their measures and, with `byGeometry`, also by shape and
    // position. In the latter case, `range` is reduced to the motions that map every solid of the first list to one of
    // the second. `onlyPlaceDiffers` is set if the measures match but shape or position don't.
    static bool compareAndShrinkTrfRange(const OwnerArr<GeometryData>& datas, const OwnerArr<GeometryData>& others,
                                         TrfRange& range, bool byMeasures, bool byGeometry,
                                         bool* onlyPlaceDiffers = nullptr);

    // The record contains no element ids.
    void addDeletionParents(kvo::Set<ElementId>*) const {}
    bool updateForDeletion(AObject* /*owner*/, const kvo::Closure1<ElementId, bool>&) { return false; }

    // AObject
    void dump(ADumpContext& out) const override;

private:
    void addMoves(const GeometryData& other, TrfRange* moves) const;

    bool m_isValid = false;
    double m_volume = 0, m_area = 0;
    int m_numFaces = 0;
    Arr<XYZ> m_marks;     // corners, midpoints of edges, then points of curved edges
    Arr<int> m_numMarks;  // per kind
};
