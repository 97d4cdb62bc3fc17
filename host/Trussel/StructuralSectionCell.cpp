/*
 * Registers the cell class with its single field, the owned section.
 */
#include "Trussel/StructuralSectionCell.h"

A_CLASS_DEF(StructuralSectionCell, Cell, A_CREATE)
A_FIELDS(StructuralSectionCell, 1, A_F(m_oSection))
