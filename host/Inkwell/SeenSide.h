// The visible part of a round face. It ends where the face turns away from the viewer.
#pragma once

#include "Formex/FaceTriangles.h"

class Cylinder;
class Face;

// The outlines of the visible part, computed from those of the whole face. Empty if nothing is visible.
std::vector<std::vector<XYZ>> getSeenSide(const Face& face, const Cylinder& surface,
                                          const std::vector<std::vector<XYZ>>& outlines, const XYZ& towardsEye);

// The visible parts of any other round surface, such as that of a ball, with the corners of their triangles.
struct SeenPart {
    std::vector<std::vector<XYZ>> outlines;
    std::vector<XYZ> corners;
};
std::vector<SeenPart> getSeenParts(const std::vector<Triangle>& surface, const XYZ& towardsEye);
