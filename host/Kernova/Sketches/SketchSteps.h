// The steps of a sketch, in this order: its plane moved; its curves are placed; its loops are made.
// The second one touches neither 12 nor 13 of the curves that it places: these mean "placed from outside", and whoever
// drives the sketch's dimensions waits for them. Whoever reads the placed curves names the atom of this step as well.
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
};

class SketchResultStep : public RegenStep {
public:
    explicit SketchResultStep(ElementId sketch);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
