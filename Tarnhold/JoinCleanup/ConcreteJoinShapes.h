// Which members a ConcreteJoinGStep can clean up.
#pragma once

class ADocument;
class CDJoinInfo;

// Whether all beams of a joint are level, lie at one height, and have a section of straight sides that is one or two
// pieces on top of each other, each with a level top and bottom and two sides between.
bool isConcreteJoinSupported(const ADocument* doc, const CDJoinInfo& join);
