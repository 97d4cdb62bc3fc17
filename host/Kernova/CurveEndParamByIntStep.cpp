/*
 * Moves one end of a curve to the place where it crosses a neighbor's curve. Given a list for
 * parents, the step only reports what it depends on and changes nothing; without one it does the
 * work. The neighbors are tried in the order given, and the first that yields a crossing near the
 * end decides.
 */
#include "Kernova/CurveEndParamByIntStep.h"

#include "Formex/CurveTools.h"
#include "Kernova/CurveDriver.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/AtomType.h"
#include "TovelDB/Element.h"

#include <cmath>

CurveEndParamByIntStep::CurveEndParamByIntStep(ElementId element, int end, const Arr<ElementId>& neighbors, ElementId,
                                               bool)
    : RegenStep(AtomType::CurveEndPoint, element, end), m_end(end), m_neighbors(neighbors) {}

Err CurveEndParamByIntStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    Element* element = doc->getElement(getElementId());
    const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
    const GCurve* curve = driver ? driver->getCurve() : nullptr;
    // An element that is gone or has no curve reports no parents and is no error.
    if (!curve)
        return Err_Success;
    if (parents) {
        parents->push_back(Atom(AtomType::Curve, getElementId()));
        driver->appendEndParamByIntStepParents(doc, getElementId(), m_end, m_neighbors, parents);
        return Err_Success;
    }
    // Members that go straight on do not cross; then the next one decides.
    for (ElementId id : m_neighbors) {
        const Element* neighbor = doc->getElement(id);
        const CurveDriver* other = neighbor ? neighbor->getCurveDriver() : nullptr;
        XYZ crossing;
        double param = 0.0;
        if (!other || !other->getCurve() ||
            !intersectCurvesNearPnt(*curve, *other->getCurve(), curve->getEnd(m_end), false, false, &crossing, &param))
            continue;
        // Write access is only requested if the end really moves.
        if (std::fabs(param - curve->getEndParam(m_end)) > 1e-9)
            element->getCurveDriverForWrite()->setCurveEndParam(element, m_end, param, false);
        break;
    }
    return Err_Success;
}
