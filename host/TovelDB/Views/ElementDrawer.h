// Draws elements whose classes don't know about views: levels, grids, dimensions and lines. Each drawer has its own
// source file:
//
//     const ElementDrawer kGrids(Grid::s_GetARunTimeClass(), drawGrid);
#pragma once

#include "Ostrel/Owner.h"
#include "Ostrel/Registered.h"
#include "Ostrel/SharedConst.h"

class ARuntimeClass;
class DBView;
class Element;
class GRep;

class ElementDrawer : public Registered<ElementDrawer> {
public:
    // Both return null if the view doesn't show the element.
    using Draw = Owner<GRep> (*)(const Element& element, const DBView& view);
    using Show = SharedConst<GRep> (*)(const Element& element, const DBView& view);

    ElementDrawer(const ARuntimeClass* ofClass, Draw draw) : m_class(ofClass), m_draw(draw) {}
    // For existing graphics that needn't be copied. Also applies to derived classes.
    ElementDrawer(const ARuntimeClass* base, Show show) : m_class(base), m_show(show) {}

    static const ElementDrawer* find(const Element& element);  // null if the element draws itself
    SharedConst<GRep> draw(const Element& element, const DBView& view) const;

private:
    const ARuntimeClass* m_class;
    Draw m_draw = nullptr;
    Show m_show = nullptr;
};
