// The base class of everything in a document: walls and levels, families and their types, views and settings.
//
// The document works with elements through the virtual operations below. Subclasses override what they do differently
// and call the base for the rest. By default, these operations forward to the element's cells.
// Elements refer to each other by id, never by pointer; use ADocument::getElement.
//
// The most important operations:
//   identity      getId, getADocument, getCategoryId, getTypeId
//   changes       preTouch before writing any field, markAtomTouched after
//   regeneration  getDetermRegenSteps, finishOrGetParents, getAllAtoms
//   deletion      addDeletionParents, updateForDeletion
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/SharedConst.h"
#include "Ostrel/TrueFalseMaybe.h"
#include "Ostrel/WeakPointer.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/CellList.h"
#include "TovelDB/Document/ElementEnumerations.h"
#include "TovelDB/Document/GeomSnapshots.h"

#include <memory>

class ADocument;
class ADumpContext;
class AnalyticalModel;
class ConnectorManager;
class CurveDriver;
class CurveSegInPlaneRef;
class DBView;
class DeletionParentsArgs;
class DependencySets;
class DesignPropertyManager;
class DetailrepHelper;
class Dimension;
class ElemRecAccess;
class ExtrusionHelper;
class FailureDefinitionId;
class FailureMessage;
class FamilyHelper;
class GArc;
class GCurve;
class GLine;
class GNode;
class GRep;
class GView;
class GeomRebuild;
class GeomRef;
class GeomStepList;
class GeomTable;
class Geometry;
class GroupHelper;
class InstanceInfo;
class LeaderHelper;
class MoveHelper;
class NeedAutoJoinData;
class OpeningAccessHelper;
class Outline;
class ParamStorage;
class ParamValueSetAString;
class ParamValueSetDouble;
class ParamValueSetElementId;
class ParamValueSetInt;
class ParameterValue;
class PartitionHelper;
class PasteHelper;
class PatternHelper;
class Pick;
class PickPredicate;
class Plane;
class Ref;
class RegenHelper;
class RegenStep;
class RegenStepExecutionData;
class RegenStepRepository;
class RejectedViewRules;
class SegInPlaneRef;
class SketchHelper;
class TempDimData;
class Trf;
class TrimExtendAdapter;
class UpdateForDeletionArgs;
class XYZ;

class Element : public AObject, public ReferenceableClass {
    A_CLASS(Element)
public:
    explicit Element(ADocument* doc);
    ~Element() override;

    // ---- Identity and names (Element.cpp) -----------------------------------------------------------------------
    // Invalid until the element is added to its document.
    ElementId getId() const { return m_id; }
    // Can be called on a null pointer and then returns null; many callers rely on this.
    ADocument* getDocument() const { return this ? m_document : nullptr; }
    AObject* getDocumentObject_() const override { return reinterpret_cast<AObject*>(m_document); }  // its first base
    virtual ElementId getCategoryId() const { return m_categoryId; }
    void setCategoryId(ElementId categoryId);
    virtual const AString& getName(AString* name) const;  // also writes the name into the given text
    virtual void onSetName(const AString& /*name*/) {}
    virtual AString getFamilyName() const;
    // The UniqueElementKind of an element that is unique in its document; -1 for all others.
    virtual int getUniqueElementKey() const { return -1; }

    // ---- Membership (Element.cpp) -------------------------------------------------------------------------------
    ElementId getFamilyId() const { return m_familyId; }  // -1 if it is in no family
    void setFamilyId(ElementId familyId);
    void addElemToFamily(ADocument*, ElementId familyId) { setFamilyId(familyId); }
    bool isInAFamily() const { return m_familyId.isValid(); }
    bool isInUserInaccessibleFamily() const;  // in a family other than the document's owner family
    // Output arguments may be null. `modelGroupsOnly` ignores groups of annotations.
    bool isElementGroupMember(bool modelGroupsOnly = false, ElementId* groupId = nullptr,
                              ElementId* topGroupId = nullptr) const;
    ElementId getGroupId() const { return m_groupId; }
    void setGroupId(ElementId groupId);
    ElementId getOwnerDBViewId() const { return m_ownerViewId; }
    DBView* getOwnerDBView() const;
    void setOwnerDBView(const DBView* view);
    void setOwnerDBViewId(ElementId viewId);
    bool isElementViewSpecific() const { return m_ownerViewId.isValid(); }
    bool isElementViewSpecificToDBView(const DBView* view) const;
    void deprecatedSetSpecificDBViewId(ElementId viewId) { setOwnerDBViewId(viewId); }
    ElementId getAssocLevelId() const { return m_assocLevelId; }
    virtual bool supportAssocLevelId() const { return false; }
    Err setAssocLevelIdIfSupported(ElementId levelId);  // Err_NotApplicable if the element has no level
    void setAssocLevelId_Internal(ElementId levelId);
    void invalidateAssocLevelId() { setAssocLevelId_Internal(ElementId()); }
    ElementId getDesignOptionId() const { return m_designOptionId; }  // -1: the main model
    void setDesignOptionId(ElementId optionId);                       // also moves its inserts
    ElementId getCreatedPhaseId() const { return m_createdPhaseId; }
    ElementId getDemolishedPhaseId() const { return m_demolishedPhaseId; }
    void setPhaseCreated_(ElementId phaseId);
    void setPhaseDemolished_(ElementId phaseId);  // -1: never demolished
    virtual bool allowsPhases_() const { return m_createdPhaseId.isValid(); }
    ElementId getAssemblyInstanceId() const { return m_assemblyId; }
    void setAssemblyInstanceId(ElementId assemblyId);
    // The element that owns this one if it is a member of a group type without instances.
    ElementId getUnplacedOwnerId_() const { return m_unplacedOwnerId; }
    void setUnplacedOwnerId_(ElementId ownerId);
    bool isUnplaced_() const { return m_unplacedOwnerId.isValid(); }
    ElementId getSuperComponentId() const { return getSuperComponentId_(); }
    void getSubComponentIds(Arr<ElementId>* ids) const { getSubComponentIds_(ids); }

    // ---- State (Element.cpp) ------------------------------------------------------------------------------------
    // Transient elements are in the document and are regenerated, but not saved or undone.
    bool isTransient() const { return m_isTransient; }
    void setTransientBeforeAddingToDocument() { m_isTransient = true; }
    void makeTransient(ADocument* doc);
    void makePermanent(ADocument* doc);
    // Dummies represent something else, such as a preview. Their steps are skipped unless the regeneration helper
    // prevents that.
    bool isDummy() const { return m_flags & Dummy; }
    void setDummy(bool dummy);
    // A dummy copied in place of an element that wasn't copied, until a replacement is found.
    bool isPlaceholder() const { return m_flags & Placeholder; }
    void setPlaceholder(bool placeholder);
    // Moribund elements are removed by the next deferred deletion.
    bool isMoribund() const { return m_flags & Moribund; }
    void setMoribund(bool moribund);
    bool isLocked() const { return isLockedByElement() || isLockedByGroupMembership(); }
    bool isLockedByElement() const { return m_flags & Locked; }
    bool isLockedByGroupMembership() const { return m_groupId.isValid(); }
    bool isLockedByPartition() const { return false; }
    void setLocked_(bool locked);
    bool isLockedForRegen() const { return isLockedByElement(); }
    bool isLockedForRegenByElement() const { return isLockedByElement(); }
    bool isLockedForConstraintRegen() const { return isLockedByElement(); }

    // ---- Changing (Element.cpp) ---------------------------------------------------------------------------------
    void preTouch();  // call before writing to a stored field; does nothing for elements in no document
    void markAtomTouched(int atomType, int otherData = -1) const;
    void markAtomTouched(int atomType, ElementId other) const { markAtomTouched(atomType, other.getInt()); }

    // ---- Type (Element_Type.cpp) --------------------------------------------------------------------------------
    ElementId getTypeId() const { return getTypeId_(); }
    // A type that doesn't suit the element may be refused with a posted failure, which still returns Err_Success.
    // `resetDoorFlip` removes the flip of a door that becomes a curtain panel.
    Err changeTypeIdInternal(ElementId newTypeId, ElementId* out, bool resetDoorFlip);
    bool isValidType(const ElemRecAccess& candidate) const { return isValidTypeImpl(candidate); }
    virtual bool isValidTypeImpl(const ElemRecAccess& candidate) const;
    virtual void getAllMasterIds(kvo::Set<ElementId>* ids) const;  // the types that the element needs; masters only

    // ---- Regeneration (Element_Regeneration.cpp) ----------------------------------------------------------------
    // The caller takes ownership of the steps: one per geometry step, those of the cells, and the finish.
    virtual void getDetermRegenSteps(Arr<RegenStep*>* steps) const;
    OwnerArr<RegenStep> getDetermRegenStepsPublic() const;
    virtual void getAllAtoms(Arr<Atom>* atoms) const;
    // If `parents` is given, adds what the finish depends on besides the element's own steps; if null, runs the finish.
    virtual Err finishOrGetParents(Arr<Atom>* parents);
    // Lets the element react to a changed atom by adding steps to the repository; returns whether it added any. The
    // second pass starts when the first one adds nothing more.
    virtual bool propagateStep(const Atom& atom, RegenStepRepository* repository, bool secondPass, int mode) const;
    virtual void getNonDetermPropChildren(kvo::Set<ElementId>* children) const;
    virtual void getDependencyParents(kvo::Set<ElementId>* parents) const;
    // Atomic elements are regenerated in a single step, which calls regenAtomic.
    virtual bool isAtomic() const { return false; }
    virtual Err regenAtomic(const RegenStepExecutionData*) { return Err_Success; }
    virtual void getParentsAtomic(Arr<Atom>*) const {}
    virtual TrueFalseMaybe usePretouchAsStepDidNothingCriterionAtomic() const;
    // Whether changes to the element can affect the dimension constraints of its family.
    virtual bool constrainsFamily() const { return false; }

    // ---- Deletion and copying (Element_Regeneration.cpp) --------------------------------------------------------
    // parents: the element is deleted with any of these. referenced (may be null): it survives their deletion and is
    // notified.
    // Elements must report every id they store here and drop deleted ones in updateForDeletion. Copying relies on both:
    // `this` may then be in no document, and the document argument contains the elements that are not copied.
    virtual void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                    DependencySets* dependencies, kvo::Set<ElementId>* referenced) const;
    void addDeletionParentsToSets(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                  kvo::Set<ElementId>* referenced) const {
        addDeletionParents(args, parents, dependencies, referenced);
    }
    virtual void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                   ADocument* doc);
    virtual bool canDeletePick(const Pick& pick, const PickPredicate& isDeleted, const PickPredicate& isAsked,
                               AString* reason, ADocument* doc, bool*) const;
    virtual void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                 const kvo::Set<ElementId>& copied) const;

    // ---- Consistency (Element.cpp) ------------------------------------------------------------------------------
    // Repairs the element immediately, as a commit would.
    Err makeConsistent(ADocument* doc);
    virtual Err makeConsistentGivenSet(ADocument* doc, const kvo::Set<ElementId>& ids);
    bool existingElemIsValidInDocument() const { return existingElemIsValidInDocumentProtectedVirtual(); }
    virtual bool canRefViolateDesignOptionRules(const Element* referring) const;
    virtual void dumpElem(ADumpContext& out, bool full) const;

    // ---- Moving (Element_References.cpp) ------------------------------------------------------------------------
    // With `atoms`, these only report what a move would touch.
    virtual Err move(const double* vector, Arr<Atom>* atoms);
    virtual Err movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms);
    virtual Err getPreferredMoveNormVector(const Pick* pick, double* normal, bool* found) const;
    virtual int getFlipCapabilityAndCommands(Arr<CoreId::Enum>* commands) const;  // a value of FlipCapability

    // ---- References and picks (Element_References.cpp) ----------------------------------------------------------
    virtual bool convertPickToGeomRef(const Pick& pick, GeomRef* ref) const;
    virtual bool convertGeomRefToPick(const GeomRef& ref, Pick* pick) const;
    virtual bool convertPickToRef(const Pick& pick, Owner<Ref>* ref) const;
    Pick getWholeElementPick() const;
    Pick createWholeElementPick() const;
    GeomRef getWholeElementGeomRef() const;
    virtual Err getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const;
    virtual Err getUnderlyingRefPlane(const SegInPlaneRef& ref, const double* direction, const Plane* sketchPlane,
                                      Plane* plane, Arr<Atom>* parents) const;
    virtual Err toggleRef(const CurveSegInPlaneRef* ref, Owner<CurveSegInPlaneRef>* toggled, const ADocument* doc,
                          const XYZ& point) const;
    virtual void addAssociatedPicks(const DBView& view, const Pick& pick, OwnerArr<Pick>* picks) const;
    // The appearance of a reference in a plane, if the element knows more than its geometry shows; otherwise
    // Err_NotApplicable. Some lines exist only in a particular view. Output arguments may be null.
    Err getEffectiveSegInPlane(const SegInPlaneRef& ref, const Plane& plane, ElementId viewId, GLine* line, GArc* arc,
                               Owner<GCurve>* curve, Arr<Atom>* atoms) const {
        return getEffectiveSegInPlane_(ref, plane, viewId, line, arc, curve, atoms);
    }
    virtual bool isPriorityReference(const Pick& pick) const;
    virtual Err getRefsToDimensionFrom(bool bothSides, const Pick* pick, Arr<TempDimData>* refs) const;
    virtual Err createSelfDims(ADocument* doc, const Pick* pick, ElementId viewId, int viewType, const GView* view,
                               OwnerArr<Dimension>* dimensions, Arr<ElementId>* ids) const;
    // The type whose geometry is meant by references into the element's type, and its position; here -1 and the
    // identity.
    ElementId getGeomRefSymbolId() const { return getGeomRefSymbolIdImpl_(); }
    virtual bool getInstanceTrf(Trf* trf) const;

    // ---- Parameters (Element_Parameters.cpp) --------------------------------------------------------------------
    // Public access; these call the ...Impl operations, which subclasses override.
    Owner<ParameterValue> getParameterValue(ElementId paramId) const;
    Err setParameterValue(ElementId paramId, const ParameterValue* value);
    bool isParameterModifiable(ElementId paramId) const;
    bool isValidParameterValue(ElementId paramId, const ParameterValue* value, Owner<FailureMessage>* failure) const;
    void getParameterValueAtoms(ElementId paramId, Arr<Atom>* atoms) const;
    Err publicListParams(Arr<ElementId>* ids) const { return listParams(ids); }
    virtual Err listParams(Arr<ElementId>* ids) const;      // those displayed to the user
    virtual void listAllParams(Arr<ElementId>* ids) const;  // all that the element has
    virtual Err listAdditionalParamsToCopy(Arr<ElementId>* ids) const;
    virtual bool paramNeedsRegenToUpdateOtherParams(ElementId paramId) const;
    virtual void addInstParamIdsToMatch(Arr<ElementId>* ids) const;

    // The element's own values. Each id is in only one of these sets.
    const ParamValueSetInt& getIntParams() const;
    const ParamValueSetDouble& getDoubleParams() const;
    const ParamValueSetAString& getAStringParams() const;
    const ParamValueSetElementId& getElementIdParams() const;
    ParamValueSetInt& getIntParamsForWrite();
    ParamValueSetDouble& getDoubleParamsForWrite();
    ParamValueSetAString& getAStringParamsForWrite();
    ParamValueSetElementId& getElementIdParamsForWrite();
    void addParamInt(ElementId paramId, int value);
    void addParamDouble(ElementId paramId, double value);
    void addParamAString(ElementId paramId, const AString& value);
    void addParamElementId(ElementId paramId, ElementId value);
    Err removeParamInt(ElementId paramId);  // Err_NotFound if it isn't set
    Err removeParamDouble(ElementId paramId);
    Err removeParamAString(ElementId paramId);
    Err removeParamElementId(ElementId paramId);
    bool getParameterStorage(ElementId paramId, ParamStorage* value) const;
    void setParameterStorage(ElementId paramId, const ParamStorage& value);

    // ---- Graphics and geometry (Element_Graphics.cpp) -----------------------------------------------------------
    // The caller takes ownership. Null with `visible` true means that the stored model graphics should be drawn.
    virtual GRep* generateGRep(const DBView* view, bool* visible);
    GRep* generateGRepUseModelGRep(const DBView* view, bool* visible) const;
    const GRep* getGRep() const { return m_grep.get(); }
    GRep* getGRepForWrite();  // copies first if the graphics are shared with undo or a snapshot
    void addGRep(Owner<GRep> grep);
    GRep* getOrCreateAndAddBaseGRep();
    GRep* createBaseGRep() const { return createBaseGRep_(); }
    const SharedConst<GRep>& getSharedGRep() const { return m_grep; }
    void setSharedGRep(const SharedConst<GRep>& grep);
    const GeomTable& getGeomTable() const;
    GeomTable& getGeomTableForWrite();
    int getGeomGeneratorIdFromId(int geomId) const;
    const GNode* getGeometryFromId(int geomId) const;
    GNode* getGeometryFromIdForWrite(int geomId);
    const Geometry* getGeometry() const;
    bool getBBox(Outline* box) const;
    virtual int getPresentationType() const { return 0; }
    virtual RejectedViewRules getRejectedViewRules(const ElemRecAccess* record) const;
    virtual void addParentsToTweak(const DBView* view, Arr<ElementId>* parents) const;
    virtual Err tweakGRepsInView(const DBView* view, const Arr<ElementId>& tweaked) const;
    virtual bool isVisible(const DBView*) const { return true; }
    virtual int overloadedGetCreateSimilarCommand() const { return -1; }

    // ---- Geometry steps, which create the solids (Element_Graphics.cpp) ------------------------------------------
    const GeomStepList& getGeomSteps() const;
    GeomStepList& getGeomStepsForWrite();
    bool hasGeomSteps() const;
    void clearNonNonBRepGeomSteps();  // removes the steps that create solids
    const GeomSnapshots& getGeomSnapshots() const { return m_geomSnapshots; }
    GeomSnapshots& getGeomSnapshotsForWrite() { return m_geomSnapshots; }
    std::unique_ptr<GeomRebuild>& getGeomRebuild() { return m_geomRebuild; }  // null unless a rebuild is running

    // ---- Cells (Element_Cells.cpp) -------------------------------------------------------------------------------
    const CellList& getCells() const { return m_cells; }
    CellList& getCellsForWrite();
    void addCell(Cell* cell);  // takes ownership; replaces a cell of the same unique class
    void removeCell(const Cell* cell);
    PatternHelper* getPatternHelperForWrite();
    const PatternHelper* getPatternHelper() const;
    virtual PatternHelper* getOrCreatePatternHelper();
    void destroyPatternHelper();

    // ---- Helpers: how the element takes part in larger operations (Element_Helpers.cpp) --------------------------
    // The first four are never null; the others are null if they don't apply to the element.
    virtual RegenHelper* getRegenHelper();
    virtual const RegenHelper* getRegenHelper() const;
    virtual MoveHelper* getMoveHelper();
    virtual const MoveHelper* getMoveHelper() const;
    virtual PasteHelper* getPasteHelper();
    virtual const PasteHelper* getPasteHelper() const;
    virtual PartitionHelper* getPartitionHelper();
    virtual const PartitionHelper* getPartitionHelper() const;
    virtual FamilyHelper* getFamilyHelper() { return nullptr; }
    virtual const FamilyHelper* getFamilyHelper() const { return nullptr; }
    virtual LeaderHelper* getLeaderHelper() { return nullptr; }
    virtual const LeaderHelper* getLeaderHelper() const { return nullptr; }
    virtual OpeningAccessHelper* getOpeningAccessHelper() { return nullptr; }
    virtual const OpeningAccessHelper* getOpeningAccessHelper() const { return nullptr; }
    virtual SketchHelper* getSketchHelper() { return nullptr; }
    virtual const SketchHelper* getSketchHelper() const { return nullptr; }
    virtual GroupHelper* getGroupHelperForWrite() { return nullptr; }
    virtual const GroupHelper* getGroupHelper() const { return nullptr; }
    virtual const ExtrusionHelper* getExtrusionHelper() const { return nullptr; }
    virtual const DetailrepHelper* getDetailrepHelper() const { return nullptr; }
    // Whether a helper that is created on demand exists: 1 or 0.
    virtual int getDebugInternalFamilyHelperState() const { return 0; }
    virtual int getDebugInternalLeaderHelperState() const { return 0; }
    virtual int getDebugInternalSketchHelperState() const { return 0; }

    // ---- Extensions by other parts of the application (Element_Helpers.cpp) --------------------------------------
    virtual const CurveDriver* getCurveDriver() const { return nullptr; }
    virtual CurveDriver* getCurveDriverForWrite() { return nullptr; }
    virtual const ConnectorManager* getConnectorManager() const { return nullptr; }
    virtual ConnectorManager* getConnectorManagerForWrite() { return nullptr; }
    virtual ConnectorManager* createDefaultConnectorManager() { return nullptr; }
    virtual const DesignPropertyManager* getDesignPropertyManager() const { return nullptr; }
    virtual DesignPropertyManager* getDesignPropertyManagerForWrite() { return nullptr; }
    virtual DesignPropertyManager* createDefaultDesignPropertyManager() { return nullptr; }
    const AnalyticalModel* getAnalyticalModel() const { return getAnalyticalModel_(); }
    AnalyticalModel* getAnalyticalModelForWrite() { return getAnalyticalModelForWrite_(); }
    ElementId getAnalyticalModelId() const { return getAnalyticalModelId_(); }
    void setAnalyticalModelId(ElementId id) { setAnalyticalModelId_(id); }
    bool shouldUseRegenDependenciesForAutoJoin(const NeedAutoJoinData& data) const {
        return shouldUseRegenDependenciesForAutoJoin_(data);
    }
    void getSelectionFilterPath(Arr<AString>* path) const { getSelectionFilterPath_(path); }

protected:
    Element();  // used when a document is read

    virtual Err changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip);
    virtual ElementId getTypeId_() const { return m_typeId; }
    virtual ElementId getGeomRefSymbolIdImpl_() const { return ElementId(); }
    virtual bool existingElemIsValidInDocumentProtectedVirtual() const;
    virtual bool confusingButLegalDesignOptionReference_(const ADocument*, ElementId, FailureDefinitionId*,
                                                         FailureSeverity::Enum, RefType::Enum) const {
        return false;
    }
    virtual ElementId getSuperComponentId_() const { return ElementId(); }
    virtual void getSubComponentIds_(Arr<ElementId>*) const {}

    virtual Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const;
    virtual Err setParameterValueImpl(ElementId paramId, const ParameterValue* value);
    virtual bool isParameterModifiableImpl(ElementId paramId) const;
    virtual bool isValidParameterValueImpl(ElementId paramId, const ParameterValue* value,
                                           Owner<FailureMessage>* failure) const;
    virtual Err getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const;
    virtual void getAtomsMappedToParameters_(kvo::Map<ElementId, Arr<Atom>>* map) const;
    virtual void sortParams_(Arr<ElementId>* ids) const;

    virtual GRep* createBaseGRep_() const;
    // The trees in which geometry ids are looked up. Subclasses that store nodes outside the graphics add them here,
    // and must make the table forget any node they replace.
    virtual void getGeomTableRoots_(std::vector<const GNode*>* roots) const;
    virtual bool useCoarseModelGRepInNonCoarseViews_(ViewDetailLevel::Enum) const { return false; }
    virtual bool hasViewDependentGeometry_(ElementId) const { return false; }
    virtual bool hasLazyGeneratedGeometryOld_(ElementId) const { return false; }
    virtual Err getEffectiveSegInPlane_(const SegInPlaneRef& ref, const Plane& plane, ElementId viewId, GLine* line,
                                        GArc* arc, Owner<GCurve>* curve, Arr<Atom>* atoms) const;
    virtual Pick getWholeElementPick_() const;
    virtual void getSelectionFilterPath_(Arr<AString>* path) const;

    virtual TrimExtendAdapter* getTrimExtendAdapter_() const { return nullptr; }
    virtual TrimExtendAdapter* getTrimExtendAdapterFw_() { return nullptr; }
    virtual bool shouldUseRegenDependenciesForAutoJoin_(const NeedAutoJoinData&) const { return false; }
    virtual bool canHaveAnalyticalModel_() const { return false; }
    virtual const AnalyticalModel* getAnalyticalModel_() const { return getAnalyticalModelImpl_(); }
    virtual AnalyticalModel* getAnalyticalModelForWrite_() { return getAnalyticalModelForWriteImpl_(); }
    virtual ElementId getAnalyticalModelId_() const { return getAnalyticalModelIdImpl_(); }
    virtual void setAnalyticalModelId_(ElementId) {}
    virtual const AnalyticalModel* getAnalyticalModelImpl_() const { return nullptr; }
    virtual AnalyticalModel* getAnalyticalModelForWriteImpl_() { return nullptr; }
    virtual ElementId getAnalyticalModelIdImpl_() const { return ElementId(); }

    // Helpers, created on first use and kept as long as the element.
    Owner<RegenHelper> m_oRegenHelper;
    Owner<MoveHelper> m_oMoveHelper;
    Owner<PasteHelper> m_oPasteHelper;
    Owner<PartitionHelper> m_oPartitionHelper;

private:
    friend class DocTransactions;
    friend class ElementTable;  // sets the id and the document
    friend struct TemporaryElements;

    friend class ADocument;
    void onRestored();  // called after undo has replaced the stored fields
    void adoptId(ElementId id) { m_id = id; }

    enum Flag : int { Dummy = 1, Moribund = 2, Locked = 4, Placeholder = 8 };
    void setFlag(Flag flag, bool on);
    void setStoredId(ElementId Element::*member, ElementId value);

    ElementId m_id;
    bool m_isTransient = false;
    long m_preTouchStamp = 0;  // the last transaction that saved the element for undo
    long m_listedAt = 0;       // when the document last added it to its lists of changes; see ChangedElements
    ADocument* m_document = nullptr;
    std::unique_ptr<GeomRebuild> m_geomRebuild;

    // Stored
    int m_flags = 0;
    ElementId m_familyId;
    ElementId m_categoryId;
    ElementId m_typeId;
    ElementId m_ownerViewId;
    ElementId m_groupId;
    ElementId m_assocLevelId;
    ElementId m_designOptionId;
    ElementId m_createdPhaseId;
    ElementId m_demolishedPhaseId;
    ElementId m_assemblyId;
    ElementId m_unplacedOwnerId;
    CellList m_cells;
    Owner<ParamValueSetInt> m_intParams;  // null until a value is set
    Owner<ParamValueSetDouble> m_doubleParams;
    Owner<ParamValueSetAString> m_stringParams;
    Owner<ParamValueSetElementId> m_elementIdParams;
    Owner<GeomStepList> m_geomSteps;
    Owner<GeomTable> m_geomTable;
    SharedConst<GRep> m_grep;
    GeomSnapshots m_geomSnapshots;  // copied for undo, but not saved
};
