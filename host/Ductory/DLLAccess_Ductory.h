// The interface to building systems for other modules. The most recently created object is active; when it is
// destroyed, the previous one takes over.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/VecOps.h"

class ADocument;
class Atom;
class Connector;
class ConnectorId;
class DBView;
class DesignPropertyManager;
class Element;
class GLine;
class GRep;
class Geometry;
class RegenStep;

// Each domain has separate settings.
struct SystemsDomain {
    enum Enum : int { Ducts, Pipes, CableTrays, Conduits };
};

class DLLAccess_Ductory {
public:
    DLLAccess_Ductory() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Ductory() { s_pInstance = m_previous; }
    DLLAccess_Ductory(const DLLAccess_Ductory&) = delete;
    static DLLAccess_Ductory& getInstance() { return *s_pInstance; }

    // ---- Elements of building systems
    virtual bool isElementAllowedInFamily(const Element*) const { return false; }
    virtual bool acceptsCategory(ElementId) const { return true; }
    virtual bool carriesConnectors(ElementId /*category*/, bool = false) const { return true; }
    virtual void getMEPCategories(kvo::Set<ElementId>*) const {}
    // Whether the element is a connected fitting, which can only have types that keep all its connections
    // (Fittings.cpp).
    virtual bool choosesTypes(const Element* instance) const;
    virtual bool isTypeAllowed(const Element* type, const Arr<ElementId>& instances) const;
    virtual bool canChangeDistributionSystem(const Element*, ElementId /*from*/, ElementId /*to*/) const {
        return true;
    }

    // ---- Instances
    // The caller owns the new object; null for elements without system properties.
    virtual DesignPropertyManager* createDesignPropertyManager(Element* instance) const;
    virtual void appendRegenSteps(const Element*, Arr<RegenStep*>*) const {}
    virtual RegenStep* createRegenStep(ElementId /*owner*/) const { return nullptr; }  // the caller owns it
    virtual bool getInstanceRotationPlane(const Element*, XYZOut /*normal*/, XYZOut /*origin*/) const { return false; }
    virtual void addFittingGraphics(const Element*, const DBView*, GRep*) const {}
    // The size of symbols with a fixed size on paper, in inches; unchanged without a setting.
    virtual bool getFittingSymbolSize(const ADocument*, ElementId /*category*/, double* /*inches*/) const {
        return false;
    }
    virtual void adjustGeometry(const DBView*, const Element*, Geometry*) const {}
    virtual bool canHost(const Element*) const { return false; }
    virtual bool intersectHost(const Element*, const GLine& /*ray*/, XYZOut /*point*/, XYZOut /*normal*/, int* /*tag*/,
                               ElementId*) const {
        return false;
    }

    // ---- Connectors and systems
    virtual bool canHaveLogicalConnectors(const Element*) const { return false; }
    virtual void onConnectorsRebuilt(Element* /*owner*/) {}
    virtual Err updateSystems(ADocument*, ElementId /*owner*/, ElementId) { return Err_Success; }
    virtual Err updateSystemsAfterTypeChange(ADocument*, ElementId /*owner*/, ElementId) { return Err_Success; }
    virtual void removeFromSystem(ADocument* doc, const ConnectorId& member, ElementId system);
    virtual void onCategoryChanged(ADocument*, ElementId /*instance*/, bool) {}
    virtual void onTerminalPasted(ADocument*, Element*, Element* /*connected*/) {}  // connected to the original
    virtual void onInstancePasted(ElementId /*original*/, ElementId /*copy*/) {}
    virtual ElementId getSettingsId(const ADocument*, ElementId /*category*/) const { return ElementId(); }
    virtual ElementId getDomainElementId(const ADocument*, int /*SystemsDomain*/) const { return ElementId(); }
    // The size of the duct, pipe or conduit at a surface connector. Err_NotApplicable if there is none.
    virtual Err getSurfaceConnectorSize(const Connector* connector, double& first, double& second) const;
    virtual void getHostCurveAtoms(ElementId owner, Arr<Atom>* atoms) const;  // for a duct or pipe
    // Steps of a duct or pipe that must run before it moves other elements.
    virtual void addOrderOnlyParents(const ADocument*, ElementId owner, Arr<Atom>* atoms) const;

    // ---- Flows in cubic feet per second, pressures in kilograms per foot and square second
    virtual int getSystemClassification(const Element* system) const;  // 0 for other elements
    virtual void getLiningThickness(const Element*, ElementId /*category*/, double*) const {}
    // For a round duct, `size1` is the diameter.
    virtual Err computeDuctVelocityPressure(const ADocument*, int profile, double size1, double size2, double flow,
                                            double* pressure) const;
    virtual double computePipeActualFlow(const ADocument*, ElementId system, double flow, double fixtureUnits) const;
    virtual void computePipeVelocityPressure(const ADocument*, double flow, ElementId system, const ConnectorId&,
                                             double diameter, double* pressure) const;

    // ---- Fittings (Fittings.cpp)
    // Replace a fitting by a loaded one with one branch more or less. Everything stays connected, and pipes change
    // their length if necessary. If no type fits, nothing changes and an error is returned. The new branch is opposite
    // the connector with the index `position`.
    virtual Err upgradeFitting(ADocument* doc, ElementId fitting, int position);
    virtual Err downgradeFitting(ADocument* doc, Element* fitting);
    // `index` is the connector of the other element or of the curve, which is moved to the fitting.
    virtual Err connectToFamilyInstance(ADocument* doc, Element* fitting, Connector* connector, Element* other,
                                        int index);
    virtual Err connectCurveToFitting(ADocument* doc, ElementId fitting, ElementId curve, int index,
                                      const ConnectorId& connector);

private:
    static DLLAccess_Ductory* s_pInstance;
    DLLAccess_Ductory* m_previous;
};
