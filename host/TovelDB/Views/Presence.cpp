/*
 * Works out whether an element is there for a phase or for a view. For a view, the design option
 * is tested first and the phase only counts if the option is shown. Which option of a set is shown
 * comes from a cell on the view that is added with the first choice. Sets without a choice fall
 * back to their primary option.
 */
#include "TovelDB/Views/Presence.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Views/DBView.h"

#include <algorithm>

namespace {

// The design options selected for a view, by set.
class ShownOptions : public Cell {
    A_CLASS(ShownOptions)
public:
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    const kvo::Map<ElementId, ElementId>& get() const { return m_options; }
    void choose(ElementId set, ElementId option) { m_options[set] = option; }

    // Reports both ids of each choice, the same two that updateForDeletion checks.
    void addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*, DependencySets*,
                            kvo::Set<ElementId>* referenced) const override {
        for (const auto& [set, option] : m_options)
            if (referenced)
                referenced->insert({set, option});
    }
    // A choice is dropped as soon as its set or its option is deleted, and the view then shows the
    // primary option again. Returns true once no choice is left.
    bool updateForDeletion(Element*, UpdateForDeletionArgs*, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument*) override {
        const auto isGone = [&](const auto& chosen) { return isDeleted(chosen.first) || isDeleted(chosen.second); };
        if (std::any_of(m_options.begin(), m_options.end(), isGone)) {
            // Must come before the change, and is skipped when nothing is erased so that the
            // element isn't touched needlessly.
            preTouchElement();
            std::erase_if(m_options, isGone);
        }
        return m_options.empty();
    }

private:
    kvo::Map<ElementId, ElementId> m_options;
};
A_CLASS_DEF(ShownOptions, Cell, A_CREATE)
A_FIELDS(ShownOptions, 0, A_F(m_options))

bool isOptionShown(const DBView& view, ElementId optionId) {
    const auto* option = view.getDocument()->getElementAs<DesignOption>(optionId);
    // An id that doesn't belong to a design option counts as not shown.
    return option && getShownOption(view, option->getSetId()) == optionId;
}

}  // namespace

ElementId getShownOption(const DBView& view, ElementId optionSetId) {
    const auto* chosen = view.getCells().getUniqueCell<ShownOptions>();
    const ElementId* option = chosen ? kvo::find(chosen->get(), optionSetId) : nullptr;
    const auto* set = view.getDocument()->getElementAs<DesignOptionSet>(optionSetId);
    // With primary option 11 in set 10, a stored choice of 12 gives 12 and no choice gives 11. An
    // unknown set without a choice gives an invalid id.
    return option ? *option : set ? set->getPrimaryOptionId() : ElementId();
}

// The set is taken from the option itself, so a new choice replaces the earlier one of the same
// set. A chosen primary option is stored too, and stays chosen if the set gets another primary
// one.
Err showOption(DBView* view, ElementId optionId) {
    const auto* option = view->getDocument()->getElementAs<DesignOption>(optionId);
    if (!option)
        return Err_InvalidInput;
    if (!view->getCells().getUniqueCell<ShownOptions>())
        view->addCell(new ShownOptions);
    view->getCellsForWrite().getUniqueCellFW<ShownOptions>()->choose(option->getSetId(), optionId);
    view->markAtomTouched(AtomType::Param);
    return Err_Success;
}

Presence::Enum getPresence(const Element& element, ElementId phaseId) {
    const ADocument* doc = element.getDocument();
    const ElementId gone = element.getDemolishedPhaseId();
    if (!phaseId.isValid())
        return Presence::There;
    // Creation is tested before demolition. For an element built in phase 1 and demolished in
    // phase 3, phase 2 gives There and phase 4 gives Demolished.
    if (!AllProjectPhases::isOrderCorrect(doc, element.getCreatedPhaseId(), phaseId))
        return Presence::NotYetBuilt;
    return gone.isValid() && AllProjectPhases::isOrderCorrect(doc, gone, phaseId) ? Presence::Demolished
                                                                                  : Presence::There;
}

Presence::Enum getPresence(const DBView& view, const Element& element) {
    const ElementId option = element.getDesignOptionId();
    // Elements with a negative option id skip the option test and depend on the phase alone.
    return option.getInt() >= 0 && !isOptionShown(view, option) ? Presence::InOtherOption
                                                                : getPresence(element, view.getViewPhaseId());
}
