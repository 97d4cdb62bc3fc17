// Registers a function that checks the changes of a transaction once everything else has adapted to them. It may move
// elements that follow others without being attached to them.
#pragma once

#include "Ostrel/Registered.h"

class ADocument;

class RegisterSettledCheck : public Registered<RegisterSettledCheck> {
public:
    // Functions that change group members must do so before the other groups of the type are updated, so they are also
    // called when a group was modified. They may therefore be called repeatedly.
    enum class Changes { Nothing, AlsoMembers };
    // Functions with Last see the final geometry of what those with First have changed.
    enum class Turn { First, Last };

    using Check = void (*)(ADocument* doc);
    RegisterSettledCheck(Check check, Changes changes, Turn turn = Turn::First)
        : m_check(check), m_changes(changes), m_turn(turn) {}

    static void callAll(ADocument* doc, Turn turn);
    static void callMemberChecks(ADocument* doc, Turn turn);

private:
    void call(ADocument* doc) const;

    Check m_check;
    Changes m_changes;
    Turn m_turn;
};
