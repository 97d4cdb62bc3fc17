// The connectors of ducts, pipes, trays and wires: one at each end, and one for each element attached along the curve.
#include "Ductory/MEPConnectorDataModifier.h"
#include "Ductory/MEPCurve.h"
#include "Ductory/MEPCurveParts.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"

#include <algorithm>

// Null is allowed, because curves in a damaged file may lack an end connector.
const Connector* getJoined(const Connector* connector) {
    if (!connector)
        return nullptr;
    // The first physical reference whose element still exists and has a connector manager decides
    // the result, even if that manager finds no connector for it. References to deleted elements
    // are skipped.
    for (const ConnectorId& ref : connector->getAllRefs())
        if (ref.m_type & ConnectorType::MaskPhysical)
            if (const Element* element = connector->getDocument()->getElement(ref.m_elementId))
                if (const ConnectorManager* manager = element->getConnectorManager())
                    return manager->getConnectorFromConnectorId(ref);
    return nullptr;
}

namespace {

// At an end of the curve, or at the connection of an element on its side, with Z along the curve.
class MEPCurveConnectorPosition : public ConnectorPositionModifier {
    A_CLASS(MEPCurveConnectorPosition)
protected:
    Owner<Trf> getCoordinateSystem_() const override {
        const auto* curve = asKindOf<MEPCurve>(getElement_());
        if (!curve)
            return nullptr;
        const int index = getConnector_()->connectorId().m_index;
        // Z points out of the curve at both ends. For a curve running along +X, end 0 gets -X,
        // while end 1 and the connectors on the side get +X.
        const XYZ z = index == 0 ? -curve->getDirection() : curve->getDirection();
        const XYZ x = getOrientedOrthoVecFrom(z);
        // The second axis is Z cross X, which keeps the system right-handed. Only indices 0 and 1
        // may be passed to getEnd; from kFirstSeat on, the origin is derived from the attached
        // element.
        return Owner<Trf>(new Trf(x, vecCross(z, x), z, index < kFirstSeat ? curve->getEnd(index) : getFoot(*curve)));
    }

private:
    XYZ getFoot(const MEPCurve& curve) const {
        // A connector on the side stores no position of its own. It is the point of the curve
        // nearest to the attached element, so it slides along when that element moves.
        const Connector* sitting = getJoined(getConnector_());
        XYZ point;
        // Err_Success counts as false, so the negated call means that the origin was read. A
        // partner of type Curve is excluded because its own origin would be derived from this
        // connector in turn, without end. If nothing usable is attached, end 0 serves as the
        // position.
        const bool isThere = sitting && sitting->connectorType() != ConnectorType::Curve && !sitting->getOrigin(&point);
        return isThere ? curve.getNearestPoint(point) : curve.getEnd(0);
    }
};
A_CLASS_DEF(MEPCurveConnectorPosition, ConnectorPositionModifier, A_CREATE)
A_FIELDS(MEPCurveConnectorPosition, 1)

// All connectors of a curve have its size.
class MEPCurveConnectorData : public MEPConnectorDataModifier {
    A_CLASS(MEPCurveConnectorData)
public:
    ConnectorProfileType::Enum profileType() const override {
        return getCurve() ? getCurve()->getProfile() : ConnectorProfileType::Unknown;
    }
    Err getSize(double& first, double& second) const override {
        if (!getCurve())
            return Err_Failure;
        first = getCurve()->getSize(0);
        second = getCurve()->getSize(1);
        return Err_Success;
    }
    // Goes through MEPCurve::setSize, which offers the size to the elements at both ends. That is
    // how a new size travels along a run.
    Err setSize(const double& first, const double& second) override {
        if (!getCurve())
            return Err_Failure;
        getCurve()->setSize(first, second);
        return Err_Success;
    }

protected:
    ConnectorDomainType::Enum getDomain_() const override {
        return getCurve() ? getCurve()->getDomain() : ConnectorDomainType::Undefined;
    }
    // A fitting or other component takes the curve's size as soon as it is connected to an end.
    // For a connector on the side, offerSize returns at once because its index is at least
    // kFirstSeat.
    void onReferenceAdded_(const ConnectorId& other) override {
        const MEPCurve* curve = getCurve();
        if (curve && !curve->getDocument()->getElementAs<MEPCurve>(other.m_elementId))  // pipes keep their own size
            curve->offerSize(getConnector_()->connectorId().m_index);
    }
    Owner<ParameterValue> getParameterValue_(const ElementId& param) const override {
        const MEPCurve* curve = getCurve();
        if (!curve)
            return nullptr;
        const bool isRound = curve->getProfile() == ConnectorProfileType::Round;
        // Size 0 of a round curve is its radius: with 0.25 stored, the radius parameter gives 0.25
        // and the diameter 0.5.
        if (isRound && (param == CONNECTOR_RADIUS || param == CONNECTOR_DIAMETER))
            return makeLength((param == CONNECTOR_RADIUS ? 1 : 2) * curve->getSize(0));
        if (!isRound && (param == CONNECTOR_WIDTH || param == CONNECTOR_HEIGHT))
            return makeLength(curve->getSize(param == CONNECTOR_WIDTH ? 0 : 1));
        // A parameter that doesn't fit the profile, such as the diameter of a rectangular duct,
        // has no value here.
        return nullptr;
    }

private:
    MEPCurve* getCurve() const { return asKindOf<MEPCurve>(getElement_()); }
    static Owner<ParameterValue> makeLength(double length) {
        return Owner<ParameterValue>(new DoubleParameterValue(length));
    }
};
A_CLASS_DEF(MEPCurveConnectorData, MEPConnectorDataModifier, A_CREATE)
A_FIELDS(MEPCurveConnectorData, 1)

}  // namespace

// The caller must choose an index that is not in use: 0 or 1 for an end, kFirstSeat or more for
// the side. The position modifier relies on this split.
Connector* addConnector(MEPCurve* curve, ConnectorManager* connectors, ConnectorType::Enum type, int index) {
    auto* connector = new Connector(curve, type);
    Owner<ConnectorModifier> modifiers[] = {Owner<ConnectorModifier>(new MEPCurveConnectorPosition),
                                            Owner<ConnectorModifier>(new MEPCurveConnectorData),
                                            Owner<ConnectorModifier>(new MEPConnectorCalculation)};
    for (Owner<ConnectorModifier>& modifier : modifiers)
        connector->addModifier_(modifier);
    connectors->addConnector(connector, index);
    return connector;
}

Connector* MEPCurve::getEndConnector(int end) const {
    return m_oConnectors->getConnectorFromConnectorId({getId(), end, ConnectorType::End});
}

// Reuses a connector on the side that nothing refers to any more, so that repeated attaching and
// detaching doesn't pile them up. Only if all are taken is a new one added.
Connector* MEPCurve::getFreeSeat() {
    int next = kFirstSeat;
    for (Connector* seat : m_oConnectors->getConnectors(ConnectorType::Curve)) {
        if (seat->getAllRefs().empty())
            return seat;
        // Gaps are not filled. With 2 and 5 both taken the new index is 6, and with no connector
        // on the side it is 2.
        next = std::max(next, seat->connectorId().m_index + 1);
    }
    return addConnector(this, m_oConnectors.get(), ConnectorType::Curve, next);
}
