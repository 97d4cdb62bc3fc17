// The base of elements that can host inserts such as doors: walls, floors, ceilings and roofs.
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
    // The type's layers; null if it has none.
    const CompoundStructure* getCompoundStructure_() const;
    // A reference to a face or edge of the host by its tag.
    GeomRef getGeomRefForGeomTag(int tag) const;

    // Hosts that consist of others, or are part of them.
    virtual bool isStackedWall() const { return false; }
    virtual bool isInfill_() const { return false; }
    virtual bool isHostPanel_(bool = true, ElementId* /*carrier*/ = nullptr) const { return false; }
    bool isInfill() const { return isInfill_(); }
    bool isHostPanel() const { return isHostPanel_(); }
    virtual const HostPanelInfo* getHostPanelInfo_() const { return nullptr; }

    // ---- Curtain grids (HostObj_Grid.cpp): the type defines whether the host is divided ---------------------------
    bool shouldHaveCGDriver() const;
    bool hasCurtainGridDriver_() const { return getCGDriverByTag_(0); }
    const CGDriver* getCGDriverByTag_(int gridTag) const;  // a host has a single grid, with tag 0
    CGDriver* getCGDriverForWriteByTag_(int gridTag);
    // The plane rectangle that a grid divides. Spans are measured from the frame along its X and Z axes. False if the
    // host has no such face.
    virtual bool getGridFace(Trf* /*frame*/, double (* /*spans*/)[2]) const { return false; }

    // Copies type and position to the other object. False if that has a different class or can't be changed
    // accordingly.
    virtual bool makeOtherLikeMe(HostObj* other) const;
    // For floors and ceilings: the offset from their level. False for hosts without an offset.
    virtual bool getHeightAboveLevel(double* /*height*/) const { return false; }

    // The face on which inserts are placed (side 0) or the opposite one, without the holes of inserts; -1 if there is
    // none. If the host has several faces, `point` selects one; all test points must be on it.
    int getFaceIdForInsert(int side, const XYZ* point = nullptr, const XYZ* /*direction*/ = nullptr,
                           const Arr<XYZ>* testPoints = nullptr) const {
        return getFaceIdForInsertImpl(side, point, testPoints);
    }

    // Projects an insert's position onto the host and returns the outward normal there. All test points must be on the
    // same face. Fails, without changing the outputs, if the host has no face there.
    virtual Err projectInsertPosition(const XYZ& /*position*/, XYZOut /*point*/, XYZOut /*normal*/,
                                      const Arr<XYZ>* /*testPoints*/ = nullptr) const {
        return Err_Failure;
    }
    // The height of the upper side, directly above or below a position. False if there is none.
    virtual bool getTopAt(const XYZ& /*place*/, double* /*height*/) const { return false; }
    // A frame that moves with the whole host, but not when an edge or end is dragged. Positions on the host are
    // measured from it. Left-handed if the host was mirrored. False if the host has none; positions on its faces are
    // then measured from their first corner.
    virtual bool getBodyFrame(Trf* /*frame*/) const { return false; }

    // Creates the solid without joins and cuts. `hidden` receives faces used only for references and inserts, if any.
    // Returns an error if the host has no shape.
    virtual Err createGeometry(GeomGenerator*, Owner<Geometry>* /*solid*/, Owner<Geometry>* /*hidden*/) const {
        return Err_Failure;
    }
    virtual void addBodyParents(Arr<Atom>*) const {}  // atoms on which the shape depends besides the type
    Atom getBodyAtom() const;                         // touched when that solid is recreated

    double getThickness() const;  // of the type's layers
    double getHostWidth() const { return getThickness(); }

    // Ids of the upward or downward faces of the solid, after cuts. Fails if there is no solid.
    Err getTopOrBottomFaces(bool top, Arr<int>* faceIds) const;

    // ---- Layers in a cut (HostObj_Layers.cpp) ----------------------------------------------------------------------
    // Aligns the patterns of cut faces to the host; null aligns them to the faces.
    virtual Owner<FillPatternPlacerBase> createCutPatternPlacer_() const;
    // Whether the view draws the layers, instead of only the outline with the coarse pattern.
    bool shouldShowCompoundHostStructure_(const DBView* view) const;

    // ---- Inserts (HostObj_Inserts.cpp) ---------------------------------------------------------------------------
    // Everything that cuts the host, in order: instances and openings drawn in it.
    Arr<ElementId> findInserts(bool = false, bool = true, bool = false, bool = true) const;
    // `index` is the position among the cuts of the host.
    bool containsInstanceCut_(ElementId instanceId, int* index) const;
    void removeAllWallCutoutGSteps_(bool = true);
    // Whether a cut of the instance overlaps one of another insert.
    bool elementOverlapsInserts(ElementId instanceId) const;

    // Element
    PatternHelper* getOrCreatePatternHelper() override;
    FamilyHelper* getFamilyHelper() override;  // in a family, it represents the hosts in projects
    const FamilyHelper* getFamilyHelper() const override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    // Elements on a face keep their position in this plane.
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
