#include "TovelDB/Document/ElementDependencies.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElemRecIterTest.h"

#include <algorithm>

void ElementDependencies::invalidate() {
    m_isBuilt = false;
    m_changed.clear();
    m_parents.clear();
    m_totalChildren.clear();
    m_partialChildren.clear();
    m_weightedChildren.clear();
}

void ElementDependencies::update() const {
    if (!m_isBuilt) {
        m_isBuilt = true;
        m_changed.clear();
        for (ElementId id : m_doc->getAllElementIds())
            ask(id);
        return;
    }
    // An element that is asked may change others, for example by making a helper on demand.
    while (!m_changed.isEmpty()) {
        for (int id : m_changed.take()) {
            forget(id);
            ask(ElementId(id));
        }
    }
}

void ElementDependencies::ask(ElementId id) const {
    const Element* element = m_doc->getElement(id);
    if (!element)
        return;
    kvo::Set<ElementId> total, partial;
    DependencySets dependencies;
    element->addDeletionParentsToSets(nullptr, &total, &dependencies, &partial);

    Parents parents;
    auto enter = [&](ElementId parent, Children& children, std::vector<int>& list) {
        if (parent.getInt() < 0 || parent == id)
            return;
        children[parent.getInt()].insert(id.getInt());
        list.push_back(parent.getInt());
    };
    for (ElementId parent : total)
        enter(parent, m_totalChildren, parents.total);
    for (ElementId parent : partial)
        enter(parent, m_partialChildren, parents.partial);
    for (const DependencySets::DependencySet& set : dependencies.getSets())
        for (const auto& [parent, weight] : set.weights)
            enter(parent, m_weightedChildren, parents.weighted);
    parents.sets = dependencies.getSets();
    if (!parents.total.empty() || !parents.partial.empty() || !parents.weighted.empty())
        m_parents.emplace(id.getInt(), std::move(parents));
}

void ElementDependencies::forget(int id) const {
    auto found = m_parents.find(id);
    if (found == m_parents.end())
        return;
    auto leave = [&](Children& children, const std::vector<int>& list) {
        for (int parent : list) {
            auto of = children.find(parent);
            if (of != children.end() && of->second.erase(id) && of->second.empty())
                children.erase(of);
        }
    };
    leave(m_totalChildren, found->second.total);
    leave(m_partialChildren, found->second.partial);
    leave(m_weightedChildren, found->second.weighted);
    m_parents.erase(found);
}

std::vector<ElementId> ElementDependencies::sorted(const Children& children, ElementId parent) {
    std::vector<ElementId> ids;
    auto found = children.find(parent.getInt());
    if (found != children.end())
        for (int id : found->second)
            ids.push_back(ElementId(id));
    std::sort(ids.begin(), ids.end());
    return ids;
}

std::vector<ElementId> ElementDependencies::getTotalChildren(ElementId parent) const {
    return sorted(m_totalChildren, parent);
}

std::vector<ElementId> ElementDependencies::getPartialChildren(ElementId parent) const {
    return sorted(m_partialChildren, parent);
}

int ElementDependencies::getNumPartialChildren(ElementId parent) const {
    const auto found = m_partialChildren.find(parent.getInt());
    return found == m_partialChildren.end() ? 0 : static_cast<int>(found->second.size());
}
bool ElementDependencies::isAnyChild(ElementId parent, const std::function<bool(ElementId)>& test) const {
    for (const Children* children : {&m_totalChildren, &m_partialChildren})
        if (const auto found = children->find(parent.getInt()); found != children->end())
            for (int id : found->second)
                if (test(ElementId(id)))
                    return true;
    return false;
}

std::vector<ElementId> ElementDependencies::getWeightedChildren(ElementId parent) const {
    return sorted(m_weightedChildren, parent);
}

const std::vector<DependencySets::DependencySet>& ElementDependencies::getDependencySets(ElementId child) const {
    static const std::vector<DependencySets::DependencySet> kNone;
    auto found = m_parents.find(child.getInt());
    return found == m_parents.end() ? kNone : found->second.sets;
}

// --- Questions from outside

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

kvo::Set<ElementId> ElemDepFunctions::getUsers(const ADocument* doc, ElementId id, const ARuntimeClass* ofClass) {
    kvo::Set<ElementId> users;
    updateAndGetElementDependencies(doc).isAnyChild(id, [&](ElementId user) {
        const Element* element = ofClass ? doc->getElement(user) : nullptr;
        if (!ofClass || (element && element->isKindOf(ofClass)))
            users.insert(user);
        return false;  // go on
    });
    return users;
}
