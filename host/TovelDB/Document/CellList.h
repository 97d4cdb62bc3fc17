// The cells of one element, in the order of their sort keys.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Owner.h"

class ARuntimeClass;
class Cell;
class Element;

class CellList {
    A_RECORD(CellList)
public:
    CellList();
    ~CellList();

    int size() const { return m_cells.size(); }
    Cell* getCellByIndex(int index) const;
    // The cells with this key are at [begin, end).
    void getBeginAndEnd(int sortKey, int* begin, int* end) const;
    // The cell whose class allows only one in an element; null when there is none.
    const Cell* getUniqueCell(const ARuntimeClass* cellClass) const;
    // For writing: the element is pre-touched.
    Cell* getUniqueCellFW(const ARuntimeClass* cellClass);
    template <class T>
    const T* getUniqueCell() const {
        return static_cast<const T*>(getUniqueCell(T::s_GetARunTimeClass()));
    }
    template <class T>
    T* getUniqueCellFW() {
        return static_cast<T*>(getUniqueCellFW(T::s_GetARunTimeClass()));
    }

    // Takes the cell over; one of the same unique class is replaced.
    void add(Cell* cell, Element* element);
    // Gives the cell back to the caller; null when it is not in the list.
    Owner<Cell> take(const Cell* cell);

private:
    OwnerArr<Cell> m_cells;
};
