// What elements get to know while they are copied and pasted, and what the user has chosen for it.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/ResourceId.h"

class ElementCutting;

class AddDummyParentsArgs {
public:
    bool m_withHostsOfPanels = false;  // curtain panels and mullions take their hosts along
};

class CanCopyArgs {};

class CopyPointAndInsertionLevelInfo {
public:
    ElementId m_insertionLevelId;
};

class UpdateAfterPasteArgs {
public:
    const ElementCutting* m_cutting = nullptr;
    bool m_isComputed = false;  // the copy stands where its unchanged original does: what was computed holds
};

class UpdateForPasteArgs {
public:
    explicit UpdateForPasteArgs(const ElementCutting* cutting = nullptr) : m_cutting(cutting) {}
    const ElementCutting* m_cutting;
};

// What copies keep though the target would have it otherwise. Here that is nothing.
class PreservationFlags {
public:
    explicit PreservationFlags(int flags = 0) : m_flags(flags) {}
    int getFlags() const { return m_flags; }

private:
    int m_flags;
};

// Asked when a type comes along whose name the document has already. 1: the copies take the type that is there.
class DuplicateTypeNamesHandler {
public:
    virtual ~DuplicateTypeNamesHandler() = default;
    virtual int onDuplicateTypeNames() const = 0;
};
class SubmissiveDuplicateTypeNamesHandler : public DuplicateTypeNamesHandler {
public:
    int onDuplicateTypeNames() const override { return 1; }
};

class CopyPasteOptions {
public:
    // Null: as the submissive one answers.
    const DuplicateTypeNamesHandler* getDuplicateTypeNamesHandler() const { return m_duplicateTypeNamesHandler; }
    void setDuplicateTypeNamesHandler(const DuplicateTypeNamesHandler* handler) {
        m_duplicateTypeNamesHandler = handler;
    }
    // Whether the map from new to old elements names the parents too that came along.
    bool areParentsMapped() const { return m_areParentsMapped; }

private:
    const DuplicateTypeNamesHandler* m_duplicateTypeNamesHandler = nullptr;
    bool m_areParentsMapped = false;
};

// Why some elements cannot be copied: messages, each with the elements that it speaks of.
class CuttingEnvOptionsOut {
public:
    using Messages = kvo::Map<ResourceId, kvo::Set<ElementId>>;
    void add(const ResourceId& message, ElementId id) { m_messages[message].insert(id); }
    void add(const CuttingEnvOptionsOut& other) {
        for (const auto& [message, ids] : other.m_messages)
            m_messages[message].insert(ids.begin(), ids.end());
    }

private:
    Messages m_messages;
};
