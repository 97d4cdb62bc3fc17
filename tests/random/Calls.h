// Random series of calls in a building with a little of everything. There are no formulas: the building must be the
// same whether all calls share a transaction or each has its own, and whether or not others are made in between and
// rolled back.
#pragma once

#include "Site.h"

#include <functional>
#include <set>

struct Call {
    std::string name;
    std::function<Err(Site&)> make;  // Err_NotApplicable if it doesn't fit what has been drawn
};

// Something that a single call draws, before the series or as a part of it.
struct Thing {
    enum Kind { Wall, Insert, Slab, Component, Member, Pipe, GridLine, Room, Tag, Other, Row, Group };
    std::string name;
    Kind kind = Other;
    std::set<std::string> needs;  // earlier things
    std::function<const Element*(Site&)> draw;
};

// Calls_Things.cpp
// A building with levels, families and types, but without things. Trials run in processes of their own, so each of them
// may draw in it.
Site& getEmptyBuilding();
const std::vector<Thing>& getThings();

// Calls_Changes.cpp
// What a series can change: the things, and whatever its earlier calls have made of them.
struct Target {
    std::string name;
    Thing::Kind kind;
};
// Adds what the call makes, such as a copy, to the targets.
Call rollCall(Dice* dice, std::vector<Target>* targets);
