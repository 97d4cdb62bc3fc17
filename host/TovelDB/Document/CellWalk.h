// Visits the cells of an element, including those embedded in other cells.
#pragma once

#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Document/CellList.h"

// The visitor returns true to stop. Returns whether it did.
template <class Visit>
bool visitCellUntil(const CellInterface& cell, const Visit& visit) {
    struct Visitor : CellInterfaceVisitor {
        explicit Visitor(const Visit& visit) : m_visit(visit) {}
        void visit(const CellInterface& cell) override {
            if (!isStopped() && m_visit(const_cast<CellInterface&>(cell)))
                stop();
        }
        const Visit& m_visit;
    } visitor(visit);
    visitor.visit(cell);
    if (!visitor.isStopped())
        cell.visitEmbeddedCells(visitor);
    return visitor.isStopped();
}

template <class Visit>
bool visitCellsUntil(const CellList& cells, const Visit& visit) {
    for (int i = 0; i < cells.size(); ++i)
        if (visitCellUntil(*cells.getCellByIndex(i), visit))
            return true;
    return false;
}

template <class Visit>
void visitCells(const CellList& cells, const Visit& visit) {
    visitCellsUntil(cells, [&](CellInterface& cell) {
        visit(cell);
        return false;
    });
}
