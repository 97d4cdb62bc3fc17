// The point at which instances of a type determine their room, in type coordinates.
#pragma once

#include "Ostrel/Trf.h"
#include "TovelDB/Families/FamSymRegenData.h"

class SpatialElementCalculationPointRegenData : public FamSymRegenData {
    A_CLASS(SpatialElementCalculationPointRegenData)
public:
    SpatialElementCalculationPointRegenData() = default;
    explicit SpatialElementCalculationPointRegenData(const XYZ& position) : m_position(position) {}
    const XYZ& getPosition() const { return m_position; }
    void transform(const Trf& trf) override { m_position = trf.mapPoint(m_position); }

private:
    XYZ m_position;
};

// For doors and windows, with a point on each side.
class SpatialElementFromToCalculationPointsRegenData : public FamSymRegenData {
    A_CLASS(SpatialElementFromToCalculationPointsRegenData)
public:
    SpatialElementFromToCalculationPointsRegenData() = default;
    SpatialElementFromToCalculationPointsRegenData(const XYZ& from, const XYZ& to) : m_from(from), m_to(to) {}
    const XYZ& getFromPosition() const { return m_from; }
    const XYZ& getToPosition() const { return m_to; }
    void transform(const Trf& trf) override {
        m_from = trf.mapPoint(m_from);
        m_to = trf.mapPoint(m_to);
    }

private:
    XYZ m_from;
    XYZ m_to;
};
