// Draws the elements of a class in views, where the class itself knows nothing of these: levels, grids, dimensions and
// lines. Each drawer has a source of its own:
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
    // Both answer null for what the view does not show.
    using Draw = Owner<GRep> (*)(const Element& element, const DBView& view);
    using Show = SharedConst<GRep> (*)(const Element& element, const DBView& view);

    ElementDrawer(const ARuntimeClass* ofClass, Draw draw) : m_class(ofClass), m_draw(draw) {}
    // For graphics that somebody keeps, and also for the classes that derive from this one.
    ElementDrawer(const ARuntimeClass* base, Show show) : m_class(base), m_show(show) {}

    static const ElementDrawer* find(const Element& element);  // null when elements of its class draw themselves
    SharedConst<GRep> draw(const Element& element, const DBView& view) const;

private:
    const ARuntimeClass* m_class;
    Draw m_draw = nullptr;
    Show m_show = nullptr;
};
