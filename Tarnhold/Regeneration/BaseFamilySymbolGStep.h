// The first geometry step of every type. Prepares the data, has the family regenerated with the type's values, and
// stores the result.
#pragma once

#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"

class FamSymParExecErrStatus;
class FamilySymbol;

// Has no fields of its own; what a run needs travels in the execution data and its result.
class BaseFamilySymbolGStep : public GeomStep {
    A_CLASS(BaseFamilySymbolGStep)
public:
    // Given to steps that are built without an explicit version. After a success the number from
    // the execution data replaces it.
    static constexpr unsigned kCurrentVersion = 8;
    explicit BaseFamilySymbolGStep(Element* type, unsigned version = kCurrentVersion) : GeomStep(type, version) {}

    int getGStepType() const override { return GStepType::Element; }
    void getParents(Arr<Atom>* atoms) const override;
    void getOrderOnlyParents(Arr<Atom>* atoms) const override;
    bool isNecessaryParentOfFinish(const Element* element) const override;

    Err regen(Element* element) override;
    bool isParallelizable(const Element* element) const override;
    // Never returns null: if the preparation delivers no data, the caller gets a dud that holds
    // the status.
    Owner<ParallelizableExecutionData> getParallelExecutionData(Element* element) override;
    // Needs the data from getParallelExecutionData and the result of executing it; other classes
    // give Err_Failure. Both objects stay with the caller.
    Err storeParallelExecutionResult(Element* element, ParallelizableExecutionData* data,
                                     ParallelizableExecutionResult* result) override;

    void getNonBRepGeomPtrs(Arr<const GNode*>* nodes) const override;
    Owner<FailureMessage> getFailureMessageForCircularChain(const kvo::Set<ElementId>& ids, bool error) const override;
    bool isFaultyStepForPostError() const override { return true; }

private:
    BaseFamilySymbolGStep() = default;  // for reading documents
    static void postErrorsInFamily(const FamilySymbol& type, const FamSymParExecErrStatus& status);
};
