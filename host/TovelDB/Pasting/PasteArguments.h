// Arguments for copying and pasting, including the choices of the user.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/ResourceId.h"

class ElementCutting;

class AddDummyParentsArgs {
public:
    bool m_withHostsOfPanels = false;  // copies curtain panels and mullions with their host
};

class CanCopyArgs {};

class CopyPointAndInsertionLevelInfo {
public:
    ElementId m_insertionLevelId;
};

class UpdateAfterPasteArgs {
public:
    const ElementCutting* m_cutting = nullptr;
    ElementId m_originalId;
    bool m_isComputed = false;  // the copy is at the position of its unchanged original, so its computed data is valid
};

class UpdateForPasteArgs {
public:
    explicit UpdateForPasteArgs(const ElementCutting* cutting = nullptr) : m_cutting(cutting) {}
    const ElementCutting* m_cutting;
};

// Properties that copies keep although the target would change them. Currently unused.
class PreservationFlags {
public:
    explicit PreservationFlags(int flags = 0) : m_flags(flags) {}
    int getFlags() const { return m_flags; }

private:
    int m_flags;
};

// Called if the document may already have types with the same names. Returning 1 uses the existing types; otherwise the
// copies get other names.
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
    // Null has the same effect as SubmissiveDuplicateTypeNamesHandler.
    const DuplicateTypeNamesHandler* getDuplicateTypeNamesHandler() const { return m_duplicateTypeNamesHandler; }
    void setDuplicateTypeNamesHandler(const DuplicateTypeNamesHandler* handler) {
        m_duplicateTypeNamesHandler = handler;
    }
    // Whether the map from new elements to originals includes copied parents.
    bool areParentsMapped() const { return m_areParentsMapped; }

private:
    const DuplicateTypeNamesHandler* m_duplicateTypeNamesHandler = nullptr;
    bool m_areParentsMapped = false;
};

// The reasons why elements can't be copied: messages with the elements they apply to.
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
