// Validates the types of couplers, which connect reinforcing bars. The reinforcement module checks their values.
#pragma once

#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

class FamilySymbol;

// Returns true for types that aren't couplers.
bool validateCouplerSymbolParams(const FamilySymbol& type, bool reportsProblems);

// Repeats the check when a value changes.
class RegenStepFamilySymbolRebarCouplerParamsValidation : public RegenStep {
public:
    explicit RegenStepFamilySymbolRebarCouplerParamsValidation(ElementId typeId)
        : RegenStep(AtomType::CouplerParamsCheck, typeId) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
