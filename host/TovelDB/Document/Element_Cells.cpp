// Cells, which extend elements with data and behaviour independently of their class.
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/FailureMessage.h"

A_CLASS_DEF(CellInterface, AObject, A_ABSTRACT)
A_FIELDS(CellInterface, 1, A_F(m_pElement))
A_CLASS_DEF(Cell, CellInterface, A_ABSTRACT)
A_FIELDS(Cell, 1)
A_RECORD_DEF(CellList)
A_FIELDS(CellList, 1, A_F_OPT(m_cells, 1, 0, 0))

// ---- The element's cells -----------------------------------------------------------------------------------------

CellList& Element::getCellsForWrite() {
    preTouch();
    return m_cells;
}

void Element::addCell(Cell* cell) {
    Owner<Cell> owned(cell);  // deleted if the document can't be changed
    if (!cell)
        return;
    // Touching comes before the release, so the cell still has an owner if the touch throws.
    auto& cells = getCellsForWrite();
    cells.add(owned.release(), this);
}

// The list hands the cell back as an owner that is dropped at once, which deletes the cell. The
// element is touched even if the cell isn't in the list.
void Element::removeCell(const Cell* cell) { getCellsForWrite().take(cell); }

// ---- One cell ----------------------------------------------------------------------------------------------------

CellInterface::~CellInterface() = default;
Cell::~Cell() = default;

// A cell outside an element has no owner: the id is then invalid, and document and other elements
// are null.
ElementId CellInterface::ownerId() const { return m_pElement ? m_pElement->getId() : ElementId(); }
ADocument* CellInterface::getDocument_() const { return m_pElement ? m_pElement->getDocument() : nullptr; }

Element* CellInterface::getOtherElement_(ElementId id) const {
    const ADocument* doc = getDocument_();
    return doc ? doc->getElement(id) : nullptr;
}

Owner<ParameterValue> CellInterface::getParameterValue_(ElementId) const { return nullptr; }
Owner<ParameterValue> CellInterface::getOrRequestParamValueImpl_(ElementId paramId) const {
    return getParameterValue_(paramId);
}

// Maybe leaves the decision to the next cell and finally to the element's own rules.
TrueFalseMaybe CellInterface::isValidParameterValue_(ElementId, const ParameterValue*, Owner<FailureMessage>*) const {
    return TrueFalseMaybe::Maybe;
}
TrueFalseMaybe CellInterface::isParameterModifiable_(ElementId) const { return TrueFalseMaybe::Maybe; }

// ---- The list ----------------------------------------------------------------------------------------------------

CellList::CellList() = default;
CellList::~CellList() = default;

Cell* CellList::getCellByIndex(int index) const { return m_cells[index]; }

// Yields a half-open range and relies on the order that add maintains. With keys 1, 3, 3, 5, key 3
// gives 1 to 3, while the absent key 4 gives the empty range 3 to 3.
void CellList::getBeginAndEnd(int sortKey, int* begin, int* end) const {
    *begin = 0;
    while (*begin < size() && getCellByIndex(*begin)->getCellSortKeyVirtual() < sortKey)
        ++*begin;
    *end = *begin;
    while (*end < size() && getCellByIndex(*end)->getCellSortKeyVirtual() == sortKey)
        ++*end;
}

const Cell* CellList::getUniqueCell(const ARuntimeClass* cellClass) const {
    for (int i = 0; i < size(); ++i) {
        const Cell* cell = getCellByIndex(i);
        // Cells that don't report a unique class are passed over, even if they are of the
        // requested class.
        if (cell->getUniqueCellClassVirtual() && cell->isKindOf(cellClass))
            return cell;
    }
    return nullptr;
}

Cell* CellList::getUniqueCellFW(const ARuntimeClass* cellClass) {
    auto* cell = const_cast<Cell*>(getUniqueCell(cellClass));
    // Touches before the caller can change anything; without such a cell the element stays
    // untouched.
    if (cell)
        cell->preTouchElement();
    return cell;
}

void CellList::add(Cell* cell, Element* element) {
    // A new unique cell displaces the present one, which is deleted because the result of take is
    // dropped.
    if (const ARuntimeClass* uniqueClass = cell->getUniqueCellClassVirtual()) {
        if (const Cell* present = getUniqueCell(uniqueClass))
            take(present);
    }
    cell->setElement_(element);
    int place = size();
    const int key = cell->getCellSortKeyVirtual();
    // Searches from the end for the last cell that may stand before the new one. Given keys 1, 3,
    // 5 and a new 3 that compares equal, it passes 5, stops at 3 and inserts at index 2, so equal
    // cells keep the order in which they were added.
    while (place > 0) {
        const Cell* before = getCellByIndex(place - 1);
        const int beforeKey = before->getCellSortKeyVirtual();
        if (beforeKey < key || (beforeKey == key && before->compareVirtual(cell) <= 0))
            break;
        --place;
    }
    m_cells.insertAt(place, Owner<Cell>(cell));
}

Owner<Cell> CellList::take(const Cell* cell) {
    for (int i = 0; i < size(); ++i) {
        if (getCellByIndex(i) != cell)
            continue;
        // Releasing first moves ownership out of the slot; removing the slot while it still owned
        // the cell would delete it.
        Owner<Cell> taken = m_cells.release(i);
        m_cells.removeAt(i);
        // A cell that lives on outside the list must not refer to an element that may be deleted
        // before it.
        taken->setElement_(nullptr);
        return taken;
    }
    return nullptr;
}
