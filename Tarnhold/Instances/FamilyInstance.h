// A placed component: an occurrence of a family type with its own position, hosts and values.
//
// The user chooses the master type. The instance is built from the computed type: the master itself, or the slave type
// that fits the instance's references, values and flips.
//
// The operations are grouped by subject, with one source file per group: FamilyInstance_<Group>.cpp. Virtual functions
// not overridden here keep their default behaviour.
#pragma once

#include "Family/FamRef.h"
#include "Family/FamilyEnumerations.h"
#include "Formex/GeometryEnumerations.h"
#include "Instances/InstanceEnumerations.h"
#include "Kernova/Curves/CurveEnumerations.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/VecOps.h"
#include "Pictal/FamElemVisibility.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"
#include "Types/TypeEnumerations.h"

#include <array>
#include <memory>
#include <optional>

class CurveDriver;
class CurvedBeamGStep;
class DBViewPlan;
class DirFlags;
class Face;
class FamInstCurveDriver;
class FamInstSpec;
class FamInstUserData;
class FamilyBase;
class FamilyInstanceConnectorManager;
class FamilyParams;
class FamilySymbol;
class GCurve;
class GGroup;
class GPolyCurve;
class GenFamInstCurveDriver;
class GenericCutterBase;
class HostObj;
class InplaceInsertionHelper;
class Leader;
class Level;
class Matrix;
class OffsetPosCache;
class OffsetPosInfo;
class PointOnFaceDriver;
class RelToGridPosInfo;
class SketchPlane;
class StructColumnCurveDriver;
class StructCurveDriverBase;
class Surface;
class SweptProfile;
class VWall;

class FamilyInstance : public InsertableInst {
    A_CLASS(FamilyInstance)
public:
    ~FamilyInstance() override;

    // ---- Making instances (FamilyInstance_Creation.cpp) ----------------------------------------------------------
    // Creates an instance at a point. The caller determines the height: for a window, add the type's
    // getDefaultElevation(). The instance is not yet in the document; returns null on failure. Only the document and
    // the type are required. Takes ownership of the driver only if the instance is on a work plane. If the family fixes
    // the elevation, `origin` is updated, too.
    static FamilyInstance* create(ADocument* doc, double* origin, ElementId symbolId, const double* refDir = nullptr,
                                  ElementId hostId = ElementId(), ElementId levelId = ElementId(),
                                  ElementId superInstanceId = ElementId(), Owner<PointOnFaceDriver>* driver = nullptr);
    // Creates an instance along a curve. Always takes ownership of the curve.
    static FamilyInstance* create(ADocument* doc, GCurve* curve, ElementId symbolId, StructuralType::Enum structType,
                                  ElementId sketchPlaneId = ElementId(), ElementId levelId = ElementId(),
                                  ElementId superInstanceId = ElementId(), ElementId hostId = ElementId());

    // ---- Family, types and what the instance owns (FamilyInstance.cpp) -------------------------------------------
    Family* getFamInstFamily();
    const Family* getFamInstFamily() const { return const_cast<FamilyInstance*>(this)->getFamInstFamily(); }
    FamilyBase* getFamInstFamilyBase();
    const FamilyBase* getFamInstFamilyBase() const { return const_cast<FamilyInstance*>(this)->getFamInstFamilyBase(); }
    ElementId getFamInstFamilyId() const;
    FamilySymbol* getAnyFamilySymbol();  // the computed type if there is one, otherwise the master
    const FamilySymbol* getAnyFamilySymbol() const { return const_cast<FamilyInstance*>(this)->getAnyFamilySymbol(); }
    // The document of the computed type's family. Null if the instance is null or has no type.
    ADocument* getDocumentOfFamily() const;
    ADocument* getADocument() const { return getDocumentOfFamily(); }  // the name the application uses

    void initInstSpec();
    FamInstSpec* getFamInstSpec() const { return m_oFamInstSpec.get(); }  // may be null, like the following ones
    FamInstUserData* getFamInstUserData() const { return m_oFamInstUserData.get(); }
    void setFamInstUserData(FamInstUserData* data) override;  // takes ownership
    const InplaceInsertionHelper* getInplaceInsertionHelper() const { return m_pInplaceInsertionHelper.get(); }
    InplaceInsertionHelper* getInplaceInsertionHelperForWrite() { return m_pInplaceInsertionHelper.get(); }
    InplaceInsertionHelper* initInplaceInsertionHelper();
    const ConnectorManager* getConnectorManager() const override;
    ConnectorManager* getConnectorManagerForWrite() override;
    ConnectorManager* createDefaultConnectorManager() override;
    const DesignPropertyManager* getDesignPropertyManager() const override { return m_pDesignPropManager.get(); }
    DesignPropertyManager* getDesignPropertyManagerForWrite() override { return m_pDesignPropManager.get(); }
    DesignPropertyManager* createDefaultDesignPropertyManager() override;

    // ---- Transform (FamilyInstance_Transform.cpp) ----------------------------------------------------------------
    // Computes the transform, or reports the atoms that it depends on.
    void computeTrf(Trf* trf, Arr<Atom>* parents, bool postFailure) const;
    void getTrfParents(Arr<Atom>* parents) const { computeTrf(nullptr, parents, false); }
    void regenTrf(bool* changed);
    void setTrfAfterCompute(const Trf& trf, bool* changed);
    void getMoveRestrictionBasis(Matrix* basis) const;
    void mirrorIfNeeded(Trf* trf) const;  // undoes the mirroring of a mirrored type

    // ---- Origin, direction and axes (FamilyInstance_Placement.cpp) -----------------------------------------------
    // "Raw" values are as stored, in the placement's own frame. All others are in model coordinates.
    void getInstanceOrigin(XYZOut origin, bool raw = false) const;
    void setInstanceOrigin(const XYZ& origin, bool raw = false);
    // A horizontal step follows the slope of the floor. A step with a vertical part is applied unchanged.
    void moveInstanceOrigin(const XYZ& step);
    XYZ getComputedInstOrigin() const;  // where the transform puts the type's origin
    void getInsertionPointInSym(XYZOut point) const;
    void getNonModifiedRefDir(XYZOut direction) const;
    void getRefDir(XYZOut direction, bool raw = false) const;
    void setRefDir(const XYZ& direction, bool raw = false);
    void getInstRefDir(XYZOut direction) const;  // includes the hand flip
    void setInstRefDir(const XYZ& direction);
    void getInstYAxis(XYZOut axis) const;
    void getInstZAxis(XYZOut axis) const { axis = m_zAxis; }
    void setInstZAxis(const XYZ& axis) { setZAxis(axis); }
    void getZAxis(XYZOut axis) const;
    void setZAxis(const XYZ& axis);
    void getXAxisForInstTrf(XYZOut axis) const;
    void getZAxisForInstTrf(XYZOut axis) const;
    void getRotationAxis(XYZOut axis) const;
    void getWorkPlaneTrf(Trf& trf) const;
    Err getWPBRefDirAndZAxisFromInstTrf(XYZOut refDir, XYZOut zAxis, bool recompute) const;
    void getAproxCenter(XYZOut center) const;                // in the coordinates of the type
    const Trf* getRefPnt() const { return m_refPnt.get(); }  // may be null
    bool makeRefPnt();                                       // false if it already exists
    void trfRefPnt(const Trf& trf);

    // ---- Flips (FamilyInstance_Flips.cpp) ------------------------------------------------------------------------
    bool flippedX() const { return m_flippedX; }  // hand
    bool flippedY() const;                        // facing
    bool getRawFlippedY() const { return m_flippedY; }
    bool flippedFromToRoom() const;
    bool isMirrored() const { return flippedX() != flippedY(); }
    bool onLeftOfHost() const { return !flippedY(); }
    bool isFlippedAgainstCurtainHost(bool facingFlip) const;
    void flipX();  // moves a door's hinges to the other side
    void flipY();  // makes a door open to the other side of its wall
    void flipHost();
    void flipFromToRoom();
    void flipWorkPlaneBasedInstance();
    Err performFlipX(ADocument* doc);
    void setFlippedX(bool flipped) { store(&FamilyInstance::m_flippedX, flipped); }
    void setFlippedY(bool flipped) { store(&FamilyInstance::m_flippedY, flipped); }
    void setFlippedFromToRoom(bool flipped);
    int getFlipCapabilityAndCommands(Arr<CoreId::Enum>* commands) const override;

    // ---- Position in a ceiling grid (FamilyInstance_CeilingGrid.cpp) -----------------------------------------------
    const RelToGridPosInfo* getPosRelToGrid() const { return m_posRelToGrid.get(); }  // may be null
    // Any output may be null.
    bool shouldUsePosRelToGrid(const Face** face, Trf* gridTrf, ElementId* patternId, bool* thinCeiling) const;
    void setPosRelToGrid(bool* changed);
    void setPosRelToGridIfNeeded(bool* changed);
    void clearPosRelToGrid(bool keepPlacement, bool* changed);
    // Moves the transform with the grid, or reports the atoms it depends on.
    void applyPosRelToGrid(Trf* trf, Arr<Atom>* parents) const;
    void trfPosRelToGrid(const Trf& trf);
    void updateRelToGridAfterFlipX();
    void setIfThinHostForPosRelToGrid();
    bool shouldKeepTrfWhenHostChangedType() const;

    // ---- Offset positions (FamilyInstance_Properties.cpp) ---------------------------------------------------------
    bool useOffsetPos() const { return m_useOffsetPos; }
    void setUseOffsetPos(bool use);
    int getNumOffsetPos() const { return m_offsetPosArr.size(); }
    const OffsetPosInfo* getOffsetPos(int index) const;  // null, with a warning, if the index is invalid
    OffsetPosInfo* getOffsetPosForWrite(int index);
    void addOffsetPos(OffsetPosInfo* position);  // takes ownership
    void removeOffsetPos(int index);
    void clearOffsetPos();
    // Returns true if anything changed. `cache` may be null.
    bool updateOffsetPos(ADocument* doc, bool onlyWhenInvalidated, OffsetPosCache* cache);

    // ---- Master type and computed type (FamilyInstance_Types.cpp) ------------------------------------------------
    FamilySymbol* getMasterFamilySymbol();  // the type that the user chose
    const FamilySymbol* getMasterFamilySymbol() const {
        return const_cast<FamilyInstance*>(this)->getMasterFamilySymbol();
    }
    FamilySymbol* getComputedSymbol();
    const FamilySymbol* getComputedSymbol() const { return const_cast<FamilyInstance*>(this)->getComputedSymbol(); }
    ElementId getComputedSymbolId() const { return getInstanceInfo().getSymbolId(); }
    void setMasterSymbolId(ElementId id);
    void makeMasterSymbolIdConsistent();
    void makeSymbolConsistent(ADocument* doc) { makeSymbolConsistentAddSteps(doc, nullptr); }
    void makeSymbolConsistentAddSteps(ADocument* doc, const Atom* atom);
    void resetGeomRefHandlesNextRegen();
    void getAllMasterIds(kvo::Set<ElementId>* ids) const override;

    // ---- Changing the type (FamilyInstance_TypeChange.cpp) --------------------------------------------------------
    bool isValidTypeImpl(const ElemRecAccess& candidate) const override;
    void addInstParamIdsToMatch(Arr<ElementId>* ids) const override;
    bool paramNeedsRegenToUpdateOtherParams(ElementId paramId) const override;

    // ---- Regeneration (FamilyInstance_Steps.cpp, FamilyInstance_Finish.cpp) ---------------------------------------
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    bool propagateStep(const Atom& atom, RegenStepRepository* repository, bool secondPass, int mode) const override;
    void getNonDetermPropChildren(kvo::Set<ElementId>* children) const override;
    void getDependencyParents(kvo::Set<ElementId>* parents) const override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    Err finishOrGetParents(Arr<Atom>* parents) override;
    const kvo::Map<ElementId, int>& getSubInstTable() const { return m_subInstTable; }
    kvo::Map<ElementId, int>& getSubInstTableFW();
    Err getSketchPlaneParents(Arr<Atom>* parents) const;
    Atom getRigidLinksAtom() const;
    void notifyLengthChange() const;
    void addStructuralAnalyticalGeomStep();
    void addCurvedBeamGeomStep();
    const CurvedBeamGStep* getCurvedBeamGStep() const;  // null if it has none
    void regenLeaders();

    // ---- Deletion and copying (FamilyInstance_Deletion.cpp) -------------------------------------------------------
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    bool canDeletePick(const Pick& pick, const PickPredicate& isDeleted, const PickPredicate& isAsked, AString* reason,
                       ADocument* doc, bool*) const override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;

    // ---- Checks and dump (FamilyInstance_Checks.cpp, FamilyInstance_Dump.cpp) -------------------------------------
    Err makeConsistentGivenSet(ADocument* doc, const kvo::Set<ElementId>& ids) override;
    void dumpElem(ADumpContext& out, bool full) const override;

    // ---- Hosts (FamilyInstance_Hosts.cpp) ------------------------------------------------------------------------
    ElementId getHostId() const;
    ElementId getRawHostId() const { return m_hostId; }
    HostObj* getHost();  // null if the host isn't a host object
    const HostObj* getHost() const { return const_cast<FamilyInstance*>(this)->getHost(); }
    Element* getRef();  // any element that the host id refers to
    const Element* getRef() const { return const_cast<FamilyInstance*>(this)->getRef(); }
    Element* getHostElem();  // a host object or another instance
    const Element* getHostElem() const { return const_cast<FamilyInstance*>(this)->getHostElem(); }
    void setHostId(ElementId hostId);
    void changeHost(ElementId hostId, double hostParam);  // at a parameter of its curve; check getHostId() for success
    // The work plane or face that an instance of a free family is placed on.
    ElementId getFreeFamilyHostId() const;
    void setFreeFamilyHostId(ElementId hostId);
    double getHostParam() const;  // along the curve of the host wall
    void setHostParam(double param);
    // Adding an id that is already there returns Err_AlreadyPresent; removing an unknown one returns Err_NotFound.
    int getNumExtraHosts() const { return m_extraHostIds.size(); }
    bool isMultiHost() const { return !m_extraHostIds.empty(); }
    const Arr<ElementId>& getExtraHostIds() const { return m_extraHostIds; }
    Err addExtraHostId(ElementId id);
    Err removeExtraHostId(ElementId id);
    void setExtraHostIds(const Arr<ElementId>& ids);
    const Arr<ElementId>& getExplicitHostIds() const { return m_explicitHostIds; }  // hosts that the user chose to cut
    Err addExplicitHostId(ElementId id);  // for instance the worktop that a sink cuts
    Err removeExplicitHostId(ElementId id);
    void setExplicitHostIds(const Arr<ElementId>& ids);
    ElementId getHostId2Cut() const override;
    bool hasHost(ElementId id) const;
    bool skipMultiHostCheck() const;
    bool getRehostFlag() const { return m_rehostInstance; }
    void setRehostFlag(bool rehost);
    ElementId getOwnerElemId() const { return m_ownerElemId; }
    void setOwnerElemId(ElementId id) { store(&FamilyInstance::m_ownerElemId, id); }

    // ---- Levels and elevation (FamilyInstance_Levels.cpp) --------------------------------------------------------
    bool supportAssocLevelId() const override { return true; }
    const Level* getAssocLevel() const;
    void setAssocLevelId(ElementId levelId);
    ElementId getScheduleOnlyLevelId() const { return m_scheduleOnlyLevelId; }
    // With `offLevelPlaneOnly`, has no effect if the instance's work plane belongs to a level.
    void setScheduleOnlyLevelId(ElementId levelId, bool offLevelPlaneOnly = false);
    ElementId getSketchPlaneAssocLevelId() const;
    double getElevation() const;
    void setElevation(double elevation);
    double getHeightAboveLevel() const;
    void setHeightAboveLevel(double height);
    bool canMoveElevation() const;
    Err getWPBDefaultElevation(double* elevation) const;

    // ---- Work plane (FamilyInstance_WorkPlane.cpp) ---------------------------------------------------------------
    bool isWorkPlaneBasedInst() const { return m_workPlaneBased; }
    void setWorkPlaneBasedInst(bool workPlaneBased);
    bool isWorkPlaneBasedAttached() const { return m_workPlaneBasedAttached; }
    void setWorkPlaneBasedAttached(bool attached) { store(&FamilyInstance::m_workPlaneBasedAttached, attached); }
    bool isWorkPlaneFlipped() const { return m_workPlaneFlipped; }
    void setWorkPlaneFlipped(bool flipped) { store(&FamilyInstance::m_workPlaneFlipped, flipped); }
    static bool shouldNextOneBeWorkPlaneBasedInst(const FamilyBase* family);
    bool shouldBeWorkPlaneBasedInst() const;
    bool isFaceBasedInst() const;
    FaceBasedHostNormal::Enum getFaceBasedHostNormalInst() const;
    void setWorkPlaneId(ADocument* doc, ElementId id);
    static ElementId getBetterSketchPlaneForWPBInstance(ADocument* doc, ElementId sketchPlaneId);
    static ElementId getBetterSketchPlaneForWPBInstance(ADocument* doc, const SketchPlane* plane);
    // Moves the instance to a work plane, or back to its level. Returns Err_Failure if that isn't possible.
    Err updateForWorkPlaneBasedChange(ADocument* doc, bool workPlaneBased);
    ElementId getWorkPlaneRefId(bool* isLevel = nullptr) const;
    ElementId getSketchPlaneIdAny() const;
    ElementId getAssocSketchPlaneId() const { return m_assocSketchPlaneId; }  // of a curve-driven instance
    void setAssocSketchPlaneId(ElementId id, bool markAtom);
    // Also accepts braces: they no longer need a sketch plane, but have one in older documents.
    void storeAssocSketchPlaneId(ElementId id) { store(&FamilyInstance::m_assocSketchPlaneId, id); }
    bool shouldHaveAssocSketchPlane() const;
    bool hasComputedSketchPlane() const;
    Err getSketchPlaneParams(XYZOut origin, XYZOut normal) const;
    void detachFromWorkPlane(bool useInstanceOrigin);
    bool canFlipWorkPlane() const;
    const PointOnFaceDriver* getPointOnFaceDriver() const { return m_oPOFDriver.get(); }  // may be null
    PointOnFaceDriver* getPointOnFaceDriverForWrite();
    Err setPointOnFaceDriver(Owner<PointOnFaceDriver>& driver);
    void unsetPointOnFaceDriver();
    const GeomRef* getPlacementGeomRef() const;
    Owner<Pick> getPlacementPick() const;
    void getPlacementNormal(XYZOut normal) const;
    Err getViewPlane(ViewType::Enum viewType, Plane* plane) const;

    // ---- References (FamilyInstance_References.cpp) --------------------------------------------------------------
    // In the same order as the family's dummy references.
    int getNumRefs() const { return m_refs.size(); }
    FamilyRef* getFamilyRef(int index) const;  // null if out of range
    OwnerArr<FamilyRef>* getRefsForWrite();
    void addRef(FamilyRef* ref);                   // takes ownership
    void setFamilyRef(int index, FamilyRef* ref);  // takes ownership
    void clearFamilyRefs();
    int getNumRefIds() const;
    ElementId getRefId(int index) const override;  // -1 if there is none
    void getRefIds(Arr<ElementId>* ids) const;
    void setRefId(int index, ElementId id);
    void setRefIds(const Arr<ElementId>& ids);  // for a column: its base level and top level
    FamilyInstanceReferenceType::Enum getReferenceType(const Pick* reference) const;
    AString getReferenceName(const Pick* reference) const;
    OwnerArr<Pick> getReferences(FamilyInstanceReferenceType::Enum referenceType) const;
    Owner<Pick> getReferenceByName(const AString& name) const;
    bool isPriorityReference(const Pick& pick) const override;
    void addAssociatedPicks(const DBView& view, const Pick& pick, OwnerArr<Pick>* picks) const override;

    // ---- Dimensions to an instance (FamilyInstance_Dimensions.cpp) ------------------------------------------------
    Err getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const override;
    Err getUnderlyingRefPlane(const SegInPlaneRef& ref, const double* direction, const Plane* sketchPlane, Plane* plane,
                              Arr<Atom>* parents) const override;
    Err toggleRef(const CurveSegInPlaneRef* ref, Owner<CurveSegInPlaneRef>* toggled, const ADocument* doc,
                  const XYZ& point) const override;
    Err getRefsToDimensionFrom(bool bothSides, const Pick* pick, Arr<TempDimData>* refs) const override;
    Err createSelfDims(ADocument* doc, const Pick* pick, ElementId viewId, int viewType, const GView* view,
                       OwnerArr<Dimension>* dimensions, Arr<ElementId>* ids) const override;

    // ---- Moving and splitting (FamilyInstance_Moving.cpp, FamilyInstance_Splitting.cpp) ---------------------------
    Err move(const double* vector, Arr<Atom>* atoms) override;
    Err movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) override;
    Err getPreferredMoveNormVector(const Pick* pick, double* normal, bool* found) const override;
    Err moveWithKnownDirFlags(const double* vector, const Pick& pick, const DirFlags& directions, Arr<Atom>* atoms);
    bool isImmobile() const;
    bool canSplit() const;
    Err split(ADocument* doc, double param, ElementId* newId);

    // ---- Sub-instances of nested shared families (FamilyInstance_SubInstances.cpp) --------------------------------
    ElementId getSuperInstanceId() const { return m_superInstanceId; }
    FamilyInstance* getSuperInstance();
    const FamilyInstance* getSuperInstance() const { return const_cast<FamilyInstance*>(this)->getSuperInstance(); }
    void setSuperInstanceId(ElementId id) { store(&FamilyInstance::m_superInstanceId, id); }
    // The instance itself, then its sub-instances, depth first. Either array may be null.
    void addAllInstances(Arr<ElementId>* ids, Arr<const FamilyInstance*>* instances) const;
    void addParentsToTweak(const DBView* view, Arr<ElementId>* parents) const override;
    Err tweakGRepsInView(const DBView* view, const Arr<ElementId>& tweaked) const override;

    // ---- Swept instances (FamilyInstance_SweptProfile.cpp) --------------------------------------------------------
    // `setBacks` (two values, may be null) shorten the curve at its ends. If `detailLevel` isn't 0, no other level is
    // tried.
    bool getDrivingCurveAndProfilePolycurve(Owner<GCurve>& drivingCurve, Owner<GPolyCurve>& profile, double* setBacks,
                                            ViewDetailLevel::Enum detailLevel, bool tryCoarserLevels,
                                            bool profileInProfilePlane, bool useTypeGeometry,
                                            ProfilePosOnCurveDriver::Enum profilePos) const;
    Owner<SweptProfile> getSweptProfile() const;  // null if the instance isn't swept
    bool hasSweptProfile() const;
    static bool sameProfilePolycurves(const GPolyCurve* a, const GPolyCurve* b, double tolerance);

    // ---- Shape handles (FamilyInstance_Handles.cpp) ---------------------------------------------------------------
    // Any output may be null.
    Err getHandle(int index, GeomRef* ref, Plane* plane, bool* isReference, bool* alongCurve) const;
    Err getHandlePosition(int index, Plane* plane, bool* alongCurve, double* fromParam, double* toParam) const;
    // Positions are kept until the instance is next finished.
    void storeHandlePosition(int index, const Plane& plane, bool alongCurve, double fromParam, double toParam);
    void setHandlePosition(int index, const Plane& plane, bool alongCurve, double fromParam, double toParam);
    void dropHandlePositions() { m_handlePositions.reset(); }
    Err getDriverParamForShapeHandle(int index, double* param, double* derivative) const;
    bool allowShapeHandle(int, const Arr<int>* handles) const;

    // ---- Geometry seen through the type (FamilyInstance_TypeGeometry.cpp) -----------------------------------------
    bool instanceSymmAboutPlane() const;
    void getUnattachedCuttingVoids(OwnerArr<Geometry>* voids, bool withSubInstances) const;
    bool instHasUnattachedCuttingVoids() const;
    bool instanceHasCutsForArch() const;
    bool instanceHasOnlyLinearCuts() const;
    ElementId getMaterialIdForGeomTag(int geomTag) const;
    void getGeomTag2MaterialIdMap(kvo::Map<int, ElementId>& materials) const;
    ElementId getSegmentedCurveGStyleId(int end) const;
    Err getEnds(XYZOut start, XYZOut end) const;
    Err getClosureSurface(Owner<Surface>* surface, const HostObj* host) const;
    Err getClosureSurfaces(OwnerArr<Surface>* surfaces, const HostObj* host) const;
    Err getInsertionFacesForHost(Element* host, Arr<Face*>* faces, Arr<const Face*>* constFaces,
                                 const XYZ* points) const;

    // ---- Structural type, usage and material (FamilyInstance_Structure.cpp) --------------------------------------
    StructuralType::Enum getStructType() const;
    static StructuralType::Enum getStructTypeFromSymbol(const FamilySymbol* type, const FamilyInstance* instance);
    static StructuralType::Enum getStructTypeFromSymbol_(const FamilySymbol* type, const FamilyInstance* instance);
    // Call this only before the instance is added to a document. With `slantedColumn`, a column also gets a curve
    // driver.
    void setStructType(StructuralType::Enum type, bool slantedColumn);
    StructuralInstanceUsage::Enum getStructUsage() const;
    void setStructUsage(StructuralInstanceUsage::Enum usage);
    StructuralMaterialType::Enum structMaterial() const;

    // ---- Analytical model (FamilyInstance_Analysis.cpp) ----------------------------------------------------------
    Err createAnalyticalModelElement();
    ElementId getTopAnalyticalPlane() const { return m_analyticalTopPlaneId; }
    ElementId getBottomAnalyticalPlane() const { return m_analyticalBottomPlaneId; }
    Err setTopAnalyticalPlane(ElementId id, bool touch);
    Err setBottomAnalyticalPlane(ElementId id, bool touch);
    void setAnalyticalPlanesMigrated();
    Arr<const GCurve*> getAnalyticalModelLines(bool first, bool second) const;
    Arr<GCurve*> getAnalyticalModelLinesForWrite(bool first, bool second);
    void setHideAnalyticalCurvesInInPlaceFamilies();

    // ---- Curve driver (FamilyInstance_CurveDriver.cpp) -----------------------------------------------------------
    const CurveDriver* getCurveDriver() const override { return m_pCurveDriver.get(); }
    CurveDriver* getCurveDriverForWrite() override { return m_pCurveDriver.get(); }
    // Takes ownership of the driver. Null or an empty owner removes the current driver.
    void acquireCurveDriver(Owner<CurveDriver>* driver);
    void acquireCurveDriver(CurveDriver* driver);
    void addOrClearStructColumnCurveDriver(StructColumnCurveDriver* driver);  // takes ownership
    // Returns a copy of the driving curve, or the axis of a column between two levels. If there is neither, returns
    // null and leaves `curve` unchanged.
    GCurve* getCurve(Owner<GCurve>& curve) const;
    // Null if the driver is of another class.
    const FamInstCurveDriver* getFamInstCurveDriver() const;
    FamInstCurveDriver* getFamInstCurveDriverForWrite();
    const GenFamInstCurveDriver* getGenFamInstCurveDriver() const;
    GenFamInstCurveDriver* getGenFamInstCurveDriverForWrite();
    const StructCurveDriverBase* getStructCurveDriverBase() const;
    StructCurveDriverBase* getStructCurveDriverBaseForWrite();
    const StructColumnCurveDriver* getStructColumnCurveDriver() const;
    StructColumnCurveDriver* getStructColumnCurveDriverForWrite();

    bool isCurveDrivenColumn() const { return getStructColumnCurveDriver() != nullptr; }
    bool isCurveDrivenColumnVertical() const;
    bool isCurveDrivenColumnSlanted() const;
    bool isSlantedColumn() const { return isCurveDrivenColumnSlanted(); }
    bool isCurveDrivenColumnAngleDriven() const;
    bool isCurveDrivenColumnEndPointDriven() const;
    bool isCurveDrivenFramer() const { return getFamInstCurveDriver() != nullptr; }

    // ---- Structural references and reference levels (FamilyInstance_StructRefs.cpp) -------------------------------
    void addStructRef(ElementId id, int slot);
    ElementId getStructRef(int slot) const;
    std::array<ElementId, 2> getCarriers(int end) const;  // each end of a member can have up to two carriers
    bool hasCarrier(int end) const;
    bool isCarriedBy(ElementId id, int end) const;
    Err structRefContains(ElementId id, int* slot) const;
    int getRigidLinks() const;
    void setRigidLinks(int value, bool touch);
    bool isSlantedColumnThatIsActuallySlanted() const;
    bool isInPlaceStructuralFraming() const;
    bool isTrussMember(bool* isHeld = nullptr) const;
    bool isJoistSystemBeam(bool* isHeld = nullptr) const;
    ElementId getRefLevelAttachment(int end) const;
    double getRefLevelOffset(int end) const;
    void setTopBottomAttachment(ElementId levelId, FamInstBaseOrTop::Enum end);
    void getBeamsDrivingSlantedColumn(Arr<ElementId>* beams) const;

    // ---- Attachments of a column (FamilyInstance_Attachments.cpp) -------------------------------------------------
    // With `byBeamsToo`, an end driven by a beam also counts as attached.
    bool isAttached(FamInstBaseOrTop::Enum end, bool byBeamsToo) const;
    bool isAttachedAndActive(FamInstBaseOrTop::Enum end, bool byBeamsToo) const;
    bool isAttachedTo(ElementId target) const;
    bool attachmentIsWrong(FamInstBaseOrTop::Enum end, bool* warn) const;
    Err getAttachOffset(double* offset, FamInstBaseOrTop::Enum end) const;
    Err setAttachOffset(double offset, FamInstBaseOrTop::Enum end);
    Err getColAttachJustification(int* justification, FamInstBaseOrTop::Enum end) const;
    Err setColAttachJustification(int justification, FamInstBaseOrTop::Enum end);
    Err detachColumn(FamInstBaseOrTop::Enum end);
    bool bottomIsAttached(bool byBeamsToo) const;
    bool topIsAttached(bool byBeamsToo) const;
    bool bottomIsAttachedAndActive(bool byBeamsToo) const;
    bool topIsAttachedAndActive(bool byBeamsToo) const;
    bool bottomattachmentIsWrong(bool* warn) const;
    bool topattachmentIsWrong(bool* warn) const;

    // ---- Properties (FamilyInstance_Properties.cpp) --------------------------------------------------------------
    ElementId getCategoryId() const override;
    void setCachedCategoryIdIfUnset(ElementId id) const {  // for callers that already know the category
        if (!m_cachedCategoryId.isValid())
            m_cachedCategoryId = id;
    }
    const AString& getName(AString* name) const override;
    bool isInvisible() const;
    void setInvisible(bool invisible) { store(&FamilyInstance::m_invisible, invisible); }
    bool familyInstanceIsVisible(const DBView* view) const;
    int getPresentationType() const override;
    RejectedViewRules getRejectedViewRules(const ElemRecAccess* record) const override;
    bool isInstDormant() const { return m_instDormant; }
    void setInstDormant(bool dormant) { store(&FamilyInstance::m_instDormant, dormant); }
    const FamElemVisibility& getVisibility() const { return m_famElemVisibility; }
    void setVisibility(const FamElemVisibility& visibility);
    bool isRoomBounding() const;
    void setRoomBounding(bool roomBounding);
    bool isNotRoomBoundingFamInstance() const;
    void getMinClearances(double* left, double* right, double* above, double* below) const;
    bool hasLeaders() const { return !m_leaders.empty(); }
    const OwnerArr<Leader>& getLeaders() const { return m_leaders; }
    OwnerArr<Leader>* getLeadersFW();
    void transformLeaders(const Trf& trf);
    void setLeadersNumber(int number, bool regenerate, bool place);
    PartType::Enum partType() const;  // -1 if the instance has no type
    int behaviorType() const;

    // ---- Rooms (FamilyInstance_Rooms.cpp) -------------------------------------------------------------------------
    bool hasRoomCalculationPoint() const;
    bool hasRoomFromToCalculationPoints() const;
    Err getRoomCalculationPoint(XYZOut point) const;
    Err getRoomFromToCalculationPoints(XYZOut from, XYZOut to) const;
    ElementId getRoomId(RoomRelationType::Enum relation, ElementId option, ElementId phaseId, ElementId viewId,
                        ElementId designOptionId, const kvo::Set<ElementId>* rooms, ElementId* other) const;
    bool isInRoom(ElementId roomId, bool byOptionOfRoom) const;

    // ---- Graphics in views (FamilyInstance_Graphics.cpp, _PlanGraphics.cpp, _CutGraphics.cpp, _Annotation.cpp) ----
    // The caller owns the result. If it is null and `visible` is true, use the stored graphics.
    GRep* generateGRep(const DBView* view, bool* visible) override;
    GRep* generateGRepImpl(const DBView* view, bool* visible, bool skipFabricationShape);
    GRep* generate3dGRepInternal(const DBView* view, bool* visible, bool skipFabricationShape);
    GRep* generatePlanGRepInternal(const DBView* view, bool* visible, bool skipFabricationShape);
    GRep* generateSectionGRepInternal(const DBView* view, bool* visible, bool skipFabricationShape);
    PatternHelper* getOrCreatePatternHelper() override;
    bool isPretagging() const;
    void addGNodesForPretagging(const DBView* view, const InstanceInfo& info, GGroup* group) const;
    bool shouldCutInstanceInPlan(const DBView* view) const;

    // ---- Parameters (FamilyInstance_ParamList.cpp, _ParamValues.cpp) ----------------------------------------------
    Err listParams(Arr<ElementId>* ids) const override;
    void listAllParams(Arr<ElementId>* ids) const override;
    Err listAdditionalParamsToCopy(Arr<ElementId>* ids) const override;
    const FamilyParams& getInstanceParams() const { return *m_pInstParams; }
    FamilyParams* getInstanceParamsForWrite();
    const FamilyParams& getInputInstanceParams() const { return *m_pInputInstParams; }  // as entered by the user
    FamilyParams* getInputInstanceParamsForWrite();
    Err replaceInstanceFamParam(ElementId oldId, ElementId newId);
    void getBuiltInInstanceParamIds(kvo::Set<ElementId>* ids) const;
    bool isBuiltInInstanceParam(ElementId paramId) const;
    void getAtomsDrivingBuiltInInstanceParam(ElementId paramId, Arr<Atom>* atoms) const;
    bool hasBeamJustificationParams() const;
    bool hasMoveWithGridParam() const;
    bool touchesAtomInstanceParamsOnOriginChange() const;
    void postPlacementCallback() const;

    // ---- Helpers for the host's larger operations, each in its own source (FamInstMoveHelper.cpp) -------------------
    RegenHelper* getRegenHelper() override;
    const RegenHelper* getRegenHelper() const override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    PasteHelper* getPasteHelper() override;
    const PasteHelper* getPasteHelper() const override;
    PartitionHelper* getPartitionHelper() override;
    const PartitionHelper* getPartitionHelper() const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    LeaderHelper* getLeaderHelper() override;
    const LeaderHelper* getLeaderHelper() const override;
    SketchHelper* getSketchHelper() override;
    const SketchHelper* getSketchHelper() const override;
    OpeningAccessHelper* getOpeningAccessHelper() override;
    const OpeningAccessHelper* getOpeningAccessHelper() const override;
    const DetailrepHelper* getDetailrepHelper() const override;
    int getDebugInternalFamilyHelperState() const override { return m_familyHelper ? 1 : 0; }
    int getDebugInternalLeaderHelperState() const override { return m_leaderHelper ? 1 : 0; }
    int getDebugInternalSketchHelperState() const override { return m_sketchHelper ? 1 : 0; }

protected:
    FamilyInstance();  // for reading documents
    FamilyInstance(const ControlledDocAccess& doc, double* origin, ElementId symbolId, const double* refDir,
                   ElementId hostId, ElementId levelId, ElementId superInstanceId, Owner<PointOnFaceDriver>* driver);

    ElementId getTypeId_() const override { return m_masterSymbolId; }
    ElementId getSuperComponentId_() const override { return m_superInstanceId; }
    void getSubComponentIds_(Arr<ElementId>* ids) const override;
    bool hasActiveSymbolImpl() const override;
    int getNumComplexCutsFromSymbolImpl() const override;
    void getComplexCutInfoFromSymbolImpl(int index, int* referenceIdx, const Geometry** geometry,
                                         const Geometry** dummyHost, const kvo::Set<int>** cutFaces,
                                         Arr<int>* insertionFaces) const override;
    const GRep* getGRepFromSymbolImpl() const override;
    int getNumCutsFromSymbolImpl() const override;
    bool getCutFromSymbolImpl(int index, const CurveLoop** loop, double* dir, int* referenceIdx) const override;
    GRep* createBaseGRep_() const override;
    bool useCoarseModelGRepInNonCoarseViews_(ViewDetailLevel::Enum level) const override;
    bool hasViewDependentGeometry_(ElementId viewId) const override;
    bool hasLazyGeneratedGeometryOld_(ElementId viewId) const override;
    GRep* generateInstanceModelGRep() override;
    bool cutPlanGrepAtViewBottom() const override;
    Err getEffectiveSegInPlane_(const SegInPlaneRef& ref, const Plane& plane, ElementId viewId, GLine* line, GArc* arc,
                                Owner<GCurve>* curve, Arr<Atom>* atoms) const override;
    Pick getWholeElementPick_() const override;
    void getSelectionFilterPath_(Arr<AString>* path) const override;

    Err changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) override;
    bool existingElemIsValidInDocumentProtectedVirtual() const override;
    bool confusingButLegalDesignOptionReference_(const ADocument* doc, ElementId referenced,
                                                 FailureDefinitionId* failure, FailureSeverity::Enum severity,
                                                 RefType::Enum type) const override;
    bool shouldUseRegenDependenciesForAutoJoin_(const NeedAutoJoinData& data) const override;

    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;
    bool isParameterModifiableImpl(ElementId paramId) const override;
    bool isValidParameterValueImpl(ElementId paramId, const ParameterValue* value,
                                   Owner<FailureMessage>* failure) const override;
    Err getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const override;
    void getAtomsMappedToParameters_(kvo::Map<ElementId, Arr<Atom>>* map) const override;
    void sortParams_(Arr<ElementId>* ids) const override;

    bool canHaveAnalyticalModel_() const override { return true; }
    const AnalyticalModel* getAnalyticalModelImpl_() const override;
    AnalyticalModel* getAnalyticalModelForWriteImpl_() override;
    ElementId getAnalyticalModelIdImpl_() const override;
    void setAnalyticalModelId_(ElementId id) override;
    TrimExtendAdapter* getTrimExtendAdapter_() const override;
    TrimExtendAdapter* getTrimExtendAdapterFw_() override;
    void fieldsReplaced_() override;

private:
    friend struct FamilyInstanceUpgrades;

    void placeInHost(const double* origin, ElementId levelId);
    void copyInstanceParams(const FamilySymbol& type);
    void tieCurveDriver();
    // Applies a change to each sub-instance. `text` names the change in the warning about a missing sub-instance.
    template <class Change>
    void forEachSubInstance(const char* text, Change&& change);
    void touchPlacement();
    void touchFlips();
    void hostsChanged(const Arr<ElementId>& former);
    void addTrfParents(Arr<Atom>* parents) const;
    void addPlacementParents(const Family* family, Arr<Atom>* parents) const;
    void storePlacement(const XYZ& refDir, const XYZ& zAxis, const XYZ& origin);
    bool followGrid();
    bool hasOffsetPos(int index) const;  // warns if there is none
    bool adaptConnectors(ElementId newTypeId, bool hasConnectors);
    Err moveToWorkPlane(ADocument* doc);
    Err moveToLevel();

    // Moving, by what is moved and how the instance is placed. moveHandle returns nothing if the pick isn't a handle.
    bool moveLeaders(const XYZ& step, const Pick& pick);
    std::optional<Err> moveHandle(const XYZ& step, const Pick& pick, Arr<Atom>* atoms);
    bool dragHandle(int handle, const XYZ& step);
    void moveInHost(const XYZ& step, const DirFlags& directions, Arr<Atom>* atoms);
    void slideAlongWall(const VWall& wall, const XYZ& step);
    void moveFreely(const XYZ& step, const DirFlags& directions, Arr<Atom>* atoms);
    bool moveOnHostFace(const XYZ& step);
    void moveOnWorkPlane(const XYZ& step, const DirFlags& directions, Arr<Atom>* atoms);
    void moveDrivingCurve(const XYZ& step, Arr<Atom>* atoms);
    void trfPlaceMarks(const Trf& trf);  // moves the reference point and the position in a grid

    // Choosing the computed type. `atom` is that of the calling step, or null.
    void makeSymbolConsistentMakeAdjustment(ADocument* doc, ElementId* oldId, ElementId* newId, const Atom* atom);
    ElementId adjustSymId(ElementId computedId, ADocument* doc, const Atom* atom);
    void dropForeignParams(const Family& family);
    bool cookRefs(ADocument* doc, const Family* family, OwnerArr<FamilyRef>* refs);
    void reportInvalidRefs(ADocument* doc, bool offersDeletion) const;
    Owner<RegenStep> createFamInstanceParamsStep() const;  // null if the instance needs no step

    GRep* generate3dGRep(const DBView* view, bool* visible, bool skipFabricationShape);
    GRep* generateGraphSchedGRep(const DBView* view, bool* visible, bool skipFabricationShape);
    GRep* generatePlanGRep(const DBView* view, bool* visible, bool skipFabricationShape);
    GRep* generateProjectedPlanGRep(const DBViewPlan* view, int condition, bool* visible, bool skipFabricationShape);
    GRep* generateCutPlanGRep(const DBViewPlan* view, bool* visible, bool skipFabricationShape);
    GRep* generateSectionGRep(const DBView* view, bool* visible, bool skipFabricationShape);
    GRep* generateCutGRep(const DBView* view, const GenericCutterBase* cutter, bool* visible,
                          bool skipFabricationShape);
    GRep* createdGRepForViewSpecOrHeadOnInst(const DBView* view, bool* visible, bool* handled,
                                             bool skipFabricationShape);
    void pretagGRep(const DBView* view, GRep* graphics) const;
    GRep* pretagOrCreateGRep(const DBView* view, bool visible, bool skipFabricationShape, Owner<GRep> graphics);

    void getTestPointForRoomRelationChecks(RoomRelationType::Enum relation, XYZOut point) const;
    bool isInRoomInternal(ElementId roomId) const;

    bool isAttachedToWorkPlane() const { return m_workPlaneBased && m_workPlaneBasedAttached; }

    template <class T>
    void store(T FamilyInstance::*member, const T& value) {
        if (this->*member == value)
            return;
        preTouch();
        this->*member = value;
    }

    OwnerArr<FamilyRef> m_refs;
    OwnerArr<OffsetPosInfo> m_offsetPosArr;
    kvo::Map<ElementId, int> m_subInstTable;  // sub-instance to its index in the type's descriptors
    Owner<FamilyParams> m_pInstParams;        // never null
    Owner<FamilyParams> m_pInputInstParams;   // never null
    Owner<FamInstSpec> m_oFamInstSpec;
    Owner<DesignPropertyManager> m_pDesignPropManager;
    Owner<CurveDriver> m_pCurveDriver;
    Owner<Trf> m_refPnt;
    Owner<InplaceInsertionHelper> m_pInplaceInsertionHelper;
    Owner<FamilyInstanceConnectorManager> m_pConnectorManager;
    Owner<RelToGridPosInfo> m_posRelToGrid;
    Owner<FamInstUserData> m_oFamInstUserData;
    OwnerArr<Leader> m_leaders;
    Owner<PointOnFaceDriver> m_oPOFDriver;
    XYZ m_instOrigin;
    XYZ m_RefDir{1, 0, 0};
    XYZ m_zAxis{0, 0, 1};
    FamElemVisibility m_famElemVisibility{-1};
    ElementId m_masterSymbolId;
    ElementId m_ownerElemId;
    ElementId m_assocSketchPlaneId;
    ElementId m_analyticalTopPlaneId;
    ElementId m_analyticalBottomPlaneId;
    ElementId m_superInstanceId;
    ElementId m_scheduleOnlyLevelId;
    StructuralType::Enum m_structType = StructuralType::NonStructural;
    StructuralInstanceUsage::Enum m_structUsage = StructuralInstanceUsage::Undefined;
    bool m_roomBounding = true;
    bool m_flippedX = false;
    bool m_flippedY = false;
    bool m_flippedFromToRoom = false;
    bool m_useOffsetPos = false;
    bool m_invisible = false;
    bool m_workPlaneBased = false;
    bool m_workPlaneFlipped = false;
    bool m_instDormant = false;  // a reference was dormant when the type was chosen
    bool m_rehostInstance = false;
    bool m_workPlaneBasedAttached = true;

    // Not stored
    mutable ElementId m_cachedCategoryId;  // -1 until first needed
    struct HandlePosition;
    std::shared_ptr<kvo::Map<int, HandlePosition>> m_handlePositions;  // of handles being dragged
    // Created on first use, in the source files of their classes.
    std::shared_ptr<FamilyHelper> m_familyHelper;
    std::shared_ptr<LeaderHelper> m_leaderHelper;
    std::shared_ptr<SketchHelper> m_sketchHelper;
    std::shared_ptr<OpeningAccessHelper> m_openingAccessHelper;
};

// `hasOwnGeometry` (optional) returns whether the instance has its own solids. It is true for other elements.
bool elemIsFamilyInstance(const Element* element, bool* hasOwnGeometry = nullptr);

// Moves the point vertically onto the surface of the host. If the host isn't above or below the point, returns an error
// and leaves the point unchanged. `normal` may be null.
Err getHostElevationAtPoint(const FamilyInstance* instance, ElementId hostId, bool postFailure, XYZ* point,
                            XYZ* normal);

// The structural usage of a framing member, determined from the elements that carry its ends.
StructuralInstanceUsage::Enum determineUsage(const ControlledConstDocAccess& doc, const FamilyInstance* instance);
