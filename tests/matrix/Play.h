// Plays scenes: each trial in a process of its own, so that none leaves a trace, not even one that dies.
#pragma once

#include "Ways.h"

enum class Result : char {
    Fine = '.',
    Told = 't',     // something else, but with a warning
    Refused = 'r',  // with the reason
    Wrong = 'X',    // without a warning
};

// What is done to a scene, and held against geometry. Another way may have been gone before.
struct Step {
    const Way* way = nullptr;
    const Way* first = nullptr;
    std::string getName() const { return first ? first->name + ", then " + way->name : way->name; }
};

struct Outcome {
    Step step;
    Result result = Result::Wrong;
    std::vector<std::string> lines;  // what there is to say
};

// The choice is made when the scene has been drawn. Steps whose way does not fit it have no outcome.
std::vector<Outcome> play(const Kind& kind, const std::function<std::vector<Step>(const Scene&)>& choose,
                          bool isShown = false);
