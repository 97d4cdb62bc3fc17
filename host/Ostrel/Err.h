// Result codes. Operations answer 0 for success; other numbers pass through as they are.
#pragma once

enum Err : int {
    Err_Success = 0,
    Err_Failure = 1,
    Err_InvalidInput = 5,
};
