// Registers a function that checks the changes of a transaction at its end, before anything adapts to them. It reports
// invalid changes as errors.
#pragma once

#include "Ostrel/Registered.h"

class ADocument;

class RegisterCommitCheck : public Registered<RegisterCommitCheck> {
public:
    using Check = void (*)(ADocument* doc);
    explicit RegisterCommitCheck(Check check) : m_check(check) {}

    static void callAll(ADocument* doc);

private:
    Check m_check;
};
