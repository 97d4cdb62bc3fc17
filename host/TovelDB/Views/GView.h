// A view in a window: its direction and scale.
#pragma once

#include "Ostrel/XYZ.h"

class GView {
public:
    struct Projection {
        enum Enum : int { Parallel = 1, Perspective = 2 };
    };

    GView() = default;
    // direction: from the model towards the viewer.
    GView(const XYZ& direction, double modelScale, double deviceScale,
          Projection::Enum projection = Projection::Parallel)
        : m_direction(direction), m_modelScale(modelScale), m_deviceScale(deviceScale), m_projection(projection) {}

    const XYZ& getDirection() const { return m_direction; }
    Projection::Enum getProjection() const { return m_projection; }
    double getModelScale() const { return m_modelScale; }
    double getDeviceScale() const { return m_deviceScale; }
    // In perspective views, the tolerance depends on the point; by default, that of the centre of the picture is used.
    double getLocalPickEpsPerspective(const XYZ* /*point*/ = nullptr, const XYZ* /*eye*/ = nullptr) const {
        return 2.0 / (m_modelScale * m_deviceScale);
    }

private:
    XYZ m_direction{0, 0, 1};
    double m_modelScale = 1;
    double m_deviceScale = 1;
    Projection::Enum m_projection = Projection::Parallel;
};
