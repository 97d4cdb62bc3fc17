// The kernel has no face that runs round a surface: a seam must join the loops that do, or lead on to a pole, where the
// surface closes by itself. This says where the seams of a face can stand.
#pragma once

#include "Formex/FaceUV.h"
#include "Formex/KernelParameters.h"

struct Seam {
    static constexpr int kPole = -1;
    int loops[2];      // of the face; the second may be a pole
    int uses[2];       // the edge of each loop in which, or at whose start, it begins
    double params[2];  // along that edge in the loop's sense; 0: at its start
    double u;
    double heights[2];  // the loops' mean v
    bool isRoundInV;    // u and v are exchanged
};

// The parameters of a surface, exchanged where loops run round in v.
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

// Throws the kernel's exception when a face runs round its surface and does not end.
// At corners they split no edge.
std::vector<Seam> findSeams(const Face& face, const opencascade::handle<Geom_Surface>& surface, bool atCorners = true);

// The poles of a surface, and where edges pass them.
class SurfacePoles {
public:
    explicit SurfacePoles(const opencascade::handle<Geom_Surface>& surface);
    bool isEmpty() const { return m_heights.empty(); }
    const std::vector<double>& getHeights() const { return m_heights; }  // ascending, as v
    XYZ getPoint(std::size_t index) const { return m_points[index]; }
    bool holds(const XYZ& point) const;
    // Within a side, not at its ends: from 0 to 1.
    std::vector<double> findPasses(const BoundarySide& side) const;

private:
    std::vector<double> m_heights;
    std::vector<XYZ> m_points;
};
