// A plane in which sketches are drawn and on which instances are placed. It stores its own frame and follows its
// reference as a rigid body. If the reference is lost, the plane stays where it is and becomes free.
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

    // Uses the frame of the reference, unless another one in the same plane is given.
    SketchPlane(ADocument* doc, Owner<PlaneRef> ref, ElementId sketch, const Trf* frame = nullptr);

    const Trf& getFrame() const { return m_frame; }
    XYZ getOrigin() const;
    XYZ getZVector() const;
    void getSketchPlaneVectors_(XYZ* x, XYZ* y, XYZ* z, XYZ* origin) const;
    void getPlane(Plane* plane) const;

    // Read from the plane's reference, not from the stored frame.
    Err getNormFromPlaneRef(XYZ* normal) const;
    Err getOriginFromPlaneRef(XYZ* origin) const;

    ElementId getRefElemId_() const;
    ElementId getDeletedRefElemId() const { return m_deletedRefElemId; }  // since the plane was read or created
    Element* getRefElem_() const;
    HostOrLinkElementId getRefHostOrLinkElemId_() const;
    bool refersToElement(ElementId element) const;
    bool planeRefCanMoveAlongNorm_() const;  // true for free planes and planes on a placeholder
    RestrictedSketchPlaneRefAccess getRestrictedPlaneRefAccess() const;

    // The last rigid motion with which the plane followed its reference. If it didn't move in the last regeneration,
    // this is the identity, so dependent elements never apply a motion twice.
    Err getAdjustingTrf_(Trf* trf) const;

    // Updates planes from older files, in which faces had different frames. The planes don't move.
    static bool renewRefFrames(ADocument* doc);

    // Changes the reference without moving the plane.
    Err replacePlaneRefPreservingTrf(Owner<PlaneRef> ref);

    // Whether the plane hasn't left its reference, which may have moved since the last update.
    bool followsReference_() const;

    static Atom atom_(ElementId sketchPlane);

    // The sketch that owns the plane; -1 if it is independent.
    ElementId getSketchId_() const { return m_sketchId; }
    void setSketchId_(ElementId sketch);
    bool isUsed_() const;

    static void dumpElem(ADumpContext& out, const SketchPlane* plane);

    Err transformPlane(const Trf& trf, Arr<Atom>* atoms);
    bool isKeptInPlaceBy(const Trf& trf) const;  // although the plane may slide or rotate within itself

    // How the plane moves when a selection is transformed. Unless it stays, everything in it moves with it.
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
    Err finishOrGetParents(Arr<Atom>* parents) override;  // detects that the referenced face is gone

private:
    friend class FollowPlaneStep;
    friend class RestrictedSketchPlaneRefAccess;

    void becomeFree();
    void updateAssocLevel();

    Owner<PlaneRef> m_oPlaneRef;
    Trf m_frame;                      // the position of the plane
    Trf m_refFrame;                   // the position of the reference at the last update
    ElementId m_deletedRefElemId;     // not stored
    Trf m_adjustingTrf;               // the last motion
    bool m_isRefFrameOld = false;     // read from an older file, where face coordinates started at the first corner
    bool m_mayRefBeInwards = false;   // or where faces of mirrored forms pointed inwards
    bool m_mayRefBeInMiddle = false;  // or where face coordinates of members started elsewhere or didn't rise with them
    ElementId m_sketchId;
    bool m_moved = false;  // moved by the user since the last regeneration
};

// Read access to the reference of a sketch plane, for code that copies it or depends on it.
class RestrictedSketchPlaneRefAccess {
public:
    explicit RestrictedSketchPlaneRefAccess(const SketchPlane& plane) : m_plane(plane) {}

    const PlaneRef* getPlaneRef() const { return m_plane.m_oPlaneRef.get(); }
    Err getPlaneFromPlaneRef(const ControlledConstDocAccess& doc, Plane* plane) const;
    Err getPlaneRefParents(const ControlledConstDocAccess& doc,
                           Arr<Atom>* parents) const;  // the atoms on which the reference depends

private:
    const SketchPlane& m_plane;
};

// Returns a permanent sketch plane with the candidate's reference and frame. If there is none, the candidate is moved
// into the document; otherwise the caller keeps it. Planes with a reversed or rotated frame count as different. Planes
// in a group are only for its members, because they are moved and deleted with it.
ElementId chooseSketchPlane(ADocument* doc, int constructionKey, ElementId view, Owner<SketchPlane>& candidate,
                            bool mayAdopt = true, const Element* user = nullptr, Arr<ElementId>* candidates = nullptr);

// The copy doesn't belong to a document yet.
Owner<SketchPlane> cloneSketchPlane(const SketchPlane* plane);

// Whether they have the same reference and frame (option 0) or just the same plane in space (option 1).
bool sketchPlanesAreSame(const SketchPlane* first, const SketchPlane* second, int option, bool* sameSense = nullptr);
inline bool sketchPlanesPlanesAreSame(const SketchPlane* first, const SketchPlane* second, int = 1) {
    return sketchPlanesAreSame(first, second, 1);
}
