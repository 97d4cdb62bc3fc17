#define A_SOURCE "Family\\FamilySorter"
#include "TovelDB/Families/FamilySorter.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Search/ElemIter.h"

#include <map>

namespace {

// The family that an element brings along: itself, or that of its type.
ElementId findFamily(const ADocument* doc, const Element* element) {
    if (!element)
        return ElementId();
    if (asKindOf<const FamilyBase>(element))
        return element->getId();
    const auto* type = asKindOf<const ElementType>(element);
    if (!type)
        type = doc->getElementAs<ElementType>(element->getTypeId());
    return type ? type->getSymbolFamilyId() : ElementId();
}

kvo::Set<ElementId> findNestedFamilies(const ADocument* doc, const FamilyBase* family) {
    kvo::Set<ElementId> nested;
    auto add = [&](ElementId memberId) {
        const Element* member = doc->getElement(memberId);
        const ElementId id = findFamily(doc, member);
        const FamilyHelper* helper = member ? member->getFamilyHelper() : nullptr;
        if (id.getInt() >= 0 && id != family->getId() && !(helper && helper->skipMyParentInFamilySort(id)))
            nested.insert(id);
    };
    for (const auto& [id, index] : family->getContents())
        add(id);
    if (const FamilyDocument* document = family->getFamilyDocument())
        for (const auto& [big, small] : document->getBig2SmallMap())
            add(big);
    return nested;
}

class Sorter {
public:
    Sorter(const ADocument* doc, Arr<ElementId>* sorted, Arr<ElementId>* cycle)
        : m_doc(doc), m_sorted(sorted), m_cycle(cycle) {}

    // Nested families first. The way down is kept, so that a cycle can be named.
    void visit(ElementId id, Arr<ElementId>& path) {
        const FamilyBase* family = m_doc->getElementAs<FamilyBase>(id);
        if (!family || m_isDone[id])
            return;
        if (int start = path.find(id); start >= 0) {
            if (!m_hasCycle && m_cycle)
                m_cycle->append(path.begin() + start, path.end());
            m_hasCycle = true;
            return;
        }
        path.append(id);
        for (ElementId nested : findNestedFamilies(m_doc, family))
            visit(nested, path);
        path.pop_back();
        if (!std::exchange(m_isDone[id], true))
            m_sorted->append(id);
    }
    bool hasCycle() const { return m_hasCycle; }

private:
    const ADocument* m_doc;
    Arr<ElementId>* m_sorted;
    Arr<ElementId>* m_cycle;
    std::map<ElementId, bool> m_isDone;
    bool m_hasCycle = false;
};

}  // namespace

Err FamilySorter::sort(const ADocument* doc, Arr<ElementId>* sorted, bool, bool topLevelOnly, Arr<ElementId>* cycle) {
    Arr<ElementId> all;
    Sorter sorter(doc, &all, cycle);
    for (ElemIter it(*doc, FamilyBase::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        Arr<ElementId> path;
        sorter.visit(it.elementId(), path);
    }
    for (ElementId id : all) {
        const ElementId holder = doc->getElement(id)->getFamilyId();
        const bool isNested = holder.getInt() >= 0 && holder != doc->getOwnerFamilyId();
        if (id != doc->getOwnerFamilyId() && !(topLevelOnly && isNested))
            sorted->append(id);
    }
    return sorter.hasCycle() ? Err_Failure : Err_Success;
}
