// Answers the questions that copying and pasting ask about a family instance: whether it may be
// copied, what comes along with it, and what the target has to supply. Before a cut,
// canCopyInternal can refuse; addDesiredRefs then names elements to copy with the instance, while
// addDummyParents names those it depends on, such as hosts, planes and levels. Both only add to
// the caller's set and keep what is in it. The answers are read from the instance at each call, so
// the helper holds no state but its pointer to the instance.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstPasteHelper"
#include "Copying/FamInstPasteHelper.h"

#include "Copying/ColumnWatchRule.h"
#include "Copying/FixtureWatchRules.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Family/GridFamRef.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/ResourceId.h"
#include "Placement/Placing.h"
#include "Structure/ColumnAttachment.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/PickPredicate.h"
#include "TovelDB/Links/CopyWatchUtil.h"
#include "TovelDB/Pasting/PasteArguments.h"
#include "Types/FamilySymbol.h"
#include "Wallix/CleanPairGStep.h"

PasteHelper* FamilyInstance::getPasteHelper() { return makeOnce<FamilyInstancePasteHelper>(m_oPasteHelper, this); }
// Shares the helper with the other overload, so the cast lets a const instance fill its member
// m_oPasteHelper.
const PasteHelper* FamilyInstance::getPasteHelper() const {
    return const_cast<FamilyInstance*>(this)->getPasteHelper();
}

FamilyInstancePasteHelper::FamilyInstancePasteHelper(FamilyInstance* instance)
    : PasteHelper(instance), m_instance(instance) {}

// ---- Elements copied with the instance ------------------------------------------------------------------------------

namespace {

// Keeps invalid ids out of the sets, since many of the references below are optional.
void addValid(ElementId id, kvo::Set<ElementId>* ids) {
    if (id.isValid())
        ids->insert(id);
}

// An in-place instance is copied by copying its content.
class PickedWithContent : public PickPredicate {
public:
    // Keeps references only, so both arguments must outlive the predicate. In canCopyInternal it
    // is a temporary that lasts until the call to canCopy returns.
    PickedWithContent(const PickPredicate& picked, const FamilyBase& family) : m_picked(picked), m_family(family) {}
    bool operator()(ElementId id) const override { return m_picked(id) || m_family.containsElementId(id); }
    // Only the test by id is widened to the content of the family; a Pick must satisfy the
    // original predicate.
    bool operator()(const Pick& pick) const override { return m_picked(pick); }

private:
    const PickPredicate& m_picked;
    const FamilyBase& m_family;
};

}  // namespace

// The message is set only by the refusals decided here; for an in-place family, the helper of the
// family receives the same pointer and decides.
bool FamilyInstancePasteHelper::canCopyInternal(const PickPredicate& picked, ResourceId* message,
                                                const ElementCuttingOptions& options, CanCopyArgs* args) const {
    const ElementId host = m_instance->getHostId();
    // A member of a grid can't stand without its host, so it may be copied only if the host is
    // picked, too.
    if (isGridMember(*m_instance) && !picked(host)) {
        *message = ResourceId("IDS_CANT_COPY_MULLIONS", 190);
        return false;
    }
    // A free driver that has not lost its face prevents the copy, whatever else is picked. If the
    // face is lost, the copy is allowed as far as this test goes.
    if (const PointOnFaceDriver* driver = m_instance->getPointOnFaceDriver();
        driver && driver->isFree() && !driver->hasLostFace()) {
        *message = ResourceId("String_Family_CantCopyFaceHostedMonitoringElements", 6011);
        return false;
    }
    const FamilyBase* family = m_instance->getFamInstFamilyBase();
    // Without a family, or with one that is not in-place, nothing more can object. The null test
    // has to come first.
    return !family || !family->isInPlace() ||
           family->getPasteHelper()->canCopy(PickedWithContent(picked, *family), message, options, args);
}

// Structural columns are tested first and so get their own helper even if their category were
// eligible as a fixture. For other categories the result is null, which callers must expect.
Owner<const CopyWatchHelper> FamilyInstancePasteHelper::getCopyWatchHelper() const {
    if (m_instance->getCategoryId() == OST_StructuralColumns)
        return Owner<const CopyWatchHelper>(new FamInstCopyWatchHelper);
    const bool isFixture = CopyWatchUtil::isEligibleCategoryForFixtureCopyWatch(m_instance->getCategoryId());
    return Owner<const CopyWatchHelper>(isFixture ? new FixtureCopyWatchHelper : nullptr);
}

// The level is wanted only if the instance has a host. An in-place instance also adds what its
// references depend on, as its content is copied.
void FamilyInstancePasteHelper::addDesiredRefs(kvo::Set<ElementId>* ids) {
    if (m_instance->getHost())
        addValid(m_instance->getAssocLevelId(), ids);
    addValid(m_instance->getFreeFamilyHostId(), ids);
    // The flag tells the shared function which set is wanted: false here, true in addDummyParents.
    if (const FamInstUserData* data = m_instance->getFamInstUserData())
        data->addDesiredRefsOrDummyParentsForPasteHelper(ids, false);
    const FamilyBase* family = m_instance->getFamInstFamilyBase();
    // The null test of the family is part of the loop condition, so without a family the body
    // never runs.
    for (int i = 0; family && family->isInPlace() && i < m_instance->getNumRefs(); ++i)
        if (const FamilyRef* ref = m_instance->getFamilyRef(i); ref && ref->getRefId().isValid())
            ref->addDeletionParents(nullptr, m_instance->getDocumentOfFamily(), ids, nullptr, ids);
}

// Returns whether anything was added, including by the base class. If the instance itself has no
// counterpart in the given propagation, only the base result counts.
bool FamilyInstancePasteHelper::addRequiredElementsForPropagation(const ADocument* doc, ElementId propagation,
                                                                  const kvo::Set<ElementId>& first,
                                                                  const kvo::Set<ElementId>* second,
                                                                  const kvo::Set<Atom>* atoms,
                                                                  kvo::Set<ElementId>* out) const {
    bool hasAdded = PasteHelper::addRequiredElementsForPropagation(doc, propagation, first, second, atoms, out);
    const DLLAccess_Gathra& groups = DLLAccess_Gathra::getInstance();
    ElementId own;
    if (!groups.findCounterpart(doc, m_instance->getId(), propagation, &own))
        return hasAdded;
    // Translates an id into its counterpart in the propagation. An element without one is skipped
    // and reported as false, so it does not count as added.
    const auto add = [&](ElementId id) {
        ElementId counterpart;
        if (!groups.findCounterpart(doc, id, propagation, &counterpart))
            return false;
        out->insert(counterpart);
        return true;
    };
    const ElementId id = m_instance->getId();
    // An instance with a part type brings in the counterparts of the whole second set, provided it
    // belongs to one of the two sets itself.
    if (second && m_instance->partType() != -1 && (first.count(id) || second->count(id)))
        for (ElementId other : *second)
            hasAdded |= add(other);
    if (!isColumn(m_instance))
        return hasAdded;
    kvo::Set<ElementId> joined;
    CleanPairGStep::getAllCleaningWithIds(m_instance, &joined);
    ColumnAttachment::addTargetIds(m_instance, &joined);
    bool isJoined = false;
    // A second set, if given, limits the joined elements to its members; without it, all of them
    // are considered.
    for (ElementId other : joined)
        if (!second || second->count(other))
            isJoined |= add(other);
    // The column's own counterpart is needed only together with at least one joined element, so it
    // is added after the loop.
    if (isJoined)
        out->insert(own);
    return hasAdded || isJoined;
}

// DBViewCutEnv asks this of each requested element. An instance without a family, or with a 3D
// one, sends the cut to another environment.
bool FamilyInstancePasteHelper::canParticipateInDBViewBasedCutting() const {
    const FamilyBase* family = m_instance->getFamInstFamilyBase();
    return family && family->is2d();
}

// Three results: the stored id if the type can't be found, the id of a slave type, and an invalid
// id if no replacement is needed.
ElementId FamilyInstancePasteHelper::getSymbolIdToBeReplacedWithMasterOnPasteImpl() const {
    const FamilySymbol* type = m_instance->getComputedSymbol();
    return !type ? m_instance->getComputedSymbolId() : type->isASlave() ? type->getId() : ElementId();
}

// The highest level that the column refers to, or its first reference if none is a level.
void FamilyInstancePasteHelper::getCopyPointAndInsertionLevel(CopyPointAndInsertionLevelInfo* info) const {
    const FamilySymbol* type = m_instance->getMasterFamilySymbol();
    if (m_instance->getCategoryId() != OST_StructuralColumns || !hasLevelRefs(m_instance, true) || !type ||
        !type->getSymbolFamily())
        return;
    // Searches from the last reference down. If only index 1 of three refers to a level, the
    // search goes from 2 to 1 and stops. Index 0 is taken untested as the fallback.
    int i = m_instance->getNumRefIds() - 1;
    while (i > 0 && !type->getDocument()->getElementAs<Level>(m_instance->getRefId(i)))
        --i;
    info->m_insertionLevelId = m_instance->getRefId(std::max(i, 0));
}

// ---- Elements supplied by the target --------------------------------------------------------------------------------

ElementId FamilyInstancePasteHelper::getSketchPlaneParentId() const { return m_instance->getAssocSketchPlaneId(); }
Err FamilyInstancePasteHelper::setSketchPlaneParentId(ElementId id) {
    m_instance->setAssocSketchPlaneId(id, true);
    return Err_Success;
}

namespace {

// A line-based instance depends on a plane; a beam on a plane or its reference level; a brace and its ends possibly on
// separate levels.
void addPlanesAndLevelsOfLine(const FamilyInstance& instance, kvo::Set<ElementId>* ids) {
    const FamInstCurveDriver* driver = instance.getFamInstCurveDriver();
    if (!driver) {
        // Without its own curve driver, an instance with a general one depends on its sketch
        // plane, unless it belongs to a view.
        if (instance.getGenFamInstCurveDriver() && !instance.isElementViewSpecific())
            addValid(instance.getAssocSketchPlaneId(), ids);
        return;
    }
    const bool hasOwnPlane = instance.hasComputedSketchPlane();
    if (isBrace(&instance)) {
        if (hasOwnPlane && !instance.isTrussMember())
            addValid(driver->getRefLevelId(), ids);
        // Each end may be attached to a different level, or to none, in which case addValid drops
        // the invalid id.
        for (int end : {0, 1})
            addValid(driver->attachmentDataPtr()->getStoredLevelReference(end), ids);
        return;
    }
    const ElementId planeId = instance.getAssocSketchPlaneId();
    // Members of beam systems and trusses add neither plane nor level here.
    if (isInBeamSystemOrTruss(instance))
        return;
    if (!planeId.isValid()) {
        if (hasOwnPlane)
            addValid(driver->getRefLevelId(), ids);
        return;
    }
    ids->insert(planeId);
    const auto* plane = instance.getDocument()->getElementAs<SketchPlane>(planeId);
    const auto* level = plane ? asKindOf<const Level>(plane->getRefElem_()) : nullptr;
    // For a group member, the level that carries the plane is required as well as the plane
    // itself.
    if (level && instance.isElementGroupMember(true))
        ids->insert(level->getId());
}

}  // namespace

// Much of this is optional, and the same element may be found in several ways; the set removes
// duplicates. The early return near the end skips only the hosts, so anything that applies to
// every instance has to come before it.
void FamilyInstancePasteHelper::addDummyParents(kvo::Set<ElementId>* ids, const AddDummyParentsArgs& args) const {
    const PointOnFaceDriver* driver = m_instance->getPointOnFaceDriver();
    // An instance held on a face depends on its work plane reference. One without a driver, or
    // with a free one, depends on its hosts instead.
    if (!driver || driver->isFree()) {
        addValid(m_instance->getFreeFamilyHostId(), ids);
        addValid(m_instance->getRawHostId(), ids);
    } else {
        addValid(m_instance->getWorkPlaneRefId(), ids);
    }
    addPlanesAndLevelsOfLine(*m_instance, ids);
    for (const auto& [part, index] : m_instance->getSubInstTable())
        addValid(part, ids);
    if (hasLevelRefs(m_instance, true))
        for (int i = 0; i < std::min(3, m_instance->getNumRefIds()); ++i)
            if (m_instance->getRefId(i) != m_instance->getAssocLevelId())
                addValid(m_instance->getRefId(i), ids);
    ColumnAttachment::addTargetIds(m_instance, ids);
    if (const FamInstUserData* data = m_instance->getFamInstUserData())
        data->addDesiredRefsOrDummyParentsForPasteHelper(ids, true);

    const GridPlace* place = getGridPlace(m_instance->getFamilyRef(0));
    if (place)
        addValid(place->hostId, ids);
    // Hosts and grid lines are added only on request. The lines in both directions need a known
    // place in the grid, the host does not.
    if (args.m_withHostsOfPanels && isGridMember(*m_instance)) {
        addValid(m_instance->getHostId(), ids);
        if (place)
            for (const int direction : {GridDirection::Upright, GridDirection::Level})
                addValid(DLLAccess_Mullara::getInstance().getLineId(*place, m_instance->getDocument(), direction), ids);
    }
    addValid(m_instance->getAnalyticalModelId(), ids);
    PasteHelper::addDummyParents(ids, args);

    const FamilySymbol* type = m_instance->getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    const Element* host = m_instance->getHostElem();
    if (!family || !host || isFreeFamilySymbolElement(type))
        return;
    ids->insert(host->getId());
    // The first host was added above. Extra hosts are checked in its document, so that no id of a
    // vanished element gets into the set; the warning does not stop the loop.
    for (ElementId extra : m_instance->getExtraHostIds())
        if (host->getDocument()->getElement(extra))
            ids->insert(extra);
        else
            A_WARN("Missing extra host!");
}
