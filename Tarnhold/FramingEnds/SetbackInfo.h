// What set-backs are worked out from: the centre curve of an element and the long edges of its outline, and the box of
// a straight member. All of it in model coordinates.
#pragma once

#include "Formex/Plane.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Owner.h"
#include "Pictal/GLine.h"

class CurveDriver;
class Element;
class FamilyInstance;
class VWall;

// Err_InvalidInput for an element of another kind or without a curve, Err_Failure when a curve cannot be made; the old
// curves stay then.
class SetbackInfo {
public:
    explicit SetbackInfo(const Element* element) : m_element(element) {}

    const Element* getElement() const { return m_element; }
    const GCurve* getCenterCurve() const { return m_center.get(); }
    const OwnerArr<GCurve>& getCurves() const { return m_edges; }
    void replaceCenterCurve(Owner<GCurve> curve) { m_center = std::move(curve); }
    void replaceDefiningCurves(OwnerArr<GCurve>&& curves) { m_edges = std::move(curves); }
    void clearDefiningCurves() { m_edges.clear(); }

    Err determineCurves();                                // both, by the element's own driver
    Err determineCenterCurve(const CurveDriver* driver);  // null: a column that stands at a point
    Err determineDefiningCurves();
    // Lays all curves into the plane. One that cannot be laid down leaves an empty place.
    const OwnerArr<GCurve>& projectDefiningCurves(const Plane& plane);
    // Those that the centre curve crosses.
    Err filterCurves(const OwnerArr<GCurve>& candidates, Arr<const GCurve*>* kept) const;

private:
    Err determineDefiningCurvesForColumns(const FamilyInstance* column);
    Err determineDefiningCurvesForFramers(const FamilyInstance* framer);
    Err determineDefiningCurvesForWall();

    OwnerArr<GCurve> m_edges;
    Owner<GCurve> m_center;
    const Element* m_element;
};

// Corner numbers: bits 2, 1 and 0 choose the higher x, y and z. Edges 0 to 3 run along x, 4 to 7 along z, 8 to 11 along
// y. Faces: low x, high x, high z, high y, low z, low y. Framing lies along x, columns stand along z.
struct StructMemberBox {
    XYZ corners[8];
    GLine edges[12];
    Plane faces[6];
};
// With `extended` as far as the solid reaches, otherwise between the ends of the curve. Fails for bent members.
Err getStructMemberBox(const FamilyInstance* inst, StructMemberBox* box, bool extended);

// Upwards in the cross-section, as the member is turned. The output stays when the member has no plane.
void getSectionUpDirection(const FamilyInstance* inst, XYZOut up);
// How far the section reaches from its origin towards a side: the angle is measured from its upward direction.
double getHalfSectionExtentAtAngle(const FamilyInstance* inst, const VWall* wall, double angle);
// The two places where the outline meets a line; fails unless there are just two.
Err getDefiningCurvePointsAlong(const SetbackInfo& info, const XYZ& point, const XYZ& direction, Arr<XYZ>* points);

// Whether two curves cross at a point in the same sense as the centre curves do at the member's end.
bool isSameCrossingSense(const GCurve* edge, const GCurve* center, const GCurve* otherEdge, const GCurve* otherCenter,
                         const XYZ& point, int end);
