// Masters and slaves: who is whose, and how they find each other.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Family/Family.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Families/SlaveTrackerCell.h"
#include "Types/FamilySymbol.h"

FamilySymbol* FamilySymbol::getMasterSymbol() {
    if (!isASlave())
        return this;
    ADocument* doc = Element::getADocument();
    return doc ? doc->getElementAs<FamilySymbol>(m_masterId) : nullptr;
}

void FamilySymbol::getAllMasterIdsImpl(kvo::Set<ElementId>* ids) const {
    if (const FamilySymbol* master = getMasterSymbol())
        ids->insert(master->getId());
}

void FamilySymbol::getSlaveIds(Arr<ElementId>* ids) const {
    const ADocument* doc = Element::getADocument();
    if (isASlave() || !doc)
        return;
    Arr<ElementId> dependents;
    ElemRecAccess(doc, getId()).getChildren(&dependents);
    for (ElementId id : dependents) {
        const FamilySymbol* type = doc->getElementAs<FamilySymbol>(id);
        if (type && type != this && type->getMasterSymbolId() == getId())
            ids->append(id);
    }
}

FamilySymbol* FamilySymbol::createFamilySymbol(const Family* family, ElementId masterId, bool mirrored,
                                               bool hostLayersFlippedY) const {
    return new FamilySymbol(family, masterId, mirrored, hostLayersFlippedY);
}

// ---- The element that tracks a master's slaves -----------------------------------------------------------------

const SlaveTrackerCell* FamilySymbol::getSlaveTrackerCell() const {
    const ADocument* doc = Element::getADocument();
    const Element* tracker = doc ? doc->getElement(m_slaveTrackerId) : nullptr;
    return tracker ? tracker->getCells().getUniqueCell<SlaveTrackerCell>() : nullptr;
}

SlaveTrackerCell* FamilySymbol::getSlaveTrackerCellFW() {
    ADocument* doc = Element::getADocument();
    Element* tracker = doc ? doc->getElement(m_slaveTrackerId) : nullptr;
    return tracker ? tracker->getCellsForWrite().getUniqueCellFW<SlaveTrackerCell>() : nullptr;
}

void FamilySymbol::quietlyWipePartitionSurrogateAndSlaveTrackerIds() {
    m_slaveTrackerId = ElementId();
    m_partitionSurrogateId = ElementId();
}

bool FamilySymbol::isAppropriate(const OwnerArr<FamilyRef>&, const FamilyParams&, bool, bool, bool, bool*,
                                 bool*) const {
    return notBuilt<bool>("FamilySymbol::isAppropriate");
}

bool FamilySymbol::becomeAppropriate(const OwnerArr<FamilyRef>&, const FamilyParams&, bool, bool) {
    return notBuilt<bool>("FamilySymbol::becomeAppropriate");
}

ElementId FamilySymbol::getAppropriateSymbolId(const OwnerArr<FamilyRef>&, const FamilyParams&, bool, bool, ADocument*,
                                               const Atom*) {
    notBuilt<void>("FamilySymbol::getAppropriateSymbolId");
    return getId();  // the caller keeps its type
}

ElementId FamilySymbol::getOrCreateMirroredSymbol(ADocument*, const OwnerArr<FamilyRef>&, bool) {
    return notBuilt<ElementId>("FamilySymbol::getOrCreateMirroredSymbol");
}

void FamilySymbol::dumpSlaves(ADumpContext&) const { notBuilt<void>("FamilySymbol::dumpSlaves"); }

ElementId DLLAccess_TarnholdImpl::attachFamilySlaveTrackerIfNeeded(ADocument* doc, Element* type) {
    if (auto* symbol = asKindOf<FamilySymbol>(type))
        return symbol->attachFamilySlaveTrackerIfNeeded(doc);
    A_WARN("Not a FamilySymbol");
    return ElementId();
}
