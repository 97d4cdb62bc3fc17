// What a question to the user answers.
#pragma once

struct UserAnswer {
    enum Enum : int {
        Cancel = 2,  // cancel
        Yes = 6,     // yes
        No = 7,      // no
    };
};
