/*
 * Attaches the datum marker to a family as a cell and finds it again by its class. An id without
 * an element is ignored when creating, but the lookup needs a family that isn't null.
 */
#include "Kernova/Datums/DatumControllerCell.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

A_CLASS_DEF(DatumControllerCell, Cell, A_CREATE)
A_FIELDS(DatumControllerCell, 1, A_F(m_isMass))

void DatumControllerCell::createDatumControllerCellForFamily(ADocument* doc, ElementId familyId, bool isMass) {
    Element* family = doc->getElement(familyId);
    if (!family)
        return;
    auto* cell = new DatumControllerCell;
    cell->m_isMass = isMass;
    family->addCell(cell);
}

const DatumControllerCell* DatumControllerCell::get(const Element* family) {
    return family->getCells().getUniqueCell<DatumControllerCell>();
}
