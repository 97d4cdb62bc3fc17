// Recorded changes of a document. Each item swaps the recorded state with the current one, so a list works in both
// directions: backwards for undo, forwards for redo. Items own the objects that aren't currently in the document.
//
// Lists can also be used without undo: ADocUndoAndFailureSwapper fills a list and can apply it again.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "Ostrel/WeakPointer.h"

#include <memory>
#include <vector>

class ADocument;
class Element;

// The element of an undo item in the state that isn't currently in the document.
class UndoElement {
public:
    virtual ~UndoElement() = default;
    virtual Element* getElement() const = 0;  // null if the item doesn't hold one at the moment
    virtual ElementId getElementId() const = 0;
    virtual ADocument* getDocument() const = 0;
    static void preTouchElement(ADocument* doc, ElementId id);
};

class UndoItem {
public:
    virtual ~UndoItem() = default;
    // Swaps the recorded state with the document's. Calling it twice has no effect.
    virtual void exchange(ADocument* doc) = 0;
    virtual UndoElement* getUndoElement() { return nullptr; }
    // Redirects references in the item to another document.
    virtual void repoint(ADocument* from, ADocument* to) = 0;
    // The ids that the exchange will add to the document, and those it will remove.
    virtual void getAddedAndRemovedIds(std::vector<ElementId>* /*coming*/, std::vector<ElementId>* /*going*/) const {}
    virtual std::size_t estimateMemory() const { return 64; }  // in bytes
    // Whether an earlier state of the same element was recorded since the stamp, which makes this one unnecessary.
    virtual bool isNeedlessSince(long /*stamp*/) const { return false; }
    // Called at the end of the change if the element's dependencies are the same before and after it.
    virtual void keepsDependencies() {}
};

class UndoItemList {
public:
    using Items = std::vector<std::unique_ptr<UndoItem>>;

    UndoItemList();
    ~UndoItemList();
    UndoItemList(const UndoItemList&) = delete;
    UndoItemList& operator=(const UndoItemList&) = delete;

    // Also true if the document has changed since the list was recorded, because the list is then invalid.
    bool isEmpty() const;
    int size() const { return isEmpty() ? 0 : static_cast<int>(m_items.size()); }
    Items::const_iterator begin() const { return m_items.begin(); }
    Items::const_iterator end() const { return m_items.end(); }
    void clear();
    void repoint(ADocument* from, ADocument* to);

private:
    friend class ADocUndoAndFailureSwapper;
    Items m_items;
    WeakPointer<ADocument> m_document;
    long m_state = 0;  // state of the document when the list was recorded
};
