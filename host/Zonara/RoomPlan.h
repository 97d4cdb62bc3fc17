// A room and its walls, before and after a change. If the outline was that of an area enclosed by walls, the new one
// can be determined. An edge without a wall, for instance at an open kitchen, is treated like a wall.
#pragma once

#include "Zonara/WallFaces.h"

#include <map>
#include <utility>
#include <vector>

struct PlanWall {
    WallLine before, now;  // at the height of the room; without a curve while the wall isn't there
    bool wasGlass = false, isGlass = false;
};

// The tolerance is large, because users draw less accurately than walls are moved.
bool areAlike(const CurveLoop& a, const CurveLoop& b, double tolerance = 0.02);
XYZ findPointWithin(const CurveLoop& outline);
bool liesWithin(const CurveLoop& place, const CurveLoop& outline);

class RoomPlan {
public:
    RoomPlan(const CurveLoop& outline, std::vector<PlanWall> walls);
    ~RoomPlan();

    bool wasBetweenWalls() const { return !m_corners.empty(); }
    bool hasOpenEdges() const { return m_hasOpenEdges; }
    // Null if the walls now divide the room, or no longer enclose it.
    const CurveLoop* findOutline() const;
    const CurveLoop* findOutlineAround(const XYZ& point) const;  // for the current walls
    bool isBetweenWalls(const CurveLoop& outline) const;
    std::vector<const CurveLoop*> findNewPlaces() const;    // that were not enclosed before
    bool isMovedWithWalls(const CurveLoop& outline) const;  // the current outline
    bool isLinedAsBefore() const;
    std::vector<const GCurve*> findOpenEdges() const;  // with walls along less than half their length
    Owner<CurveLoop> makeOutlineWithWalls() const;     // up to the far side of the walls
    Owner<CurveLoop> makeOutlineAtFaces() const;       // null if nothing remains
    bool isInWalls() const;                            // some edges are inside walls with layers, others at their faces

private:
    struct Side {
        double length = 0.0, offset = 0.0;  // offset of the edge from the wall's location line, into the room
    };
    struct Place {
        WallFace face;
        Owner<CurveLoop> outline;  // null if it isn't enclosed by walls
    };
    // The transition between the sides of two adjacent walls, which may have a step.
    struct Step {
        double ahead = 0.0;  // distance from the end of the first wall
        int wall = -1;       // the wall whose face contains the step
    };
    using Corners = std::map<std::pair<int, int>, Step>;

    void followMirror();
    bool findOwnPlace();
    void leaveOutWallsWithin();
    void readEdge(const GCurve& edge);
    void addOpenEdge(const GCurve& edge, double start, double end, int beside);
    void addMissingEnd(int wall, int end);
    XYZ findEndNow(const WallLine& line, int end, const GCurve& now) const;
    bool isAtWall(const XYZ& point) const;
    double getOffset(int wall, bool isReversed) const;
    double getOffsetNow(int wall, bool isReversed) const;
    Step findStep(const WallStretch& stretch) const;
    double getAheadNow(const Step& step) const;
    std::pair<int, int> getCorner(const WallStretch& before, const WallStretch& after) const;
    WallFace reduce(const WallFace& face) const;
    std::vector<Place> findPlaces(WallLine PlanWall::*time) const;
    const std::vector<Place>& getPlacesNow() const;
    Corners findCorners(const WallFace& face) const;
    bool keepsCorner(const WallFace& face) const;  // one of the room's corners before the change

    Owner<CurveLoop> m_outline;   // counter-clockwise
    Owner<CurveLoop> m_mirrored;  // counter-clockwise; null unless the walls were mirrored
    std::vector<PlanWall> m_walls;
    int m_numWalls;  // the others are edges without a wall
    bool m_hasOpenEdges = false;
    std::map<int, int> m_partOf;                   // ends that are missing now
    std::map<std::pair<int, bool>, Side> m_sides;  // walls along the room, by index and whether they run backwards
    std::vector<XYZ> m_steps;                      // midpoints of edges at the ends of walls
    std::vector<Place> m_placesBefore;
    mutable std::vector<Place> m_placesNow;  // created on demand
    WallFace m_face;                         // before the change
    Corners m_corners;                       // between the sides of adjacent walls
};
