// Joins the solids of two elements: where both would stand, only the older one does, or the wall in which a column
// stands. Both hold a step.
#pragma once

#include "Wallix/PairBaseGStep.h"

class DBView;
class ElemGeometry;

class CleanPairGStep : public PairBaseGStep {
    A_CLASS(CleanPairGStep)
public:
    // The element's step with the other; with -1 its first one. Null when there is none.
    static const CleanPairGStep* getCleanPairStep(const Element* element, ElementId withId, int* index = nullptr);
    static bool cleaningWith(const Element* element, ElementId withId);
    static bool cleaningWith(const Element* element, const Element* with, int* index = nullptr);
    static void getAllCleaningWithIds(const Element* element, kvo::Set<ElementId>* ids);
    // One element's share of the pair.
    static Err addCleanPairStep(Element* element, ElementId withId);
    static bool removeCleanPairStep(Element* element, ElementId withId);
    // Both. An architects' column that was taken apart from its wall is not joined by itself any more.
    static Err addCleanPair(Element* a, Element* b);
    static bool removeCleanPair(Element* a, Element* b);
    // What only one view shows of joins: there is nothing of the kind.
    static void cleanViewSpecific(const Element*, const DBView*, const kvo::Set<ElementId>&) {}

    // The solids by which joined elements are cleaned, and where they stand: before joins and cuts. Fails without.
    static Err getConstGeomForCleaning(const Element* element, OwnerArr<ElemGeometry>* solids);
    // For changing them: those of the element's own graphics.
    static Err getNonConstGeomForCleaning(Element* element, Arr<Geometry*>* solids);
    // Whether two elements, as they are shown, have no place in common. Fails when one has no solid.
    static Err areGRepsDisjoint(const Element* a, const Element* b, bool* disjoint);

    // The user may have said that an element joins nobody by itself.
    static bool doNotAutojoinIsSet(const Element* element);
    static void setDoNotAutojoin(Element* element, bool set);

    // GeomStep
    Err regen(Element* element) override;

protected:
    Owner<PairBaseGStep> makeSame(Element* element, ElementId withId) const override {
        return Owner<PairBaseGStep>(new CleanPairGStep(element, withId));
    }

private:
    CleanPairGStep() = default;
    CleanPairGStep(Element* element, ElementId withId) : PairBaseGStep(element, withId) {}
};
