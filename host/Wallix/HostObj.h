// What can host inserts such as doors: walls, floors, ceilings, roofs.
#pragma once

#include "Ostrel/VecOps.h"
#include "TovelDB/Document/Element.h"

class CGDriver;
class CompoundStructure;
class Face;
class FillPatternPlacerBase;
class GeomGenerator;
class GeomRef;
class HostObjAttr;
class HostPanelInfo;

class HostObj : public Element {
    A_CLASS(HostObj)
public:
    const HostObjAttr* getHostObjAttr() const;  // the type
    // The type's layers; null when it has none.
    const CompoundStructure* getCompoundStructure_() const;
    // A reference to a face or edge of the host by its tag.
    GeomRef getGeomRefForGeomTag(int tag) const;

    // Kinds of hosts that are made of others, or stand in them.
    virtual bool isStackedWall() const { return false; }
    virtual bool isInfill_() const { return false; }
    virtual bool isHostPanel_(bool = true, ElementId* /*carrier*/ = nullptr) const { return false; }
    bool isInfill() const { return isInfill_(); }
    bool isHostPanel() const { return isHostPanel_(); }
    virtual const HostPanelInfo* getHostPanelInfo_() const { return nullptr; }

    // ---- Curtain grids (HostObj_Grid.cpp): the type says whether one divides the host -----------------------------
    bool shouldHaveCGDriver() const;
    bool hasCurtainGridDriver_() const { return getCGDriverByTag_(0); }
    const CGDriver* getCGDriverByTag_(int gridTag) const;  // a host has one grid, with the tag 0
    CGDriver* getCGDriverForWriteByTag_(int gridTag);
    // What a grid can divide: a plane rectangle. Distances count from the frame, along its X and its Z axis. False for
    // hosts that have no such face.
    virtual bool getGridFace(Trf* /*frame*/, double (* /*spans*/)[2]) const { return false; }

    // Gives the other object this one's type and place. False when it is of another class, or cannot follow.
    virtual bool makeOtherLikeMe(HostObj* other) const;
    // Floors and ceilings: the distance from their level. False for hosts that stand on theirs.
    virtual bool getHeightAboveLevel(double* /*height*/) const { return false; }

    // The face that inserts stand on (side 0), or the one opposite, without the holes of inserts; -1 when there is
    // none. With a point it is the face there, when the host has several; all points to test must lie on it.
    int getFaceIdForInsert(int side, const XYZ* point = nullptr, const XYZ* /*direction*/ = nullptr,
                           const Arr<XYZ>* testPoints = nullptr) const {
        return getFaceIdForInsertImpl(side, point, testPoints);
    }

    // Where an insert comes to stand that was put at a position, and the outward normal there. With points to test, the
    // face must lie under all of them. Fails, and writes nothing, when the host has no face there.
    virtual Err projectInsertPosition(const XYZ& /*position*/, XYZOut /*point*/, XYZOut /*normal*/,
                                      const Arr<XYZ>* /*testPoints*/ = nullptr) const {
        return Err_Failure;
    }
    // The height of its upper side, straight above or below a place. False where it has none.
    virtual bool getTopAt(const XYZ& /*place*/, double* /*height*/) const { return false; }
    // A frame that goes where the host goes as a whole, and stays when an edge or an end is dragged: places on it count
    // from there. Left-handed when the host was mirrored. False for hosts that have none; places on their faces count
    // from the first corner.
    virtual bool getBodyFrame(Trf* /*frame*/) const { return false; }

    // The solid without joins and cuts, and faces that only references and inserts see, when there are any. Non-zero:
    // the host has no shape.
    virtual Err createGeometry(GeomGenerator*, Owner<Geometry>* /*solid*/, Owner<Geometry>* /*hidden*/) const {
        return Err_Failure;
    }
    virtual void addBodyParents(Arr<Atom>*) const {}  // what the shape depends on besides the type
    Atom getBodyAtom() const;                         // touched when that solid is made again

    double getThickness() const;  // of the type's layers
    double getHostWidth() const { return getThickness(); }

    // Ids of the faces of the solid, as cut, that look up or down. Fails without a solid.
    Err getTopOrBottomFaces(bool top, Arr<int>* faceIds) const;

    // ---- Layers in a cut (HostObj_Layers.cpp) ----------------------------------------------------------------------
    // Puts the patterns of cut faces where the host has them; none: they lie as the faces do.
    virtual Owner<FillPatternPlacerBase> createCutPatternPlacer_() const;
    // Whether the view draws the layers, and not only the outline with the coarse pattern.
    bool shouldShowCompoundHostStructure_(const DBView* view) const;

    // ---- Inserts (HostObj_Inserts.cpp) ---------------------------------------------------------------------------
    // All that cuts the host, in the order in which it does: instances, and openings drawn in it.
    Arr<ElementId> findInserts(bool = false, bool = true, bool = false, bool = true) const;
    // The place of the cut among those of the host.
    bool containsInstanceCut_(ElementId instanceId, int* index) const;
    void removeAllWallCutoutGSteps_(bool = true);
    // Whether a cut of the instance and one of another insert take away the same.
    bool elementOverlapsInserts(ElementId instanceId) const;

    // Element: dimensions and planes refer to the faces, inserts and columns to the layers and the width
    PatternHelper* getOrCreatePatternHelper() override;
    FamilyHelper* getFamilyHelper() override;  // in a family it stands for the project's hosts
    const FamilyHelper* getFamilyHelper() const override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    // What stands on a face keeps its place in this plane.
    Err getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const override;

protected:
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) override;
    HostObj() = default;
    HostObj(ADocument* doc, ElementId typeId);
    virtual int getFaceIdForInsertImpl(int /*side*/, const XYZ* /*point*/, const Arr<XYZ>* /*testPoints*/) const {
        return -1;
    }
};
