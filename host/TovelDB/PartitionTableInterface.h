// Partitions let several people work on one document. They are off here: a document has one, which holds every element and
// is locked by nobody.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "TovelDB/PartitionHelper.h"

class PartitionInterface {
public:
    const AString& getName() const { return m_name; }
    void setName(const AString& name) { m_name = name; }

private:
    AString m_name;
};

class PartitionTableInterface {
public:
    static constexpr PartitionId kOnly = 0;

    bool isEnabled() const { return false; }
    PartitionId getPartitionIdOf(ElementId) const { return kOnly; }
    void setPartitionIdOf(ElementId, PartitionId) {}
    bool isLocked(PartitionId) const { return false; }
    // Null for every other partition.
    PartitionInterface* getPartitionForWrite(PartitionId id) { return id == kOnly ? &m_partition : nullptr; }

private:
    PartitionInterface m_partition;
};

// The table of a document.
class PartitionTableAccess {
public:
    explicit PartitionTableAccess(const ADocument*) {}
    PartitionTableInterface* operator->() { return &m_table; }

private:
    PartitionTableInterface m_table;
};
