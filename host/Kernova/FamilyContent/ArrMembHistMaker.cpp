/*
 * Builds the map from a family's members to the indices its types use. Members first get their
 * content index, then a second pass replaces those of array copies with indices from the history
 * table.
 */
#include "Kernova/FamilyContent/ArrMembHistMaker.h"

#include "Kernova/FamilyContent/ArrMembHistTable.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"

EffectiveFamContents::EffectiveFamContents(const ADocument* doc, const FamilyBase* family, ArrMembHistTable* table) {
    for (const auto& [id, index] : family->getContents())
        m_indices.emplace_hint(m_indices.end(), id, index);
    if (!table)
        return;
    // Marks the table as used even if the family has no arrays, so that isEmpty is false from now
    // on.
    table->startUsing();
    for (const auto& [id, index] : family->getContents()) {
        const auto* array = doc->getElementAs<BaseArray>(id);
        // Member 0 is skipped and keeps its content index. With a count of 3, members 1 and 2 get
        // table indices.
        for (int member = 1; array && member < array->getCount(); ++member)
            for (int part = 0; part < array->getMember(member).size(); ++part)
                m_indices[array->getMember(member)[part]] = table->getEffectiveIdx(index, member, part);
    }
}

int EffectiveFamContents::lookupIndex(ElementId member) const {
    const auto found = m_indices.find(member);
    return found == m_indices.end() ? -1 : found->second;
}

ArrMembHistMaker::ArrMembHistMaker(const ADocument* doc, const FamilyBase* family, bool useTable,
                                   ArrMembHistTable* table, kvo::Map<int, int>* effectiveOfIdx)
    : m_contents(doc, family, useTable ? table : nullptr) {
    if (effectiveOfIdx)
        for (const auto& [id, index] : family->getContents())
            effectiveOfIdx->emplace_hint(effectiveOfIdx->end(), index, m_contents.lookupIndex(id));
}
