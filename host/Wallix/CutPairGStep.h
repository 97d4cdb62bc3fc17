// Takes the solid of another element out of the one that holds the step.
#pragma once

#include "Wallix/PairBaseGStep.h"

class CutPairGStep : public PairBaseGStep {
    A_CLASS(CutPairGStep)
public:
    // The cut of the element by the other; with -1 its first one. Null when there is none.
    static const CutPairGStep* getCutPairStep(const Element* element, ElementId cutterId);
    static bool cuttingWith(const Element* element, ElementId cutterId);
    // Refuses with 5 what is no other element, or is cut by this one.
    static Err addCutPairStep(Element* element, ElementId cutterId);
    static bool removeCutPairStep(Element* element, ElementId cutterId);

    // GeomStep
    bool runsAfterOthers() const override { return true; }  // ends are joined first
    Err regen(Element* element) override;

private:
    CutPairGStep() = default;
    CutPairGStep(Element* element, ElementId cutterId) : PairBaseGStep(element, cutterId) {}
};
