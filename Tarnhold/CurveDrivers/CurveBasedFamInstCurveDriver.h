// Places a component along a line: it extends from one end to the other, and has the length of the line.
#pragma once

#include "CurveDrivers/GenFamInstCurveDriver.h"
#include "TovelDB/Regeneration/RegenStep.h"

class CurveBasedFamInstCurveDriver : public GenFamInstCurveDriver {
    A_CLASS(CurveBasedFamInstCurveDriver)
public:
    CurveBasedFamInstCurveDriver() = default;

    // GenFamInstCurveDriver. If the instance can't be placed along its curve, it keeps its transform, and the result is
    // Err_Failure.
    Err computeTrfFromLine(const FamilyInstance* inst, Trf* trf, Arr<Atom>* parents) const override;
    bool isOffsetVariable(const FamilyInstance* inst) const override;
    bool isDriverPick(const FamilyInstance* inst, const Pick& pick, int* end) const override;  // -1: the whole line
    Err getUnderlyingRefPlane(const FamilyInstance* inst, const SegInPlaneRef& ref, const double* normal, const Plane*,
                              Plane* plane, Arr<Atom>* parents) const override;

    // CurveDriver
    Err setLineEnds(Element* element, const XYZ& start, const XYZ& end, bool touch) override;  // within its plane
    void createControls(const Element* element, ADocument* doc, Arr<ElementId>* created, ElementId viewId, const GView*,
                        RestrictTempElemCreation restriction) const override;
    Err getAppropriatePick(const Element* element, int index, Owner<Pick>* pick) const override;
    FailureDefinitionId getInaccurateCurveIDS(const Element*) const override;
    void getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const override;
};

// Writes the length of the line to the instance parameter that selects the computed type.
class LineBasedFamInstParamStep : public RegenStep {
public:
    explicit LineBasedFamInstParamStep(ElementId instance);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
};
