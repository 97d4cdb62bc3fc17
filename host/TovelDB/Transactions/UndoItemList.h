// Recorded changes of a document. Every item exchanges the recorded state with the present one, so one list runs both
// ways: backwards to undo, forwards to redo. Items own what is not in the document at the moment.
//
// A list can also be kept apart from undo: ADocUndoAndFailureSwapper fills it, and applies a filled one again.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "Ostrel/WeakPointer.h"

#include <memory>
#include <vector>

class ADocument;
class Element;

// The element of an undo item, as it is when it is not in the document.
class UndoElement {
public:
    virtual ~UndoElement() = default;
    virtual Element* getElement() const = 0;  // null when the item holds none at the moment
    virtual ElementId getElementId() const = 0;
    virtual ADocument* getDocument() const = 0;
    static void preTouchElement(ADocument* doc, ElementId id);
};

class UndoItem {
public:
    virtual ~UndoItem() = default;
    // Exchanges the recorded state with the document's. Called twice it changes nothing.
    virtual void exchange(ADocument* doc) = 0;
    virtual UndoElement* getUndoElement() { return nullptr; }
    // Aims what the item holds at another document.
    virtual void repoint(ADocument* from, ADocument* to) = 0;
    // Ids that are in the document now and will be gone after the exchange, and the other way round.
    virtual void getIdsComingAndGoing(std::vector<ElementId>* /*coming*/, std::vector<ElementId>* /*going*/) const {}
    virtual std::size_t estimateMemory() const { return 64; }  // in bytes
    // Whether the transactions since the stamp hold an earlier state of the same element, which is enough to undo both.
    virtual bool isNeedlessSince(long /*stamp*/) const { return false; }
    // At the end of the change: the element depends on the same others on both sides of it.
    virtual void keepsDependencies() {}
};

class UndoItemList {
public:
    using Items = std::vector<std::unique_ptr<UndoItem>>;

    UndoItemList();
    ~UndoItemList();
    UndoItemList(const UndoItemList&) = delete;
    UndoItemList& operator=(const UndoItemList&) = delete;

    // Also true once the document on which the list was recorded has really changed since: the list no longer fits.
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
    long m_state = 0;  // of the document when the list was recorded
};
