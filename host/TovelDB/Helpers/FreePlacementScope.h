// Temporarily allows instances to leave their face or lean away from it, while copies are moved into position or a bent
// wall moves its attached elements. They find their place afterwards. Normally, such moves are refused with a message.
#pragma once

class FreePlacementScope {
public:
    FreePlacementScope();
    ~FreePlacementScope();
    FreePlacementScope(const FreePlacementScope&) = delete;
    FreePlacementScope& operator=(const FreePlacementScope&) = delete;

    static bool isOpen();
};

// Open while twins are moved from their originals to their own position. Walls keep their corners there, because their
// neighbours are already in place.
class TwinPlacementScope {
public:
    TwinPlacementScope();
    ~TwinPlacementScope();
    TwinPlacementScope(const TwinPlacementScope&) = delete;
    TwinPlacementScope& operator=(const TwinPlacementScope&) = delete;

    static bool isOpen();
};
