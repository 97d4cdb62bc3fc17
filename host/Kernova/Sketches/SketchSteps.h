// The regeneration steps of a sketch, in this order: the plane has moved, curves are positioned, loops are created.
//
// The second step must not touch the atoms Curve and CurveEnd of the curves: these mean "moved from outside", and
// whatever drives the sketch's dimensions waits for them. Steps that read the positioned curves must therefore also
// depend on the atom of the second step.
#pragma once
#include "TovelDB/Regeneration/RegenStep.h"

class SketchPlaneModifiedStep : public DoNothingPropagationStep {
public:
    explicit SketchPlaneModifiedStep(ElementId sketch);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

class PlaceSketchCurvesStep : public RegenStep {
public:
    explicit PlaceSketchCurvesStep(ElementId sketch);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
};

class SketchResultStep : public RegenStep {
public:
    explicit SketchResultStep(ElementId sketch);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
};
