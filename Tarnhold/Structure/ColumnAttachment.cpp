#include "Structure/ColumnAttachment.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"

A_CLASS_DEF(ColumnAttachment, Cell, A_CREATE)
A_FIELDS(ColumnAttachment, 2, A_F(m_attachOffset), A_F(m_instOrigin), A_F(m_instXVec), A_F(m_BBoxMax), A_F(m_BBoxMin),
         A_F(m_baseOrTop), A_F(m_cutStyle), A_F(m_justification), A_F(m_targetId), A_F(m_dormant))

ColumnAttachment::ColumnAttachment(ElementId targetId, int baseOrTop, ColumnAttachmentCutStyle::Enum cutStyle,
                                   ColumnAttachmentJustification::Enum justification, double attachOffset)
    : m_attachOffset(attachOffset),
      m_baseOrTop(baseOrTop),
      m_cutStyle(cutStyle),
      m_justification(justification),
      m_targetId(targetId) {}

const ColumnAttachment* ColumnAttachment::getColumnAttachment(const FamilyInstance* column, int baseOrTop) {
    const CellList& cells = column->getCells();
    for (int i = 0; i < cells.size(); ++i)
        if (const auto* attachment = asKindOf<const ColumnAttachment>(cells.getCellByIndex(i)))
            if (attachment->m_baseOrTop == baseOrTop)
                return attachment;
    return nullptr;
}

ColumnAttachment* ColumnAttachment::getColumnAttachment(FamilyInstance* column, int baseOrTop) {
    const FamilyInstance* readOnly = column;
    return const_cast<ColumnAttachment*>(getColumnAttachment(readOnly, baseOrTop));
}

void ColumnAttachment::removeColumnAttachment(FamilyInstance* column, int baseOrTop) {
    if (const ColumnAttachment* attachment = getColumnAttachment(column, baseOrTop))
        column->removeCell(attachment);
}

void ColumnAttachment::setAttachOffset(double offset) {
    if (almostEqual(offset, m_attachOffset))
        return;
    preTouchElement();
    m_attachOffset = offset;
}

void ColumnAttachment::setJustification(ColumnAttachmentJustification::Enum justification) {
    if (justification == m_justification)
        return;
    preTouchElement();
    getElement_()->markAtomTouched(AtomType::Param, m_baseOrTop == FamInstBaseOrTop::Top
                                                        ? COLUMN_TOP_ATTACH_JUSTIFICATION_PARAM
                                                        : COLUMN_BASE_ATTACH_JUSTIFICATION_PARAM);
    m_justification = justification;
}

void ColumnAttachment::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*, DependencySets*,
                                          kvo::Set<ElementId>* referenced) const {
    if (referenced && m_targetId.isValid())
        referenced->insert(m_targetId);
}

// A column whose target goes stands freely again.
bool ColumnAttachment::updateForDeletion(Element*, UpdateForDeletionArgs*, const kvo::Closure1<ElementId, bool>& isDeleted,
                                         ADocument*) {
    return isDeleted(m_targetId);
}
