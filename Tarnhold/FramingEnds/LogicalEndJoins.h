// While it lives, the joints that getLogicalEndJoins finds are kept, so that work on many members walks each joint once.
// Nothing may change meanwhile. These scopes do not nest.
#pragma once

class BuildBeamJoinsCache {
public:
    BuildBeamJoinsCache();
    ~BuildBeamJoinsCache();
    BuildBeamJoinsCache(const BuildBeamJoinsCache&) = delete;
    BuildBeamJoinsCache& operator=(const BuildBeamJoinsCache&) = delete;
};
