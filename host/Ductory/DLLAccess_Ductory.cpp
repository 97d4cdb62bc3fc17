/*
 * Provides the default behaviour of the building systems interface, from sizes and system
 * membership of connectors to flows and velocity pressures. A static object registers itself as
 * the active instance during static initialization, and objects created later take precedence over
 * it. Both pressure methods derive an area from the size and pass it to getVelocityPressure, with
 * lengths in feet and masses in kilograms.
 */
#include "Ductory/DLLAccess_Ductory.h"

#include "Ductory/FittingCenterLine.h"
#include "Ductory/HylSystem.h"
#include "Ductory/MEPCurve.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/AtomType.h"

#include <cmath>
#include <numbers>

// Initialized with a constant, so it is null before any constructor runs and can't overwrite the
// registration of s_interface.
DLLAccess_Ductory* DLLAccess_Ductory::s_pInstance = nullptr;

namespace {
DLLAccess_Ductory s_interface;

constexpr double kCubicMetre = 35.3146667;         // in cubic feet
constexpr double kAirDensity = 1.2 / kCubicMetre;  // kilograms per cubic foot
constexpr double kWaterDensity = 1000 / kCubicMetre;

// The area must not be zero, which the callers ensure. The sign of the flow has no effect, as the
// velocity is squared. Water at 10 feet per second gives 0.5 * 28.3 * 100, about 1416.
double getVelocityPressure(double density, double flow, double area) {
    const double velocity = flow / area;
    return 0.5 * density * velocity * velocity;
}

}  // namespace

DesignPropertyManager* DLLAccess_Ductory::createDesignPropertyManager(Element* instance) const {
    return FittingProperties::areNeededBy(instance) ? new FittingProperties(instance) : nullptr;
}

void DLLAccess_Ductory::getHostCurveAtoms(ElementId owner, Arr<Atom>* atoms) const {
    atoms->append(Atom(AtomType::Curve, owner));
}

void DLLAccess_Ductory::addOrderOnlyParents(const ADocument*, ElementId owner, Arr<Atom>* atoms) const {
    atoms->append(Atom(AtomType::RefLevelHeight, owner));
}

Err DLLAccess_Ductory::getSurfaceConnectorSize(const Connector* connector, double& first, double& second) const {
    const ADocument* doc = connector->getDocument();
    // The first connected curve decides. Without one, `first` and `second` keep the values of the
    // caller.
    for (const ConnectorId& ref : connector->getAllRefs())
        if (const auto* curve = doc ? doc->getElementAs<MEPCurve>(ref.m_elementId) : nullptr) {
            first = curve->getSize(0);
            second = curve->getSize(1);
            return Err_Success;
        }
    return Err_NotApplicable;
}

void DLLAccess_Ductory::removeFromSystem(ADocument* doc, const ConnectorId& member, ElementId system) {
    Element* element = doc->getElement(member.m_elementId);
    ConnectorManager* connectors = element ? element->getConnectorManagerForWrite() : nullptr;
    Connector* connector = connectors ? connectors->getConnectorFromConnectorId(member) : nullptr;
    if (!connector)
        return;
    // A copy, so that removeRef can't change the list while the loop runs over it.
    const Arr<ConnectorId> refs = connector->getAllRefs();
    for (const ConnectorId& ref : refs)
        if (ref.m_elementId == system)
            connector->removeRef(ref);
}

int DLLAccess_Ductory::getSystemClassification(const Element* element) const {
    const auto* system = asKindOf<HylSystem>(element);
    return system ? system->getClassification() : SystemClassification::Undefined;
}

Err DLLAccess_Ductory::computeDuctVelocityPressure(const ADocument*, int profile, double size1, double size2,
                                                   double flow, double* pressure) const {
    // An oval counts as an ellipse: 2 by 1 feet gives 1.57 square feet. For a round duct `size2`
    // is ignored.
    const double area = profile == ConnectorProfileType::Round  ? std::numbers::pi / 4 * size1 * size1
                        : profile == ConnectorProfileType::Oval ? std::numbers::pi / 4 * size1 * size2
                                                                : size1 * size2;
    // Two negative sizes, or a negative diameter, would give a positive area, hence the separate
    // test of `size1`. The negated comparisons also reject NaN. `pressure` is not written on
    // failure.
    if (!(size1 > 0.0) || !(area > 0.0))
        return Err_Failure;
    *pressure = getVelocityPressure(kAirDensity, flow, area);
    return Err_Success;
}

// The more taps there are, the smaller the fraction open at once: the flow is proportional to the square root of their
// fixture units.
double DLLAccess_Ductory::computePipeActualFlow(const ADocument*, ElementId, double flow, double fixtureUnits) const {
    // About 0.0177 cubic feet per second. 100 fixture units add ten times as much, 400 units
    // twenty times. Negative units count as zero.
    constexpr double ofOneUnit = 0.0005 * kCubicMetre;  // half a litre per second
    return flow + ofOneUnit * std::sqrt(std::max(fixtureUnits, 0.0));
}

// There is no error to return, so a diameter that isn't positive gives a pressure of 0 and avoids
// the division by a zero area.
void DLLAccess_Ductory::computePipeVelocityPressure(const ADocument*, double flow, ElementId, const ConnectorId&,
                                                    double diameter, double* pressure) const {
    *pressure =
        diameter > 0.0 ? getVelocityPressure(kWaterDensity, flow, std::numbers::pi / 4 * diameter * diameter) : 0.0;
}
