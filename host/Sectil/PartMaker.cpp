/*
 * Keeps a list of part data for the sources of a maker and matches it with the part elements in
 * the document. During regeneration, UpdateDPartsStep runs updateParts(), which lets the method
 * compute new data, carries the element ids over from m_parts and posts the deletion of elements
 * no longer needed; addMissingParts() follows later and creates the new ones. A record in m_parts
 * has an element, waits for one, or is marked as left out so that none is created. The copy
 * repairs adjust the same list, and the next update works from the result.
 */
#include "Sectil/PartMaker.h"

#include "Kernova/Instances/TvlLinkInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Sectil/DPart.h"
#include "Sectil/PartMakerMethodToDivideVolumes.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/CellList.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/DPartHelper.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/DeleteSeveralCallback.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/HostDivision.h"
#include "Wallix/HostObj.h"

#include <algorithm>

A_CLASS_DEF(PartMaker, Element, A_CREATE)
A_FIELDS(PartMaker, 1, A_F(m_sources), A_F(m_parts), A_F(m_oGenerator))

static constexpr FailureDefinitionId kLostDividers{"5C2E7A94-0B3D-4F61-A8D7-19E64B0C52F3"};
static const RegisterFailureDefinition kDefinition =
    defineFailure(kLostDividers, FailureSeverity::Warning, {"String_Sectil_LostDividers", 60510});

// Defined here, like the destructor, because the header only declares LocalGeomGenerator, which
// m_oGenerator must be able to destroy.
PartMaker::PartMaker() = default;
PartMaker::PartMaker(const ControlledDocAccess& doc, PartMakerMethod* method, ElementId)
    : Element(doc), m_oGenerator(new LocalGeomGenerator) {
    addCell(method);
}
PartMaker::~PartMaker() = default;

void PartMaker::addToSourceElements_(const HostOrLinkElementId& source) {
    preTouch();
    m_sources.insert(source);
    markAtomTouched(AtomType::DivisionProfiles);
}

const PartMakerMethod* PartMaker::getPartMakerMethod_() const { return getCells().getUniqueCell<PartMakerMethod>(); }
PartMakerMethod* PartMaker::getPartMakerMethodForWrite_() {
    // Announces a change of the maker before handing out the method, even if the caller then
    // changes nothing. The result is null if there is no method.
    preTouch();
    return const_cast<PartMakerMethod*>(getPartMakerMethod_());
}
const GeomGenerator* PartMaker::getUpdateDPartsGenerator() const { return m_oGenerator.get(); }

Arr<ElementId> PartMaker::getPartIds() const {
    Arr<ElementId> ids;
    for (const DPartData* data : m_parts)
        if (data->m_partId.isValid())
            ids.push_back(data->m_partId);
    return ids;
}

const DPartData* PartMaker::findDataOfPart(ElementId partId) const {
    for (const DPartData* data : m_parts)
        if (data->m_partId == partId)
            return data;
    return nullptr;
}

ElementId PartMaker::findSourceOfPart(ElementId partId) const {
    const DPartData* data = findDataOfPart(partId);
    // The key alone doesn't tell its sources; the method has to interpret it. An unknown part, a
    // missing method or a key without sources gives an invalid id.
    const PartMakerMethod* method = getPartMakerMethod_();
    const auto sources =
        data && method ? method->getSourceElementIdsForDPart_(data->getKey()) : kvo::Set<HostOrLinkElementId>();
    return sources.empty() ? ElementId() : sources.begin()->hostId();
}

// ---- Updating the parts ------------------------------------------------------------------------------------------

class UpdateDPartsStep : public RegenStep {
public:
    explicit UpdateDPartsStep(ElementId maker) : RegenStep(AtomType::DivisionProfiles, maker) {}
    // Works in two ways: with `parents` it only collects what the parts depend on, without it the
    // parts are updated. If the maker or its method is missing, it does neither and succeeds.
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* maker = doc->getElementAs<PartMaker>(getElementId());
        const PartMakerMethod* method = maker ? maker->getPartMakerMethod_() : nullptr;
        if (method && !parents)
            maker->updateParts();
        if (!method || !parents)
            return Err_Success;
        method->getParentsForUpdateDPartsStep_(parents);
        // addMissingParts() copies the phases of the sources to the parts, so a change of either
        // phase must run this step again.
        for (const HostOrLinkElementId& source : maker->getSourceElementIds_())
            for (const ElementId phase : {PHASE_CREATED, PHASE_DEMOLISHED})
                parents->push_back(Atom(AtomType::Param, source.hostId(), phase));
        // For an element in a link, hostId() is the link instance, so the content of the link has
        // to be watched as well.
        for (const HostOrLinkElementId& source : maker->getSourceElementIds_())
            if (const auto* link = doc->getElementAs<TvlLinkInstance>(source.hostId()))
                link->addAtomsOfContent(parents);
        return Err_Success;
    }
};

void PartMaker::updateParts() {
    PartMakerMethod* method = getPartMakerMethodForWrite_();
    // The method asks to skip this update: m_parts and the elements stay as they are, and
    // addMissingParts() isn't scheduled.
    if (method->beforeRegenAllDPartDataChecksImpl_())
        return;
    bool unused = false;
    OwnerArr<DPartData> parts = method->regenerateAllDPartData_(*m_oGenerator, unused);
    method->afterRegenAllDPartDataChecksImpl_();
    kvo::Set<ElementId> gone;
    // Former records are matched by key and body index. If a source had the bodies 0, 1 and 2 and
    // now has only 0 and 1, the first two keep their elements and the element of body 2 goes into
    // `gone`.
    for (const DPartData* old : m_parts) {
        DPartData* same = nullptr;
        for (DPartData* data : parts)
            if (data->isSamePart(*old))
                same = data;
        // The mark must survive the update, or addMissingParts() would bring back a part that the
        // user deleted.
        if (same)
            same->m_isLeftOut = old->m_isLeftOut;
        // After keepOwnParts(), a former record can be left out and still have an element. That
        // element is then deleted, and the new record gets no id.
        if (same && !old->m_isLeftOut)
            same->m_partId = old->m_partId;
        else if (old->m_partId.isValid())
            gone.insert(old->m_partId);
    }
    // Replaced before the deletion runs, so that updateForDeletion() no longer finds the ids in
    // `gone` and doesn't mark these parts as deleted by the user.
    m_parts = std::move(parts);
    if (!gone.empty())
        getDocument()->postAfterExecutionCallback(new DeleteSeveralCallback(gone), nullptr);
    // Scheduled even if no part is new, because it also passes the phases, design option and level
    // on to existing parts.
    callLater<&PartMaker::addMissingParts>(*this);
}

// Parts have the phases, design option and level of their source.
void PartMaker::addMissingParts() {
    for (DPartData* data : m_parts) {
        if (data->m_partId.isValid() || data->m_isLeftOut)
            continue;
        const ElementId id = getDocument()->addElement(new DPart(getDocument(), *this));
        preTouch();  // must come last: adding an element may query the dependencies of all others
        data->m_partId = id;
    }
    for (const ElementId id : getPartIds()) {
        Element* part = getDocument()->getElement(id);
        const Element* source = getDocument()->getElement(findSourceOfPart(id));
        if (part && source) {
            takePhasesOf(part, *source);
            part->setDesignOptionId(source->getDesignOptionId());
            // Unlike the phases and the design option, which are taken over each time, a valid
            // level of the part is not overwritten.
            if (!part->getAssocLevelId().isValid())
                part->setAssocLevelId_Internal(source->getAssocLevelId());
        }
    }
}

// ---- Copying -----------------------------------------------------------------------------------------------------

// Otherwise, in another document they would count as parts deleted by the user.
void PartMaker::forgetPartsOfOriginals(Element* copy, const kvo::Set<ElementId>& originals) {
    // A cleared id without the left-out mark makes addMissingParts() create a new part. Ids in
    // `originals` stay.
    if (auto* maker = asKindOf<PartMaker>(copy))
        for (DPartData* data : maker->m_parts)
            if (!originals.count(data->m_partId))
                data->m_partId = ElementId();
}
static const RegisterCopyRepair kForgetPartsOfOriginals(nullptr, PartMaker::forgetPartsOfOriginals);

static void warnAboutLostDividers(const PartMaker& maker) {
    kvo::Set<ElementId> sources;
    for (const HostOrLinkElementId& source : maker.getSourceElementIds_())
        sources.insert(source.hostId());
    Owner<FailureMessage> message(new FailureMessage(kLostDividers, sources));
    message->setShouldIgnoreAtoms(true);  // the copies don't exist yet
    maker.getDocument()->postFailure(std::move(message));
}

// Parts that are omitted in the original are removed when the parts are next updated.
void PartMaker::keepOwnParts(const Element& former, Element* copy, const kvo::Set<ElementId>&) {
    const auto* before = asKindOf<const PartMaker>(&former);
    auto* maker = asKindOf<PartMaker>(copy);
    if (!before || !maker)
        return;
    // The former maker supplies the records with their elements, the copy only the left-out marks.
    // Records found only in the copy are dropped; the next update creates them again if the method
    // still yields them.
    OwnerArr<DPartData> parts;
    for (const DPartData* own : before->m_parts) {
        parts.append(copyObject(*own));
        parts.back()->m_isLeftOut = std::ranges::any_of(
            maker->m_parts, [&](const DPartData* data) { return data->m_isLeftOut && data->isSamePart(*own); });
    }
    maker->m_parts = std::move(parts);
}
static const RegisterCopyRepair kKeepOwnParts(nullptr, nullptr, PartMaker::keepOwnParts);

void PartMaker::removeForeignParts(ADocument* doc, const kvo::Set<ElementId>& copies) {
    const auto isOther = [&](ElementId id) { return !copies.count(id); };
    const auto isOwnPart = [&](ElementId id, const PartMaker& maker) {
        const auto* part = doc->getElementAs<DPart>(id);
        return part && part->getPartMaker() == &maker;
    };
    for (const ElementId id : copies) {
        auto* maker = doc->getElementAs<PartMaker>(id);
        if (!maker)
            continue;
        // Removes the references to sources, parts and profile instances that are not among the
        // copies. Otherwise the copy would go on working with elements of the original maker.
        maker->preTouch();
        std::erase_if(maker->m_sources, [&](const auto& source) { return isOther(source.hostId()); });
        // Ids taken over by keepOwnParts() may not be among the copies either, but their parts
        // name this maker and therefore stay.
        for (DPartData* data : maker->m_parts)
            if (isOther(data->m_partId) && !isOwnPart(data->m_partId, *maker))
                data->m_partId = ElementId();
        if (auto* method = asKindOf<PartMakerMethodToDivideVolumes>(maker->getPartMakerMethodForWrite_())) {
            std::erase_if(method->getProfileInstsFW(), isOther);
            if (method->takeLostDividers())
                warnAboutLostDividers(*maker);
        }
        maker->markAtomTouched(AtomType::DivisionProfiles);
    }
}
static const RegisterCopyRepair kRemoveForeignParts(PartMaker::removeForeignParts);

static Arr<const PartMaker*> findMakers(const Element& source) {
    const ADocument* doc = source.getDocument();
    Arr<const PartMaker*> makers;
    // A maker can also depend on an element that is not its source, for example a divider, so the
    // sources are checked as well.
    for (const ElementId id : ElemDepFunctions::getUsers(doc, source.getId()))
        if (const auto* maker = doc->getElementAs<PartMaker>(id);
            maker && maker->getSourceElementIds_().count(HostOrLinkElementId(source.getId())))
            makers.push_back(maker);
    return makers;
}

// A maker with several sources is not copied with a single one of them.
void PartMaker::divideLikeOriginal(const Element* before, const Element& original, Element* copy) {
    if (before || original.getDocument() != copy->getDocument() || !isPartOfBuilding(*copy) || copy->isInAFamily())
        return;
    // A copy that already has a maker is left alone, as it would be divided twice otherwise.
    const Arr<const PartMaker*> makers = findMakers(original);
    if (makers.empty() || !findMakers(*copy).empty())
        return;
    ADocument* doc = copy->getDocument();
    for (const PartMaker* maker : makers)
        if (const auto* method = asKindOf<PartMakerMethodToDivideVolumes>(maker->getPartMakerMethod_())) {
            Owner<PartMakerMethodToDivideVolumes> own = copyObject(*method);
            auto* ownMaker = new PartMaker(doc, own.release());
            doc->addElement(ownMaker);
            // The copied method still lists the profile instances of the original maker. They must
            // not be shared: if one maker loses its profile type, its next update deletes the
            // listed instances, and the other maker would lose them, too.
            static_cast<PartMakerMethodToDivideVolumes*>(ownMaker->getPartMakerMethodForWrite_())
                ->getProfileInstsFW()
                .clear();
            ownMaker->addToSourceElements_(HostOrLinkElementId(copy->getId()));
        } else if (const Owner<DPartHelper> helper = DPartHelper::createHelper(copy)) {
            // Other methods are not copied. If there is a helper for this kind of element, it
            // creates the maker instead.
            helper->createPartMaker_(doc, HostOrLinkElementId(copy->getId()));
        }
}
static const RegisterCopyRepair kDivideLikeOriginal(nullptr, nullptr, nullptr, nullptr, PartMaker::divideLikeOriginal);

// ---- Views -------------------------------------------------------------------------------------------------------

static std::vector<const PartMakerMethodToDivideVolumes*> findDivisions(const HostObj& host) {
    std::vector<const PartMakerMethodToDivideVolumes*> found;
    const ADocument* doc = host.getDocument();
    for (const ElementId id : doc->getElementTable().getIds(PartMaker::s_GetARunTimeClass())) {
        const auto* maker = doc->getElementAs<PartMaker>(id);
        const auto* method = asKindOf<PartMakerMethodToDivideVolumes>(maker->getPartMakerMethod_());
        // A maker counts only if it has at least one part element. While its parts are all left
        // out or not created yet, the host is treated as undivided and gets no gaps.
        if (method && maker->getSourceElementIds_().count(HostOrLinkElementId(host.getId())) &&
            !maker->getPartIds().empty())
            found.push_back(method);
    }
    return found;
}
static bool isDivided(const HostObj& host) { return !findDivisions(host).empty(); }
static void leaveGaps(const HostObj& host, Geometry* cut) {
    for (const PartMakerMethodToDivideVolumes* method : findDivisions(host))
        method->leaveGaps(host.getId(), cut);
}
static const HostDivision kDivision(isDivided, leaveGaps);

// ---- Element ------------------------------------------------------------------------------------------------------

namespace {

class MakerPartitionHelper : public PartitionHelper {
public:
    using PartitionHelper::PartitionHelper;
    ElementId getOwnerForOption() const override {
        const auto& sources = static_cast<const PartMaker*>(getElement())->getSourceElementIds_();
        return sources.empty() ? ElementId() : sources.begin()->hostId();
    }
};

}  // namespace

// Created at the first request and then reused. The const overload leads here, too, so that
// reading can also create it.
PartitionHelper* PartMaker::getPartitionHelper() { return makeOnce<MakerPartitionHelper>(m_oPartitionHelper, this); }
const PartitionHelper* PartMaker::getPartitionHelper() const {
    return const_cast<PartMaker*>(this)->getPartitionHelper();
}

void PartMaker::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->push_back(Atom(AtomType::DivisionProfiles, getId()));
    Element::getAllAtoms(atoms);
}

void PartMaker::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    steps->push_back(new UpdateDPartsStep(getId()));
    Element::getDetermRegenSteps(steps);
}

void PartMaker::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                   DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // If one source is deleted, the others remain divided.
    DependencySets::DependencySet all;
    // Three sources give three weights of 1 and a threshold of 3, so that the maker depends on all
    // of them together. A single source becomes a plain parent instead, and without sources
    // neither applies.
    for (const HostOrLinkElementId& source : m_sources)
        all.weights.emplace_back(source.hostId(), 1);
    all.threshold = int(all.weights.size());
    if (all.threshold == 1)
        parents->insert(m_sources.begin()->hostId());
    else if (dependencies && all.threshold > 1)
        dependencies->addSet(std::move(all));
    // These are listed in addition to the set, because the loss of one source doesn't remove the
    // maker; updateForDeletion() then has to take it out of m_sources.
    if (referenced && m_sources.size() > 1)
        for (const HostOrLinkElementId& source : m_sources)
            referenced->insert(source.hostId());
    if (referenced)
        for (const ElementId part : getPartIds())
            referenced->insert(part);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void PartMaker::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                  ADocument* doc) {
    // Checked first, so that a maker isn't touched if it keeps all its sources.
    if (std::ranges::any_of(m_sources, [&](const auto& source) { return isDeleted(source.hostId()); })) {
        preTouch();
        std::erase_if(m_sources, [&](const auto& source) { return isDeleted(source.hostId()); });
        markAtomTouched(AtomType::DivisionProfiles);
    }
    for (DPartData* data : m_parts)
        if (data->m_partId.isValid() && isDeleted(data->m_partId)) {
            // The id alone is not enough: without the mark, addMissingParts() would create the
            // part again.
            preTouch();
            data->m_partId = ElementId();
            data->m_isLeftOut = true;
        }
    Element::updateForDeletion(args, isDeleted, doc);
}
