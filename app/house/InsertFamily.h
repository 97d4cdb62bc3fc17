// A family of doors or windows, drawn as a user draws it. A new family of these categories has a wall to stand in, and
// planes through the middle; it gets reference planes at the edges of the opening, the opening, and a frame and a leaf
// between the planes.
#pragma once

#include "Kernova/Drawing.h"

class ExtrusionElem;

// Draws a door knob, whose family is shared: in a project each one is an element of its own. The document is empty.
void drawKnobFamily(ADocument* doc);

struct InsertFamily : Drawing {
    ElementId width, height;  // each instance may have a height of its own

    // Lengths in feet. The document is empty; all is drawn within its open transaction.
    InsertFamily(ADocument* doc, ElementId category, double width, double height, double sill, double frameWidth);

    // At the edge of the leaf, at the height of a hand. The knob's family is loaded into this document.
    void addKnob(const ElementType* type);

    // Plans show the open leaf and the arc on which it swings, in place of the closed one. Both are as wide as it.
    void addSwing();

private:
    RefPlane* findPlane(FamilyPredefRef::RefName name) const;
    void addFrame(const SketchPlane* plane);
    VarSketch* addOutline(const SketchPlane* plane, const std::vector<XYZ>& corners);
    void addLoop(VarSketch* sketch, const std::vector<XYZ>& corners);

    bool m_isDoor;  // without a threshold
    double m_frameWidth;
    RefPlane* m_edges[4];  // bottom, right, top, left
    XYZ m_corners[4];      // of the opening, from the lower left one
    ExtrusionElem* m_leaf;
};
