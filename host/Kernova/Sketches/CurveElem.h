// A drawn curve: a line of a sketch, a model or symbolic line, or a reference line of a family. Its driver owns the
// curve. A reference line also represents two planes that contain it.
#pragma once
#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

class CurveDriver;
class GCurve;
class Pick;
class Sketch;
class SketchPlane;
class VarSketch;

struct ReferenceLineStrength {
    enum Enum : int {
        Weak = 1,    // Weak reference
        Strong = 2,  // Strong reference
    };
};

// Additional data with which modules mark their own kinds of curves.
class UserElemCurveData : public AObject {
    A_CLASS(UserElemCurveData)
public:
    virtual int autojoinType() const { return 0; }
    virtual bool isAllowedInFamily() const { return true; }
};

// Restrictions on how a curve can be moved, and the elements on which it depends.
class CurveElemData {
    A_RECORD(CurveElemData)

public:
    bool allowRotate() const { return m_allowRotate; }
    void addCurveElemDataDeletionParents(kvo::Set<ElementId>* parents) const;

private:
    friend class CurveElem;

    bool m_allowRotate = true;
    kvo::Set<ElementId> m_parentIds;
};

class CurveElem : public Element {
    A_CLASS(CurveElem)
public:
    struct Type {
        enum Enum : int {
            Model = 1,
            Symbolic = 2,
            Detail = 3,
            Reference = 4,
        };
    };
    struct Flag {
        enum Enum : int {
            FollowsSketch = 0x2,
            RoomBoundary = 0x100,  // bounds rooms on its level
            AreaBoundary = 0x200,
            Keyed = 0x400,            // can only be joined to curves with the same key
            LevelLine = 0x800,        // represents a level
            Picked = 0x10000,         // created by picking an edge
            PickedOutside = 0x400000  // the edge belongs to an element outside the family
        };
    };

    CurveElem();
    CurveElem(ADocument* doc, Owner<GCurve> curve, ElementId sketchPlane, Type::Enum type = Type::Model);
    ~CurveElem() override;

    // Adds an independent line in a sketch plane. Null if it isn't in the plane.
    static CurveElem* create(ADocument* doc, Owner<GCurve> curve, ElementId sketchPlane, Type::Enum type);

    const GCurve* getCurve() const;

    // Moves the curve from outside and touches the corresponding atoms. Err_InvalidInput if the curve is invalid.
    Err setCurve(Owner<GCurve> curve, Arr<Atom>* atoms = nullptr);

    Type::Enum getCurveElementType() const { return m_type; }
    int getFlags() const { return m_flags; }
    void setFlags(int flags);
    bool isRoomBoundary() const { return m_flags & Flag::RoomBoundary; }
    bool isAreaBoundary() const { return m_flags & Flag::AreaBoundary; }
    bool isKeyed() const { return m_flags & Flag::Keyed; }
    bool isLevelLine() const { return m_flags & Flag::LevelLine; }
    int getJoinKey() const { return m_joinKey; }
    void setJoinKey(int key);  // also sets the flag `Keyed`
    const CurveElemData& getData() const { return m_data; }
    void setAllowRotate(bool allow);

    // Sketches
    ElementId getSketchAnyId() const;
    Sketch* getSketchAny() const;
    VarSketch* getSketchSolver() const;
    ElementId getSketchPlaneId() const;
    SketchPlane* getSketchPlane() const;
    Err getPlaneNorm(XYZ* normal) const;

    // Reference lines
    bool isReferenceLine() const { return m_type == Type::Reference; }
    ReferenceLineStrength::Enum getReferenceType() const { return m_strength; }
    void setReferenceType(ReferenceLineStrength::Enum strength);

    // Ends locked to be tangent to a neighbour
    bool hasTangentLocks(int end) const;
    void lockTangentJoin(int end, ElementId neighbor);
    void unlockTangentJoins_();

    const UserElemCurveData* getUserData() const { return m_oUserData.get(); }
    void setUserData(Owner<UserElemCurveData> data);
    bool noDimsAndRemoteSnapping() const { return m_noDims; }
    void setNoDimsAndRemoteSnapping(bool value);
    bool usesOffsetPos() const { return m_useOffsetPos; }
    void setUseOffsetPos(bool value);

    // Element
    const CurveDriver* getCurveDriver() const override;
    CurveDriver* getCurveDriverForWrite() override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    Err movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) override;
    Err getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const override;
    Err getUnderlyingRefPlane(const SegInPlaneRef& ref, const double* direction, const Plane* sketchPlane, Plane* plane,
                              Arr<Atom>* parents) const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;

    Err transformCurve(const Trf& trf, Arr<Atom>* atoms);

    // Called by the sketch to put the curve where its dimensions require. Nothing outside is notified, or the solver
    // would wait for itself.
    void placeBySketch(Owner<GCurve> curve);
    // Moves a curve without a sketch together with the plane in which it was drawn.
    void followPlane();

private:
    Err transformWithPlane(const Trf& trf, const SketchPlane& plane);

    Owner<CurveDriver> m_oDriver;
    ElementId m_sketchPlaneId;
    Trf m_planeFrame;  // frame of the sketch plane when the curve was last updated
    Type::Enum m_type = Type::Model;
    ReferenceLineStrength::Enum m_strength = ReferenceLineStrength::Weak;
    int m_flags = 0;
    int m_joinKey = 0;
    CurveElemData m_data;
    kvo::Map<int, ElementId> m_tangentLocks;  // neighbour by end
    Owner<UserElemCurveData> m_oUserData;
    bool m_noDims = false;
    bool m_useOffsetPos = false;
    mutable Owner<FamilyHelper> m_oFamilyHelper;
};

// The pick of one of the two planes along a reference line: 0 for the one perpendicular to its sketch plane, 1 for the
// sketch plane itself. Null for any other curve.
Owner<Pick> getPickToReferenceLineFaceAlongCurve(const CurveElem* curve, int plane);
