// Whether this thread is serving a call from the programming interface, without user interaction. Always false here,
// unless a test sets it.
#pragma once

class APICallDepthManager {
public:
    static bool isTovelInAPIMode() { return s_inAPIMode; }

private:
    static thread_local bool s_inAPIMode;
};
