// Two changes give the same building in one transaction as in two. This also holds for a change to what the same
// transaction has drawn. A new change gets its row in Together.cpp.
#pragma once

#include "Play.h"

struct Change {
    std::string name;
    std::function<bool(Scene&, const Start&)> work;  // false if it was refused or does not apply
    bool isOrdinary = true;                          // false for the ways of the matrix
};
// The changes that programs often make, followed by the ways of the matrix.
const std::vector<Change>& getChanges();

struct ChangePair {
    const Change* first = nullptr;  // null if the elements are drawn instead
    const Change* second = nullptr;
    std::string getName() const { return (first ? first->name : "drawn") + ", then " + second->name; }
};
struct Comparison {
    int numCompared = 0;             // pairs that were accepted in two transactions
    std::vector<std::string> lines;  // one for each difference
};
Comparison playTogether(const Kind& kind, const std::vector<ChangePair>& pairs);
