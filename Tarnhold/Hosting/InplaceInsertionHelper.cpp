#include "Hosting/InplaceInsertionHelper.h"

#include "Ostrel/ADDTable.h"

A_RECORD_DEF(InplaceInsertionHelper)
A_FIELDS(InplaceInsertionHelper, 2, A_F(m_offset), A_F(m_placementOffset), A_F(m_faceId), A_F(m_edgeId), A_F(m_face2Id),
         A_F(m_bMirrored),
         // Both places were one before.
         A_UPGRADER(2, [](InplaceInsertionHelper& helper, const ClassUpgradeContext&) {
             helper.m_placementOffset = helper.m_offset;
         }))
