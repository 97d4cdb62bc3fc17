// Beams that meet at a corner follow each other when somebody moves one of them. Those that a floor of joists or a row
// lays elsewhere have not been moved by anybody: they leave the corner alone.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"

class ADocument;

// The line of the member has been laid, or will be, from its former place to another one. The ends of others that it
// met at its own part from it unless they lie there as well, and are joined again to what they meet. False: there are
// none.
bool leaveEndsBehind(ADocument* doc, ElementId memberId, const XYZ (&before)[2], const XYZ (&now)[2],
                     const kvo::Closure1<ElementId, bool>& goesAlong);
