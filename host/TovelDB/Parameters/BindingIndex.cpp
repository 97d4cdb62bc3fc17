#include "TovelDB/Parameters/BindingIndex.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Parameters/PEP.h"

A_CLASS_DEF(BindingIndex, AppInfo, A_CREATE)
A_FIELDS(BindingIndex, 0)

const BindingIndex& BindingIndex::get(const ADocument* doc) {
    // What can be made from the elements is no change of the document.
    auto* index = getOrCreate<BindingIndex>(const_cast<ADocument*>(doc), kInfoType);
    index->m_users.update(doc);
    return *index;
}

BindingIndex::BindingIndex() : m_users(PEP::getBoundParams) {}
BindingIndex::BindingIndex(ADocument* doc) : AppInfo(doc), m_users(PEP::getBoundParams) {}
