// The extent of a beam's or brace's section. Unlike the box of its type, it excludes what is only at certain points
// along the member, such as end plates.
#pragma once

class FamilySymbol;
class Outline;

// In the coordinates of the type. Along the member, the box is as long as the type. False if the type is empty.
bool getSectionBox(const FamilySymbol& type, Outline* box);
