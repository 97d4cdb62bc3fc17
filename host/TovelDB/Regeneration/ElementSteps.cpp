/*
 * Queries an element's steps and their parents once and keeps them in flat arrays. Each step
 * refers to a range of the common parent array, and two sorted tables lead from an atom to the
 * step that has it or to those that depend on it. The tables hold indices into m_steps, so its
 * order must not change after construction.
 */
#include "TovelDB/Regeneration/ElementSteps.h"

#include "Ostrel/Arr.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/InternalSteps.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Regeneration/RegenStep.h"

#include <algorithm>
#include <iterator>
#include <limits>

ElementSteps::ElementSteps(ElementSteps&&) = default;
ElementSteps& ElementSteps::operator=(ElementSteps&&) = default;
ElementSteps::~ElementSteps() = default;

long& ElementSteps::refreshCount() {
    // Each thread has its own count, so counting needs no lock.
    static thread_local long s_count = 0;
    return s_count;
}

ElementSteps::ElementSteps(Element& element) : m_elementId(element.getId()) {
    Arr<RegenStep*> steps;
    element.getDetermRegenSteps(&steps);
    addAppearanceStep(element, &steps);

    const ControlledDocAccess doc(element.getDocument());
    m_steps.reserve(steps.size());
    m_places.reserve(steps.size());
    m_parents.reserve(4 * steps.size());
    m_followers.reserve(2 * steps.size());
    Arr<Atom> parents;
    parents.reserve(16);
    for (int i = 0; i < steps.size(); ++i) {
        Own& own = m_steps.emplace_back();
        own.step = Owner<RegenStep>(steps[i]);
        // The atom is kept separately because find and the followers still need it after a
        // regeneration has taken the step.
        own.atom = own.step->getAtom();
        m_places.push_back({own.atom.getType(), own.atom.getOtherData(), i});
        parents.clear();
        own.step->getNonAutoFinishParents(doc, &parents);
        ++refreshCount();
        // Sorting puts duplicates side by side for std::unique. The range is kept as indices
        // because m_parents can be reallocated while it grows. If it holds 10 atoms and a step
        // reports B, A, B, then A and B are added and the range is 10 to 12, end excluded.
        std::sort(parents.begin(), parents.end());
        own.firstParent = static_cast<int>(m_parents.size());
        m_parents.insert(m_parents.end(), parents.begin(), std::unique(parents.begin(), parents.end()));
        own.endOfParents = static_cast<int>(m_parents.size());
        // Wildcards and parents in other elements don't enter the table, so visitFollowers can't
        // find a step through them.
        for (const Atom& parent : getParents(own))
            if (parent.getElementId() == m_elementId && !parent.isWildcard())
                m_followers.push_back({parent.getType(), parent.getOtherData(), i});
    }
    // Both tables are searched with lower_bound. They must be in order before
    // markFollowersOfFinish, which already searches m_followers.
    std::sort(m_places.begin(), m_places.end());
    std::sort(m_followers.begin(), m_followers.end());
    markFollowersOfFinish();
}

// Marks all steps that depend on the finish, directly or through other steps of the element.
void ElementSteps::markFollowersOfFinish() {
    std::vector<int> followers;
    const auto add = [&](int step) { followers.push_back(step); };
    visitFollowers(Atom(AtomType::Finish, m_elementId), add);
    while (!followers.empty()) {
        Own& own = m_steps[followers.back()];
        followers.pop_back();
        // Skipping marked steps ends the loop even if steps depend on each other in a cycle. The
        // finish itself is never marked.
        if (own.followsFinish || own.atom.getType() == AtomType::Finish)
            continue;
        own.followsFinish = true;
        visitFollowers(own.atom, add);
    }
}

ElementSteps::Own* ElementSteps::find(const Atom& atom) {
    // Places are ordered by type, index and step, so step 0 leads to the first entry with this
    // type and index. Several atoms can share both, hence the comparison of the whole atom below.
    const Place first{atom.getType(), atom.getOtherData(), 0};
    for (auto it = std::lower_bound(m_places.begin(), m_places.end(), first);
         it != m_places.end() && it->type == first.type && it->index == first.index; ++it)
        if (m_steps[it->step].atom == atom)
            return &m_steps[it->step];
    return nullptr;
}

template <class Visit>
void ElementSteps::visitFollowers(const Atom& atom, Visit&& visit) const {
    // For index -1 the search starts at the smallest int and runs to the end of the type. A step
    // that depends on indices 3 and 7 of that type is then visited twice, so callers must accept
    // duplicates.
    const bool anyIndex = atom.getOtherData() == -1;
    const Place first{atom.getType(), anyIndex ? std::numeric_limits<int>::min() : atom.getOtherData(), 0};
    for (auto it = std::lower_bound(m_followers.begin(), m_followers.end(), first); it != m_followers.end(); ++it) {
        if (it->type != atom.getType() || (!anyIndex && it->index != atom.getOtherData()))
            break;
        visit(it->step);
    }
}

void ElementSteps::collectFollowers(const Atom& atom, std::vector<Atom>* followers) const {
    visitFollowers(atom, [&](int step) { followers->push_back(m_steps[step].atom); });
}

void ElementSteps::storeIn(RegenDependencyIndex& index) const {
    std::vector<RegenDependencyIndex::Step> steps;
    const auto isOutside = [this](const Atom& parent) { return parent.getElementId() != m_elementId; };
    for (const Own& own : m_steps) {
        const std::span<const Atom> parents = getParents(own);
        // Counted first, to leave out steps without outside parents and to reserve the exact size.
        const auto number = std::ranges::count_if(parents, isOutside);
        if (number == 0)
            continue;
        RegenDependencyIndex::Step& step = steps.emplace_back(own.atom);
        step.parents.reserve(number);
        std::ranges::copy_if(parents, std::back_inserter(step.parents), isOutside);
    }
    // Also called with an empty list, if no step has parents outside the element.
    index.update(m_elementId, std::move(steps));
}
