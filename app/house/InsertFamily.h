// A family of doors or windows, drawn as a user draws it: reference planes at the edges of the opening, a piece of wall
// to stand in, its opening, a frame and a leaf between the planes.
#pragma once

#include "Kernova/Drawing.h"

class FamilySymbol;

// Draws a door knob, whose family is shared: in a project each one is an element of its own. The document is empty.
void drawKnobFamily(ADocument* doc);

struct InsertFamily : Drawing {
    ElementId width, height;  // each instance may have a height of its own

    // Lengths in feet. The document is empty; all is drawn within its open transaction.
    InsertFamily(ADocument* doc, ElementId category, double width, double height, double sill, double frameWidth);

    // In the middle of the leaf, at the height of a hand. The knob's family is loaded into this document.
    void addKnob(const FamilySymbol* type);

private:
    void addFrame(const SketchPlane* plane, double frameWidth);
    VarSketch* addRectangle(const SketchPlane* plane, double inset);
    void lock(VarSketch* sketch, int firstLine);

    RefPlane* m_edges[4];  // bottom, right, top, left
    XYZ m_corners[4];      // of the opening, from the lower left one
};
