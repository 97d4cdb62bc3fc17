#include "TovelDB/Views/GraphicOverrides.h"

#include "Ostrel/ADDTable.h"

A_RECORD_DEF(GraphicOverrides)
A_FIELDS(GraphicOverrides, 0, A_F(m_hiddenFills))

bool GraphicOverrides::isFillHidden(ElementId categoryId, int styleType) const {
    const auto at = m_hiddenFills.find(categoryId);
    return at != m_hiddenFills.end() && (at->second >> styleType & 1);
}

void GraphicOverrides::setFillHidden(ElementId categoryId, int styleType, bool hidden) {
    const int bits = m_hiddenFills[categoryId] & ~(1 << styleType);
    m_hiddenFills[categoryId] = bits | int(hidden) << styleType;
    if (!m_hiddenFills[categoryId])
        m_hiddenFills.erase(categoryId);
}
