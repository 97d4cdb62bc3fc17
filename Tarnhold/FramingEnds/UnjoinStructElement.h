// Unjoins the ends of beams, braces and columns, either with the user's consent or silently. `end` is 0 or 1, or 2 for
// both.
#pragma once

#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureResolution.h"

class UnjoinStructElement : public FailureResolution {
    A_CLASS(UnjoinStructElement)
public:
    // Whether a member no longer depends on the element that it couldn't stay joined to. If null, the resolution stays
    // necessary while the end is joined.
    using IsFree = bool (*)(const ADocument* doc, ElementId member);
    UnjoinStructElement(ElementId member, int end, IsFree isFree = nullptr);
    Err execute(const ControlledDocAccess& doc) override;
    bool isCallbackStillNecessary(const ADocument* doc) const override;

private:
    ElementId m_memberId;
    int m_end;
    IsFree m_isFree;
};

class SilentUnjoinStructElemCB : public AfterExecutionCallback {
public:
    SilentUnjoinStructElemCB(ElementId member, int end) : m_memberId(member), m_end(end) {}
    Err operator()(ADocument* doc) const override;
    bool replaces(const AfterExecutionCallback& earlier) const override {
        const auto& other = static_cast<const SilentUnjoinStructElemCB&>(earlier);
        return other.m_memberId == m_memberId && other.m_end == m_end;
    }

private:
    ElementId m_memberId;
    int m_end;
};

// Posts the error that a member can't stay joined at an end, with a resolution that unjoins it.
void postCannotKeepJoinedError(ADocument* doc, ElementId member, int end, const kvo::Set<ElementId>& shown,
                               UnjoinStructElement::IsFree isFree = nullptr);
