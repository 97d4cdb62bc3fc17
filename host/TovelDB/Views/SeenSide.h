// What is seen of a round face from one side. It ends where the face turns away from the eye, between its edges.
#pragma once

#include "Ostrel/XYZ.h"

#include <vector>

class Cylinder;
class Face;

// The closed outlines of a part of the face, from those of all of it. Empty when no part of it looks at the eye.
std::vector<std::vector<XYZ>> getSeenSide(const Face& face, const Cylinder& surface,
                                          const std::vector<std::vector<XYZ>>& outlines, const XYZ& towardsEye);
