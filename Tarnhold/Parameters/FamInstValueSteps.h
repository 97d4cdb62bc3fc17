// How a value that is asked for reaches an instance. It waits in the input set; one step computes the formulas with it,
// then one step for each instance parameter takes its result over. Types chosen by these values follow.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

class AString;
class FamilyInstance;

class FamilyInstanceUpdateFormulasStep : public RegenStep {
public:
    explicit FamilyInstanceUpdateFormulasStep(ElementId instance) : RegenStep(AtomType::InstanceFormulas, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
};

class FamilyInstanceSetParamsFromInputStep : public RegenStep {
public:
    FamilyInstanceSetParamsFromInputStep(ElementId instance, ElementId param)
        : RegenStep(AtomType::Param, instance, param.getInt()) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
};

// Types without instance parameters need no steps.
void createFamilyInstanceUpdateFormulasStep(const FamilyInstance* instance, Arr<RegenStep*>* steps);
void createFamilyInstanceSetParamsFromInputSteps(const FamilyInstance* instance, Arr<RegenStep*>* steps);

// With the flag it is worked out again whether the value would place the family inside itself; such values wait for
// ever.
Err setInstanceParamFromInput(const ControlledDocAccess& doc, ElementId instance, ElementId param, bool recompute);
void forceSetInstanceParamsFromInput(FamilyInstance* instance);  // all at once, outside regeneration

// Err_NotApplicable for a parameter that is not one of the instance's.
Err setInputInstanceParam(FamilyInstance* instance, ElementId param, int value);
Err setInputInstanceParam(FamilyInstance* instance, ElementId param, double value);
Err setInputInstanceParam(FamilyInstance* instance, ElementId param, ElementId value);
Err setInputInstanceParam(FamilyInstance* instance, ElementId param, const AString& value);
