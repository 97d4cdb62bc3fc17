// What the host knows about a family: name, category, contents, types with their parameter values, and the content
// document of a loaded family. The family module derives Family from it and overrides the virtual operations; the
// defaults here are neutral.
//
// Most properties are stored flags with a getter and a setter that saves the element for undo.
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
    // The category determines whether the family is a model, a profile, flat, or cut in plans. Call the setters for
    // these afterwards.
    void setFamilyCategoryId(ElementId categoryId);
    const AString& getPath() const { return m_path; }  // the file it was loaded from
    void setPath(const AString& path);

    // ---- Contents: the elements that the family owns (FamilyBase_Contents.cpp) -----------------------------------
    const ElementIdIndexPairSet& getContents() const { return m_contents; }
    ElementIdIndexPairSet* getContentsForWrite();
    bool containsElementId(ElementId id) const { return m_contents.contains(id); }
    void removeElement(ElementId id);
    // Moves the element to the document's owner family, or out of all families.
    void releaseIntoHostADoc(ElementId id);

    // ---- Parameters and types (FamilyBase_Parameters.cpp) --------------------------------------------------------
    // The default values. In a family document, these are the values of the type table's current row.
    const FamilyParams* getDefaultParams() const { return m_oDefaultParams.get(); }
    FamilyParams* getDefaultParamsForWrite();
    // Don't keep this pointer: undo and refused changes replace the table.
    const FamilyTypeTable* getFamilyTypeTable() const { return m_oTypeTable.get(); }
    FamilyTypeTable* getFamilyTypeTableForWrite();
    // Adds a family parameter to the defaults and all rows. -1 if it is refused.
    ElementId createParam(Owner<ParamDef> definition, const ParamStorage& value, StdMessage* message = nullptr);
    Err renameParam(ElementId paramId, const AString& name, StdMessage* message = nullptr);
    // Whether each component has its own value. Refused if a formula for a type parameter uses it.
    Err setInstanceParam(ElementId paramId, bool isOfInstance, StdMessage* message = nullptr);
    // Adds a type parameter to the defaults and all rows, unless it exists. The flag has no effect.
    Err addUserParam(ElementId paramId, const ParamStorage& value, bool = false);
    Err removeUserParam(ElementId paramId);  // also removes its labels and bindings
    // Sets the formula in the defaults and all rows and recalculates the values. Null removes the formula; a refused
    // one changes nothing.
    Err setExpression(ElementId paramId, const Expression* expression, StdMessage* message = nullptr);
    Err setFormula(ElementId paramId, const AString& text,
                   StdMessage* message = nullptr);  // "Width / 3"; empty removes it
    // Returns the first error, optionally with its row (-1 for the defaults) and message.
    Err recalcFormulas(int* failedRow, StdMessage* message, bool allRows);
    bool isReportingParam(ElementId paramId) const;
    // Trivial parameters are not used by anything in the family, so types that differ only in them can be merged.
    bool isParamIdTrivial(ElementId paramId) const;
    const kvo::Set<ElementId>& getTrivialParamIds() const { return m_trivialParamIds; }
    void setTrivialParamIds(const kvo::Set<ElementId>& ids);
    // Changing this parameter only stretches the types along their line.
    bool isStretchParam(ElementId paramId) const;
    bool famMayBeStretchable() const;
    void sortParams(Arr<ElementId>* ids) const;
    void applyStructuralSectionParamsOrder();
    // Parameters that must not change when dimensions are dragged.
    bool isParamLockedForDirectManipulation(ElementId paramId) const;
    void setParamLockedForDirectManipulation(ElementId paramId, bool locked);
    void replaceParamForDMLock(ElementId oldId, ElementId newId);
    bool isElemDrivingParametersSuspended(ElementId elementId) const;
    void setElemDrivingParametersSuspended(ElementId elementId, bool suspended);
    // Completes and synchronises all parameter sets; see updateFamilyParams_.
    void updateFamilyParams(bool upgradeMode, bool fillOnly, const kvo::Multimap<AString, ElementId>* reserved,
                            Arr<ElementId>* doomedOut, kvo::Map<ElementId, ElementId>* remapOut) {
        updateFamilyParams_(upgradeMode, fillOnly, reserved, doomedOut, remapOut);
    }
    virtual Err replaceParam(ElementId /*oldId*/, ElementId /*newId*/) { return Err_Success; }

    // ---- Values and the shape that depends on them (FamilyBase_Values.cpp) ----------------------------------------
    // Each call also updates formulas and content. If a value is refused or the content can't be updated, nothing
    // changes and `message` gives the reason. On success, `message` may contain a warning that the shape hasn't
    // changed. Failures with a resolution are left to the commit.
    Err setValue(ElementId paramId, const ParamStorage& value, StdMessage* message = nullptr);
    Err setValues(const kvo::Map<ElementId, ParamStorage>& values, StdMessage* message = nullptr);
    Err setCurrentType(int index, StdMessage* message = nullptr);
    Err addType(const AString& name,
                StdMessage* message = nullptr);                // with the present values; becomes the current type
    Err removeType(int index, StdMessage* message = nullptr);  // the next type becomes current
    // Whether the content doesn't match the default values yet, for instance because they were written directly. Every
    // commit updates it first.
    bool isContentOutdated() const;
    void setContentOutdated(bool isBehind);
    void updateContent();

    // ---- The type that owns an in-place or ad hoc family (FamilyBase.cpp) ----------------------------------------
    ElementId getOwnerSymbolId() const { return m_ownerSymbolId; }
    void setOwnerSymbolId(ElementId typeId);

    // ---- What the family's types depend on through nested types (FamilyBase_Contents.cpp) ------------------------
    int getNumFamSymDepObjs() const { return m_famSymDepObjs.size(); }
    FamSymDepObj* getFamSymDepObj(int index) const;
    void computeFamSymDepObjs();  // calls the family helpers of the contents, in order of id

    // ---- The content document of a loaded family (FamilyBase.cpp) ------------------------------------------------
    const FamilyDocument* getFamilyDocument() const { return m_oFamilyDocument.get(); }
    FamilyDocument* getFamilyDocumentFW();
    void acquireFamilyDocument(Owner<FamilyDocument> document);
    void acquireFamilyDocument(FamilyDocument* document);
    // The version of a loaded family: the last finished episode of its source document.
    const GUIDvalue& getFamDocGUID() const { return m_famDocGUID; }
    void setFamDocGUID(const GUIDvalue& guid);
    // Missing, unreadable or without an owner family. Reads the document if that hasn't been done yet.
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
    // A conceptual family: its dimensions are driven in both directions.
    bool isNew2010() const { return m_isNew2010; }
    void setNew2010(bool new2010);
    bool isParametric() const { return m_isParametric; }
    void setIsParametric(bool parametric);
    bool shouldStayParametric() const { return m_shouldStayParametric; }
    void setShouldStayParametric(bool stay);
    bool isShared() const { return m_isShared; }
    void setShared(bool shared);  // its components are listed separately in schedules when nested
    bool isWorkPlaneBased() const { return m_isWorkPlaneBased; }
    void setWorkPlaneBased(bool workPlaneBased);  // placeable on any face; set before adding parameters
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
    // For elevation marks: whether this is the body that holds the pointers, or a pointer.
    bool isElevationMarkBody() const { return m_isElevationMarkBody; }
    void setElevationMarkBody(bool body);
    int getProfileUsage() const { return m_profileUsage; }  // see ProfileFamilyUsage
    void setProfileUsage(int usage);

    // ---- Behaviour -----------------------------------------------------------------------------------------------
    bool isCuttable() const { return m_isCuttable; }
    void setCuttable(bool cuttable);
    bool canCutWithUnattachedVoids() const { return m_canCutWithUnattachedVoids; }
    void setCanCutWithUnattachedVoids(bool can);  // its voids cut the host it is placed in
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
    // The face that the content of a face-based family is attached to.
    const GeomRef* getHostFaceGeomRef() const { return m_oHostFaceGeomRef.get(); }
    void setHostFaceGeomRef(const GeomRef& ref);

    // ---- Facts about the contents of a loaded family, determined when it is loaded. A document's owner family has
    // none: call dbgWarnIfNotLoadedFamily before reading them ----------------------------------------------------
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
    bool hasImproperTags() const { return m_hasImproperTags; }  // its graphics must not be referenced by tag
    void setHasImproperTags(bool has);
    bool hasTypesFromCatalog() const { return m_hasTypesFromCatalog; }
    void setHasTypesFromCatalog(bool has);
    const AString& getDumpSymName() const { return m_dumpSymName; }
    void setDumpSymName(const AString& name);
    // Whether the structural layer of the host wall can be referenced.
    bool supportsRefsToStructLayerWrapping(bool hostBased) const {
        return hostBased && !isInPlace() && !isCurtainPanel();
    }
    bool supportsRefsToStructLayerWrappingForLoadedFamily() const {
        return supportsRefsToStructLayerWrapping(m_isHostBased);
    }
    // Whether the user can open the content of this loaded family: not in-place or ad hoc, savable and not corrupt.
    bool isEditableLoadedFamily() const;

    // ---- Dimensions ----------------------------------------------------------------------------------------------
    // In-place families track whether any of their dimensions is labelled.
    bool trackingLabeledDimensions() const { return isInPlace(); }
    bool hasLabeledDimensions() const { return m_hasLabeledDimensions; }
    void setHasLabeledDimensions(bool has);
    void setDrivenDimsUpdatePending(bool pending) { m_drivenDimsUpdatePending = pending; }
    // Turns off the dimension driver for this family only.
    bool isDimDriverOff() const { return m_isDimDriverOff; }
    bool areLabeledDimsAlwaysConstraints() const { return m_labeledDimsAreConstraints; }
    void freezePredefinedLimit();  // from now on, new parameters don't get predefined names

    // Treats labelled dimensions as locked while a family regenerates with given values.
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
    // Sets the group whose members are being regenerated.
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

    // ---- Implemented by the family module ------------------------------------------------------------------------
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
    virtual Err applyDefaultParams() { return Err_Success; }  // updates the content to the default values
    virtual bool alwaysCopyWithInplaceFamily(ElementId) const { return true; }
    virtual void getMoveRestrictionsWithIds(Matrix*, const PickPredicate&) const {}

    // Placeholders for the hosts of instances, and references out of the family.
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

    // Dimensions and their parameter labels.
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
    // If the family has a content document, its copies of project elements follow their originals.
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void dumpElem(ADumpContext& out, bool full) const override;

protected:
    FamilyBase();  // used when a document is read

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
    std::int64_t m_shownValues = 1;  // checksum of the values that the content shows; 0 if it is out of date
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
    bool m_isLineLengthUsed = false;  // in the family's content document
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

// Adds an element to a family's contents and removes it from its previous family.
void addNewElementToFamily(ADocument* doc, FamilyBase* family, ElementId id);
// Whether an element that refers to the family also belongs in its contents. Not the case for the types of a loaded
// family, or for members that are in the family's content document.
bool belongsInContents(const Element* element, const FamilyBase* family);
// Adds the element to the contents of the family that it refers to, if it belongs there.
void addToItsFamily(ADocument* doc, Element* element);

struct FamilyOwnsTest {
    // Whether the element belongs to the owner family of its document, rather than to the document.
    static bool test(const Element* element);
};

// Sets the family that new elements join during a scope; -1 for none.
class FamIdSetter {
public:
    FamIdSetter(ADocument* doc, ElementId familyId, bool = true);
    ~FamIdSetter();
    FamIdSetter(const FamIdSetter&) = delete;
    FamIdSetter& operator=(const FamIdSetter&) = delete;

    // False if no scope is open for the document.
    static bool find(const ADocument* doc, ElementId* familyId);

private:
    const ADocument* m_doc;
    ElementId m_familyId;
    const FamIdSetter* m_outer;
};

bool isOwnerFamilyBase(const FamilyBase* family);  // of its document
// Whether the user can't edit the family's content: true unless it is the document's owner family, and for every family
// in a content document.
bool isFamilyUserInaccessible(ElementId familyId, const ADocument* doc);
bool allowDirectManipulationOfFamilyParamsForFamily(const FamilyBase* family);
bool allowDirectManipulationOfFamilyParamsForElement(const Element* element);
// New mass families are never created in the old form.
inline bool createPre2010MassFamilies() { return false; }
