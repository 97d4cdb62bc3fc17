// An opening that belongs to its wall. It is drawn on the wall's side, so it moves and rotates with the wall.
#pragma once

class Opening;
class VWall;
struct XYZ;

// Creates a rectangular opening through the whole wall, with horizontal and vertical sides. The two corners needn't be
// on the wall. Null for curved walls, or if the corners don't define a rectangle.
Opening* createWallOpening(VWall* wall, const XYZ& corner, const XYZ& opposite);
