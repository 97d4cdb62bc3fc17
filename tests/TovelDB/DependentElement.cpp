/*
 * Implements a test element whose references decide what happens when others are deleted: required
 * ones take it with them, partial ones are dropped, and weighted ones count towards a threshold.
 * The element first reports these references, and if it survives, it is then told which elements
 * go. The static helpers create and read such elements in any document, and adding needs an open
 * transaction, such as the one that change() provides.
 */
#include "DependentElement.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Transactions/Transaction.h"

#include <gtest/gtest.h>

A_CLASS_DEF(DependentElement, Element, A_CREATE)
A_FIELDS(DependentElement, 1, A_F(m_total), A_F(m_partial), A_F(m_weights), A_F(m_threshold), A_F(m_elevation))

void DependentElement::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                          DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    parents->insert(m_total.begin(), m_total.end());
    if (referenced)
        referenced->insert(m_partial.begin(), m_partial.end());
    // Without weights, no set is reported, so the default threshold has no effect.
    if (dependencies && !m_weights.empty())
        dependencies->addSet({m_threshold, {m_weights.begin(), m_weights.end()}});
}

void DependentElement::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                         ADocument* doc) {
    Element::updateForDeletion(args, isDeleted, doc);
    // Loops over a copy, because erasing from m_partial would disturb the iteration.
    for (ElementId id : kvo::Set<ElementId>(m_partial))
        if (isDeleted(id)) {
            preTouch();
            // An element being deleted can still be read here if the document has it. If there are
            // several, the elevation of the last one remains.
            if (const auto* gone = doc->getElementAs<DependentElement>(id))
                m_elevation = gone->m_elevation;
            m_partial.erase(id);
        }
}

void DependentElements::change(ADocument& doc, const std::function<void()>& work) {
    Transaction transaction({}, &doc, "Change");
    work();
    EXPECT_EQ(Err_Success, transaction.commit());
}

ElementId DependentElements::add(ADocument& doc, double elevation) {
    auto* element = new DependentElement(&doc);
    element->m_elevation = elevation;
    return doc.addElement(element);
}

double DependentElements::elevation(const ADocument& doc, ElementId id) {
    return doc.getElementAs<DependentElement>(id)->m_elevation;
}
