// Which one is cut where walls and concrete members meet: nothing is to be there twice.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"

class ADocument;
class Element;

// Walls, and framing of one material that is cleaned up like concrete, where both stand at some time.
bool mayShareSolid(const Element* a, const Element* b);
// The one that comes later is cut by the earlier one; but walls, and members that go on, are cut by nobody. Exchanges
// both if need be. False: neither is cut.
bool findWhoIsCut(const ADocument* doc, EndInfo* cut, EndInfo* cutter);

bool areCut(const Element* a, const Element* b);  // either by the other
bool addCut(Element* cut, Element* cutter);       // false: it was there
bool turnCut(Element* cut, Element* cutter);      // true when the cutter was cut by the other until now
