/*
 * Decides whether hidden slave types are still needed and deletes those that aren't. Uses are
 * found through the document's element dependencies, which are brought up to date for each query.
 * When a component leaves a slave, noteHiddenTypeLeft either queues that one type for deletion or
 * notes it for its master, which may post a callback that deletes the unused slaves together. A
 * cell on a type marks it as incomplete; the mark controls repeated messages and also selects the
 * first of these two ways.
 */
#include "Types/HiddenTypes.h"

#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/SubInstances.h"
#include "Ostrel/ADDTable.h"
#include "Regeneration/FamSymGlobalSlaveCache.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "Types/FamilySymbol.h"

bool isHiddenTypeInUse(const FamilySymbol& type) {
    const ADocument* doc = type.getDocument();
    const ElementId id = type.getId();
    // An id whose element can't be found is not a use, nor is the type itself.
    const auto uses = [&](ElementId childId) {
        const Element* child = doc->getElement(childId);
        const auto* other = asKindOf<const FamilySymbol>(child);
        return child && childId != id && !(other && other->getStretchPrototypeId() == id) &&
               !asKindOf<const FamilyBase>(child) && !asKindOf<const FamilySlaveTrackerElem>(child);
    };
    return ElemDepFunctions::updateAndGetElementDependencies(doc).isAnyChild(id, uses);
}

bool isOnlyInHiddenParts(const FamilySymbol& type) {
    const ADocument* doc = type.getDocument();
    if (!type.isASlave())
        return false;
    int numParts = 0;
    for (ElementId id : ElemDepFunctions::updateAndGetElementDependencies(doc).getPartialChildren(type.getId())) {
        const auto* part = doc->getElementAs<FamilyInstance>(id);
        // Dependents that aren't instances, or whose computed symbol is another type, don't affect
        // the answer.
        if (!part || part->getComputedSymbolId() != type.getId())
            continue;
        if (!isHiddenPart(*part))
            return false;
        ++numParts;
    }
    // A slave without any matching part gives false, not true by default.
    return numParts > 0;
}

// ---- Incomplete types ----------------------------------------------------------------------------------------------

namespace {

class IncompleteTypeCell : public Cell {
    A_CLASS(IncompleteTypeCell)
public:
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    long m_transaction = 0;  // that has reported it last; not stored
};
A_CLASS_DEF(IncompleteTypeCell, Cell, A_CREATE)
A_FIELDS(IncompleteTypeCell, 1)

}  // namespace

bool isIncomplete(const FamilySymbol& type) { return type.getCells().getUniqueCell<IncompleteTypeCell>() != nullptr; }

bool mustBeReported(const FamilySymbol& type) {
    const ADocument* doc = type.getDocument();
    const auto* cell = type.getCells().getUniqueCell<IncompleteTypeCell>();
    // In a project, a cell stamped in the current transaction gives false, and one from another
    // transaction gives true. The stamp is only read here; setIncomplete writes it.
    return cell && (doc->getOwnerFamilyId().isValid() || cell->m_transaction != doc->getTransactions().getStamp(0));
}

void setIncomplete(FamilySymbol* type, bool isIncomplete) {
    if (isIncomplete) {
        auto* cell = new IncompleteTypeCell;
        cell->m_transaction = type->getDocument()->getTransactions().getStamp(0);
        type->addCell(cell);
    } else if (const auto* cell = type->getCells().getUniqueCell<IncompleteTypeCell>()) {
        type->removeCell(cell);
    }
}

// ---- Unused types --------------------------------------------------------------------------------------------------

namespace {

constexpr int kMostUnused = 20;

class RemoveUnusedHiddenTypesCB : public AfterExecutionCallback {
public:
    explicit RemoveUnusedHiddenTypesCB(ElementId masterId) : m_masterId(masterId) {}

    Err operator()(ADocument* doc) const override {
        const auto* master = doc->getElementAs<FamilySymbol>(m_masterId);
        Arr<ElementId> hidden, unused;
        if (master)
            master->getSlaveIds(&hidden);
        for (ElementId id : hidden)
            if (const auto* type = doc->getElementAs<FamilySymbol>(id); type && !isHiddenTypeInUse(*type))
                unused.append(id);
        // With 41 slaves, 21 unused ones are deleted, as 42 > 41. With 42 slaves the same 21 stay,
        // and 20 or fewer stay in any case.
        const bool areTooMany = unused.size() > kMostUnused && 2 * unused.size() > hidden.size();
        // The count becomes 0 if the unused slaves are about to be deleted, and also if the master
        // no longer exists, as both lists are then empty.
        FamSymGlobalSlaveCache::setNumUnusedSlaves(doc, m_masterId, areTooMany ? 0 : unused.size());
        return areTooMany ? doc->deleteElementsAndChildren(unused) : Err_Success;
    }
    // One run covers all slaves of a master, so a single callback for each master is enough. The
    // cast relies on earlier being of this class.
    bool replaces(const AfterExecutionCallback& earlier) const override {
        return static_cast<const RemoveUnusedHiddenTypesCB&>(earlier).m_masterId == m_masterId;
    }

private:
    ElementId m_masterId;
};

// Uses are checked when the queued call runs, because a component may have taken the type again by
// then.
Err deleteUnlessInUse(FamilySymbol* type) {
    return isHiddenTypeInUse(*type) ? Err_Success : type->getDocument()->deleteElementAndChildren(type->getId());
}

}  // namespace

// Documents of loaded families are only changed for trial runs.
void noteHiddenTypeLeft(ADocument* doc, const FamilySymbol& type) {
    if (!type.isASlave() || doc->isLoading() || doc->isContentDocument())
        return;
    if (type.isSymbolInvalid() || isIncomplete(type))
        callBeforeNextCall<deleteUnlessInUse>(type);
    else if (FamSymGlobalSlaveCache::noteSlaveLeft(doc, type.getMasterSymbolId(), kMostUnused))
        doc->postAfterExecutionCallback(new RemoveUnusedHiddenTypesCB(type.getMasterSymbolId()), nullptr);
}
