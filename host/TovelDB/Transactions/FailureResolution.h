// A way to resolve a failure. It belongs to the message, and runs in the failed transaction if a preprocessor, the user
// or a script selects it.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/WeakPointer.h"
#include "TovelDB/Transactions/FailureEnumerations.h"

class ADocument;
class AfterExecutionCallback;
class ControlledDocAccess;

class FailureResolution : public AObject, public ReferenceableClass {
    A_CLASS(FailureResolution)
public:
    explicit FailureResolution(FailureCallbackType::Enum callbackType) : m_callbackType(callbackType) {}
    ~FailureResolution() override;

    virtual Err execute(const ControlledDocAccess& doc) = 0;
    // False if the problem no longer exists; the resolution is then neither offered nor executed.
    virtual bool isCallbackStillNecessary(const ADocument*) const { return true; }
    // Called before the resolution runs as a default answer; clear the callback's flag to prevent that.
    virtual void setNonComputedInCBAEWrapper(AfterExecutionCallback*) {}
    virtual void markExecutedInternal() {}

private:
    FailureCallbackType::Enum m_callbackType;
};

// Deletes the elements with everything that depends on them.
class DeleteElements : public FailureResolution {
    A_CLASS(DeleteElements)
public:
    explicit DeleteElements(ElementId id, FailureCallbackType::Enum callbackType = FailureCallbackType::DeleteElements);
    explicit DeleteElements(const Arr<ElementId>& ids,
                            FailureCallbackType::Enum callbackType = FailureCallbackType::DeleteElements);
    explicit DeleteElements(const kvo::Set<ElementId>& ids,
                            FailureCallbackType::Enum callbackType = FailureCallbackType::DeleteElements);
    static DeleteElements* create(const ADocument* doc, const Arr<ElementId>& ids);
    static DeleteElements* create(const ADocument* doc, ElementId id);

    Err execute(const ControlledDocAccess& doc) override;
    bool isCallbackStillNecessary(const ADocument* doc) const override;

    const Arr<ElementId>& getElementIds() const { return m_ids; }

private:
    Arr<ElementId> m_ids;
};

// Accepts the current state. The user has seen the message, and nothing changes.
class DoNothingResolution : public FailureResolution {
    A_CLASS(DoNothingResolution)
public:
    explicit DoNothingResolution(FailureCallbackType::Enum callbackType = FailureCallbackType::DoNothing)
        : FailureResolution(callbackType) {}
    Err execute(const ControlledDocAccess&) override { return Err_Success; }
};
