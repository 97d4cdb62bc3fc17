// Decides which planes an element can be moved to.
#pragma once

#include "Formex/Plane.h"
#include "Ostrel/Owner.h"

class DBView;

class PlaneValidator {
public:
    virtual ~PlaneValidator() = default;
    virtual bool validForRehost() const { return true; }  // also if this changes its host
    virtual bool isValid(const Plane& plane, const DBView* view = nullptr) const = 0;
};

class NonVerticalPlaneValidator : public PlaneValidator {
public:
    bool isValid(const Plane& plane, const DBView* = nullptr) const override;
};

// Accepts planes with this normal or its opposite.
class FixedNormPlaneValidator : public PlaneValidator {
public:
    explicit FixedNormPlaneValidator(const XYZ& normal, const XYZ* = nullptr) : m_normal(normal) {}
    bool isValid(const Plane& plane, const DBView* = nullptr) const override;

private:
    XYZ m_normal;
};

// Rejects planes that the view sees edge-on.
class ViewDirSpecificLinePlaneValidator : public PlaneValidator {
public:
    bool isValid(const Plane& plane, const DBView* view = nullptr) const override;
};
