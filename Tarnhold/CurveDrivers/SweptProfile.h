// A member with a profile swept along a curve: a beam, brace or column.
#pragma once

#include "Pictal/GCurve.h"
#include "Pictal/GPolyCurve.h"

class SweptProfile {
public:
    SweptProfile(Owner<GCurve> drivingCurve, Owner<GPolyCurve> profile, double startSetBack, double endSetBack)
        : m_startSetBack(startSetBack),
          m_endSetBack(endSetBack),
          m_drivingCurve(std::move(drivingCurve)),
          m_profile(std::move(profile)) {}

    Owner<SweptProfile> copy() const {
        Owner<GPolyCurve> profile(m_profile ? new GPolyCurve(*m_profile) : nullptr);
        return Owner<SweptProfile>(new SweptProfile(m_drivingCurve ? m_drivingCurve->copy() : nullptr,
                                                    std::move(profile), m_startSetBack, m_endSetBack));
    }

    // Distances from the ends of the curve to those of the solid.
    double getStartSetBack() const { return m_startSetBack; }
    double getEndSetBack() const { return m_endSetBack; }
    void setStartSetBack(double setBack) { m_startSetBack = setBack; }
    void setEndSetBack(double setBack) { m_endSetBack = setBack; }
    const GCurve* getDrivingCurve() const { return m_drivingCurve.get(); }  // in model coordinates
    const GPolyCurve* getSweptProfile() const { return m_profile.get(); }

private:
    double m_startSetBack;
    double m_endSetBack;
    Owner<GCurve> m_drivingCurve;
    Owner<GPolyCurve> m_profile;
};
