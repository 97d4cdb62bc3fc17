// Has the reinforcement module check types of the coupler category and accepts all others
// unchecked. The step works in two modes, chosen by `parents`: with a list, it adds the atoms
// whose changes make the check run again; without one, it runs the check and reports problems, but
// succeeds whatever the result.
#define A_SOURCE "Elem\\ReinforcementCouplerFamilyUtils"
#include "Regeneration/ReinforcementCouplerFamilyUtils.h"

#include "Ferrox/DLLAccess_Ferrox.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Types/FamilySymbol.h"

bool validateCouplerSymbolParams(const FamilySymbol& type, bool reportsProblems) {
    return type.getCategoryId() != OST_Coupler ||
           DLLAccess_Ferrox::getInstance().hasValidCouplerParams(type.getDocument(), type.getId(), reportsProblems);
}

Err RegenStepFamilySymbolRebarCouplerParamsValidation::executeOrGetParents(const ControlledDocAccess& doc,
                                                                           Arr<Atom>* parents) {
    const auto* type = doc->getElementAs<FamilySymbol>(getElementId());
    if (!A_ASSERT(type))
        return Err_Success;
    if (!parents) {
        validateCouplerSymbolParams(*type, true);
        return Err_Success;
    }
    // Other types get no parents, since the check accepts them whatever their values are.
    if (type->getCategoryId() != OST_Coupler)
        return Err_Success;
    parents->append(Atom(AtomType::TypeParams, type->getId()));
    for (ElementId param : {COUPLER_REFERENCED_ELEMENT_1, COUPLER_REFERENCED_ELEMENT_2, COUPLER_TYPE_VALUE_4644,
                            COUPLER_TYPE_VALUE_4651, COUPLER_TYPE_VALUE_4645, COUPLER_TYPE_VALUE_4646})
        parents->append(Atom(AtomType::Param, type->getId(), param));
    return Err_Success;
}
