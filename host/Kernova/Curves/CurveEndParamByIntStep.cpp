#include "Kernova/Curves/CurveEndParamByIntStep.h"

#include "Formex/CurveTools.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/Joins.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Transactions/CallbackBeforeNextCall.h"
#include "Wallix/UnjoinedCorners.h"

#include <cmath>
#include <numbers>

CurveEndParamByIntStep::CurveEndParamByIntStep(ElementId element, int end, const Arr<ElementId>& neighbors, ElementId,
                                               bool)
    : RegenStep(AtomType::CurveEndPoint, element, end), m_neighbors(neighbors), m_end(end) {}

// The parameter of an arc that is less than half a turn from its end.
static double getParamNearEnd(const GCurve& curve, int end, double param) {
    const double now = curve.getEndParam(end);
    return asKindOf<const GArc>(&curve) ? now + std::remainder(param - now, 2 * std::numbers::pi) : param;
}

bool canEndAt(const GCurve& curve, int end, const XYZ& point) {
    double param = 0.0;
    if ((!asKindOf<const GLine>(&curve) && !asKindOf<const GArc>(&curve)) || curve.projectPoint(point, nullptr, &param))
        return true;
    param = getParamNearEnd(curve, end, param);
    return end == 0 ? param < curve.getEndParam(1) - kVecTolerance : param > curve.getEndParam(0) + kVecTolerance;
}

namespace {

enum class Crossing { None, Behind, Found };  // Behind: one of the two curves would have to be reversed

// Intersects the curve with its neighbours. Collinear members have no intersection; the next neighbour is tried then.
Crossing findCrossing(const Element& element, int end, const Arr<ElementId>& neighbors, double* param) {
    const CurveDriver& driver = *element.getCurveDriver();
    const GCurve& curve = *driver.getCurve();
    Crossing result = Crossing::None;
    for (ElementId id : neighbors) {
        const Element* neighbor = element.getDocument()->getElement(id);
        const CurveDriver* other = neighbor ? neighbor->getCurveDriver() : nullptr;
        if (!other || !other->getCurve())
            continue;
        const Owner<GCurve> theirs = copyCurveAtHeightOf(element, *neighbor);
        XYZ crossing;
        int otherEnd = 0;
        bool isAtSide = false;
        const bool isBetweenEnds = driver.isAttachedAtEndTo(end, id, &otherEnd, &isAtSide) && !isAtSide && otherEnd < 2;
        // Both members choose the same one of two crossings, even if only one of them was moved.
        const XYZ near = isBetweenEnds ? 0.5 * (curve.getEnd(end) + theirs->getEnd(otherEnd)) : curve.getEnd(end);
        if (!intersectCurvesNearPnt(curve, *theirs, near, false, false, &crossing, param)) {
            const double reach = driver.getJoinWidth(&element) + other->getJoinWidth(neighbor);
            if (isBetweenEnds && vecDist(curve.getEnd(end), theirs->getEnd(otherEnd)) > reach)
                result = Crossing::Behind;  // parallel but apart
            continue;
        }
        *param = getParamNearEnd(curve, end, *param);
        if (canEndAt(curve, end, crossing) && (!isBetweenEnds || canEndAt(*theirs, otherEnd, crossing)))
            return Crossing::Found;
        result = Crossing::Behind;
    }
    return result;
}

// Unjoins an end that was turned away from its corner; otherwise it would jump there as soon as the curves intersect
// again. Runs at the end of the change, because the other end may have moved out of the way by then. Walls are joined
// to whatever they meet at the end of the transaction.
class UnjoinCorner : public CallbackBeforeNextCall {
public:
    explicit UnjoinCorner(const EndInfo& end) : m_end(end) {}
    Err operator()(ADocument* doc) const override {
        const Element* element = doc->getElement(m_end.getElementId());
        const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
        Arr<ElementId> neighbors;
        double param = 0.0;
        if (!driver || !driver->getCurve() || !driver->isEndDetermByNbrs(element, m_end.getEnd(), &neighbors) ||
            findCrossing(*element, m_end.getEnd(), neighbors, &param) != Crossing::Behind)
            return Err_Success;
        joinAgainAtEnd(doc, {m_end});
        return unjoinEnd(doc, m_end);
    }

private:
    EndInfo m_end;
};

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
    const Crossing crossing = findCrossing(*element, m_end, m_neighbors, &param);
    if (crossing == Crossing::Behind)
        element->getDocument()->postAfterExecutionCallback(new UnjoinCorner({getElementId(), m_end}), nullptr);
    if (crossing != Crossing::Found || !isElsewhere(param, *driver->getCurve(), m_end) ||
        element->getCurveDriverForWrite()->setCurveEndParam(element, m_end, param, false) != Err_Success)
        return Err_Success;
    // This end may have blocked the other one.
    const int other = 1 - m_end;
    Arr<ElementId> neighbors;
    if (driver->isEndDetermByNbrs(element, other, &neighbors) &&
        findCrossing(*element, other, neighbors, &param) == Crossing::Found &&
        isElsewhere(param, *driver->getCurve(), other))
        element->markAtomTouched(AtomType::CurveEndPoint, other);
    return Err_Success;
}
