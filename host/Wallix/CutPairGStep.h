// Takes the solid of another element out of the one that holds the step.
#pragma once

#include "Wallix/PairBaseGStep.h"

class Pick;

class CutPairGStep : public PairBaseGStep {
    A_CLASS(CutPairGStep)
public:
    // The cut of the element by the other; with -1 its first one. Null when there is none.
    static const CutPairGStep* getCutPairStep(const Element* element, ElementId cutterId, bool = false);
    static Arr<const CutPairGStep*> getAllCutPairSteps(const Element* element);
    static bool cuttingWith(const Element* element, ElementId cutterId);
    static bool cuttingWith(const Element* element, const Element* cutter);
    // What is left of the element: all that the cutter does not fill, or only the body at its lower or its upper end.
    // The latter end a column at what it is attached to.
    enum Rest : int { Everything, Lower, Upper };
    // Refuses with Err_InvalidInput what is no other element, or is cut by this one. A cut that is there leaves from
    // now on what is said.
    static Err addCutPairStep(Element* element, ElementId cutterId);
    static Err addCutPairStep(Element* element, const Element* cutter, Rest rest = Everything, bool isCoping = false);
    static bool removeCutPairStep(Element* element, ElementId cutterId, bool = false, bool = false);

    // The pick of the same face before anything was cut. Cut faces keep their tags; the solids that an instance got to
    // be cut have new ones, and there it is the face of its type. Null for a pick of nothing that is there.
    static Owner<Pick> getOriginalPickBeforeCut(const ADocument* doc, const Pick& pick);

    // A notch that lets the cutter pass, rather than a cut by all of it. The user may have asked for it.
    bool isCoping() const { return m_isCoping; }

    // GeomStep
    bool runsAfterOthers() const override { return true; }  // ends are joined first
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;

protected:
    GStepType::Enum getStateOfOther() const override;
    OwnerArr<Geometry> makeSolidsOfOther() const override;
    Owner<PairBaseGStep> makeSame(Element* element, ElementId withId) const override {
        return Owner<PairBaseGStep>(new CutPairGStep(element, withId, m_rest, m_isCoping));
    }

private:
    CutPairGStep() = default;
    CutPairGStep(Element* element, ElementId cutterId, Rest rest, bool isCoping)
        : PairBaseGStep(element, cutterId), m_rest(rest), m_isCoping(isCoping) {}

    // What the other keeps where several meet. That depends on what those keep that cut it; `asked` are those whose
    // answer is waited for.
    OwnerArr<Geometry> makeSolidsOfOther(kvo::Set<ElementId>* asked) const;
    OwnerArr<Geometry> makeSolidsKeptAtJoint(const Element& other, int end, kvo::Set<ElementId>* asked) const;

    Rest m_rest = Everything;
    bool m_isCoping = false;
    bool m_isUserSet = false;
};
