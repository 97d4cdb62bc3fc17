// Monitors an element of a linked document on behalf of an element here, usually its copy.
#pragma once

#include "Pictal/Pick.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Links/WatchRule.h"

class CopyWatchProperties;

class WatchElem : public Element {
    A_CLASS(WatchElem)
public:
    WatchElem(ADocument* doc, ElementId watchingId, const Pick& watched);

    ElementId getWatchingId() const { return m_watchingId; }
    Element* getWatchingElement() const;
    Pick getWatchedPick() const;
    const CopyWatchProperties* getCopyWatchProperties() const;  // of the link; may be null
    void addWatchRule(Owner<WatchRule> rule);
    MonitorRelationshipCell* getMonitorCell() const;

    // Element
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    WatchElem() = default;

private:
    ElementId m_watchingId;
    HostOrLinkElementId m_watchedId;
};
