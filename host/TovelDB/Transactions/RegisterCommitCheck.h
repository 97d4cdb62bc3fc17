// A function that looks at the changes of a transaction at its end, before anything follows them. What must not stay
// it reports as an error.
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
