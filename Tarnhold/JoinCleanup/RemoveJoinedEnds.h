// Removes an end's records of elements that no longer meet it, unless one of them still shares a solid with the member.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"
#include "TovelDB/Transactions/FailureResolution.h"

class AdjustEndGStep;
class ConcreteJoinGStep;

// `Step` has to offer rmvGeomJoinedArr. The bodies are in the source file, which instantiates the
// two kinds declared above, so another kind needs a line there too.
template <class Step>
class RemoveJoinedEnds : public FailureResolution {
public:
    void setNonComputedInCBAEWrapper(AfterExecutionCallback* wrapper) override;
    Err execute(const ControlledDocAccess& doc) override;

protected:
    // Takes ownership of the records.
    RemoveJoinedEnds(FailureCallbackType::Enum callbackType, const ControlledDocAccess& doc, ElementId elementId,
                     int stepId, Arr<EndInfo>* infos);

private:
    // Ids are kept instead of pointers, because the step is looked up for writing only on
    // execution and may have disappeared by then.
    ElementId m_elementId;
    int m_stepId;
    // Swapped in from the caller, whose array is empty afterwards.
    Arr<EndInfo> m_infos;
    // Worked out once, in the constructor, from the document as it is then.
    bool m_isApplicable = true;
};

class RemoveEndsFromAdjustEndGStep : public RemoveJoinedEnds<AdjustEndGStep> {
    A_CLASS(RemoveEndsFromAdjustEndGStep)
public:
    RemoveEndsFromAdjustEndGStep(const ControlledDocAccess& doc, ElementId elementId, int stepId, Arr<EndInfo>* infos)
        : RemoveJoinedEnds(FailureCallbackType::RemoveAdjustedJoin, doc, elementId, stepId, infos) {}
};

class RemoveEndsFromConcreteJoinGStep : public RemoveJoinedEnds<ConcreteJoinGStep> {
    A_CLASS(RemoveEndsFromConcreteJoinGStep)
public:
    RemoveEndsFromConcreteJoinGStep(const ControlledDocAccess& doc, ElementId elementId, int stepId,
                                    Arr<EndInfo>* infos)
        : RemoveJoinedEnds(FailureCallbackType::RemoveConcreteJoin, doc, elementId, stepId, infos) {}
};
