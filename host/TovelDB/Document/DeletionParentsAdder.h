// Collects everything that an element needs in order to exist, recursively. Saving or separating a family copies
// exactly these elements.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class DeletionParentsArgs;
class Element;

class DeletionParentAdmissibilityTest {
public:
    virtual ~DeletionParentAdmissibilityTest() = default;
    // False to skip this parent.
    virtual bool isAdmissible(const Element* element, ElementId parentId) = 0;
};

class DeletionParentsAdder {
public:
    // withPartialParents: includes elements that are only referred to.
    // withParentsOfParents: also collects the parents of each parent.
    DeletionParentsAdder(const ADocument* doc, bool withPartialParents, bool withParentsOfParents);

    void addParentToIgnore(ElementId id) { m_ignored.insert(id); }
    void addParentsToIgnore(const kvo::Set<ElementId>& ids) { m_ignored.insert(ids.begin(), ids.end()); }
    void setAdmissibilityTest(DeletionParentAdmissibilityTest* test) { m_test = test; }
    void setArgs(DeletionParentsArgs* args) { m_args = args; }
    // For saving a family: receives the parents that were skipped. `idsToReserve` gets slave types, whose loss the
    // copies are notified of later; `idsToDrop` gets all other ignored parents. Family helpers can add parents to
    // ignore.
    void setOutputsForLeftOut(kvo::Set<ElementId>* idsToDrop, kvo::Set<ElementId>* idsToReserve);

    // Adds the parents of the element, but not the element itself. Both sets may be the same object, and either may be
    // null.
    void add(ElementId id, kvo::Set<ElementId>* totalParents, kvo::Set<ElementId>* partialParents);

private:
    bool leavesOut(const Element& element, ElementId parentId, const kvo::Set<ElementId>& ignoredByElement);

    const ADocument* m_doc;
    bool m_withPartialParents;
    bool m_withParentsOfParents;
    kvo::Set<ElementId> m_ignored;
    DeletionParentAdmissibilityTest* m_test = nullptr;
    DeletionParentsArgs* m_args = nullptr;
    kvo::Set<ElementId>* m_idsToDrop = nullptr;
    kvo::Set<ElementId>* m_idsToReserve = nullptr;
    kvo::Set<ElementId> m_visited;
};
