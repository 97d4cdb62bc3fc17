/*
 * Registers the contributions' class and the fields it stores beyond its base's.
 */
#include "Regeneration/FamSymRegenArgsHiData.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(FamSymRegenArgsHiData, FamSymRegenArgs, A_CREATE)
A_FIELDS(FamSymRegenArgsHiData, 1, A_F(m_tempInstData), A_F(m_controlIconArr), A_F(m_textNoteData), A_F(m_tagNoteData))
