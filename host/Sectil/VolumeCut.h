// One plane that divides a body, and the faces that the parts on both sides of it turn to each other. They follow a
// profile, which is drawn across the body's thickness: its X leads from one part to the other.
#pragma once

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Ostrel/Trf.h"

#include <vector>

class VolumeCut {
public:
    // Across the largest flat side of the body that the plane crosses.
    VolumeCut(const Geometry& body, const Plane& plane);
    double getThickness() const { return m_thickness; }

    // The bodies on both sides. Null for a straight face; with one side alone, the parts fit into each other, and stay
    // as far apart as the gap is wide. What can't be divided stays whole. The index names the new faces.
    void divide(const CurveLoop* left, const CurveLoop* right, double gap, int index,
                std::vector<Owner<Geometry>>* bodies) const;

private:
    Owner<CurveLoop> makeOutlineBeyond(const CurveLoop* side, double shift, double sense) const;

    Trf m_frame;  // of the profile
    double m_thickness = 0.0, m_reach = 0.0;
};
