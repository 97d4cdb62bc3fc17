// Repairs of an instance, and what a document may hold of it.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

Err FamilyInstance::makeConsistentGivenSet(ADocument* doc, const kvo::Set<ElementId>& ids) {
    A_NOT_BUILT("FamilyInstance::makeConsistentGivenSet");
    return InsertableInst::makeConsistentGivenSet(doc, ids);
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
