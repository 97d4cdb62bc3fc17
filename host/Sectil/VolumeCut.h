// A plane that divides a body, and the faces between the resulting parts. These follow a profile drawn across the
// thickness of the body, with X pointing from one part to the other. A plane may cross the thickness of a curved wall
// twice; a horizontal plane divides it with a profile that follows the axis of the wall.
#pragma once

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Ostrel/Trf.h"

#include <functional>
#include <vector>

class Cylinder;
class DivisionProfileRequest;

class VolumeCut {
public:
    // Perpendicular to the largest side of the body that the plane crosses.
    VolumeCut(const Geometry& body, const Plane& plane);
    std::vector<double> getThicknesses() const;

    // The profile for a thickness; null for a planar face.
    using FindProfile = std::function<const DivisionProfileRequest*(double thickness)>;
    // Returns the bodies on both sides. With a single-sided profile, the parts fit together with a distance of `gap`.
    // If the body can't be divided, it stays whole. `index` identifies the new faces.
    void divide(const FindProfile& findProfile, double gap, int index, std::vector<Owner<Geometry>>* bodies) const;

private:
    struct Crossing {
        double middle, thickness;  // along the frame's Y axis
    };
    void findCrossingsOfRoundBody(const Geometry& body, const XYZ& up);
    void followRoundBody(const Geometry& body, const Cylinder& side);
    Owner<CurveLoop> makeOutlineBeyond(const FindProfile& findProfile, double gap, bool isSecond) const;
    Err cutAway(Geometry* part, const CurveLoop& outline, int index) const;

    Trf m_frame;            // frame of the profiles, which are extruded along Z
    double m_radius = 0.0;  // or rotated about an axis at this distance in the -Y direction
    std::vector<Crossing> m_crossings;
    double m_reach = 0.0, m_reachAcross = 0.0;
};
