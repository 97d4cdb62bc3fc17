// Contains nodes with a constant screen size, at a point in the model. Their coordinates are relative to it.
#pragma once

#include "Ostrel/VecOps.h"
#include "Pictal/GGroup.h"

class GScreenPlacer : public GGroup {
    A_CLASS(GScreenPlacer)
public:
    explicit GScreenPlacer(const XYZ& anchor = XYZ(), int mode = 2) : m_anchor(anchor), m_mode(mode) {}

    // GNode
    Err transform(const Trf& trf) override;

protected:
    GNode* deepCopy_() const override { return new GScreenPlacer(*this); }

private:
    XYZ m_anchor;
    int m_mode;
};
