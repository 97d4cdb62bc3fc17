// Draws the content of frame families: a beam with the length of its line, and a post from level to level. The
// functions draw into a new family document of the right category, inside an open transaction. Lengths are in feet.
#pragma once

#include "Ostrel/XYZ.h"

#include <vector>

class ADocument;

// The planes at its ends allow each beam its own length and set-backs. Its line is at `lineAboveBottom`. With `web`,
// the thickness of the web, it is an I-joist.
void drawBeam(ADocument* doc, double width, double height, double lineAboveBottom, double web = 0.0);

// With any section, given by its corners in y and z relative to the line.
void drawBeam(ADocument* doc, const std::vector<XYZ>& section);
void drawRoundBeam(ADocument* doc, double radius);

void drawPost(ADocument* doc, double width);
