// Runs the trials on a scene. Each has its own process, so that it can't affect the others, even if it crashes.
#pragma once

#include "Ways.h"

enum class Result : char {
    Fine = '.',
    Told = 't',     // a different result, with a warning about each element
    Refused = 'r',  // with a reason
    Wrong = 'X',    // a different result without a warning
    NotApplicable = '-',
    Unknown = ' ',  // not tried
};

// An operation on a scene, optionally after another one. The result is checked against plain geometry.
struct Step {
    const Way* way = nullptr;
    const Way* first = nullptr;
    std::string getName() const { return first ? first->name + ", then " + way->name : way->name; }
};

struct Outcome {
    Step step;
    Result result = Result::Wrong;
    std::vector<std::string> lines{};  // details
};

// `choose` is called after the scene has been drawn.
std::vector<Outcome> play(const Kind& kind, const std::function<std::vector<Step>(const Scene&)>& choose,
                          bool isShown = false);
