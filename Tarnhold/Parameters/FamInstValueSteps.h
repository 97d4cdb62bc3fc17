// Applies requested parameter values to an instance. A new value is first stored in the input set. One step evaluates
// the formulas with it, then one step per instance parameter stores the result. Types chosen by these values are
// updated afterwards.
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

// Adds no steps if the type has no instance parameters.
void createFamilyInstanceUpdateFormulasStep(const FamilyInstance* instance, Arr<RegenStep*>* steps);
void createFamilyInstanceSetParamsFromInputSteps(const FamilyInstance* instance, Arr<RegenStep*>* steps);

// Values that would place the family inside itself stay in the input set. With `recompute`, this is checked again.
Err setInstanceParamFromInput(const ControlledDocAccess& doc, ElementId instance, ElementId param, bool recompute);
void forceSetInstanceParamsFromInput(FamilyInstance* instance);  // all at once, outside regeneration
// Whether a value was requested after the formulas had run, for instance by dragging an edge. The next pass applies it.
bool isInputWaiting(const FamilyInstance& instance);

// Return Err_NotApplicable if it isn't an instance parameter.
Err setInputInstanceParam(FamilyInstance* instance, ElementId param, int value);
Err setInputInstanceParam(FamilyInstance* instance, ElementId param, double value);
Err setInputInstanceParam(FamilyInstance* instance, ElementId param, ElementId value);
Err setInputInstanceParam(FamilyInstance* instance, ElementId param, const AString& value);
