// What every family is to the application: a name and a category, its contents, its types with their parameter values,
// and the document of its own that a loaded family may keep. The family module derives Family from it; the application
// reaches the module's answers through the virtual operations, whose defaults here are neutral.
//
// Most facts about a family are plain stored flags: a getter, and a setter that saves the element for undo first.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/AString.h"
#include "Ostrel/GUIDvalue.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/ElementIdIndexPairSet.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"
#include "TovelDB/Parameters/ParamStorage.h"

#include <cstdint>
#include <functional>

class ContentDocAccessorMutable;
class ElementEvaluator;
class Expression;
class FamSymDepObj;
class FamilyDocument;
class FamilyParams;
class FamilyTypeTable;
class Matrix;
class ParamDef;
class StdMessage;
struct DBViewInfoForPreview;
struct ElementIdIntPair;

class FamilyBase : public Element {
    A_CLASS(FamilyBase)
public:
    explicit FamilyBase(ADocument* doc);
    ~FamilyBase() override;

    // ---- Name and category (FamilyBase.cpp) ----------------------------------------------------------------------
    using Element::getName;
    const AString& getName() const { return m_name; }
    const AString& getName_() const { return m_name; }
    const AString& getName(AString* name) const override;
    void setName(const AString& name);
    ElementId getFamilyCategoryId() const { return getCategoryId(); }
    // The category decides whether the family is a model, a profile, flat, or cut in plans; setters called later hold.
    void setFamilyCategoryId(ElementId categoryId);
    const AString& getPath() const { return m_path; }  // the file that it was loaded from
    void setPath(const AString& path);

    // ---- Contents: the elements that the family owns (FamilyBase_Contents.cpp) -----------------------------------
    const ElementIdIndexPairSet& getContents() const { return m_contents; }
    ElementIdIndexPairSet* getContentsForWrite();
    bool containsElementId(ElementId id) const { return m_contents.contains(id); }
    void removeElement(ElementId id);
    // The element goes to the document's owner family, or to none.
    void releaseIntoHostADoc(ElementId id);

    // ---- Parameters and types (FamilyBase_Parameters.cpp) --------------------------------------------------------
    // The defaults: in a family document the values of the type table's current row.
    const FamilyParams* getDefaultParams() const { return m_oDefaultParams.get(); }
    FamilyParams* getDefaultParamsForWrite();
    // To be asked for again after each change: undo and refusals put another table in its place.
    const FamilyTypeTable* getFamilyTypeTable() const { return m_oTypeTable.get(); }
    FamilyTypeTable* getFamilyTypeTableForWrite();
    // A parameter that only this family has, in the defaults and all rows. -1 when it is refused.
    ElementId createParam(Owner<ParamDef> definition, const ParamStorage& value, StdMessage* message = nullptr);
    Err renameParam(ElementId paramId, const AString& name, StdMessage* message = nullptr);
    // Whether each component has a value of its own. Refused where a formula of a value that all share needs it.
    Err setInstanceParam(ElementId paramId, bool isOfInstance, StdMessage* message = nullptr);
    // Adds a type parameter to the defaults and all rows; one that is there stays as it is. The flag has no effect.
    Err addUserParam(ElementId paramId, const ParamStorage& value, bool = false);
    Err removeUserParam(ElementId paramId);  // what it labelled or drove is free
    // In the defaults and all rows, where the values follow at once. Null removes the formula; a refused one leaves
    // everything as it was.
    Err setExpression(ElementId paramId, const Expression* expression, StdMessage* message = nullptr);
    Err setFormula(ElementId paramId, const AString& text,
                   StdMessage* message = nullptr);  // "Width / 3"; empty removes it
    // The first error; its row (-1 for the defaults) and message when asked for.
    Err recalcFormulas(int* failedRow, StdMessage* message, bool allRows);
    bool isReportingParam(ElementId paramId) const;
    // Trivial: nothing in the family uses the parameter, so that types which differ only in it may be one.
    bool isParamIdTrivial(ElementId paramId) const;
    const kvo::Set<ElementId>& getTrivialParamIds() const { return m_trivialParamIds; }
    void setTrivialParamIds(const kvo::Set<ElementId>& ids);
    // A parameter whose change only stretches the types along their line.
    bool isStretchParam(ElementId paramId) const;
    bool famMayBeStretchable() const;
    void sortParams(Arr<ElementId>* ids) const;
    void applyStructuralSectionParamsOrder();
    // Parameters that dragging dimensions must not change.
    bool isParamLockedForDirectManipulation(ElementId paramId) const;
    void setParamLockedForDirectManipulation(ElementId paramId, bool locked);
    void replaceParamForDMLock(ElementId oldId, ElementId newId);
    bool isElemDrivingParametersSuspended(ElementId elementId) const;
    void setElemDrivingParametersSuspended(ElementId elementId, bool suspended);
    // Fills and reconciles all parameter sets; see updateFamilyParams_.
    void updateFamilyParams(bool upgradeMode, bool fillOnly, const kvo::Multimap<AString, ElementId>* reserved,
                            Arr<ElementId>* doomedOut, kvo::Map<ElementId, ElementId>* remapOut) {
        updateFamilyParams_(upgradeMode, fillOnly, reserved, doomedOut, remapOut);
    }
    virtual Err replaceParam(ElementId /*oldId*/, ElementId /*newId*/) { return Err_Success; }

    // ---- Values and the shape that follows them (FamilyBase_Values.cpp) ------------------------------------------
    // Each does its work whole: formulas and content follow in the same call. When a value is refused, or the content
    // can't follow, all stays as it was and the message says why; with a success it warns that the shape is still the
    // former one. A failure that offers a resolution waits for the commit.
    Err setValue(ElementId paramId, const ParamStorage& value, StdMessage* message = nullptr);
    Err setValues(const kvo::Map<ElementId, ParamStorage>& values, StdMessage* message = nullptr);
    Err setCurrentType(int index, StdMessage* message = nullptr);
    Err addType(const AString& name,
                StdMessage* message = nullptr);                // with the present values; it becomes the current one
    Err removeType(int index, StdMessage* message = nullptr);  // after the current one comes the next, with its shape
    // Whether the content has yet to take the values of the defaults, as after they were written in another way. Each
    // commit brings it up to date first.
    bool isContentBehind() const;
    void setContentBehind(bool isBehind);
    void catchUpContent();

    // ---- The type that an in-place or ad hoc family belongs to (FamilyBase.cpp) ----------------------------------
    ElementId getOwnerSymbolId() const { return m_ownerSymbolId; }
    void setOwnerSymbolId(ElementId typeId);

    // ---- What the family's types depend on through nested types (FamilyBase_Contents.cpp) ------------------------
    int getNumFamSymDepObjs() const { return m_famSymDepObjs.size(); }
    FamSymDepObj* getFamSymDepObj(int index) const;
    void computeFamSymDepObjs();  // asks the contents' family helpers, in order of ids

    // ---- The document that a loaded family keeps of its own (FamilyBase.cpp) -------------------------------------
    const FamilyDocument* getFamilyDocument() const { return m_oFamilyDocument.get(); }
    FamilyDocument* getFamilyDocumentFW();
    void acquireFamilyDocument(Owner<FamilyDocument> document);
    void acquireFamilyDocument(FamilyDocument* document);
    // The version of a loaded family: the last finished episode of the document that it came from.
    const GUIDvalue& getFamDocGUID() const { return m_famDocGUID; }
    void setFamDocGUID(const GUIDvalue& guid);
    // Missing, unreadable or without an owner family. To know that, the document is read if nobody has yet.
    bool isFamilyContentDocCorrupt() const;
    void checkAndJournalContentDocCorruption() const;
    const OwnerArr<DBViewInfoForPreview>& getDBViewInfoForPreview() const { return m_previewViews; }
    OwnerArr<DBViewInfoForPreview>& getDBViewInfoForPreviewFW();

    // ---- Versions: which release of the module loaded the family (FamilyBase.cpp) --------------------------------
    enum : int { NeverLoaded = -2 };
    void setAppVersionAtLoadFam(int version);
    int getAppVersionAtInitialLoadFam() const { return m_appVersionAtInitialLoad; }
    void setAppVersionAtInitialLoadFam(int version);
    // Always true for a family that was never loaded.
    bool hasBeenLoadedAfter(int versionKey) const;
    bool hasBeenInitiallyLoadedAfter(int versionKey) const;

    // ---- Kind of family ------------------------------------------------------------------------------------------
    bool isInPlace() const { return m_isInPlace; }
    void setInPlace(bool inPlace);
    bool isAdHoc() const { return m_isAdHoc; }
    void setAdHoc(bool adHoc);
    bool isModel() const { return m_isModel; }
    void setIsModel(bool model);
    bool is2d() const { return m_is2d; }
    void setIs2d(bool twoDimensional);
    bool isProfile() const { return m_isProfile; }
    void setIsProfile(bool profile);
    // Of the kind whose dimensions are driven both ways.
    bool isNew2010() const { return m_isNew2010; }
    void setNew2010(bool new2010);
    bool isParametric() const { return m_isParametric; }
    void setIsParametric(bool parametric);
    bool shouldStayParametric() const { return m_shouldStayParametric; }
    void setShouldStayParametric(bool stay);
    bool isShared() const { return m_isShared; }
    void setShared(bool shared);  // as parts of others, its components are elements that schedules list
    bool isWorkPlaneBased() const { return m_isWorkPlaneBased; }
    void setWorkPlaneBased(bool workPlaneBased);  // for any face; before parameters are added
    bool isCurveBased() const { return m_isCurveBased; }
    void setCurveBased(bool curveBased);
    bool isCrvDriven() const { return m_isCrvDriven; }
    void setCrvDriven(bool curveDriven);
    bool isCurtainPanel() const { return m_isCurtainPanel; }
    void setCurtainPanel(bool curtainPanel);
    bool isRebarShape() const { return m_isRebarShape; }
    void setRebarShape(bool rebarShape);
    bool isSpiralShape() const { return m_isSpiralShape; }
    void setSpiralShape(bool spiralShape);
    bool isVertical() const { return m_isVertical; }
    void setIsVertical(bool vertical);  // stays upright on a slope
    // Of elevation marks: the body, which holds the pointers, or else a pointer.
    bool isElevationMarkBody() const { return m_isElevationMarkBody; }
    void setElevationMarkBody(bool body);
    int getProfileUsage() const { return m_profileUsage; }  // what a profile is for, see ProfileFamilyUsage
    void setProfileUsage(int usage);

    // ---- Behaviour -----------------------------------------------------------------------------------------------
    bool isCuttable() const { return m_isCuttable; }
    void setCuttable(bool cuttable);
    bool canCutWithUnattachedVoids() const { return m_canCutWithUnattachedVoids; }
    void setCanCutWithUnattachedVoids(bool can);  // its voids cut what it is placed in
    bool canCutOtherFamInstances() const { return m_canCutWithUnattachedVoids; }
    bool hasRoomCalculationPoint() const { return m_hasRoomCalculationPoint; }
    void setHasRoomCalculationPoint(bool has);
    bool isSelfOrienting() const { return m_isSelfOrienting; }
    void setSelfOrienting(bool selfOrienting);
    bool isMaintainElectricalAnnotationOrientation() const { return m_maintainAnnotationOrientation; }
    void setMaintainElectricalAnnotationOrientation(bool maintain);
    bool isCouldAutojoinOn() const { return !m_isAutojoinOff; }
    void setAutojoinOff(bool off);
    bool shouldUseFamilyOrigin() const { return m_usesFamilyOrigin; }
    void setUseFamilyOrigin(bool use);
    bool shouldExportAsGeometry() const { return m_exportAsGeometry; }
    void setExportAsGeometry(bool asGeometry);
    bool isForceProperMirroring() const { return m_forceProperMirroring; }
    void setForceProperMirroring(bool force);
    int behaviorType() const { return m_behaviorType; }  // MEPBehaviorBits
    void setBehaviorType(int bits);
    PartType::Enum partType() const { return m_partType; }
    void setPartType(PartType::Enum type);
    RoundConnectorDimensionType::Enum roundConnectorDimType() const { return m_roundConnectorDimType; }
    void setRoundConnectorDimType(RoundConnectorDimensionType::Enum type);
    TextRotationMode::Enum getTextRotationMode() const { return m_textRotationMode; }
    void setTextRotationMode(TextRotationMode::Enum mode);
    RenderModelType::Enum getRenderModelType() const { return m_renderModelType; }
    void setRenderModelType(RenderModelType::Enum type);
    StructuralMaterialType::Enum getStructMaterialType() const { return m_structMaterialType; }
    void setStructMaterialType(StructuralMaterialType::Enum type);
    StructuralSectionShape::Enum getStructuralSectionShape() const { return m_sectionShape; }
    void setStructuralSectionShape(StructuralSectionShape::Enum shape);
    const AString& getStructuralCodeName() const { return m_structuralCodeName; }
    void setStructuralCodeName(const AString& name);
    const AString& getStructuralFamilyNameKey() const { return m_structuralFamilyNameKey; }
    void setStructuralFamilyNameKey(const AString& key);
    // The face that a face-based family's content stands on.
    const GeomRef* getHostFaceGeomRef() const { return m_oHostFaceGeomRef.get(); }
    void setHostFaceGeomRef(const GeomRef& ref);

    // ---- Facts about a loaded family's contents, found when it was loaded. The owner family of a document has none:
    // readers call dbgWarnIfNotLoadedFamily first -------------------------------------------------------------------
    void dbgWarnIfNotLoadedFamily() const;
    bool hasAnyCuts() const { return m_hasCuts; }  // openings
    bool hasAnyComplexCuts() const { return m_hasComplexCuts; }
    void setHasAnyCuts(bool cuts, bool complexCuts);
    bool isHostBased() const { return m_isHostBased; }
    void setIsHostBased(bool hostBased);
    bool hasInstances() const { return m_hasInstances; }
    void setHasInstances(bool has);
    bool hasBaseArrays() const { return m_hasBaseArrays; }
    void setHasBaseArrays(bool has);
    int getLightSourceDefBits() const { return m_lightSourceDefBits; }
    void setLightSourceDefBits(int bits);
    bool isLightSource() const { return m_isLightSource; }
    void setLightSource(bool lightSource);
    bool isSavable() const { return m_isSavable; }
    void setIsSavable(bool savable);
    bool hasImproperTags() const { return m_hasImproperTags; }  // its graphics must not be referred to by tag
    void setHasImproperTags(bool has);
    bool hasTypesFromCatalog() const { return m_hasTypesFromCatalog; }
    void setHasTypesFromCatalog(bool has);
    const AString& getDumpSymName() const { return m_dumpSymName; }
    void setDumpSymName(const AString& name);
    // Whether references to the structural layer of the host's wall are possible.
    bool supportsRefsToStructLayerWrapping(bool hostBased) const {
        return hostBased && !isInPlace() && !isCurtainPanel();
    }
    bool supportsRefsToStructLayerWrappingForLoadedFamily() const {
        return supportsRefsToStructLayerWrapping(m_isHostBased);
    }
    // A loaded family whose content the user may open: neither in-place nor ad hoc, savable, and not corrupt.
    bool isEditableLoadedFamily() const;

    // ---- Dimensions ----------------------------------------------------------------------------------------------
    // In-place families keep track of whether any of their dimensions is labelled.
    bool trackingLabeledDimensions() const { return isInPlace(); }
    bool hasLabeledDimensions() const { return m_hasLabeledDimensions; }
    void setHasLabeledDimensions(bool has);
    void setDrivenDimsUpdatePending(bool pending) { m_drivenDimsUpdatePending = pending; }
    // Turns the dimension driver off for this family alone.
    bool isDimDriverOff() const { return m_isDimDriverOff; }
    bool areLabeledDimsAlwaysConstraints() const { return m_labeledDimsAreConstraints; }
    void freezePredefinedLimit();  // no name that the application predefines is given out from now on

    // Counts labelled dimensions as locked for a scope, as a family regenerates with given values.
    class LabeledDimsAreAlwaysConstraintsSetter {
    public:
        LabeledDimsAreAlwaysConstraintsSetter(FamilyBase* family, bool value);
        ~LabeledDimsAreAlwaysConstraintsSetter();
        LabeledDimsAreAlwaysConstraintsSetter(const LabeledDimsAreAlwaysConstraintsSetter&) = delete;
        LabeledDimsAreAlwaysConstraintsSetter& operator=(const LabeledDimsAreAlwaysConstraintsSetter&) = delete;

    private:
        WeakPointer<FamilyBase> m_family;
        bool m_previous;
    };
    // Names the group whose members regenerate, for a scope.
    class RegeneratingGroupIdSetter {
    public:
        RegeneratingGroupIdSetter(FamilyBase* family, ElementId groupId);
        ~RegeneratingGroupIdSetter();
        RegeneratingGroupIdSetter(const RegeneratingGroupIdSetter&) = delete;
        RegeneratingGroupIdSetter& operator=(const RegeneratingGroupIdSetter&) = delete;

    private:
        WeakPointer<FamilyBase> m_family;
        ElementId m_previous;
    };

    // ---- What the family module answers --------------------------------------------------------------------------
    // The element.
    virtual bool canCreateInstanceInFamily(const Element*) const { return true; }
    virtual ElementId getSurrogateId() const { return ElementId(); }
    virtual bool isAdaptiveComponent(bool* /*out*/) const { return false; }
    virtual bool hasLargeSketches() const { return false; }
    virtual void checkForLargeSketchesAndWarn() {}
    virtual bool hasGenericHost() const { return false; }
    virtual ElementId getGenericHostId() const { return ElementId(); }
    virtual bool mayHaveFreeHost() const { return false; }
    virtual bool isUserCreated() const { return true; }
    virtual double getInplaceFamElevation() const { return 0.0; }
    virtual void setInplaceFamElevation(double) {}
    virtual void copyDataFromOwnerFam(const FamilyBase* other);
    virtual Err updateFamilyContentsForChangedParametricity() { return Err_Success; }
    virtual Err applyDefaultParams() { return Err_Success; }  // gives the content the shape that the defaults ask for
    virtual bool alwaysCopyWithInplaceFamily(ElementId) const { return true; }
    virtual void getMoveRestrictionsWithIds(Matrix*, const PickPredicate&) const {}

    // Placeholders of what instances attach to, and what lies outside the family.
    virtual ElementId getDummysCounterpart(ElementId) const { return ElementId(); }
    virtual void addDeletionParentsToDummyRef(const Element*, kvo::Set<ElementId>* /*parents*/,
                                              kvo::Set<ElementId>* /*referenced*/) const {}
    virtual bool isDummyRefId(ElementId) const { return false; }
    virtual int getDummyRefIdx(ElementId) const { return -1; }  // -1 for other elements
    virtual void computeOutOfFamilyRefs() {}
    virtual const kvo::Set<ElementId>& getOutOfFamilyRefs() const;
    virtual void removeReferencesForIPF(const kvo::Closure1<ElementId, bool>&) {}
    virtual bool shouldHaveGeomRefHandles() const { return false; }
    virtual void setFamGeomRefHandles() {}
    void clearFamGeomRefHandles();  // in the defaults and all rows

    // Dimensions and the parameters that label them.
    virtual void updateFamilyFromDim(Element*, int /*segment*/, bool /*onlySoleUse*/, bool /*allTypes*/) {}
    virtual void updateDimsFromFamily() {}
    virtual bool canLabelDimWithReprotingParameter(ElementId, ElementId, StdMessage*,
                                                   InvalidReportingStateChange::Enum*) const {
        return false;
    }
    virtual bool dimRefsAreAllToHostElem(ElementId) const { return false; }
    virtual bool ownDimAndAllReferredElems(ElementId) const { return false; }
    virtual void getRefsForAutodim(const ADocument&, Arr<GeomRef>*) const {}
    virtual bool dimOverconstrainsFamRefPlanes(ElementId) { return false; }
    virtual bool allowSkeletonReference(const GeomRef&) const { return false; }
    virtual bool isGeomRefFixedForDimDriver(const GeomRef&) const { return false; }
    virtual bool findEquivalentSketchRef(const GeomRef&, const XYZ&, GeomRef*, ElementId*) const { return false; }
    virtual Err updateFamilyForDirectManipulation(ADocument*, const kvo::Set<ElementId>&) { return Err_Success; }

    // The dimension driver.
    virtual Err autodimFamSketches(bool, kvo::Set<ElementId>*, bool, bool, bool, ElementId*) { return Err_Success; }
    virtual bool areDrivenDimsEnabled() const { return false; }
    virtual void preRegenUpdateDrivenDims() {}
    virtual void postRegenUpdateDrivenDims() {}
    virtual bool isDimDriven(ElementEvaluator&, ElementId, bool* /*allDriven*/) const { return false; }
    virtual bool dimCanBeDriven(ElementId, Arr<Atom>* /*parents*/) const { return false; }
    virtual bool isInDimDriver(ElementId) const { return false; }
    virtual bool isDimSegPropagatedByDriving(ElementId, int) const { return false; }
    virtual Err evalDrivenDimSeg(ElementId, int, double*, const kvo::Set<Atom>*, bool*) const { return Err_Failure; }
    virtual bool updateDrivenDimension(ElementEvaluator&, ElementId, const kvo::Set<Atom>*, bool*) const {
        return false;
    }
    virtual bool areElemParamsDriven(ElementId, kvo::Set<ElementId>*, kvo::Set<ElementIdIntPair>*, Arr<Atom>*) const {
        return false;
    }
    virtual Err updateDrivenElemParams(ElementId, const kvo::Set<Atom>&, bool*) const { return Err_Success; }
    virtual void getAllDimDriverIds(kvo::Set<ElementId>*, bool /*withSketches*/) const {}
    virtual void removeIdsFromDimDriver(const kvo::Set<ElementId>&) {}
    virtual Err updateForLooseLabeledDimensions(bool, bool) { return Err_Success; }
    virtual void purgeDrivenDimDataInLoadedFamily() {}
    virtual void markMovedSketchesForAutodim(ADocument*, const Arr<ElementId>&) {}

    // ---- Element (FamilyBase_Contents.cpp, FamilyBase_Steps.cpp) -------------------------------------------------
    void getAllAtoms(Arr<Atom>* atoms) const override;
    // With a document of its own: the copies in it follow their originals.
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void dumpElem(ADumpContext& out, bool full) const override;

protected:
    FamilyBase();  // when a document is read

    virtual void updateFamilyParams_(bool /*upgradeMode*/, bool /*fillOnly*/,
                                     const kvo::Multimap<AString, ElementId>* /*reserved*/,
                                     Arr<ElementId>* /*doomedOut*/, kvo::Map<ElementId, ElementId>* /*remapOut*/) {}

private:
    friend class FamParamSwapper;

    template <class T, class V>
    bool store(T FamilyBase::*member, const V& value) {
        if (this->*member == value)
            return false;
        preTouch();
        this->*member = value;
        return true;
    }
    bool isLineLengthUsed() const;
    Err changeWithContent(const std::function<Err(StdMessage*)>& write, StdMessage* message);
    Err writeValues(const kvo::Map<ElementId, ParamStorage>& values, StdMessage* message);
    void takeNewCurrentRow();

    AString m_name;
    AString m_path;
    ElementIdIndexPairSet m_contents;
    Owner<FamilyParams> m_oDefaultParams;
    Owner<FamilyTypeTable> m_oTypeTable;
    std::int64_t m_shownValues =
        1;  // checksum of the defaults that the content follows; 1: of none, 0: it follows none
    kvo::Set<ElementId> m_trivialParamIds;
    kvo::Set<ElementId> m_paramsLockedForDM;
    ElementId m_ownerSymbolId;
    OwnerArr<FamSymDepObj> m_famSymDepObjs;
    Owner<FamilyDocument> m_oFamilyDocument;
    GUIDvalue m_famDocGUID;
    OwnerArr<DBViewInfoForPreview> m_previewViews;
    Owner<GeomRef> m_oHostFaceGeomRef;
    int m_appVersionAtLoad = NeverLoaded;
    int m_appVersionAtInitialLoad = NeverLoaded;

    bool m_isInPlace = false;
    bool m_isAdHoc = false;
    bool m_isModel = false;
    bool m_is2d = false;
    bool m_isProfile = false;
    bool m_isNew2010 = false;
    bool m_isParametric = false;
    bool m_shouldStayParametric = false;
    bool m_isShared = false;
    bool m_isWorkPlaneBased = false;
    bool m_isCurveBased = false;
    bool m_isCrvDriven = false;
    bool m_isCurtainPanel = false;
    bool m_isRebarShape = false;
    bool m_isSpiralShape = false;
    bool m_isVertical = false;
    bool m_isElevationMarkBody = false;
    bool m_isCuttable = false;
    bool m_canCutWithUnattachedVoids = false;
    bool m_hasRoomCalculationPoint = false;
    bool m_isSelfOrienting = false;
    bool m_maintainAnnotationOrientation = false;
    bool m_isAutojoinOff = false;
    bool m_usesFamilyOrigin = false;
    bool m_exportAsGeometry = false;
    bool m_forceProperMirroring = false;
    bool m_hasCuts = false;
    bool m_hasComplexCuts = false;
    bool m_isHostBased = false;
    bool m_hasInstances = false;
    bool m_hasBaseArrays = false;
    bool m_isLightSource = false;
    bool m_isSavable = false;
    bool m_hasImproperTags = false;
    bool m_hasTypesFromCatalog = false;
    bool m_hasLabeledDimensions = false;
    bool m_isPredefinedLimitFrozen = false;
    bool m_isLineLengthUsed = false;  // inside the document of its own that a loaded family keeps
    int m_behaviorType = 0;
    int m_profileUsage = ProfileFamilyUsage::Any;
    int m_lightSourceDefBits = 0;
    PartType::Enum m_partType = PartType::None;
    RoundConnectorDimensionType::Enum m_roundConnectorDimType = RoundConnectorDimensionType::Radius;
    TextRotationMode::Enum m_textRotationMode = TextRotationMode::Rotate;
    RenderModelType::Enum m_renderModelType{};
    StructuralMaterialType::Enum m_structMaterialType{};
    StructuralSectionShape::Enum m_sectionShape = StructuralSectionShape::Invalid;
    AString m_structuralCodeName;
    AString m_structuralFamilyNameKey;
    AString m_dumpSymName;

    // Not stored
    kvo::Set<ElementId> m_elemsNotDriving;
    ElementId m_regeneratingGroupId;
    bool m_isContentDocCorrupt = false;
    bool m_isDimDriverOff = false;
    bool m_drivenDimsUpdatePending = false;
    bool m_labeledDimsAreConstraints = false;
};

// Enters an element in a family's contents; it leaves the family that it was in.
void addNewElementToFamily(ADocument* doc, FamilyBase* family, ElementId id);
// Whether an element that names the family is also in its contents. The types of a loaded family are not, and a
// family with a document of its own has its members there.
bool standsInContents(const Element* element, const FamilyBase* family);
// Makes sure that the family which the element names has it among its contents, if it belongs there.
void listInItsFamily(ADocument* doc, Element* element);

struct FamilyOwnsTest {
    // Whether the element belongs to the family whose document it is in, and not to the whole document.
    static bool test(const Element* element);
};

// Decides for a scope to which family new elements go: none for -1.
class FamIdSetter {
public:
    FamIdSetter(ADocument* doc, ElementId familyId, bool = true);
    ~FamIdSetter();
    FamIdSetter(const FamIdSetter&) = delete;
    FamIdSetter& operator=(const FamIdSetter&) = delete;

    // Whether a scope is open for the document, and what it says.
    static bool find(const ADocument* doc, ElementId* familyId);

private:
    const ADocument* m_doc;
    ElementId m_familyId;
    const FamIdSetter* m_outer;
};

bool isOwnerFamilyBase(const FamilyBase* family);  // of its document
// A family whose content the user cannot reach: one that is not its document's owner family, and every family of a
// content document.
bool isFamilyUserInaccessible(ElementId familyId, const ADocument* doc);
bool allowDirectManipulationOfFamilyParamsForFamily(const FamilyBase* family);
bool allowDirectManipulationOfFamilyParamsForElement(const Element* element);
// True where new mass families are still made of the old kind: never.
inline bool createPre2010MassFamilies() { return false; }
