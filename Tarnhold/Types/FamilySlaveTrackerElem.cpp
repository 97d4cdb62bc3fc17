// Keeps track of the slave types of one master type and of the instances that use them. The
// element stores the master's id and owns a cell, which has its own copy of the id and does the
// bookkeeping together with its base class. During regeneration the cell reads changes from
// temporary data of the document; it can also discard its lists and refill them by a search. The
// debug check compares the lists with that same search, so a mistake in the search affects both.
#define A_SOURCE "Elem\\FamilySlaveTracker"
#include "Types/FamilySlaveTrackerElem.h"

#include "Instances/FamilyInstance.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "Types/FamilySlaveTrackerGlobal.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(FamilySlaveKey, SlaveKey, A_CREATE)
A_FIELDS(FamilySlaveKey, 0)
A_CLASS_DEF(FamilySlaveTrackerCell, SlaveTrackerCell, A_CREATE)
A_FIELDS(FamilySlaveTrackerCell, 1, A_F(m_masterId))
A_CLASS_DEF(FamilySlaveTrackerElem, Element, A_CREATE)
A_FIELDS(FamilySlaveTrackerElem, 1, A_F(m_masterId))

// ---- Search through the document -----------------------------------------------------------------------------------

namespace {

// The shared test for slaves in the search and in isSlaveOfMaster. A null document, an id of
// something else, a transient type and a slave of another master all give null.
const FamilySymbol* findSlaveOf(const ADocument* doc, ElementId id, ElementId masterId) {
    const auto* type = doc ? doc->getElementAs<FamilySymbol>(id) : nullptr;
    return type && !type->isTransient() && type->isASlave() && type->getMasterSymbolId() == masterId ? type : nullptr;
}

}  // namespace

// Adds to the sets without emptying them first. Either may be null if it isn't wanted.
void collectSlavesAndInstancesOfMaster(const ADocument* doc, ElementId masterId, kvo::Set<ElementId>* slaves,
                                       kvo::Set<ElementId>* instances) {
    if (!slaves && !instances)
        return;
    // Slaves and instances are both looked for among the dependents of the master, so an element
    // without that dependency isn't found.
    for (ElementId id : ElemDepFunctions::getChildren(doc, masterId)) {
        if (findSlaveOf(doc, id, masterId)) {
            if (slaves)
                slaves->insert(id);
            continue;
        }
        const auto* instance = instances ? doc->getElementAs<FamilyInstance>(id) : nullptr;
        // The assigned type must be the master and the computed one a slave of it. If 20 is a
        // slave of master 10, an instance with type 10 and computed type 20 is listed; one whose
        // computed type isn't a slave of 10 is left out.
        if (instance && !instance->isTransient() && instance->getTypeId() == masterId &&
            findSlaveOf(doc, instance->getComputedSymbolId(), masterId))
            instances->insert(id);
    }
}

// ---- Keys ----------------------------------------------------------------------------------------------------------

bool FamilySlaveKey::isLessThan(const SlaveKey* other) const {
    // Keys of this class hold no data, so none comes before another. This agrees with isEqualTo,
    // which accepts any key that isn't null.
    if (!other)
        A_WARN("Invalid key");
    return false;
}

bool FamilySlaveKey::isEqualTo(const SlaveKey* other) const {
    if (!other)
        A_WARN("Invalid key");
    return other;
}

// ---- The cell: queries ---------------------------------------------------------------------------------------------

Owner<SlaveKey> FamilySlaveTrackerCell::createSlaveKey(ElementId typeId) const {
    // The id only has to belong to a FamilySymbol. It isn't stored in the key, so the keys for
    // different types are alike.
    if (asKindOf<FamilySymbol>(getOtherElement_(typeId)))
        return Owner<SlaveKey>(new FamilySlaveKey);
    A_WARN("Invalid id");
    return nullptr;
}

ElementId FamilySlaveTrackerCell::getSlaveIdOfInstance(ElementId instanceId) const {
    const auto* instance = asKindOf<const FamilyInstance>(getOtherElement_(instanceId));
    // Uses the computed type because the assigned one is the master. The result isn't compared
    // with m_masterId; isSlaveOfMaster does that.
    const FamilySymbol* type = instance && !instance->isTransient() ? instance->getComputedSymbol() : nullptr;
    return type && type->isASlave() ? type->getId() : ElementId();
}

bool FamilySlaveTrackerCell::isSlaveOfMaster(ElementId typeId) const {
    return findSlaveOf(getDocument_(), typeId, m_masterId);
}

// Makes the cell depend on the atom of the global tracker. isAffectedByAtoms tests for the same
// atom, so the two must be changed together.
void FamilySlaveTrackerCell::addTrackerParentAtoms(Arr<Atom>* atoms) const {
    if (const auto* tracker = FamilySlaveTrackerGlobal::getFamilySlaveTrackerGlobal(getDocument_()))
        atoms->append(tracker->getAtom());
    else
        A_WARN("Invalid FamilySlaveTrackerGlobal");
}

bool FamilySlaveTrackerCell::isAffectedByAtoms(const kvo::Set<Atom>& atoms) const {
    const auto* tracker = FamilySlaveTrackerGlobal::getFamilySlaveTrackerGlobal(getDocument_());
    return tracker && atoms.contains(tracker->getAtom());
}

// ---- The cell: changes in the current regeneration -----------------------------------------------------------------

void FamilySlaveTrackerCell::getChangedInstanceIds(const void*, kvo::Set<ElementId>* ids) const {
    // Without temporary data there are no recorded changes, and the set stays as it was. The
    // entries are looked up by the id of the cell's owner.
    if (const auto* changes = FamilySlaveTrackerRegenTempData::find(getDocument_()))
        changes->addInstances(ownerId(), ids);
}

void FamilySlaveTrackerCell::getChangedSlaveIds(const void*, kvo::Set<ElementId>* ids) const {
    if (const auto* changes = FamilySlaveTrackerRegenTempData::find(getDocument_()))
        changes->addSlaves(ownerId(), ids);
}

void FamilySlaveTrackerCell::getUnprocessedSlaveIds_(kvo::Set<ElementId>* ids) const {
    // New slaves are looked up by the id of the master, unlike the changes above. An atom without
    // an entry of this class is skipped.
    for (const Atom& wildcard : getNewSlaveAtoms())
        if (const auto* news =
                asKindOf<UnprocessedSlavesRegenTempData>(getDocument_()->getRegenTempDataEntry(wildcard)))
            news->addSlaves(m_masterId, ids);
    // The base class adds to the same set, so the result combines both sources.
    SlaveTrackerCell::getUnprocessedSlaveIds_(ids);
}

// ---- The cell: rebuilding and checking -----------------------------------------------------------------------------

void FamilySlaveTrackerCell::rebuildFromScratch() {
    ADocument* doc = getDocument_();
    // Checked before anything is cleared, so an invalid master leaves the existing lists
    // untouched.
    if (!asKindOf<FamilySymbol>(getOtherElement_(m_masterId))) {
        A_WARN("Invalid master id");
        return;
    }
    kvo::Set<ElementId> slaves, instances;
    collectSlavesAndInstancesOfMaster(doc, m_masterId, &slaves, &instances);
    // Cleared before the update so that entries which the search no longer finds can't remain.
    clear_();
    updateTracker_(slaves, instances, false);
    // The global tracker receives the same instances, so that both describe the result of one
    // search.
    FamilySlaveTrackerGlobal::rebuildForMaster(doc, m_masterId, instances);
    if (DebugModes::FamilySlaveTrackerCheck)
        checkConsistency_();
    dumpIfEnabled("from scratch");
}

void FamilySlaveTrackerCell::dumpIfEnabled(const char* occasion) const {
    if (!DebugModes::FamilySlaveTrackerDump)
        return;
    // The cell may belong to an element of another class. A default id is printed then.
    const ElementId trackerId = asKindOf<FamilySlaveTrackerElem>(getElement_()) ? ownerId() : ElementId();
    ADumpContext& out = dbgOut(true, true);
    out.printf("=== FamilySlaveTracker %d for master symbol %d (%s)\n", trackerId.getInt(), m_masterId.getInt(),
               occasion);
    dump(out);
    out.Flush();
}

void FamilySlaveTrackerCell::checkAfterUpdate(const SlaveTrackerUpdateContext* context) const {
    // The dump has its own switch, so it works even if the check is off. It also comes first,
    // which puts the lists in the output before any warnings about them.
    dumpIfEnabled("after update");
    if (!DebugModes::FamilySlaveTrackerCheck)
        return;
    checkConsistency_();
    const ADocument* doc = getDocument_();
    const auto* tracker = FamilySlaveTrackerGlobal::getFamilySlaveTrackerGlobal(doc);
    // In host documents, new instances are registered by a later pass.
    const bool mayMiss = context && context->m_isHostDocument && A_ASSERT(tracker) &&
                         ControlledConstDocAccess(tracker->getDocument()).isHostDocument();
    kvo::Set<ElementId> slaves, instances;
    collectSlavesAndInstancesOfMaster(doc, m_masterId, &slaves, &instances);

    // Compares in both directions. If the search finds 20 and 21 but 21 and 22 are listed, 20 is
    // reported as missing and 22 as invalid. A missing entry is excused if `mayMiss` is set or its
    // deletion is deferred; an invalid one is reported in any case.
    const auto compare = [&](const char* missing, const char* invalid, const kvo::Set<ElementId>& actual,
                             const kvo::Set<ElementId>& listed) {
        for (ElementId id : actual)
            if (!mayMiss && !listed.contains(id) && !getDeferredDeletedSlaveIds_().contains(id))
                A_WARN(AString::format(missing, id.getInt(), m_masterId.getInt()));
        for (ElementId id : listed)
            if (!actual.contains(id))
                A_WARN(AString::format(invalid, id.getInt(), m_masterId.getInt()));
    };
    // Both texts must take two integers, the id of the entry and then that of the master.
    compare("Slave %d of master %d not listed in FamilySlaveTrackerCell",
            "Invalid slave %d of master %d listed in FamilySlaveTrackerCell", slaves, getSlaveIds());
    compare("Instance %d of master %d not listed in FamilySlaveTrackerCell",
            "Invalid instance %d of master %d listed in FamilySlaveTrackerCell", instances, getInstanceIds());
}

// ---- The element ---------------------------------------------------------------------------------------------------

FamilySlaveTrackerElem::FamilySlaveTrackerElem() = default;
FamilySlaveTrackerElem::FamilySlaveTrackerElem(ADocument* doc, ElementId masterId)
    : Element(doc), m_masterId(masterId) {
    // The cell works with its own copy of the master's id. setMasterId has to keep the two equal.
    addCell(new FamilySlaveTrackerCell(masterId));
}

FamilySlaveTrackerElem* FamilySlaveTrackerElem::createFamilySlaveTrackerElem(ADocument* doc, ElementId masterId) {
    static constexpr EntryPoint ep{"gensrc\\FamilySlaveTrackerElem.gen",
                                   "class FamilySlaveTrackerElem *__cdecl FamilySlaveTrackerElem::"
                                   "createFamilySlaveTrackerElem(class ADocument *,class ElementId)"};
    ep.notNull(__LINE__, doc, "ADoc");
    return new FamilySlaveTrackerElem(doc, masterId);
}

void FamilySlaveTrackerElem::setMasterId(ElementId masterId) {
    if (m_masterId == masterId)
        return;
    // Comes before the write, and after the comparison so that setting the same id again doesn't
    // touch the element.
    preTouch();
    m_masterId = masterId;
    // The cell is looked up by its base class and then cast. If there is none of this class, only
    // the id in the element changes.
    if (auto* cell = asKindOf<FamilySlaveTrackerCell>(getCellsForWrite().getUniqueCellFW<SlaveTrackerCell>()))
        cell->setMasterId(masterId);
}

// Null if the id doesn't lead to a FamilySymbol, so callers must test the result.
const FamilySymbol* FamilySlaveTrackerElem::getMaster() const {
    return getDocument()->getElementAs<FamilySymbol>(m_masterId);
}

// The master's id is kept, so rebuildTrackerFromScratch can fill the lists again.
void FamilySlaveTrackerElem::clear() {
    if (auto* cell = getCellsForWrite().getUniqueCellFW<SlaveTrackerCell>())
        cell->clear_();
    else
        A_WARN("No SlaveTrackerCell");
}

void FamilySlaveTrackerElem::rebuildTrackerFromScratch() {
    if (auto* cell = asKindOf<FamilySlaveTrackerCell>(getCellsForWrite().getUniqueCellFW<SlaveTrackerCell>()))
        cell->rebuildFromScratch();
    else
        A_WARN("No SlaveTrackerCell");
}

// The tracker and its master are deleted together.
void FamilySlaveTrackerElem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                                DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    if (!m_masterId.isValid())
        A_WARN("Invalid m_masterId");
    if (parents)
        parents->insert(m_masterId);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void FamilySlaveTrackerElem::dumpElem(ADumpContext& out, bool full) const {
    Element::dumpElem(out, full);
    out.printf("master %d\n", m_masterId.getInt());
}

// References from types and instances are accepted before the base class is asked, so its rule
// decides only for other elements.
bool FamilySlaveTrackerElem::canRefViolateDesignOptionRules(const Element* referring) const {
    return asKindOf<const FamilySymbol>(referring) || asKindOf<const FamilyInstance>(referring) ||
           Element::canRefViolateDesignOptionRules(referring);
}
