// The box that limits a view.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/XYZ.h"

class Viewer : public AObject {
    A_CLASS(Viewer)
public:
    XYZ getTargetPos() const { return m_targetPos; }
    void setTargetPos(const XYZ& position) { m_targetPos = position; }
    // The limit of the view along an axis (0 right, 1 up, 2 towards the viewer) at one end (0 or 1).
    double getBoundOffset(int axis, int end) const { return m_bounds[axis][end]; }
    void setBoundOffset(int axis, int end, double offset) { m_bounds[axis][end] = offset; }

private:
    XYZ m_targetPos;
    double m_bounds[3][2] = {};
};
