// One plane that divides a body, and the faces that the parts on both sides of it turn to each other. They follow a
// profile, which is drawn across the body's thickness: its X leads from one part to the other. A plane that crosses a
// round wall twice meets its thickness twice; along a level, the profile follows the wall round its axis.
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
    // Across the largest side of the body that the plane crosses.
    VolumeCut(const Geometry& body, const Plane& plane);
    std::vector<double> getThicknesses() const;

    // The profile for a thickness; null for a straight face.
    using FindProfile = std::function<const DivisionProfileRequest*(double thickness)>;
    // The bodies on both sides. With one side of a profile alone, the parts fit into each other, and stay as far apart
    // as the gap is wide. What can't be divided stays whole. The index names the new faces.
    void divide(const FindProfile& findProfile, double gap, int index, std::vector<Owner<Geometry>>* bodies) const;

private:
    struct Crossing {
        double middle, thickness;  // along the frame's Y
    };
    void findCrossingsOfRoundBody(const Geometry& body, const XYZ& up);
    void followRoundBody(const Geometry& body, const Cylinder& side);
    Owner<CurveLoop> makeOutlineBeyond(const FindProfile& findProfile, double gap, bool isSecond) const;
    Err cutAway(Geometry* part, const CurveLoop& outline, int index) const;

    Trf m_frame;            // of the profiles, which lead along its Z
    double m_radius = 0.0;  // or from there round an axis, which lies so far against its Y
    std::vector<Crossing> m_crossings;
    double m_reach = 0.0, m_reachAcross = 0.0;
};
