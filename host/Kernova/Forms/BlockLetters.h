// Letters made of straight bars, as on a display: solids of them never touch or overlap.
#pragma once
#include "Ostrel/Owner.h"

class AString;
class CurveLoop;

// The outlines of a text whose first line stands on the X axis, from the origin to the right; the next lines are below.
// Letters are `height` high. Small letters look like capitals; what has no letter shows as a box.
OwnerArr<CurveLoop> makeLetterOutlines(const AString& text, double height);
