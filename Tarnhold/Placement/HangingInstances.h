// Signs, lamps and ledges that are attached to nothing because their wall or ceiling was deleted or they were placed
// freely above their level, and in-place families that have left all their hosts or have planes of their own. They move
// up and down with their storey.
#pragma once

class FamilyInstance;

bool isUnattached(const FamilyInstance& instance);
