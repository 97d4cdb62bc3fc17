/*
 * Registers the fields of GInfo and GNode, and wraps the copy that a subclass makes in deepCopy_
 * in an Owner.
 */
#include "Pictal/GNode.h"

#include "Ostrel/ADDTable.h"

A_RECORD_DEF(GInfo)
A_FIELDS(GInfo, 1, A_F(m_id), A_F(m_gStyleId), A_F(m_flags), A_F(m_flags2), A_F(m_controlCommand), A_F(m_controlFlag))
A_CLASS_DEF(GNode, AObject, A_ABSTRACT)
A_FIELDS(GNode, 1, A_F(m_gInfo))

void GInfo::setControlCommand(int command, bool flag) {
    m_controlCommand = command;
    m_controlFlag = flag;
}

Owner<GNode> GNode::deepCopy() const { return Owner<GNode>(deepCopy_()); }
