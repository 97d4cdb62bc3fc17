// The way back from the drawing to the parameters: what a user drags or picks becomes the value of the parameter behind
// it.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Transactions/FailureResolution.h"

class Expression;
class Family;

namespace FamilyDirectManipulation {
// The formula of one parameter; null removes it. Rebar shapes keep the values of their types elsewhere: there every row
// gets the formula.
Err setExpression(Family* family, ElementId paramId, const Expression* expression);
}  // namespace FamilyDirectManipulation

// Deletes the formulas that keep parameters from taking the values that were drawn.
class RemoveExpression : public FailureResolution {
    A_CLASS(RemoveExpression)
public:
    RemoveExpression(ElementId familyId, ElementId paramId, const kvo::Set<ElementId>& drivers);

    Err execute(const ControlledDocAccess& doc) override;
    bool isCallbackStillNecessary(const ADocument* doc) const override;

private:
    ElementId m_familyId;
    Arr<ElementId> m_paramIds;
    kvo::Set<ElementId> m_drivers;  // regenerate once the formulas are gone
};
