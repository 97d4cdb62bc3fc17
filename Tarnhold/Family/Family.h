// A family: a parametric component that is created once and placed many times. In a family document, it owns the
// content: planes, dimensions, solids and nested instances. In a project it is a loaded family; its types are
// FamilySymbol elements, and its placed components are FamilyInstance elements.
//
// The operations are in groups, each with its own source file: Family_<Group>.cpp.
#pragma once

#include "Family/FamRef.h"
#include "Family/FamilyEnumerations.h"
#include "Ostrel/AString.h"
#include "Ostrel/TemporaryValueSetter.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

#include <memory>

class BoolCallback;
class CurveSegInPlaneRef;
class ElemRecIterTest;
class ElementEvaluator;
class FamDimConstrMgr;
class FamMoveRestrictions;
class FamilyParams;
class FamilyReferenceIdxMgr;
class FamilySymbol;
class GRep;
class RegenHelper;
class RegenStepRepository;
class StdMessage;
struct ElementIdIntPair;

class Family : public FamilyBase {
    A_CLASS(Family)
public:
    explicit Family(ADocument* doc);
    ~Family() override;

    // ---- The element: elevations, host type, allowed content (Family.cpp) ---------------------------------------
    double getFixedElevation() const { return m_fixedElevation; }
    void setFixedElevation(double elevation) { m_fixedElevation = elevation; }  // doesn't touch the element
    bool isElevationFixed() const { return m_elevationFixed; }
    void setElevationFixed(bool fixed);
    bool isUserCreated() const override { return m_isUserCreated; }
    void setIsUserCreated(bool userCreated);
    double getInplaceFamElevation() const override;
    void setInplaceFamElevation(double elevation) override;
    bool isCreated2011FaceBasedFamily() const { return m_setCreated2011FaceBasedFamily; }
    void setCreated2011FaceBasedFamily() { m_setCreated2011FaceBasedFamily = true; }  // doesn't touch the element

    FamHost::FamilyHosts getHostType(int index) const;  // index 0 is the family's host type
    bool hasGenericHost() const override;
    ElementId getGenericHostId() const override;
    bool isStandAlone() const;
    bool mayHaveFreeHost() const override;
    // Whether plans cut each instance individually. In other cuttable families, the types contain the cut graphics.
    bool isCuttableInInst() const;
    bool isAdaptiveComponent(bool* out) const override;
    bool hasLargeSketches() const override;
    void checkForLargeSketchesAndWarn() override;
    bool canCreateInstanceInFamily(const Element* element) const override;

    GRep* generateGRep(const DBView* view, bool* visible) override;
    void copyDataFromOwnerFam(const FamilyBase* other) override;
    void dumpElem(ADumpContext& out, bool full) const override;
    // Moves the content of an in-place family, except for what already follows one of the elements in `alsoMoved`.
    void transformContents(const Trf& trf, const kvo::Set<ElementId>& alsoMoved = {});

    // ---- Public entry points and their implementations (Family_EntryPoints.cpp) ------------------------
    bool canHaveStructuralSection() const;
    ElementId getFamilyCategoryIdForAPI() const;
    FamilyPlacementType::Enum getFamilyPlacementType() const;
    kvo::Set<ElementId> getFamilySymbolIds() const;
    kvo::Set<ElementId> getFamilyTypeParameterValues(const ElementId& parameterId) const;
    bool getIsParametric() const;
    bool getIsUserCreated() const;
    AString getStructuralCodeNameForAPI() const;
    AString getStructuralFamilyNameKeyForAPI() const;
    StructuralMaterialType::Enum getStructuralMaterialTypeForAPI() const;
    StructuralSectionShape::Enum getStructuralSectionShapeForAPI() const;
    bool isAppropriateCategoryId(const ElementId& categoryId) const;
    bool isEditableForAPI() const;
    bool isInPlaceForAPI() const;
    bool isOwnerFamilyForAPI() const;
    bool isValidFamilyTypeParameter(const ElementId& parameterId) const;
    void setFamilyCategoryIdForAPI(ElementId categoryId);
    void setStructuralCodeNameForAPI(AString name);
    void setStructuralFamilyNameKeyForAPI(AString key);
    void setStructuralSectionShapeForAPI(StructuralSectionShape::Enum shape);
    bool HasLargeSketches() const;

    bool canHaveStructuralSection_() const;
    ElementId getFamilyCategoryIdForAPI_() const;
    FamilyPlacementType::Enum getFamilyPlacementType_() const;
    kvo::Set<ElementId> getFamilySymbolIds_() const;
    kvo::Set<ElementId> getFamilyTypeParameterValues_(const ElementId& parameterId) const;
    bool getIsParametric_() const;
    bool getIsUserCreated_() const { return m_isUserCreated; }
    AString getStructuralCodeNameForAPI_() const;
    AString getStructuralFamilyNameKeyForAPI_() const;
    StructuralMaterialType::Enum getStructuralMaterialTypeForAPI_() const;
    StructuralSectionShape::Enum getStructuralSectionShapeForAPI_() const;
    bool isAppropriateCategoryId_(const ElementId& categoryId) const;
    bool isEditableForAPI_() const;
    bool isInPlaceForAPI_() const;
    bool isOwnerFamilyForAPI_() const;
    bool isValidFamilyTypeParameter_(const ElementId& parameterId) const;
    void setFamilyCategoryIdForAPI_(ElementId categoryId);
    void setStructuralCodeNameForAPI_(AString name);
    void setStructuralFamilyNameKeyForAPI_(AString key);
    void setStructuralSectionShapeForAPI_(StructuralSectionShape::Enum shape);
    bool HasLargeSketches_() const { return hasLargeSketches(); }

    // ---- Regeneration of the family document with a set of values (FamilyRegenRun.cpp) --------------------------
    // Regenerates for one type; called for the family of a content document. With `touchChangedOnly`, only changed
    // values are touched.
    static Err regen(ADocument* doc, ElementId familyId, const FamilyParams& params, const OwnerArr<FamilyRef>& refs,
                     FamMoveRestrictions* restrictions, kvo::Set<GeomRef>* flippedRefs, BoolCallback* timeout,
                     bool touchChangedOnly);
    static Err doFamilyRegen(ADocument* doc, ElementId familyId, const FamilyParams* params,
                             const ElemRecIterTest* test, const OwnerArr<const CurveSegInPlaneRef>* fixedCurves);
    // Stores the values in the family, regenerates and redraws.
    static Err applyParams(ADocument* doc, ElementId familyId, const FamilyParams& params, const ElemRecIterTest* test,
                           const OwnerArr<const CurveSegInPlaneRef>* fixedCurves);
    Err applyDefaultParams() override {
        return applyParams(getDocument(), getId(), *getDefaultParams(), nullptr, nullptr);
    }
    bool inFamilyRegen() const { return m_inFamilyRegen; }
    TemporaryValueSetter2<Family, bool> setInFamilyRegen(bool value) { return {this, &Family::m_inFamilyRegen, value}; }
    FamRegenLeniency::Enum getRegenLeniency() const { return m_regenLeniency; }
    bool useIncrementalRegen() const;

    // ---- Steps and atoms (Family_Steps.cpp) ---------------------------------------------------------------------
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    RegenHelper* getRegenHelper() override;
    const RegenHelper* getRegenHelper() const override;
    void getConstrainedElements(Arr<ElementId>* ids) const;
    bool getConstraintStepsGuessed(const Atom& atom, RegenStepRepository* repository);
    void getSymbolParentAtoms(Arr<Atom>* atoms) const;  // dependencies of an in-place family's types

    // ---- Types and default dimensions (Family_Types.cpp) --------------------------------------------------------
    FamilySymbol* createSymbol() const;      // not added to a document yet
    FamilySymbol* createNewDefaultSymbol();  // added to the document, with the values of the type added last
    void getDefaultSymbolName(AString* name, ADocument* doc) const;
    void collectExistingMasterIds(Arr<ElementId>* masters, Arr<ElementId>* slaves,
                                  kvo::Map<AString, ElementId>* mastersByName) const;
    static void collectExistingMasterIds(const ControlledConstDocAccess& doc, ElementId familyId,
                                         Arr<ElementId>* masters, Arr<ElementId>* slaves,
                                         kvo::Map<AString, ElementId>* mastersByName);
    double getDefaultColumnHeight() const { return m_defaultColumnHeight; }
    double getDefaultHostThickness() const { return m_defaultHostThickness; }
    double getDefaultHeightAboveLevel() const { return m_defaultHeightAboveLevel; }
    void computeAndSetDefaultColumnHeight(const Family* source);
    void computeAndSetDefaultHostThicknessAndHeightAboveLevel(const Family* source);

    // ---- Parameters (Family_Parameters.cpp, Family_ParamSets.cpp) -----------------------------------------------
    Err replaceParam(ElementId oldId, ElementId newId) override;
    Err synchronizeParamValuesUp();    // from the owner type to the in-place family, when editing begins
    Err synchronizeParamValuesDown();  // from the family to the owner type, when editing ends
    Err updateFamilyContentsForChangedParametricity() override;
    Err listParams(Arr<ElementId>* ids) const override;

    // ---- Dummy references: placeholders for what instances attach to (Family_DummyRefs.cpp) ----------------------
    int getNumDummyRefs() const;
    FamilyRef* getDummyRef(int index) const;   // null if out of range
    ElementId getDummyRefId(int index) const;  // index 0 is the sample host; must be in range
    void getDummyRefIds(Arr<ElementId>* ids) const;
    bool isDummyRefId(ElementId id) const override;
    int getDummyRefIdx(ElementId id) const override;
    int getNumDummyRefTypeIds() const { return m_refTypeIds.size(); }
    int getDummyRefTypeId(int index) const;
    ElementId getDummysCounterpart(ElementId id) const override;
    void addDummyRefId(ElementId elemId, ElementId counterpartId);
    void addDummyRefTypeId(int typeId);
    void setDummyRef(int index, FamilyRef* ref);
    void clearDummyRefs();
    void updateDummyRefId(ElementId id);
    void updateDummyRefIds(const Arr<ElementId>& ids);
    void updateDummyRefTypeId(int typeId);
    void QuilletProto_removeDummyRefId(ElementId id);
    void computeAndSetHasAnyDummyRefs(const Family* from);
    void updateDummyRefs() {}  // part of the consistency pass; there is nothing to repair

    // ---- Relations between the content and elements outside (Family_Outside.cpp) --------------------------------
    void updateRefs(const OwnerArr<FamilyRef>& refs);  // applies a type's references to the dummy references
    void computeOutOfFamilyRefs() override;
    const kvo::Set<ElementId>& getOutOfFamilyRefs() const override { return m_outOfFamilyRefs; }
    void initOutOfFamilyHostsForWorkplaneViewer();
    const kvo::Set<ElementId>& getHostIdsForWorkplaneViewer() const { return m_outOfFamilyHostIds; }
    const kvo::Set<GeomRef>& getHostGrefsForWorkplaneViewer() const { return m_outOfFamilyHostGrefs; }
    const FamilyReferenceIdxMgr* getFamilyReferenceIdxMgr() const { return m_oFamilyReferenceIdxMgr.get(); }
    Owner<FamilyReferenceIdxMgr> computeFamilyReferenceIdxMgr() const;
    void computeAndSetFamilyReferenceIdxMgr(const Family* from);
    Err getDefaultStretchLine(GLine* line) const;
    Owner<GLine> computeDefaultStretchLine() const;
    void computeAndSetDefaultStretchLine(const Family* from);
    bool shouldHaveGeomRefHandles() const override;
    void setFamGeomRefHandles() override;
    void removeReferencesForIPF(const kvo::Closure1<ElementId, bool>& shouldRemove) override;

    // ---- Dimensions and the parameters that label them (Family_Dimensions.cpp) ----------------------------------
    void updateFamilyFromDim(Element* changed, int segment, bool onlySoleUse, bool allTypes) override;
    void updateDimsFromFamily() override;
    void updateReportingParamFromDim(Owner<FamilyParams>* params);
    bool canLabelDimWithReprotingParameter(ElementId dimensionId, ElementId paramId, StdMessage* message,
                                           InvalidReportingStateChange::Enum* reason) const override;
    bool dimRefsAreAllToHostElem(ElementId dimensionId) const override;
    bool ownDimAndAllReferredElems(ElementId dimensionId) const override;
    bool computeHasLabeledDimensions() const;
    void getRefsForAutodim(const ADocument& doc, Arr<GeomRef>* refs) const override;
    bool dimOverconstrainsFamRefPlanes(ElementId dimensionId) override;
    bool allowSkeletonReference(const GeomRef& ref) const override;
    bool isGeomRefFixedForDimDriver(const GeomRef& ref) const override;
    bool findEquivalentSketchRef(const GeomRef& ref, const XYZ& direction, GeomRef* equivalent,
                                 ElementId* sketchId) const override;
    void addDatumPlaneOffset(ElementId planeId, double offset, const Trf& trf);  // a plane's movement, from the solver
    Err getAndClearDatumPlaneOffset(ElementId planeId, double* offset, Trf* trf, bool clear);

    // ---- Dimension driver (Family_DimensionDriver.cpp) ----------------------------------------------------------
    Err autodimFamSketches(bool all, kvo::Set<ElementId>* sketchIds, bool keepExisting, bool preferJoinedCurveEnds,
                           bool acceptOnly, ElementId* failedSketchId) override;
    bool areDrivenDimsEnabled() const override;
    void preRegenUpdateDrivenDims() override;
    void postRegenUpdateDrivenDims() override;
    bool isDimDriven(ElementEvaluator& evaluator, ElementId dimensionId, bool* allDriven) const override;
    bool dimCanBeDriven(ElementId dimensionId, Arr<Atom>* parents) const override;
    bool isInDimDriver(ElementId id) const override;
    bool isDimSegPropagatedByDriving(ElementId dimensionId, int segment) const override;
    Err evalDrivenDimSeg(ElementId dimensionId, int segment, double* value, const kvo::Set<Atom>* regenerating,
                         bool* failed) const override;
    bool updateDrivenDimension(ElementEvaluator& evaluator, ElementId dimensionId, const kvo::Set<Atom>* regenerating,
                               bool* failed) const override;
    bool areElemParamsDriven(ElementId id, kvo::Set<ElementId>* paramIds, kvo::Set<ElementIdIntPair>* dimParams,
                             Arr<Atom>* parents) const override;
    Err updateDrivenElemParams(ElementId id, const kvo::Set<Atom>& regenerating, bool* changed) const override;
    void getAllDimDriverIds(kvo::Set<ElementId>* ids, bool withSketches) const override;
    void removeIdsFromDimDriver(const kvo::Set<ElementId>& ids) override;
    Err updateForLooseLabeledDimensions(bool preferJoinedCurveEnds, bool acceptOnly) override;
    void purgeDrivenDimDataInLoadedFamily() override;
    void markMovedSketchesForAutodim(ADocument* doc, const Arr<ElementId>& movedIds) override;

    bool canRedoFamDimDriver() const;
    bool canUpdateFamDimDriver() const;
    Err redoFamDrivenDims(bool* changed);
    Err updateFamDimDriver(const kvo::Set<Atom>& regenerated);
    void dumpFamDimDriver(ADumpContext& out) const;
    bool isDimSegDriven(ElementId dimensionId, int segment) const;
    void getDimDriverRedoParents(Arr<Atom>* parents) const;
    void getDimDriverUpdateParents(ElementEvaluator& evaluator, Arr<Atom>* parents) const;
    void getDrivenDimSet(kvo::Set<ElementId>* ids) const;
    void getDrivenElemSet(kvo::Set<ElementId>* ids) const;
    void getDriverEvalParents(Arr<Atom>* parents) const;
    Atom getUpdateDimDriverAtom() const;
    bool propagateToUpdateFamDrivenDimsStep(const Atom& atom, RegenStepRepository* repository);
    FamDimConstrMgr* getFamDimConstrMgr() const { return m_oFamDimConstrMgr.get(); }
    FamDimConstrMgr* getFamDimConstrMgrForWrite();
    bool allowDimDriverUpdate() const { return m_allowDimDriverUpdate; }

    // ---- Copying and partitions (FamilyPasteHelper.cpp, FamilyFamilyHelper.cpp, FamilyPartitionHelper.cpp)
    PasteHelper* getPasteHelper() override;
    const PasteHelper* getPasteHelper() const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    int getDebugInternalFamilyHelperState() const override { return m_familyHelper ? 1 : 0; }
    PartitionHelper* getPartitionHelper() override;
    const PartitionHelper* getPartitionHelper() const override;
    void onSetName(const AString& name) override;
    // An in-place family is copied with its members.
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;
    bool alwaysCopyWithInplaceFamily(ElementId memberId) const override;
    void getMoveRestrictionsWithIds(Matrix* basis, const PickPredicate& accepts) const override;

    // ---- Surrogate: represents the family in the partition tables (Family.cpp) -----------------------------------
    ElementId getSurrogateId() const override { return m_surrogateId; }
    void setSurrogateId(ElementId id);
    void quietlyWipePartitionSurrogateId() { m_surrogateId = ElementId(); }  // for a detached copy

    // ---- Deletion (Family_Deletion.cpp) -------------------------------------------------------------------------
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void addDeletionParentsToDummyRef(const Element* dummy, kvo::Set<ElementId>* parents,
                                      kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void getDeletableElemIdsWithRefsToOutside(const kvo::Set<ElementId>& deleted, kvo::Set<ElementId>* out) const;

    // ---- Direct manipulation of labelled dimensions (FamilyDirectManipulation.cpp) ------------------------------
    Err updateFamilyForDirectManipulation(ADocument* doc, const kvo::Set<ElementId>& changed) override;

protected:
    Family();  // for reading a document
    void fieldsReplaced_() override;

    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err makeConsistentGivenSet(ADocument* doc, const kvo::Set<ElementId>& ids) override;

    // Synchronises the parameter sets with each other and with the category's definition. Pass both outputs or neither:
    // with them, the caller deletes and remaps the elements.
    void updateFamilyParams_(bool upgradeMode, bool fillOnly, const kvo::Multimap<AString, ElementId>* reserved,
                             Arr<ElementId>* doomedOut, kvo::Map<ElementId, ElementId>* remapOut) override;

private:
    friend class FamRegenLeniencySetter;
    friend struct FamilyUpgrades;

    void init();
    void checkDummyRefAccess(const char* operation) const;
    bool computeHasAnyDummyRefs() const;
    double computeDefaultColumnHeight() const;

    struct DatumPlaneOffset {
        double m_offset;
        Trf m_trf;
    };

    Owner<FamDimConstrMgr> m_oFamDimConstrMgr;
    OwnerArr<FamilyRef> m_refs;  // the dummy references
    Arr<int> m_refTypeIds;       // the first one is the host type
    Owner<GLine> m_oDefaultStretchLine;
    kvo::Set<ElementId> m_outOfFamilyRefs;     // content that depends on elements outside
    kvo::Set<ElementId> m_outOfFamilyHostIds;  // outside hosts, for the work-plane viewer
    kvo::Set<GeomRef> m_outOfFamilyHostGrefs;
    Owner<FamilyReferenceIdxMgr> m_oFamilyReferenceIdxMgr;
    double m_fixedElevation = 0.0;
    double m_defaultColumnHeight = 0.0;
    double m_defaultHostThickness = 0.0;
    double m_defaultHeightAboveLevel = 0.0;
    double m_inplaceFamElevation = 0.0;
    ElementId m_surrogateId;
    bool m_elevationFixed = false;
    bool m_isUserCreated = true;
    bool m_setCreated2011FaceBasedFamily = false;
    bool m_bHasAnyDummyRefs = false;  // valid even if the references are in the content document

    // Not stored
    kvo::Map<ElementId, DatumPlaneOffset> m_datumPlaneOffsets;
    FamRegenLeniency::Enum m_regenLeniency = FamRegenLeniency::Default;
    bool m_inFamilyRegen = false;
    bool m_allowDimDriverUpdate = false;
    std::shared_ptr<FamilyHelper> m_familyHelper;  // created on demand, where its class is known
};

// The owner family of a family document; null for a project.
Family* getOwnerFamily(ADocument* doc);
const Family* getOwnerFamily(const ADocument* doc);
Family* getOwnerFamily(const ControlledDocAccess& doc);
const Family* getOwnerFamily(const ControlledConstDocAccess& doc);

// Changes the regeneration leniency of a family within a scope, for instance for loading or in-place editing.
class FamRegenLeniencySetter {
public:
    FamRegenLeniencySetter(Family* family, FamRegenLeniency::Enum leniency);
    ~FamRegenLeniencySetter();
    FamRegenLeniencySetter(const FamRegenLeniencySetter&) = delete;
    FamRegenLeniencySetter& operator=(const FamRegenLeniencySetter&) = delete;

private:
    ADocument* m_doc;
    ElementId m_familyId;
    FamRegenLeniency::Enum m_previous;
};
