// Cuts off the end of a column or beam at a plane: at a datum plane, or at the near side of the beam that it runs into.
#pragma once

#include "Wallix/PairBaseGStep.h"

class Plane;

class CutStructureWithPlaneGStep : public PairBaseGStep {
    A_CLASS(CutStructureWithPlaneGStep)
public:
    // End 0 is the start or base, end 1 the other. One step for each element at an end; Err_InvalidInput for what is no
    // other element.
    static Err addCutStructureWithPlaneGStep(Element* structure, ElementId cutterId, bool = true, int end = 1,
                                             bool = true, const AObject* = nullptr);
    // False when there was none.
    static bool removeCutStructureWithPlaneGStep(Element* structure, ElementId cutterId, bool = false);
    static Arr<const CutStructureWithPlaneGStep*> getAllCutStructureWithPlaneGSteps(const Element* structure);
    // A member was divided into itself and a copy of it: each keeps the cuts at its outer end.
    static void split(Element* first, Element* second);

    int getEnd() const { return m_end; }

    // GeomStep
    bool runsAfterOthers() const override { return true; }  // ends are joined first
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;

protected:
    Owner<PairBaseGStep> makeSame(Element* element, ElementId withId) const override {
        return Owner<PairBaseGStep>(new CutStructureWithPlaneGStep(element, withId, m_end));
    }

private:
    CutStructureWithPlaneGStep() = default;
    CutStructureWithPlaneGStep(Element* structure, ElementId cutterId, int end)
        : PairBaseGStep(structure, cutterId), m_end(end) {}
    bool findPlane(const Element& structure, Plane* plane) const;  // its normal points to what goes

    int m_end = 1;
};
