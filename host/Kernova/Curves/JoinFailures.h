// What happens when members cannot stay joined: a message names them, and offers to take the join apart.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Transactions/FailureResolution.h"

// Takes an end out of its join, on both sides.
class UnjoinWalls : public FailureResolution {
    A_CLASS(UnjoinWalls)
public:
    // The second member may be invalid: then the first one leaves everybody.
    UnjoinWalls(const EndInfo& leaving, const EndInfo& other);
    Err execute(const ControlledDocAccess& doc) override;
    bool isCallbackStillNecessary(const ADocument* doc) const override;

private:
    EndInfo m_leaving;
    EndInfo m_other;
};

// The same when nobody answers.
class SilentUnjoin : public FailureResolution {
    A_CLASS(SilentUnjoin)
public:
    explicit SilentUnjoin(const EndInfo& leaving);
    Err execute(const ControlledDocAccess& doc) override;
    bool isCallbackStillNecessary(const ADocument* doc) const override;

private:
    EndInfo m_leaving;
};

// An error that shows the involved elements. The resolution, which it takes over, may be null.
Err reportJoinError(ADocument* doc, const EndInfo& end, const kvo::Set<ElementId>& involved, UnjoinWalls* resolution);
// A question: the second resolution is offered, and the first one runs when nobody has taken it. Takes both over.
Err postUnjoinCallback(ADocument* doc, const EndInfo& end, const kvo::Set<ElementId>& involved,
                       const ResourceId& caption, FailureResolution* silent, FailureResolution* offered);
