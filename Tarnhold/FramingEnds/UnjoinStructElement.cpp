/*
 * Takes the carrier away from a member at the named ends and, where a curve-driven column or a
 * brace calls for it, also detaches the member from the elements joined there. The resolution that
 * the user picks and the silent callback share one routine and differ only in how it treats
 * braces. Both hold the member's id and look it up when they run, so a member that isn't found or
 * has no structural driver is passed over and still gives success.
 */
#include "FramingEnds/UnjoinStructElement.h"

#include "CurveDrivers/StructCurveDriverBase.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>

A_CLASS_DEF(UnjoinStructElement, FailureResolution, A_ABSTRACT)
A_FIELDS(UnjoinStructElement, 0)

namespace {

bool isNamed(int named, int end) { return named == end || named == 2; }

// Both callers look up the structural driver first, because the curve driver is used here without
// a null check. The member itself is left out, or a column could count as meeting one.
bool meetsCurveDrivenColumn(const FamilyInstance& member, int end) {
    Arr<EndInfo> joined;
    member.getCurveDriver()->getElemsAtControlJoin(end, &joined);
    const ADocument* doc = member.getDocument();
    return std::any_of(joined.begin(), joined.end(), [&](const EndInfo& info) {
        const auto* other = doc->getElementAs<FamilyInstance>(info.getElementId());
        return other && other != &member && other->isCurveDrivenColumn();
    });
}

// Beams stay joined to other beams; only their structural reference is removed.
void unjoin(FamilyInstance* member, int named, bool unjoinsBraces) {
    StructCurveDriverBase* driver = member ? member->getStructCurveDriverBaseForWrite() : nullptr;
    if (!driver)
        return;
    // With unjoinsBraces false, a brace is treated like a beam and leaves its joins only at an end
    // that meets a curve-driven column.
    const bool leavesJoins =
        member->isCurveDrivenColumn() || (unjoinsBraces && member->getStructType() == StructuralType::Brace);
    for (int end = 0; end < 2; ++end) {
        if (!isNamed(named, end))
            continue;
        member->addStructRef(ElementId(), end);
        if (leavesJoins || meetsCurveDrivenColumn(*member, end))
            driver->detachFromJoinedElems(member, end, true, false);
    }
    if (member->isJoistSystemBeam())
        member->markAtomTouched(AtomType::BeamSystemMember);
    else if (member->isTrussMember())
        member->markAtomTouched(AtomType::TrussMember);
}

}  // namespace

UnjoinStructElement::UnjoinStructElement(ElementId member, int end, IsFree isFree)
    : FailureResolution(FailureCallbackType::UnjoinStructElement), m_memberId(member), m_end(end), m_isFree(isFree) {}

Err UnjoinStructElement::execute(const ControlledDocAccess& doc) {
    unjoin(doc->getElementAs<FamilyInstance>(m_memberId), m_end, true);
    return Err_Success;
}

bool UnjoinStructElement::isCallbackStillNecessary(const ADocument* doc) const {
    const auto* member = doc->getElementAs<FamilyInstance>(m_memberId);
    const StructCurveDriverBase* driver = member ? member->getStructCurveDriverBase() : nullptr;
    if (!driver)
        return false;
    // If m_isFree is given, it decides alone and the ends are not looked at.
    if (m_isFree)
        return !m_isFree(doc, m_memberId);
    // One named end is enough. A beam without a carrier that is joined only to other beams counts
    // as settled, since unjoin leaves such joins in place.
    for (int end = 0; end < 2; ++end)
        if (isNamed(m_end, end) &&
            (member->hasCarrier(end) ||
             ((member->isCurveDrivenColumn() || meetsCurveDrivenColumn(*member, end)) && driver->isJoinedAtEnd(end))))
            return true;
    return false;
}

Err SilentUnjoinStructElemCB::operator()(ADocument* doc) const {
    unjoin(doc->getElementAs<FamilyInstance>(m_memberId), m_end, false);
    return Err_Success;
}

void postCannotKeepJoinedError(ADocument* doc, ElementId member, int end, const kvo::Set<ElementId>& shown,
                               UnjoinStructElement::IsFree isFree) {
    Owner<FailureMessage> failure(new FailureMessage(JoinElementsFailures::CannotKeepJoined));
    failure->setRefsToShow(shown);
    failure->addResolution(FailureResolutionType::Detach, new UnjoinStructElement(member, end, isFree));
    doc->postError(std::move(failure));
}
