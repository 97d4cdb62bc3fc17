// The current layout of a curtain grid: the positions of its lines and the widths of their mullions, which determine
// the size and frame of each panel and mullion. Lines and cells beyond the edges of the face still exist, but have no
// room.
//
// All values are measured in the frame of the host, with X along the face and Z up.
#pragma once

#include "Mullara/GridPlace.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Trf.h"

// The lines of one direction.
class GridAxis {
    A_RECORD(GridAxis)
public:
    using Line = std::pair<double, int>;  // distance and tag

    GridAxis() = default;
    GridAxis(GridDirection::Enum direction, const double (&span)[2])
        : m_direction(direction), m_span(span[0], span[1]) {}
    void addLine(double distance, int tag);

    const std::pair<double, double>& getSpan() const { return m_span; }  // extent of the face
    int getFirstTag() const { return m_direction == GridDirection::Upright ? GridLineTag::Left : GridLineTag::Bottom; }
    int getLastTag() const { return m_direction == GridDirection::Upright ? GridLineTag::Right : GridLineTag::Top; }
    const Arr<Line>& getLines() const { return m_lines; }  // drawn by the user, in ascending order
    // The distance from a line to the next one, and the tags of the lines at both ends; lines beyond the border are
    // replaced with it. False if there is no room, or no such line.
    bool getRoom(int tag, std::pair<double, double>* room, std::pair<int, int>* ends = nullptr) const;
    bool getDistance(int tag, double* distance) const;  // false for lines outside the face
    bool isEqual(const GridAxis& other) const;

private:
    int m_direction = GridDirection::Upright;  // direction of the lines
    std::pair<double, double> m_span;
    Arr<Line> m_lines;
};

class CurtainGrid {
    A_RECORD(CurtainGrid)
public:
    using Reach = std::pair<double, double>;  // extent of a mullion on the negative and positive side of its line

    CurtainGrid() = default;
    CurtainGrid(const Trf& frame, const double (*spans)[2], GridDirection::Enum through, bool isFlipped,
                bool isReversed);
    GridAxis& getAxisForWrite(int direction) { return m_axes[direction]; }
    void setReach(const GridPlace& mullion, const Reach& reach);

    const Trf& getFrame() const { return m_frame; }
    bool isFlipped() const { return m_isFlipped; }
    const GridAxis& getAxis(int direction) const { return m_axes[direction]; }  // lines of this direction
    int getThroughDirection() const { return m_through; }                       // direction of the continuous mullions

    // All cells, and all line segments that can have a mullion. `withoutRoom` includes those without room.
    Arr<GridPlace> getPlaces(ElementId hostId, bool withoutRoom) const;
    bool hasLines(const GridPlace& place) const;  // and whether a mullion may start there

    // The width and height of a panel, or the length of a mullion and 0. False if there is no room.
    bool getSize(const GridPlace& place, double* width, double* height) const;
    // The middle of a panel's bottom edge with Z up, or the start of a mullion with Z along it. X is in the plane of
    // the face.
    bool getPlacement(const GridPlace& place, Trf* placement) const;
    // The tag of the line or border on the side of the cell that is closest to the point.
    int getLineNear(const GridPlace& cell, const XYZ& point) const;
    bool isEqual(const CurtainGrid& other) const;

private:
    bool getRoom(const GridPlace& place, std::pair<double, double> (&room)[2]) const;
    Reach getReach(int direction, GridPlace::Lines lines) const;

    Trf m_frame;
    GridAxis m_axes[2];
    int m_through = GridDirection::Upright;
    bool m_isFlipped = false;
    bool m_isReversed = false;  // the wall runs against X, and the panels are oriented like the wall
    kvo::Map<GridPlace::Lines, Reach> m_reaches[2];  // by direction of the mullion
};
