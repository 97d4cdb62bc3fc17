// Hosts that are drawn from above: floors, ceilings and roofs. The sketch is their outline, the type's layers their
// thickness, and they stand at a height above the plane of the sketch. They slope when that plane does.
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
    Err setHeightAboveLevel(double height);  // Err_InvalidInput, and no change, if it isn't a length

    // HostObj
    bool makeOtherLikeMe(HostObj* other) const override;
    bool getHeightAboveLevel(double* height) const override;
    Err projectInsertPosition(const XYZ& position, XYZOut point, XYZOut normal,
                              const Arr<XYZ>* testPoints = nullptr) const override;
    bool getTopAt(const XYZ& place, double* height) const override;
    bool getBodyFrame(Trf* frame) const override;
    Err createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>* hidden) const override;
    void addBodyParents(Arr<Atom>* parents) const override;

    // Element: a host is moved as a whole, in the plane of its sketch and up or down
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
    // Whether the height is that of the upper side. Inserts stand on the side that is seen from the room.
    virtual bool hangsFromHeight() const { return false; }
    virtual bool takesInsertsFromBelow() const { return false; }
    // Inserts were drawn with their zero at this side of the host.
    virtual bool holdsInsertsAtUnderside() const { return takesInsertsFromBelow(); }

    // Enters the document and takes the sketch. Null when the sketch has a user, or there is no such type.
    template <class Host>
    static Host* createHost(ADocument* doc, ElementId typeId, Sketch* sketch) {
        return canCreate(doc, typeId, sketch) ? static_cast<Host*>(addTo(doc, new Host(doc, typeId, sketch), sketch))
                                              : nullptr;
    }

private:
    static bool canCreate(const ADocument* doc, ElementId typeId, const Sketch* sketch);
    // Of the side so far above the lower one, straight above or below a place; false when it is upright.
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
    // Touched when the host's solid is made again, and when its upper and lower faces are others than before.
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
    bool isStructuralFloor() const { return m_isStructural; }  // carries loads
    void setStructural(bool structural);

protected:
    bool hangsFromHeight() const override { return true; }

private:
    bool m_isStructural = false;

    friend class SketchedHost;
    Floor() = default;
    Floor(ADocument* doc, ElementId typeId, Sketch* sketch);
};

// The grid on the lower side of a ceiling: inserts keep their place in it.
struct SurfacePattern {
    A_RECORD(SurfacePattern)
public:
    ElementId m_patternId;  // -1: none
    XYZ m_origin;
    double m_angle = 0.0;               // from the x axis, about the upward one
    double m_spacings[2] = {2.0, 2.0};  // of the lines across that direction, and of those along it

    friend bool operator==(const SurfacePattern&, const SurfacePattern&) = default;
};

class CeilingType : public HostObjAttr {
    A_CLASS(CeilingType)
public:
    explicit CeilingType(ADocument* doc);
    const SurfacePattern& getSurfacePattern() const { return m_pattern; }
    // Err_InvalidInput, and no change, for spacings that are no lengths.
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
