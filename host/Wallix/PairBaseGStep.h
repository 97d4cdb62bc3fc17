// The base of steps that adapt an element to the solid of another one. They normally use the other's solid before joins
// and cuts, so two elements can depend on each other.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"

class Geometry;

class PairBaseGStep : public GeomStep {
    A_CLASS(PairBaseGStep)
public:
    ElementId getWithId() const { return m_withId; }

    // Call this when an element replaces another one: it gets the same pairs.
    static void preserveDataOnReplaceHelper(Element* element, const Element* replaced);
    // Replaces pairs with the old element by pairs with those of its replacements that touch the element.
    static Err updateJoinGeometryForSubstitution(ADocument* doc, Element* element, ElementId oldId,
                                                 const Arr<ElementId>& newIds);

    // The atoms of the element's solids in the state Element, JoinedEnds or Cut.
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
    // Creates the same kind of step for another pair.
    virtual Owner<PairBaseGStep> makeSame(Element* element, ElementId withId) const = 0;

    virtual GStepType::Enum getStateOfOther() const { return GStepType::Element; }
    // Whether an element that is completely within the other one stays whole without a warning.
    virtual bool mayBeSwallowed() const { return false; }
    // Copies in model coordinates.
    virtual OwnerArr<Geometry> makeSolidsOfOther() const;
    // Subtracts the other element's solids. `change` is then applied to each remaining solid.
    Err subtractOther(Element* element, const kvo::Closure1<Geometry*, void>* change = nullptr);
    // Reports that the solid wasn't cut, because nothing would have remained or the cut failed.
    void reportNotCut() const;

    // The element's step of the given class for the other element, or the first one for -1.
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
