/*
 * Walks from an element to its parents with an explicit stack instead of recursive calls. Each
 * visited element reports its parents, leavesOut filters them, and the accepted ones go to the
 * caller's sets and, if requested, back on the stack. The ignored ids, test and outputs have to be
 * set before add, which reads them during the walk.
 */
#include "TovelDB/Document/DeletionParentsAdder.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Helpers/FamilyHelper.h"

#include <vector>

DeletionParentsAdder::DeletionParentsAdder(const ADocument* doc, bool withPartialParents, bool withParentsOfParents)
    : m_doc(doc), m_withPartialParents(withPartialParents), m_withParentsOfParents(withParentsOfParents) {}

void DeletionParentsAdder::setOutputsForLeftOut(kvo::Set<ElementId>* idsToDrop, kvo::Set<ElementId>* idsToReserve) {
    m_idsToDrop = idsToDrop;
    m_idsToReserve = idsToReserve;
}

void DeletionParentsAdder::add(ElementId id, kvo::Set<ElementId>* totalParents, kvo::Set<ElementId>* partialParents) {
    std::vector<ElementId> toVisit{id};
    while (!toVisit.empty()) {
        const ElementId childId = toVisit.back();
        toVisit.pop_back();
        const Element* child = m_doc->getElement(childId);
        // The visited set ends cycles. It outlives the call, so a later add on the same object
        // doesn't report the parents of an element again that an earlier one has walked.
        if (!child || (m_withParentsOfParents && !m_visited.insert(childId).second))
            continue;
        kvo::Set<ElementId> total, partial;
        DependencySets dependencies;
        child->addDeletionParentsToSets(m_args, &total, &dependencies, m_withPartialParents ? &partial : nullptr);
        // Weights and thresholds don't matter here: each parent in a set counts as partial, even
        // if losing it alone would reach the threshold.
        for (const DependencySets::DependencySet& set : dependencies.getSets())
            for (const auto& [parent, weight] : set.weights)
                partial.insert(parent);

        kvo::Set<ElementId> ignoredByElement;
        if (const FamilyHelper* helper = m_idsToDrop ? child->getFamilyHelper() : nullptr)
            helper->addDeletionParentsToIgnoreForFamSave(&ignoredByElement);

        auto take = [&](const kvo::Set<ElementId>& found, kvo::Set<ElementId>* output) {
            for (ElementId parent : found) {
                if (parent.getInt() < 0 || parent == childId || leavesOut(*child, parent, ignoredByElement))
                    continue;
                if (output)
                    output->insert(parent);
                // Parents are followed even if the caller passed no set to receive them.
                if (m_withParentsOfParents)
                    toVisit.push_back(parent);
            }
        };
        take(total, totalParents);
        if (m_withPartialParents)
            take(partial, partialParents);
    }
}

bool DeletionParentsAdder::leavesOut(const Element& element, ElementId parentId,
                                     const kvo::Set<ElementId>& ignoredByElement) {
    // Checked before the slave types, so an ignored slave type goes to m_idsToDrop and not to
    // m_idsToReserve.
    if (m_ignored.count(parentId) || ignoredByElement.count(parentId)) {
        if (m_idsToDrop)
            m_idsToDrop->insert(parentId);
        return true;
    }
    const auto* type = asKindOf<ElementType>(m_doc->getElement(parentId));
    if (m_idsToReserve && type && type->isASlave()) {
        m_idsToReserve->insert(parentId);
        return true;
    }
    // A parent that the test rejects is skipped without being reported in either output.
    return m_test && !m_test->isAdmissible(&element, parentId);
}
