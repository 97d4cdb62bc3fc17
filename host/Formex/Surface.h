// The carrier of a face: a surface with parameters u and v. It may know the part of it that is used, its envelope.
// Surfaces are values that can be copied; faces and their copies share one and replace it when it changes.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Envelope.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/VecOps.h"

#include <span>
#include <vector>

class Trf;

class Surface : public AObject {
    A_CLASS(Surface)
public:
    // 1: a plane; see SurfaceType.
    virtual int surfaceType() const = 0;
    Owner<Surface> copy(bool withEnvelope = true) const;

    // The normal is the surface's own; a face tells whether it looks the other way. Outputs may be null.
    virtual void evaluate(UV uv, XYZOut point, XYZOut normal = nullptr, XYZOut du = nullptr,
                          XYZOut dv = nullptr) const = 0;
    XYZ getPoint(UV uv) const;
    XYZ getNormalAt(UV uv) const;
    Err evaluateAtCenterOfEnvelope(XYZOut point, XYZOut normal = nullptr) const;  // fails without an envelope
    // The nearest place on the whole surface. The distance is positive on the side to which the normal points.
    virtual Err projectPntToSurf(const XYZ& point, UV* uv, double* distance = nullptr,
                                 XYZOut projected = nullptr) const = 0;

    virtual bool isParallelToVec(const XYZ& direction) const = 0;
    virtual Err transform(const Trf& trf) = 0;  // conformal ones only; otherwise nothing changes
    // A surface at that distance along the normal; null and a failure when there is none.
    virtual Owner<Surface> offset(double distance, Err* err = nullptr) const = 0;
    // The length of the period in u, 0 when the parameters do not repeat.
    virtual double getPeriodU() const { return 0; }
    virtual double getPeriodV() const { return 0; }
    // The v at which all u are one point: the tip of a cone, the poles of a ball.
    virtual std::vector<double> getPoles() const { return {}; }

    // The points within the envelope at which the surface turns back along one of the directions: with its edges they
    // hold what a face reaches. Where straight lines run through the surface, the edges are enough.
    virtual void findTurns(std::span<const XYZ> /*directions*/, std::vector<XYZ>* /*points*/) const {}

    Err getEnvelope(Envelope* envelope) const;  // fails when there is none
    const Envelope& getEnvelope() const { return m_envelope; }
    void setEnvelope(const Envelope& envelope) { m_envelope = envelope; }
    void unsetEnvelope() { m_envelope.setEmpty(); }
    void updateEnvelopeForPnt(UV point) { m_envelope.updateEnvelopeForPnt(point); }
    void updateEnvelopeForEnv(const Envelope& other) { m_envelope.updateEnvelope(other); }

protected:
    virtual Surface* copy_() const = 0;

private:
    Envelope m_envelope;
};
