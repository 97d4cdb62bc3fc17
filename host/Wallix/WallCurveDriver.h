// The driving curve of a wall: it joins other walls, and its joined ends go where they meet.
#pragma once

#include "Kernova/Curves/CurveDriver.h"

class WallCurveDriver : public CurveDriver {
    A_CLASS(WallCurveDriver)
public:
    // CurveDriver
    // An end that is pulled along its wall leaves its corner, and joins what it meets now.
    Err setLineEnds(Element* element, const XYZ& start, const XYZ& end, bool touch = true) override;
    Err setCurveEndParams(Element* element, double start, double end, bool touch = true) override;
    double getWidth(const Element* element) const override;
    bool getJoinHeights(const Element* element, const Element* other, double (&span)[2]) const override;
    int getAutoJoinPriority(const Element* element, const Element* other) const override;
    bool isJoinedAnewInEachPhase() const override { return true; }
    void updateAfterJoinChange(Element* element, int end) override;
    void getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const override;

protected:
    // A wall that comes later leaves those that are there as they were built: their solids reach it from then on.
    bool isEndDetermByNbrsImpl(const Element* element, int end, const EndInfo& neighbor) const override;
    void onCurveReplaced(Element* element, const GCurve& former) override;
};
