// Access to an element's sketch and work plane. Null for elements that have neither.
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
        enum Enum : int { Rehost = 0, Kind3 = 3 };  // Rehost: moves the element to another plane
    };
    struct PrimaryHostLocation {
        int index = -1;  // in the combined lists of hosts
    };

    explicit SketchHelper(Element* element = nullptr) : m_element(element) {}
    ~SketchHelper() override;
    Element* getElement() const { return m_element; }

    virtual Sketch* getSketch() const { return nullptr; }
    // Whether the element can be moved to another plane. The validator, which may be null, decides which ones.
    virtual bool allowSketchPlane(ASPType::Enum, const Sketch*, Owner<PlaneValidator>*) const { return true; }
    virtual bool hasWorkPlaneParam(ElementId* /*planeId*/) const { return false; }
    virtual bool hasOrCanHaveWorkPlaneParam(ElementId* planeId, Owner<Plane>* plane, bool wantPlane) const;
    virtual bool hasWorkPlaneParamForListParams(ElementId* planeId) const { return hasWorkPlaneParam(planeId); }
    virtual Err setWorkPlaneParam(ADocument*, SketchPlane*, bool /*keepPosition*/, void* /*callback*/) {
        return Err_NotApplicable;
    }
    virtual ElementId getWorkPlaneElementId() const { return ElementId(); }
    // The host to display first; references come before whole elements. The index counts through both lists, ids first.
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
