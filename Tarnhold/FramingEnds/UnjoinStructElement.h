// Takes the ends of beams, braces and columns off what they are joined to: when the user agrees, or without a question.
// An end is 0 or 1, or 2 for both.
#pragma once

#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureResolution.h"

class UnjoinStructElement : public FailureResolution {
    A_CLASS(UnjoinStructElement)
public:
    // Says that a member is free of what it could not stay joined to. Without one, the resolution is needed as long as
    // the end is joined.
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

// The error that a member cannot stay joined at an end, with the way out.
void postCannotKeepJoinedError(ADocument* doc, ElementId member, int end, const kvo::Set<ElementId>& shown,
                               UnjoinStructElement::IsFree isFree = nullptr);
