// A random building as its formulas see it: the lines of its walls in plan, and the size and position of everything
// else. They determine all corners, areas and volumes, whatever was changed to get there.
#pragma once

#include "Findings.h"

#include <map>
#include <set>
#include <string>
#include <vector>

struct House {
    // What the end of a wall meets: an end of another wall, with which it forms a corner, or its side.
    struct Join {
        static constexpr int kSide = -1;
        int wall = -1;  // none for a free end
        int end = kSide;
    };
    struct Wall {
        XYZ ends[2];  // of its centre line
        Join joins[2];
        int type = 0;
        bool isMirrored = false;  // its outside is then to the right of its line

        XYZ getDirection() const { return (ends[1] - ends[0]).unit(); }
        XYZ getOutside() const;
        // From the axes of the wall, which are along its line and outwards.
        XYZ map(const XYZ& way) const { return way.x * getDirection() + way.y * getOutside() + XYZ(0, 0, way.z); }
    };
    enum Insert { Door, Window, Hole };
    struct Opening {
        Insert kind = Hole;
        int wall = 0;
        XYZ at;        // in plan, on the centre line of its wall
        int type = 0;  // of a door or window
        double width = 0, height = 0, sill = 0;
    };
    struct Slab {
        std::vector<XYZ> corners;
        std::vector<XYZ> hole{};  // may be empty
        double height = 0;        // of its underside above the level, or of the top side of a floor
        bool isFloor = false;
    };
    // The walls around it, in order.
    using Room = std::vector<int>;
    struct Column {
        static constexpr double kWidth = 1;
        XYZ at, along;  // its sides are parallel and perpendicular to this direction
    };
    // A curved wall with a window, and a straight garden wall at its end.
    struct Bow {
        XYZ centre, way, side;  // its angles begin at `way` and run towards `side`
        double radius = 0, ends[2] = {0, 0}, window = 0;
        int type = 0;
        Wall garden;

        XYZ getWay(double angle) const;  // from the centre
        double findAngle(const XYZ& point) const;
        XYZ getEnd(int end) const { return centre + radius * getWay(ends[end]); }
    };
    // What is copied and moved as a whole. The first one is drawn, all others are copies, next to it or on other
    // levels.
    struct Wing {
        int level = 0;
        std::string group;  // the name of its group type; empty if it isn't grouped
        double height = 0;  // of its walls
        bool isMirrored = false;
        std::vector<Wall> walls;
        std::map<std::string, Opening> openings;
        std::map<std::string, Slab> slabs;
        std::map<std::string, Room> rooms;
        std::map<std::string, Column> columns;
        Bow bow;
        // Elements that were deleted or are yet to be drawn. The latter already move with the walls around them.
        std::set<std::string> missing, later;

        bool has(const std::string& name) const { return !missing.contains(name); }
        bool hasWall(int wall) const;
        // Lets walls end where they meet the lines of others.
        void settleWalls();
        void transform(const Trf& trf);
    };
    struct GridLine {
        XYZ ends[2];
    };

    std::vector<double> levels;     // elevations
    std::vector<double> wallTypes;  // thicknesses
    static constexpr double kInsertWidths[] = {3, 4};
    double insertWidths[2][2] = {{3, 4}, {3, 4}};  // of the types of doors and windows
    double slabThickness = 0;
    std::map<std::string, Wing> wings;
    std::map<std::string, GridLine> grid;

    double getThickness(const Wing& wing, int wall) const { return wallTypes[wing.walls[wall].type]; }
    double getElevation(const Wing& wing) const { return levels[wing.level]; }
    // The corners of a wall in plan.
    std::vector<XYZ> findOutline(const Wing& wing, int wall) const;
    // Those of a room, along the faces of its walls.
    std::vector<XYZ> findOutline(const Wing& wing, const Room& room) const;
    std::vector<XYZ> findOutline(const Column& column) const;
};

std::string nameOfWall(int wall);
// The intersection of two lines in plan, each given by a point and its direction.
XYZ findCrossing(const XYZ& a, const XYZ& alongA, const XYZ& b, const XYZ& alongB);
double findDistance(const XYZ& point, const House::Wall& wall);  // from its centre line
double findArea(const std::vector<XYZ>& corners);
// The part of a polygon within a convex one.
std::vector<XYZ> clip(std::vector<XYZ> corners, const std::vector<XYZ>& within);
// The corners of an upright prism.
Corners makePrism(const std::vector<XYZ>& outline, double bottom, double top);
