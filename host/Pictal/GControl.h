// Arrows that the user clicks to flip something. Their size is a screen size.
#pragma once

#include "Ostrel/VecOps.h"
#include "Pictal/GNode.h"

// Holds the placement and size that the controls share. GBendVisitor recognises controls by the
// node type Kind8 and drops them from bent graphics, so a derived class that returned another type
// would be kept and moved like other nodes.
class GControl : public GNode {
    A_CLASS(GControl)
public:
    const XYZ& getPoint() const { return m_point; }
    const XYZ& getDirection() const { return m_direction; }
    double getSize() const { return m_size; }

    // GNode
    int getNodeType() const override { return GNodeType::Kind8; }
    Err transform(const Trf& trf) override;

protected:
    // Protected, so that only derived classes can be created; they supply deepCopy_ to keep their
    // own type when copied.
    GControl() = default;
    GControl(const XYZ& point, const XYZ& direction, ElementId styleId, int command, double size);

private:
    XYZ m_point, m_direction = {1, 0, 0};
    double m_size = 16;
};

class GFlipControl : public GControl {
    A_CLASS(GFlipControl)
public:
    GFlipControl() = default;
    GFlipControl(const XYZ& point, const XYZ& direction, ElementId styleId, int command, double size = 16, bool = false,
                 bool = false)
        : GControl(point, direction, styleId, command, size) {}

protected:
    GNode* deepCopy_() const override { return new GFlipControl(*this); }
};

// Has the same data as GFlipControl; only the class tells them apart.
class GBiFlipControl : public GControl {
    A_CLASS(GBiFlipControl)
public:
    GBiFlipControl() = default;
    GBiFlipControl(const XYZ& point, const XYZ& direction, ElementId styleId, int command, double size = 16,
                   bool = false)
        : GControl(point, direction, styleId, command, size) {}

protected:
    GNode* deepCopy_() const override { return new GBiFlipControl(*this); }
};
