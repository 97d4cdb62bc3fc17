// Draws the elements of a class in views, where the class itself knows nothing of these: levels, grids, dimensions and
// lines. Each drawer stands in a source of its own:
//
//     const ElementDrawer kGrids(Grid::s_GetARunTimeClass(), drawGrid);
#pragma once

#include "Ostrel/Owner.h"
#include "Ostrel/Registered.h"

class ARuntimeClass;
class DBView;
class Element;
class GRep;

class ElementDrawer : public Registered<ElementDrawer> {
public:
    using Draw = Owner<GRep> (*)(const Element& element, const DBView& view);  // null for what the view does not show

    ElementDrawer(const ARuntimeClass* ofClass, Draw draw) : m_class(ofClass), m_draw(draw) {}

    static Draw find(const Element& element);  // null when elements of its class draw themselves

private:
    const ARuntimeClass* m_class;
    Draw m_draw;
};
