// The steps that regenerate a family document's constraints: they rebuild the constraint system, update the dimension
// driver, and solve the positions of the reference planes. Their parents determine the order.
#pragma once

#include "Ostrel/Kvo.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureDefinition.h"

class DatumPlane;
class Family;
class FamilyParams;
struct XYZ;

// A warning: the values of a type have broken a lock that the family itself would respect.
constexpr FailureDefinitionId FamilyLocksGiveWay{"B84E0F27-6D1C-4C9A-8A35-F0C27E915D6B"};

// Rebuilds the constraint system.
class RedoFamDrivenDimsStep : public RegenStep {
public:
    explicit RedoFamDrivenDimsStep(ElementId family) : RegenStep(AtomType::DrivenDimsRedo, family) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Derives values from references positioned by this regeneration.
class UpdateFamDimDriverStep : public RegenStep {
public:
    explicit UpdateFamDimDriverStep(ElementId family) : RegenStep(AtomType::DimDriverUpdate, family) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Does nothing, but runs before everything that uses driven values.
class UpdateFamDrivenDimsStep : public RegenStep {
public:
    explicit UpdateFamDrivenDimsStep(ElementId family) : RegenStep(AtomType::DrivenDims, family) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }
};

// Determines whether any dimension is labelled.
class HasLabeledDimensionsRegenStep : public RegenStep {
public:
    explicit HasLabeledDimensionsRegenStep(ElementId family) : RegenStep(AtomType::HasLabeledDimensions, family) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
};

// Input of the plane solver. A reference is given by its dimension and the index of the witness reference.
struct RefPlaneSolveInput {
    kvo::Set<ElementId> fixedRefPlanes;              // keep their position
    kvo::Set<ElementId> constrDimIds;                // binding, although neither locked nor labelled
    kvo::Set<std::pair<ElementId, int>> parentRefs;  // references to other elements with a known position
};

// Solves the plane positions, and records the offset of each plane that must move.
class FamilyRefPlanesStep : public RegenStep {
public:
    FamilyRefPlanesStep(ElementId family, RefPlaneSolveInput input)
        : RegenStep(AtomType::RefPlaneSolve, family), m_input(std::move(input)) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }

private:
    void getSolveParents(const ControlledDocAccess& doc, Arr<Atom>* parents) const;
    RefPlaneSolveInput m_input;
};

// Moves a plane by the recorded offset.
class UpdateRefPlaneFromFamilyStep : public RegenStep {
public:
    UpdateRefPlaneFromFamilyStep(ElementId plane, ElementId family)
        : RegenStep(AtomType::DatumPlane, plane), m_familyId(family) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;

private:
    ElementId m_familyId;
};

// Runs after a rebuild that changed the driven values, and writes them to the dimensions.
class ChangedDrivenDimsCB : public AfterExecutionCallback {
public:
    explicit ChangedDrivenDimsCB(ElementId family) : m_familyId(family) {}
    Err operator()(ADocument* doc) const override;

private:
    ElementId m_familyId;
};

// ---- The plane solver (RefPlaneSolver.cpp) ------------------------------------------------------------------------

// Whether a direction is opposite to the reference orientation. Offsets and directions are oriented before they are
// compared.
bool isOrientedAgainst(const XYZ& direction);
// Without `testDim`, records the moves and returns Err_Failure if constraints contradict each other. With it, returns
// whether that dimension would cause a contradiction, and records nothing. The output sets may be null.
int updateDatumPlanePositions(Family* family, const RefPlaneSolveInput& input, kvo::Set<ElementId>* dimsToUnlock,
                              kvo::Set<ElementId>* elemsToShow, ElementId testDim);

// The state of the constraints between the planes if the parameters had these values. No plane is moved.
struct PlaneTrial {
    kvo::Set<ElementId> labelsBehind;  // if a constraint follows from others: parameters that could make it contradict
    kvo::Set<ElementId> contradicting;
};
// If constraints contradict each other, those in `later` are reported.
PlaneTrial tryPlanesWithValues(Family* family, const RefPlaneSolveInput& input, const FamilyParams& values,
                               const kvo::Set<ElementId>& later);

// Finds the hinges of new angles while the planes are as drawn.
void findHingesOfPlanes(Family* family);

void moveDatumPlaneAlongNormal(DatumPlane* plane, double offset);
