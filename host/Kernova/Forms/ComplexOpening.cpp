/*
 * Cuts a host with a group of void forms. The opening element holds the host's id and the numbered
 * voids, while the cutting itself is done by a step among the host's geometry steps, which refers
 * back to the opening by id. The step reads the voids anew at each regeneration, so whoever
 * changes them must mark it as touched. In a family, the helper hands the same voids and the cut
 * host over to the type. An opening must be in the document before its step is made, because the
 * step stores its id.
 */
#include "Kernova/Forms/ComplexOpening.h"

#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Kernova/FamilyContent/ArrMembHistMaker.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Kernova/Forms/FormSolid.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/KernovaFailures.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Pictal/GRep.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/HostObj.h"

A_CLASS_DEF(ComplexOpening, Element, A_CREATE)
A_FIELDS(ComplexOpening, 1, A_F(m_hostId), A_F(m_voids), A_F(m_nextNumber))
A_CLASS_DEF(ComplexOpeningGStep, GeomStep, A_CREATE)
A_FIELDS(ComplexOpeningGStep, 1, A_F(m_openingId))

namespace {
const ComplexOpeningGStep* findStep(const Element* host, ElementId opening) {
    // A host can carry steps of several openings, so the kind of step alone isn't enough. Null
    // means that this opening doesn't cut the host yet.
    for (GeomStepListIter it(host->getGeomSteps()); !it.isDone(); it.increment())
        if (const auto* step = asKindOf<ComplexOpeningGStep>(it.getGStep()))
            if (step->getOpeningId() == opening)
                return step;
    return nullptr;
}

// Hidden forms don't cut, the same as in combinations.
bool isSwitchedOff(const Element& form) {
    const auto* sweep = asKindOf<GenSweep>(&form);
    // Forms other than sweeps count as switched on.
    return sweep && !sweep->isVisible();
}

// Passes the voids to the type, together with the sample host that they cut. The cut in a real host is determined by
// comparison with it.
class ComplexOpeningFamilyHelper : public FamilyHelper {
public:
    explicit ComplexOpeningFamilyHelper(const ComplexOpening* opening) : m_opening(opening) {}
    bool isUserCreated() const override { return true; }
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override;

private:
    const ComplexOpening* m_opening;
};

// Hands over a copy of each void that cuts, then a copy of the host with the tags of the faces
// that this opening made.
Err ComplexOpeningFamilyHelper::generateModelGNodes4FamSym(FamSymRegenArgs* args) {
    args->m_visProcessed = true;
    const ADocument* doc = m_opening->getDocument();
    const Element* host = doc->getElement(m_opening->getHostId());
    const auto* family = doc->getElementAs<FamilyBase>(m_opening->getFamilyId());
    const int refIdx = family ? family->getDummyRefIdx(m_opening->getHostId()) : -1;
    const ComplexOpeningGStep* step = host ? findStep(host, m_opening->getId()) : nullptr;
    // Without the step or a solid there is no cut to pass on, which is not an error.
    if (!step || !host->getGeometry())
        return Err_Success;
    for (const auto& [number, id] : m_opening->getVoids()) {
        const Element* form = doc->getElement(id);
        const int memberIdx = args->m_histMaker ? args->m_histMaker->getEffectiveIdx(id) : args->m_memberIdx;
        // The same conditions as in the step's regen, so that the type gets just those voids that
        // were subtracted from the host here.
        if (form && form->getGeometry() && !isSwitchedOff(*form))
            args->appendComplexCut(Owner<Geometry>(new Geometry(*form->getGeometry())), refIdx, memberIdx);
    }
    kvo::Set<int> cutFaces;
    FaceHist history;
    for (int i = 0; i < host->getGeometry()->getNumFaces(); ++i) {
        const int tag = host->getGeometry()->getFace(i)->getTag();
        // Only the answer counts: the step has a history for the faces that come from it. The
        // history itself is not used.
        if (step->getFaceHistForId(tag, &history))
            cutFaces.insert(tag);
    }
    const auto* hostObj = asKindOf<HostObj>(host);
    // Hosts that are not a HostObj, such as the solid in a face-based family, have no insert faces
    // and get -1 for both.
    const std::pair<int, int> insertFaces(hostObj ? hostObj->getFaceIdForInsert(0) : -1,
                                          hostObj ? hostObj->getFaceIdForInsert(1) : -1);
    args->appendDummyHost(Owner<Geometry>(new Geometry(*host->getGeometry())), refIdx,
                          Owner<IntSetWrapper>(new IntSetWrapper(cutFaces)), insertFaces);
    return Err_Success;
}
}  // namespace

ComplexOpening::ComplexOpening() = default;
ComplexOpening::~ComplexOpening() = default;
ComplexOpening::ComplexOpening(ADocument* doc, ElementId host) : Element(doc), m_hostId(host) {}

// In a face-based family, an ordinary solid represents the host.
bool ComplexOpening::isHost(const Element* element) {
    if (asKindOf<HostObj>(element))
        return true;
    const auto* form = asKindOf<GenSweep>(element);
    // A void can't be a host, even if the family has an index for it.
    const FamilyBase* family =
        form && !form->isVoid() ? form->getDocument()->getElementAs<FamilyBase>(form->getFamilyId()) : nullptr;
    return family && family->getDummyRefIdx(form->getId()) >= 0;
}

// Not a mere query: a refusal also posts a warning. Call it only when nothing else prevents the
// cut.
bool refusesToBeCut(const Element& host) {
    const auto* divided = asKindOf<HostObj>(&host);
    if (!divided || !divided->hasCurtainGridDriver_())
        return false;
    Owner<FailureMessage> message(new FailureMessage(KernovaFailures::CurtainWallHasPanels, {host.getId()}));
    message->setShouldIgnoreAtoms(true);  // the warning stays valid when the wall changes
    host.getDocument()->postFailure(std::move(message));
    return true;
}

ComplexOpening* ComplexOpening::create(ADocument* doc, ElementId hostId, ElementId voidForm) {
    Element* host = doc->getElement(hostId);
    const auto* form = doc->getElementAs<GenSweep>(voidForm);
    // The order matters: isHost must have accepted the host before it is dereferenced, and
    // refusesToBeCut comes last so that its warning doesn't appear for input that is rejected
    // anyway.
    if (!isHost(host) || !form || !form->isVoid() || isAMemberOfAComplexOpening(form, ElementId(), nullptr) ||
        refusesToBeCut(*host))
        return nullptr;
    auto* opening = new ComplexOpening(doc, hostId);
    doc->addElement(opening);
    host->preTouch();
    // The step has to exist before addVoid, which looks it up to mark it as touched.
    host->getGeomStepsForWrite().addGStep(new ComplexOpeningGStep(host, opening->getId()));
    opening->addVoid(voidForm);
    return opening;
}

void ComplexOpening::voidsChanged() {
    const Element* host = getDocument()->getElement(m_hostId);
    // The step's parents are the void forms, not the opening. A change to the list itself would
    // therefore go unnoticed without this mark.
    if (const ComplexOpeningGStep* step = host ? findStep(host, getId()) : nullptr)
        step->markMyAtomTouched();
}

Err ComplexOpening::addVoid(ElementId voidForm) {
    auto* form = getDocument()->getElementAs<GenSweep>(voidForm);
    // A void belongs to one opening at most. The invalid id asks about membership in any opening,
    // this one included, so adding a void twice fails as well.
    if (!form || !form->isVoid() || isAMemberOfAComplexOpening(form, ElementId(), nullptr))
        return Err_InvalidInput;
    preTouch();
    // Numbers only go up and are never given again. If voids 3 and 4 exist and 3 is deleted, 4
    // keeps its number and the next one becomes 5.
    m_voids.emplace(m_nextNumber++, voidForm);
    form->setCombinationId(getId());
    voidsChanged();
    return Err_Success;
}

bool isAMemberOfAComplexOpening(const Element* element, ElementId wanted, ComplexOpening** found) {
    const auto* form = asKindOf<GenSweep>(element);
    auto* opening = form ? form->getDocument()->getElementAs<ComplexOpening>(form->getCombinationId()) : nullptr;
    // Filled even if the answer is no: it can be an opening other than the wanted one, or null if
    // there is none.
    if (found)
        *found = opening;
    return opening && (!wanted.isValid() || opening->getId() == wanted);
}

bool isComplexOpeningTypeOfGStep(const GeomStep* step) { return asKindOf<ComplexOpeningGStep>(step) != nullptr; }

// ---- Element --------------------------------------------------------------------------------------------------------

FamilyHelper* ComplexOpening::getFamilyHelper() { return makeOnce<ComplexOpeningFamilyHelper>(m_oFamilyHelper, this); }
const FamilyHelper* ComplexOpening::getFamilyHelper() const {
    return const_cast<ComplexOpening*>(this)->getFamilyHelper();
}

void ComplexOpening::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                        DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    parents->insert(m_hostId);
    // Each void weighs 1 and the threshold is their number, so with three voids the sum of 3 is
    // reached only when all of them are counted. Losing one void leaves an opening that still
    // cuts.
    DependencySets::DependencySet losses{static_cast<int>(m_voids.size()), {}};
    for (const auto& [number, id] : m_voids)
        losses.weights.push_back({id, 1});
    // A single void needs no set: it is a direct parent. Without a place for sets, all voids are
    // treated that way.
    if (losses.threshold > 1 && dependencies)
        dependencies->addSet(std::move(losses));
    else
        for (const auto& [number, id] : m_voids)
            parents->insert(id);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void ComplexOpening::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                       ADocument* doc) {
    // A copy, because erasing from m_voids would invalidate the iterator of a loop over it.
    const kvo::Map<int, ElementId> voids = m_voids;
    for (const auto& [number, id] : voids)
        if (isDeleted(id)) {
            preTouch();
            m_voids.erase(number);
            voidsChanged();
        }
    Element::updateForDeletion(args, isDeleted, doc);
}

void ComplexOpening::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                     const kvo::Set<ElementId>& copied) const {
    // The voids are copied along, but the host isn't requested; cutHost later gives the host of
    // the copy its step.
    for (const auto& [number, id] : m_voids)
        children->insert(id);
    Element::addCopyChildren(args, children, copied);
}

static void cutHost(const ComplexOpening& opening) {
    Element* host = opening.getDocument()->getElement(opening.getHostId());
    // Can be called repeatedly: a host that already has the step for this opening is left alone,
    // so it isn't cut twice.
    if (!host || findStep(host, opening.getId()))
        return;
    host->preTouch();
    host->getGeomStepsForWrite().addGStep(new ComplexOpeningGStep(host, opening.getId()));
}

void ComplexOpening::setHostId(ElementId id) {
    Element* former = getDocument()->getElement(m_hostId);
    // The step is only removed if the host really changes. With the same id, it stays and cutHost
    // finds it again.
    if (const ComplexOpeningGStep* step = former && id != m_hostId ? findStep(former, getId()) : nullptr) {
        former->preTouch();
        former->getGeomStepsForWrite().removeGStep(step->getId());
    }
    preTouch();
    m_hostId = id;
    // Must follow the assignment, since cutHost reads the new host from the opening.
    cutHost(*this);
}

// A copied opening must cut its host, too.
static void cutHostsOfCopiedOpenings(ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (ElementId id : copies)
        if (const auto* opening = doc->getElementAs<ComplexOpening>(id))
            cutHost(*opening);
}
// Nothing here calls the function directly; this object passes it on to be run for copied
// elements.
static const RegisterCopyRepair kCutHostsOfCopiedOpenings(cutHostsOfCopiedOpenings);

// ---- The host's geometry step ---------------------------------------------------------------------------------------

ComplexOpeningGStep::ComplexOpeningGStep(Element* host, ElementId opening) : GeomStep(host), m_openingId(opening) {}

int ComplexOpeningGStep::getGStepType() const { return GStepType::Cut; }

void ComplexOpeningGStep::getParents(Arr<Atom>* parents) const {
    const auto* opening = asKindOf<ComplexOpening>(getOtherElement(m_openingId));
    if (!opening)
        return;
    for (const auto& [number, id] : opening->getVoids())
        if (const Element* form = getOtherElement(id)) {
            // Regen uses the solid of each form and its visibility, so both are parents: hiding a
            // void must renew the host just as reshaping it does.
            parents->push_back(Atom(AtomType::GeomStep, id, form->getGeomSteps().lastBRepGStep()));
            parents->push_back(Atom(AtomType::Param, id, IS_VISIBLE_PARAM.getInt()));
        }
}

// If a void can't be subtracted, this is reported, and the others are still cut.
Err ComplexOpeningGStep::regen(Element* host) {
    const auto* opening = asKindOf<ComplexOpening>(getOtherElement(m_openingId));
    GRep* graphics = host->getGRepForWrite();
    Geometry* solid = graphics ? graphics->getGeometry() : nullptr;
    // Nothing to cut or nothing to cut with; the host's regeneration goes on.
    if (!opening || !solid)
        return Err_Success;
    solid->setGenerator(this);
    std::vector<SecondOperand> voids;
    std::vector<ElementId> ids;
    for (const auto& [number, id] : opening->getVoids())
        if (const Element* form = getOtherElement(id); form && form->getGeometry() && !isSwitchedOff(*form)) {
            // The index is the lasting number of the void, not its position in the list, so
            // removing one void doesn't renumber the others.
            voids.push_back({.solid = form->getGeometry(), .index = number});
            // Kept in step with voids, since an operand doesn't hold the id needed for a failure
            // message.
            ids.push_back(id);
        }
    BooleanOptions options;
    options.keepFormerLoops = true;
    booleanSolidsCopySecondOperands(solid, &voids, BooleanOperation::Difference, options);
    // A result other than zero marks a void that could not be subtracted.
    for (std::size_t i = 0; i < voids.size(); ++i)
        if (voids[i].result)
            reportFormFailure(getDocument(), ids[i]);
    return Err_Success;
}

void ComplexOpeningGStep::addDeletionParentsGStep(DeletionParentsArgs*, kvo::Set<ElementId>*,
                                                  kvo::Set<ElementId>* referenced) const {
    // The opening is only referenced, not a parent: deleting it must not delete the host.
    if (referenced)
        referenced->insert(m_openingId);
}

// The step is removed together with its opening.
bool ComplexOpeningGStep::updateForDeletionGStep(UpdateForDeletionArgs*,
                                                 const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    return isDeleted(m_openingId);
}
