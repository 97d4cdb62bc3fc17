// The regeneration steps of a dimension. The value atom comes first, because planes and sketches are solved for the
// stored values. The refresh step runs after them and reads the result.
#pragma once
#include "Ostrel/Kvo.h"
#include "TovelDB/Regeneration/RegenStep.h"

class Dimension;
class Element;
class FamilyBase;

// Adopts the value from the family's dimension driver. Runs after the driven values have been determined.
class DrivenDimensionStep : public RegenStep {
public:
    explicit DrivenDimensionStep(ElementId dimension);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Updates every unconstrained segment to its current distance. It must not touch the value atom, because that would
// cause another pass each time.
class RefreshDimensionStep : public RegenStep {
public:
    explicit RefreshDimensionStep(ElementId dimension);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// null outside families.
FamilyBase* getFamilyOf(const Element* element);

// Whether an element of a family follows dimensions without being a plane or part of an outline: nested parts,
// independent lines and flip arrows. They are placed after everything else (Constraints/LooseElements.cpp).
bool isLooseElement(const Element* element);
bool hasLooseElement(const Dimension& dimension);  // among its references
bool hasPart(const Dimension& dimension);          // likewise

// Whether the dimension belongs to an outline that keeps its shape until there is room for the new one.
bool isWaitingForRoom(const Dimension& dimension);

// Reports constraints that contradict each other and offers to unlock them.
void postContradiction(ADocument* doc, const kvo::Set<ElementId>& dimensions);

// A family becomes parametric with its first label, equality or tangency.
Err makeFamilyParametric(const Element* element);
// Call this after a dimension segment, or the number of an array, was labelled or its label was removed.
Err updateFamilyForLabel(Element* element, int seg, ElementId paramId);
