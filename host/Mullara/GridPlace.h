// Where a panel or a mullion belongs: in a cell of a curtain grid, or on a piece of one of its lines. Lines are known
// by tags, which those of a copied host have too. A cell is known by the lines left of it and below it, and so is a
// piece of a line by the line and the one where it begins. They stay who they are when other lines come and go.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"

#include <utility>

struct GridLineTag {
    enum Enum : int { Left = 0, Bottom = 1, Right = 2, Top = 3, FirstDrawn = 4 };  // the border, then the user's
};

// What runs along a line has its direction; a line itself has the distances of the other one.
struct GridDirection {
    enum Enum : int { Upright = 0, Level = 1 };
};

struct GridPlace {
    A_RECORD(GridPlace)
public:
    enum Kind : int { OnUpright = GridDirection::Upright, OnLevel = GridDirection::Level, Cell = 2 };
    using Lines = std::pair<int, int>;  // the tags of an upright one and a level one

    GridPlace() = default;
    GridPlace(ElementId host, Kind ofWhat, Lines at) : hostId(host), kind(ofWhat), lines(at) {}
    bool isCell() const { return kind == Cell; }
    // Of a mullion: the line on which it lies.
    int getLineTag() const { return kind == OnLevel ? lines.second : lines.first; }
    bool isOnBorder() const { return !isCell() && getLineTag() < GridLineTag::FirstDrawn; }

    ElementId hostId;
    Kind kind = Cell;
    Lines lines = {GridLineTag::Left, GridLineTag::Bottom};
};
