// A function that looks at the changes of a transaction once, when all else has followed them. It may let elements
// follow others to which nothing ties them.
#pragma once

#include "Ostrel/Registered.h"

class ADocument;

class RegisterSettledCheck : public Registered<RegisterSettledCheck> {
public:
    // Members of a group can't follow each other later. What changes them is also called when one has been modified,
    // before the others of its type follow, and must allow for being called again.
    enum class Changes { Nothing, AlsoMembers };
    // The last ones look at the shapes of what has followed the first ones.
    enum class Turn { First, Last };

    using Check = void (*)(ADocument* doc);
    RegisterSettledCheck(Check check, Changes changes, Turn turn = Turn::First)
        : m_check(check), m_changes(changes), m_turn(turn) {}

    static void callAll(ADocument* doc, Turn turn);
    static void callThoseThatChangeMembers(ADocument* doc, Turn turn);

private:
    void call(ADocument* doc) const;

    Check m_check;
    Changes m_changes;
    Turn m_turn;
};
