/*
 * Places a type in the model: an instance keeps a type id and a transform in `m_info` and answers
 * questions about graphics and cuts by looking up that type. Setters call preTouch, change
 * `m_info` and then touch an atom, while the getters for writing stop after preTouch. Finishing an
 * instance gives it a graphics node for its type, unless it is already drawn. Inserts add hosts to
 * this: they work out which elements a cut applies to, touch the cut steps that they generate, and
 * have rings of hosts cut on load.
 */
#include "Kernova/Instances/Instance.h"

#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Instances/InsertableObj.h"
#include "Kernova/Instances/InstanceHelpers.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/MakeOnce.h"
#include "Pictal/GInstance.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Files/LinkRings.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Helpers/Placement.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Search/ElemIter.h"

namespace {
// Lets Pictal find the graphics of a type without knowing the document classes. The view is
// ignored, so the type's stored graphics serve all views. A missing document or type gives null.
const GRep* findTypeGraphics(const ADocument* doc, ElementId typeId, const DBView*) {
    const Element* type = doc ? doc->getElement(typeId) : nullptr;
    return type ? type->getGRep() : nullptr;
}
// The comma expression registers the callback during static initialization; the constant exists
// only to run it.
const bool kIsFindingTypes = (GInstance::setFindGRep(findTypeGraphics), true);
}  // namespace

A_CLASS_DEF(Instance, Element, A_ABSTRACT)
A_FIELDS(Instance, 1, A_F(m_info))
A_CLASS_DEF(InsertableInst, Instance, A_ABSTRACT)
A_FIELDS(InsertableInst, 1, A_F(m_elevation), A_F(m_hostParam), A_F(m_hostId), A_F(m_extraHostIds),
         A_F(m_explicitHostIds))

bool InstanceMoveHelper::allowMirrorOrRotateZ() const {
    const Element* instance = getElement();
    const auto* type = instance ? instance->getDocument()->getElementAs<ElementType>(instance->getTypeId()) : nullptr;
    // An instance whose type can't be found isn't restricted.
    return !type || type->allowMirrorOrRotateZforInstance();
}

// `trf` is applied after the present transform, so it is in model coordinates: an instance at (1,
// 0, 0) moved by (2, 0, 0) ends at (3, 0, 0).
Err InstanceMoveHelper::transform(const Trf& trf, Arr<Atom>* atoms) {
    auto* instance = static_cast<Instance*>(getElement());
    // This is checked before the two modes part, so a call that only lists atoms refuses the same
    // transforms as one that moves the instance.
    if (!isUsablePlacement(trf * instance->getTrf()))
        return Err_InvalidInput;
    if (atoms)
        atoms->append(Atom(AtomType::InstanceTransform, instance->getId()));
    else
        instance->setTrf(trf * instance->getTrf());
    return Err_Success;
}

Instance::Instance(ADocument* doc, ElementId type) : Element(doc), m_info(doc, type, Trf()) {
    changeTypeIdInternal(type, nullptr, false);
}

InsertableInst::~InsertableInst() = default;

// No atom is touched here, unlike in setTrf_, because the kind of change isn't known yet.
// Dependents don't learn of it from this call.
InstanceInfo& Instance::getInstanceInfoForWrite() {
    preTouch();
    return m_info;
}

void Instance::setFamInstUserData(FamInstUserData* data) { delete data; }

ElementType* Instance::getSymbol() const {
    // Null without a document, too. The methods below rely on this and treat null as a type
    // without graphics or cuts.
    return getDocument() ? getDocument()->getElementAs<ElementType>(m_info.getSymbolId()) : nullptr;
}

const GRep* Instance::getGRepFromSymbolImpl() const {
    const ElementType* type = getSymbol();
    return type ? type->getGRep() : nullptr;
}

int Instance::getNumCutsFromSymbolImpl() const {
    const auto* type = asKindOf<InsertableObj>(getSymbol());
    return type ? type->getNumCuts() : 0;
}

bool Instance::getCutFromSymbolImpl(int index, const CurveLoop** loop, double* dir, int* referenceIdx) const {
    const auto* type = asKindOf<InsertableObj>(getSymbol());
    // If the type isn't an InsertableObj, getCut isn't called and the outputs keep their former
    // values.
    return type && type->getCut(index, loop, dir, referenceIdx);
}

// Changes only what the instance shows. The stored type is the one chosen by the user.
Err Instance::changeTypeIdImpl(ElementId newTypeId, ElementId*, bool) {
    // Assigning the shown type again must not touch the instance, or its dependents would
    // regenerate for nothing.
    if (m_info.getSymbolId() == newTypeId)
        return Err_Success;
    preTouch();
    m_info.setSymbolId(newTypeId);
    // If the change comes from a step of the instance itself, the step notifies its dependents.
    if (!getDocument() || getDocument()->getRegenStepRepository()->getRunningElementId() != getId())
        markAtomTouched(AtomType::TypeInUse);
    return Err_Success;
}

// If the cut's reference isn't set, it applies to the main host and to all additional hosts.
Arr<ElementId> InsertableInst::getCutElements(int referenceIdx) const {
    // A negative index is tested first, so getRefId is called only for real references.
    const ElementId named = referenceIdx < 0 ? ElementId() : getRefId(referenceIdx), host = getHostId2Cut();
    // A reference that is unset or whose element is gone falls back to the main host. With main
    // host H and additional hosts X and Y, index -1 gives H, X, Y; an index that names W gives W
    // alone.
    Arr<ElementId> cut{getDocument()->getElement(named) ? named : host};
    if (cut[0] == host)
        cut.append(m_extraHostIds);
    return cut;
}

// Finds the host that `id` stands for, where `id` is either the host itself or the type that a
// hosting instance shows. The result is the host's id in both cases, and invalid if nothing
// matches.
ElementId InsertableInst::findCutHost(int referenceIdx, ElementId id, bool chosenByUser) const {
    // Hosts chosen by the user take only the cuts without a reference of their own.
    if (chosenByUser && referenceIdx != -1)
        return ElementId();
    for (const ElementId host : chosenByUser ? m_explicitHostIds : getCutElements(referenceIdx))
        if (const auto* shown = getDocument()->getElementAs<Instance>(host);
            host == id || (shown && shown->getInstanceInfo().getSymbolId() == id))
            return host;
    return ElementId();
}

// Makes the hosts redo the cuts of this instance. After a change of hosts, pass the previous ones
// in `formerHosts`: they still contain the opening and are no longer among the current hosts added
// here.
void InsertableInst::touchCuts(const Arr<ElementId>& formerHosts) const {
    if (!getDocument())
        return;
    Arr<ElementId> hosts = formerHosts;
    hosts.push_back(getHostId2Cut());
    hosts.append(m_extraHostIds);
    hosts.append(m_explicitHostIds);
    for (ElementId id : hosts) {
        const Element* host = getDocument()->getElement(id);
        // An instance without geometry steps shows its type's solids, so the cut steps to touch
        // are those of the type.
        if (const auto* drawnInPlace = asKindOf<Instance>(host); drawnInPlace && !host->hasGeomSteps())
            host = drawnInPlace->getSymbol();
        if (!host || !host->hasGeomSteps())
            continue;
        for (const GeomStep* cut : host->getGeomSteps().getGList(GStepType::Cut)) {
            // A host may be cut by several inserts. Only the steps that name this instance as a
            // generating element are touched, so the other cuts aren't regenerated.
            kvo::Set<ElementId> cutters;
            cut->getGeneratingElementIds(&cutters);
            if (cutters.count(getId()))
                cut->markMyAtomTouched();
        }
    }
}

// Collects a map from each insert to its host and has the rings in it cut, such as A hosted by B
// while B is hosted by A.
bool InsertableInst::repairHosts(ADocument* doc) {
    kvo::Map<ElementId, ElementId> hosts;
    for (ElemIter it(*doc, s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const ElementId host = static_cast<const InsertableInst*>(it.getElement())->m_hostId;
        // A ring can only run through hosts that are inserts themselves, so links to other hosts
        // are left out.
        if (doc->getElementAs<InsertableInst>(host))
            hosts[it.elementId()] = host;
    }
    // The ids come from the map's keys, which are all inserts, so the lookup isn't tested for
    // null. Clearing the host leaves the instance without a main host but in the document.
    const auto cut = [doc](ElementId id) {
        auto* instance = doc->getElementAs<InsertableInst>(id);
        instance->preTouch();
        instance->m_hostId = ElementId();
    };
    return cutLinkRings(hosts, cut, "instances that host each other");
}
static const RegisterLoadRepair kRepairHosts(InsertableInst::repairHosts);

// ---- Position -------------------------------------------------------------------------------------------------------

void Instance::setTrf_(const Trf& trf) {
    // An equal transform returns before preTouch, so a move by nothing causes no regeneration.
    if (trf.isEqual(getTrf()))
        return;
    preTouch();
    m_info.setTrf(trf);
    markAtomTouched(AtomType::InstanceTransform);
}

Trf* Instance::getTrfForWrite_() {
    preTouch();
    return m_info.getTrfForWrite();
}

// Goes through the helper, so a class that overrides getMoveHelper changes the behaviour of move
// as well.
Err Instance::move(const double* vector, Arr<Atom>* atoms) {
    return getMoveHelper()->transform(Trf::translation(vector), atoms);
}

// The helper is created on first use and kept in `m_oMoveHelper`. The const overload needs the
// cast because it may be the one that creates it.
MoveHelper* Instance::getMoveHelper() { return makeOnce<InstanceMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* Instance::getMoveHelper() const { return const_cast<Instance*>(this)->getMoveHelper(); }

bool Instance::getInstanceTrf(Trf* trf) const {
    *trf = getTotalTrf();
    return true;
}

// ---- Graphics -------------------------------------------------------------------------------------------------------

GRep* Instance::generateGRep(const DBView* view, bool* visible) { return generateGRepUseModelGRep(view, visible); }

// Shows the type's graphics through the transform, unless the instance has its own solids.
GRep* Instance::generateInstanceModelGRep() {
    // Must be read before the next call, which creates the graphics if there are none. Graphics
    // that exist already hold the instance's own solids, and a node for the type would show the
    // type on top of them.
    const bool isDrawn = getGRep() != nullptr;
    GRep* grep = getOrCreateAndAddBaseGRep();
    if (!isDrawn)
        grep->attachSubNode(new GInstance(m_info), -1);
    return grep;
}

bool instanceHasOwnGeometry(const Element* element, const void*) {
    // Geometry steps alone aren't enough: one of them must be the step that copies the type's
    // geometry into the instance.
    return element && element->hasGeomSteps() && CopyGeomToInstGStep::getCopyStep(element);
}

// ---- References: a pick goes through the instance into its type --------------------------------------------------

bool Instance::convertPickToGeomRef(const Pick& pick, GeomRef* ref) const {
    if (!Element::convertPickToGeomRef(pick, ref))
        return false;
    // The flag records whether the face or edge belongs to the type's graphics or to the instance
    // itself. convertGeomRefToPick restores it, so both methods must change together.
    ref->setInSymbol(pick.isInstance());
    return true;
}

bool Instance::convertGeomRefToPick(const GeomRef& ref, Pick* pick) const {
    if (!Element::convertGeomRefToPick(ref, pick))
        return false;
    pick->setInstance(ref.isInSymbol());
    return true;
}

// ---- Element --------------------------------------------------------------------------------------------------------

void Instance::getAllAtoms(Arr<Atom>* atoms) const {
    // These are the atoms that setTrf_ and changeTypeIdImpl touch. An atom touched by a new setter
    // belongs in this list, too.
    atoms->append(Atom(AtomType::InstanceTransform, getId()));
    atoms->append(Atom(AtomType::TypeInUse, getId()));
    Element::getAllAtoms(atoms);
}

// An instance is finished after its type. If it has no solids of its own, it refers to the type's graphics.
Err Instance::finishOrGetParents(Arr<Atom>* parents) {
    // Called in two modes: with `parents` it only lists what must be finished first, and with null
    // it does the work. The type is listed so that its graphics exist when the node for them is
    // made.
    if (parents && m_info.getSymbolId().isValid())
        parents->append(Atom(AtomType::Finish, m_info.getSymbolId()));
    else if (!parents && getSymbol())
        generateInstanceModelGRep();
    return Element::finishOrGetParents(parents);
}

void Instance::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                  kvo::Set<ElementId>* referenced) const {
    // The type from getTypeId becomes a parent, while the shown type is only noted as referenced,
    // and only if the caller asks for that set.
    if (getTypeId().isValid())
        parents->insert(getTypeId());
    if (referenced && m_info.getSymbolId().isValid())
        referenced->insert(m_info.getSymbolId());
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void Instance::dumpElem(ADumpContext& out, bool full) const {
    Element::dumpElem(out, full);
    const XYZ origin = getTrf().getOrigin();
    out.printf("instance of %d at (%g, %g, %g)\n", m_info.getSymbolId().getInt(), origin.x, origin.y, origin.z);
}
