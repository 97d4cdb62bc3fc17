// What one link contributes to the document: which types its copies have, and what was copied from it.
#pragma once

#include "Ostrel/ForeignElemRef.h"
#include "TovelDB/Document/Element.h"

// In the place of a type: the original's own type, copied with its family, or no copy at all.
inline constexpr ElementId CWP_DONT_COPY_TYPE{-2}, CWP_COPY_ORIGINAL_TYPE{-3};

struct CopyBehavior {
    enum Enum : int { Copy = 0, DontCopy = 2 };  // 2: the category is left out
};

class CopyWatchProperties : public Element {
    A_CLASS(CopyWatchProperties)
public:
    CopyWatchProperties(ADocument* doc, ElementId linkInstanceId);
    static const CopyWatchProperties* find(const ADocument* doc, ElementId linkInstanceId);  // null without any
    static CopyWatchProperties* getOrCreate(ADocument* doc, ElementId linkInstanceId);

    ElementId getLinkInstanceId() const { return m_linkInstanceId; }
    CopyBehavior::Enum getCopyBehavior(ElementId category) const;
    void setCopyBehavior(ElementId category, CopyBehavior::Enum behavior);
    // For copies of what is of the linked type. Without a choice it is CWP_COPY_ORIGINAL_TYPE.
    ElementId getCopyType(ForeignElemRef type) const;
    void setCopyType(ForeignElemRef type, ElementId copyType);
    // Types and components; -1 for what was not copied, or whose copy has gone.
    ElementId getCopy(ForeignElemRef original) const;
    void setCopy(ForeignElemRef original, ElementId copy);

    // Element
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    CopyWatchProperties() = default;

private:
    ElementId m_linkInstanceId;
    kvo::Map<ElementId, CopyBehavior::Enum> m_behaviors;  // by category
    kvo::Map<ForeignElemRef, ElementId> m_copyTypes;
    kvo::Map<ForeignElemRef, ElementId> m_copies;
};
