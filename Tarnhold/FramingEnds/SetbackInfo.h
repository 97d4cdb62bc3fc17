// The geometry that set-backs are calculated from: the centre curve of an element, the long edges of its outline, and
// the box of a straight member. Everything is in model coordinates.
#pragma once

#include "Formex/Plane.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Owner.h"
#include "Pictal/GLine.h"

class CurveDriver;
class Element;
class FamilyInstance;
class VWall;

// Err_InvalidInput for other kinds of elements and for those without a curve. Err_Failure if a curve can't be created;
// the old curves are then kept.
class SetbackInfo {
public:
    explicit SetbackInfo(const Element* element) : m_element(element) {}

    const Element* getElement() const { return m_element; }
    const GCurve* getCenterCurve() const { return m_center.get(); }
    const OwnerArr<GCurve>& getCurves() const { return m_edges; }
    void replaceCenterCurve(Owner<GCurve> curve) { m_center = std::move(curve); }
    void replaceDefiningCurves(OwnerArr<GCurve>&& curves) { m_edges = std::move(curves); }
    void clearDefiningCurves() { m_edges.clear(); }

    Err determineCurves();                                // both, using the element's own driver
    Err determineCenterCurve(const CurveDriver* driver);  // null for a column placed at a point
    Err determineDefiningCurves();
    // Projects all curves to the plane. A curve that can't be projected leaves a null entry.
    const OwnerArr<GCurve>& projectDefiningCurves(const Plane& plane);
    // The candidates that the centre curve crosses.
    Err filterCurves(const OwnerArr<GCurve>& candidates, Arr<const GCurve*>* kept) const;

private:
    Err determineDefiningCurvesForColumns(const FamilyInstance* column);
    Err determineDefiningCurvesForFramers(const FamilyInstance* framer);
    Err determineDefiningCurvesForWall();

    OwnerArr<GCurve> m_edges;
    Owner<GCurve> m_center;
    const Element* m_element;
};

// Corner numbers: bits 2, 1 and 0 select the higher x, y and z. Edges 0 to 3 are parallel to x, 4 to 7 to z, 8 to 11 to
// y. Faces: low x, high x, high z, high y, low z, low y. Framing runs along x, columns along z.
struct StructMemberBox {
    XYZ corners[8];
    GLine edges[12];
    Plane faces[6];
};
// `extended`: as far as the solid reaches, otherwise between the ends of the curve. Fails for bent members.
Err getStructMemberBox(const FamilyInstance* inst, StructMemberBox* box, bool extended);

// The upward direction of the cross-section, including the member's rotation. `up` is unchanged if the member has no
// plane.
void getSectionUpDirection(const FamilyInstance* inst, XYZOut up);
// How far the section extends from its origin in a direction, given as an angle from its upward direction.
double getHalfSectionExtentAtAngle(const FamilyInstance* inst, const VWall* wall, double angle);
// The two points where a line crosses the outline; fails unless there are exactly two.
Err getDefiningCurvePointsAlong(const SetbackInfo& info, const XYZ& point, const XYZ& direction, Arr<XYZ>* points);

// Whether two curves cross at the point in the same sense as the centre curves at the member's end.
bool isSameCrossingSense(const GCurve* edge, const GCurve* center, const GCurve* otherEdge, const GCurve* otherCenter,
                         const XYZ& point, int end);
