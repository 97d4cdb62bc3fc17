// Answers to a question to the user.
#pragma once

struct UserAnswer {
    enum Enum : int {
        Cancel = 2,
        Yes = 6,
        No = 7,
    };
};
