// While copies go to their place, and while a bent wall takes along what hangs on it, instances may leave their face
// and lean away from it: they find their place there afterwards. Otherwise a message says that it can't be
// done.
#pragma once

class FreePlacementScope {
public:
    FreePlacementScope();
    ~FreePlacementScope();
    FreePlacementScope(const FreePlacementScope&) = delete;
    FreePlacementScope& operator=(const FreePlacementScope&) = delete;

    static bool isOpen();
};
