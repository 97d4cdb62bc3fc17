// Beams that meet at a corner follow each other when a user moves one of them. If a beam system or a row moves its
// beams, other beams at the corner must stay where they are.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"

class ADocument;

// The member's line moves from `before` to `now`. Ends that met it at the old position are unjoined, unless they are at
// the new one as well, and are then joined again to whatever they meet. Returns false if there were none.
bool detachRemainingEnds(ADocument* doc, ElementId memberId, const XYZ (&before)[2], const XYZ (&now)[2],
                         const kvo::Closure1<ElementId, bool>& isMovedToo);
