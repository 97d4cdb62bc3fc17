// The background settings of a view. Colours are 0x00BBGGRR; they are stored, but not used for drawing.
#pragma once

#include "Ostrel/ARuntimeClass.h"

class ViewDisplayMgr {
    A_RECORD(ViewDisplayMgr)
public:
    void setBackgroundType(int type) { m_backgroundType = type; }
    void setBackgroundColor(int color) { m_backgroundColor = color; }
    void setSkyColor(int color) { m_skyColor = color; }
    int getGroundColor() const { return m_groundColor; }
    void setGroundColor(int color) { m_groundColor = color; }

private:
    int m_backgroundType = 0;
    int m_backgroundColor = 0xFFFFFF;
    int m_skyColor = 0xFFFFFF;
    int m_groundColor = 0xFFFFFF;
};
