/*
 * Lists the stored fields of the records that describe a type to its family's regeneration.
 */
#include "Regeneration/FamSymProxy.h"

#include "Ostrel/ADDTable.h"

A_RECORD_DEF(FullElementId)
A_FIELDS(FullElementId, 1, A_F(m_elemId), A_F(m_bIdIsComparable))

A_RECORD_DEF(FamSymProxy)
A_FIELDS(FamSymProxy, 1, A_F(m_closureByHost), A_F(m_interiorClosure), A_F(m_exteriorClosure),
         A_F(m_bIsHostLayersFlippedY), A_F(m_bShouldProcessRegenErrors), A_F(m_unplacedOwnerFullId), A_F(m_famRefs))
