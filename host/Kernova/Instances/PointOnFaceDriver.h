// Keeps an instance on a face. Stores the face's reference and the surface parameters of a point on it. In its frame, Z
// is the outward normal, X the given direction projected onto the face, and Y = Z x X. If the element with the face is
// deleted, the driver keeps its last frame and becomes free. Copies from links are frozen.
#pragma once
#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Document/GeomRef.h"

class ADocument;
class ADumpContext;
class Atom;
class ControlledConstDocAccess;
class ControlledDocAccess;
class DeletionParentsArgs;
class Element;
class Face;
class Pick;

struct PointOnFaceDriverType {
    enum Enum : int {
        Placed = 0,          // instance placed on a face
        CopiedFromLink = 3,  // copy of a linked face-based instance
    };
};

// The reason why the frame of a driver doesn't change.
struct FrozenReason {
    enum Enum : int { None = 0, NotToBeMoved = 1, FaceGone = 2, NotWatched = 3 };
};

class PointOnFaceDriver : public AObject {
    A_CLASS(PointOnFaceDriver)
public:
    PointOnFaceDriver() = default;

    // `type` is a PointOnFaceDriverType. The flags control whether the instance is deleted with its host and whether it
    // follows the face.
    PointOnFaceDriver(int type, ElementId element, bool deleteWithHost, bool follows);

    // Attaches the driver to the face at the point. The point may be in a hole cut by an insert, because the instance
    // may be in its own hole. An invalid pick with `free` makes the driver free, with the given normal. Returns an
    // error and changes nothing if the point isn't on the face.
    Err setData(const ControlledConstDocAccess& doc, const Pick& pick, const XYZ& point, const XYZ* dir, bool free,
                const XYZ* normal);

    // Each output may be null.
    Err getData(const ControlledConstDocAccess& doc, const Face** face, ElementId* element, Trf* frame) const;

    const GeomRef& getGeomRef() const { return m_ref; }
    bool isFree() const { return m_free; }
    bool hasLostFace() const { return m_free && m_type == PointOnFaceDriverType::Placed; }
    void transformFree(const Trf& trf);  // only for free drivers
    bool isFrozen() const { return m_frozen; }
    void setIsFrozen(bool frozen, int reason);
    int getFrozenReason() const { return m_frozenReason; }
    void setDeleteWithHost(const Element* owner, bool deleteWithHost);

    // Updates the frame from the face. Returns an error if the face is gone or no longer contains the point.
    Err regen(const ControlledDocAccess& doc, bool onlyTest);
    void addParentAtoms(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const;
    void addDeletionParents(const Element* owner, DeletionParentsArgs* args, const ADocument* doc,
                            kvo::Set<ElementId>* parents, kvo::Set<ElementId>* referenced) const;
    bool updateForDeletion(Element* owner, const kvo::Closure1<ElementId, bool>& isDeleted, const ADocument* doc);
    // In older documents, only free drivers had a frame.
    void upgradeToMayBeFrozen(const ControlledDocAccess& doc, const Trf& trf);
    // They were also frozen when the face was gone.
    void upgradeToHangFreely() { detachFromFace(); }
    // Drivers in older documents did not rotate with their face.
    void upgradeToTurnWithFace(const ControlledDocAccess& doc);
    // At poles, they still did not.
    void upgradeToTurnAtPoles(const ControlledDocAccess& doc);
    void dump(ADumpContext& out) const override;

private:
    Err computeFrame(const ControlledConstDocAccess& doc, Trf* frame, double* turn = nullptr) const;
    Err takeFrame(const ControlledConstDocAccess& doc);
    void detachFromFace();

    GeomRef m_ref;
    double m_u = 0.0;
    double m_v = 0.0;
    int m_hand = 0;  // the body's hand when the parameters were stored
    XYZ m_dir;       // in the model, as originally given; null: the surface's u direction
    // The same direction relative to the face, once the face was available: the angle about the normal from the face's
    // u direction to X.
    double m_turn = 0.0;
    bool m_isTurnKnown = false;
    Trf m_frame;  // the last valid frame
    int m_type = 0;
    int m_frozenReason = 0;
    bool m_free = false;
    bool m_frozen = false;
    bool m_deleteWithHost = true;
    bool m_follows = true;
};
