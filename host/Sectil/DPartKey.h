// Identifies a part by its sources, so that it can be recognised when it is recreated.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class DPartKey : public AObject {
    A_CLASS(DPartKey)
public:
    Owner<DPartKey> clone() const { return clone_(); }
    int compare(const DPartKey& other, bool = false) const;  // compares the class first
    void addDeletionParents(kvo::Set<ElementId>* parents) const { addDeletionParents_(parents); }
    bool updateForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted) { return updateForDeletion_(isDeleted); }

protected:
    virtual Owner<DPartKey> clone_() const = 0;
    virtual void addDeletionParents_(kvo::Set<ElementId>*) const {}
    virtual bool updateForDeletion_(const kvo::Closure1<ElementId, bool>&) { return false; }
    virtual int specializedCompare_(const DPartKey& other, bool) const = 0;  // for keys of the same class
};

// A part with a single source element.
class DPartKeyWithUniqueSource : public DPartKey {
    A_CLASS(DPartKeyWithUniqueSource)
public:
    explicit DPartKeyWithUniqueSource(const HostOrLinkElementId& source = HostOrLinkElementId()) : m_sourceId(source) {}
    const HostOrLinkElementId& getSourceId() const { return m_sourceId; }

protected:
    Owner<DPartKey> clone_() const override { return Owner<DPartKey>(new DPartKeyWithUniqueSource(m_sourceId)); }
    void addDeletionParents_(kvo::Set<ElementId>* parents) const override { parents->insert(m_sourceId.hostId()); }
    int specializedCompare_(const DPartKey& other, bool) const override;

private:
    HostOrLinkElementId m_sourceId;
};
