#include "TovelDB/Regeneration/ElementSteps.h"

#include "Ostrel/Arr.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/InternalSteps.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Regeneration/RegenStep.h"

#include <algorithm>
#include <limits>

ElementSteps::ElementSteps(ElementSteps&&) = default;
ElementSteps& ElementSteps::operator=(ElementSteps&&) = default;
ElementSteps::~ElementSteps() = default;

long& ElementSteps::askCount() {
    static thread_local long s_count = 0;
    return s_count;
}

ElementSteps::ElementSteps(Element& element) : m_elementId(element.getId()) {
    Arr<RegenStep*> steps;
    element.getDetermRegenSteps(&steps);
    addAppearanceStep(element, &steps);

    const ControlledDocAccess doc(element.getADocument());
    m_steps.reserve(steps.size());
    for (int i = 0; i < steps.size(); ++i) {
        Own& own = m_steps.emplace_back();
        own.step = Owner<RegenStep>(steps[i]);
        own.atom = own.step->getAtom();
        Arr<Atom> parents;
        own.step->getNonAutoFinishParents(doc, &parents);
        ++askCount();
        own.parents.assign(parents.begin(), parents.end());
        std::sort(own.parents.begin(), own.parents.end());
        own.parents.erase(std::unique(own.parents.begin(), own.parents.end()), own.parents.end());
    }
    for (int i = 0; i < static_cast<int>(m_steps.size()); ++i) {
        m_places.emplace_back(m_steps[i].atom, i);
        for (const Atom& parent : m_steps[i].parents) {
            if (parent.getElementId() == m_elementId && !parent.isWildcard())
                m_followers.emplace_back(parent, i);
        }
    }
    std::sort(m_places.begin(), m_places.end());
    std::sort(m_followers.begin(), m_followers.end());
    markFollowersOfFinish();
}

// From the finish along the parents within the element.
void ElementSteps::markFollowersOfFinish() {
    std::vector<Own*> followers;
    collectFollowers(Atom(AtomType::Finish, m_elementId), &followers);
    while (!followers.empty()) {
        Own* own = followers.back();
        followers.pop_back();
        if (own->followsFinish || own->atom.getType() == AtomType::Finish)
            continue;
        own->followsFinish = true;
        collectFollowers(own->atom, &followers);
    }
}

ElementSteps::Own* ElementSteps::find(const Atom& atom) {
    auto place = std::lower_bound(m_places.begin(), m_places.end(), std::pair(atom, 0));
    return place != m_places.end() && place->first == atom ? &m_steps[place->second] : nullptr;
}

void ElementSteps::collectFollowers(const Atom& atom, std::vector<Own*>* followers) {
    const bool anyIndex = atom.getOtherData() == -1;
    const Atom first(atom.getType(), atom.getElementId(), anyIndex ? std::numeric_limits<int>::min() : atom.getOtherData());
    for (auto it = std::lower_bound(m_followers.begin(), m_followers.end(), std::pair(first, 0)); it != m_followers.end();
         ++it) {
        const Atom& parent = it->first;
        if (parent.getType() != atom.getType() || (!anyIndex && parent.getOtherData() != atom.getOtherData()))
            break;
        followers->push_back(&m_steps[it->second]);
    }
}

void ElementSteps::storeIn(RegenDependencyIndex& index) const {
    std::vector<RegenDependencyIndex::Step> steps;
    for (const Own& own : m_steps) {
        RegenDependencyIndex::Step step{own.atom, {}};
        for (const Atom& parent : own.parents) {
            if (parent.getElementId() != m_elementId)
                step.parents.push_back(parent);
        }
        if (!step.parents.empty())
            steps.push_back(std::move(step));
    }
    index.update(m_elementId, std::move(steps));
}
