// A view as it is shown in a window: where it looks, and how large things appear.
#pragma once

#include "Ostrel/XYZ.h"

class GView {
public:
    struct Projection {
        enum Enum : int { Parallel = 1, Perspective = 2 };
    };

    GView() = default;
    // direction: from the model towards the eye.
    GView(const XYZ& direction, double modelScale, double deviceScale,
          Projection::Enum projection = Projection::Parallel)
        : m_direction(direction), m_modelScale(modelScale), m_deviceScale(deviceScale), m_projection(projection) {}

    const XYZ& getDirection() const { return m_direction; }
    Projection::Enum getProjection() const { return m_projection; }
    double getModelScale() const { return m_modelScale; }
    double getDeviceScale() const { return m_deviceScale; }
    // In a perspective a point of the model may be given; without one the middle of the picture counts.
    double getLocalPickEpsPerspective(const XYZ* /*point*/ = nullptr, const XYZ* /*eye*/ = nullptr) const {
        return 2.0 / (m_modelScale * m_deviceScale);
    }

private:
    XYZ m_direction{0, 0, 1};
    double m_modelScale = 1;
    double m_deviceScale = 1;
    Projection::Enum m_projection = Projection::Parallel;
};
