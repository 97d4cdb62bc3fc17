// Gives every level of a cut one of the target, in the same order and as near as can be, so that copies keep their
// arrangement over several storeys.
#pragma once

#include "Copying/LevelMatching.h"

class ParentMappingForPaste;

struct LevelMappingMode {
    enum Enum : unsigned {
        CreateMissing = 1,   // levels without match are made
        SameDocument = 2,    // in which the cut was made
        AnchorToLowest = 4,  // the lowest level of the cut comes to lie on the lowest of the target
    };
};

// The levels of the cut lie higher by the shift in the target; the one at the reference elevation must be there
// exactly. Fills in the mapped levels. When all levels of the cut are still there and nothing is shifted, they stand
// for themselves, and the flag says so. Err_Cancelled when there is no match and none may be made; the user gets a
// message.
Err mapLevelsOfCut(ADocument* source, ADocument* destination, unsigned mode, double shift, double reference,
                   LevelCutLevelInfoSet* levels, bool* areKept);
Err addLevelMappings(const kvo::Set<ElementId>& parents, const LevelCutLevelInfoSet& levels,
                     ParentMappingForPaste* mapping);
