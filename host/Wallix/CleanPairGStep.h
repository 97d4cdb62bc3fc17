// Joins the solids of two elements, so that the shared volume belongs to only one of them: the older one, or the wall
// if the other is a column in it. Both elements have such a step.
#pragma once

#include "Wallix/PairBaseGStep.h"

class DBView;
class ElemGeometry;

class CleanPairGStep : public PairBaseGStep {
    A_CLASS(CleanPairGStep)
public:
    // The element's step for the other element, or its first one for -1; null if there is none.
    static const CleanPairGStep* getCleanPairStep(const Element* element, ElementId withId, int* index = nullptr);
    static bool cleaningWith(const Element* element, ElementId withId);
    static bool cleaningWith(const Element* element, const Element* with, int* index = nullptr);
    static void getAllCleaningWithIds(const Element* element, kvo::Set<ElementId>* ids);
    // Adds or removes the step of one element only.
    static Err addCleanPairStep(Element* element, ElementId withId);
    static bool removeCleanPairStep(Element* element, ElementId withId);
    // Adds or removes both steps. An architectural column that was separated from its wall is no longer joined
    // automatically.
    static Err addCleanPair(Element* a, Element* b);
    static bool removeCleanPair(Element* a, Element* b);
    // View-specific joins are not supported.
    static void cleanViewSpecific(const Element*, const DBView*, const kvo::Set<ElementId>&) {}

    // The solids used for joining, and their positions, before joins and cuts. Fails if there are none.
    static Err getConstGeomForCleaning(const Element* element, OwnerArr<ElemGeometry>* solids);
    // The same for modification, from the element's own graphics.
    static Err getNonConstGeomForCleaning(Element* element, Arr<Geometry*>* solids);
    // Whether the visible solids of two elements have nothing in common. Fails if one has no solid.
    static Err areGRepsDisjoint(const Element* a, const Element* b, bool* disjoint);

    // Whether the user has excluded the element from automatic joining.
    static bool doNotAutojoinIsSet(const Element* element);
    static void setDoNotAutojoin(Element* element, bool set);

    // GeomStep
    Err regen(Element* element) override;

protected:
    Owner<PairBaseGStep> makeSame(Element* element, ElementId withId) const override {
        return Owner<PairBaseGStep>(new CleanPairGStep(element, withId));
    }
    GStepType::Enum getStateOfOther() const override;
    OwnerArr<Geometry> makeSolidsOfOther() const override;
    bool mayBeSwallowed() const override { return isColumnInWall(); }

private:
    CleanPairGStep() = default;
    CleanPairGStep(Element* element, ElementId withId) : PairBaseGStep(element, withId) {}
    bool isColumnInWall() const;
};
