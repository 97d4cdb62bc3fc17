// A parameter of an instance can select a type. If copying that type would bring along the instance's own family, the
// family would contain itself. In that case the value is rejected with a warning that offers to restore the type's
// value.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

class ADocument;
class FamilyInstance;
class FamilyParams;

class ValidateInstanceParamChangeForElementTypeStep : public RegenStep {
public:
    ValidateInstanceParamChangeForElementTypeStep(ElementId instance, ElementId param)
        : RegenStep(AtomType::InstanceParamCheck, instance, param.getInt()) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }
};

kvo::Set<ElementId> getElementTypeInstanceParamIds(const FamilyInstance* instance);
bool isElementTypeInstanceParam(const FamilyInstance* instance, ElementId param);
ElementId getElemIdParamValue(const ADocument* doc, const FamilyParams& params, ElementId param);  // -1 if it has none

// Without `recompute`, uses the result of the step that ran in this regeneration.
bool instParamHasCircularRefs(const FamilyInstance* instance, ElementId param, bool recompute);
bool checkInstParamCircularRefs(const FamilyInstance* instance, ElementId param);
Err resetInstParamToDefault(ADocument* doc, ElementId instance, ElementId param);
