#define A_SOURCE "Elem\\FamInstStructAttachment"
#include "CurveDrivers/FamInstStructuralAttachment.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"

A_CLASS_DEF(FamInstStructuralAttachment, CellInterface, A_CREATE)
A_FIELDS(FamInstStructuralAttachment, 1, A_F(m_attachmentRatio), A_F(m_attachmentDistance),
         A_F(m_endOfReferencedElement), A_F(m_attachmentType), A_F(m_levelReferenceId))
A_CLASS_DEF(ColumnStructuralAttachment, FamInstStructuralAttachment, A_CREATE)
A_FIELDS(ColumnStructuralAttachment, 2, A_F(m_attachOffset), A_F(m_justification), A_F(m_columnCutStyle),
         A_F(m_geometryAlignment))

int FamInstStructuralAttachment::checkEnd(int end) { return A_ASSERT(end == 0 || end == 1) ? end : 0; }
