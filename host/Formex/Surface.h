// The surface of a face, with parameters u and v. Its envelope is the part in use, if known. Surfaces can be copied;
// faces and their copies share one and replace it when it changes.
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
    // see SurfaceType
    virtual int surfaceType() const = 0;
    Owner<Surface> copy(bool withEnvelope = true) const;

    // Returns the surface's own normal; the face stores whether it is reversed. Outputs may be null.
    virtual void evaluate(UV uv, XYZOut point, XYZOut normal = nullptr, XYZOut du = nullptr,
                          XYZOut dv = nullptr) const = 0;
    XYZ getPoint(UV uv) const;
    XYZ getNormalAt(UV uv) const;
    Err evaluateAtCenterOfEnvelope(XYZOut point, XYZOut normal = nullptr) const;  // fails if there is no envelope
    // The nearest point on the whole surface. The distance is positive on the side of the normal.
    virtual Err projectPntToSurf(const XYZ& point, UV* uv, double* distance = nullptr,
                                 XYZOut projected = nullptr) const = 0;

    virtual bool isParallelToVec(const XYZ& direction) const = 0;
    virtual Err transform(const Trf& trf) = 0;  // only conformal transforms; otherwise fails and changes nothing
    // The surface at a distance along the normal; null and an error if there is none.
    virtual Owner<Surface> offset(double distance, Err* err = nullptr) const = 0;
    // The period in u; 0 if the parameters don't repeat.
    virtual double getPeriodU() const { return 0; }
    virtual double getPeriodV() const { return 0; }
    // The v at which all u are the same point: the tip of a cone or the poles of a sphere.
    virtual std::vector<double> getPoles() const { return {}; }

    // The points within the envelope at which the surface is extremal along one of the directions. Together with the
    // edges, they determine the extent of a face. Ruled surfaces don't need any.
    virtual void findTurns(std::span<const XYZ> /*directions*/, std::vector<XYZ>* /*points*/) const {}

    Err getEnvelope(Envelope* envelope) const;  // fails if there is none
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
