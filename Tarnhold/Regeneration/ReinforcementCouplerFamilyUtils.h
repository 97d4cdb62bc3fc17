// Types of couplers, which join reinforcing bars: the reinforcement module must accept their values.
#pragma once

#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

class FamilySymbol;

// True for any other type.
bool validateCouplerSymbolParams(const FamilySymbol& type, bool reportsProblems);

// Checks them again whenever one changes.
class RegenStepFamilySymbolRebarCouplerParamsValidation : public RegenStep {
public:
    explicit RegenStepFamilySymbolRebarCouplerParamsValidation(ElementId typeId)
        : RegenStep(AtomType::CouplerParamsCheck, typeId) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
