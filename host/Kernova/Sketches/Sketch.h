// Curves drawn in one sketch plane for one user, such as an extrusion.
// The sketch keeps the last good set of closed loops; its user depends on that result alone.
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
    // The one element that is made from the sketch.
    ElementId getUserId() const { return m_userId; }
    Element* getUser() const;
    bool isUsed() const { return m_userId.isValid(); }
    void setUser(ElementId user);

    // The curve elements; with `withWeak` also what automatic dimensioning added.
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
    static Atom getAbsorbedCurvesAtom(ElementId sketch);  // the curves where the sketch has put them
    static Atom getPlaneModifiedAtom(ElementId sketch);   // what the sketch plane stands on moved
    Atom atom() const;                                    // the sketch as a whole

    ElementId getSketchPlaneId() const { return m_sketchPlaneId; }
    SketchPlane* getSketchPlane() const;
    void setSketchPlaneId(ElementId sketchPlane);
    XYZ getNorm() const;

    // Draws a curve: makes a curve element in the sketch plane and takes it in. Null when the curve is not in the
    // plane.
    CurveElem* addCurve(Owner<GCurve> curve);
    Err absorbCurveElem(CurveElem* curve);
    Err absorbPointElem(PointElement* point);  // to be dimensioned; it bounds nothing

    int getNumCurveElems() const { return m_curves.size(); }
    CurveElem* getCurveElem(int index) const;
    ElementId getCurveElemId(int index) const;
    kvo::Set<ElementId> getElems() const;

    // Every curve has a tag of its own for as long as it is in the sketch: faces and edges are named after it.
    ElementId getCurveElementIdFromTag(int tag) const;
    int getTagOfCurveElement(ElementId curve) const;

    // The last good loops, outer ones first, each from its lowest tag; curves carry their tags.
    const OwnerArr<CurveLoop>& getCurveLoops() const { return m_loops; }
    XYZ getResultNorm() const { return m_resultNorm; }
    bool isResultGood() const { return m_resultGood; }

    // Loops from the curves as they lie now; non-zero when one is open, empty or crosses itself.
    Err computeCurveLoops(OwnerArr<CurveLoop>* loops) const;

    // A path need not close. Whoever uses the sketch says so.
    bool mayBeOpen() const { return m_mayBeOpen; }
    void setMayBeOpen(bool mayBeOpen);

    // Those of the sketch itself: a copy remembers the original's until it is asked.
    kvo::Set<ElementId> getDimIds() const;
    void addDimension(ElementId dimension);
    void removeDimension(ElementId dimension);
    void appendDimIds(Arr<ElementId>* dims) const;
    void transformDimensions(const Trf& motion);
    // Takes the curves along in their plane. A motion out of it gives the sketch a free plane; a mirror that would is
    // refused with Err_InvalidInput.
    Err transformSketch(const Trf& trf, Arr<Atom>* atoms);
    static void leavePlanesOfOriginals(ADocument* doc, const kvo::Set<ElementId>& copies);
    // Whether the curves follow what else is transformed with them: the plane, or the element made from the sketch.
    bool isTakenAlong(const MovePickPredicate& moved, const SuppressGenTrfArgs& args) const;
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

    // Regeneration: first the curves are placed, then the loops made from them. The first depends on the atoms that
    // addPlacementParents gives; `regenerating` tells which curves were placed from outside.
    virtual void addPlacementParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const;
    virtual Err placeCurves(const kvo::Set<Atom>& regenerating);
    Err updateResult();

    const kvo::Map<int, ElementId>& getCurveMap() const { return m_curves; }  // by tag
    const kvo::Map<int, ElementId>& getPointMap() const { return m_points; }
    const Trf& getCurveFrame() const { return m_curveFrame; }
    // Goes where all curves go together, and stays when single ones change: places on what is made from the sketch
    // count from it.
    const Trf& getPlaceFrame() const { return m_placeFrame; }
    void countPlacesFrom(const XYZ& point);  // before anything stands there
    void countPlacesFrom(const Trf& frame);  // of a sketch that this one has been made like
    // What was done to all curves together within their plane. What stands on the ends of a form goes along.
    Trf getMotionInPlane() const;

protected:
    void followPlane();
    void noteMotion(const Trf& trf);  // of all curves together, within their plane

private:
    void takeOwnPlane(const Trf& frame);

    ElementId m_sketchPlaneId;
    kvo::Map<int, ElementId> m_curves;  // by tag
    kvo::Map<int, ElementId> m_points;  // by tag as well: none is given twice
    int m_nextTag = 0;
    kvo::Set<ElementId> m_dimIds;
    bool m_mayBeOpen = false;
    Trf m_curveFrame;  // of the sketch plane that the curves lie in
    Trf m_placeFrame;
    Trf m_wayInPlane;  // of all curves together, in the frame of the sketch plane
    OwnerArr<CurveLoop> m_loops;
    XYZ m_resultNorm;
    bool m_resultGood = false;
};

// Names the sketch that an element belongs to.
class SketchMembership : public Cell {
    A_CLASS(SketchMembership)
public:
    SketchMembership() = default;
    explicit SketchMembership(ElementId sketch) : m_sketchId(sketch) {}

    ElementId getSketchId() const { return m_sketchId; }

    static constexpr int kSortKey = 200;
    int getCellSortKeyVirtual() const override { return kSortKey; }

    // The sketch of an element, -1 when it has none.
    static ElementId getSketchIdOf(const Element* element);

private:
    ElementId m_sketchId;
};

// Names the path in space that an element belongs to.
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
