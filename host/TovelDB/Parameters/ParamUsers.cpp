/*
 * Keeps two maps in step, from element to parameters and back, so that a lookup by parameter needs
 * no scan. Reported changes only queue up; update() works them off against the document, so find()
 * gives the state of the last update.
 */
#include "TovelDB/Parameters/ParamUsers.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/GetOrTake.h"

const ParamUsers& ParamUsers::update(const ADocument* doc) {
    // Before the first update, the queue alone doesn't cover the document, so all its elements are
    // added.
    if (!m_isComplete)
        for (ElementId id : doc->getAllElementIds())
            m_changed.add(id);
    m_isComplete = true;
    for (int number : getOrTake(&m_changed))
        updateEntry(ElementId(number), doc->getElement(ElementId(number)));
    return *this;
}

void ParamUsers::updateEntry(ElementId id, const Element* element) {
    const auto known = m_paramsByElement.find(id);
    kvo::Set<ElementId> params = m_findParams(element);
    // No entry means an empty set; empty sets are never stored.
    if (known == m_paramsByElement.end() ? params.empty() : known->second == params)
        return;
    if (known != m_paramsByElement.end()) {
        for (ElementId paramId : known->second)
            m_elementsByParam[paramId].erase(id);
        m_paramsByElement.erase(known);
    }
    for (ElementId paramId : params)
        m_elementsByParam[paramId].insert(id);
    if (!params.empty())
        m_paramsByElement.emplace(id, std::move(params));
}

const kvo::Set<ElementId>& ParamUsers::find(ElementId paramId) const {
    static const kvo::Set<ElementId> none;
    const auto found = m_elementsByParam.find(paramId);
    return found == m_elementsByParam.end() ? none : found->second;
}
