// The steps of a dimension. Its value atom comes first: planes and sketches are solved for the stored values. The
// refresh runs after them and reads what came out.
#pragma once
#include "Ostrel/Kvo.h"
#include "TovelDB/Regeneration/RegenStep.h"

class Element;
class FamilyBase;

// Takes over what the family's dimension driver says. Runs once the driven values are settled.
class DrivenDimensionStep : public RegenStep {
public:
    explicit DrivenDimensionStep(ElementId dimension);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Sets every free segment to the distance that is there now, without touching the value atom: that would ask for
// another pass each time.
class RefreshDimensionStep : public RegenStep {
public:
    explicit RefreshDimensionStep(ElementId dimension);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// The family that an element belongs to; null outside families.
FamilyBase* getFamilyOf(const Element* element);

// They cannot all hold: the user may unlock them.
void postContradiction(ADocument* doc, const kvo::Set<ElementId>& dimensions);

// The first label, equality or tangency gives a family parameters to be driven by.
Err makeFamilyParametric(const Element* element);
// After a segment of a dimension, or the number of a row, got a label, or lost it.
Err letFamilyKnowLabel(Element* element, int seg, ElementId paramId);
