// The steps that update the curves of a positioned member. The location curve depends on the driving curve and its end
// offsets, the insertion curve on the location curve and the justification.
#pragma once

#include "TovelDB/Regeneration/RegenStep.h"

class FamilyInstance;

class ComputeLocationCurveRegenStep : public RegenStep {
public:
    explicit ComputeLocationCurveRegenStep(ElementId member);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;

    static Err computeLocationCurve(FamilyInstance* member);

protected:
    static void getParents(const ControlledConstDocAccess& doc, ElementId member, Arr<Atom>* parents);
};

class ComputeInsertionCurveRegenStep : public RegenStep {
public:
    explicit ComputeInsertionCurveRegenStep(ElementId member);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;

    // If the curve can't be computed, the member keeps its current one.
    static Err computeInsertionCurve(FamilyInstance* member);
    static void getJustificationParamsAtoms(ElementId member, Arr<Atom>* atoms);
    static void getExtensionParamsAtoms(ElementId member, Arr<Atom>* atoms, bool start, bool end);

protected:
    static void getJustificationParents(const ControlledConstDocAccess& doc, ElementId member, Arr<Atom>* parents);
};
