#include "Kernova/Curves/CurveEndParamByIntStep.h"

#include "Formex/CurveTools.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"

#include <cmath>

CurveEndParamByIntStep::CurveEndParamByIntStep(ElementId element, int end, const Arr<ElementId>& neighbors, ElementId,
                                               bool)
    : RegenStep(AtomType::CurveEndPoint, element, end), m_end(end), m_neighbors(neighbors) {}

namespace {

// Where the curve meets those of the neighbours. Members that go straight on do not cross; then the next one decides.
bool findCrossing(const ADocument& doc, const GCurve& curve, int end, const Arr<ElementId>& neighbors, double* param) {
    for (ElementId id : neighbors) {
        const Element* neighbor = doc.getElement(id);
        const CurveDriver* other = neighbor ? neighbor->getCurveDriver() : nullptr;
        XYZ crossing;
        if (other && other->getCurve() &&
            intersectCurvesNearPnt(curve, *other->getCurve(), curve.getEnd(end), false, false, &crossing, param))
            return true;
    }
    return false;
}

bool isElsewhere(double param, const GCurve& curve, int end) {
    return std::fabs(param - curve.getEndParam(end)) > kVecTolerance;
}

}  // namespace

Err CurveEndParamByIntStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    Element* element = doc->getElement(getElementId());
    const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
    if (!driver || !driver->getCurve())
        return Err_Success;
    if (parents) {
        parents->push_back(Atom(AtomType::Curve, getElementId()));
        driver->appendEndParamByIntStepParents(doc, getElementId(), m_end, m_neighbors, parents);
        return Err_Success;
    }
    double param = 0.0;
    if (!findCrossing(*doc, *driver->getCurve(), m_end, m_neighbors, &param) ||
        !isElsewhere(param, *driver->getCurve(), m_end) ||
        element->getCurveDriverForWrite()->setCurveEndParam(element, m_end, param, false) != Err_Success)
        return Err_Success;
    // This end may have been in the way of the other one.
    const int other = 1 - m_end;
    Arr<ElementId> neighbors;
    if (driver->isEndDetermByNbrs(element, other, &neighbors) &&
        findCrossing(*doc, *driver->getCurve(), other, neighbors, &param) &&
        isElsewhere(param, *driver->getCurve(), other))
        element->markAtomTouched(AtomType::CurveEndPoint, other);
    return Err_Success;
}
