/*
 * Keeps a view's deviations from the document's styles in two maps by category: bits for hidden
 * fills, and replacements for cut fills. Entries without effect are removed, so a missing key
 * means no override. The owning view passes deletions on, so that the ids stay valid.
 */
#include "TovelDB/Views/GraphicOverrides.h"

#include "Ostrel/ADDTable.h"

A_RECORD_DEF(CutFill)
A_FIELDS(CutFill, 0, A_F(m_patternId), A_F(m_color), A_F(m_materialId))
A_RECORD_DEF(GraphicOverrides)
A_FIELDS(GraphicOverrides, 0, A_F(m_hiddenFills), A_F(m_cutFills))

bool GraphicOverrides::isFillHidden(ElementId categoryId, int styleType) const {
    const auto at = m_hiddenFills.find(categoryId);
    return at != m_hiddenFills.end() && (at->second >> styleType & 1);
}

void GraphicOverrides::setFillHidden(ElementId categoryId, int styleType, bool hidden) {
    // Clears the bit before setting it, so other style types are kept: with 2 stored, hiding style
    // type 2 gives 2 | 4 = 6.
    const int bits = m_hiddenFills[categoryId] & ~(1 << styleType);
    m_hiddenFills[categoryId] = bits | int(hidden) << styleType;
    if (!m_hiddenFills[categoryId])
        m_hiddenFills.erase(categoryId);
}

const CutFill* GraphicOverrides::getCutFill(ElementId categoryId) const { return kvo::find(m_cutFills, categoryId); }

void GraphicOverrides::setCutFill(ElementId categoryId, const CutFill& fill) {
    if (fill.isEmpty())
        m_cutFills.erase(categoryId);
    else
        m_cutFills[categoryId] = fill;
}

void GraphicOverrides::addReferenced(kvo::Set<ElementId>* ids) const {
    const auto add = [ids](ElementId id) {
        if (id.getInt() >= 0)  // built-in categories can't be deleted
            ids->insert(id);
    };
    for (const auto& [categoryId, styleTypes] : m_hiddenFills)
        add(categoryId);
    for (const auto& [categoryId, fill] : m_cutFills)
        for (const ElementId id : {categoryId, fill.m_patternId, fill.m_materialId})
            add(id);
}

void GraphicOverrides::updateForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted) {
    std::erase_if(m_hiddenFills, [&](const auto& each) { return isDeleted(each.first); });
    for (auto& [categoryId, fill] : m_cutFills)
        for (ElementId* id : {&fill.m_patternId, &fill.m_materialId})
            if (isDeleted(*id))
                *id = ElementId();
    // Runs after the loop above, because an entry that has just lost its pattern and its material
    // is empty now and goes too, even if it has a colour.
    std::erase_if(m_cutFills, [&](const auto& each) { return each.second.isEmpty() || isDeleted(each.first); });
}
