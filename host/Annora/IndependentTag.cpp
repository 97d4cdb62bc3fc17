#include "Annora/IndependentTag.h"

#include "Annora/KeynoteTag.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/AtomType.h"

A_CLASS_DEF(IndependentTag, Element, A_CREATE)
A_FIELDS(IndependentTag, 1, A_F(m_tagged), A_F(m_head), A_F(m_orientation), A_F(m_oLeader))
A_CLASS_DEF(KeynoteTag, IndependentTag, A_KIND_ONLY)

IndependentTag::IndependentTag() = default;
IndependentTag::~IndependentTag() = default;

IndependentTag::IndependentTag(ADocument* doc, ElementId viewId, const HostOrLinkElementId& tagged, const XYZ& head,
                               bool withLeader, int orientation, ElementId typeId, int)
    : Element(doc), m_tagged(tagged), m_head(head), m_orientation(orientation) {
    setOwnerDBViewId(viewId);
    if (typeId.isValid())
        changeTypeIdInternal(typeId, nullptr, false);
    if (withLeader)
        m_oLeader.reset(new Leader(head));
}

bool IndependentTag::isTaggingLink_() const { return m_tagged.isLinked(); }

void IndependentTag::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                        DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    parents->insert(m_tagged.hostId());
    if (getTypeId().isValid())
        parents->insert(getTypeId());
    Element::addDeletionParents(args, parents, dependencies, referenced);
}
