// Decides which element is cut where walls and concrete members meet, so that no volume counts twice.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"

class ADocument;
class Element;

// True for walls, and for framing of the same material that is cleaned up like concrete, if both exist at the same
// time.
bool mayShareSolid(const Element* a, const Element* b);
// The later element is cut by the earlier one, but walls and members that run past the joint are never cut. Swaps the
// two if necessary. False if neither is cut.
bool findCutElement(const ADocument* doc, EndInfo* cut, EndInfo* cutter);

bool areCut(const Element* a, const Element* b);  // either one by the other
bool addCut(Element* cut, Element* cutter);       // false if it existed already
bool turnCut(Element* cut, Element* cutter);      // reverses an existing cut; false if `cutter` wasn't cut by `cut`
