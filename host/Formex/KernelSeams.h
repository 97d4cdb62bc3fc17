// The kernel doesn't support faces that run all the way round a surface: a seam must connect their two loops, or lead
// to a pole, where the surface closes. This file determines the positions of such seams.
#pragma once

#include "Formex/FaceUV.h"
#include "Formex/KernelParameters.h"

struct Seam {
    static constexpr int kPole = -1;
    int loops[2];      // indexes of loops; the second end may be at a pole instead
    int uses[2];       // the edge in each loop at which it starts
    double params[2];  // along that edge in the loop's direction; 0: at its start
    double u;
    double heights[2];  // mean v of the loops
    bool isRoundInV;    // u and v are swapped
};

// The parameters of a surface, swapped if its loops run round it in v.
class LoopParameters {
public:
    LoopParameters(const opencascade::handle<Geom_Surface>& surface, bool isRoundInV)
        : m_finder(surface), m_isRoundInV(isRoundInV) {}
    gp_Pnt2d at(const XYZ& point) const {
        const gp_Pnt2d uv = m_finder.at(point);
        return m_isRoundInV ? gp_Pnt2d(uv.Y(), uv.X()) : uv;
    }

private:
    ParameterFinder m_finder;
    bool m_isRoundInV;
};

// Throws the kernel's exception if a face runs round its surface without end. Seams at corners don't split any edges.
std::vector<Seam> findSeams(const Face& face, const opencascade::handle<Geom_Surface>& surface, bool atCorners = true);

// The poles of a surface, and the points at which edges pass them.
class SurfacePoles {
public:
    explicit SurfacePoles(const opencascade::handle<Geom_Surface>& surface);
    bool isEmpty() const { return m_heights.empty(); }
    const std::vector<double>& getHeights() const { return m_heights; }  // v, in ascending order
    XYZ getPoint(std::size_t index) const { return m_points[index]; }
    bool holds(const XYZ& point) const;
    // Parameters from 0 to 1, excluding the ends of the side.
    std::vector<double> findPasses(const BoundarySide& side) const;

private:
    std::vector<double> m_heights;
    std::vector<XYZ> m_points;
};
