// The pattern on a face. Views draw it; here it is only data that is copied and transformed with the face.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/VecOps.h"

class FillPattern;
class Trf;

class GFilling {
    A_RECORD(GFilling)
public:
    ElementId getStyleId() const { return m_styleId; }
    void setStyleId(ElementId id) { m_styleId = id; }
    ElementId getPatternId() const { return m_patternId; }
    unsigned long getColor() const { return m_color; }
    double getScale() const { return m_scale; }
    bool isPlaced() const { return m_placed; }
    // Null if the pattern follows the surface of its face.
    const XYZ* getOrigin() const { return m_hasOrigin ? &m_origin : nullptr; }
    const XYZ* getDirection() const { return m_hasDirection ? &m_direction : nullptr; }
    // Without an origin or direction, the pattern is aligned to the face's surface.
    void placeFaceHatching(const XYZ* origin, const XYZ* direction, double scale, bool, const FillPattern* pattern,
                           ElementId patternId, unsigned long color, bool);
    void transform(const Trf& trf);

private:
    ElementId m_styleId;
    ElementId m_patternId;
    unsigned m_color = 0;
    double m_scale = 1;
    bool m_placed = false;
    bool m_hasOrigin = false, m_hasDirection = false;
    XYZ m_origin, m_direction;
};
