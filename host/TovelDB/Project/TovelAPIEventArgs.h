// Event data for observers of document operations. Observers can cancel the operation in the event before it. They
// register with TovelApplication.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"

class ADocument;

// The outcome that an event reports after the operation.
struct TovelAPIEventStatus {
    enum Enum : int {
        Failed = -1,  // initial value
        Succeeded = 0,
        Cancelled = 1,
    };
};

class MutableEvent : public AObject {};

// All observers get the same object by reference, so a change made by one is seen by those called
// after it. Whoever raises the event can read isCancelled once raise_ has returned.
class TovelAPIEventArgs : public MutableEvent {
public:
    explicit TovelAPIEventArgs(ADocument* doc) : m_doc(doc) {}
    ADocument* getDocument() const { return m_doc; }
    bool isCancelled() const { return m_isCancelled; }
    // Calls all observers in order of registration, even after one has cancelled.
    void raise_(AObject* raisingObject);

    int m_source = 0;    // the code that raises the event
    int m_occasion = 0;  // the reason for raising it

protected:
    // There is no public setter at this level; TovelAPIPreEventArgs sets it in cancel.
    bool m_isCancelled = false;

private:
    ADocument* m_doc;
    // Null until raise_ is called.
    AObject* m_raisingObject = nullptr;
};

class TovelAPIPreEventArgs : public TovelAPIEventArgs {
public:
    using TovelAPIEventArgs::TovelAPIEventArgs;
    // Can't be taken back: later observers are still called, and can see the state with
    // isCancelled, but have no method to clear it.
    void cancel() { m_isCancelled = true; }
};

class TovelAPIPostEventArgs : public TovelAPIEventArgs {
public:
    TovelAPIPostEventArgs(TovelAPIEventStatus::Enum status, ADocument* doc)
        : TovelAPIEventArgs(doc), m_status(status) {}
    TovelAPIEventStatus::Enum getStatus() const { return m_status; }
    // Lets the object be built with Failed before the operation and changed once that has
    // succeeded, so that leaving early still reports a failure.
    void setStatus(TovelAPIEventStatus::Enum status) { m_status = status; }

private:
    TovelAPIEventStatus::Enum m_status;
};

// Adds no data. Observers receive each event as a TovelAPIEventArgs, so the class is what tells
// them which kind it is.
class TovelAPIPreDocEventArgs : public TovelAPIPreEventArgs {
    using TovelAPIPreEventArgs::TovelAPIPreEventArgs;
};
class TovelAPIPostDocEventArgs : public TovelAPIPostEventArgs {
    using TovelAPIPostEventArgs::TovelAPIPostEventArgs;
};

// Keeps its own copies of name and path, so the strings passed in needn't outlive the constructor.
class FamilyLoadingIntoDocumentEventArgs : public TovelAPIPreDocEventArgs {
public:
    FamilyLoadingIntoDocumentEventArgs(ADocument* doc, const AString& familyName, const AString& familyPath)
        : TovelAPIPreDocEventArgs(doc), m_familyName(familyName), m_familyPath(familyPath) {}
    const AString& getFamilyName() const { return m_familyName; }
    const AString& getFamilyPath() const { return m_familyPath; }

private:
    AString m_familyName;
    AString m_familyPath;
};

// Name and path are fixed at construction, while the status and both ids can still be filled in as
// the load proceeds.
class FamilyLoadedIntoDocumentEventArgs : public TovelAPIPostDocEventArgs {
public:
    FamilyLoadedIntoDocumentEventArgs(TovelAPIEventStatus::Enum status, ADocument* doc, const AString& familyName,
                                      const AString& familyPath, ElementId earlierFamilyId, ElementId newFamilyId)
        : TovelAPIPostDocEventArgs(status, doc),
          m_familyName(familyName),
          m_familyPath(familyPath),
          m_earlierFamilyId(earlierFamilyId),
          m_newFamilyId(newFamilyId) {}
    const AString& getFamilyName() const { return m_familyName; }
    const AString& getFamilyPath() const { return m_familyPath; }
    // The existing family with the same name; invalid if there is none.
    ElementId getEarlierFamilyId() const { return m_earlierFamilyId; }
    void setEarlierFamilyId(ElementId id) { m_earlierFamilyId = id; }
    ElementId getNewFamilyId() const { return m_newFamilyId; }
    void setNewFamilyId(ElementId id) { m_newFamilyId = id; }

private:
    AString m_familyName;
    AString m_familyPath;
    ElementId m_earlierFamilyId;
    ElementId m_newFamilyId;
};
