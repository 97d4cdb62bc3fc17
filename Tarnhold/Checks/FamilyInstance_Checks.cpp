// Repairs of an instance, and what a document may hold of it.
#define A_SOURCE "Elem\\FamInst"
#include "Hosting/InstanceCuts.h"
#include "Instances/FamilyInstance.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

Err FamilyInstance::makeConsistentGivenSet(ADocument* doc, const kvo::Set<ElementId>& ids) {
    if (!m_useOffsetPos)
        clearOffsetPos();
    if (InsertableInst::makeConsistentGivenSet(doc, ids))
        return Err_Failure;
    const FamilySymbol* type = getMasterFamilySymbol();
    if (!type) {
        A_WARN("Where is the Master Symbol?");
        return Err_Failure;
    }
    if (const Err err = makeHosts2CutConsistent(doc, this, ids))
        return err;
    DLLAccess_Mullara* grids = DLLAccess_Mullara::getInstance();
    if (const Err err = grids ? grids->makeConsistent(doc, this) : Err_Success)
        return err;
    return Err_Success;
}

bool FamilyInstance::existingElemIsValidInDocumentProtectedVirtual() const {
    A_NOT_BUILT("FamilyInstance::existingElemIsValidInDocumentProtectedVirtual");
    return InsertableInst::existingElemIsValidInDocumentProtectedVirtual();
}

bool FamilyInstance::confusingButLegalDesignOptionReference_(const ADocument* doc, ElementId referenced,
                                                             FailureDefinitionId* failure,
                                                             FailureSeverity::Enum severity, RefType::Enum type) const {
    A_NOT_BUILT("FamilyInstance::confusingButLegalDesignOptionReference_");
    return InsertableInst::confusingButLegalDesignOptionReference_(doc, referenced, failure, severity, type);
}
