// The plane that sketches are drawn in and instances stand on.
// It keeps a frame of its own and follows what it stands on rigidly; when that is lost it stays and becomes free.
#pragma once
#include "Kernova/Datums/PlaneRef.h"
#include "Ostrel/Trf.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

class HostOrLinkElementId;
class MovePickPredicate;
class RestrictedSketchPlaneRefAccess;
struct SuppressGenTrfArgs;

class SketchPlane : public Element {
    A_CLASS(SketchPlane)
public:
    SketchPlane();
    ~SketchPlane() override;

    // The frame is that of the reference, unless another one in the same plane is given.
    SketchPlane(ADocument* doc, Owner<PlaneRef> ref, ElementId sketch, const Trf* frame = nullptr);

    const Trf& getFrame() const { return m_frame; }
    XYZ getOrigin() const;
    XYZ getZVector() const;
    void getSketchPlaneVectors_(XYZ* x, XYZ* y, XYZ* z, XYZ* origin) const;
    void getPlane(Plane* plane) const;

    // Read from what the plane lies on, not from the stored frame.
    Err getNormFromPlaneRef(XYZ* normal) const;
    Err getOriginFromPlaneRef(XYZ* origin) const;

    ElementId getRefElemId_() const;
    Element* getRefElem_() const;
    HostOrLinkElementId getRefHostOrLinkElemId_() const;
    bool refersToElement(ElementId element) const;
    bool planeRefCanMoveAlongNorm_() const;  // only a free plane, or one on a placeholder
    RestrictedSketchPlaneRefAccess getRestrictedPlaneRefAccess() const;

    // The last rigid motion with which the plane followed its reference; in a regeneration in which it stayed where it
    // was the identity, so that nobody follows the same motion twice.
    Err getAdjustingTrf_(Trf* trf) const;

    // Planes that were stored when faces had other frames count as faces do now, and stay.
    static bool renewRefFrames(ADocument* doc);

    // Stands on another plane from now on without moving.
    Err replacePlaneRefPreservingTrf(Owner<PlaneRef> ref);

    static Atom atom_(ElementId sketchPlane);

    // The sketch that owns the plane, -1 for one that stands alone.
    ElementId getSketchId_() const { return m_sketchId; }
    void setSketchId_(ElementId sketch);
    bool isUsed_() const;

    static void dumpElem(ADumpContext& out, const SketchPlane* plane);

    Err transformPlane(const Trf& trf, Arr<Atom>* atoms);
    bool isKeptInPlaceBy(const Trf& trf) const;  // though it may slide and turn in itself

    // What becomes of the plane when a selection is transformed. Unless it stays, what lies in it is taken along.
    enum class Motion { Stays, OfItsOwn, WithReference };
    Motion getMotion(const MovePickPredicate& moved, const SuppressGenTrfArgs& args) const;

    // Element
    Err movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    Err getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void dumpElem(ADumpContext& out, bool full) const override;
    void fieldsReplaced_() override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;

protected:
    Err finishOrGetParents(Arr<Atom>* parents) override;  // notices a face that is gone

private:
    friend class FollowPlaneStep;
    friend class RestrictedSketchPlaneRefAccess;

    void becomeFree();
    void updateAssocLevel();

    Owner<PlaneRef> m_oPlaneRef;
    Trf m_frame;                      // where the plane lies
    Trf m_refFrame;                   // where its reference lay when the frame was last brought up to date
    Trf m_adjustingTrf;               // the last motion
    bool m_isRefFrameOld = false;     // read from a file in which faces counted from their first corner
    bool m_mayRefBeInwards = false;   // or in which sides of mirrored forms faced inwards
    bool m_mayRefBeInMiddle = false;  // or in which those of members counted elsewhere, or did not rise with them
    ElementId m_sketchId;
    bool m_moved = false;  // by hand, since it was last regenerated
};

// Read access to the reference of a sketch plane, for code that copies or follows it.
class RestrictedSketchPlaneRefAccess {
public:
    explicit RestrictedSketchPlaneRefAccess(const SketchPlane& plane) : m_plane(plane) {}

    const PlaneRef* getPlaneRef() const { return m_plane.m_oPlaneRef.get(); }
    Err getPlaneFromPlaneRef(const ControlledConstDocAccess& doc, Plane* plane) const;
    Err getPlaneRefParents(const ControlledConstDocAccess& doc,
                           Arr<Atom>* parents) const;  // what the reference depends on

private:
    const SketchPlane& m_plane;
};

// A permanent sketch plane with the candidate's reference and frame. When there is none, the candidate is added to the
// document and taken from its owner; otherwise it stays with the caller. A reversed or turned frame is another plane.
ElementId chooseSketchPlane(ADocument* doc, int constructionKey, ElementId view, Owner<SketchPlane>& candidate,
                            bool mayAdopt = true, const Element* user = nullptr, Arr<ElementId>* candidates = nullptr);

// A copy that belongs to no document yet.
Owner<SketchPlane> cloneSketchPlane(const SketchPlane* plane);

// Same reference and frame (option 0) or only the same plane in space (option 1).
bool sketchPlanesAreSame(const SketchPlane* first, const SketchPlane* second, int option, bool* sameSense = nullptr);
inline bool sketchPlanesPlanesAreSame(const SketchPlane* first, const SketchPlane* second, int = 1) {
    return sketchPlanesAreSame(first, second, 1);
}
