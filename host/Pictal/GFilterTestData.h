// The properties of a view that filters test: its type, the direction towards the viewer, a point and the detail level.
#pragma once

#include "Ostrel/XYZ.h"

class Trf;

class GFilterTestData {
public:
    GFilterTestData() = default;
    GFilterTestData(int viewType, const XYZ* direction, const XYZ* point, bool flag, int detailLevel,
                    const void* overrides = nullptr, const void* styles = nullptr) {
        initWithData(viewType, direction, point, flag, detailLevel, overrides, styles);
    }
    void initWithData(int viewType, const XYZ* direction, const XYZ* point, bool flag, int detailLevel,
                      const void* overrides = nullptr, const void* styles = nullptr);

    int getViewType() const { return m_viewType; }  // see ViewType
    int getDetailLevel() const { return m_detailLevel; }
    const XYZ* getDirection() const { return m_hasDirection ? &m_direction : nullptr; }
    const XYZ* getPoint() const { return m_hasPoint ? &m_point : nullptr; }
    void setViewDir(const XYZ* direction, const XYZ* point);
    GFilterTestData transformed(const Trf& trf) const;  // in the coordinates of a transformed node

private:
    int m_viewType = 0, m_detailLevel = 3;
    bool m_hasDirection = false, m_hasPoint = false, m_flag = false;
    XYZ m_direction, m_point;
};
