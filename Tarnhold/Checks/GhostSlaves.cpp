// Finds family instances whose computed symbol is missing or belongs to a different master symbol,
// and makes them take their own type again. One test and one repair function serve all entry
// points, which differ in the instances they visit: the whole document, a list of ids, or the
// contents of one family. Details of each bad instance go to the dump output. A closure object
// runs the check on the whole document twice, once when it is created and once when it is
// destroyed.
#define A_SOURCE "Elem\\FamilyUtils"
#include "Checks/GhostSlaves.h"

#include "Instances/FamilyInstance.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "Types/FamilySymbol.h"

#include <atomic>
#include <vector>

// Example: with master 100, a computed symbol whose master id is 100 is fine, while one whose
// master id is 90, or none at all, is a ghost. This only tests and logs. The change announced in
// the log text is made by repairGhostSlave, so calling this alone leaves the instance as it is.
bool hasGhostSlave(const ControlledConstDocAccess& doc, const FamilyInstance* instance) {
    const FamilySymbol* master = instance->getMasterFamilySymbol();
    // Without a master there is nothing to compare with, so the instance is reported by a warning
    // and not counted as a ghost.
    if (!master)
        return A_WARNED(false, "No Master FamSym!");
    const FamilySymbol* computed = instance->getComputedSymbol();
    if (computed && computed->getMasterSymbolId() == master->getId())
        return false;
    // Fetched as a plain element, because the id may lead to something other than a family symbol,
    // and the log should name its class.
    const Element* named = doc->getElement(instance->getComputedSymbolId());
    dbgOut(true, true)
        .printf(
            "FamInst [%d] of type %s [%d] has a bad Slave FamSym of class %s [%d]. Owner family ids of Instance and "
            "Master "
            "are: %d, %d ... will set slaveId == masterId!\n",
            instance->getId().getInt(), master->getFullName().c_str(), master->getId().getInt(),
            named ? named->debugGetClassName() : "<NULL>", instance->getComputedSymbolId().getInt(),
            instance->getFamilyId().getInt(), master->getFamilyId().getInt());
    return true;
}

namespace {

// Gives the instance its own type again.
bool repairGhostSlave(ADocument* doc, FamilyInstance* instance) {
    if (!hasGhostSlave(doc, instance))
        return false;
    instance->changeTypeIdInternal(instance->getTypeId(), nullptr, true);
    return true;
}

// Ids that don't lead to a family instance are skipped. The result says that a ghost was found,
// not that its repair was verified.
bool repairGhostSlaves(ADocument* doc, const std::vector<ElementId>& ids) {
    bool isAnyFound = false;
    for (ElementId id : ids)
        if (auto* instance = doc->getElementAs<FamilyInstance>(id))
            isAnyFound |= repairGhostSlave(doc, instance);
    // The |= above evaluates its right side even when a ghost has already been found, so the
    // remaining instances are repaired too. A short-circuiting || with the old value first would
    // stop repairing after the first one.
    return isAnyFound;
}

bool repairAllGhostSlaves(ADocument* doc) {
    return repairGhostSlaves(doc, doc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()));
}

// Does its work in the constructor and destructor, and the call operator is empty. The object has
// to live across the whole merge, and the document must outlive it.
class GhostSlaveFamSymChecker : public kvo::Closure0<void> {
public:
    explicit GhostSlaveFamSymChecker(ADocument* doc) : m_doc(doc) {
        if (!checkAndRepairGhostSlaves(m_doc))
            A_WARN(
                "Found ghost slave symbols BEFORE merge! The file is already corrupt: run Debugging Tools -> Upgrade "
                "and Fix -> Fix Ghost Slave Symbols.");
    }
    // The constructor has already repaired what it found, so this second check is aimed at ghosts
    // that appeared during the object's lifetime. Destroying the object early would run it too
    // soon.
    ~GhostSlaveFamSymChecker() override {
        if (!checkAndRepairGhostSlaves(m_doc))
            A_WARN(
                "Found ghost slave symbols AFTER merge! Keep the files from before the 'Get Latest/STC' operation to "
                "reproduce this.");
    }
    void operator()() const override {}

private:
    ADocument* m_doc;
};

}  // namespace

// True means that no ghost was found. False means that some were found and a repair was attempted.
bool checkAndRepairGhostSlaves(ADocument* doc) {
    static std::atomic<int> s_numInvocations = 0;
    // Counts from 0 across all documents in the process. The atomic increment gives concurrent
    // calls different numbers.
    const int number = s_numInvocations++;
    FYI::fyiComment(AString::format(
        "Fixing FamInsts with Ghost Slaves - invocation number %d. See dump file for more info.", number));
    dbgOut(true, true).printf("=== Fix FamInsts with Ghost Slave ElementType [%d-th invocation] ===\n", number);
    const bool isAnyFound = repairAllGhostSlaves(doc);
    dbgOut(true, true).printf("%s", "=== Gost Slave Symbols Removed, maybe ===\n");
    dbgOut(true, true).Flush();
    FYI::fyiComment(isAnyFound ? "Found Ghost Slaves!" : "No Ghost Slaves were found");
    return !isAnyFound;
}

// A null list means the whole document, while an empty list checks nothing. True means that ghosts
// were found, the opposite of checkAndRepairGhostSlaves.
bool repairGhostSlavesOfInstances(ADocument* doc, const Arr<ElementId>* ids) {
    const bool isAnyFound =
        ids ? repairGhostSlaves(doc, std::vector<ElementId>(ids->begin(), ids->end())) : repairAllGhostSlaves(doc);
    // The dump is written to only for ghosts, so there is nothing to flush otherwise.
    if (isAnyFound)
        dbgOut(true, true).Flush();
    return isAnyFound;
}

Owner<kvo::Closure0<void>> makeGhostSlaveFamSymChecker(ADocument* doc) {
    return Owner<kvo::Closure0<void>>(new GhostSlaveFamSymChecker(doc));
}

bool checkAndRepairGhostSlavesInFamily(const ControlledDocAccess& doc, ElementId familyId) {
    const auto* family = doc->getElementAs<FamilyBase>(familyId);
    if (!family)
        return true;
    bool isAnyFound = false;
    for (ElementId id : family->getContents().getIds()) {
        auto* instance = doc->getElementAs<FamilyInstance>(id);
        // The repair happens inside this condition, after the null test it depends on. Instances
        // in order take the continue, so the warning below appears once for each ghost.
        if (!instance || !repairGhostSlave(doc, instance))
            continue;
        A_WARN("FamilyInstance with ghost slave found!");
        isAnyFound = true;
    }
    if (isAnyFound)
        dbgOut(true, true).Flush();
    return isAnyFound;
}

// The leading :: is essential: without it the name would find this member function, which would
// then call itself without end.
bool DLLAccess_TarnholdImpl::repairGhostSlavesOfInstances(ADocument* doc, const Arr<ElementId>* ids) {
    return ::repairGhostSlavesOfInstances(doc, ids);
}

Owner<kvo::Closure0<void>> DLLAccess_TarnholdImpl::newGhostSlaveFamSymChecker(ADocument* doc) {
    return makeGhostSlaveFamSymChecker(doc);
}
