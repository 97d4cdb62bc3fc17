/*
 * Maintains an index of which elements depend on which, and answers queries from it. Ids reported
 * as changed wait in a queue until update() asks their elements for their parents again; the first
 * update asks all elements. enter() and forget() always change the parent lists and the child
 * lists together, so each can be used to find entries in the other. The getters read the index as
 * it stands, so update() has to run before them. The ElemDepFunctions at the end do this, except
 * where the name says otherwise.
 */
#include "TovelDB/Document/ElementDependencies.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElemRecIterTest.h"

#include <algorithm>

// The queue can be dropped as well, because the next update asks every element anyway.
void ElementDependencies::invalidate() const {
    m_isBuilt = false;
    m_changed.clear();
    m_parents.clear();
    for (Children& children : m_children)
        children.clear();
}

void ElementDependencies::update() const {
    try {
        enterChanged();
    } catch (...) {  // if memory has run out, the remaining changes are lost
        // A change entered halfway could leave m_parents and m_children out of step, so both are
        // rebuilt by the next update.
        invalidate();
        throw;
    }
}

void ElementDependencies::enterChanged() const {
    if (!m_isBuilt) {
        // Set before the queries, so that an update started by one of them doesn't begin a second
        // build. The queue is also cleared beforehand, which keeps changes reported during the
        // build for the next update.
        m_isBuilt = true;
        m_changed.clear();
        for (ElementId id : m_doc->getAllElementIds())
            enter(id.getInt(), ask(id));
        return;
    }
    // Querying an element may change others, for example by creating a helper.
    while (!m_changed.isEmpty()) {
        // Takes the queue as a batch; ids added meanwhile are handled by the next round of the
        // outer loop.
        for (int id : m_changed.take()) {
            Parents parents = ask(ElementId(id));
            const auto known = m_parents.find(id);
            // Elements without parents have no entry, so a missing entry equals an empty list. The
            // ends matter because a parent can change its kind: ids 5 and 7 with ends 1, 2, 2 are
            // one total and one partial parent, with ends 2, 2, 2 two total ones. Dependency sets
            // aren't compared; an element that has any is entered again.
            const bool isSame = known == m_parents.end()
                                    ? parents.ids.empty()
                                    : known->second.ids == parents.ids && known->second.sets.empty() &&
                                          parents.sets.empty() && std::ranges::equal(known->second.ends, parents.ends);
            if (isSame)
                continue;  // most changes don't affect dependencies
            // The old entry must go first: it tells which child lists contain the id, and enter()
            // wouldn't overwrite it.
            forget(id);
            enter(id, std::move(parents));
            const Element* element = m_doc->getElement(ElementId(id));
            if (element && element->getGroupId().isValid())
                m_changed.add(element->getGroupId());  // a group is deleted with the level of its members
        }
    }
}

// A removed element yields no parents, which makes enterChanged() forget its entry. Lists of its
// own children remain until those children are queried again.
ElementDependencies::Parents ElementDependencies::ask(ElementId id) const {
    Parents parents;
    const Element* element = m_doc->getElement(id);
    if (!element)
        return parents;
    kvo::Set<ElementId> total, partial;
    DependencySets dependencies;
    element->addDeletionParentsToSets(nullptr, &total, &dependencies, &partial);

    parents.ids.reserve(total.size() + partial.size());
    const auto add = [&](ElementId parent) {
        if (parent.getInt() >= 0 && parent != id)
            parents.ids.push_back(parent.getInt());
    };
    std::ranges::for_each(total, add);
    // Each end is the index after the last parent of its kind. Two total, one partial and three
    // weighted parents give ends of 2, 3 and 6.
    parents.ends[Total] = int(parents.ids.size());
    std::ranges::for_each(partial, add);
    parents.ends[Partial] = int(parents.ids.size());
    // A parent that is in several sets is added several times; enter() and forget() allow for
    // that.
    for (const DependencySets::DependencySet& set : dependencies.getSets())
        for (const auto& [parent, weight] : set.weights)
            add(parent);
    parents.ends[Weighted] = int(parents.ids.size());
    parents.sets = dependencies.getSets();
    return parents;
}

// The position runs on from kind to kind, so each kind covers the ids from the previous end up to
// its own.
template <class Visit>
void ElementDependencies::visitParents(const Parents& parents, Visit&& visit) const {
    int next = 0;
    for (int kind = 0; kind < kNumKinds; ++kind)
        for (; next < parents.ends[kind]; ++next)
            visit(parents.ids[next], m_children[kind]);
}

// Expects that the id has no entry yet. The parents are moved into the map only after they have
// been visited.
void ElementDependencies::enter(int id, Parents parents) const {
    if (parents.ids.empty())
        return;
    visitParents(parents, [id](int parent, Children& all) {
        std::vector<int>& children = all[parent];
        // With children 4 and 9, id 12 is appended without a search, while 7 is inserted before 9.
        // An id already present is found and not inserted twice.
        const auto place = children.empty() || children.back() < id  // new elements have the highest ids
                               ? children.end()
                               : std::lower_bound(children.begin(), children.end(), id);
        if (place == children.end() || *place != id)
            children.insert(place, id);
    });
    m_parents.emplace(id, std::move(parents));
}

void ElementDependencies::forget(int id) const {
    const auto found = m_parents.find(id);
    if (found == m_parents.end())
        return;
    // For a parent listed twice, the second visit finds the id or even the whole list already
    // gone, which is fine.
    visitParents(found->second, [id](int parent, Children& all) {
        const auto of = all.find(parent);
        if (of == all.end())
            return;
        std::vector<int>& children = of->second;
        if (const auto place = std::lower_bound(children.begin(), children.end(), id);
            place != children.end() && *place == id)
            children.erase(place);
        if (children.empty())
            all.erase(of);
    });
    // Erased last, because the visit reads the parents from this entry.
    m_parents.erase(found);
}

// Returns a copy, so callers can keep iterating while the index changes.
std::vector<ElementId> ElementDependencies::getChildren(Kind kind, ElementId parent) const {
    const auto found = m_children[kind].find(parent.getInt());
    return found == m_children[kind].end() ? std::vector<ElementId>()
                                           : std::vector<ElementId>(found->second.begin(), found->second.end());
}

std::vector<ElementId> ElementDependencies::getTotalChildren(ElementId parent) const {
    return getChildren(Total, parent);
}
std::vector<ElementId> ElementDependencies::getPartialChildren(ElementId parent) const {
    return getChildren(Partial, parent);
}
std::vector<ElementId> ElementDependencies::getWeightedChildren(ElementId parent) const {
    return getChildren(Weighted, parent);
}

int ElementDependencies::getNumPartialChildren(ElementId parent) const {
    const auto found = m_children[Partial].find(parent.getInt());
    return found == m_children[Partial].end() ? 0 : int(found->second.size());
}

// Goes through the stored lists directly, so the test must not cause an update. A child of both
// kinds can be tested twice.
bool ElementDependencies::isAnyChild(ElementId parent, const std::function<bool(ElementId)>& test) const {
    for (const Kind kind : {Total, Partial})
        if (const auto found = m_children[kind].find(parent.getInt()); found != m_children[kind].end())
            for (int id : found->second)
                if (test(ElementId(id)))
                    return true;
    return false;
}

// The reference points into the index and is valid only until the child's entry is forgotten or
// everything is invalidated.
const std::vector<DependencySets::DependencySet>& ElementDependencies::getDependencySets(ElementId child) const {
    static const std::vector<DependencySets::DependencySet> kNone;
    auto found = m_parents.find(child.getInt());
    return found == m_parents.end() ? kNone : found->second.sets;
}

// --- Queries

const ElementDependencies& ElemDepFunctions::getElementDependenciesNoUpdate(const ADocument* doc) {
    return *doc->getElementDependencies();
}

const ElementDependencies& ElemDepFunctions::updateAndGetElementDependencies(const ADocument* doc) {
    doc->getElementDependencies()->update();
    return *doc->getElementDependencies();
}

void ElemDepFunctions::invalidateElementDependencies(const ADocument* doc) {
    doc->getElementDependencies()->invalidate();
}

// Returns total children only. Without a test, all of them are included.
Arr<ElementId> ElemDepFunctions::getChildren(const ADocument* doc, ElementId id, const ElemRecIterTest* test) {
    Arr<ElementId> children;
    if (!doc || id.getInt() < 0)
        return children;
    for (ElementId child : updateAndGetElementDependencies(doc).getTotalChildren(id)) {
        const ElemRecAccess record(doc, child);
        if (!test || (*test)(&record))
            children.push_back(child);
    }
    return children;
}

// The test returns false every time so that the search doesn't stop early, and the set absorbs
// children that come up twice. Without a class, elements aren't looked up at all.
kvo::Set<ElementId> ElemDepFunctions::getUsers(const ADocument* doc, ElementId id, const ARuntimeClass* ofClass) {
    kvo::Set<ElementId> users;
    updateAndGetElementDependencies(doc).isAnyChild(id, [&](ElementId user) {
        const Element* element = ofClass ? doc->getElement(user) : nullptr;
        if (!ofClass || (element && element->isKindOf(ofClass)))
            users.insert(user);
        return false;
    });
    return users;
}
