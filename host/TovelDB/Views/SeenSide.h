// The visible part of a round face. It ends where the face turns away from the viewer.
#pragma once

#include "Ostrel/XYZ.h"

#include <vector>

class Cylinder;
class Face;

// The outlines of the visible part, computed from those of the whole face. Empty if nothing is visible.
std::vector<std::vector<XYZ>> getSeenSide(const Face& face, const Cylinder& surface,
                                          const std::vector<std::vector<XYZ>>& outlines, const XYZ& towardsEye);
