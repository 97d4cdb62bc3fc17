// A tag in a view that shows values of another element, with or without a leader to it.
#pragma once

#include "Annora/Leader.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Element.h"

class IndependentTag : public Element {
    A_CLASS(IndependentTag)
public:
    IndependentTag(ADocument* doc, ElementId viewId, const HostOrLinkElementId& tagged, const XYZ& head,
                   bool withLeader = false, int orientation = 0, ElementId typeId = ElementId(), int = -1);
    ~IndependentTag() override;

    const HostOrLinkElementId& getTaggedElementId() const { return m_tagged; }
    bool isTaggingLink_() const;
    const XYZ& getHead() const { return m_head; }
    const Leader* getLeader() const { return m_oLeader.get(); }

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    IndependentTag();

private:
    HostOrLinkElementId m_tagged;
    XYZ m_head;
    int m_orientation = 0;
    Owner<Leader> m_oLeader;
};
