// The lines, panels and mullions that divide a face. There are no objects of the class here.
#pragma once

#include "Ostrel/ElementId.h"

class CurtainGrid {
public:
    ElementId getGridLineIdForGridLineTag(int /*gridLine*/) const { return ElementId(); }
    // Unlocked ones keep their type when the host's changes.
    bool isMullionUnlocked(int /*gridLine*/) const { return false; }
    bool isPanelUnlocked(ElementId /*panel*/) const { return false; }
    void lockPanel(bool /*lock*/, ElementId /*panel*/) {}
    void lockMullion(bool /*lock*/, int /*gridLine*/) {}
};
