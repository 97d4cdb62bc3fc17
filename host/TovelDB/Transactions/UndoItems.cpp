/*
 * Records single changes of a document as items that swap their recorded state with the current
 * one, and applies lists of such items in either direction. The make functions return the item
 * classes as plain UndoItem pointers, so callers depend on the interface alone. While a list is
 * applied, exchangeOne exchanges one item after the other and keeps the net sets of added and
 * removed ids, which exchangeAll hands to the application data at the end. The order is essential:
 * an item only fits the document as it was directly after its change for undo, or directly before
 * it for redo.
 */
#include "TovelDB/Transactions/UndoItems.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/MemoryReserve.h"
#include "Ostrel/ObjectText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Regeneration/GeomRebuild.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/PendingState.h"

#include <algorithm>
#include <new>
#include <unordered_map>

namespace {

// Estimates an element's memory as twice the size of its text. Only some elements of each class are measured, more
// often if they are large, and none while memory is running out: a change is recorded all the same.
std::size_t estimateMemoryOf(const Element* element) {
    struct Sample {
        // The last measured size in bytes; 0 until a measurement has succeeded.
        std::size_t size = 0;
        // Calls that are still answered with the stored size before the next measurement.
        std::size_t numToSkip = 0;
    };
    // Each thread has its own samples, so no lock is needed.
    static thread_local std::unordered_map<const ARuntimeClass*, Sample> samples;
    if (!element)
        return 0;
    Sample& sample = samples[element->getRuntimeClass()];
    // A class without a size is measured at once. When numToSkip is 0, the decrement makes it wrap
    // around to a huge number, so both paths below must set it again.
    if (sample.size == 0 || sample.numToSkip-- == 0) {
        try {
            sample.size = 2 * ObjectWriter().write(*element).size();
        } catch (const std::bad_alloc&) {
            // Lets the next call try again. With the wrapped counter, the class would practically
            // never be measured again. The result is the previous size, or 0 if there is none yet.
            sample.numToSkip = 0;
            return sample.size;
        }
        // After an element of 200 bytes, the next 500 of its class aren't measured; after one of
        // 5000 bytes it is 100, because 100000 / 5000 = 20 is below the minimum.
        sample.numToSkip = std::max<std::size_t>(100000 / sample.size, 100);
    }
    return sample.size;
}

// Thousands of elements may change at once.
template <class Visit>
void visitPendingStates(const Element& element, Visit&& visit) {
    const ARuntimeClass* itsClass = element.getRuntimeClass();
    for (const RegisterPendingState* state : RegisterPendingState::getAll())
        if (itsClass->isDerivedFrom(state->kind))
            visit(*state);
}

// The previous stored fields and pending state of an element. The element object itself stays in the document.
class ElementChangedItem : public UndoItem, public UndoElement {
public:
    // Pending state isn't part of what copyObject copies, so it is added to the image separately.
    // Without an image, exchange does nothing.
    ElementChangedItem(ADocument* doc, const Element& element, long lastSaved)
        : m_doc(doc), m_id(element.getId()), m_lastSaved(lastSaved), m_image(copyObject(element)) {
        if (m_image)
            visitPendingStates(element, [&](const auto& state) { state.copy(element, m_image.get()); });
    }
    ~ElementChangedItem() override { destroyElement(std::move(m_image)); }

    void exchange(ADocument* doc) override {
        Element* element = doc->getElement(m_id);
        if (!element || !m_image)
            return;
        // The exchange of the pending state is prepared while the element and the image still have
        // their own fields, and completed after these are swapped. States without an exchange
        // function are left alone.
        std::vector<std::function<void()>> pending;
        visitPendingStates(*element, [&](const auto& state) {
            if (state.exchange)
                pending.push_back(state.exchange(element, m_image.get()));
        });
        swapFields(*element, *m_image);
        for (const auto& exchange : pending)
            exchange();
        // After the swap, m_image has the state that was in the document until now, and this is
        // what the rebuild is given.
        if (GeomRebuild* rebuild = element->getGeomRebuild().get())
            rebuild->keepRunningStep(*m_image);
        // The id is set only while onElementRestored runs, so that it can't affect the next
        // element. An unchanged set of dependencies is the same in both directions, so the flag
        // holds for undo and redo.
        RegenDependencyIndex& dependencies = doc->getRegenDependencyIndex();
        dependencies.setKept(m_keepsDependencies ? m_id : ElementId());
        doc->onElementRestored(m_id);
        dependencies.setKept(ElementId());
    }
    UndoElement* getUndoElement() override { return this; }
    void repoint(ADocument* from, ADocument* to) override {
        if (m_doc == from)
            m_doc = to;
    }
    std::size_t estimateMemory() const override { return estimateMemoryOf(m_image.get()); }
    // If the element's previous stamp is 7 and the question is about 5, an item with an older
    // state was already recorded since then. With a previous stamp of 3, this item is the first
    // and is needed.
    bool isNeedlessSince(long stamp) const override { return m_lastSaved >= stamp; }
    void keepsDependencies() override { m_keepsDependencies = true; }
    Element* getElement() const override { return m_image.get(); }
    ElementId getElementId() const override { return m_id; }
    ADocument* getDocument() const override { return m_doc; }

private:
    ADocument* m_doc;
    ElementId m_id;
    long m_lastSaved;  // the element's previous stamp
    bool m_keepsDependencies = false;
    Owner<Element> m_image;
};

// An element that was added or removed. It keeps its address.
class ElementPresenceItem : public UndoItem, public UndoElement {
public:
    ElementPresenceItem(ADocument* doc, ElementId id, Owner<Element> removed)
        : m_doc(doc), m_id(id), m_removed(std::move(removed)) {}
    ~ElementPresenceItem() override { destroyElement(std::move(m_removed)); }

    void exchange(ADocument* doc) override {
        ElementTable& elements = doc->getElementTable();
        // An owned element goes into the table; otherwise the element is taken out and owned here.
        // So m_removed alternates with each call, and with it the answer of getAddedAndRemovedIds.
        if (m_removed)
            elements.insert(m_id, std::move(m_removed));
        else
            m_removed = elements.take(m_id);
        doc->onElementRestored(m_id);
    }
    UndoElement* getUndoElement() override { return this; }
    void repoint(ADocument* from, ADocument* to) override {
        if (m_doc == from)
            m_doc = to;
    }
    void getAddedAndRemovedIds(std::vector<ElementId>* coming, std::vector<ElementId>* going) const override {
        (m_removed ? coming : going)->push_back(m_id);
    }
    // The element counts only while the item owns it; the 64 bytes are for the item.
    std::size_t estimateMemory() const override { return 64 + estimateMemoryOf(m_removed.get()); }
    Element* getElement() const override { return m_removed.get(); }
    ElementId getElementId() const override { return m_id; }
    ADocument* getDocument() const override { return m_doc; }

private:
    ADocument* m_doc;
    ElementId m_id;
    Owner<Element> m_removed;  // null while the element is in the document
};

// An element whose object was replaced by another one under the same id. Unlike with a changed
// element, the address in the document differs after each exchange. The id neither comes nor goes,
// so the empty default of getAddedAndRemovedIds is right.
class ElementReplacedItem : public UndoItem, public UndoElement {
public:
    ElementReplacedItem(ADocument* doc, ElementId id, Owner<Element> previous)
        : m_doc(doc), m_id(id), m_other(std::move(previous)) {}
    ~ElementReplacedItem() override { destroyElement(std::move(m_other)); }

    void exchange(ADocument* doc) override {
        // The item gives up its object and owns the displaced one from then on.
        m_other = doc->getElementTable().replace(m_id, std::move(m_other));
        doc->onElementRestored(m_id);
    }
    UndoElement* getUndoElement() override { return this; }
    void repoint(ADocument* from, ADocument* to) override {
        if (m_doc == from)
            m_doc = to;
    }
    Element* getElement() const override { return m_other.get(); }
    ElementId getElementId() const override { return m_id; }
    ADocument* getDocument() const override { return m_doc; }

private:
    ADocument* m_doc;
    ElementId m_id;
    Owner<Element> m_other;
};

// The application data of one type, copied when the item is made. The image has its own document
// pointer, so repoint changes it there; the image may be null.
class AppInfoItem : public UndoItem {
public:
    AppInfoItem(ADocument* doc, int infoType)
        : m_infoType(infoType), m_image(doc->getAppInfos()->copyForUndo(infoType)) {}
    void exchange(ADocument* doc) override { doc->getAppInfos()->swapWithImage(m_infoType, m_image); }
    void repoint(ADocument* from, ADocument* to) override {
        if (m_image && m_image->getADocument() == from)
            m_image->setADocument(to);
    }

private:
    int m_infoType;
    Owner<AppInfo> m_image;
};

// The whole list of warnings, copied when the item is made, which must therefore happen before
// they change.
class WarningsItem : public UndoItem {
public:
    explicit WarningsItem(ADocument* doc) : m_warnings(doc->getDocWarnings()->getWarnings()) {}
    void exchange(ADocument* doc) override {
        ADocWarnings::List present = doc->getDocWarnings()->getWarnings();
        doc->getDocWarnings()->setWarnings(std::move(m_warnings));
        m_warnings = std::move(present);
    }
    void repoint(ADocument*, ADocument*) override {}

private:
    ADocWarnings::List m_warnings;
};

// The document swaps its state with m_state in place, so the next exchange restores what this one
// has replaced.
class OwnerFamilyItem : public UndoItem {
public:
    explicit OwnerFamilyItem(ADocument* doc) : m_state(doc->getOwnerFamilyState()) {}
    void exchange(ADocument* doc) override { doc->exchangeOwnerFamilyState(m_state); }
    void repoint(ADocument*, ADocument*) override {}

private:
    ADocument::OwnerFamilyState m_state;
};

// The changes that a project's transaction has made in a content document.
class ContentDocumentItem : public UndoItem {
public:
    ContentDocumentItem(ADocument* contentDoc, UndoItemList::Items items)
        : m_contentDoc(contentDoc), m_items(std::move(items)) {}

    // The given document is ignored, because the nested items belong to the content document. If
    // that no longer exists, nothing happens.
    void exchange(ADocument*) override {
        ADocument* doc = m_contentDoc.get();
        if (!doc)
            return;
        // The items were recorded while the changes were made, so the first exchange undoes them
        // and the next one redoes them.
        if (m_isDone)
            exchangeBackwards(m_items, doc);
        else
            exchangeForwards(m_items, doc);
        m_isDone = !m_isDone;
        doc->getTransactions().changedByUndoOfProject();
    }
    void repoint(ADocument*, ADocument*) override {}
    std::size_t estimateMemory() const override {
        std::size_t memory = 0;
        for (const auto& item : m_items)
            memory += item->estimateMemory();
        return memory;
    }

private:
    WeakPointer<ADocument> m_contentDoc;
    UndoItemList::Items m_items;
    bool m_isDone = true;
};

// Exchanges one item and updates the net effect of the run on the ids.
void exchangeOne(UndoItem& item, ADocument* doc, kvo::Set<ElementId>& back, kvo::Set<ElementId>& gone) {
    std::vector<ElementId> coming, going;
    // This must come before the exchange, after which a presence item would report the opposite.
    item.getAddedAndRemovedIds(&coming, &going);
    item.exchange(doc);
    for (ElementId id : coming) {
        // If element 7 was added and later deleted, undoing the deletion puts 7 into `back`, and
        // undoing the addition takes it out again. It ends up in neither set.
        if (!gone.erase(id))
            back.insert(id);
    }
    for (ElementId id : going) {
        if (!back.erase(id))
            gone.insert(id);
    }
}

// The iterators decide the direction. The application data is rebuilt once, after the last item,
// when the elements have reached their final state; an empty range doesn't touch it.
template <class Iterator>
void exchangeAll(Iterator begin, Iterator end, ADocument* doc) {
    if (begin == end)
        return;
    const MemoryReserve reserve;
    kvo::Set<ElementId> back, gone;
    for (; begin != end; ++begin)
        exchangeOne(**begin, doc, back, gone);
    doc->getAppInfos()->rebuildAfterUndo(back, gone);
}

}  // namespace

// Call this before the element changes, because its current fields are copied here.
std::unique_ptr<UndoItem> makeElementChangedItem(ADocument* doc, const Element& element, long lastSaved) {
    return std::make_unique<ElementChangedItem>(doc, element, lastSaved);
}
std::unique_ptr<UndoItem> makeElementPresenceItem(ADocument* doc, ElementId id, Owner<Element> removed) {
    return std::make_unique<ElementPresenceItem>(doc, id, std::move(removed));
}
std::unique_ptr<UndoItem> makeElementReplacedItem(ADocument* doc, ElementId id, Owner<Element> previous) {
    return std::make_unique<ElementReplacedItem>(doc, id, std::move(previous));
}
std::unique_ptr<UndoItem> makeAppInfoItem(ADocument* doc, int infoType) {
    return std::make_unique<AppInfoItem>(doc, infoType);
}
std::unique_ptr<UndoItem> makeWarningsItem(ADocument* doc) { return std::make_unique<WarningsItem>(doc); }
std::unique_ptr<UndoItem> makeOwnerFamilyItem(ADocument* doc) { return std::make_unique<OwnerFamilyItem>(doc); }
// The items must be in the order of recording, with their changes still in effect in the content
// document.
std::unique_ptr<UndoItem> makeContentDocumentItem(ADocument* contentDoc, UndoItemList::Items items) {
    return std::make_unique<ContentDocumentItem>(contentDoc, std::move(items));
}

// If an element went from A to B to C, its items hold A and B. Backwards, the second item turns C
// into B and the first turns B into A. In the other order, the element would end up as B.
// Afterwards the items hold B and C, ready for the forward direction.
void exchangeBackwards(UndoItemList::Items& items, ADocument* doc) { exchangeAll(items.rbegin(), items.rend(), doc); }
void exchangeForwards(UndoItemList::Items& items, ADocument* doc) { exchangeAll(items.begin(), items.end(), doc); }

UndoItemList::UndoItemList() = default;
UndoItemList::~UndoItemList() = default;

// A list without a living document also counts as empty. begin() and end() don't make this check.
bool UndoItemList::isEmpty() const {
    const ADocument* doc = m_document.get();
    return m_items.empty() || !doc || doc->getTransactions().getState() != m_state;
}

// Also destroys the elements that the items own at the moment.
void UndoItemList::clear() { m_items.clear(); }

void UndoItemList::repoint(ADocument* from, ADocument* to) {
    for (auto& item : m_items)
        item->repoint(from, to);
}

void UndoElement::preTouchElement(ADocument* doc, ElementId id) { doc->preTouchElement(id); }
