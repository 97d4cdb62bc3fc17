// Cuts a mitred member at the plane through both corners of the joint. Both members lead there.
#pragma once

#include "Wallix/PairBaseGStep.h"

class MiterGStep : public PairBaseGStep {
    A_CLASS(MiterGStep)
public:
    // The member's mitre at an end; null if there is none, or while the members aren't joined.
    static const MiterGStep* find(const Element* member, int end);

    // Both ends must be joined to each other. Concrete members share their corners anyway.
    static Err make(Element* member, int end, Element* other, int otherEnd);
    static void undo(Element* member, int end);

    // GeomStep
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* member) override;

protected:
    Owner<PairBaseGStep> makeSame(Element* element, ElementId withId) const override {
        return Owner<PairBaseGStep>(new MiterGStep(element, m_end, withId, m_otherEnd));
    }

private:
    MiterGStep() = default;
    MiterGStep(Element* member, int end, ElementId other, int otherEnd)
        : PairBaseGStep(member, other), m_end(end), m_otherEnd(otherEnd) {}

    int m_end = 0, m_otherEnd = 0;
};
