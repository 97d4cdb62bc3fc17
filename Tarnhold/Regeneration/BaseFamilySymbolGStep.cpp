#define A_SOURCE "Elem\\FamilySymbol"
#include "Regeneration/BaseFamilySymbolGStep.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Regeneration/ParallelizableExecutionData.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(BaseFamilySymbolGStep, GeomStep, A_CREATE)
A_FIELDS(BaseFamilySymbolGStep, 0)

void BaseFamilySymbolGStep::getParents(Arr<Atom>* atoms) const {
    if (const FamilySymbol* type = asKindOf<FamilySymbol>(getElement()))
        type->addParentAtoms(atoms);
}

void BaseFamilySymbolGStep::getOrderOnlyParents(Arr<Atom>* atoms) const {
    if (const FamilySymbol* type = asKindOf<FamilySymbol>(getElement()))
        type->addOrderAtoms(atoms, false);
}

bool BaseFamilySymbolGStep::isNecessaryParentOfFinish(const Element* element) const {
    A_NOT_BUILT("BaseFamilySymbolGStep::isNecessaryParentOfFinish");
    return GeomStep::isNecessaryParentOfFinish(element);
}

Err BaseFamilySymbolGStep::regen(Element* element) {
    A_NOT_BUILT("BaseFamilySymbolGStep::regen");
    return GeomStep::regen(element);
}

bool BaseFamilySymbolGStep::isParallelizable(const Element*) const { return false; }

Owner<ParallelizableExecutionData> BaseFamilySymbolGStep::getParallelExecutionData(Element* element) {
    A_NOT_BUILT("BaseFamilySymbolGStep::getParallelExecutionData");
    return GeomStep::getParallelExecutionData(element);
}

Err BaseFamilySymbolGStep::storeParallelExecutionResult(Element* element, ParallelizableExecutionData* data,
                                                        ParallelizableExecutionResult* result) {
    A_NOT_BUILT("BaseFamilySymbolGStep::storeParallelExecutionResult");
    return GeomStep::storeParallelExecutionResult(element, data, result);
}

void BaseFamilySymbolGStep::getNonBRepGeomPtrs(Arr<const GNode*>* nodes) const {
    nodes->clear();
    if (const FamilySymbol* type = asKindOf<FamilySymbol>(getElement()))
        type->getAllNonBRepGeomPtrs(nodes);
}

Owner<FailureMessage> BaseFamilySymbolGStep::getFailureMessageForCircularChain(const kvo::Set<ElementId>& ids,
                                                                               bool error) const {
    A_NOT_BUILT("BaseFamilySymbolGStep::getFailureMessageForCircularChain");
    return GeomStep::getFailureMessageForCircularChain(ids, error);
}
