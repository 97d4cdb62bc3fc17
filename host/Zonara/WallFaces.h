// The areas enclosed by walls, in plan. The walls form a network: each is divided where it meets others, and each
// enclosed area is surrounded by wall segments.
#pragma once

#include "Ostrel/Owner.h"
#include "Pictal/GCurve.h"

#include <functional>
#include <vector>

class CurveLoop;

struct WallLine {
    Owner<GCurve> curve;  // a line or arc at a common height; null if the wall doesn't exist
    double width = 0.0;
    bool isLining = false;  // one of its free ends meets the wall that it is placed against
};

struct WallStretch {
    int wall;
    bool isReversed;    // opposite to the direction of the wall
    double start, end;  // raw parameters on the curve of the wall
};
// The enclosed area is on the left. The outer boundary of all walls runs clockwise.
using WallFace = std::vector<WallStretch>;
std::vector<WallFace> findWallFaces(const std::vector<WallLine>& walls);

// Removes walls that end inside the area, except those to be kept.
WallFace withoutDeadEnds(const WallFace& face, const std::function<bool(int wall)>& isKept);

// Each edge is parallel to the location line of its wall, offset into the area. If a wall ends beside the next one,
// there is a step, either at its end or at a distance from it. Null if there is no area, as for the outer boundary.
using GetEdgeOffset = std::function<double(int wall, bool isReversed)>;
using GetStepAhead = std::function<double(const WallStretch& before, const WallStretch& after)>;
Owner<CurveLoop> makeFaceOutline(const WallFace& face, const std::vector<WallLine>& walls,
                                 const GetEdgeOffset& getOffset, const GetStepAhead& getAhead = {});

// Where the end of a wall meets another one: at its start (0), at its end (1), between them (2), or not at all (-1).
int findWallMeeting(const WallLine& wall, int end, const WallLine& other, double* param = nullptr,
                    double* distance = nullptr);
