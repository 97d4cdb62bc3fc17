// Finishes an in-place family. The parts of the building that its content depends on are copied into it; its type and
// instance are created or updated, and editing returns to the document itself.
#define A_SOURCE "Elem\\FamilyIO"
#include "Authoring/InPlaceEditing.h"

#include "Ductory/ConnectorElem.h"
#include "Family/Family.h"
#include "Family/FamilyElemIPFRef.h"
#include "Family/FamilyUtil.h"
#include "Family/FamilyVersionKey.h"
#include "Instances/CreateFamInstUserData.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchGrid.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/FamilyContent/SpatialElementCalculationPoint.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Sketches/EdgeRefCurveData.h"
#include "Kernova/Sketches/Sketch.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Module/UserInterfaceHooks.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Ostrel/Outline.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/PartitionTableInterface.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Project/EditModeMgr.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "TovelDB/Transactions/PostedWarning.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "TovelDB/Transactions/Transaction.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"

#include <algorithm>
#include <cmath>

namespace {

using IdSet = kvo::Set<ElementId>;
using IdMap = kvo::Map<ElementId, ElementId>;

constexpr FailureDefinitionId kUnusedVoidsInMass("{3F7905AA-E4CC-4ACB-9E30-BCD7BEE04764}");
constexpr FailureDefinitionId kVoidsNotUsed("{63362D5D-E307-4D0D-A40C-95374220149B}");

// The initializers at namespace scope define the two failures before checkUnusedVoidsBeforeFinish
// posts one of them. Both allow deletion, which matches the DeleteElements resolution that is
// attached to the message there.
const RegisterFailureDefinition kUnusedVoidsInMassRegistered =
    defineFailure(kUnusedVoidsInMass, FailureSeverity::Error, {"String_Family_UnusedVoidsInMass", 6197})
        .addDeletion({"IDS_DELETE_ELEMENTS", 38857});
const RegisterFailureDefinition kVoidsNotUsedRegistered =
    defineFailure(kVoidsNotUsed, FailureSeverity::Error, {"String_Family_VoidsNotUsed", 6211})
        .addDeletion({"IDS_DELETE_ELEMENTS", 38857});

template <class Visit>
void forEachMember(const Family& family, Visit visit) {
    // Ids without an element are skipped, so visit gets no null pointer. The loop runs over the
    // family's own contents, so visit must not add or remove members; steps that delete members
    // work on a copied list of ids instead.
    for (const auto& [id, index] : family.getContents())
        if (Element* element = family.getDocument()->getElement(id))
            visit(element);
}

// Decides in exec whether the family counts as empty. Members that isFamilyElemUserCreated rejects
// don't count, so a family can still hold elements and be empty in this sense.
bool hasUserCreatedContents(const Family& family) {
    const AllowUnplacedElemAccess access(family.getDocument());
    const Arr<ElementId> members = family.getContents().getIds();
    return std::any_of(members.begin(), members.end(), [&](ElementId id) {
        const Element* element = family.getDocument()->getElement(id);
        return element && isFamilyElemUserCreated(element);
    });
}

// ---- Dependencies of the content ----------------------------------------------------------------------------------

// A wall's end edge depends on the walls that are joined there.
void collectWallsJoinedToEdgeRefHosts(const Family& family, IdSet* ids) {
    const auto add = [ids](const Arr<VWall*>& walls) {
        for (const VWall* wall : walls)
            ids->insert(wall->getId());
    };
    // The path goes from a curve to its edge reference data, then to the element that the
    // reference names, and ends if that isn't a wall.
    forEachMember(family, [&](const Element* element) {
        const auto* curve = asKindOf<const CurveElem>(element);
        const auto* edge = curve ? asKindOf<const EdgeRefCurveData>(curve->getUserData()) : nullptr;
        const auto* wall =
            edge ? family.getDocument()->getElementAs<VWall>(edge->getGeomRef().getElementId()) : nullptr;
        if (!wall)
            return;
        Arr<int> joins;
        wall->getCurveDriver()->getControlJoinIds(&joins);
        for (int i = 0; i < joins.size(); ++i) {
            Arr<VWall*> walls;
            wall->getWallsAtControlJoin_(i, &walls);
            add(walls);
        }
        for (int i = 0; i < wall->getCurveDriver()->getNumSideJoins(); ++i) {
            Arr<VWall*> walls;
            wall->getWallsAtSideJoin_(i, &walls);
            add(walls);
        }
    });
}

// The family's own members are erased last, because both collecting steps can add them: members
// refer to each other as well as to the building.
void collectOutsideRelatedIds(const Family& family, IdSet* ids) {
    forEachMember(family, [&](const Element* element) { collectElementIds(*element, ids); });
    collectWallsJoinedToEdgeRefHosts(family, ids);
    for (const auto& [id, index] : family.getContents())
        ids->erase(id);
}

// Only hosts and the sketches that shape them are copied into the family.
void keepHostsWithSketches(const Family& family, bool isStandalone, IdSet* ids) {
    const ADocument* doc = family.getDocument();
    // The sketch ids are gathered in a separate list, because the set can't grow while erase_if
    // walks through it. Adding them afterwards also keeps them from being filtered out, since
    // sketches and their curves aren't hosts.
    Arr<ElementId> inSketches;
    std::erase_if(*ids, [&](ElementId id) {
        const Element* element = doc->getElement(id);
        if (asKindOf<const Family>(element) && element != &family)
            A_WARN("family directly refers to another family");
        const auto* host = asKindOf<const HostObj>(element);
        // True removes the id. For a standalone curtain panel this empties the set, so apart from
        // sketches, which are read further down, nothing is left to copy. Missing elements are
        // removed too, because the cast gives null for them.
        if (isStandalone || !host || host->shouldHaveCGDriver() || host->hasCurtainGridDriver_() ||
            host->getCategoryId() == OST_BuildingPad)
            return true;
        const SketchHelper* helper = host->getSketchHelper();
        if (const Sketch* sketch = helper ? helper->getSketch() : nullptr) {
            inSketches.append(sketch->getId());
            sketch->appendElemIds(&inSketches, false);
            sketch->appendCLineIds(&inSketches);
        }
        return false;
    });
    for (ElementId id : inSketches)
        if (id.isValid())
            ids->insert(id);
}

// ---- The level of a door or a floor -------------------------------------------------------------------------------

ElementId chooseAmongRelated(const ADocument* doc, bool highest, const IdSet& ids) {
    // Elements that aren't levels are passed over. Without any level the result is an invalid id,
    // and chooseInPlaceFamilyLevel goes on to the geometry. The comparisons are strict, so of two
    // levels at the same height the first one stays.
    const Level* chosen = nullptr;
    for (ElementId id : ids) {
        const auto* level = doc->getElementAs<Level>(id);
        if (level && (!chosen || (highest ? level->getElevation() > chosen->getElevation()
                                          : level->getElevation() < chosen->getElevation())))
            chosen = level;
    }
    return chosen ? chosen->getId() : ElementId();
}

// For categories other than doors and floors the result is an invalid id, in line with
// settleLevel, which removes the level of such instances.
ElementId chooseInPlaceFamilyLevel(const ADocument* doc, const Family& family, const IdSet& related) {
    const bool isFloor = family.getFamilyCategoryId() == OST_Floors;
    if (!isFloor && family.getFamilyCategoryId() != OST_Doors)
        return ElementId();
    if (const ElementId id = chooseAmongRelated(doc, isFloor, related); id.isValid())
        return id;
    Outline box;
    // Members without graphics or without a box of their own add nothing, so the box can stay
    // empty even though the family has contents.
    forEachMember(family, [&](const Element* element) {
        Outline own;
        if (element->getGRep() && element->getBBox(&own))
            box.addOutline(own);
    });
    const ElementId option = family.getDesignOptionId(), owner = family.getUnplacedOwnerId_();
    if (box.isEmpty()) {
        A_WARN("Family contents: outline was empty");
        return findLowestLevel(doc, option, owner);
    }
    // A floor is matched by its top and a door by its bottom. With contents from z = 2 to z = 10,
    // a floor gets the level nearest to 10 and a door the one nearest to 2.
    const double height = isFloor ? box.getMax().z : box.getMin().z;
    const Level* nearest = findNearestLevel(doc, height, option, owner);
    return nearest ? nearest->getId() : ElementId();
}

// ---- Finishing ----------------------------------------------------------------------------------------------------

void leaveMode(ADocument* doc) {
    // Clearing the owner family comes first. It also keeps leaveModeOfDeletedFamily from acting a
    // second time, because that check returns when the owner id is invalid.
    doc->setOwnerFamilyId(ElementId(), ElementId(), false);
    markBrowserDirty(doc);
    EditModeMgr::pushOrPopAll(doc, false);
}

// Deleting the component being edited ends its editing.
void leaveModeOfDeletedFamily(ADocument* doc) {
    const ElementId familyId = doc->getOwnerFamilyId();
    // Acts if the document still names an owner family whose element is gone while an edit mode is
    // open. In the other cases there is nothing to leave.
    if (!familyId.isValid() || doc->getElement(familyId) || EditModeMgr::getDepth(doc) == 0)
        return;
    leaveMode(doc);
    doc->setFamilyOwned(false);  // the deleted family can't report it any more
}
const RegisterSettledCheck kDeletedFamily(leaveModeOfDeletedFamily, RegisterSettledCheck::Changes::Nothing);

// Carries the state of one finishing run. An object is good for a single call of exec: the
// parents, the copies and the level are filled in along the way and aren't reset. Methods that
// return Err may leave the document half changed, and the caller rolls back.
class InPlaceFinish {
public:
    // The family id is stored separately because it is still needed after deleteEmptyFamily has
    // deleted the family. The edited group is read here, before leaveMode ends the editing, and
    // used at the end of makeTypeAndInstance.
    InPlaceFinish(ADocument* doc, Family* family, ElementId levelId)
        : m_doc(doc),
          m_family(family),
          m_familyId(family->getId()),
          m_levelId(levelId),
          m_groupId(doc->getEditedGroupId()) {}

    // The order matters. Contents are completed and rehosted while the family is open, then the
    // mode is left, the family data is recomputed from the final contents, and type and instance
    // follow from that data. A nonzero result of any step ends the run at once.
    Err exec(ElementId* instanceId) {
        m_family->setAppVersionAtLoadFam(FamilyVersionKey::Current);
        if (m_family->shouldHaveGeomRefHandles())
            m_family->setFamGeomRefHandles();
        if (m_family->synchronizeParamValuesDown())
            return Err_Failure;
        // Tested before anything is copied, since the copied hosts would add to the contents.
        if (!hasUserCreatedContents(*m_family))
            return deleteEmptyFamily();
        deleteUnlockedAlignments();
        // Has to come before the panel test, which needs the instance. On the first finish both
        // pointers are null here.
        findOwners();
        m_isStandalone = isStandaloneCurtainPanel(m_instance);
        if (const Err result = copyHosts())
            return result;
        if (m_family->updateForLooseLabeledDimensions(true, false))
            return Err_Failure;
        m_family->computeAndSetFamilyReferenceIdxMgr(m_family);
        leaveMode(m_doc);
        updateFamilyData();
        // Looked up again, so that the steps below don't depend on pointers taken before the
        // contents were copied, rehosted and made consistent.
        findOwners();
        if (m_isStandalone ? reactivateType() : makeTypeAndInstance())
            return Err_Failure;
        if (m_instance && !hasDataOfItsCategory(*m_instance))  // its category was changed
            createFamInstUserData(m_instance, m_instance->getCategoryId());
        updateConnectors();
        // The last regeneration takes in the connectors as well, and the views are refreshed after
        // it so that they show the final state.
        if (regenerate(4))
            return Err_Failure;
        markAllViewsStaleForInstance(m_doc, m_instance);
        redrawAllViews(m_doc);
        m_family->initOutOfFamilyHostsForWorkplaneViewer();
        if (instanceId && m_instance)
            *instanceId = m_instance->getId();
        return Err_Success;
    }

private:
    // The stage tells the regenerations of a run apart: 1 follows the deletion of an empty family,
    // 2 the type, 3 the instance and 4 the connectors. For family 500, the one after the type is
    // named "finishFamilyImpl-500-2".
    Err regenerate(int stage) {
        return m_doc->regenerate(
            RegenerateOptions(AString::format("finishFamilyImpl-%d-%d", m_familyId.getInt(), stage)));
    }

    // Follows the links from family to type to instance. A null pointer is a normal result:
    // prepareType then creates the type, and placeInstance the instance.
    void findOwners() {
        m_type = m_doc->getElementAs<FamilySymbol>(m_family->getOwnerSymbolId());
        m_instance = m_type ? m_doc->getElementAs<FamilyInstance>(m_type->getOwnerInstanceId()) : nullptr;
    }

    Err deleteEmptyFamily() {
        // Declining counts as a failure, so the family stays open. Confirming ends in Err_Success
        // without an instance, so callers must not take success as proof that there is one.
        if (!getUIIFunInst_confirmDeleteEmptyFamily(false)())
            return Err_Failure;
        // The mode is left while the family still exists. After the next line m_family must not be
        // used any more, which is why regenerate works with the stored id.
        leaveMode(m_doc);
        m_doc->deleteElementAndChildren(m_familyId);
        if (const Err result = regenerate(1))
            return result;
        redrawAllViews(m_doc);
        return Err_Success;
    }

    // An alignment only has an effect while it is locked.
    void deleteUnlockedAlignments() {
        // A copy of the ids, because deleting an alignment changes the contents.
        const Arr<ElementId> members = m_family->getContents().getIds();
        for (ElementId id : members) {
            const auto* dimension = m_doc->getElementAs<Dimension>(id);
            ElementEvaluator evaluator(ElementEvaluatorKind::Alignment, dimension);
            // Dimensions with several segments stay, even if none of them is locked, and so do
            // dimensions that aren't constraints.
            if (dimension && dimension->isConstraintElem() && dimension->getNumSegs(evaluator) == 1 &&
                !dimension->isSegLocked(evaluator, 0))
                m_doc->deleteElementAndChildren(id);
        }
    }

    // The content gets copies of its hosts, because the building may change independently.
    Err copyHosts() {
        // Read while the contents still refer to the building, so the set holds the originals.
        // rehostOnCopies adds the matching copies.
        FamilySymbol::extractSetOfInPlaceTotalParentIds(m_family, &m_totalParents);
        IdSet related;
        collectOutsideRelatedIds(*m_family, &related);
        keepHostsWithSketches(*m_family, m_isStandalone, &related);
        // Drops the pairs of the previous finish. Otherwise they would stay next to the ones that
        // rehostOnCopies adds.
        m_family->clearDummyRefs();
        // A level given by the caller wins, then the one the instance already has; a new one is
        // chosen if both are missing. This happens before the copying, because copied walls among
        // the contents would enlarge the box that the level is chosen from.
        if (!m_levelId.isValid() && !(m_instance && m_instance->getAssocLevelId().isValid()))
            m_levelId = chooseInPlaceFamilyLevel(m_doc, *m_family, related);
        // Copies the hosts only, without the elements placed in them.
        ElementCuttingOptions cutting;
        cutting.withCopyChildren = cutting.withRequiredElements = false;
        const FamIdSetter joinFamily(m_doc, m_familyId);
        if (copyElementsInPlace(m_doc, nullptr, Arr<ElementId>(related.begin(), related.end()), &m_copies, cutting))
            return Err_Failure;
        // Pairs whose copy doesn't exist are dropped, since the contents and the references would
        // otherwise be directed to missing elements.
        std::erase_if(m_copies, [this](const auto& pair) { return !m_doc->getElement(pair.second); });
        if (m_copies.empty())
            return Err_Success;
        return rehostOnCopies();
    }

    Err rehostOnCopies() {
        // The ids are copied first, so that changes to the contents during makeConsistent don't
        // disturb the loop.
        const Arr<ElementId> members = m_family->getContents().getIds();
        for (ElementId id : members) {
            Element* element = m_doc->getElement(id);
            if (!element)
                continue;
            m_doc->preTouchElement(id);
            // The map leads from the originals to the copies, so a member hosted by a building
            // wall now refers to the family's copy of it.
            changeHosts(element, m_copies);
            if (element->makeConsistent(m_doc))
                return Err_Failure;
        }
        // If wall 100 was copied as 200, the family gets the dummy reference from 200 to 100. If
        // 100 is a total parent, 200 becomes one too. makeTypeAndInstance later gives the instance
        // the same pair as 100 and 200.
        for (const auto& [outside, copy] : m_copies) {
            m_family->addDummyRefId(copy, outside);
            // One type id is added for each dummy reference, which keeps the two lists in step.
            m_family->addDummyRefTypeId(1);
            if (m_totalParents.contains(outside))
                m_totalParents.insert(copy);
        }
        return Err_Success;
    }

    void updateFamilyData() {
        Arr<ElementId> shown;
        // The flags start as false and are set on the family even if they stay so. A family that
        // has lost its last opening or nested instance is therefore corrected as well.
        bool hasInstances = false, hasRoomPoint = false, hasOpenings = false, hasVoids = false;
        for (const auto& [id, index] : m_family->getContents()) {
            const Element* element = m_doc->getElement(id);
            if (!element) {
                A_WARN("Bad inplace family contents");
                continue;
            }
            m_doc->preTouchElement(id);
            shown.append(id);
            hasInstances = hasInstances || asKindOf<const FamilyInstance>(element);
            hasRoomPoint = hasRoomPoint || asKindOf<const SpatialElementCalculationPoint>(element);
            hasOpenings = hasOpenings || asKindOf<const Opening>(element);
            hasVoids = hasVoids || asKindOf<const ComplexOpening>(element);
        }
        m_family->setHasAnyCuts(hasOpenings, hasVoids);
        m_family->setHasInstances(hasInstances);
        m_family->setHasRoomCalculationPoint(hasRoomPoint);
        m_doc->changeAppearance(shown);
        SketchGrid::updateSketchGridsOnModeChange(m_doc);
        m_family->computeOutOfFamilyRefs();
        m_family->computeFamSymDepObjs();
        ConnectorElem::computeAndSetFamilyData(m_family, m_family, nullptr);
    }

    // A panel keeps its position in the curtain wall.
    Err reactivateType() {
        // Needs the type and the instance that exec has just looked up. Neither is created here,
        // and the origin isn't set.
        m_type->markTouchedAfterParamChange();
        m_type->setActive(true, nullptr);
        m_instance->markAtomTouched(AtomType::InstanceTransform);
        return m_instance->makeConsistent(m_doc);
    }

    // The type comes first and is regenerated before the instance is placed, because placeInstance
    // reads the origin from the type. After prepareType and placeInstance, both pointers are set.
    Err makeTypeAndInstance() {
        prepareType();
        if (regenerate(2))
            return Err_Failure;
        placeInstance();
        m_instance->markAtomTouched(AtomType::InstanceTransform);
        // The references of the previous finish go first, so that the instance ends up with
        // exactly the pairs of the current copies.
        m_instance->clearFamilyRefs();
        for (const auto& [outside, copy] : m_copies)
            m_instance->addRef(new FamilyElemIPFRef(outside, copy));
        settleLevel();
        if (m_instance->makeConsistent(m_doc))
            return Err_Failure;
        m_instance->makeSymbolConsistent(m_doc);
        m_instance->markAtomTouched(AtomType::TypeChoice);
        // makeConsistent runs a second time because the regeneration follows changes to the symbol
        // and the type choice. It is skipped if the regeneration fails.
        if (regenerate(3) || m_instance->makeConsistent(m_doc))
            return Err_Failure;
        // Without an element for the stored group id, the instance simply isn't added to a group.
        if (Element* group = m_doc->getElement(m_groupId))
            if (GroupHelper* helper = group->getGroupHelperForWrite())
                helper->addMember(m_instance->getId());
        return Err_Success;
    }

    void prepareType() {
        if (m_type)
            m_type->clearFamilyRefs();
        else
            m_type = addOwnerSymbol(m_doc, m_family);
        // Must stay ahead of initSetOfInPlaceTotalParentIds. It reads the old parents from the
        // type, and once the new set is stored, the hosts that are no longer parents couldn't be
        // found and would keep their cuts.
        removeInstanceCutoutsFromOldParents();
        m_type->setActive(true, nullptr);
        m_type->markTouchedAfterParamChange();
        m_type->initSetOfInPlaceTotalParentIds(m_totalParents);
        m_type->getParamsForWrite()->assignGeomRefHandles(*m_family->getDefaultParams());
    }

    void removeInstanceCutoutsFromOldParents() {
        // On the first finish there is no instance yet, so no host can carry a cut made by it.
        if (!m_instance)
            return;
        IdSet parents;
        m_type->addSetOfInPlaceTotalParentIds(&parents);
        for (ElementId id : parents)
            if (auto* host = m_doc->getElementAs<HostObj>(id))
                WallCutoutGStepBase::remove(host, m_instance->getId(), true, true);
    }

    // Type and instance get the position of the content as their origin.
    void placeInstance() {
        XYZ origin;
        m_type->getOrigin(&origin);
        // An existing instance is moved to the new origin and keeps its id, so references to it
        // from elsewhere stay valid. Its direction is reset to the x axis, as the contents are
        // already drawn in their final orientation.
        if (m_instance) {
            m_instance->setInstanceOrigin(origin, true);
            m_instance->setRefDir({1, 0, 0}, false);
            if (m_type->getParams().hasGeomRefHandles()) {
                m_instance->getInstanceParamsForWrite()->assignGeomRefHandles(m_type->getParams());
                m_instance->markAtomTouched(AtomType::GeomRefHandles);
            }
            return;
        }
        m_instance = FamilyInstance::create(m_doc, origin.data(), m_type->getId());
        // The instance is added to the document before its id is used for the partition and the
        // owner link.
        m_doc->addElement(m_instance);
        PartitionTableWriteAccess partitions(m_doc);
        partitions->setPartitionIdOf(m_instance->getId(), partitions->getPartitionIdOf(m_familyId));
        // This link lets findOwners reach the instance at the next finish. Without it, a second
        // instance would be created.
        m_type->setOwnerInstanceId(m_instance->getId());
    }

    void settleLevel() {
        const ElementId category = m_family->getFamilyCategoryId();
        if (category != OST_Doors && category != OST_Floors)
            m_instance->invalidateAssocLevelId();
        else if (m_levelId.isValid())
            m_instance->setAssocLevelId(m_levelId);
        // The family keeps its previous elevation if the instance has no level.
        if (const Level* level = m_instance->getAssocLevel())
            m_family->setInplaceFamElevation(level->getElevation());
    }

    void updateConnectors() {
        if (!m_instance)
            return;
        // A manager is created if the type has connector data and the instance has none yet. The
        // next step then covers both a new manager and an existing one.
        if (!m_instance->getConnectorManager() && !m_type->getConnectorData().empty())
            m_instance->createDefaultConnectorManager();
        if (ConnectorManager* connectors = m_instance->getConnectorManagerForWrite())
            connectors->createDefaultConnectors();
        BasicWarning(PostedWarningType::InstanceConnectors, m_instance->getId()).updateWarning(m_doc, false);
    }

    ADocument* m_doc;
    // Dangling once deleteEmptyFamily has deleted the family.
    Family* m_family;
    const ElementId m_familyId;
    ElementId m_levelId;
    const ElementId m_groupId;  // the group that the instance belongs to
    FamilySymbol* m_type = nullptr;
    FamilyInstance* m_instance = nullptr;
    bool m_isStandalone = false;
    IdSet m_totalParents;  // elements that the content can't exist without
    IdMap m_copies;        // from the content's dependencies to the family's copies
};

// ---- Unused voids -------------------------------------------------------------------------------------------------

IdSet findUnusedVoids(const Family& family) {
    const bool isMass = family.getFamilyCategoryId() == OST_Mass;
    IdSet voids;
    forEachMember(family, [&](const Element* element) {
        const auto* form = element->isUnplaced_() ? nullptr : asKindOf<const GenSweep>(element);
        // In a mass, a void counts as unused even if it belongs to a complex opening; in other
        // categories that membership counts as use. Being part of a geometry combination counts as
        // use in both cases.
        if (form && form->isVoid() && (isMass || !isAMemberOfAComplexOpening(element, ElementId(), nullptr)) &&
            !GeomCombination::getContainingGeomCombination(element))
            voids.insert(element->getId());
    });
    return voids;
}

// Offers to delete the voids. True if the family stays open.
bool checkUnusedVoidsBeforeFinish(ADocument* doc, const Family& family) {
    constexpr int kChangesStand = 2;
    const AllowUnplacedElemAccess access(doc);
    const IdSet voids = findUnusedVoids(family);
    if (voids.empty())
        return false;
    // This transaction is finished before finishInPlaceFamily starts its own, so deleting the
    // voids is a step separate from the finishing.
    Transaction transaction({A_SOURCE, __LINE__}, doc, ResourceId("String_Family_DeleteVoids", 6201), 1);
    Owner<FailureMessage> message(
        new FailureMessage(family.getFamilyCategoryId() == OST_Mass ? kUnusedVoidsInMass : kVoidsNotUsed));
    message->setRefsToShow(voids);
    message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(voids));
    doc->postError(std::move(message));
    transaction.setEndOptions(EndUndoTransactionOptions(true));
    // The result is tested as a set of bits. With 3, the bit for 2 is set and the finishing goes
    // on; with 1 it isn't, and the family stays open.
    return !(transaction.commitDeprecated() & kChangesStand);
}

}  // namespace

Err finishFamilyImplCommon(ADocument* doc, Family* family, const ElementId& levelId, ElementId* instanceId) {
    // Reset before the first return, so that each failure and the deletion of an empty family
    // leave -1 behind.
    if (instanceId)
        *instanceId = ElementId();
    if (!family->isInPlace())
        return A_WARNED(Err_Failure, "Not an in-place family.");
    // These three objects must live until exec has returned, as they apply to everything it does.
    const ExcludePretouchesFromUndoNecessityCheck exclude(doc);
    const UserChangeSetter byUser(doc, 2);
    const AllowUnplacedElemAccess access(doc);
    return InPlaceFinish(doc, family, levelId).exec(instanceId);
}

Err finishFamilyImpl(ADocument* doc, Family* family, ElementId* instanceId) {
    return finishFamilyImplCommon(doc, family, ElementId(), instanceId);
}

Err finishFamilyImplForIFC(ADocument* doc, Family* family, const ElementId& levelId) {
    const EarlierCalls::Whole call(doc);
    return finishFamilyImplCommon(doc, family, levelId, nullptr);
}

Err DLLAccess_TarnholdImpl::finishInPlaceFamily(ADocument* doc, ElementId* instanceId) {
    const EarlierCalls::Whole call(doc);
    if (instanceId)
        *instanceId = ElementId();
    Family* family = getOwnerFamily(doc);
    // Nothing to finish is reported as success, but with an id of -1.
    if (!family)
        return A_WARNED(Err_Success, "Missing family");
    // In loadable families, unused voids are allowed: they cut the hosts of the instances.
    if (!family->isInPlace())
        return A_WARNED(Err_Failure, "Not an in-place family.");
    if (checkUnusedVoidsBeforeFinish(doc, *family))
        return Err_Failure;
    // Affects the name of the transaction and nothing else. During playback of older journals a
    // mass gets the general family name.
    const bool isMass = family->getFamilyCategoryId() == OST_Mass && !FYI::filePlayingIsOlderThan("1.653");
    Transaction transaction({A_SOURCE, __LINE__, "FamilyIO_1"}, doc,
                            isMass ? ResourceId("IDS_MASS_ELEMENT", 42201) : ResourceId("IDS_FAMILY", 8312), 1);
    Err result = finishFamilyImplCommon(doc, family, ElementId(), instanceId);
    if (result == Err_Success)
        result = transaction.commit();
    // exec may already have stored an id when the commit fails. It is taken back, because the
    // instance wasn't committed.
    if (result && instanceId)
        *instanceId = ElementId();
    return result;
}
