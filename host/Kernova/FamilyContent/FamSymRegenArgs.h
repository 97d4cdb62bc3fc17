// Collects the contributions of a family's members while a family type is regenerated. Each member's helper adds its
// part; the type is then built from the result. Everything is in family coordinates.
//
// Parallel lists are filled together by one function. Members are identified by index, other elements by ids that also
// exist in the project.
#pragma once
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Kernova/FamilyContent/ConnectorData.h"
#include "Kernova/FamilyContent/DirFlags.h"
#include "Kernova/FamilyContent/FamSymHandleMgr.h"
#include "Kernova/FamilyContent/FamSymMemberIdx.h"
#include "Ostrel/IntSetWrapper.h"
#include "Ostrel/Outline.h"
#include "Pictal/FamElemVisibility.h"
#include "Pictal/GRep.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Transactions/FailureDefinition.h"

#include <array>

class ArrMembHistMaker;
class ControlIcon;
class CurveLoop;
class DBViewPlan;
class FamMoveRestrictions;
class FamSubInstDescriptor;
class FamSymRegenData;
class FamilyParams;
class GCurve;
class GeometryBender;
class Surface;
class TagNoteData;
class TextNoteData;

class FamSymRegenArgs : public AObject {
    A_CLASS(FamSymRegenArgs)
public:
    FamSymRegenArgs();
    ~FamSymRegenArgs() override;

    // Notes, control icons and nested shared instances are provided by the module's subclass, which knows their
    // classes.
    virtual OwnerArr<ControlIcon>* getControlIconArr() { return nullptr; }
    virtual OwnerArr<TextNoteData>* getTextNoteData() { return nullptr; }
    virtual OwnerArr<TagNoteData>* getTagNoteData() { return nullptr; }
    virtual kvo::Map<int, FamSubInstDescriptor>* getTempInstData() { return nullptr; }

    // The three lists of solids that the type stores as geometry of its members.
    std::array<OwnerArr<Geometry>*, 3> getFamilyGeomArrs() { return {&m_geoms, &m_posCuts, &m_negCuts}; }

    // ---- Adding content of the current member (m_memberIdx) ---------------------------------------------------------
    // The parts that remain at the cut planes of plans may be null.
    void appendSolid(Owner<Geometry> solid, Owner<Geometry> below, Owner<Geometry> above,
                     const FamElemVisibility& visibility, ElementId materialId);
    void appendNested(Owner<GNode> node, const FamElemVisibility& visibility, bool nothingVisible,
                      const kvo::Map<int, ElementId>& materials, const kvo::Map<int, int>& faceKeys);
    // `axis` is the axis perpendicular to the node's plane, or -1 if there is none.
    void appendPlanar(Owner<GNode> node, const FamElemVisibility& visibility, int axis, int extra = 0);
    void appendVoid(Owner<Geometry> solid, bool cuts);
    void appendCut(Owner<CurveLoop> loop, const XYZ& direction, int refIdx, bool side0, bool side1);
    void appendComplexCut(Owner<Geometry> solid, int refIdx, int memberIdx);
    void appendDummyHost(Owner<Geometry> solid, int refIdx, Owner<IntSetWrapper> cutFaces,
                         const std::pair<int, int>& insertionFaces);
    void appendRefPlane(const Plane& plane, const GeomRef& ref, int faceIdx, bool isReference, int code);
    void appendLight(ElementId paramId, Owner<GRep> graphics, const ParamStorage& value);
    // These are bent together with an arched type.
    Err appendImposterLight(Trf place);
    Err appendConnector(int index, Trf place);
    void appendPretagged(Owner<GNode> node, const XYZ& translation, const FamElemVisibility& visibility);

    // ---- Bounds -----------------------------------------------------------------------------------------------------
    Outline m_outline;
    Outline m_modelBox;
    Outline m_planarBox;
    Outline m_extents;  // of the planes that serve as references
    XYZ m_origin;
    bool m_originFlags[3] = {};                // axes along which the family defines the origin
    double m_cutPlaneHeights[2] = {0.0, 0.0};  // of the floor plan and the ceiling plan

    // ---- Solids of the family itself
    OwnerArr<Geometry> m_geoms;
    OwnerArr<Geometry> m_posCuts;  // parts below the cut plane of the floor plan
    OwnerArr<Geometry> m_negCuts;  // parts above the cut plane of the ceiling plan
    Arr<FamSymMemberIdx> m_geomIdx;
    Arr<FamElemVisibility> m_geomVis;
    Arr<ElementId> m_geomMaterial;

    // ---- Nested instances
    OwnerArr<GNode> m_modelNodes;
    Arr<FamSymMemberIdx> m_modelIdx;
    Arr<FamElemVisibility> m_modelVis;
    Arr<bool> m_nothingVisible;
    Arr<kvo::Map<int, ElementId>> m_materialMaps;
    Arr<kvo::Map<int, int>> m_faceKeys;  // for the histories of faces and edges, by tag

    // ---- Planar content
    OwnerArr<GNode> m_planarNodes;
    Arr<FamElemVisibility> m_planarVis;
    Arr<int> m_planarAxis;
    Arr<FamSymMemberIdx> m_planarIdx;
    Arr<int> m_planarExtra;

    // ---- Curves (not parallel)
    OwnerArr<GCurve> m_curves[4];  // symbolic curves by the axis perpendicular to their plane, then model curves
    OwnerArr<GNode> m_markerNodes;
    OwnerArr<GCurve> m_stretchCurves;
    OwnerArr<GNode> m_filledRegions;
    OwnerArr<GCurve> m_profileCurves;    // of a profile family; closed outlines become loops
    OwnerArr<CurveLoop> m_profileLoops;  // outer loop first

    // ---- Unattached voids, and whether they cut the instance's host
    OwnerArr<Geometry> m_voids;
    Arr<bool> m_voidCuts;
    Arr<int> m_voidMember;

    // ---- Openings: outlines cut out of a host along a direction
    OwnerArr<CurveLoop> m_cutLoops;
    Arr<XYZ> m_cutDirs;
    Arr<int> m_cutIdx;     // the dummy reference that represents the host
    Arr<bool> m_cutSide0;  // whether a face closes the opening on that side
    Arr<bool> m_cutSide1;

    // ---- Solids cut out of a host
    OwnerArr<Geometry> m_complexCuts;
    Arr<int> m_complexCutIdx;
    Arr<int> m_complexCutMember;  // the member that provides the solid

    // ---- The sample hosts of the family's own document
    OwnerArr<Geometry> m_dummyHosts;
    Arr<int> m_dummyHostIdx;
    OwnerArr<IntSetWrapper> m_dummyCutTags;
    Arr<std::pair<int, int>> m_dummyInsertTags;

    // ---- Reference planes
    OwnerArr<Plane> m_refPlanes;
    Arr<GeomRef> m_refGrefs;
    Arr<int> m_refFaceIdx;
    Arr<bool> m_refIsRef;
    Arr<int> m_refCode;

    // ---- References and handles
    FamSymHandleMgr m_handleMgr;
    Arr<int> m_strongRefTags;
    kvo::Set<GeomRef> m_strongRefs;
    kvo::Set<GeomRef> m_flippedHandles;
    Owner<FamMoveRestrictions> m_moveRestrictions;
    Arr<GTagDirFlagsPair> m_dirFlags;

    // ---- Notes
    Arr<ElementId> m_labelTags;  // parameters shown by labels
    OwnerArr<GNode> m_previewDims;

    // ---- Light sources
    Arr<ElementId> m_lightIds;
    OwnerArr<GRep> m_lightGReps;
    Arr<ParamStorage> m_lightValues;
    Arr<Trf> m_lightTrfs;  // of light sources represented by an imposter

    // ---- Nodes with fixed tags
    OwnerArr<GNode> m_pretagNodes;
    Arr<XYZ> m_pretagTrans;
    Arr<FamElemVisibility> m_pretagVis;
    Arr<FamSymMemberIdx> m_pretagIdx;

    OwnerArr<Plane> m_closurePlanes;
    Arr<ConnectorData> m_connectors;
    OwnerArr<FamSymRegenData> m_regenData;
    Owner<FamilyParams> m_params;         // with the family's current handles
    Owner<FamilyParams> m_defaultParams;  // the family's values after its regeneration

    // ---- Bending
    Owner<GeometryBender> m_bender;  // null for types with the same shape as their family
    Trf m_bendTrf;
    kvo::Map<int, FailureDefinitionId> m_unbent;  // members that can't be bent, each with the failure to report

    // ---- Properties of the type and its family
    int m_version = 0;
    ElementId m_categoryId;
    bool m_mirrored = false;
    bool m_cuttable = false;
    bool m_titleBlock = false;
    bool m_standAlone3d = false;
    bool m_loadedAfter1324 = false;  // whether the family was last loaded with a version after the given one
    bool m_loadedAfter2060 = false;
    bool m_preview = false;
    bool m_hostBased = false;     // its layers can wrap round openings
    bool m_nestedFamily = false;  // content of another family
    bool m_mayBeStretchable = false;
    Trf m_mirrorTrf;  // of a mirrored type
    XYZ m_direction{1, 0, 0};

    // ---- Determined before members are collected
    kvo::Set<ElementId> m_dummyCurveRefs;  // placeholders that are curves
    int m_hostFaceOrientation = 0;         // 1 up, 2 down, 3 along Y, 4 against Y, 0 without a host face
    Owner<Plane> m_hostFacePlane;
    Owner<Surface> m_hostCentre;  // between the two sides of a wall placeholder
    bool m_cantBeStretched = false;
    bool m_headOn = false;  // always shown in front view
    // The outlines of layers round an opening, by their start.
    kvo::Map<std::pair<double, double>, Arr<XYZ>> m_layerClosures;

    // ---- The current member
    int m_memberIdx = -1;
    ElementId m_memberStyleId;  // of its subcategory; invalid if it uses the family's style
    bool m_invisible = false;
    bool m_leftOut = false;
    bool m_userCreated = false;
    bool m_visProcessed = false;

    // Not stored: objects of the document in which the family is regenerated.
    const DBViewPlan* m_planView = nullptr;
    const DBViewPlan* m_ceilingPlanView = nullptr;
    const ArrMembHistMaker* m_histMaker = nullptr;
    Outline m_hiddenBox;  // of nested components that are switched off
};
