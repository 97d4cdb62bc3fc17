// The parameters of an array: the distance or angle between its members.
#include "Gathra/ElementGroup.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/CallLater.h"

#include <cmath>
#include <numbers>

// The distance between adjacent members; 0 for rotations.
static double getDistance(const Trf& step) { return step.isTranslation() ? vecLength(step.getOrigin()) : 0.0; }

// The angle between adjacent members; 0 for translations. The axis of a half turn is ambiguous, so the previous
// direction is kept.
double BaseArray::getAngle(XYZ* axis) const {
    double angle = 0.0;
    if (m_step.isTranslation() || m_step.extractRotationAxisAndAngle(axis, &angle))
        return 0.0;
    if (almostEqual(angle, std::numbers::pi) && vecDot(*axis, m_axis) < 0.0)
        *axis = -*axis;
    return angle;
}

// The same rotation with a different angle about the same axis. A rise along the axis is kept.
static Trf getStepWithAngle(const Trf& step, const XYZ& axis, double before, double angle) {
    const XYZ rise = vecDot(step.getOrigin(), axis) * axis, shift = step.getOrigin() - rise;
    const XYZ center = 0.5 * (shift + 1.0 / std::tan(0.5 * before) * vecCross(axis, shift));
    Trf turn;
    turn.setToRotationAtPoint(center, axis, angle);
    return Trf::translation(rise) * turn;
}

Err BaseArray::listParams(Arr<ElementId>* ids) const {
    if (getDistance(m_step) > kVecTolerance)
        ids->push_back(ARRAY_DISTANCE);
    if (XYZ axis; getAngle(&axis) > kVecTolerance)
        ids->push_back(ARRAY_ANGLE);
    return Element::listParams(ids);
}

Owner<ParameterValue> BaseArray::getParameterValueImpl(ElementId paramId) const {
    XYZ axis;
    if (const double angle = getAngle(&axis); paramId == ARRAY_ANGLE && angle > kVecTolerance)
        return Owner<ParameterValue>(new DoubleParameterValue(angle));
    const double distance = getDistance(m_step);
    return paramId == ARRAY_DISTANCE && distance > kVecTolerance
               ? Owner<ParameterValue>(new DoubleParameterValue(distance))
               : Element::getParameterValueImpl(paramId);
}

Err BaseArray::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    const bool isAngle = paramId == ARRAY_ANGLE;
    if (!isAngle && paramId != ARRAY_DISTANCE)
        return Element::setParameterValueImpl(paramId, value);
    const EarlierCalls::Whole call(getDocument());
    XYZ axis;
    const double before = isAngle ? getAngle(&axis) : getDistance(m_step),
                 now = value && value->isDouble() ? value->asDouble() : 0.0;
    if (now <= kVecTolerance || before <= kVecTolerance || !DoubleValidation::isLength_(now) ||
        (isAngle && now > std::numbers::pi + kVecTolerance))
        return Err_InvalidInput;
    if (almostEqual(before, now))
        return Err_Success;
    if (refuseChangeOfMember(*this))
        return Err_Forbidden;
    preTouch();
    if (isAngle)
        m_axis = axis;
    m_step =
        isAngle ? getStepWithAngle(m_step, axis, before, now) : Trf::translation(now / before * m_step.getOrigin());
    m_firstMember = 0;  // causes the copies to be updated
    markAtomTouched(AtomType::Finish);
    if (!isInAFamily())
        callBeforeNextCall<&BaseArray::updateCopies>(*this);  // which may change them
    return Err_Success;
}
