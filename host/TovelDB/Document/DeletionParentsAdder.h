// Collects what an element needs in order to exist, from parent to parent: saving and separating a family copies
// exactly this.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class DeletionParentsArgs;
class Element;

class DeletionParentAdmissibilityTest {
public:
    virtual ~DeletionParentAdmissibilityTest() = default;
    // False: the walk leaves this parent out.
    virtual bool isAdmissible(const Element* element, ElementId parentId) = 0;
};

class DeletionParentsAdder {
public:
    // withPartialParents: elements that are only referred to count as well.
    // withParentsOfParents: goes on to the parents of each element found.
    DeletionParentsAdder(const ADocument* doc, bool withPartialParents, bool withParentsOfParents);

    void addParentToIgnore(ElementId id) { m_ignored.insert(id); }
    void addParentsToIgnore(const kvo::Set<ElementId>& ids) { m_ignored.insert(ids.begin(), ids.end()); }
    void setAdmissibilityTest(DeletionParentAdmissibilityTest* test) { m_test = test; }
    void setArgs(DeletionParentsArgs* args) { m_args = args; }
    // For saving a family. Parents that are left out end in one of these: slave types, whose loss the copies learn
    // later, in the second, everything else that was to be ignored in the first. Family helpers name further parents to
    // ignore.
    void setOutputsForLeftOut(kvo::Set<ElementId>* idsToDrop, kvo::Set<ElementId>* idsToReserve);

    // Adds the parents of the element, not the element itself. Both sets may be one; either may be null.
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
