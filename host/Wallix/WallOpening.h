// An opening that belongs to its wall: it is drawn on the wall's own side, so it moves and turns with the wall.
#pragma once

class Opening;
class VWall;
struct XYZ;

// A rectangle with sides along the wall and upright, between two corners that are given anywhere beside the wall. It
// goes right through. Null for a curved wall and for corners without a rectangle between them.
Opening* createWallOpening(VWall* wall, const XYZ& corner, const XYZ& opposite);
