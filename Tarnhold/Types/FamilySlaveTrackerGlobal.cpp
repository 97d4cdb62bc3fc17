// Keeps a map from instances to the masters of the slaves they use, and tells the trackers which
// instances and slaves have changed in a regeneration. The step gathers the ids behind the touched
// atoms, finds the trackers through the masters, files the ids by tracker in
// FamilySlaveTrackerRegenTempData and touches those trackers. The map is needed because a changed
// instance no longer shows its former master, whose tracker must hear of the change too. Slaves
// created during the regeneration take another path: registerNewSlaveInRegeneration files them by
// master under a wildcard atom.
#define A_SOURCE "Elem\\FamilySlaveTracker"
#include "Types/FamilySlaveTrackerGlobal.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/Exceptions.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/DocumentEnumerations.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(FamilySlaveTrackerGlobal, UniqueElement, A_CREATE)
A_FIELDS(FamilySlaveTrackerGlobal, 1, A_F(m_instanceToMasterMap))
A_CLASS_DEF(FamilySlaveTrackerRegenTempData, RegenTempDataEntry, A_KIND_ONLY)
A_CLASS_DEF(UnprocessedSlavesRegenTempData, WildcardRegenTempDataEntry, A_KIND_ONLY)

// ---- Changes -------------------------------------------------------------------------------------------------------

namespace {

// Adds to the set without emptying it, so a caller can gather ids from several entries. A key
// without an entry leaves the set as it is.
void addAll(const kvo::Map<ElementId, kvo::Set<ElementId>>& all, ElementId key, kvo::Set<ElementId>* ids) {
    if (const auto* found = kvo::find(all, key))
        ids->insert(found->begin(), found->end());
}

// Used twice by the step: addParents subscribes to these atoms for all instances, and the
// execution reads the touched ids of the same types. A type added here is therefore both followed
// and evaluated.
constexpr int kInstanceAtoms[] = {AtomType::TypeInUse, AtomType::InstancePasted, AtomType::TypeChoice};

}  // namespace

// The list is built on the first call and then shared. A slave is filed under the first wildcard
// that matches its atom, so a reader has to look up the entry of every wildcard in the list.
const Arr<Atom>& getNewSlaveAtoms() {
    static const Arr<Atom> kAtoms = {Atom(AtomType::TypeChoice, FamilyInstance::s_GetARunTimeClass()),
                                     Atom(AtomType::GeomStep, FamilySymbol::s_GetARunTimeClass(), 1)};
    return kAtoms;
}

// The entry is stored under the atom of the global element, so without that element there is
// nothing to look up and the result is null.
const FamilySlaveTrackerRegenTempData* FamilySlaveTrackerRegenTempData::find(const ADocument* doc) {
    const auto* tracker = FamilySlaveTrackerGlobal::getFamilySlaveTrackerGlobal(doc);
    return tracker ? asKindOf<FamilySlaveTrackerRegenTempData>(doc->getRegenTempDataEntry(tracker->getAtom()))
                   : nullptr;
}
void FamilySlaveTrackerRegenTempData::addInstances(ElementId trackerId, kvo::Set<ElementId>* ids) const {
    addAll(m_instances, trackerId, ids);
}
void FamilySlaveTrackerRegenTempData::addSlaves(ElementId trackerId, kvo::Set<ElementId>* ids) const {
    addAll(m_slaves, trackerId, ids);
}
// The key here is the id of the master, whereas the maps of FamilySlaveTrackerRegenTempData use
// the id of the tracker. Mixing them up finds nothing and gives no warning.
void UnprocessedSlavesRegenTempData::addSlaves(ElementId masterId, kvo::Set<ElementId>* ids) const {
    addAll(m_slaves, masterId, ids);
}

void FamilySlaveTrackerElem::registerNewSlaveInRegeneration(ADocument* doc, ElementId masterId, ElementId slaveId,
                                                            const Atom& atom) {
    const auto* master = doc->getElementAs<FamilySymbol>(masterId);
    if (!master) {
        A_WARN("Invalid master id");
        return;
    }
    // Not an error: such a master has no use for the list, so the slave is dropped without a
    // warning.
    if (!master->needsFamilySlaveTracker())
        return;
    for (const Atom& wildcard : getNewSlaveAtoms()) {
        if (!wildcard.isMatchedBy(atom, doc))
            continue;
        // There is one entry per wildcard, made when the first slave arrives under it. Later calls
        // in the same regeneration add to that entry.
        auto* news = asKindOf<UnprocessedSlavesRegenTempData>(doc->getRegenTempDataEntry(wildcard));
        if (!news) {
            news = new UnprocessedSlavesRegenTempData(wildcard);
            doc->setRegenTempDataEntry(wildcard, news);
        }
        // For example, slaves 31 and 32 of master 10, both created under the same wildcard, give
        // m_slaves[10] = {31, 32}. Registering 31 again changes nothing, as the ids form a set.
        news->m_slaves[masterId].insert(slaveId);
        return;
    }
    // Reached only if no wildcard matched. The slave is then not registered, so a new kind of step
    // that creates slaves must have its atom added to getNewSlaveAtoms.
    A_WARN(AString::format("registerNewSlaveInRegeneration is called with unlisted atom %s", atom.asString().c_str()));
}

// ---- The step ------------------------------------------------------------------------------------------------------

namespace {

class FamilySlaveTrackerGlobalStep : public RegenStep {
public:
    explicit FamilySlaveTrackerGlobalStep(const Atom& atom) : RegenStep(atom) {}

    // Has two modes. With a list it only reports the atoms this step depends on and changes
    // nothing; with null it does the work.
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        if (parents) {
            addParents(parents);
            return Err_Success;
        }
        auto* global = doc->getElementAs<FamilySlaveTrackerGlobal>(getElementId());
        if (!global)
            return A_WARNED(Err_Success, "No element");
        if (getAtom() != global->getAtom())
            throw InternalException(A_FUNCTION_ID, "Incorrect atom in FamilySlaveTrackerGlobalStep.");

        // Sets, because one instance may be touched through several atoms and many instances may
        // share a tracker. Each id is followed once and each tracker touched once.
        kvo::Set<ElementId> instances, types, trackers;
        for (int type : kInstanceAtoms)
            addTouched(type, &instances);
        addTouched(AtomType::SlaveType, &types);
        // The entry is made even if no tracker turns out to be concerned, so readers must cope
        // with empty maps.
        FamilySlaveTrackerRegenTempData* changes = getChanges(doc);
        for (ElementId id : instances)
            followInstance(doc, global, id, changes, &trackers);
        for (ElementId id : types)
            followType(doc, id, changes, &trackers);

        // Comes after both loops, when the changes of every tracker concerned are on record.
        Arr<Atom> atoms;
        for (ElementId id : trackers)
            atoms.append(Atom(AtomType::SlaveTracker, id));
        touchAtomsDeferred(doc, atoms);
        return Err_Success;
    }

private:
    // The execution reads only the atoms of kInstanceAtoms and SlaveType. The others
    // (SubInstances, GeomStep, SlaveTrackerReset) are listed just as dependencies, and no ids are
    // taken from them.
    static void addParents(Arr<Atom>* parents) {
        const ARuntimeClass* instances = FamilyInstance::s_GetARunTimeClass();
        const ARuntimeClass* types = FamilySymbol::s_GetARunTimeClass();
        parents->append(Atom(AtomType::SubInstances, instances));
        // The class is looked up by its name at run time, so this file needs no header for it. If
        // it isn't found, the dependency is left out.
        if (const ARuntimeClass* railings = ARuntimeClass::findClassByPersistentName("BaseRailingSym"))
            parents->append(Atom(AtomType::GeomStep, railings, 1));
        parents->append(Atom(AtomType::GeomStep, types, 1));
        for (int type : kInstanceAtoms)
            parents->append(Atom(type, instances));
        parents->append(Atom(AtomType::SlaveType, types));
        parents->append(Atom(AtomType::SlaveTrackerReset, FamilySlaveTrackerElem::s_GetARunTimeClass()));
    }
    void addTouched(int type, kvo::Set<ElementId>* ids) const {
        const kvo::Set<Atom>& atoms = getRegeneratingAtoms();
        // Relies on the atoms being sorted by type first and on the invalid id coming before all
        // others of that type. The scan starts at the first atom of the type and stops at the
        // first one of another type.
        for (auto at = atoms.lower_bound(Atom(type, ElementId())); at != atoms.end() && at->getType() == type; ++at)
            ids->insert(at->getElementId());
    }
    FamilySlaveTrackerRegenTempData* getChanges(ADocument* doc) const {
        auto* changes = asKindOf<FamilySlaveTrackerRegenTempData>(doc->getRegenTempDataEntry(getAtom()));
        if (!changes) {
            changes = new FamilySlaveTrackerRegenTempData;
            doc->setRegenTempDataEntry(getAtom(), changes);
        }
        return changes;
    }

    // Reports the instance to the trackers of both its former and its present master. Say instance
    // 50 moves from a slave of master 10 (tracker 11) to a slave of master 20 (tracker 21): 50 is
    // filed under 11 and 21, both trackers are touched, and the map entry changes from 10 to 20.
    static void followInstance(ADocument* doc, FamilySlaveTrackerGlobal* global, ElementId id,
                               FamilySlaveTrackerRegenTempData* changes, kvo::Set<ElementId>* trackers) {
        // Returns false if the master has no tracker; nothing is filed then.
        const auto add = [&](const FamilySymbol& master) {
            if (!master.getSlaveTrackerId().isValid())
                return false;
            trackers->insert(master.getSlaveTrackerId());
            changes->m_instances[master.getSlaveTrackerId()].insert(id);
            return true;
        };
        const ElementId* known = kvo::find(global->getInstanceToMasterMap(), id);
        // A copy, since setMasterOfInstance below may overwrite or erase the entry that known
        // points to.
        const ElementId oldMasterId = known ? *known : ElementId();
        const auto* oldMaster = doc->getElementAs<FamilySymbol>(oldMasterId);
        if (oldMaster)
            add(*oldMaster);
        else if (oldMasterId.isValid())
            A_WARN("Invalid master id in FamilySlaveTrackerGlobal");

        const auto* instance = doc->getElementAs<FamilyInstance>(id);
        // The instance is gone, is transient or uses its own type directly instead of a slave. Its
        // entry is erased, but the tracker of the former master has already been added above and
        // so learns of the loss.
        if (!instance || instance->isTransient() || instance->getComputedSymbolId() == instance->getTypeId()) {
            global->setMasterOfInstance(id, ElementId());
            return;
        }
        const FamilySymbol* master = instance->getMasterFamilySymbol();
        // If the master is still the same, its tracker was added above and the map entry is right
        // already.
        if (master && master != oldMaster && add(*master))
            global->setMasterOfInstance(id, master->getId());
    }
    // Types need no map of former masters: the type is asked for its present master, and only that
    // one's tracker is told. Deleted and transient types are passed over.
    static void followType(ADocument* doc, ElementId id, FamilySlaveTrackerRegenTempData* changes,
                           kvo::Set<ElementId>* trackers) {
        const auto* type = doc->getElementAs<FamilySymbol>(id);
        if (!type || type->isTransient())
            return;
        const FamilySymbol* master = type->getMasterSymbol();
        if (!master) {
            A_WARN("No master");
        } else if (master->getSlaveTrackerId().isValid()) {
            trackers->insert(master->getSlaveTrackerId());
            changes->m_slaves[master->getSlaveTrackerId()].insert(id);
        }
    }
};

}  // namespace

// ---- The element ---------------------------------------------------------------------------------------------------

Err FamilySlaveTrackerGlobal::createFamilySlaveTrackerGlobal(ADocument* doc) {
    if (!getFamilySlaveTrackerGlobal(doc))
        doc->addElement(new FamilySlaveTrackerGlobal(doc));
    return Err_Success;
}

FamilySlaveTrackerGlobal* FamilySlaveTrackerGlobal::getFamilySlaveTrackerGlobal(const ADocument* doc) {
    return asKindOf<FamilySlaveTrackerGlobal>(doc->getUniqueElement(UniqueElementKind::FamilySlaveTrackerGlobal));
}

void FamilySlaveTrackerGlobal::clear(ADocument* doc) {
    FamilySlaveTrackerGlobal* global = getFamilySlaveTrackerGlobal(doc);
    if (!global) {
        A_WARN("No FamilySlaveTrackerGlobal");
        return;
    }
    global->preTouch();
    global->m_instanceToMasterMap.clear();
}

// Only adds or overwrites the entries of the given instances. Entries of other instances stay,
// even those with the same master, so a full rebuild has to call clear first.
void FamilySlaveTrackerGlobal::rebuildForMaster(ADocument* doc, ElementId masterId,
                                                const kvo::Set<ElementId>& instances) {
    FamilySlaveTrackerGlobal* global = getFamilySlaveTrackerGlobal(doc);
    if (!global)
        A_WARN("No FamilySlaveTrackerGlobal");
    else
        for (ElementId id : instances)
            global->setMasterOfInstance(id, masterId);
}

// A missing entry counts as the invalid id, and an invalid id is never stored but erases the
// entry. With the map {50: 10}, setting 50 to 10 or 60 to the invalid id does nothing, 50 to 20
// overwrites, and 50 to the invalid id leaves the map empty.
void FamilySlaveTrackerGlobal::setMasterOfInstance(ElementId instanceId, ElementId masterId) {
    const ElementId* known = kvo::find(m_instanceToMasterMap, instanceId);
    if ((known ? *known : ElementId()) == masterId)
        return;
    // Comes after the comparison, so that a call without effect doesn't mark the element as
    // modified, and before the change itself.
    preTouch();
    if (masterId.isValid())
        m_instanceToMasterMap[instanceId] = masterId;
    else
        m_instanceToMasterMap.erase(instanceId);
}

int FamilySlaveTrackerGlobal::getUniqueElementKey() const { return UniqueElementKind::FamilySlaveTrackerGlobal; }
int FamilySlaveTrackerGlobal::getPartitionTypeForGoesToSystemPartition() const {
    return PartitionType::SystemPartition;
}

Atom FamilySlaveTrackerGlobal::getFamilySlaveTrackerGlobalAtom(const ADocument* doc) {
    static constexpr EntryPoint ep{
        "gensrc\\FamilySlaveTrackerElem.gen",
        "class Atom __cdecl FamilySlaveTrackerGlobal::getFamilySlaveTrackerGlobalAtom(const class ADocument *)"};
    ep.notNull(__LINE__, doc, "pDocument");
    if (const FamilySlaveTrackerGlobal* global = getFamilySlaveTrackerGlobal(doc))
        return global->getAtom();
    A_WARN("No FamilySlaveTrackerGlobal");
    return Atom(AtomType::GlobalSlaveTracker, ElementId());
}

Atom FamilySlaveTrackerGlobal::getAtom() const { return Atom(AtomType::GlobalSlaveTracker, getId()); }

void FamilySlaveTrackerGlobal::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    steps->append(new FamilySlaveTrackerGlobalStep(getAtom()));
    UniqueElement::getDetermRegenSteps(steps);
}

void FamilySlaveTrackerGlobal::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->append(getAtom());
    UniqueElement::getAllAtoms(atoms);
}

// Deletions only cause a notification.
void FamilySlaveTrackerGlobal::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                                  DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // The ids go into the referenced set and not into parents, so that this element outlives the
    // instances and masters in its map. updateForDeletion then removes their entries.
    if (referenced)
        for (const auto& [instanceId, masterId] : m_instanceToMasterMap) {
            referenced->insert(instanceId);
            referenced->insert(masterId);
        }
    UniqueElement::addDeletionParents(args, parents, dependencies, referenced);
}

void FamilySlaveTrackerGlobal::updateForDeletion(UpdateForDeletionArgs* args,
                                                 const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) {
    UniqueElement::updateForDeletion(args, isDeleted, doc);
    // The ids are collected first because setMasterOfInstance erases from the map, which would
    // invalidate the iterator of the loop above. Losing either side of a pair is enough to drop
    // it.
    Arr<ElementId> gone;
    for (const auto& [instanceId, masterId] : m_instanceToMasterMap)
        if (isDeleted(instanceId) || isDeleted(masterId))
            gone.append(instanceId);
    for (ElementId id : gone)
        setMasterOfInstance(id, ElementId());
}

bool FamilySlaveTrackerGlobal::canRefViolateDesignOptionRules(const Element* referring) const {
    return asKindOf<const FamilySymbol>(referring) || asKindOf<const FamilyInstance>(referring) ||
           UniqueElement::canRefViolateDesignOptionRules(referring);
}
