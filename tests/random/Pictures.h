// What random pictures show: solid things, which may cross each other, and pipes, which are drawn as lines.
#pragma once

#include "PicturesBody.h"
#include "Site.h"

struct DrawnThing {
    std::string name;
    Body body{};
    bool isCut = true;          // by plans and sections; others are shown whole
    bool isShownAbove = false;  // by plans, if it begins just above their cut
    std::vector<XYZ> ends{};    // of a pipe, which has no body
    std::function<Element*(Site&)> draw{};

    bool isPipe() const { return !ends.empty(); }
};

// Pictures_Things.cpp
DrawnThing rollThing(Dice* dice, const std::string& number);
