// The nested families of random ones, and what they look like.
#pragma once

#include "RandomFamily.h"

inline constexpr std::array kPartSize{1.0, 0.5, 0.75};
inline constexpr std::array kSizeNames{"Width", "Depth", "Height"};

// Draws a family and saves it in the folder of the site:
// - "Part", a block with a small knob on one corner of its top. Its sizes can differ from component to component.
// - "Plate", the same for any face
// - "Slat", a board that turns about Y
void drawNestedPart(Site& site, const std::string& name);

Shape getPartShape(const std::array<double, 3>& size);
Shape getSlatShape(double turn, double length);

// A reference of a placed part: its low side (0), its middle (1) or its high side (2) along one of its own axes.
GeomRef getSide(const FamilyInstance& part, int axis, int side);
