// An architect's column that stands out of a wall is joined to it, so that the layers of the wall go round it.
#pragma once

class FamilyInstance;

// Once the column has its solid. Others stay as they are.
void joinWallsAfterwards(FamilyInstance* column);
