/*
 * Resolves a failure by deleting records of joined elements from one geometry step of a member.
 * The constructor takes the records and tests whether a recorded element still cleans with the
 * member; setNonComputedInCBAEWrapper passes a negative answer on to the wrapper. Execution looks
 * up the member and its step again by their ids.
 */
#include "JoinCleanup/RemoveJoinedEnds.h"

#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "Wallix/CleanPairGStep.h"

#include <algorithm>

A_CLASS_DEF(RemoveEndsFromAdjustEndGStep, FailureResolution, A_KIND_ONLY)
A_CLASS_DEF(RemoveEndsFromConcreteJoinGStep, FailureResolution, A_KIND_ONLY)

template <class Step>
RemoveJoinedEnds<Step>::RemoveJoinedEnds(FailureCallbackType::Enum callbackType, const ControlledDocAccess& doc,
                                         ElementId elementId, int stepId, Arr<EndInfo>* infos)
    : FailureResolution(callbackType), m_elementId(elementId), m_stepId(stepId) {
    m_infos.swap(*infos);
    const Element* element = doc->getElement(elementId);
    // An element that no longer exists doesn't count: if one of two is deleted and the other no
    // longer cleans with the member, the result is true.
    m_isApplicable = std::none_of(m_infos.begin(), m_infos.end(), [&](const EndInfo& info) {
        const Element* other = doc->getElement(info.getElementId());
        return other && CleanPairGStep::cleaningWith(other, element, nullptr);
    });
}

template <class Step>
void RemoveJoinedEnds<Step>::setNonComputedInCBAEWrapper(AfterExecutionCallback* wrapper) {
    if (!m_isApplicable)
        wrapper->setNonComputed(false);
}

template <class Step>
Err RemoveJoinedEnds<Step>::execute(const ControlledDocAccess& doc) {
    // The member or the step may be gone by now. Then nothing is removed, and the result is still
    // success.
    if (auto* inst = doc->getElementAs<FamilyInstance>(m_elementId); inst && inst->hasGeomSteps())
        if (auto* step = asKindOf<Step>(inst->getGeomStepsForWrite().findGStepForWrite(m_stepId)))
            step->rmvGeomJoinedArr(&m_infos);
    return Err_Success;
}

template class RemoveJoinedEnds<AdjustEndGStep>;
template class RemoveJoinedEnds<ConcreteJoinGStep>;
