// What walls enclose, as seen from above. They make a net: where one meets another they are divided, and each place
// between them has stretches of walls all round it.
#pragma once

#include "Ostrel/Owner.h"
#include "Pictal/GCurve.h"

#include <functional>
#include <vector>

class CurveLoop;

struct WallLine {
    Owner<GCurve> curve;  // a line or an arc, as high as all others; null for a wall that isn't there
    double width = 0.0;
    bool isLining = false;  // a free end of it meets the wall that it stands against
};

struct WallStretch {
    int wall;
    bool isReversed;    // it runs against the wall
    double start, end;  // raw parameters of the wall
};
// The place lies on the left. What is around all walls runs clockwise.
using WallFace = std::vector<WallStretch>;
std::vector<WallFace> findWallFaces(const std::vector<WallLine>& walls);

// Without walls that end within the place, except for those that are to be kept.
WallFace withoutDeadEnds(const WallFace& face, const std::function<bool(int wall)>& isKept);

// The edge along each stretch lies off the line of the wall, into the place. Where one wall ends beside the next there
// is a step, at its end or ahead of that. Null when no area is left, as around all.
using GetEdgeOffset = std::function<double(int wall, bool isReversed)>;
using GetStepAhead = std::function<double(const WallStretch& before, const WallStretch& after)>;
Owner<CurveLoop> makeFaceOutline(const WallFace& face, const std::vector<WallLine>& walls,
                                 const GetEdgeOffset& getOffset, const GetStepAhead& getAhead = {});

// Where the end of a wall meets another one: at its start or end (0, 1), on its way (2), or not (-1).
int findWallMeeting(const WallLine& wall, int end, const WallLine& other, double* param = nullptr,
                    double* distance = nullptr);
