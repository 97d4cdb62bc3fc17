// Curves drawn in a sketch plane for one user, such as an extrusion. The sketch stores the last valid set of closed
// loops; its user depends only on these.
#pragma once
#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Document/DocumentEnumerations.h"
#include "TovelDB/Document/Element.h"

class ControlledConstDocAccess;
class CurveElem;
class CurveLoop;
class GCurve;
class PointElement;
class MovePickPredicate;
class SketchPlane;
struct SuppressGenTrfArgs;

class SketchBase : public Element {
    A_CLASS(SketchBase)
public:
    // The one element made from the sketch.
    ElementId getUserId() const { return m_userId; }
    Element* getUser() const;
    bool isUsed() const { return m_userId.isValid(); }
    void setUser(ElementId user);

    // The curve elements and, with `withWeak`, automatic dimensions.
    virtual void appendElemIds(Arr<ElementId>* ids, bool withWeak) const = 0;

protected:
    SketchBase() = default;
    explicit SketchBase(ADocument* doc) : Element(doc) {}

private:
    ElementId m_userId;
};

class Sketch : public SketchBase {
    A_CLASS(Sketch)
public:
    Sketch();
    Sketch(ADocument* doc, ElementId sketchPlane);
    ~Sketch() override;

    static Atom getResultAtom(ElementId sketch);          // the closed loops
    static Atom getAbsorbedCurvesAtom(ElementId sketch);  // the curves as positioned by the sketch
    static Atom getPlaneModifiedAtom(ElementId sketch);   // touched when the reference of the sketch plane has moved
    Atom atom() const;                                    // the whole sketch

    ElementId getSketchPlaneId() const { return m_sketchPlaneId; }
    SketchPlane* getSketchPlane() const;
    void setSketchPlaneId(ElementId sketchPlane);
    XYZ getNorm() const;

    // Creates a curve element in the sketch plane and adds it to the sketch. Null if the curve isn't in the plane.
    CurveElem* addCurve(Owner<GCurve> curve);
    Err absorbCurveElem(CurveElem* curve);
    Err absorbPointElem(PointElement* point);  // only for dimensions; a point doesn't bound anything

    int getNumCurveElems() const { return m_curves.size(); }
    CurveElem* getCurveElem(int index) const;
    ElementId getCurveElemId(int index) const;
    kvo::Set<ElementId> getElems() const;

    // Each curve has a permanent tag within the sketch, because the names of faces and edges contain it.
    ElementId getCurveElementIdFromTag(int tag) const;
    int getTagOfCurveElement(ElementId curve) const;

    // The last valid loops, outer ones first, each starting at its lowest tag. Curves carry their tags.
    const OwnerArr<CurveLoop>& getCurveLoops() const { return m_loops; }
    XYZ getResultNorm() const { return m_resultNorm; }
    bool isResultGood() const { return m_resultGood; }

    // Creates loops from the current curves. Returns an error if one is open, empty or intersects itself.
    Err computeCurveLoops(OwnerArr<CurveLoop>* loops) const;

    // A path need not be closed. The user of the sketch sets this.
    bool mayBeOpen() const { return m_mayBeOpen; }
    void setMayBeOpen(bool mayBeOpen);

    // Only the sketch's own dimensions. A copy initially lists its original's as well; they are filtered out here.
    std::vector<ElementId> getDimIds() const;
    void addDimension(ElementId dimension);
    void removeDimension(ElementId dimension);
    void appendDimIds(Arr<ElementId>* dims) const;
    void transformDimensions(const Trf& motion);
    // Moves the curves within their plane. A motion out of the plane gives the sketch a free plane; if that requires
    // mirroring, Err_InvalidInput is returned.
    Err transformSketch(const Trf& trf, Arr<Atom>* atoms);
    static void detachFromOriginalPlanes(ADocument* doc, const kvo::Set<ElementId>& copies);
    // Whether the curves already follow something else in the selection: the plane, or the element made from the
    // sketch.
    bool isMovedIndirectly(const MovePickPredicate& moved, const SuppressGenTrfArgs& args) const;
    void appendCLineIds(Arr<ElementId>* ids) const;
    bool isTooLargeForAutodim(int* count) const;

    // SketchBase
    void appendElemIds(Arr<ElementId>* ids, bool withWeak) const override;

    // Element
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;

    // Regeneration: first the curves are positioned, then the loops are created. The first step depends on the atoms
    // from addPlacementParents; `regenerating` shows which curves were moved from outside.
    virtual void addPlacementParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const;
    virtual Err placeCurves(const kvo::Set<Atom>& regenerating);
    Err updateResult();

    const kvo::Map<int, ElementId>& getCurveMap() const { return m_curves; }  // by tag
    const kvo::Map<int, ElementId>& getPointMap() const { return m_points; }
    const Trf& getCurveFrame() const { return m_curveFrame; }
    // Moves when all curves move together, but not when single ones change. Positions on elements made from the sketch
    // are measured from it.
    const Trf& getPlaceFrame() const { return m_placeFrame; }
    void countPlacesFrom(const XYZ& point);  // only before anything is placed relative to it
    void countPlacesFrom(const Trf& frame);  // the frame of the sketch from which this one was copied
    // The accumulated motion of all curves together within their plane. Elements on the ends of a form follow it.
    Trf getMotionInPlane() const;

protected:
    void followPlane();
    void noteMotion(const Trf& trf);  // a motion of all curves together within their plane

private:
    void takeOwnPlane(const Trf& frame);

    ElementId m_sketchPlaneId;
    kvo::Map<int, ElementId> m_curves;  // by tag
    kvo::Map<int, ElementId> m_points;  // by tag; curves and points never share a tag
    int m_nextTag = 0;
    kvo::Set<ElementId> m_dimIds;
    bool m_mayBeOpen = false;
    Trf m_curveFrame;  // of the sketch plane in which the curves are
    Trf m_placeFrame;
    Trf m_wayInPlane;  // motion of all curves together, relative to the sketch plane's frame
    OwnerArr<CurveLoop> m_loops;
    XYZ m_resultNorm;
    bool m_resultGood = false;
};

// Stores the sketch to which an element belongs.
class SketchMembership : public Cell {
    A_CLASS(SketchMembership)
public:
    SketchMembership() = default;
    explicit SketchMembership(ElementId sketch) : m_sketchId(sketch) {}

    ElementId getSketchId() const { return m_sketchId; }

    static constexpr int kSortKey = 200;
    int getCellSortKeyVirtual() const override { return kSortKey; }

    // The sketch of an element, or -1.
    static ElementId getSketchIdOf(const Element* element);

private:
    ElementId m_sketchId;
};

// Stores the 3D path to which an element belongs.
class Path3dMembership : public Cell {
    A_CLASS(Path3dMembership)
public:
    Path3dMembership() = default;
    explicit Path3dMembership(ElementId path) : m_pathId(path) {}

    ElementId getPathId() const { return m_pathId; }
    static constexpr int kSortKey = CellSortKey::PathMembership;
    int getCellSortKeyVirtual() const override { return kSortKey; }
    static ElementId getPathIdOf(const Element* element);

private:
    ElementId m_pathId;
};
