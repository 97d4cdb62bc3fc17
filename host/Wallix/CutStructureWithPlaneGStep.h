// Cuts off the end of a column or beam at a plane: a datum plane, or the near side of the beam at which it ends.
#pragma once

#include "Wallix/PairBaseGStep.h"

class Plane;

class CutStructureWithPlaneGStep : public PairBaseGStep {
    A_CLASS(CutStructureWithPlaneGStep)
public:
    // End 0 is the start or base, end 1 the other one. There is one step per cutter. Err_InvalidInput if the cutter
    // isn't another element.
    static Err addCutStructureWithPlaneGStep(Element* structure, ElementId cutterId, bool = true, int end = 1,
                                             bool = true, const AObject* = nullptr);
    // False if there was none.
    static bool removeCutStructureWithPlaneGStep(Element* structure, ElementId cutterId, bool = false);
    static Arr<const CutStructureWithPlaneGStep*> getAllCutStructureWithPlaneGSteps(const Element* structure);
    // Call this after a member was split into itself and a copy: each keeps the cuts at its outer end.
    static void split(Element* first, Element* second);

    int getEnd() const { return m_end; }

    // GeomStep
    bool runsAfterOthers() const override { return true; }  // ends must be joined first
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
    bool findPlane(const Element& structure, Plane* plane) const;  // its normal points to the part to be removed

    int m_end = 1;
};
