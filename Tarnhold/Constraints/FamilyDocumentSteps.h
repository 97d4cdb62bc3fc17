// The steps that keep a family document in order while it regenerates: they rebuild the constraint system, update the
// dimension driver, and solve the positions of the reference planes. Their parents fix the order.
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

// A warning: the values of a type have broken a lock that the family itself would hold.
constexpr FailureDefinitionId FamilyLocksGiveWay{"B84E0F27-6D1C-4C9A-8A35-F0C27E915D6B"};

// (190, family): what the dimensions of the family say, worked out again.
class RedoFamDrivenDimsStep : public RegenStep {
public:
    explicit RedoFamDrivenDimsStep(ElementId family) : RegenStep(AtomType::DrivenDimsRedo, family) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// (232, family): what follows from references that this regeneration has placed.
class UpdateFamDimDriverStep : public RegenStep {
public:
    explicit UpdateFamDimDriverStep(ElementId family) : RegenStep(AtomType::DimDriverUpdate, family) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// (191, family): does nothing, but all driven values come after it.
class UpdateFamDrivenDimsStep : public RegenStep {
public:
    explicit UpdateFamDrivenDimsStep(ElementId family) : RegenStep(AtomType::DrivenDims, family) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }
};

// (626, family): whether any dimension has a label.
class HasLabeledDimensionsRegenStep : public RegenStep {
public:
    explicit HasLabeledDimensionsRegenStep(ElementId family) : RegenStep(AtomType::HasLabeledDimensions, family) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
};

// What the plane solver is given. A reference is a dimension and the index of one of its witness references.
struct RefPlaneSolveInput {
    kvo::Set<ElementId> fixedRefPlanes;              // keep their position
    kvo::Set<ElementId> constrDimIds;                // hold although neither locked nor labelled
    kvo::Set<std::pair<ElementId, int>> parentRefs;  // references to something else whose position is known
};

// (39, family): solves the positions; each plane that must move gets a record.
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

// (20, plane): applies the record.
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

// After a rebuild that changed what is driven: brings the values into the dimensions.
class ChangedDrivenDimsCB : public AfterExecutionCallback {
public:
    explicit ChangedDrivenDimsCB(ElementId family) : m_familyId(family) {}
    Err operator()(ADocument* doc) const override;

private:
    ElementId m_familyId;
};

// ---- The plane solver (RefPlaneSolver.cpp) ------------------------------------------------------------------------

// Offsets and directions are compared after turning them to the side of this vector.
bool isOrientedAgainst(const XYZ& direction);
// Without a dimension under test: records the moves and returns Err_Failure when constraints contradict each other.
// With one: whether it would, and nothing is recorded. The output sets may be null.
int updateDatumPlanePositions(Family* family, const RefPlaneSolveInput& input, kvo::Set<ElementId>* dimsToUnlock,
                              kvo::Set<ElementId>* elemsToShow, ElementId testDim);

// What the constraints between the planes would say if the parameters had these values. Nothing is moved.
struct PlaneTrial {
    bool isAnyRepeated = false;        // something follows from the rest
    kvo::Set<ElementId> labelsBehind;  // the parameters on which it depends whether that contradicts the rest
    kvo::Set<ElementId> contradicting;
};
// Of constraints that contradict each other those that come `later` are named.
PlaneTrial tryPlanesWithValues(Family* family, const RefPlaneSolveInput& input, const FamilyParams& values,
                               const kvo::Set<ElementId>& later);

void moveDatumPlaneAlongNormal(DatumPlane* plane, double offset);
