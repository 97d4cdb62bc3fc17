// A room and the walls round it, before a change of these and after it. Where its outline was that of a place between
// them, it can be found again. An edge where no wall is, as towards an open kitchen, bounds the room as one would.
#pragma once

#include "Zonara/WallFaces.h"

#include <map>
#include <utility>
#include <vector>

struct PlanWall {
    WallLine before, now;  // as high as the room; without a curve where it doesn't stand
    bool wasGlass = false, isGlass = false;
};

// Users draw less exactly than walls are moved.
bool areAlike(const CurveLoop& a, const CurveLoop& b, double tolerance = 0.02);
XYZ findPointWithin(const CurveLoop& outline);
bool liesWithin(const CurveLoop& place, const CurveLoop& outline);

class RoomPlan {
public:
    RoomPlan(const CurveLoop& outline, std::vector<PlanWall> walls);
    ~RoomPlan();

    bool wasBetweenWalls() const { return !m_corners.empty(); }
    bool hasOpenEdges() const { return m_hasOpenEdges; }
    // Null when the walls divide it now, or don't enclose it any more.
    const CurveLoop* findOutline() const;
    const CurveLoop* findOutlineAround(const XYZ& point) const;  // as the walls are now
    bool isBetweenWalls(const CurveLoop& outline) const;
    std::vector<const CurveLoop*> findNewPlaces() const;    // that no walls enclosed before
    bool isMovedWithWalls(const CurveLoop& outline) const;  // that which it has now
    bool isLinedAsBefore() const;
    std::vector<const GCurve*> findOpenEdges() const;  // those with walls along less than half of them
    Owner<CurveLoop> makeOutlineWithWalls() const;     // up to their other side
    Owner<CurveLoop> makeOutlineAtFaces() const;       // null where that leaves nothing
    bool isInWalls() const;  // some edges lie within walls that have layers, and others at their faces

private:
    struct Side {
        double length = 0.0, offset = 0.0;  // of the edge off the line of the wall, into the room
    };
    struct Place {
        WallFace face;
        Owner<CurveLoop> outline;  // null when no walls enclose it
    };
    // From the side of one wall to that of the next one, with the way to the step between them.
    struct Step {
        double ahead = 0.0;  // of the end of the first wall
        int wall = -1;       // at whose face it lies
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

    Owner<CurveLoop> m_outline;   // counter-clockwise
    Owner<CurveLoop> m_mirrored;  // too, and null unless its walls have gone through a mirror
    std::vector<PlanWall> m_walls;
    int m_numWalls;  // the others are edges where no wall is
    bool m_hasOpenEdges = false;
    std::map<int, int> m_partOf;                   // ends that are missing now
    std::map<std::pair<int, bool>, Side> m_sides;  // along which the room lies, as seen running against the wall or not
    std::vector<XYZ> m_steps;                      // the middles of edges at the ends of walls
    std::vector<Place> m_placesBefore;
    mutable std::vector<Place> m_placesNow;  // made on demand
    WallFace m_face;                         // as it was
    Corners m_corners;                       // from the side of one wall to that of the next one
};
