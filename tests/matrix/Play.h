// Plays scenes: each trial in a process of its own, so that none leaves a trace, not even one that dies.
#pragma once

#include "Ways.h"

enum class Result : char {
    Fine = '.',
    Told = 't',     // something else, but with a warning
    Refused = 'r',  // with the reason
    Wrong = 'X',    // without a warning
    NotApplicable = '-',
    Unknown = ' ',  // not tried
};

// What is done to a scene and checked against plain geometry, optionally after another operation.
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

// The steps are chosen after the scene has been drawn.
std::vector<Outcome> play(const Kind& kind, const std::function<std::vector<Step>(const Scene&)>& choose,
                          bool isShown = false);
