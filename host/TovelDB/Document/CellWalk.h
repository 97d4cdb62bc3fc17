// Walks the cells of an element, each with those that are embedded in it.
#pragma once

#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Document/CellList.h"

// The visitor answers true to end the walk; the answer is whether it did.
template <class Visit>
bool visitCellsUntil(const CellList& cells, const Visit& visit) {
    struct Visitor : CellInterfaceVisitor {
        explicit Visitor(const Visit& visit) : m_visit(visit) {}
        void visit(const CellInterface& cell) override {
            if (!isStopped() && m_visit(const_cast<CellInterface&>(cell)))
                stop();
        }
        const Visit& m_visit;
    } visitor(visit);
    for (int i = 0; i < cells.size() && !visitor.isStopped(); ++i) {
        visitor.visit(*cells.getCellByIndex(i));
        if (!visitor.isStopped())
            cells.getCellByIndex(i)->visitEmbeddedCells(visitor);
    }
    return visitor.isStopped();
}

template <class Visit>
void visitCells(const CellList& cells, const Visit& visit) {
    visitCellsUntil(cells, [&](CellInterface& cell) {
        visit(cell);
        return false;
    });
}
