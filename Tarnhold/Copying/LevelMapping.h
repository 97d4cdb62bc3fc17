// Assigns a level of the target to every level of a cut, in the same order and as close as possible, so that copies
// keep their arrangement over several storeys.
#pragma once

#include "Copying/LevelMatching.h"

class ParentMappingForPaste;

struct LevelMappingMode {
    enum Enum : unsigned {
        CreateMissing = 1,   // create levels without a match
        SameDocument = 2,    // the target is the document of the cut
        AnchorToLowest = 4,  // map the lowest level of the cut to the lowest of the target
    };
};

// Finds the mapped levels, after raising those of the cut by `shift`; the one at the reference elevation must match
// exactly. If all levels of the cut still exist and there is no shift, they are mapped to themselves and `areKept` is
// set. Err_Cancelled, with a message to the user, if a level has no match and may not be created.
Err mapLevelsOfCut(ADocument* source, ADocument* destination, unsigned mode, double shift, double reference,
                   LevelCutLevelInfoSet* levels, bool* areKept);
Err addLevelMappings(const kvo::Set<ElementId>& parents, const LevelCutLevelInfoSet& levels,
                     ParentMappingForPaste* mapping);
