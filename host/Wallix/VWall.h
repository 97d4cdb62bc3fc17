// Vertical walls: a driving curve along the centre, a type that defines the thickness, and a height above the base
// level.
//
// Side 0 is to the left of the curve seen from above, side 1 to the right. The exterior layers are on side 0 unless the
// wall is flipped. Besides its solid, a wall has a hidden face for each side without the holes of inserts. Inserts use
// it to find their wall even where there is a hole.
#pragma once

#include "Ostrel/Owner.h"
#include "Wallix/HostObj.h"

class AuxClosureInfo;
class CurveDriver;
class Face;
class FaceHist;
class GArc;
class GCurve;
class GLine;
class GeomGenerator;
class Geometry;
class Level;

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
    const GCurve* getCurve_() const { return getCurve(); }
    double getWidth() const { return getThickness(); }
    ElementId getBaseLevelId() const { return getAssocLevelId(); }
    const Level* getLevel_() const;
    double getBaseElevation_() const;
    bool getHeightAboveLevel(double* height) const override;  // of its base
    void setHeightAboveLevel(double height);
    // Moves doors and other inserts up, except for these. setHeightAboveLevel does this for all of them.
    void raiseInserts(double rise, const kvo::Set<ElementId>& except);
    // From base to top, extended by `extension` at both ends.
    Err getZSpan(double (&span)[2], double extension = 0.0) const;
    // Whether the wall has a curve, a height and a type. `message`, which may be null, describes what is missing.
    bool isValid_(bool = true, AString* message = nullptr) const;
    double getHeight() const { return m_height; }
    Err setHeight(double height);  // Err_InvalidInput, without a change, if it is invalid
    bool isFlipped_(bool = true) const { return m_isFlipped; }
    void setFlipped(bool flipped);
    // The transform must keep the wall vertical. Mirroring swaps the left and right of the curve; the exterior and the
    // faces keep their identity.
    Err transformWall(const Trf& trf);
    // Swaps the exterior and the interior. If `atoms` is given, only lists the affected atoms.
    void flip_(ADocument* doc, Arr<Atom>* atoms = nullptr, bool = true, bool = false, bool = true);
    bool hasCurtainWallType_() const { return shouldHaveCGDriver(); }
    bool isStructural_(bool = true) const { return m_isStructural; }  // load-bearing
    void setStructurallySignificant_(bool significant);
    void setWallStructuralUsage(int usage);
    // Walls that consist of others, or are part of them.
    virtual bool isSubWall_() const { return false; }
    virtual bool getSubWallsMoved_() const { return false; }
    virtual void getEmbeddedTo_(Arr<ElementId>* /*walls*/) const {}
    // The layers at a height, or at the base. In basic walls, they are the same everywhere.
    virtual Err getSimpleCompoundStructure_(double height, CompoundStructure* structure, Arr<int>* = nullptr,
                                            bool = true) const;
    Err getSimpleCompoundStructureAtWallBottom_(CompoundStructure* structure) const;

    // The other walls at a join of the driving curve: by index among its joined ends, or among the joins on its sides.
    void getWallsAtControlJoin_(int index, Arr<VWall*>* walls, bool = true, bool = false, bool = false) const;
    void getWallsAtSideJoin_(int index, Arr<VWall*>* walls, bool = true, bool = false) const;

    // The face of a side: either that of the solid, or the hidden one without the holes of inserts. A newly drawn wall
    // is regenerated first.
    int getSideFaceId(int side, bool withInsertHoles) const;
    const Face* getSideFace_(int side) const;
    // The end faces of the solid, joined or not.
    const Face* getEndFace_(int end) const;
    void getJoinedEndFaces_(int end, Arr<const Face*>* faces) const;  // the faces at which the end meets other walls
    int getTopOrBottomEndFaceId(bool top, bool = false, bool = false) const;
    const Face* getTopOrBottomEndFace_(bool top) const;
    // Hidden faces along the centre of the wall, and along the centre of its core.
    int getCenterFaceId_() const;
    const Face* getCenterFace_() const;
    int getGeomCenterFaceId_() const { return getCenterFaceId_(); }
    int getCoreCenterFaceId_() const;
    // The line of a side in plan, with the wall on its left. Null if the wall has no shape.
    Owner<GCurve> makeSideCurve(int side) const;
    // The curve at a distance to the right of the driving curve, in the same direction.
    Owner<GCurve> makeCurveBeside(double distance) const;

    // The wall in plan, with one face per layer (see CompoundStructure::getCutFaceTag); null if the plan doesn't cut
    // it. Layers end at openings; resolveOpeningsCaps wraps them round these.
    Owner<GRep> generateGRepExt_(const DBView* view, const AuxClosureInfo* closures, bool* visible) const;

    // A wall can replace a panel in the cell of a curtain grid.
    bool isHostPanel_(bool = true, ElementId* carrierId = nullptr) const override;
    const HostPanelInfo* getHostPanelInfo_() const override { return m_oPanelInfo.get(); }
    void setHostPanelInfo(Owner<HostPanelInfo> info);

    // HostObj
    bool getGridFace(Trf* frame, double (*spans)[2]) const override;  // only for straight walls
    bool makeOtherLikeMe(HostObj* other) const override;
    Owner<FillPatternPlacerBase> createCutPatternPlacer_() const override;
    bool getTopAt(const XYZ& place, double* height) const override;
    bool getBodyFrame(Trf* frame) const override;
    Err projectInsertPosition(const XYZ& position, XYZOut point, XYZOut normal,
                              const Arr<XYZ>* testPoints = nullptr) const override;
    Err createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>* hidden) const override;
    void addBodyParents(Arr<Atom>* parents) const override;

    // Element
    const CurveDriver* getCurveDriver() const override { return m_oDriver.get(); }
    CurveDriver* getCurveDriverForWrite() override;
    bool supportAssocLevelId() const override { return true; }
    Err move(const double* vector, Arr<Atom>* atoms) override;
    Err movePick(const double* vector, const Pick&, Arr<Atom>* atoms) override { return move(vector, atoms); }
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    PasteHelper* getPasteHelper() override;  // a wall in a cell is copied with its grid
    const PasteHelper* getPasteHelper() const override;
    RegenHelper* getRegenHelper() override;
    const RegenHelper* getRegenHelper() const override;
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

    int getFaceIdForInsertImpl(int side, const XYZ*, const Arr<XYZ>*) const override {
        return getSideFaceId(side, false);
    }
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

private:
    Owner<CurveDriver> m_oDriver;
    double m_height = 0.0;
    bool m_isFlipped = false;
    bool m_isStructural = false;
    int m_structuralUsage = 0;  // 0: non-bearing, 1: bearing
    bool m_isMirrored = false;
    double m_heightAboveLevel = 0.0;
    Owner<HostPanelInfo> m_oPanelInfo;

    void exchangeSides();  // faces keep their ids, and elements on them their side
    const Face* getBodyFace(const FaceHist& history) const;
    double getCoreOffset() const;  // of the centre of the core, to the right of the driving curve
};

// A straight wall.
class SWall : public VWall {
    A_CLASS(SWall)
public:
    SWall(ADocument* doc, const GLine& line, ElementId typeId, ElementId levelId, double height);

protected:
    SWall() = default;
};

// A wall along a circular arc.
class ArcWall : public VWall {
    A_CLASS(ArcWall)
public:
    ArcWall(ADocument* doc, const GArc& arc, ElementId typeId, ElementId levelId, double height);
    const GArc* getCircle() const;

protected:
    ArcWall() = default;
};

// Creates a wall along a curve. Null if the curve is unsuitable, or without a type or level.
VWall* makeNewWall(WallClass::Enum wallClass, ADocument* doc, const GCurve& curve, ElementId typeId, ElementId levelId,
                   double height, bool = false, bool = false, bool = false, bool = false,
                   ElementId requestedId = ElementId());
