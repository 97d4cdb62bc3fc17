// Copy settings for one link: the types that copies get, and which elements were copied from it.
#pragma once

#include "Ostrel/ForeignElemRef.h"
#include "TovelDB/Document/Element.h"

// Special values for the copy type: don't copy, or copy the original's type together with its family.
inline constexpr ElementId CWP_DONT_COPY_TYPE{-2}, CWP_COPY_ORIGINAL_TYPE{-3};

struct CopyBehavior {
    enum Enum : int { Copy = 0, DontCopy = 2 };  // 2: elements of the category are not copied
};

class CopyWatchProperties : public Element {
    A_CLASS(CopyWatchProperties)
public:
    CopyWatchProperties(ADocument* doc, ElementId linkInstanceId);
    static const CopyWatchProperties* find(const ADocument* doc, ElementId linkInstanceId);  // null if there are none
    static CopyWatchProperties* getOrCreate(ADocument* doc, ElementId linkInstanceId);

    ElementId getLinkInstanceId() const { return m_linkInstanceId; }
    CopyBehavior::Enum getCopyBehavior(ElementId category) const;
    void setCopyBehavior(ElementId category, CopyBehavior::Enum behavior);
    // The type that copies of elements of the linked type get. The default is CWP_COPY_ORIGINAL_TYPE.
    ElementId getCopyType(ForeignElemRef type) const;
    void setCopyType(ForeignElemRef type, ElementId copyType);
    // Works for types and components; -1 if it was not copied or the copy was deleted.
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
