// The driving curve of a wall. It can be joined to other walls, and joined ends move to their intersection.
#pragma once

#include "Kernova/Curves/CurveDriver.h"

class WallCurveDriver : public CurveDriver {
    A_CLASS(WallCurveDriver)
public:
    // CurveDriver
    // If an end is dragged along its wall, it leaves its corner and is joined to whatever it now meets.
    Err setLineEnds(Element* element, const XYZ& start, const XYZ& end, bool touch = true) override;
    Err setCurveEndParams(Element* element, double start, double end, bool touch = true) override;
    double getWidth(const Element* element) const override;
    bool getJoinHeights(const Element* element, const Element* other, double (&span)[2]) const override;
    int getAutoJoinPriority(const Element* element, const Element* other) const override;
    bool isJoinedPerPhase() const override { return true; }
    void updateAfterJoinChange(Element* element, int end) override;
    void getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const override;

protected:
    // Existing walls keep their length when a wall of a later phase is joined to them; only their solids are extended
    // to it.
    bool isEndDetermByNbrsImpl(const Element* element, int end, const EndInfo& neighbor) const override;
    void onCurveReplaced(Element* element, const GCurve& former) override;
};
