// Copies graphics with a transform, or transforms them in place. Ids and styles are kept.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"

class GFilter;
class GInstance;
class GNode;
class GRep;

// Customises how individual nodes are copied.
class CopyGVisitorHelper {
public:
    virtual ~CopyGVisitorHelper() = default;
    virtual bool enterGNode(const GNode*) { return true; }  // false: omits the node and everything below it
    virtual void exitGNode(const GNode*) {}
    virtual void processAfterCopying(const GNode* /*source*/, GNode* /*copy*/) {}
    virtual bool preserveGFilter(const GFilter*) { return true; }      // false: replaced by a plain group
    virtual bool preserveGInstance(const GInstance*) { return true; }  // false: copies its content instead
};

class GCopyTrfVisitor {
public:
    explicit GCopyTrfVisitor(const Trf& trf = Trf(), bool flattensInstances = false,
                             CopyGVisitorHelper* helper = nullptr)
        : m_trf(trf), m_flattens(flattensInstances), m_helper(helper) {}

    // Null if the transform is unsuitable or nothing is left.
    Owner<GNode> copy(const GNode* node);
    Err modify(GNode* node) const;  // in place

private:
    Owner<GNode> copyNode(const GNode& node);
    Owner<GNode> copyInstance(const GInstance& instance);
    Trf m_trf;
    bool m_flattens;
    CopyGVisitorHelper* m_helper;
};

// The copy as a GRep; null if it isn't one.
Owner<GRep> copyGNodeToGRep(const GNode* node, GCopyTrfVisitor& visitor);
