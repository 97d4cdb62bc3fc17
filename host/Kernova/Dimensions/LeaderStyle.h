// The arrowhead of leaders and dimensions: a type that texts, tags and dimension styles refer to through
// LEADER_ARROWHEAD.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "TovelDB/Document/ElementType.h"

class DBView;
class GGroup;

class LeaderStyle : public ElementType {
    A_CLASS(LeaderStyle)
public:
    // All other kinds are drawn as a stroke across the line.
    struct Tick {
        enum Enum : int { Dot = 3, Arrow = 8 };
    };

    LeaderStyle(ADocument* doc, const AString& name);

    int getTickType() const { return m_tickType; }  // a Tick or an older kind
    void setTickType(int type);
    void setArrowFilled(bool isFilled);
    void setArrowSizeAndAngle(double size, double angle);  // feet on paper; radians between the sides

    // Draws the arrowhead at the end of a line. Its size on paper doesn't depend on the scale.
    void draw(const XYZ& from, const XYZ& end, const DBView& view, GGroup* group) const;
    bool looksLike(int tickType, bool isFilled, double size, double angle) const;

    // Lists ARROW_SIZE, and LEADER_ARROW_WIDTH for the angle.
    Err listParams(Arr<ElementId>* ids) const override;

protected:
    LeaderStyle() = default;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

private:
    int m_tickType = 0;
    bool m_isFilled = false;
    double m_size = 0.0;
    double m_angle = 0.0;
};
