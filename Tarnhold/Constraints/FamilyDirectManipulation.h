// Updates parameters from the drawing: when the user drags or edits an element, the parameter behind it gets the new
// value.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Transactions/FailureResolution.h"

class Expression;
class Family;

namespace FamilyDirectManipulation {
// Sets a parameter's formula; null removes it. Rebar shapes store their type values separately, so every row gets the
// formula.
Err setExpression(Family* family, ElementId paramId, const Expression* expression);
}  // namespace FamilyDirectManipulation

// Deletes the formulas that prevent parameters from taking the drawn values.
class RemoveExpression : public FailureResolution {
    A_CLASS(RemoveExpression)
public:
    RemoveExpression(ElementId familyId, ElementId paramId, const kvo::Set<ElementId>& drivers);

    Err execute(const ControlledDocAccess& doc) override;
    bool isCallbackStillNecessary(const ADocument* doc) const override;

private:
    ElementId m_familyId;
    Arr<ElementId> m_paramIds;
    kvo::Set<ElementId> m_drivers;  // regenerated once the formulas are deleted
};
