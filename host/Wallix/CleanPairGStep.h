// Joins the solids of two elements: where both would stand, only the older one does. Both hold a step.
#pragma once

#include "Wallix/PairBaseGStep.h"

class CleanPairGStep : public PairBaseGStep {
    A_CLASS(CleanPairGStep)
public:
    // The element's step with the other; with -1 its first one. Null when there is none.
    static const CleanPairGStep* getCleanPairStep(const Element* element, ElementId withId);
    static bool cleaningWith(const Element* element, ElementId withId);
    static Err addCleanPair(Element* a, Element* b);
    static bool removeCleanPair(Element* a, Element* b);

    // GeomStep
    Err regen(Element* element) override;

private:
    CleanPairGStep() = default;
    CleanPairGStep(Element* element, ElementId withId) : PairBaseGStep(element, withId) {}
};
