// Tests whether ConcreteJoinGSteps can clean up a joint.
#pragma once

class ADocument;
class CDJoinInfo;

// Requires horizontal beams at the same height with straight-sided sections. A section may consist of one or two pieces
// on top of each other, each with a horizontal top and bottom and two sides.
bool isConcreteJoinSupported(const ADocument* doc, const CDJoinInfo& join);
