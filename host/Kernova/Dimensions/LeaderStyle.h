// The arrowhead of leaders and dimensions, as a type that texts, tags and dimension styles name by LEADER_ARROWHEAD.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "TovelDB/Document/ElementType.h"

class LeaderStyle : public ElementType {
    A_CLASS(LeaderStyle)
public:
    LeaderStyle(ADocument* doc, const AString& name);

    int getTickType() const { return m_tickType; }  // a TickType, or an older kind
    void setTickType(int type);
    void setArrowFilled(bool isFilled);
    void setArrowSizeAndAngle(double size, double angle);

    bool looksLike(int tickType, bool isFilled, double size, double angle) const;

protected:
    LeaderStyle() = default;

private:
    int m_tickType = 0;
    bool m_isFilled = false;
    double m_size = 0.0;
    double m_angle = 0.0;
};
