#include "TovelDB/BindingIndex.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/PEP.h"

A_CLASS_DEF(BindingIndex, AppInfo, A_CREATE)
A_FIELDS(BindingIndex, 0)

kvo::Set<ElementId> BindingIndex::getBoundElements(const ADocument* doc, ElementId paramId) {
    if (!doc || paramId == ElementId())
        return {};
    auto* index = asKindOf<BindingIndex>(doc->getAppInfos()->get(InfoType));
    if (!index) {
        index = new BindingIndex(const_cast<ADocument*>(doc));
        doc->getAppInfos()->add(Owner<AppInfo>(index));
    }
    index->update();
    auto found = index->m_elementsByParam.find(paramId);
    return found == index->m_elementsByParam.end() ? kvo::Set<ElementId>() : found->second;
}

void BindingIndex::update() {
    const ADocument* doc = getADocument();
    if (!m_isComplete)
        for (ElementId id : doc->getAllElementIds())
            m_changed.add(id);
    m_isComplete = true;
    if (m_changed.isEmpty())
        return;
    for (int number : m_changed.take()) {
        const ElementId id(number);
        if (auto known = m_paramsByElement.find(number); known != m_paramsByElement.end()) {
            for (ElementId paramId : known->second)
                m_elementsByParam[paramId].erase(id);
            m_paramsByElement.erase(known);
        }
        kvo::Set<ElementId> params = PEP::getBoundParams(doc->getElement(id));
        if (params.empty())
            continue;
        for (ElementId paramId : params)
            m_elementsByParam[paramId].insert(id);
        m_paramsByElement.emplace(number, std::move(params));
    }
}
