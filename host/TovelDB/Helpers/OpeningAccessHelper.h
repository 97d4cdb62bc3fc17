// Lets openings cut an element: where their sketch may be, and the step that cuts it. Null for elements that can't have
// openings.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/VecOps.h"

class ADocument;
class CurveLoop;
class Element;
class FindNewHostArgs;
class GeomRef;
class Opening;
class PlaneRef;

class OpeningAccessHelper : public AObject {
    A_CLASS(OpeningAccessHelper)
public:
    explicit OpeningAccessHelper(Element* element = nullptr) : m_element(element) {}
    ~OpeningAccessHelper() override;
    Element* getElement() const { return m_element; }

    // ---- The step that cuts a sketch out of the element
    virtual bool containsSketch(ElementId sketchId) const;
    virtual void addCutoutSketchGStep(ElementId sketchId);
    virtual void removeSketchCutoutGStep(ElementId sketchId);

    // ---- The position of the sketch
    virtual Err createPlaneRefOfReference(ElementId, int /*index*/, int, bool /*ofInstance*/, Owner<PlaneRef>*) const {
        return Err_Failure;
    }
    virtual int getProfileLoopFlags(const Element*) const { return 0; }
    virtual bool isOpeningHostCompatible(const Opening*) const { return false; }
    virtual bool fixedTrueQueryA() const { return false; }
    // Used after pasting: finds another element to cut if the original host wasn't copied.
    virtual Err replaceDummyHostOfOpening(ADocument*, Opening*, const kvo::Set<ElementId>* const* /*dummies*/,
                                          FindNewHostArgs*, Element** /*newHost*/) const {
        return Err_Failure;
    }
    virtual Err classifyProfileAgainstBox(const CurveLoop&, bool* /*isOutside*/, bool* /*enclosesBox*/,
                                          bool* /*reachesBoundary*/) const {
        return Err_Failure;
    }
    virtual Err getBoxCenterAndSize(double* /*size*/, XYZOut /*centre*/) const { return Err_Failure; }
    // The element's outer planes that are closest to the sketch, one per axis. Err_NotApplicable if there is no sketch;
    // `hasNoSketch` is then set.
    virtual Err getNearestReferencesForSketch(const ADocument*, ElementId /*sketchId*/, Arr<GeomRef>*,
                                              bool* /*hasNoSketch*/) const {
        return Err_NotApplicable;
    }
    virtual bool fixedTrueQueryB() const { return false; }

private:
    Element* m_element;
};
