/*
 * Orders the families of a document by nesting. The sort collects every family element, lets a
 * topological sort ask NestedFamiliesFn for the families nested in each one, and then filters the
 * ordered list. Nesting is worked out from the members of a family, each of which is traced back
 * to its own family by findFamily.
 */
#include "TovelDB/Families/FamilySorter.h"

#include "Ostrel/TopoSort.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Search/ElemIter.h"

#include <algorithm>

namespace {

// The element itself if it is a family, or the family of its type.
ElementId findFamily(const ADocument* doc, const Element* element) {
    if (!element)
        return ElementId();
    if (asKindOf<const FamilyBase>(element))
        return element->getId();
    // A type names its family directly; any other element is followed through its type, and
    // without a type the result is an invalid id.
    const auto* type = asKindOf<const ElementType>(element);
    if (!type)
        type = doc->getElementAs<ElementType>(element->getTypeId());
    return type ? type->getSymbolFamilyId() : ElementId();
}

// Nested families are parents, so they are sorted first.
class NestedFamiliesFn : public kvo::Closure2<ElementId, Arr<ElementId>*, Err> {
public:
    explicit NestedFamiliesFn(const ADocument* doc) : m_doc(doc) {}

    Err operator()(ElementId familyId, Arr<ElementId>* nested) const override {
        kvo::Set<ElementId> found;
        auto add = [&](ElementId memberId) {
            const Element* member = m_doc->getElement(memberId);
            const ElementId id = findFamily(m_doc, member);
            const FamilyHelper* helper = member ? member->getFamilyHelper() : nullptr;
            // The family's own types lead back to the family itself and would make it its own
            // parent, so they are left out. A member's helper can also veto the relation. Two
            // members of the same nested family give one entry, because `found` is a set.
            if (id != familyId && m_doc->getElementAs<FamilyBase>(id) &&
                !(helper && helper->skipMyParentInFamilySort(id)))
                found.insert(id);
        };
        const auto* family = m_doc->getElementAs<FamilyBase>(familyId);
        for (const auto& [id, index] : family->getContents())
            add(id);
        if (const FamilyDocument* document = family->getFamilyDocument())
            for (const auto& [big, small] : document->getBig2SmallMap())
                add(big);
        nested->append(found.begin(), found.end());
        return Err_Success;
    }

private:
    const ADocument* m_doc;
};

}  // namespace

Err FamilySorter::sort(const ADocument* doc, Arr<ElementId>* sorted, bool topLevelOnly, Arr<ElementId>* cycle) {
    kvo::Set<ElementId> families;
    for (ElemIter it(*doc, FamilyBase::s_GetARunTimeClass()); !it.isDone(); it.increment())
        families.insert(it.elementId());
    Arr<ElementId> all;
    const Err result = topoSortElementIds(families, NestedFamiliesFn(doc), &all, cycle);
    if (cycle)
        std::reverse(cycle->begin(), cycle->end());  // so that each family nests the next
    // Filtering waits until after the sort because dropped families still carry order: if A nests
    // N and N nests B, B must precede A even when N is left out.
    for (ElementId id : all) {
        const ElementId holder = doc->getElement(id)->getFamilyId();
        // Families held by the document's owner family count as top level. With owner family 10,
        // family 20 held by 10 is kept, while 30 held by 20 is nested.
        const bool isNested = holder.getInt() >= 0 && holder != doc->getOwnerFamilyId();
        if (id != doc->getOwnerFamilyId() && !(topLevelOnly && isNested))
            sorted->append(id);
    }
    return result;
}
