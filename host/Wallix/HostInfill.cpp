/*
 * Fills the holes that remain in a host when an insert is demolished before it. An infill stores
 * the ids of its host and insert and asks the host for its type, patterns and body. InfillStep
 * watches the phases and schedules updateInfills, which has checkAddRemoveInfillDoIfNeeded create,
 * delete or date the infill of each insert. The shape is made in createGeometry, called by the
 * infill's own HostBodyGStep: the host's body within the insert's cutters, less the cuts that were
 * filled earlier.
 */
#include "Wallix/HostInfill.h"

#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/LinkRings.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Views/FillPatterns.h"
#include "TovelDB/Views/Presence.h"
#include "Wallix/HostBodyGStep.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"

A_CLASS_DEF(HostInfill, HostObj, A_CREATE)
A_FIELDS(HostInfill, 1, A_F(m_hostId), A_F(m_insertId))

namespace {

// An infill is needed if the insert is demolished before its host.
bool needsInfill(const HostObj& host, const Element& insert) {
    const ElementId gone = insert.getDemolishedPhaseId();
    // For a door demolished in phase 2, a wall that still stands in phase 2 needs an infill; a
    // wall that counts as demolished by then doesn't. The insert must also still have a cut in the
    // host.
    return gone.isValid() && getPresence(host, gone) != Presence::Demolished &&
           WallCutoutGStepBase::find(&host, insert.getId());
}

}  // namespace

// ---- Creation -----------------------------------------------------------------------------------------------------

HostInfill::HostInfill(ADocument* doc, const HostObj& host, ElementId insertId)
    : HostObj(doc, ElementId()), m_hostId(host.getId()), m_insertId(insertId) {
    // The base class received an invalid type id because getTypeId_ asks the host each time.
    // Category and level, in contrast, are copied once here.
    setCategoryId(host.getCategoryId());
    setAssocLevelId_Internal(host.getAssocLevelId());
    getGeomStepsForWrite().addGStep(new HostBodyGStep(this));
}

HostInfill* HostInfill::create(ADocument* doc, const HostObj* host, ElementId insertId) {
    // Without a cut there is no hole to fill, so callers must expect null.
    if (!WallCutoutGStepBase::find(host, insertId))
        return nullptr;
    auto* infill = new HostInfill(doc, *host, insertId);
    doc->addElement(infill);
    return infill;
}

HostInfill* HostInfill::find(const ADocument* doc, ElementId hostId, ElementId insertId) {
    // Searches all infills of the document. An invalid insertId matches the first infill found in
    // the host, whichever insert it belongs to.
    for (ElemIter it(*doc, s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        auto* infill = static_cast<HostInfill*>(it.getElement());
        if (infill->m_hostId == hostId && (!insertId.isValid() || infill->m_insertId == insertId))
            return infill;
    }
    return nullptr;
}

// If several holes overlap, the shape of each infill depends on the order in which they were filled. Infills elsewhere
// in the host are not affected.
static void renewInfillsNear(const HostObj& host, const Element& insert) {
    ADocument* doc = host.getDocument();
    for (const ElementId id : host.findInserts())
        if (HostInfill* infill =
                areFarApart(&insert, doc->getElement(id)) ? nullptr : HostInfill::find(doc, host.getId(), id)) {
            // Marking the first body step as touched makes the infill compute its shape again,
            // although none of its own data has changed.
            infill->preTouch();
            infill->getGeomSteps().findGStep(infill->getGeomSteps().firstBRepGStep())->markMyAtomTouched();
        }
}

Err checkAddRemoveInfillDoIfNeeded(HostObj* host, const Element* insert, ADocument* doc) {
    if (!host || !insert)
        return Err_InvalidInput;
    const bool isNeeded = needsInfill(*host, *insert);
    HostInfill* infill = HostInfill::find(doc, host->getId(), insert->getId());
    // Neighbours are renewed if an infill is about to appear, disappear or change its phase. This
    // must come before the phases are set below, because afterwards the old and new phase would be
    // equal and a changed order of filling would go unnoticed.
    if (infill ? !isNeeded || infill->getCreatedPhaseId() != insert->getDemolishedPhaseId() : isNeeded)
        renewInfillsNear(*host, *insert);
    if (infill && !isNeeded)
        doc->deleteElementAndChildren(infill->getId());
    else if (!infill && isNeeded)
        infill = HostInfill::create(doc, host, insert->getId());
    // The infill exists from the demolition of the insert until that of the host. This also runs
    // for an existing infill, so that it follows later changes of either phase.
    if (infill && isNeeded) {
        infill->setPhaseCreated_(insert->getDemolishedPhaseId());
        infill->setPhaseDemolished_(host->getDemolishedPhaseId());
    }
    return Err_Success;
}

namespace {

// Includes inserts that have left the host but whose holes are still filled.
Arr<ElementId> findFormerInserts(const HostObj& host) {
    Arr<ElementId> ids = host.findInserts();
    // These infills must be found through the infills themselves, since the host no longer lists
    // their inserts. The contains test keeps each insert from being listed twice.
    for (ElemIter it(*host.getDocument(), HostInfill::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const auto* infill = static_cast<const HostInfill*>(it.getElement());
        if (infill->getHostId() == host.getId() && !ids.contains(infill->getInsertId()))
            ids.push_back(infill->getInsertId());
    }
    return ids;
}

void updateInfills(HostObj* host) {
    ADocument* doc = host->getDocument();
    // The ids are collected before the loop, which may create and delete infills. An insert that
    // no longer exists gives null, which the check rejects without touching the infill.
    for (const ElementId insert : findFormerInserts(*host))
        checkAddRemoveInfillDoIfNeeded(host, doc->getElement(insert), doc);
}

// Decides during regeneration whether the infills of a host need an update, but leaves the changes
// to a scheduled call of updateInfills.
class InfillStep : public RegenStep {
public:
    explicit InfillStep(ElementId host) : RegenStep(AtomType::HostInfills, host) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        const auto* host = doc->getElementAs<HostObj>(getElementId());
        // With a list, the call only reports dependencies: both phases of the host and of each
        // insert. With null, it does the work.
        if (parents) {
            for (const ElementId phase : {PHASE_CREATED, PHASE_DEMOLISHED}) {
                parents->push_back(Atom(AtomType::Param, getElementId(), phase));
                for (const ElementId id : host ? host->findInserts() : Arr<ElementId>())
                    parents->push_back(Atom(AtomType::Param, id, phase));
            }
            return Err_Success;
        }
        const Arr<ElementId> ids = host ? findFormerInserts(*host) : Arr<ElementId>();
        // The step itself changes nothing, as creation and deletion happen in the scheduled call.
        setStepDidNothing();
        // Both tests use the host without a check. They run only for ids from the list above,
        // which is empty if there is no host.
        const auto isToFill = [&](ElementId id) {
            const Element* insert = doc->getElement(id);
            return insert && needsInfill(*host, *insert);
        };
        // Finds an insert whose hole was filled but must be open again, for instance because its
        // demolition was undone.
        const auto isToOpen = [&](ElementId id) {
            return doc->getElement(id) && !isToFill(id) && HostInfill::find(doc, host->getId(), id);
        };
        // One hole to open is enough to postpone the whole update, including any holes to fill. An
        // infill that already exists also leads to an update through isToFill, because its phases
        // may have to change.
        if (std::any_of(ids.begin(), ids.end(), isToOpen))
            callLater<updateInfills>(*host);  // callers may still hold the infills that it deletes
        else if (std::any_of(ids.begin(), ids.end(), isToFill))
            callBeforeNextCall<updateInfills>(*host);
        return Err_Success;
    }
};

// An infill that fills itself, directly or through others, is removed.
bool repairInfills(ADocument* doc) {
    // If infill 10 has infill 11 as host and 11 has 10, following the hosts would never end, and
    // getUltimostHost relies on reaching an end.
    kvo::Map<ElementId, ElementId> hosts;
    for (ElemIter it(*doc, HostInfill::s_GetARunTimeClass()); !it.isDone(); it.increment())
        hosts[it.elementId()] = static_cast<const HostInfill*>(it.getElement())->getHostId();
    Arr<ElementId> lost;
    const bool isRepaired = cutLinkRings(
        hosts, [&](ElementId id) { lost.push_back(id); }, "infills");
    // The infills are detached only after the search, so their hosts don't change while the rings
    // are being cut.
    for (ElementId id : lost)
        doc->getElementAs<HostInfill>(id)->detach();
    return isRepaired;
}
const RegisterLoadRepair kRepairInfills(repairInfills);

}  // namespace

void HostInfill::detach() {
    preTouch();
    // Only the link to the host is cleared; the insert id and the element itself remain.
    m_hostId = ElementId();
}

RegenStep* createInfillStep(const HostObj& host) { return new InfillStep(host.getId()); }

namespace {

class InfillRegenHelper : public RegenHelper {
public:
    using RegenHelper::RegenHelper;
    // Inserts in the infill must check it as if their host had changed.
    void postRegenUpdate(ADocument* doc, const kvo::Set<ElementId>& regenerated) override {
        RegenHelper::postRegenUpdate(doc, regenerated);
        const auto* infill = static_cast<const HostInfill*>(getElement());
        // Nothing is passed on unless the infill itself was regenerated.
        const HostObj* host = regenerated.count(infill->getId()) ? infill->getHost() : nullptr;
        if (!host || regenerated.count(host->getId()))
            return;
        // Inserts placed in the infill are listed by the host, so each receives an update that
        // names the host as regenerated. The insert whose hole this infill fills is left out.
        for (const ElementId id : host->findInserts())
            if (Element* insert = id == infill->getInsertId() ? nullptr : doc->getElement(id))
                insert->getRegenHelper()->postRegenUpdate(doc, {host->getId()});
    }
};

}  // namespace

RegenHelper* HostInfill::getRegenHelper() { return makeOnce<InfillRegenHelper>(m_oRegenHelper, this); }
// Casts const away so that both versions return the one helper, which is made on first use.
const RegenHelper* HostInfill::getRegenHelper() const { return const_cast<HostInfill*>(this)->getRegenHelper(); }

namespace {

class InfillPartitionHelper : public PartitionHelper {
public:
    using PartitionHelper::PartitionHelper;
    // The infill follows its insert, not its host, because without the insert there would be no
    // hole.
    ElementId getOwnerForOption() const override { return static_cast<HostInfill*>(getElement())->getInsertId(); }
};

}  // namespace

PartitionHelper* HostInfill::getPartitionHelper() { return makeOnce<InfillPartitionHelper>(m_oPartitionHelper, this); }
const PartitionHelper* HostInfill::getPartitionHelper() const {
    return const_cast<HostInfill*>(this)->getPartitionHelper();
}

// ---- Hosts --------------------------------------------------------------------------------------------------------

HostObj* HostInfill::getHost() const {
    // Looked up on each call rather than kept as a pointer. An infill outside a document has no
    // host.
    return getDocument() ? getDocument()->getElementAs<HostObj>(m_hostId) : nullptr;
}

HostObj* HostInfill::getUltimostHost() const {
    HostObj* host = getHost();
    // An infill can itself have inserts and thus infills. From infill 3 in infill 2 in wall 1, the
    // loop goes to 2 and ends at 1. It gives null if a host on the way is missing.
    while (const auto* infill = asKindOf<HostInfill>(host))
        host = infill->getHost();
    return host;
}

const Element* getWallAround(const Element* element) {
    const auto* infill = asKindOf<HostInfill>(element);
    // An infill in a floor has no wall around it, so the element itself is returned, as for
    // anything that isn't an infill.
    const auto* wall = infill ? asKindOf<VWall>(infill->getUltimostHost()) : nullptr;
    return wall ? wall : element;
}

ElementId HostInfill::getTypeId_() const {
    // Asking the host keeps the layers of the infill equal to those around it, even after the host
    // changes its type.
    const HostObj* host = getHost();
    return host ? host->getTypeId() : ElementId();
}

// It belongs to the storey of its host.
Owner<ParameterValue> HostInfill::getParameterValueImpl(ElementId paramId) const {
    const HostObj* host = paramId == SCHEDULE_LEVEL_PARAM ? getHost() : nullptr;
    return host ? host->getParameterValue(paramId) : HostObj::getParameterValueImpl(paramId);
}

// ---- Shape --------------------------------------------------------------------------------------------------------

// Cuts of inserts whose holes were filled before this one. Either this insert was in their infill, which exists
// separately, or one infill fills both. If two are removed in the same phase, the older insert comes first.
static Arr<const WallCutoutGStepBase*> findCutsFilledBefore(const HostObj& host, ElementId insertId) {
    const ADocument* doc = host.getDocument();
    const Element* insert = doc->getElement(insertId);
    Arr<const WallCutoutGStepBase*> cuts;
    const ElementId gone = insert ? insert->getDemolishedPhaseId() : ElementId();
    // Take insert 40, demolished in phase 3. Insert 50 from phase 2 was filled before it, as was
    // insert 30 from phase 3 because of its lower id, but not insert 45 from phase 3. The insert
    // itself never qualifies, since its id isn't lower than itself.
    const auto isFilledBefore = [&](const Element& other) {
        return other.getDemolishedPhaseId() == gone
                   ? other.getId() < insertId
                   : !AllProjectPhases::isOrderCorrect(doc, gone, other.getDemolishedPhaseId());
    };
    // needsInfill has already found the cut of the other insert, so no null pointer enters the
    // list.
    for (const ElementId id : insert ? host.findInserts() : Arr<ElementId>())
        if (const Element* other = doc->getElement(id); other && needsInfill(host, *other) && isFilledBefore(*other))
            cuts.push_back(WallCutoutGStepBase::find(&host, id));
    return cuts;
}

void HostInfill::addBodyParents(Arr<Atom>* parents) const {
    const HostObj* host = getHost();
    if (!host)
        return;
    // Everything that createGeometry reads must be listed here, or the infill keeps an outdated
    // shape. The host's body dependencies are included because its body is built anew for the
    // infill.
    parents->push_back(Atom(AtomType::TypeInUse, m_hostId));
    parents->push_back(Atom(AtomType::AssocLevel, m_hostId));
    host->addBodyParents(parents);
    parents->push_back(GeomStepList::snapshotAtom(m_hostId, GStepType::Join));  // for the depth of the cut
    if (const WallCutoutGStepBase* cut = WallCutoutGStepBase::find(host, m_insertId))
        cut->getParents(parents);
    // Cuts that createGeometry skips as far apart are listed too, since an insert may be moved
    // closer later.
    for (const WallCutoutGStepBase* cut : findCutsFilledBefore(*host, m_insertId))
        cut->getParents(parents);
}

// The volume that the insert cuts out of the host.
Err HostInfill::createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>*) const {
    const HostObj* host = getHost();
    if (!host)
        return Err_Failure;
    Owner<Geometry> hidden;
    // This gives the host's body without joins or cuts. If the host is an infill, the call leads
    // back here, so a nested infill starts from the shape of the outer one. The hidden geometry is
    // dropped.
    if (const Err err = host->createGeometry(generator, solid, &hidden))
        return err;
    OwnerArr<Geometry> cutters;
    if (const WallCutoutGStepBase* cut = WallCutoutGStepBase::find(host, m_insertId))
        cut->makeCutters(&cutters);
    Owner<Geometry> hole(new Geometry);
    // The first cutter is copied and the others are united with it. The cutters remain in their
    // array, hence the operation that copies its second operand.
    for (const Geometry* cutter : cutters)
        if (!hole->hasFaces())
            hole.reset(new Geometry(*cutter));
        else if (const Err err = booleanSolidsCopySecondOperand(hole.get(), *cutter, BooleanOperation::Union))
            return err;
    // Where two holes overlap, the common part belongs to the infill made first. If window 30 went
    // in phase 2 and door 40 in phase 3, the door's infill loses the volume of the window's cut.
    for (const WallCutoutGStepBase* filled : findCutsFilledBefore(*host, m_insertId)) {
        if (areFarApart(getDocument()->getElement(m_insertId), getDocument()->getElement(filled->getInsertId())))
            continue;
        cutters.clear();
        filled->makeCutters(&cutters);
        for (const Geometry* cutter : cutters)
            if (hole->hasFaces())
                if (const Err err = booleanSolidsCopySecondOperand(hole.get(), *cutter, BooleanOperation::Difference))
                    return err;
    }
    // Nothing is left if there is no cut or earlier cuts cover it entirely. The solid still holds
    // the whole host body at this point and must be replaced by an empty one. This counts as
    // success, so no failure is posted.
    if (!hole->hasFaces()) {
        solid->reset(new Geometry);
        return Err_Success;
    }
    // Cutters may reach beyond the host; the intersection keeps only what lies inside its body.
    return booleanSolidsAbsorbSecondOperand(solid->get(), std::move(hole), BooleanOperation::Intersection);
}

// Its patterns continue those of the host.
Owner<FillPatternPlacerBase> HostInfill::createCutPatternPlacer_() const {
    const HostObj* host = getHost();
    return host ? host->createCutPatternPlacer_() : nullptr;
}

// As on the host, elements placed on it must stay in place when the host is lengthened.
bool HostInfill::getBodyFrame(Trf* frame) const {
    const HostObj* host = getHost();
    return host && host->getBodyFrame(frame);
}

// The faces have the same histories as in the host. Infills have no hidden sides without holes.
int HostInfill::getFaceIdForInsertImpl(int side, const XYZ* point, const Arr<XYZ>* testPoints) const {
    const HostObj* host = getHost();
    // A face id is valid only within its own element. The host's id is therefore turned into a
    // history by the host's body step, and the infill's body step turns that history into its own
    // id.
    const GeomStep* own = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    const GeomStep* body = host ? host->getGeomSteps().findGStep(host->getGeomSteps().firstBRepGStep()) : nullptr;
    FaceHist history;
    if (!own || !body || !body->getFaceHistForId(host->getFaceIdForInsert(side, point, nullptr, testPoints), &history))
        return -1;
    // A hidden side of the host becomes the ordinary side with the same number: history (211, 1)
    // is looked up as (SweepSide, 1).
    return own->getFaceId(history[0] == HostBodyGStep::kUncutSide ? FaceHist(FaceHistoryKind::SweepSide, history[1])
                                                                  : history);
}

// As for the host. All test points must be on the infill.
Err HostInfill::projectInsertPosition(const XYZ& position, XYZOut point, XYZOut normal,
                                      const Arr<XYZ>* testPoints) const {
    const HostObj* host = getHost();
    if (!host)
        return Err_Failure;
    const auto* face = asKindOf<Face>(getGeometryFromId(getFaceIdForInsert(0, &position)));
    // Each test point is first projected onto the host and then onto the infill's face, and must
    // lie within its outline to 1e-5. Without test points the face isn't needed, and the host
    // alone decides.
    for (int i = 0; testPoints && i < testPoints->size(); ++i) {
        XYZ onHost;
        UV uv;
        if (!face || host->projectInsertPosition((*testPoints)[i], &onHost, nullptr) ||
            face->projectPntToSurf(onHost, &uv) || !face->isPntWithinFace(face->getSurface()->getPoint(uv), 1e-5))
            return Err_Failure;
    }
    return host->projectInsertPosition(position, point, normal);
}

// ---- Element ------------------------------------------------------------------------------------------------------

void HostInfill::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                    DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // Naming both as parents ties the infill to them: it has no purpose once either the host or
    // the insert is deleted.
    parents->insert(m_hostId);
    parents->insert(m_insertId);
    HostObj::addDeletionParents(args, parents, dependencies, referenced);
}
