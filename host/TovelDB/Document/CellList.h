// The cells of an element, sorted by key.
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
    // The range [begin, end) of cells with this key.
    void getBeginAndEnd(int sortKey, int* begin, int* end) const;
    // The cell of a class that allows only one per element; null if there is none.
    const Cell* getUniqueCell(const ARuntimeClass* cellClass) const;
    // Pre-touches the element, so that the cell can be written.
    Cell* getUniqueCellFW(const ARuntimeClass* cellClass);
    template <class T>
    const T* getUniqueCell() const {
        return static_cast<const T*>(getUniqueCell(T::s_GetARunTimeClass()));
    }
    template <class T>
    T* getUniqueCellFW() {
        return static_cast<T*>(getUniqueCellFW(T::s_GetARunTimeClass()));
    }

    // Takes ownership; replaces an existing cell of the same unique class.
    void add(Cell* cell, Element* element);
    // Returns ownership to the caller; null if the cell isn't in the list.
    Owner<Cell> take(const Cell* cell);

private:
    OwnerArr<Cell> m_cells;
};
