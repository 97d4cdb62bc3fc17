// An element's side of sketches and work planes: its sketch, and the plane that it is drawn on. Null for elements that
// have neither.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class ADocument;
class Element;
class GeomRef;
class Plane;
class PlaneValidator;
class Sketch;
class SketchPlane;

class SketchHelper : public AObject {
    A_CLASS(SketchHelper)
public:
    struct ASPType {
        enum Enum : int { Rehost = 0, Kind3 = 3 };  // Rehost: the element goes to another plane
    };
    struct PrimaryHostLocation {
        int index = -1;  // in the answered hosts
    };

    explicit SketchHelper(Element* element = nullptr) : m_element(element) {}
    ~SketchHelper() override;
    Element* getElement() const { return m_element; }

    virtual Sketch* getSketch() const { return nullptr; }
    // Whether the element may lie in another plane; the validator (may be null) says which planes will do.
    virtual bool allowSketchPlane(ASPType::Enum, const Sketch*, Owner<PlaneValidator>*) const { return true; }
    virtual bool hasWorkPlaneParam(ElementId* /*planeId*/) const { return false; }
    virtual bool hasOrCanHaveWorkPlaneParam(ElementId* planeId, Owner<Plane>* plane, bool wantPlane) const;
    virtual bool hasWorkPlaneParamForListParams(ElementId* planeId) const { return hasWorkPlaneParam(planeId); }
    virtual Err setWorkPlaneParam(ADocument*, SketchPlane*, bool /*keepPosition*/, void* /*callback*/) {
        return Err_NotApplicable;
    }
    virtual ElementId getWorkPlaneElementId() const { return ElementId(); }
    // The host that is shown first: a reference before a whole element. Both lists count as one, the ids first.
    static Err findPrimaryHostForWorkplaneViewerUtil(const Arr<ElementId>& ids, const Arr<GeomRef>& refs,
                                                     PrimaryHostLocation* primary);
    Err getHostsForWorkplaneViewer(Arr<ElementId>* ids, Arr<GeomRef>* refs, PrimaryHostLocation* primary) const {
        return getHostsForWorkplaneViewerImpl(ids, refs, primary);
    }

protected:
    virtual Err getHostsForWorkplaneViewerImpl(Arr<ElementId>* ids, Arr<GeomRef>* refs,
                                               PrimaryHostLocation* primary) const;

private:
    Element* m_element;
};
