/*
 * Keeps two maps in step, from element to parameters and from parameter to elements, so that a
 * lookup by parameter needs no search. Each request through get first brings the index up to date
 * by looking again at the elements on the change list, or at all elements the first time.
 */
#include "TovelDB/BindingIndex.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/PEP.h"

A_CLASS_DEF(BindingIndex, AppInfo, A_CREATE)
A_FIELDS(BindingIndex, 0)

const BindingIndex& BindingIndex::get(const ADocument* doc) {
    auto* index = asKindOf<BindingIndex>(doc->getAppInfos()->get(InfoType));
    if (!index) {
        index = new BindingIndex(const_cast<ADocument*>(doc));
        doc->getAppInfos()->add(Owner<AppInfo>(index));
    }
    index->update();
    return *index;
}

const kvo::Set<ElementId>& BindingIndex::getBoundElements(ElementId paramId) const {
    static const kvo::Set<ElementId> s_none;
    auto found = m_elementsByParam.find(paramId);
    return found == m_elementsByParam.end() ? s_none : found->second;
}

// A short list is looked at again each time. Taking it would have all elements reported anew to everybody.
void BindingIndex::update() {
    constexpr size_t kFew = 100;
    if (!m_isComplete)
        for (ElementId id : getADocument()->getAllElementIds())
            m_changed.add(id);
    m_isComplete = true;
    const std::vector<int> changed = m_changed.get();
    for (int number : changed)
        lookAt(ElementId(number));
    // With 100 ids the list stays and is looked at again; with 101 it is emptied.
    if (changed.size() > kFew)
        m_changed.clear();
}

void BindingIndex::lookAt(ElementId id) {
    auto known = m_paramsByElement.find(id.getInt());
    kvo::Set<ElementId> params = PEP::getBoundParams(getADocument()->getElement(id));
    // Ids that stay on the list come by repeatedly, so an element with the same parameters as
    // before causes no map changes.
    if (known == m_paramsByElement.end() ? params.empty() : known->second == params)
        return;
    // The old pairs go first, or a parameter that the element no longer follows would still name
    // it.
    if (known != m_paramsByElement.end()) {
        for (ElementId paramId : known->second)
            m_elementsByParam[paramId].erase(id);
        m_paramsByElement.erase(known);
    }
    for (ElementId paramId : params)
        m_elementsByParam[paramId].insert(id);
    if (!params.empty())
        m_paramsByElement.emplace(id.getInt(), std::move(params));
}
