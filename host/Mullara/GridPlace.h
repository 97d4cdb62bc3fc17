// The place of a panel or mullion: a cell of a curtain grid, or a segment of one of its lines. Lines are identified by
// tags, which are the same in copies of the host. A cell is identified by the lines on its left and below it, and a
// segment by its line and the one where it starts, so places remain the same when other lines are added or deleted.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"

#include <utility>

struct GridLineTag {
    enum Enum : int { Left = 0, Bottom = 1, Right = 2, Top = 3, FirstDrawn = 4 };  // the border, then the user's lines
};

// Mullions have the direction of their line. The position of a line is a distance along the other direction.
struct GridDirection {
    enum Enum : int { Upright = 0, Level = 1 };
};

struct GridPlace {
    A_RECORD(GridPlace)
public:
    enum Kind : int { OnUpright = GridDirection::Upright, OnLevel = GridDirection::Level, Cell = 2 };
    using Lines = std::pair<int, int>;  // tags of a vertical and a horizontal line

    GridPlace() = default;
    GridPlace(ElementId host, Kind ofWhat, Lines at) : hostId(host), kind(ofWhat), lines(at) {}
    bool isCell() const { return kind == Cell; }
    // For mullions, the line that contains it.
    int getLineTag() const { return kind == OnLevel ? lines.second : lines.first; }
    bool isOnBorder() const { return !isCell() && getLineTag() < GridLineTag::FirstDrawn; }

    ElementId hostId;
    Kind kind = Cell;
    Lines lines = {GridLineTag::Left, GridLineTag::Bottom};
};
