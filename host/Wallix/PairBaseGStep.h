// A step by which one element takes account of the solid of another. It looks at the other's solid before cuts, and as
// a rule before joins, so that two elements can take account of each other.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"

class Geometry;

class PairBaseGStep : public GeomStep {
    A_CLASS(PairBaseGStep)
public:
    ElementId getWithId() const { return m_withId; }

    // An element that replaces another takes over its pairs.
    static void preserveDataOnReplaceHelper(Element* element, const Element* replaced);
    // The element's pairs with the old one go on with those that stand for it and touch the element.
    static Err updateJoinGeometryForSubstitution(ADocument* doc, Element* element, ElementId oldId,
                                                 const Arr<ElementId>& newIds);

    // What stands for the solids of an element before cuts: in the state Element or JoinedEnds.
    static void addParentsOfSolids(const Element* element, Arr<Atom>* parents,
                                   GStepType::Enum state = GStepType::Element);

    // GeomStep
    int getGStepType() const override { return GStepType::Join; }
    void getParents(Arr<Atom>* parents) const override;
    void addDeletionParentsGStep(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                 kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletionGStep(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                ADocument* doc) override;
    void getGeneratingElementIds(kvo::Set<ElementId>* ids) const override;

protected:
    PairBaseGStep() = default;
    PairBaseGStep(Element* element, ElementId withId) : GeomStep(element), m_withId(withId) {}
    // A new step of the same kind for another pair.
    virtual Owner<PairBaseGStep> makeSame(Element* element, ElementId withId) const = 0;

    virtual GStepType::Enum getStateOfOther() const { return GStepType::Element; }
    // Copies in model coordinates.
    virtual OwnerArr<Geometry> makeSolidsOfOther() const;
    // The change is made to each solid after the other was taken away from it.
    Err takeOtherAway(Element* element, const kvo::Closure1<Geometry*, void>* change = nullptr);
    // The solid stays whole where nothing would be left of it, and where it can't be cut.
    void tellNotCut() const;

    // The element's step of the class with the other element; with -1 the first one.
    template <class Step>
    static const Step* findPairStep(const Element* element, ElementId withId) {
        return static_cast<const Step*>(findPairStep(element, withId, Step::s_GetARunTimeClass()));
    }
    static const PairBaseGStep* findPairStep(const Element* element, ElementId withId, const ARuntimeClass* stepClass);
    static Err addPairStep(Element* element, Owner<PairBaseGStep> step);
    static bool removePairStep(Element* element, const PairBaseGStep* step);

private:
    ElementId m_withId;
};
