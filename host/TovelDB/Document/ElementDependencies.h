// The dependencies between the elements of a document, as reported by addDeletionParents. They are stored in both
// directions, so the cost of a deletion doesn't depend on the size of the document. Changed elements are queried again
// on the next access.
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

    // Call this for every element that is added, changed, restored or removed.
    void elementChanged(ElementId id) { m_changed.add(id); }
    // Clears everything; the next access queries the whole document.
    void invalidate() const;

    // Elements that are deleted with the parent, in ascending order. The parent may already be gone.
    std::vector<ElementId> getTotalChildren(ElementId parent) const;
    // Elements that only refer to the parent and are notified when it is deleted.
    std::vector<ElementId> getPartialChildren(ElementId parent) const;
    int getNumPartialChildren(ElementId parent) const;
    // Whether any total or partial child passes the test. Children are tested in no particular order.
    bool isAnyChild(ElementId parent, const std::function<bool(ElementId)>& test) const;
    // Elements that have the parent in one of their dependency sets.
    std::vector<ElementId> getWeightedChildren(ElementId parent) const;
    const std::vector<DependencySets::DependencySet>& getDependencySets(ElementId child) const;

    void update() const;

private:
    enum Kind { Total, Partial, Weighted, kNumKinds };
    struct Parents {
        std::vector<int> ids;  // grouped by kind
        int ends[kNumKinds] = {};
        std::vector<DependencySets::DependencySet> sets;
    };
    using Children = std::unordered_map<int, std::vector<int>>;  // in ascending order

    void enterChanged() const;
    Parents ask(ElementId id) const;
    void enter(int id, Parents parents) const;
    void forget(int id) const;
    template <class Visit>  // visit(parent, children of the kind)
    void visitParents(const Parents& parents, Visit&& visit) const;
    std::vector<ElementId> getChildren(Kind kind, ElementId parent) const;

    const ADocument* m_doc;
    mutable bool m_isBuilt = false;
    mutable ChangedElements m_changed;
    mutable std::unordered_map<int, Parents> m_parents;
    mutable Children m_children[kNumKinds];
};
