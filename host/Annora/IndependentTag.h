// A tag in a view that displays values of another element, optionally with a leader. The leader ends at the element
// until its end is moved by the user.
#pragma once

#include "Annora/Leader.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Element.h"

class RegisterPendingState;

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
    Err moveLeaderEnd(const XYZ& vector);  // Err_NotApplicable without a leader

    // Element
    ElementId getCategoryId() const override;  // category of its type
    Err move(const double* vector, Arr<Atom>* atoms) override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    Err finishOrGetParents(Arr<Atom>* parents) override;
    GRep* generateGRep(const DBView* view, bool* visible) override;  // its type's graphics with the element's values
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    IndependentTag();
    void fieldsReplaced_() override;

private:
    friend class TagMoveHelper;
    Err transformTag(const Trf& trf, Arr<Atom>* atoms);
    void followTagged(const XYZ& place);
    bool followsByItself() const;

    HostOrLinkElementId m_tagged;
    XYZ m_head;
    int m_orientation = 0;
    // The position of the element when the tag was last updated, and how far the tag has been moved since.
    XYZ m_anchor;
    XYZ m_moved;
    bool m_hasAnchor = false;
    static const RegisterPendingState s_moved;
    Owner<Leader> m_oLeader;
};
