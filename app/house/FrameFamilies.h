// What the families of a frame hold: a beam that is as long as its line, and a post that reaches from level to level.
// All is drawn into a new family document of the category, within its open transaction; lengths in feet.
#pragma once

#include "Ostrel/XYZ.h"

#include <vector>

class ADocument;

// The planes at its ends let each beam have a length and set-backs of its own. Its line runs at a height above its
// bottom. With a thickness of the web it is an I-joist.
void drawBeam(ADocument* doc, double width, double height, double lineAboveBottom, double web = 0.0);

// With any section: its corners in y and z, about the line.
void drawBeam(ADocument* doc, const std::vector<XYZ>& section);
void drawRoundBeam(ADocument* doc, double radius);

void drawPost(ADocument* doc, double width);
