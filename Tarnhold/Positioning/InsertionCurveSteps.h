// The steps that keep the curves of a positioned member up to date: the location curve follows the driving curve and
// the offsets of its ends, the insertion curve follows the location curve and the justification.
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

    // A member whose curve cannot be computed keeps the one it has.
    static Err computeInsertionCurve(FamilyInstance* member);
    static void getJustificationParamsAtoms(ElementId member, Arr<Atom>* atoms);
    static void getExtensionParamsAtoms(ElementId member, Arr<Atom>* atoms, bool start, bool end);

protected:
    static void getJustificationParents(const ControlledConstDocAccess& doc, ElementId member, Arr<Atom>* parents);
};
