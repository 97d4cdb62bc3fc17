/*
 * Defines a cell without fields, so that its presence on an element is all the information it
 * gives.
 */
#include "Family/FamilySubstitutionMarkerCell.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/Element.h"

A_CLASS_DEF(FamilySubstitutionMarkerCell, Cell, A_CREATE)
A_FIELDS(FamilySubstitutionMarkerCell, 1)

const FamilySubstitutionMarkerCell* getFamilySubstitutionMarkerCell(const Element* element) {
    return element->getCells().getUniqueCell<FamilySubstitutionMarkerCell>();
}
