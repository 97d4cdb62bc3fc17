// Connects a physical element with its analytical line. The helper is created by the module of the element; the
// geometry step of the analytical model uses it to get its parents and to regenerate the line.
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

// Observes one regeneration of a step; it is destroyed when that has finished.
class AnalyticalRegenHelper {
public:
    AnalyticalRegenHelper() = default;
    AnalyticalRegenHelper(const AnalyticalRegenHelper&) = delete;
    virtual ~AnalyticalRegenHelper() = default;
    virtual void takeCurveOutline(const Outline&) {}  // bounding box of the new curve
};

class AnalyticalHelper {
public:
    using FactorySlot = HelperFactorySlot<AnalyticalHelper>;
    // Null for elements that are not analysed.
    static Owner<AnalyticalHelper> newAnalyticalHelper(const Element* physical);

    explicit AnalyticalHelper(Element* element) : m_element(element) {}
    AnalyticalHelper(Element* element, const OwnerArr<GCurve>& curves);
    virtual ~AnalyticalHelper() = default;
    Element* getElement() const { return m_element; }

    virtual bool isAnalytical() const { return false; }
    virtual Owner<AnalyticalRegenHelper> getAnalyticalRegenHelper(GeomStep* step) const;
    // The version of new steps, and the version to which an old step is upgraded.
    virtual int getGStepCurrentVersion() const { return 0; }
    virtual int getGStepUpgradeVersion(const GeomStep* step) const;
    virtual Err regen(AnalyticalRegenHelper*, GeomStep*) { return Err_Success; }
    virtual void getGStepParents(Arr<Atom>*) const {}
    virtual void getGStepOrderOnlyParents(Arr<Atom>*) const {}
    // Creates the step for a new model of the element, and any cells that belong to it.
    virtual void getAnalyticalModelGStepAndCells(AnalyticalModel*, Owner<GeomStep>& /*step*/, OwnerArr<Cell>&) const {}
    // The plane that the element itself stores for a direction; false if it doesn't store one.
    virtual bool getPlane(AnalyticalDirection::Enum, ElementId* /*plane*/) const { return false; }
    virtual bool setPlane(AnalyticalDirection::Enum, ElementId /*plane*/) { return false; }
    // The same for the rigid links option.
    virtual bool hasRigidLinksOption(AnalyticalRigidLinksOption::Enum) const { return false; }
    virtual AnalyticalRigidLinksOption::Enum getRigidLinksOption() const {
        return AnalyticalRigidLinksOption::Disabled;
    }
    virtual void setRigidLinksOption(AnalyticalRigidLinksOption::Enum) {}
    // The line in the chosen planes, before it is extended to other members; null without any.
    virtual Owner<GCurve> getProjectedAnalyticalModel() const = 0;

    // The point in the intersection of the planes that is closest to `point`. Null planes are ignored, and so is any
    // plane parallel to a previous one.
    static XYZ projectAMPointToPlanesIntersection(const XYZ& point, const Plane* first, const Plane* second,
                                                  const Plane* third);

protected:
    const OwnerArr<GCurve>& getCurves() const { return m_curves; }

private:
    Element* m_element;
    OwnerArr<GCurve> m_curves;
};
