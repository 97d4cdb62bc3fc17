// Joins copies of joined walls to whatever they meet at their new position, whether they were copied alone or with a
// storey, row or group.
#pragma once

class VWall;

// Call this before a wall is moved. A copy that is still at the position of its original must not be joined yet, or it
// would drag the corner along.
void joinMovedCopy(const VWall& wall);
