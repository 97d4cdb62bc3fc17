// How a view shows what lies behind the model. Colours are 0x00BBGGRR; they are kept, not drawn.
#pragma once

#include "Ostrel/ARuntimeClass.h"

class ViewDisplayMgr {
    A_RECORD(ViewDisplayMgr)
public:
    int getBackgroundType() const { return m_backgroundType; }
    void setBackgroundType(int type) { m_backgroundType = type; }
    int getBackgroundColor() const { return m_backgroundColor; }
    void setBackgroundColor(int color) { m_backgroundColor = color; }
    int getSkyColor() const { return m_skyColor; }
    void setSkyColor(int color) { m_skyColor = color; }
    int getGroundColor() const { return m_groundColor; }
    void setGroundColor(int color) { m_groundColor = color; }

private:
    int m_backgroundType = 0;
    int m_backgroundColor = 0xFFFFFF;
    int m_skyColor = 0xFFFFFF;
    int m_groundColor = 0xFFFFFF;
};
