// A function that looks at the changes of a transaction at its end, before anything follows them. What must not stand
// it reports as an error.
#pragma once

class ADocument;

class RegisterCommitCheck {
public:
    using Check = void (*)(ADocument* doc);
    explicit RegisterCommitCheck(Check check);
    ~RegisterCommitCheck();
    RegisterCommitCheck(const RegisterCommitCheck&) = delete;
    RegisterCommitCheck& operator=(const RegisterCommitCheck&) = delete;

    static void callAll(ADocument* doc);

private:
    Check m_check;
};
