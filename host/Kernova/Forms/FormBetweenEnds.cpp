/*
 * Handles the two ends of a form as parameters: reading, changing and moving them, and deriving
 * the plane of each end. The values themselves are in the derived class and are reached through
 * endParam. Each change marks the atom of the end's parameter, which is the same atom that
 * addEndAtoms lists for whatever depends on the end's plane.
 */
#include "Kernova/Forms/FormBetweenEnds.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParameterValue.h"

#include <cmath>

// The order of the ends doesn't matter: 2 and 0 are as good as 0 and 2, but 0 and 0.0005 are too
// close.
bool FormBetweenEnds::areEnds(double start, double end) {
    constexpr double kMinThickness = 1e-3;
    return DoubleValidation::isLength_(start) && DoubleValidation::isLength_(end) &&
           std::abs(end - start) >= kMinThickness;
}

ElementId FormBetweenEnds::getEndParamId(int end) { return end == 1 ? FORM_END_OFFSET : FORM_START_OFFSET; }

// Checks only this value and not its distance from the other end, so the ends can be changed one
// after the other. Setting the same value again touches nothing.
Err FormBetweenEnds::setEndParam(int end, double value) {
    if (end < 0 || end > 1 || !DoubleValidation::isLength_(value))
        return Err_InvalidInput;
    if (value == getEndParam(end))
        return Err_Success;
    preTouch();
    endParam(end) = value;
    markAtomTouched(AtomType::Param, getEndParamId(end));
    return Err_Success;
}

void FormBetweenEnds::getDrivableParams(Arr<ElementId>* params) const {
    params->push_back(getEndParamId(0));
    params->push_back(getEndParamId(1));
}

void FormBetweenEnds::getEndPlane(int end, Plane* plane) const {
    const Sketch* sketch = getSketch();
    if (!sketch || !sketch->getSketchPlane())
        return;  // damaged file
    *plane = Plane(sketch->getMotionInPlane() * sketch->getSketchPlane()->getFrame());
    // Only the origin is replaced. With an origin at height 3 on an upright normal and an end of
    // 2, the plane lies at height 5.
    const XYZ origin = plane->getOrigin() + getEndParam(end) * plane->getNorm();
    plane->setVecs(nullptr, nullptr, nullptr, &origin);
}

void FormBetweenEnds::addEndAtoms(int end, Arr<Atom>* atoms) const {
    atoms->push_back(Atom(AtomType::Param, getId(), getEndParamId(end)));
    atoms->push_back(Sketch::getPlaneModifiedAtom(getSketchId()));
}

// With `atoms`, nothing moves: the call only checks for a lock and lists what would change.
// GenSweep::move relies on this to test both ends beforehand.
Err FormBetweenEnds::moveEnd(int end, double distance, Arr<Atom>* atoms) {
    const ElementId id = getEndParamId(end);
    ElementId driver;
    // The driver is looked up only for a real movement, so a distance of 0 succeeds even if the
    // driving parameter is locked.
    FamilyBase* family = distance != 0.0 && PEP::isBoundProp(this, id, &driver) ? getFamilyOf(this) : nullptr;
    if (family && family->isParamLockedForDirectManipulation(driver))
        return Err_NotApplicable;
    if (atoms) {
        atoms->push_back(Atom(AtomType::Param, getId(), id));
        return Err_Success;
    }
    // An end at 3 that is moved by 0.5 gives 3.5, which goes to the driving parameter if there is
    // one.
    const double value = getEndParam(end) + distance;
    return family ? family->setValue(driver, value) : setEndParam(end, value);
}

Err FormBetweenEnds::listParams(Arr<ElementId>* ids) const {
    getDrivableParams(ids);
    return GenSweep::listParams(ids);
}

Owner<ParameterValue> FormBetweenEnds::getParameterValueImpl(ElementId paramId) const {
    for (int end = 0; end < 2; ++end)
        if (paramId == getEndParamId(end))
            return Owner<ParameterValue>(new DoubleParameterValue(getEndParam(end)));
    return GenSweep::getParameterValueImpl(paramId);
}

// A missing value or one of another type is refused here; ids other than the two ends go to the
// base class.
Err FormBetweenEnds::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    for (int end = 0; end < 2; ++end)
        if (paramId == getEndParamId(end))
            return value && value->isDouble() ? setEndParam(end, value->asDouble()) : Err_InvalidInput;
    return GenSweep::setParameterValueImpl(paramId, value);
}
