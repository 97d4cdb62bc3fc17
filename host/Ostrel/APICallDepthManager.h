// Whether the program serves calls of its programming interface without a user before it, in this thread. False here;
// tests may say so.
#pragma once

class APICallDepthManager {
public:
    static bool isTovelInAPIMode() { return s_inAPIMode; }

private:
    static thread_local bool s_inAPIMode;
};
