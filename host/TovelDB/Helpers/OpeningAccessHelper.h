// Lets an opening cut an element: where its sketch may lie, and which step cuts it out. Null for elements that take no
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

    // ---- Where the sketch lies
    virtual Err createPlaneRefOfReference(ElementId, int /*index*/, int, bool /*ofInstance*/, Owner<PlaneRef>*) const {
        return Err_Failure;
    }
    virtual int getProfileLoopFlags(const Element*) const { return 0; }
    virtual bool isOpeningHostCompatible(const Opening*) const { return false; }
    virtual bool fixedTrueQueryA() const { return false; }
    // After pasting: finds an element to cut in place of one that was not copied.
    virtual Err replaceDummyHostOfOpening(ADocument*, Opening*, const kvo::Set<ElementId>* const* /*dummies*/,
                                          FindNewHostArgs*, Element** /*newHost*/) const {
        return Err_Failure;
    }
    virtual Err classifyProfileAgainstBox(const CurveLoop&, bool* /*isOutside*/, bool* /*enclosesBox*/,
                                          bool* /*reachesBoundary*/) const {
        return Err_Failure;
    }
    virtual Err getBoxCenterAndSize(double* /*size*/, XYZOut /*centre*/) const { return Err_Failure; }
    // The outer planes of the element next to the sketch, one for each axis. Err_NotApplicable, and the flag, without a
    // sketch.
    virtual Err getNearestReferencesForSketch(const ADocument*, ElementId /*sketchId*/, Arr<GeomRef>*,
                                              bool* /*hasNoSketch*/) const {
        return Err_NotApplicable;
    }
    virtual bool fixedTrueQueryB() const { return false; }

private:
    Element* m_element;
};
