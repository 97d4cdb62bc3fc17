// Messages for members that can't stay joined, with the offer to unjoin them.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Transactions/FailureResolution.h"

// Unjoins an end, on both sides of the join.
class UnjoinWalls : public FailureResolution {
    A_CLASS(UnjoinWalls)
public:
    // If the second member is invalid, the first one leaves the whole join.
    UnjoinWalls(const EndInfo& leaving, const EndInfo& other);
    Err execute(const ControlledDocAccess& doc) override;
    bool isCallbackStillNecessary(const ADocument* doc) const override;

private:
    EndInfo m_leaving;
    EndInfo m_other;
};

// The same, applied when the user doesn't choose a resolution.
class SilentUnjoin : public FailureResolution {
    A_CLASS(SilentUnjoin)
public:
    explicit SilentUnjoin(const EndInfo& leaving);
    Err execute(const ControlledDocAccess& doc) override;
    bool isCallbackStillNecessary(const ADocument* doc) const override;
    const EndInfo& getLeaving() const { return m_leaving; }

private:
    EndInfo m_leaving;
};

// Posts an error that highlights the involved elements. Takes ownership of the resolution, which may be null.
Err reportJoinError(ADocument* doc, const EndInfo& end, const kvo::Set<ElementId>& involved, UnjoinWalls* resolution);
// Posts a question that offers the second resolution; the first one is applied if it isn't chosen. Takes ownership of
// both.
Err postUnjoinCallback(ADocument* doc, const EndInfo& end, const kvo::Set<ElementId>& involved,
                       const ResourceId& caption, FailureResolution* silent, FailureResolution* offered);
// Whether an earlier call of the transaction has posted this question about the end. Then it may not stay joined.
bool isUnjoinAsked(const ADocument* doc, const EndInfo& end);
