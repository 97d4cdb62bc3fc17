// Subtracts the solid of another element from the one that has this step.
#pragma once

#include "Wallix/PairBaseGStep.h"

class Pick;

class CutPairGStep : public PairBaseGStep {
    A_CLASS(CutPairGStep)
public:
    // The step for the given cutter, or the element's first one for -1; null if there is none.
    static const CutPairGStep* getCutPairStep(const Element* element, ElementId cutterId, bool = false);
    static Arr<const CutPairGStep*> getAllCutPairSteps(const Element* element);
    static bool cuttingWith(const Element* element, ElementId cutterId);
    static bool cuttingWith(const Element* element, const Element* cutter);
    // The part of the element that remains: everything outside the cutter, or only the body at its lower or upper end.
    // The last two are for columns that end at an attached element.
    enum Rest : int { Everything, Lower, Upper };
    // Err_InvalidInput if the cutter isn't another element or is itself cut by this one. For an existing cut, only
    // `rest` is updated.
    static Err addCutPairStep(Element* element, ElementId cutterId);
    static Err addCutPairStep(Element* element, const Element* cutter, Rest rest = Everything, bool isCoping = false);
    static bool removeCutPairStep(Element* element, ElementId cutterId, bool = false, bool = false);

    // The pick of the same face before any cuts. Cut faces keep their tags. If an instance got its own solids for
    // cutting, those have new tags, so the result is the face of its type. Null if the pick doesn't exist.
    static Owner<Pick> getOriginalPickBeforeCut(const ADocument* doc, const Pick& pick);

    // Whether it is a notch that lets the cutter pass, instead of a full cut. Can be chosen by the user.
    bool isCoping() const { return m_isCoping; }

    // GeomStep
    bool runsAfterOthers() const override { return true; }  // ends must be joined first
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

    // What remains of the other element at a joint of several members. This depends in turn on its own cutters; `asked`
    // contains the elements being processed.
    OwnerArr<Geometry> makeSolidsOfOther(kvo::Set<ElementId>* asked) const;
    OwnerArr<Geometry> makeSolidsKeptAtJoint(const Element& other, int end, kvo::Set<ElementId>* asked) const;

    Rest m_rest = Everything;
    bool m_isCoping = false;
    bool m_isUserSet = false;
};
