// A curtain grid as it was divided last: where its lines lie, how far the mullions on them reach, and from that the
// size and the frame of each panel and mullion. Beyond the edges of the face, lines and cells are there but have no
// room.
//
// Everything is measured in the frame of the host: X along the face, Z up in it.
#pragma once

#include "Mullara/GridPlace.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Trf.h"

// The lines that cross one direction.
class GridAxis {
    A_RECORD(GridAxis)
public:
    using Line = std::pair<double, int>;  // its distance and its tag

    GridAxis() = default;
    GridAxis(GridDirection::Enum direction, const double (&span)[2])
        : m_direction(direction), m_span(span[0], span[1]) {}
    void addLine(double distance, int tag);

    const std::pair<double, double>& getSpan() const { return m_span; }  // of the face
    int getFirstTag() const { return m_direction == GridDirection::Upright ? GridLineTag::Left : GridLineTag::Bottom; }
    int getLastTag() const { return m_direction == GridDirection::Upright ? GridLineTag::Right : GridLineTag::Top; }
    const Arr<Line>& getLines() const { return m_lines; }  // those that the user drew, ascending
    // The room from a line to the next one, and the tags of the lines where it ends: the border where they lie beyond
    // it. False when there is none, or no such line.
    bool getRoom(int tag, std::pair<double, double>* room, std::pair<int, int>* ends = nullptr) const;
    bool getDistance(int tag, double* distance) const;  // false for lines that do not lie within the face
    bool isEqual(const GridAxis& other) const;

private:
    int m_direction = GridDirection::Upright;  // of the lines
    std::pair<double, double> m_span;
    Arr<Line> m_lines;
};

class CurtainGrid {
    A_RECORD(CurtainGrid)
public:
    using Reach = std::pair<double, double>;  // of a mullion, across its line: negative and positive, from the line on

    CurtainGrid() = default;
    CurtainGrid(const Trf& frame, const double (*spans)[2], GridDirection::Enum through, bool isFlipped,
                bool isReversed);
    GridAxis& getAxisForWrite(int direction) { return m_axes[direction]; }
    void setReach(const GridPlace& mullion, const Reach& reach);

    const Trf& getFrame() const { return m_frame; }
    bool isFlipped() const { return m_isFlipped; }
    const GridAxis& getAxis(int direction) const { return m_axes[direction]; }  // the lines of that direction
    int getThroughDirection() const { return m_through; }                       // of the mullions that others end at

    // All cells, and all pieces of lines that can have a mullion. Those without room are left out, or are not.
    Arr<GridPlace> getPlaces(ElementId hostId, bool withoutRoom) const;
    bool hasLines(const GridPlace& place) const;  // and the mullion may begin where it does

    // A panel's width and height; a mullion's length, and 0. False when there is no room for it.
    bool getSize(const GridPlace& place, double* width, double* height) const;
    // The middle of the panel's lower edge, with Z up; the start of the mullion, with Z along it. X lies in the face.
    bool getPlacement(const GridPlace& place, Trf* placement) const;
    // The tag of the line, or of the border, at that side of the cell which is nearest to the point.
    int getLineNear(const GridPlace& cell, const XYZ& point) const;
    bool isEqual(const CurtainGrid& other) const;

private:
    bool getRoom(const GridPlace& place, std::pair<double, double> (&room)[2]) const;
    Reach getReach(int direction, GridPlace::Lines lines) const;

    Trf m_frame;
    GridAxis m_axes[2];
    int m_through = GridDirection::Upright;
    bool m_isFlipped = false;
    bool m_isReversed = false;                       // the wall runs against X, and panels lie as it does
    kvo::Map<GridPlace::Lines, Reach> m_reaches[2];  // by the direction of the mullion
};
