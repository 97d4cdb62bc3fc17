// A type of a family: its parameter values, and the result of regenerating the family with them. Users see master
// types. A slave type is a hidden variant of its master, for instances that need different geometry because of their
// references, values or mirroring.
//
// The operations are in groups, each with its own source file: FamilySymbol_<Group>.cpp. Virtual functions that are not
// overridden here keep the host's implementation.
#pragma once

#include "Family/FamRef.h"
#include "Family/FamilyEnumerations.h"
#include "Formex/GeometryEnumerations.h"
#include "Kernova/FamilyContent/ConnectorData.h"
#include "Kernova/FamilyContent/DirFlags.h"
#include "Kernova/FamilyContent/FamSymHandleMgr.h"
#include "Kernova/Instances/InsertableObj.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "Types/FamSubInstDescriptor.h"
#include "Types/TypeEnumerations.h"

#include <memory>
#include <utility>

class ArrMembHistTable;
class BoolCallback;
class ControlIcon;
class CurveLoop;
class FailureDefinitionId;
class FamMoveRestrictions;
class FamSymParExecData;
class FamSymParExecResult;
class FamSymRegenData;
class FamSymStretchDescriptor;
class FamilyParams;
class FamilyThermalProperties;
class Face;
class GGroup;
class GeomGenerator;
class GeomStep;
class HostObjAttr;
class IntSetWrapper;
class Matrix;
class PickPredicate;
class Plane;
class SlaveTrackerCell;
class StructuralSection;
class TagNoteData;
class TextNoteData;
class UndoItemList;

class FamilySymbol : public InsertableObj {
    A_CLASS(FamilySymbol)
public:
    // The new type isn't added to a document. `masterId` is -1 unless it is a slave type.
    FamilySymbol(const Family* family, ElementId masterId, bool mirrored, bool hostLayersFlippedY);
    ~FamilySymbol() override;

    // ---- Identity, family, activation (FamilySymbol_Identity.cpp) ------------------------------------------------
    const AString& getName(AString* name) const override;  // a slave has its master's name
    void setName(const AString& name) override;
    bool hasName() const override { return !isASlave(); }
    AString getFamilyName() const override;
    ElementId getSymbolFamilyId() const override { return m_familyId; }
    Family* getSymbolFamily();  // null outside a document, or if the family was deleted
    Family* getSymbolFamilyForAPI();
    const Family* getSymbolFamily() const { return const_cast<FamilySymbol*>(this)->getSymbolFamily(); }
    FamilyBase* getSymbolFamilyBase() override;
    const FamilyBase* getSymbolFamilyBase() const override;
    void setFamily(ElementId familyId);
    // The document that contains the family element; null for a null type, or without a master or family.
    ADocument* getADocument() const;
    ElementId getCategoryId() const override;
    Purging::Enum getPurging() const override { return Purging::WhenUnused; }
    int behaviorType() const;                                       // MEPBehaviorBits
    FamHost::FamilyHosts getFamilyHostType(int variant = 0) const;  // -1 without a family

    bool isColumn() const;
    bool isTitleblock() const;
    bool isForDrafting() const;
    bool isStandAlone() const;
    bool isInplaceFamSym() const override;
    bool isImmobile() const;
    bool isMaintainElectricalAnnotationOrientation() const;
    bool grepHasImproperTags() const;
    bool shouldCheckSketchAccuracy() const { return false; }

    ElementId getOwnerInstanceId() const { return m_ownerInstanceId; }  // for types of in-place families
    void setOwnerInstanceId(ElementId id) { store(&FamilySymbol::m_ownerInstanceId, id); }
    bool isPreview() const { return m_preview; }
    void setIsPreview(bool preview) { store(&FamilySymbol::m_preview, preview); }
    FaceBasedHostNormal::Enum getFaceBasedHostNormal() const { return m_faceBasedHostNormal; }
    void setFaceBasedHostNormal(FaceBasedHostNormal::Enum normal) {
        store(&FamilySymbol::m_faceBasedHostNormal, normal);
    }
    bool isHostLayersFlippedY() const { return m_bHostLayersFlippedY; }
    void setHostLayersFlippedY(bool flipped) { store(&FamilySymbol::m_bHostLayersFlippedY, flipped); }
    bool getVisibilityIsOld() const { return m_visibilityIsOld; }
    void setVisibilityIsOld(bool old) { store(&FamilySymbol::m_visibilityIsOld, old); }
    bool isSymbolInvalid() const { return m_invalidSymbol; }
    // Set if the family can't be regenerated for this type; reset when that succeeds again.
    void setSymbolInvalid(bool invalid = true) { store(&FamilySymbol::m_invalidSymbol, invalid); }

    // In the same order as the family's dummy references.
    const OwnerArr<FamilyRef>& getFamilyRefs() const { return m_refs; }
    int getNumRefs() const { return m_refs.size(); }
    FamilyRef* getFamilyRef(int index) const;      // null if out of range
    void setFamilyRef(int index, FamilyRef* ref);  // takes ownership
    OwnerArr<FamilyRef>* getRefsForWrite();
    void clearFamilyRefs();

    void clearComputedData();                                                    // the descriptors of sub-instances
    const UndoItemList* getReplayItems() const { return m_oReplayItems.get(); }  // may be null
    UndoItemList* getReplayItemsFW() { return m_oReplayItems.get(); }
    void clearReplayItems();
    // Swaps the recorded changes of the content document, and their mapping of project ids to content ids. Neither is
    // stored, so the element isn't touched.
    void swapReplayItems(Owner<UndoItemList>* items, kvo::Map<ElementId, ElementId>* idMap);
    const kvo::Map<ElementId, ElementId>& getReplayIdMap() const { return m_replayIdMap; }
    // Project elements needed by the recorded changes.
    const kvo::Set<ElementId>& getReplayIds() const { return m_replayIds; }
    void setReplayIds(const kvo::Set<ElementId>& ids) { m_replayIds = ids; }

    bool isActive() const { return m_active; }  // inactive types keep their last geometry
    void setActive(bool active, ADocument* doc);
    bool canDeactivate() const;  // whether the type can be inactive while it has no instances
    void activateForAPI();

    // ---- Queries of the host and debug dump (FamilySymbol_Queries.cpp) -------------------------------------------
    int getCreateInstanceCommand(ADocument* doc, const Element* element, const CSExtraData* extra,
                                 Owner<SIMPrep>* preparation) const override;
    bool canCreateInstanceOfSymbolInFamily(const FamilyBase* family) const override;
    double getDefaultElevation() const override;
    double getWPBDefaultElevation() const;
    bool isDefaultElevationForced() const override;
    double getMinDepth() const override;
    double getMinWidth() const override;
    double getMinHeight() const override;
    RejectedViewRules getRejectedViewRules(const ElemRecAccess* record) const override;
    bool canRefViolateDesignOptionRules(const Element* referring) const override;
    bool hasControl(int commandId) const;  // a CoreId; whether instances show this control
    void dumpElem(ADumpContext& out, bool full) const override;
    bool dbgIsEquivalent(const FamilySymbol* other) const;

    // ---- Parameters (FamilySymbol_Parameters.cpp, FamilySymbol_ParamValues.cpp) ----------------------------------
    Err listParams(Arr<ElementId>* ids) const override;
    void listAllParams(Arr<ElementId>* ids) const override;
    const FamilyParams& getParams() const { return *m_pParams; }
    FamilyParams* getParamsForWrite();
    void setParams(const FamilyParams& params);  // merges the values and touches the type
    // Replaces the whole set. Without `all`, the values of instance parameters are kept.
    void assignParams(const FamilyParams& params, bool all);
    Err replaceFamParam(ElementId oldId, ElementId newId);
    void updateSlavesParams();  // copies the master's values and name
    void getPreviewTagsForParam(ElementId paramId, Arr<int>* tags) const;

    // ---- Thermal properties and structural sections (FamilySymbol_Engineering.cpp) -------------------------------
    bool hasThermalProperties() const;                            // windows, doors and curtain panels
    Owner<FamilyThermalProperties> getThermalProperties() const;  // null if none are set
    void setThermalProperties(const FamilyThermalProperties* properties);
    bool canHaveStructuralSection() const;
    Owner<StructuralSection> getStructuralSection();
    void setStructuralSection(const StructuralSection* section);

    // ---- Light sources, part types, annotation, connectors (FamilySymbol_Data.cpp) -------------------------------
    void initLightSrcData(const Arr<ElementId>& paramIds, OwnerArr<GRep>* graphics, const Arr<ParamStorage>& values);
    void getLightSrcData(const Arr<ElementId>** paramIds, const OwnerArr<GRep>** graphics,
                         const Arr<ParamStorage>** values) const;  // each may be null
    int getNumLightSources() const { return m_lightSrcGReps.size(); }
    const Arr<Trf>& getImposterLightTrfs() const { return m_imposterLightTrfs; }
    Arr<Trf>& getImposterLightTrfsFW() { return m_imposterLightTrfs; }
    PartType::Enum partType() const;  // -1 without a family
    const OwnerArr<TextNoteData>& getTextNotes() const { return m_textNoteData; }
    const OwnerArr<TagNoteData>& getTagNotes() const { return m_tagNoteData; }
    int hasParamDefValue() const { return m_hasParamDefValue; }
    void setTagNoteDataHasParamDefValue();
    Err getCommonTextBaseVec(double (*vector)[3]) const override;
    const Arr<ConnectorData>& getConnectorData() const;
    Err getCoarseScaleParams(ElementId* fillPatternId, unsigned* colour) const;
    bool getSideClosures(bool* first, bool* second) const;
    StructuralMaterialType::Enum structMaterial() const;
    HostObjAttr* getStructure() const { return nullptr; }

    // ---- Geometry of the regenerated type (FamilySymbol_Data.cpp) ------------------------------------------------
    Err move(const double* vector, Arr<Atom>* atoms) override;
    bool getBBox(XYZOut low, XYZOut high) const;  // false if it is empty
    const Outline& getOutline() const { return m_outline; }
    Outline& getOutlineForWrite();
    void getOrigin(XYZOut origin) const;
    void setOrigin(const XYZ& origin);
    const XYZ& getRotCenter() const { return m_rotCenter; }
    bool hasRotCenter() const { return m_hasRotCenter; }
    bool hasNothingVisible() const { return m_bHasNothingVisible; }
    bool isMirrored() const { return m_mirrored; }
    static void getMirrorTrf(Trf* trf);  // between a type and its mirror image
    void correctTrfForProfileGRep(Trf* trf) const;

    static constexpr int kNumRefFaces = 9;  // left, centre, right; front, centre, back; bottom, centre, top
    void createRefFaces(GeomGenerator* generator);
    int getNumRefFaces() const { return m_refFaces.size(); }
    const Face* getRefFace(int position) const;  // null if there is none
    int getRefFaceId(int position) const;        // -1 if there is none
    bool isRefFaceVisible(int geomId) const;
    int getIdxOfFirstCoreLayerRefFace() const { return m_idxOfFirstCoreLayerRefFace; }
    int getGeomTagOfDummyCurveRef() const { return m_geomTagOfDummyCurveRef; }
    void setGeomTagOfDummyCurveRef(int tag) { store(&FamilySymbol::m_geomTagOfDummyCurveRef, tag); }
    void setCutPlaneHeight(int plan, double height);  // 0: for floor plans, 1: for ceiling plans
    void getTempDimRefs(Arr<GeomRef>* refs) const;

    const GeomRef& getHandle(int index, Plane* plane, bool* isReference, bool* alongCurve) const {
        return m_handleMgr.getHandle(index, plane, isReference, alongCurve);
    }
    Err getHandleDim(int dim, ElementId* paramId, int* first, int* second, double* dir) const {
        return m_handleMgr.getHandleDim(dim, paramId, first, second, dir);
    }
    void getHandleDims(int handle, const Arr<int>** dims) const { m_handleMgr.getHandleDims(handle, dims); }
    int findHandle(const GeomRef& ref, const Arr<int>** dims) const { return m_handleMgr.findHandle(ref, dims); }
    int getNumHandles() const { return m_handleMgr.getNumHandles(); }
    void clearHandles();
    const kvo::Set<GeomRef>& getFlippedGeomRefHandles() const { return m_flippedGeomRefHandlesSet; }
    kvo::Set<GeomRef>& getFlippedGeomRefHandlesForWrite();
    int getGeomRefHandleFlip(const GeomRef& ref) const { return m_flippedGeomRefHandlesSet.contains(ref) ? -1 : 1; }
    bool shouldResetGeomRefHandles() const { return m_resetGeomRefHandles; }
    void markToResetGeomRefHandles() { store(&FamilySymbol::m_resetGeomRefHandles, true); }
    void doneResetGeomRefHandles() { store(&FamilySymbol::m_resetGeomRefHandles, false); }

    const Matrix& getMoveRestrictions() const { return *m_pMoveRestrictions; }  // rows: blocked directions of instances
    void getMoveRestrictionsWithIds(Matrix* basis, const PickPredicate& accepts) const;
    void addMoveRestrictionsParents(kvo::Set<ElementId>* ids) const;
    const FamMoveRestrictions* getFamMoveRestrictions() const { return m_oFamMoveRestrictions.get(); }  // may be null
    FamMoveRestrictions* getFamMoveRestrictionsForWrite();
    bool canRecomputeMoveRestrictions() const;
    DirFlags getMoveDirFlags(int geomTag) const;
    bool hasFlipXControl() const;
    bool hasFlipYControl() const;
    bool allowMirrorOrRotateZforInstance() const override;

    int getNumWallClosurePlanes() const { return m_closurePlanes.size(); }
    const Plane* getWallClosurePlane(int index) const { return m_closurePlanes[index]; }
    void getWallClosurePlane(Plane* plane) const;  // the first one, otherwise the XZ plane
    Err getViewGraphicsPlane(ViewType::Enum viewType, Plane* plane) const;
    int numProfileLoops() const { return m_arrProfileLoops.size(); }
    const CurveLoop& getProfileLoop(int index) const { return *m_arrProfileLoops[index]; }
    OwnerArr<CurveLoop>& getProfileLoopsFW();
    const kvo::Set<GeomRef>& getStrongRefs() const { return m_strongRefs; }
    bool isStrongRef(const GeomRef& ref) const { return m_strongRefs.contains(ref); }
    Err getBendingData(GLine* line, const GCurve** curve, Trf* trf) const;
    const kvo::Map<int, FamSubInstDescriptor>& getSubInstData() const { return m_subInstData; }

    // ---- Graphics (FamilySymbol_Graphics.cpp) --------------------------------------------------------------------
    GRep* generateGRep(const DBView* view, bool* visible) override;
    PatternHelper* getOrCreatePatternHelper() override;
    // Everything displayed by the type except its solids.
    void getAllNonBRepGeomPtrs(Arr<const GNode*>* nodes) const;
    const kvo::Set<ElementId>& getNonBRepGeomIds() const;  // elements that it refers to
    const OwnerArr<ControlIcon>& getControlIcons() const { return m_controlIcons; }
    OwnerArr<ControlIcon>& getControlIconsForWrite();
    const OwnerArr<GNode>& getGenericNonBRepGeomPtrs() const { return m_nonBRepGeomPtrs; }
    OwnerArr<GNode>* getGenericNonBRepGeomPtrsForWrite();
    const OwnerArr<GNode>& getNotRotatedNodes() const { return m_notRotatedNodes; }
    int getNumPretaggingGNodes() const { return m_pretaggingGNodes.size(); }
    const GNode* getPretaggingGNode(int index) const { return m_pretaggingGNodes[index]; }
    const XYZ& getPretaggingTranslation(int index) const { return m_pretaggingTranslations[index]; }
    void attachPretaggedGNodeToGGroup(int index, const Trf& trf, GGroup* group) const;
    const GRep* generateFamilySymbolModelGRep();  // completes the family's graphics; null for inactive types
    void invalidateNonBRepGeomIdsCache() { m_areNonBRepGeomIdsKnown = false; }
    void invalidateCaches() { invalidateNonBRepGeomIdsCache(); }

    // ---- Complex cuts, materials, references into the geometry ----------------------------------------------------
    int getNumComplexCuts() const { return m_complexCutGeoms.size(); }
    // Each output may be null.
    void getComplexCutInfo(int index, int* refIdx, const Geometry** geometry, const Geometry** dummyHost,
                           const kvo::Set<int>** cutFaceTags, Arr<int>* insertionFaceTags) const;
    void setComplexCutReferenceIdx(int index, int refIdx);
    bool hasUnattachedCuttingVoids(Arr<const Geometry*>* voids) const;
    Err convertFaceGrefToFam(const GeomRef& ref, GeomRef* famRef) const;
    ElementId getMaterialIdForGeomTag(int geomTag) const;
    const kvo::Map<int, ElementId>& getGeomTag2MaterialIdMap() const { return m_geomTag2MaterialId; }

    // ---- Masters and slaves (FamilySymbol_Slaves.cpp) ------------------------------------------------------------
    ElementId getMasterId() const { return m_masterId; }  // as stored: -1 for a master
    ElementId getMasterSymbolId() const { return m_masterId.isValid() ? m_masterId : getId(); }
    FamilySymbol* getMasterSymbol();  // returns `this` for a master
    const FamilySymbol* getMasterSymbol() const { return const_cast<FamilySymbol*>(this)->getMasterSymbol(); }
    bool isASlave() const override { return getMasterSymbolId() != getId(); }
    void getAllMasterIdsImpl(kvo::Set<ElementId>* ids) const override;
    void getSlaveIds(Arr<ElementId>* ids) const;  // ascending; empty for a slave
    // Null for a slave. If the set isn't cached, it is stored in `found`.
    const kvo::Set<ElementId>* getSlaveIds(Owner<kvo::Set<ElementId>>& found) const;
    void dumpSlaves(ADumpContext& out) const;
    virtual FamilySymbol* createFamilySymbol(const Family* family, ElementId masterId, bool mirrored,
                                             bool hostLayersFlippedY) const;
    // Whether an instance with these references, values and orientation can use the type unchanged.
    bool isAppropriate(const OwnerArr<FamilyRef>& refs, const FamilyParams& params, bool mirrored,
                       bool hostLayersFlippedY, bool compareRefs, bool* orientationOk = nullptr,
                       bool* stretchable = nullptr) const;
    // Adapts the type if possible, and then takes ownership of the references.
    bool becomeAppropriate(OwnerArr<FamilyRef>& refs, const FamilyParams& params, bool mirrored,
                           bool hostLayersFlippedY);
    // The type to be used by such an instance. If `doc` is null, no type is created or changed.
    ElementId getAppropriateSymbolId(OwnerArr<FamilyRef>& refs, const FamilyParams& params, bool mirrored,
                                     bool hostLayersFlippedY, ADocument* doc, const Atom* atom);
    ElementId getOrCreateMirroredSymbol(ADocument* doc, OwnerArr<FamilyRef>& refs, bool hostLayersFlippedY);

    ElementId getSlaveTrackerId() const { return m_slaveTrackerId; }
    ElementId getSlaveTrackerId_() const { return m_slaveTrackerId; }
    const SlaveTrackerCell* getSlaveTrackerCell() const;  // null if there is none
    SlaveTrackerCell* getSlaveTrackerCellFW();
    bool needsFamilySlaveTracker() const;
    // Returns the id of the new tracker; -1 if none was needed.
    ElementId attachFamilySlaveTrackerIfNeeded(ADocument* doc);
    ElementId getPartitionSurrogateId() const { return m_partitionSurrogateId; }
    void setPartitionSurrogateId(ElementId id) { store(&FamilySymbol::m_partitionSurrogateId, id); }
    void quietlyWipePartitionSurrogateAndSlaveTrackerIds();  // for a detached copy

    // ---- Copies (FamilySymbol_Copies.cpp) ------------------------------------------------------------------------
    ElementType* createIdenticalSymbol(ADocument* doc) const override;
    void copyOverHistoryTablesFromMaster(const ControlledConstDocAccess& doc);
    const ArrMembHistTable* getArrMembHistTable() const { return m_oArrMembHistTable.get(); }  // may be null
    ArrMembHistTable* getOrCreateArrMembHistTableFW();

    // ---- Helpers for the host's larger operations, each in the source file of its class (FamilySymbolPasteHelper.cpp)
    RegenHelper* getRegenHelper() override;
    const RegenHelper* getRegenHelper() const override;
    PasteHelper* getPasteHelper() override;
    const PasteHelper* getPasteHelper() const override;
    PartitionHelper* getPartitionHelper() override;
    const PartitionHelper* getPartitionHelper() const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    int getDebugInternalFamilyHelperState() const override { return m_familyHelper ? 1 : 0; }

    // ---- Regeneration (FamilySymbol_Regen.cpp) -------------------------------------------------------------------
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    Err finishOrGetParents(Arr<Atom>* parents) override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void markTouchedAfterParamChange();  // touches the type
    Atom getFirstGStepAtom() const;      // atoms of the first and last step that create solids
    Atom getLastGStepAtom() const;
    GeomStep* getFamSymBaseGStep() const;  // the step that regenerates the family; null if there is none
    virtual void addParentAtoms(Arr<Atom>* parents) const;
    virtual void addOrderAtoms(Arr<Atom>* atoms, bool skipOwnerInstance) const;
    // One atom per type parameter; trivial parameters don't affect geometry.
    void getFamilyParametersAtoms(bool includeTrivial, Arr<Atom>* atoms) const;
    const OwnerArr<FamSymRegenData>& getAllFamSymRegenData() const { return m_arrFamSymRegenData; }
    void getFamSymRegenDataImpl(const ARuntimeClass* dataClass, Arr<const FamSymRegenData*>* data) const;
    // The last object of this class; null if there is none.
    const FamSymRegenData* getUniqueFamSymRegenDataImpl(const ARuntimeClass* dataClass) const;
    static void extractSetOfInPlaceTotalParentIds(const FamilyBase* family, kvo::Set<ElementId>* ids);
    void initSetOfInPlaceTotalParentIds(const kvo::Set<ElementId>& ids);
    void addSetOfInPlaceTotalParentIds(kvo::Set<ElementId>* ids) const;

    // ---- A single run: preparation, execution with its data, completion (FamilySymbol_RegenPrep.cpp,
    // _RegenFinish.cpp)
    // Without a step, only the changes of the content document are recorded. `didPostError` and `shouldAbort`
    // correspond to the result's status, for a run that couldn't start.
    virtual Err regenPrep(GeomGenerator* step, unsigned* version, bool* didPostError, bool* shouldAbort,
                          FailureDefinitionId* failure, BoolCallback* callback, const kvo::Set<Atom>* changed,
                          Owner<FamSymParExecData>* data);
    void regenFinish(GeomGenerator* step, const FamSymParExecData* data, FamSymParExecResult* result);
    virtual bool shouldDumpOnFailure(AString* path) const;
    virtual Err dumpFamily(const AString& path) const;
    void mirror();  // mirrors the type's geometry

    // ---- Stretching: types along a line can be derived from each other (FamSymStretching.cpp) ---------------------
    Err getSymStretchLine(GLine* line) const;  // Err_NotApplicable if there is none
    // Err_Success: the type was created; Err_NotApplicable: its family must be regenerated.
    Err regenerateByStretchingIfPossible(GLine* line, const kvo::Set<Atom>* changed, bool* mayBeStretchable,
                                         const FamilySymbol** prototype, bool* stretchingFailed);
    Err generateStretchDescriptor(const GLine& line, Owner<FamSymStretchDescriptor>& descriptor) const;
    Err regenerateFromStretchDescriptor(const GLine& line, const GLine& prototypeLine, const FamilySymbol* prototype);
    bool getMayBeStretchable() const { return m_bMayBeStretchable; }
    void setMayBeStretchable(bool may) { store(&FamilySymbol::m_bMayBeStretchable, may); }
    bool getConfirmedStretchable() const { return m_bConfirmedStretchable; }
    void setConfirmedStretchable(bool confirmed) { store(&FamilySymbol::m_bConfirmedStretchable, confirmed); }
    bool cantBeStretched() const { return m_bCantBeStretched; }
    void setCantBeStretched(bool cant) { m_bCantBeStretched = cant; }  // doesn't touch the element
    bool ignoreForStretching() const { return m_preview; }
    unsigned getStretchCount() const { return m_stretchCount; }
    void setStretchCount(unsigned count) { store(&FamilySymbol::m_stretchCount, count); }
    ElementId getStretchPrototypeId() const { return m_stretchPrototypeId; }
    void setStretchPrototypeId(ElementId id) { store(&FamilySymbol::m_stretchPrototypeId, id); }

    // ---- Deletion (FamilySymbol_Deletion.cpp) --------------------------------------------------------------------
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void getChildrenToDeleteWithThisSymbol(const ADocument* doc, kvo::Set<ElementId>* ids) const;
    virtual Owner<FailureMessage> getFailureMessageToRemoveOutsideRefs(const kvo::Set<ElementId>& ids,
                                                                       bool error) const;

    // ---- Named references of the family in the type's geometry (FamilyReferenceIdxMgr.cpp) -----------------------
    int getRefGeomTagFromIndex(int refIndex) const;  // -1 if there is none
    int getRefIndexFromGeomTag(int geomTag) const;

protected:
    FamilySymbol();  // for reading a document

    bool isParameterModifiableImpl(ElementId paramId) const override;
    bool isValidParameterValueImpl(ElementId paramId, const ParameterValue* value,
                                   Owner<FailureMessage>* failure) const override;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;
    void sortParams_(Arr<ElementId>* ids) const override;
    Err getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const override;
    void getAtomsMappedToParameters_(kvo::Map<ElementId, Arr<Atom>>* map) const override;
    Err makeConsistentGivenSet(ADocument* doc, const kvo::Set<ElementId>& ids) override;
    bool isSimilarTypeImpl(const ElemRecAccess& other) const override;
    bool canBeCopied_() const override;
    bool isValidDefaultFamilyType_(ElementId categoryId) const override;
    bool existingElemIsValidInDocumentProtectedVirtual() const override;
    GRep* createBaseGRep_() const override;
    void fieldsReplaced_() override;
    void getGeomTableRoots_(std::vector<const GNode*>* roots) const override;

private:
    friend struct FamilySymbolUpgrades;
    friend class FamSymFinish;  // stores the result of the family's regeneration

    struct TypeSearch;
    bool wouldFit(const OwnerArr<FamilyRef>& refs, const FamilyParams& params, bool mirrored, bool hostLayersFlippedY,
                  bool compareRefs, bool* orientationOk, bool* stretchable) const;
    ElementId createSlave(OwnerArr<FamilyRef>& refs, const FamilyParams& params, bool mirrored, bool hostLayersFlippedY,
                          const FamilySymbol* prototype, ADocument* doc);
    void scheduleSlaveUpdate();
    void checkNewNames(ADocument* doc) const;
    void addRefParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                       kvo::Set<ElementId>* referenced) const;
    void addNamedElements(DeletionParentsArgs* args, kvo::Set<ElementId>* ids) const;
    void dropRef(int index);
    void removeComplexCut(int index);
    bool updateTextsForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted);
    void updateGraphicsForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted);
    void updateLightsForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted);
    bool updateNestedForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted);
    void addCategoryParams(ElementId categoryId);
    bool isValidThermalProperty() const;
    Owner<ParameterValue> getComputedParameterValue(ElementId paramId) const;
    AString readPhotometricFile(const AString& path);
    void setAnalyticConstruction(const AString& name);

    template <class T>
    void store(T FamilySymbol::*member, const T& value) {
        if (this->*member == value)
            return;
        preTouch();
        this->*member = value;
    }

    Owner<FamilyParams> m_pParams;  // never null
    OwnerArr<ControlIcon> m_controlIcons;
    Arr<int> m_controlIconTags;  // in the order of the icons
    OwnerArr<TextNoteData> m_textNoteData;
    OwnerArr<TagNoteData> m_tagNoteData;
    OwnerArr<FamilyRef> m_refs;
    OwnerArr<Face> m_refFaces;  // kNumRefFaces entries, some possibly null, followed by those of other planes
    FamSymHandleMgr m_handleMgr;
    Owner<Matrix> m_pMoveRestrictions;  // never null
    OwnerArr<Plane> m_closurePlanes;
    Arr<GTagDirFlagsPair> m_gTagDirFlagsPairs;
    OwnerArr<GNode> m_nonBRepGeomPtrs;
    Owner<ArrMembHistTable> m_oArrMembHistTable;
    Outline m_outline;
    XYZ m_origin;
    XYZ m_rotCenter;  // valid if m_hasRotCenter
    double m_cutPlaneHeights[2] = {0.0, 0.0};
    ElementId m_familyId;
    ElementId m_masterId;
    ElementId m_slaveTrackerId;
    ElementId m_partitionSurrogateId;
    ElementId m_ownerInstanceId;
    ElementId m_stretchPrototypeId;
    unsigned m_stretchCount = 0;
    int m_geomTagOfDummyCurveRef = -1;
    int m_idxOfFirstCoreLayerRefFace = -1;
    int m_hasParamDefValue = -1;
    FaceBasedHostNormal::Enum m_faceBasedHostNormal = FaceBasedHostNormal::Default;
    bool m_mirrored = false;
    bool m_bHostLayersFlippedY = false;
    bool m_active = true;
    bool m_preview = false;
    bool m_hasRotCenter = false;
    bool m_visibilityIsOld = false;
    bool m_bMayBeStretchable = false;
    bool m_bConfirmedStretchable = false;
    bool m_bHasNothingVisible = false;
    bool m_bCantBeStretched = false;
    bool m_invalidSymbol = false;
    bool m_resetGeomRefHandles = false;
    Arr<ElementId> m_labelParamTagInfo;  // the parameter of each label
    // These five arrays have one entry per complex cut.
    Arr<int> m_complexCutRefIds;
    OwnerArr<Geometry> m_complexCutGeoms;
    OwnerArr<Geometry> m_dummyHostGeoms;
    OwnerArr<IntSetWrapper> m_dummyHostCutFaceTags;
    Arr<std::pair<int, int>> m_dummyHostInsertionFaceTags;
    kvo::SlowCompactSet<GeomRef> m_strongRefs;
    kvo::Set<ElementId> m_setOfInPlaceTotalParentIds;
    OwnerArr<GNode> m_notRotatedNodes;
    Arr<ElementId> m_lightSrcParamIds;
    OwnerArr<GRep> m_lightSrcGReps;
    Arr<ParamStorage> m_lightSrcValues;
    OwnerArr<CurveLoop> m_arrProfileLoops;
    OwnerArr<GNode> m_pretaggingGNodes;
    Arr<XYZ> m_pretaggingTranslations;  // in the order of the nodes
    Arr<ConnectorData> m_arrConnectorData;
    OwnerArr<FamSymRegenData> m_arrFamSymRegenData;
    kvo::Set<GeomRef> m_flippedGeomRefHandlesSet;
    kvo::Map<int, FamSubInstDescriptor> m_subInstData;
    Arr<Trf> m_imposterLightTrfs;
    Owner<FamMoveRestrictions> m_oFamMoveRestrictions;
    kvo::Map<int, ElementId> m_geomTag2MaterialId;

    // Not stored
    std::shared_ptr<FamilyHelper> m_familyHelper;  // created on demand, where its class is known
    Owner<UndoItemList> m_oReplayItems;            // replayed by incremental regeneration
    kvo::Set<ElementId> m_replayIds;
    kvo::Map<ElementId, ElementId> m_replayIdMap;
    mutable kvo::Set<ElementId> m_nonBRepGeomIds;
    mutable bool m_areNonBRepGeomIdsKnown = false;
    bool m_hasNewName = false;  // not yet compared with other types
};
