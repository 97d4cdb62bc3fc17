// Keeps the graphics of light sources out of computed outlines. Outlines are only made of solids, so there is nothing
// to exclude.
#pragma once

class ADocument;
class GNode;

class LightFixtureSourceExclusionMgr {
public:
    explicit LightFixtureSourceExclusionMgr(const ADocument*) {}
    bool isExcluded(const GNode*) const { return false; }
};
