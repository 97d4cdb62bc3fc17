// Copies graphics under a transform, or moves them in place. Ids and styles stay.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"

class GFilter;
class GInstance;
class GNode;
class GRep;

// Says what becomes of single nodes.
class CopyGVisitorHelper {
public:
    virtual ~CopyGVisitorHelper() = default;
    virtual bool enterGNode(const GNode*) { return true; }  // false: left out with all below
    virtual void exitGNode(const GNode*) {}
    virtual void processAfterCopying(const GNode* /*source*/, GNode* /*copy*/) {}
    virtual bool preserveGFilter(const GFilter*) { return true; }      // false: a plain group takes its place
    virtual bool preserveGInstance(const GInstance*) { return true; }  // false: a copy of what it draws takes its place
};

class GCopyTrfVisitor {
public:
    explicit GCopyTrfVisitor(const Trf& trf = Trf(), bool flattensInstances = false,
                             CopyGVisitorHelper* helper = nullptr)
        : m_trf(trf), m_flattens(flattensInstances), m_helper(helper) {}

    // Null for an unfit transform, or when nothing is left.
    Owner<GNode> copy(const GNode* node);
    Err modify(GNode* node) const;  // in place

private:
    Owner<GNode> copyNode(const GNode& node);
    Owner<GNode> copyInstance(const GInstance& instance);
    Trf m_trf;
    bool m_flattens;
    CopyGVisitorHelper* m_helper;
};

// The copy as a representation; null when it is none.
Owner<GRep> copyGNodeToGRep(const GNode* node, GCopyTrfVisitor& visitor);
