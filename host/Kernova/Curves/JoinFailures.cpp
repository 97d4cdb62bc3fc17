/*
 * Reports ends that can't stay joined and carries out the answer. reportJoinError posts an error
 * that may offer UnjoinWalls, while postUnjoinCallback queues a question with a resolution that
 * applies by default. Both resolution classes unjoin through leave and check the current state of
 * the document, because the corner may have changed between posting and execution. isUnjoinAsked
 * searches the queue for a SilentUnjoin of the same end.
 */
#include "Kernova/Curves/JoinFailures.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/KernovaFailures.h"
#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Transactions/AfterExecutionQueue.h"
#include "TovelDB/Transactions/FailureMessage.h"

A_CLASS_DEF(UnjoinWalls, FailureResolution, A_KIND_ONLY)
A_CLASS_DEF(SilentUnjoin, FailureResolution, A_KIND_ONLY)

static const RegisterFailureDefinition kCannotStayJoined =
    defineFailure(KernovaFailures::CannotStayJoined, FailureSeverity::Error, {"String_Kernova_CannotStayJoined", 60308})
        .addResolutionType(FailureResolutionType::Detach, {"IDS_UNJOIN", 10540}, &UnjoinWalls::s_GetARunTimeClass);
static const RegisterFailureDefinition kNoLongerMeet =
    defineFailure(KernovaFailures::JoinedEndsNoLongerMeet, FailureSeverity::Warning,
                  {"String_Kernova_JoinedEndsNoLongerMeet", 60309})
        .addResolutionType(FailureResolutionType::Detach, {"IDS_UNJOIN", 10540});

namespace {

const CurveDriver* findDriver(const ADocument* doc, const EndInfo& end) {
    const Element* element = doc->getElement(end.getElementId());
    return element ? element->getCurveDriver() : nullptr;
}

// With a valid `other`, only a join with that element counts; without one, any join at the end
// does. False if the element no longer exists or has no curve driver.
bool isJoined(const ADocument* doc, const EndInfo& end, ElementId other = ElementId()) {
    const CurveDriver* driver = findDriver(doc, end);
    return driver &&
           (other.isValid() ? driver->isAttachedAtEndTo(end.getEnd(), other) : driver->isJoinedAtControl(end.getEnd()));
}

// An end that is already free counts as success, so a resolution can still run after something
// else has unjoined it.
Err leave(ADocument* doc, const EndInfo& end) { return isJoined(doc, end) ? unjoinEnd(doc, end) : Err_Success; }

}  // namespace

UnjoinWalls::UnjoinWalls(const EndInfo& leaving, const EndInfo& other)
    : FailureResolution(FailureCallbackType::SilentUnjoin), m_leaving(leaving), m_other(other) {}

Err UnjoinWalls::execute(const ControlledDocAccess& doc) { return leave(doc, m_leaving); }

// m_other is only used here: the offer lapses once the two have parted, even if the end is still
// joined to others.
bool UnjoinWalls::isCallbackStillNecessary(const ADocument* doc) const {
    return isJoined(doc, m_leaving, m_other.getElementId());
}

SilentUnjoin::SilentUnjoin(const EndInfo& leaving)
    : FailureResolution(FailureCallbackType::SilentUnjoin), m_leaving(leaving) {}

Err SilentUnjoin::execute(const ControlledDocAccess& doc) { return leave(doc, m_leaving); }
bool SilentUnjoin::isCallbackStillNecessary(const ADocument* doc) const { return isJoined(doc, m_leaving); }

Err reportJoinError(ADocument* doc, const EndInfo& end, const kvo::Set<ElementId>& involved, UnjoinWalls* resolution) {
    Owner<FailureMessage> message(new FailureMessage(KernovaFailures::CannotStayJoined, involved));
    // Without involved elements, the message still points at the element whose end it is about.
    if (involved.empty())
        message->setFailingElement(end.getElementId());
    if (resolution)
        message->addResolution(FailureResolutionType::Detach, resolution);
    doc->postError(std::move(message));
    return Err_Success;
}

Err postUnjoinCallback(ADocument* doc, const EndInfo& end, const kvo::Set<ElementId>& involved, const ResourceId&,
                       FailureResolution* silent, FailureResolution* offered) {
    Owner<FailureMessage> message(new FailureMessage(KernovaFailures::JoinedEndsNoLongerMeet, involved));
    if (involved.empty())
        message->setFailingElement(end.getElementId());
    if (offered)
        message->addResolution(FailureResolutionType::Detach, offered);
    // release gives up ownership of the message, so the callback queue has to take it over.
    doc->postAfterExecutionCallback(new FailureResolutionAEWrapper(silent), message.release());
    return Err_Success;
}

bool isUnjoinAsked(const ADocument* doc, const EndInfo& end) {
    // Only SilentUnjoin is recognised; a question whose default resolution is of another class is
    // not found.
    return doc->getAfterExecutionQueue().isAsked([&](const FailureResolution& answer) {
        const auto* unjoin = asKindOf<const SilentUnjoin>(&answer);
        return unjoin && unjoin->getLeaving() == end;
    });
}
