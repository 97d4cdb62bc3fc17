// Copies of joined walls join what they meet where they are put: alone, with a storey, a row or a group.
#pragma once

class VWall;

// Before a wall is moved. A copy that was made in the place of its original has joined nobody yet, as it would take the
// corner along.
void joinWhenOffOriginal(const VWall& wall);
