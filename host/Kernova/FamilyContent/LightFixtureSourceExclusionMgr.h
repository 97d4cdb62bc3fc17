// Keeps the graphics of light sources out of computed outlines. Solids alone make outlines, so it excludes nothing.
#pragma once

class ADocument;
class GNode;

class LightFixtureSourceExclusionMgr {
public:
    explicit LightFixtureSourceExclusionMgr(const ADocument*) {}
    bool isExcluded(const GNode*) const { return false; }
};
