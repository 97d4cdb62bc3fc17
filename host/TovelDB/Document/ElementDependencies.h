// What depends on what in one document, as the elements last said through addDeletionParents. Kept in both
// directions, so that a deletion costs what it touches and not what the document holds. Elements that changed are asked
// again before the next answer.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "TovelDB/Document/ChangedElements.h"
#include "TovelDB/Document/DependencySets.h"

#include <functional>
#include <unordered_map>
#include <vector>

class ADocument;

class ElementDependencies {
public:
    explicit ElementDependencies(const ADocument* doc) : m_doc(doc) {}

    // To be called for every element that is added, changed, restored or removed.
    void elementChanged(ElementId id) { m_changed.add(id); }
    // Forgets everything; the whole document is asked before the next answer.
    void invalidate();

    // Elements that go with the parent, ascending. The parent need not exist any more.
    std::vector<ElementId> getTotalChildren(ElementId parent) const;
    // Elements that only refer to the parent and want to know when it goes.
    std::vector<ElementId> getPartialChildren(ElementId parent) const;
    int getNumPartialChildren(ElementId parent) const;
    // Whether any total or partial child passes the test. They are asked as they come.
    bool isAnyChild(ElementId parent, const std::function<bool(ElementId)>& test) const;
    // Elements that have the id in one of their dependency sets.
    std::vector<ElementId> getWeightedChildren(ElementId parent) const;
    const std::vector<DependencySets::DependencySet>& getDependencySets(ElementId child) const;

    void update() const;

private:
    enum Kind { Total, Partial, Weighted, kNumKinds };
    struct Parents {
        std::vector<int> ids;  // those of each kind together
        int ends[kNumKinds] = {};
        std::vector<DependencySets::DependencySet> sets;
    };
    using Children = std::unordered_map<int, std::vector<int>>;  // ascending

    Parents ask(ElementId id) const;
    void enter(int id, Parents parents) const;
    void forget(int id) const;
    template <class Visit>  // (parent, children of the kind)
    void visitParents(const Parents& parents, Visit&& visit) const;
    std::vector<ElementId> getChildren(Kind kind, ElementId parent) const;

    const ADocument* m_doc;
    mutable bool m_isBuilt = false;
    mutable ChangedElements m_changed;
    mutable std::unordered_map<int, Parents> m_parents;
    mutable Children m_children[kNumKinds];
};
