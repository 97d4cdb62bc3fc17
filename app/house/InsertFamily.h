// Draws a family of doors or windows as a user would. A new family of these categories already contains a wall and
// centre planes. This adds reference planes at the edges of the opening, the opening itself, and a frame and a leaf
// between the planes.
#pragma once

#include "Kernova/Drawing.h"

class ExtrusionElem;

// Draws a door knob in an empty document. Its family is shared, so in a project each knob is a separate element.
void drawKnobFamily(ADocument* doc);

struct InsertFamily : Drawing {
    ElementId width, height;  // the height can differ between instances

    // Lengths are in feet. Draws into an empty document, inside an open transaction.
    InsertFamily(ADocument* doc, ElementId category, double width, double height, double sill, double frameWidth);

    // At the edge of the leaf, at hand height. The knob's family must be loaded into this document.
    void addKnob(const ElementType* type);

    // Plans show the open leaf and its arc instead of the closed leaf. Both follow its width.
    void addSwing();

private:
    RefPlane* findPlane(FamilyPredefRef::RefName name) const;
    void addFrame(const SketchPlane* plane);
    VarSketch* addOutline(const SketchPlane* plane, const std::vector<XYZ>& corners);
    void addLoop(VarSketch* sketch, const std::vector<XYZ>& corners);

    bool m_isDoor;  // doors have no threshold
    double m_frameWidth;
    RefPlane* m_edges[4];  // bottom, right, top, left
    XYZ m_corners[4];      // of the opening, starting at the lower left
    ExtrusionElem* m_leaf;
};
