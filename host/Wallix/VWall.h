// Upright walls: a driving curve in the middle, a type that gives the thickness, and a height above the base level.
//
// Side 0 is left of the curve seen from above, side 1 right of it. The exterior layers stand at side 0 unless the wall
// is flipped. Besides its solid a wall keeps a hidden face for each side that no insert cuts: inserts find their wall
// by it even where the wall has a hole.
#pragma once

#include "Ostrel/Owner.h"
#include "Wallix/HostObj.h"

class CurveDriver;
class Face;
class GArc;
class GCurve;
class GLine;
class GeomGenerator;
class Geometry;

struct WallClass {
    enum Enum : int {
        Basic = 0,
    };
};

class VWall : public HostObj {
    A_CLASS(VWall)
public:
    ~VWall() override;

    const GCurve* getCurve() const;
    double getWidth() const { return getThickness(); }
    ElementId getBaseLevelId() const { return getAssocLevelId(); }
    double getBaseElevation() const;
    double getHeight() const { return m_height; }
    Err setHeight(double height);  // 5, and no change, for what is no height
    bool isFlipped() const { return m_isFlipped; }
    void setFlipped(bool flipped);
    virtual bool hasCurtainWallType_() const { return false; }
    bool isStructural() const { return m_isStructural; }  // carries loads
    void setStructural(bool structural);

    // The face of a side: as the solid has it, or the hidden one without the holes of inserts. -1 before the wall has
    // been regenerated.
    int getSideFaceId(int side, bool withInsertHoles) const;
    const Face* getSideFace_(int side) const;
    // A side on the ground, with the wall to its left. Null when the wall has no shape.
    Owner<GCurve> makeSideCurve(int side) const;

    // HostObj
    bool makeOtherLikeMe(HostObj* other) const override;
    int getFaceIdForInsert(int side) const override { return getSideFaceId(side, false); }
    Err projectInsertPosition(const XYZ& position, XYZOut point, XYZOut normal,
                              const Arr<XYZ>* testPoints = nullptr) const override;
    Err createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>* hidden) const override;
    void addBodyParents(Arr<Atom>* parents) const override;

    // Element
    const CurveDriver* getCurveDriver() const override { return m_oDriver.get(); }
    CurveDriver* getCurveDriverForWrite() override;
    bool supportAssocLevelId() const override { return true; }
    Err move(const double* vector, Arr<Atom>* atoms) override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    Err listParams(Arr<ElementId>* ids) const override;

protected:
    VWall();
    VWall(ADocument* doc, Owner<GCurve> curve, ElementId typeId, ElementId levelId, double height);

    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

private:
    Owner<CurveDriver> m_oDriver;
    double m_height = 0.0;
    bool m_isFlipped = false;
    bool m_isStructural = false;
};

// A straight wall.
class SWall : public VWall {
    A_CLASS(SWall)
public:
    SWall(ADocument* doc, const GLine& line, ElementId typeId, ElementId levelId, double height);

protected:
    SWall() = default;
};

// A wall along a part of a circle.
class ArcWall : public VWall {
    A_CLASS(ArcWall)
public:
    ArcWall(ADocument* doc, const GArc& arc, ElementId typeId, ElementId levelId, double height);
    const GArc* getCircle() const;

protected:
    ArcWall() = default;
};

// Adds a wall along a curve. Null for curves that walls do not follow, and without a type or a level.
VWall* makeNewWall(WallClass::Enum wallClass, ADocument* doc, const GCurve& curve, ElementId typeId, ElementId levelId,
                   double height, bool = false, bool = false, bool = false, bool = false,
                   ElementId requestedId = ElementId());
