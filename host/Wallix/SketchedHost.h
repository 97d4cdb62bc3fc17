// The base of hosts drawn in plan: floors, ceilings and roofs. The sketch is their outline, and the type's layers
// define their thickness. They have an offset from the plane of the sketch and slope with it.
#pragma once

#include "Ostrel/Owner.h"
#include "Wallix/HostObj.h"
#include "Wallix/HostObjAttr.h"

class ExtrusionHelper;
class Sketch;

class SketchedHost : public HostObj {
    A_CLASS(SketchedHost)
public:
    ~SketchedHost() override;

    ElementId getSketchId() const { return m_sketchId; }
    Sketch* getSketch() const;
    Err setHeightAboveLevel(double height);  // Err_InvalidInput, without a change, if it isn't a valid length

    // HostObj
    bool makeOtherLikeMe(HostObj* other) const override;
    bool getHeightAboveLevel(double* height) const override;
    Err projectInsertPosition(const XYZ& position, XYZOut point, XYZOut normal,
                              const Arr<XYZ>* testPoints = nullptr) const override;
    bool getTopAt(const XYZ& place, double* height) const override;
    bool getBodyFrame(Trf* frame) const override;
    Err createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>* hidden) const override;
    void addBodyParents(Arr<Atom>* parents) const override;

    // Element. A host is moved as a whole, in the plane of its sketch and vertically.
    Err move(const double* vector, Arr<Atom>* atoms) override;
    Err movePick(const double* vector, const Pick&, Arr<Atom>* atoms) override { return move(vector, atoms); }
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    const ExtrusionHelper* getExtrusionHelper() const override;
    SketchHelper* getSketchHelper() override;
    const SketchHelper* getSketchHelper() const override;
    bool supportAssocLevelId() const override { return true; }
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;

protected:
    SketchedHost();
    SketchedHost(ADocument* doc, ElementId typeId, ElementId categoryId, Sketch* sketch);
    int getFaceIdForInsertImpl(int side, const XYZ* point, const Arr<XYZ>* testPoints) const override;
    // Whether the height is that of the upper side. Inserts are placed on the side visible from the room.
    virtual bool hasHeightAtTop() const { return false; }
    virtual bool takesInsertsFromBelow() const { return false; }
    // The side of the host at which the zero of inserts was drawn.
    virtual bool holdsInsertsAtUnderside() const { return takesInsertsFromBelow(); }

    // Adds the host to the document and takes over the sketch. Null if the sketch has a user or the type doesn't exist.
    template <class Host>
    static Host* createHost(ADocument* doc, ElementId typeId, Sketch* sketch) {
        return canCreate(doc, typeId, sketch) ? static_cast<Host*>(addTo(doc, new Host(doc, typeId, sketch), sketch))
                                              : nullptr;
    }

private:
    static bool canCreate(const ADocument* doc, ElementId typeId, const Sketch* sketch);
    // The height of the side at distance `above` from the lower one, directly above or below a position; false if it is
    // vertical.
    bool getHeightOfSide(const XYZ& place, double above, double* height) const;
    static SketchedHost* addTo(ADocument* doc, SketchedHost* host, Sketch* sketch);

    ElementId m_sketchId;
    double m_heightAboveLevel = 0.0;
    Owner<SketchHelper> m_oSketchHelper;
    mutable Owner<ExtrusionHelper> m_oExtrusionHelper;
};

class CeilingAndFloor : public SketchedHost {
    A_CLASS(CeilingAndFloor)
public:
    // Touched when the host's solid is recreated, and when its upper or lower faces change.
    Atom getCreationAtom() const { return getBodyAtom(); }
    Atom getTopOrBottomFacesCreationAtom() const;

    // Element
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;

protected:
    using SketchedHost::SketchedHost;
};

class Floor : public CeilingAndFloor {
    A_CLASS(Floor)
public:
    static Floor* create(ADocument* doc, ElementId typeId, Sketch* sketch) {
        return createHost<Floor>(doc, typeId, sketch);
    }
    bool isStructuralFloor() const { return m_isStructural; }  // load-bearing
    void setStructural(bool structural);

protected:
    bool hasHeightAtTop() const override { return true; }

private:
    bool m_isStructural = false;

    friend class SketchedHost;
    Floor() = default;
    Floor(ADocument* doc, ElementId typeId, Sketch* sketch);
};

// The grid on the underside of a ceiling. Inserts keep their position in it.
struct SurfacePattern {
    A_RECORD(SurfacePattern)
public:
    ElementId m_patternId;  // -1: none
    XYZ m_origin;
    double m_angle = 0.0;               // from the x axis, about the vertical axis
    double m_spacings[2] = {2.0, 2.0};  // of the lines across that direction and of those along it

    friend bool operator==(const SurfacePattern&, const SurfacePattern&) = default;
};

class CeilingType : public HostObjAttr {
    A_CLASS(CeilingType)
public:
    explicit CeilingType(ADocument* doc);
    const SurfacePattern& getSurfacePattern() const { return m_pattern; }
    // Err_InvalidInput, without a change, if a spacing is invalid.
    Err setSurfacePattern(const SurfacePattern& pattern);

protected:
    CeilingType() = default;

private:
    SurfacePattern m_pattern;
};

class Ceiling : public CeilingAndFloor {
    A_CLASS(Ceiling)
public:
    Err createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>* hidden) const override;
    void addBodyParents(Arr<Atom>* parents) const override;

    static Ceiling* create(ADocument* doc, ElementId typeId, Sketch* sketch) {
        return createHost<Ceiling>(doc, typeId, sketch);
    }

protected:
    bool takesInsertsFromBelow() const override { return true; }

private:
    friend class SketchedHost;
    Ceiling() = default;
    Ceiling(ADocument* doc, ElementId typeId, Sketch* sketch);
};

class RoofBase : public SketchedHost {
    A_CLASS(RoofBase)
protected:
    using SketchedHost::SketchedHost;
    bool holdsInsertsAtUnderside() const override { return true; }
};

class Roof : public RoofBase {
    A_CLASS(Roof)
public:
    static Roof* create(ADocument* doc, ElementId typeId, Sketch* sketch) {
        return createHost<Roof>(doc, typeId, sketch);
    }

private:
    friend class SketchedHost;
    Roof() = default;
    Roof(ADocument* doc, ElementId typeId, Sketch* sketch);
};
