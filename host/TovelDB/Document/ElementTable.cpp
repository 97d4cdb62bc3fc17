/*
 * Keeps a document's elements in pages of slots addressed by id, beside an index of sorted ids for
 * each class. Elements enter through insert and leave through take, which keep slot, index, count
 * and the element's document pointer in step; replace is the one after the other. A query for all
 * elements scans the pages, while a query for a class gathers ids from the index. The counter for
 * new ids moves forward whenever ids are reserved or an element arrives with a higher one.
 */
#include "TovelDB/Document/ElementTable.h"

#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/FieldType.h"
#include "Ostrel/MemoryReserve.h"
#include "Pictal/GInstance.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/Element.h"

#include <algorithm>

ElementTable::~ElementTable() {
    const MemoryReserve reserve;
    // Remove each element before destroying it, because elements may access each other in their destructors.
    for (ElementId id : getIds())
        destroyElement(take(id));
}

// Id 2050 goes to page 2, slot 2, with 1024 slots per page. The id must not be negative, because
// quotient and remainder are used as indices directly.
void ElementTable::put(ElementId id, Element* element) {
    const size_t page = id.getInt() / kPageSize;
    if (page >= m_pages.size())
        m_pages.resize(page + 1);
    // Value-initialised, so the other slots of a new page start as null and count as free. Pages
    // that were skipped stay null, which find and getIds check for.
    if (!m_pages[page])
        m_pages[page] = std::make_unique<Page>();
    (*m_pages[page])[id.getInt() % kPageSize] = element;
}

// Graphics shared with a copy in another document refer to that document's types, which may be gone.
static bool drawsTypesOfAnother(const Element& element) {
    // Nodes that are neither instances nor component references are given the element's own
    // document and so pass.
    const auto isForeign = [&](const GNode* node) -> int {
        const auto* instance = asKindOf<const GInstance>(node);
        const auto* component = asKindOf<const GComponentRef>(node);
        const ADocument* document = instance    ? instance->getInstanceInfo().getDocument()
                                    : component ? component->getInstanceInfo().getDocument()
                                                : element.getDocument();
        return document == element.getDocument() ? GNodeSearchAnswer::Pass : GNodeSearchAnswer::Take;
    };
    Arr<GNode*> foreign;
    parseForGNodes_(const_cast<GRep*>(element.getGRep()), isForeign, &foreign);
    return !foreign.empty();
}

// The element must already belong to its new document, because the copy is made with that document
// around it.
static SharedConst<GRep> copyGraphicsFor(Element& element) {
    const Enclosing document(element.getDocumentObject_());
    const Enclosing around(document, &element, element.getRuntimeClass());
    const GRep* grep = element.getGRep();
    return SharedConst<GRep>(static_cast<GRep*>(ADDImpl::copyOf(grep, grep->getRuntimeClass(), around)));
}

void ElementTable::insert(ElementId id, Owner<Element> element) {
    std::set<int>& ids = m_idsByClass[element->getRuntimeClass()];
    // The position is only a hint to std::set, so a lower id, as after replace, is still sorted in
    // correctly.
    ids.insert(ids.end(), id.getInt());  // new ids ascend, so insert at the end
    element->m_id = id;
    element->m_document = m_doc;
    // Pointers to the document, for instance in an instance's placement, may still refer to the previous one.
    ADDImpl::settle(element.get(), element->getRuntimeClass(), Enclosing(element->getDocumentObject_()));
    if (drawsTypesOfAnother(*element))
        element->setSharedGRep(copyGraphicsFor(*element));
    put(id, element.release());
    ++m_size;
    setNextIdAtLeast(id.getInt() + 1);
}

Owner<Element> ElementTable::take(ElementId id) {
    Owner<Element> element(find(id));
    if (element) {
        // The set may become empty but its class stays in the index, so readers have to skip empty
        // sets.
        m_idsByClass[element->getRuntimeClass()].erase(id.getInt());
        put(id, nullptr);
        element->m_document = nullptr;
        --m_size;
    }
    return element;
}

Owner<Element> ElementTable::replace(ElementId id, Owner<Element> element) {
    // The old element has to go first, since insert expects a free id and would otherwise
    // overwrite its slot and count twice. If the id was free, the result is null.
    Owner<Element> previous = take(id);
    insert(id, std::move(element));
    return previous;
}

std::vector<ElementId> ElementTable::getIds(const ARuntimeClass* elementClass) const {
    std::vector<ElementId> found;
    if (!elementClass) {
        found.reserve(m_size);
        for (size_t page = 0; page < m_pages.size(); ++page)
            for (int place = 0; m_pages[page] && place < kPageSize; ++place)
                if ((*m_pages[page])[place])
                    found.push_back(ElementId(static_cast<int>(page) * kPageSize + place));
        return found;
    }
    int numClasses = 0;
    for (const auto& [storedClass, ids] : m_idsByClass) {
        if (ids.empty() || !storedClass->isDerivedFrom(elementClass))
            continue;
        ++numClasses;
        found.reserve(found.size() + ids.size());
        for (int id : ids)
            found.push_back(ElementId(id));
    }
    // One class yields sorted ids already. Two classes with 3, 9 and 5 are appended as 3, 9, 5 and
    // need sorting.
    if (numClasses > 1)
        std::sort(found.begin(), found.end());
    return found;
}

ElementId ElementTable::reserveIds(int count) {
    const ElementId first(m_nextId);
    m_nextId += std::max(count, 0);
    return first;
}

void destroyElement(Owner<Element> element) {
    // The owner is passed by value, so the element is deleted when the call ends, after its links
    // have been broken.
    if (element)
        element->breakLinks_();
}
