// The master type that the user chose, and the computed type from which the instance is built.
#define A_SOURCE "Elem\\FamInst"
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Document/ADocument.h"
#include "Types/FamilySymbol.h"

FamilySymbol* FamilyInstance::getMasterFamilySymbol() {
    ADocument* doc = Element::getADocument();
    return doc ? doc->getElementAs<FamilySymbol>(m_masterSymbolId) : nullptr;
}

FamilySymbol* FamilyInstance::getComputedSymbol() {
    ADocument* doc = Element::getADocument();
    return doc ? doc->getElementAs<FamilySymbol>(getComputedSymbolId()) : nullptr;
}

bool FamilyInstance::hasActiveSymbolImpl() const {
    const FamilySymbol* type = getComputedSymbol();
    return type && type->isActive();
}

void FamilyInstance::setMasterSymbolId(ElementId id) { store(&FamilyInstance::m_masterSymbolId, id); }

void FamilyInstance::makeMasterSymbolIdConsistent() {
    if (const FamilySymbol* type = getComputedSymbol())
        setMasterSymbolId(type->getMasterSymbolId());
}

void FamilyInstance::makeSymbolConsistentMakeAdjustment(ADocument*, ElementId* oldId, ElementId* newId, const Atom*) {
    notBuilt<void>("FamilyInstance::makeSymbolConsistentMakeAdjustment");
    *oldId = *newId = getComputedSymbolId();
}

ElementId FamilyInstance::adjustSymId(ElementId computedId, ADocument*, const Atom*) {
    notBuilt<void>("FamilyInstance::adjustSymId");
    return computedId;
}
