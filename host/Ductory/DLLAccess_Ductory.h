// Building systems, as other modules reach them. The newest object counts; when it goes, the one before it comes back.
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

// Each has settings of its own.
struct SystemsDomain {
    enum Enum : int { Ducts, Pipes, CableTrays, Conduits };
};

class DLLAccess_Ductory {
public:
    DLLAccess_Ductory() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Ductory() { s_pInstance = m_previous; }
    DLLAccess_Ductory(const DLLAccess_Ductory&) = delete;
    static DLLAccess_Ductory& getInstance() { return *s_pInstance; }

    // ---- What belongs to building systems
    virtual bool isElementAllowedInFamily(const Element*) const { return false; }
    virtual bool acceptsCategory(ElementId) const { return true; }
    virtual bool carriesConnectors(ElementId /*category*/, bool = false) const { return true; }
    virtual void getMEPCategories(kvo::Set<ElementId>*) const {}
    // Connected fittings can get types that take all that is connected to them (Fittings.cpp).
    virtual bool choosesTypes(const Element* instance) const;
    virtual bool isTypeAllowed(const Element* type, const Arr<ElementId>& instances) const;
    virtual bool canChangeDistributionSystem(const Element*, ElementId /*from*/, ElementId /*to*/) const {
        return true;
    }

    // ---- Instances
    // New and the caller's; null for elements that building systems do not lay out.
    virtual DesignPropertyManager* createDesignPropertyManager(Element* instance) const;
    virtual void appendRegenSteps(const Element*, Arr<RegenStep*>*) const {}
    virtual RegenStep* createRegenStep(ElementId /*owner*/) const { return nullptr; }  // the caller's
    virtual bool getInstanceRotationPlane(const Element*, XYZOut /*normal*/, XYZOut /*origin*/) const { return false; }
    virtual void addFittingGraphics(const Element*, const DBView*, GRep*) const {}
    // Of the symbols that are as large on paper in every plan, in inches; left alone without a setting.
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
    virtual void onTerminalPasted(ADocument*, Element*, Element* /*connected*/) {}  // to the original
    virtual void onInstancePasted(ElementId /*original*/, ElementId /*copy*/) {}
    virtual ElementId getSettingsId(const ADocument*, ElementId /*category*/) const { return ElementId(); }
    virtual ElementId getDomainElementId(const ADocument*, int /*SystemsDomain*/) const { return ElementId(); }
    // Of a place on a surface: that of the duct, pipe or conduit which stands there. Err_NotApplicable where none does.
    virtual Err getSurfaceConnectorSize(const Connector* connector, double& first, double& second) const;
    virtual void getHostCurveAtoms(ElementId owner, Arr<Atom>* atoms) const;  // of a duct or pipe
    // Of a duct or pipe: what must have happened to it before it takes others along.
    virtual void addOrderOnlyParents(const ADocument*, ElementId owner, Arr<Atom>* atoms) const;

    // ---- Flow, in cubic feet per second; pressures in kilograms per foot and square second
    virtual int getSystemClassification(const Element* system) const;  // 0 for other elements
    virtual void getLiningThickness(const Element*, ElementId /*category*/, double*) const {}
    // Of a round duct the first size is its diameter.
    virtual Err computeDuctVelocityPressure(const ADocument*, int profile, double size1, double size2, double flow,
                                            double* pressure) const;
    virtual double computePipeActualFlow(const ADocument*, ElementId system, double flow, double fixtureUnits) const;
    virtual void computePipeVelocityPressure(const ADocument*, double flow, ElementId system, const ConnectorId&,
                                             double diameter, double* pressure) const;

    // ---- Fittings (Fittings.cpp)
    // Replace a fitting by a loaded one with one branch more or less. Everything stays connected, and pipes change
    // their length if necessary. If none fits, nothing changes and the result is an error. The new branch opens
    // opposite the connector at the position.
    virtual Err upgradeFitting(ADocument* doc, ElementId fitting, int position);
    virtual Err downgradeFitting(ADocument* doc, Element* fitting);
    // The indices are those of the connectors of the other element and of the curve, which comes to the fitting.
    virtual Err connectToFamilyInstance(ADocument* doc, Element* fitting, Connector* connector, Element* other,
                                        int index);
    virtual Err connectCurveToFitting(ADocument* doc, ElementId fitting, ElementId curve, int index,
                                      const ConnectorId& connector);

private:
    static DLLAccess_Ductory* s_pInstance;
    DLLAccess_Ductory* m_previous;
};
