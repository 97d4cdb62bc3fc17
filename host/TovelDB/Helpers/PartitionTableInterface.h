// Partitions let several people work on one document. They are off here: a document has one, which holds every element
// and is locked by nobody.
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

// The table of a document, for reading and for writing.
class PartitionTableAccess {
public:
    explicit PartitionTableAccess(const ADocument*) {}
    PartitionTableInterface* operator->() { return &m_table; }

private:
    PartitionTableInterface m_table;
};
using PartitionTableWriteAccess = PartitionTableAccess;

// Elements that always share a partition have a king, who decides for them. Here each element is its own.
class ClusterOwnerAccessInterface {
public:
    explicit ClusterOwnerAccessInterface(const ADocument*) {}
    ElementId getKingFromElement(const ElemRecAccess& element, bool = false) const { return element.id(); }
};

// Before elements of a partition are changed, it is asked for. Nobody else has it, so the answer is yes.
struct CheckoutOptions {};
struct WorksharingUtils {
    static bool doCheckoutWorksets(ADocument*, const kvo::Set<PartitionId>&, int /*reason*/, const CheckoutOptions&) {
        return true;
    }
};
