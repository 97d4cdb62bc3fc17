#include "Structure/ColumnJoinGStep.h"

#include "Ostrel/ADDTable.h"

#include <algorithm>

A_CLASS_DEF(ColumnJoinGStep, PairBaseGStep, A_CREATE)
A_FIELDS(ColumnJoinGStep, 3, A_F(m_bBoxMax), A_F(m_bBoxMin), A_F(m_instOrigin), A_F(m_instXVec), A_F(m_attachOffset),
         A_F(m_baseOrTop), A_F(m_justification), A_F(m_columnCutStyle), A_F(m_inNonAttachMode))

ColumnJoinGStep::ColumnJoinGStep(Element* column, ElementId targetId, const Data& data)
    : PairBaseGStep(column, targetId),
      m_instOrigin(data.origin),
      m_instXVec(data.xVec),
      m_attachOffset(data.offset),
      m_baseOrTop(data.baseOrTop),
      m_justification(data.justification),
      m_inNonAttachMode(data.isDormant) {
    std::copy_n(data.boxMax.data(), 3, m_bBoxMax);
    std::copy_n(data.boxMin.data(), 3, m_bBoxMin);
}

ColumnJoinGStep::Data ColumnJoinGStep::getData() const {
    return {XYZ(m_bBoxMin[0], m_bBoxMin[1], m_bBoxMin[2]),
            XYZ(m_bBoxMax[0], m_bBoxMax[1], m_bBoxMax[2]),
            m_instOrigin,
            m_instXVec,
            m_attachOffset,
            m_baseOrTop,
            m_justification,
            m_inNonAttachMode};
}

Owner<PairBaseGStep> ColumnJoinGStep::makeSame(Element* column, ElementId targetId) const {
    return Owner<PairBaseGStep>(new ColumnJoinGStep(column, targetId, getData()));
}
