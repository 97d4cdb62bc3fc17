// An instance can choose a type as the value of a parameter. A type whose copy would bring along the instance's own
// family would place that family inside itself: a warning says so, the value is not taken over, and the type's value
// can be restored.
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
ElementId getElemIdParamValue(const ADocument* doc, const FamilyParams& params, ElementId param);  // -1: none

// Without the flag, what the step found out in this regeneration counts.
bool instParamHasCircularRefs(const FamilyInstance* instance, ElementId param, bool recompute);
bool checkInstParamCircularRefs(const FamilyInstance* instance, ElementId param);
Err resetInstParamToDefault(ADocument* doc, ElementId instance, ElementId param);
