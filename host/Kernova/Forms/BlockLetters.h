// Letters composed of straight bars, as on a segment display. Their solids never touch or overlap.
#pragma once
#include "Ostrel/Owner.h"

class AString;
class CurveLoop;

// The outlines of a text. The baseline of the first line is the X axis, starting at the origin; further lines are below
// it. Letters are `height` high. Lower-case letters look like capitals, and unsupported characters become boxes.
OwnerArr<CurveLoop> makeLetterOutlines(const AString& text, double height);
