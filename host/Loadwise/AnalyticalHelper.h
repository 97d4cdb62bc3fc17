// What a physical element knows about the line by which it is analysed. The module that knows the element makes the
// helper; the geometry step of the analytical model asks it for parents and lets it do the work.
#pragma once

#include "Loadwise/AnalyticalEnumerations.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/HelperFactory.h"

class AnalyticalModel;
class Cell;
class GeomStep;
class Outline;
class Plane;

// Watches one regeneration of a step; its end tells what came of it.
class AnalyticalRegenHelper {
public:
    AnalyticalRegenHelper() = default;
    AnalyticalRegenHelper(const AnalyticalRegenHelper&) = delete;
    virtual ~AnalyticalRegenHelper() = default;
    virtual void takeCurveOutline(const Outline&) {}  // of the new curve
};

class AnalyticalHelper {
public:
    using FactorySlot = HelperFactorySlot<AnalyticalHelper>;
    // Null for what is not analysed.
    static Owner<AnalyticalHelper> newAnalyticalHelper(const Element* physical);

    explicit AnalyticalHelper(Element* element) : m_element(element) {}
    AnalyticalHelper(Element* element, const OwnerArr<GCurve>& curves);
    virtual ~AnalyticalHelper() = default;
    Element* getElement() const { return m_element; }

    virtual bool isAnalytical() const { return false; }
    virtual Owner<AnalyticalRegenHelper> getAnalyticalRegenHelper(GeomStep* step) const;
    // Versions of the step: of a new one, and what an old one becomes.
    virtual int getGStepCurrentVersion() const { return 0; }
    virtual int getGStepUpgradeVersion(const GeomStep* step) const;
    virtual Err regen(AnalyticalRegenHelper*, GeomStep*) { return Err_Success; }
    virtual void getGStepParents(Arr<Atom>*) const {}
    virtual void getGStepOrderOnlyParents(Arr<Atom>*) const {}
    // The step for a new model of the element, and cells that go with it.
    virtual void getAnalyticalModelGStepAndCells(AnalyticalModel*, Owner<GeomStep>& /*step*/, OwnerArr<Cell>&) const {}
    // A plane that the element itself keeps for a direction; false when it keeps none.
    virtual bool getPlane(AnalyticalDirection::Enum, ElementId* /*plane*/) const { return false; }
    virtual bool setPlane(AnalyticalDirection::Enum, ElementId /*plane*/) { return false; }
    // So with the choice of rigid links.
    virtual bool hasRigidLinksOption(AnalyticalRigidLinksOption::Enum) const { return false; }
    virtual AnalyticalRigidLinksOption::Enum getRigidLinksOption() const {
        return AnalyticalRigidLinksOption::Disabled;
    }
    virtual void setRigidLinksOption(AnalyticalRigidLinksOption::Enum) {}
    // The line in the planes that are chosen for it, before it is led to others; null without any.
    virtual Owner<GCurve> getProjectedAnalyticalModel() const = 0;

    // The point next to the given one in what the planes have in common. Null planes do not count, nor does a plane
    // that is parallel to one before it.
    static XYZ projectAMPointToPlanesIntersection(const XYZ& point, const Plane* first, const Plane* second,
                                                  const Plane* third);

protected:
    const OwnerArr<GCurve>& getCurves() const { return m_curves; }

private:
    Element* m_element;
    OwnerArr<GCurve> m_curves;
};
