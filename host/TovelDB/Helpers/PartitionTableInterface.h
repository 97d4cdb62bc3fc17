// Partitions let several people edit a document. They are switched off here: each document has a single partition,
// which contains all elements and is never locked.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Helpers/PartitionHelper.h"

class PartitionTableInterface {
public:
    static constexpr PartitionId kOnly = 0;

    bool isEnabled() const { return false; }
    PartitionId getPartitionIdOf(ElementId) const { return kOnly; }
    void setPartitionIdOf(ElementId, PartitionId) {}
    bool isLocked(PartitionId) const { return false; }
};

// Read and write access to a document's table.
class PartitionTableAccess {
public:
    explicit PartitionTableAccess(const ADocument*) {}
    PartitionTableInterface* operator->() { return &m_table; }

private:
    PartitionTableInterface m_table;
};
using PartitionTableWriteAccess = PartitionTableAccess;

// The owner that decides for elements that always share a partition. Here every element is its own owner.
class ClusterOwnerAccessInterface {
public:
    explicit ClusterOwnerAccessInterface(const ADocument*) {}
    ElementId getKingFromElement(const ElemRecAccess& element, bool = false) const { return element.id(); }
};

// Checks out partitions before their elements are changed. Always succeeds, because there are no other users.
struct CheckoutOptions {};
struct WorksharingUtils {
    static bool doCheckoutWorksets(ADocument*, const kvo::Set<PartitionId>&, int /*reason*/, const CheckoutOptions&) {
        return true;
    }
};
