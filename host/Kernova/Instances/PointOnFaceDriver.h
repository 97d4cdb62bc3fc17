// Holds an instance on a face, by the face's reference and the surface parameters of a point on it.
// Its frame: Z is the outward normal, X the given direction laid into the face, Y = Z x X. When the element with the
// face is gone, the driver keeps its last frame, and is free from then on; copies from links are frozen.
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

// Why a driver keeps its frame whatever happens.
struct FrozenReason {
    enum Enum : int { None = 0, NotToBeMoved = 1, FaceGone = 2, NotWatched = 3 };
};

class PointOnFaceDriver : public AObject {
    A_CLASS(PointOnFaceDriver)
public:
    PointOnFaceDriver() = default;

    // Type 0 stands on a face, type 3 is free. The flags: deleted with its host; follows the face.
    PointOnFaceDriver(int type, ElementId element, bool deleteWithHost, bool follows);

    // Puts the driver on a face where the point meets it, or met it before inserts were cut out: the instance may stand
    // in its own hole. An invalid pick with `free` makes it free, with the given normal. Non-zero when the point
    // misses; then nothing changed.
    Err setData(const ControlledConstDocAccess& doc, const Pick& pick, const XYZ& point, const XYZ* dir, bool free,
                const XYZ* normal);

    // Each output may be null.
    Err getData(const ControlledConstDocAccess& doc, const Face** face, ElementId* element, Trf* frame) const;

    const GeomRef& getGeomRef() const { return m_ref; }
    bool isFree() const { return m_free; }
    bool hasLostFace() const { return m_free && m_type == PointOnFaceDriverType::Placed; }
    void transformFree(const Trf& trf);  // one that is free
    bool isFrozen() const { return m_frozen; }
    void setIsFrozen(bool frozen, int reason);
    int getFrozenReason() const { return m_frozenReason; }
    void setDeleteWithHost(const Element* owner, bool deleteWithHost);

    // Brings the frame up to date with the face; non-zero when the face is gone or no longer holds the point.
    Err regen(const ControlledDocAccess& doc, bool onlyTest);
    void addParentAtoms(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const;
    void addDeletionParents(const Element* owner, DeletionParentsArgs* args, const ADocument* doc,
                            kvo::Set<ElementId>* parents, kvo::Set<ElementId>* referenced) const;
    bool updateForDeletion(Element* owner, const kvo::Closure1<ElementId, bool>& isDeleted, const ADocument* doc);
    // In older documents only what is on no face had a frame.
    void upgradeToMayBeFrozen(const ControlledDocAccess& doc, const Trf& trf);
    // And it was frozen when that was gone.
    void upgradeToHangFreely() { loseFace(); }
    // Older ones did not turn with their face.
    void upgradeToTurnWithFace(const ControlledDocAccess& doc);
    void dump(ADumpContext& out) const override;

private:
    Err computeFrame(const ControlledConstDocAccess& doc, Trf* frame, double* turn = nullptr) const;
    Err takeFrame(const ControlledConstDocAccess& doc);
    void loseFace();

    GeomRef m_ref;
    double m_u = 0.0;
    double m_v = 0.0;
    int m_hand = 0;  // of the body, when they were taken
    XYZ m_dir;       // in the model, as it was given; null: the surface's own u direction
    // The same seen from the face, once that was there: from its u direction to X, about the normal.
    double m_turn = 0.0;
    bool m_isTurnKnown = false;
    Trf m_frame;  // the last good one
    int m_type = 0;
    int m_frozenReason = 0;
    bool m_free = false;
    bool m_frozen = false;
    bool m_deleteWithHost = true;
    bool m_follows = true;
};
