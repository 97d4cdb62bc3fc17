#include "Kernova/Dimensions/LeaderStyle.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"

A_CLASS_DEF(LeaderStyle, ElementType, A_CREATE)
A_FIELDS(LeaderStyle, 1, A_F(m_tickType), A_F(m_isFilled), A_F(m_size), A_F(m_angle))

LeaderStyle::LeaderStyle(ADocument* doc, const AString& name) : ElementType(doc) { setName(name); }

void LeaderStyle::setTickType(int type) {
    preTouch();
    m_tickType = type;
}

void LeaderStyle::setArrowFilled(bool isFilled) {
    preTouch();
    m_isFilled = isFilled;
}

void LeaderStyle::setArrowSizeAndAngle(double size, double angle) {
    preTouch();
    m_size = size;
    m_angle = angle;
}

bool LeaderStyle::looksLike(int tickType, bool isFilled, double size, double angle) const {
    return tickType == m_tickType && isFilled == m_isFilled && almostEqual(size, m_size) && almostEqual(angle, m_angle);
}
