// A document: a project, a family, or the content document of a family that a project loaded. It owns its elements and
// makes every change to them safe.
//
// The parts behind the operations have headers of their own:
//   ElementTable          the elements by id and by class
//   DocTransactions       transactions, undo and redo
//   RegenStepRepository   touched atoms and waiting steps; regenerate() works them off
//   DocFailures, ADocWarnings, ElementDependencies, AppInfoManager, DocumentHistory
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/WeakPointer.h"
#include "TovelDB/Document/Atom.h"

#include <memory>
#include <utility>
#include <vector>

class ADocWarnings;
class AUnits;
class AfterExecutionCallback;
class AfterExecutionQueue;
class AppInfoManager;
class ContentTable;
class DBDrawing;
class DBView;
class DocFailures;
class DocTransactions;
class DocumentHistory;
struct DocumentFileState;
class ElemRecAccess;
class ElemRecIterTest;
class Element;
class ElementAndGRep;
class ElementDependencies;
class ElementTable;
class FailureMessage;
class FamilyBase;
class GRep;
class RegenDependencyIndex;
class RegenLog;
class RegenStep;
class RegenStepPredicate;
class RegenStepRepository;
class RegenTempDataEntry;
class RegenerateOptions;
class StyleSettings;
class UpdateForDeletionArgs;

class ADocument : public AObject, public ReferenceableClass {
    A_CLASS(ADocument)
public:
    ADocument();
    ~ADocument() override;
    ADocument(const ADocument&) = delete;
    ADocument& operator=(const ADocument&) = delete;

    // ---- Elements (ADocument_Elements.cpp) ----------------------------------------------------------------------
    Element* getElement(ElementId id) const;  // null for an id without element
    template <class T>
    T* getElementAs(ElementId id) const {
        return asKindOf<T>(getElement(id));
    }
    bool isElementValid(ElementId id) const { return getElement(id) != nullptr; }
    std::vector<ElementId> getAllElementIds() const;  // ascending
    // The one element of its kind (UniqueElementKind); null when the document has none.
    Element* getUniqueElement(int kind) const;

    // The document takes the element over, under the given or the next free id, and schedules its steps.
    ElementId addElement_impl(Element* element, ElementId id);
    ElementId addElement(Element* element) { return addElement_impl(element, ElementId()); }
    ElementId addSymbol(Element* type, ElementId id) { return addElement_impl(type, id); }
    // Copies that bring their graphics: taken over under consecutive ids from base. They get no steps and enter no
    // family: that is up to the caller.
    Err addElements(Arr<Element*>& elements, ElementId base, const Arr<ElementId>* familyIds);
    void addGRep(ElementId id, Owner<GRep> grep);
    void addGRep(ElementId id, GRep* grep);
    // Takes the element out and hands it to the caller; undo brings a copy back.
    Owner<Element> relinquishElement(ElementId id);
    Owner<GRep> relinquishGRep(ElementId id);
    // Puts another element under the id of the one that is there.
    Err replaceElement(ElementId id, Element* element);
    // Removes without asking anybody; deletion calls it at its end.
    void removeElement_(ElementId id);

    // Copies that are in no document but still name this one: their ids mean elements of it. Changing them changes
    // nothing here. With a predicate the copy forgets the elements for which it holds, as if they had been deleted.
    Owner<Element> copyElement(ElementId id) const;
    Owner<Element> copyElement_(ElementId id, const kvo::Closure1<ElementId, bool>& isGone) const;
    static Owner<Element> copyOfCopy(const Element& copy);  // of the same kind
    Owner<ElementAndGRep> copyElemAndGRep(const ElemRecAccess& record,
                                          const kvo::Closure1<ElementId, bool>* isGone = nullptr,
                                          UpdateForDeletionArgs* args = nullptr) const;

    ElementId reserveSequentialIds(int count);  // the first of a run without gaps
    ElementId getNextSequentialId() const;

    // ---- Deletion: with all that cannot live without the elements (ADocument_Elements.cpp) -----------------------
    Err deleteElementAndChildren(ElementId id);
    Err deleteElementsAndChildren(const Arr<ElementId>& ids);
    Err deleteElementsAndChildren(const kvo::Set<ElementId>& ids);
    void deleteElementDeferred(ElementId id);  // at the next commit, or at the end of the upgrades
    void computeDeletionClosure(const Arr<ElementId>& ids, kvo::Set<ElementId>* closure, kvo::Set<ElementId>* other,
                                bool flag) const;

    // ---- Changing (ADocument_Changes.cpp) -----------------------------------------------------------------------
    // Before any write to an element: saves how it was. False when writing is refused.
    bool preTouchElement(ElementId id);
    bool preTouchElement(const Element* element);
    void markAtomTouched(const Atom& atom);
    void markAtomTouched(int atomType, ElementId id, int otherData = -1) {
        markAtomTouched(Atom(atomType, id, otherData));
    }
    DocTransactions& getTransactions() const { return *m_transactions; }
    DocTransactions* getUndoMgrForWrite() { return m_transactions.get(); }
    bool isModified() const;
    void endEpisode();

    // ---- Regeneration (ADocument_Changes.cpp) -------------------------------------------------------------------
    Err regenerate(const RegenerateOptions& options, const ElemRecIterTest* elements = nullptr,
                   const RegenStepPredicate* steps = nullptr);
    RegenStepRepository* getRegenStepRepository() const { return m_repository; }
    void clearRegenSteps();
    Err addStepIfConsistent(RegenStep* step);  // takes over; Err_Success when the step will run
    // Data that lives for one regeneration, filed under an atom or a wildcard.
    RegenTempDataEntry* getRegenTempDataEntry(const Atom& atom) const;
    void setRegenTempDataEntry(const Atom& atom, RegenTempDataEntry* entry);
    bool isRubberbanding() const { return false; }
    RegenDependencyIndex& getRegenDependencyIndex() const { return *m_dependencyIndex; }

    // ---- After the transaction's regeneration (ADocument_Changes.cpp) --------------------------------------------
    // The document takes both over. The failure is posted only if the callback does not return 0; one that offers a
    // resolution is a question and is posted at once.
    void postAfterExecutionCallback(AfterExecutionCallback* callback, FailureMessage* failure);
    void postAfterExecutionCallback(Owner<AfterExecutionCallback> callback, Owner<FailureMessage> failure);
    // The severity is the definition's, whichever of these is called.
    void postError(FailureMessage* message);
    void postError(Owner<FailureMessage> message);
    void postFailure(FailureMessage* message);
    void postFailure(Owner<FailureMessage> message);
    DocFailures* getFailures() const { return m_failures.get(); }
    ADocWarnings* getDocWarnings() const { return m_warnings.get(); }

    // ---- Families and content documents (ADocument.cpp) ---------------------------------------------------------
    ElementId getOwnerFamilyId() const { return m_ownerFamilyId; }
    void setOwnerFamilyId(ElementId familyId, ElementId groupId = ElementId(), bool flag = false);
    ElementId getEditedGroupId() const { return m_editedGroupId; }
    FamilyBase* getOwnerFamilyBase() const;
    bool isFamilyOwned() const { return m_isFamilyOwned; }  // a family document, also while a family is edited in it
    void setFamilyOwned(bool familyOwned);
    // A content document names the document that it serves; all others name themselves.
    ADocument* getMainDocument() const { return m_mainDocument ? m_mainDocument : const_cast<ADocument*>(this); }
    void setMainDocument(ADocument* doc) { m_mainDocument = doc; }
    ADocument* getCoreDocument() const { return getMainDocument(); }
    bool isContentDocument() const { return m_mainDocument != nullptr; }
    ContentTable* getContentTable() const;  // of the top-level document, one for all depths

    // ---- State (ADocument.cpp) ----------------------------------------------------------------------------------
    // From the first element read to the end of the closing regeneration.
    bool isLoading() const { return m_loadingDepth > 0; }
    bool isBeforeDocUpgrade() const { return m_isBeforeUpgrade; }
    class LoadingScope {
    public:
        explicit LoadingScope(ADocument* doc) : m_doc(doc) { ++doc->m_loadingDepth; }
        ~LoadingScope() {
            if (m_doc)  // that of a family may go meanwhile
                --m_doc->m_loadingDepth;
        }
        LoadingScope(const LoadingScope&) = delete;
        LoadingScope& operator=(const LoadingScope&) = delete;

    private:
        WeakPointer<ADocument> m_doc;
    };
    void setBeforeDocUpgrade(bool before) { m_isBeforeUpgrade = before; }
    const AString& getTitle() const { return m_title; }
    void setTitle(const AString& title) { m_title = title; }
    const GUIDvalue& getGUID() const { return m_guid; }
    void setGUID(const GUIDvalue& guid) { m_guid = guid; }
    bool partitionsEnabled() const { return false; }
    GUIDvalue getPartitionGUIDOf(ElementId) const { return GUIDvalue(); }
    int getPasteModeState() const { return m_pasteModeState; }

    AppInfoManager* getAppInfos() const { return m_appInfos.get(); }
    DocumentHistory* getHistory() const { return m_history.get(); }
    DocumentFileState* getFileState() const { return m_fileState.get(); }
    ElementDependencies* getElementDependencies() const { return m_dependencies.get(); }
    ElementTable& getElementTable() const { return *m_elements; }

    // ---- For transactions, undo and regeneration (ADocument_Changes.cpp) ------------------------------------------
    void onElementChanged(ElementId id);   // its dependencies may be others now
    void onElementRestored(ElementId id);  // undo or a rollback changed it, brought it back or took it away
    struct OwnerFamilyState {
        ElementId familyId;
        ElementId editedGroupId;
        bool isFamilyOwned;
    };
    OwnerFamilyState getOwnerFamilyState() const { return {m_ownerFamilyId, m_editedGroupId, m_isFamilyOwned}; }
    void exchangeOwnerFamilyState(OwnerFamilyState& state);
    AfterExecutionQueue& getAfterExecutionQueue() const { return *m_callbacks; }
    void needsMakeConsistent(ElementId id);
    kvo::Set<ElementId> takeIdsToMakeConsistent() { return std::exchange(m_idsToMakeConsistent, {}); }
    const kvo::Set<ElementId>& getIdsToDelete() const { return m_idsToDelete; }
    void setIdsToDelete(kvo::Set<ElementId> ids) { m_idsToDelete = std::move(ids); }
    Arr<ElementId> takeIdsToDelete();
    RegenLog* getRegenLog() const { return m_regenLog; }
    void setRegenLog(RegenLog* log) { m_regenLog = log; }

    // ---- Views, styles and units (ADocument_Views.cpp) ----------------------------------------------------------
    StyleSettings* getStyleSettings() const;
    const AUnits* getAUnits_() const;
    Arr<DBView*> getAllDBViews() const;
    Arr<DBView*> getAllDBViewsForWrite() const { return getAllDBViews(); }
    Arr<DBDrawing*> getAllDBDrawings();  // one for each view; made on first request
    void setDBViewIdForNextWindow(ElementId viewId) { m_viewIdForNextWindow = viewId; }
    // Recorded; nothing is drawn.
    void updateAllViews(const void* sender, int hint, const void* data = nullptr);
    void changeAppearance(const Arr<ElementId>& ids);
    int getMassDisplayTemporaryOverrideType() const { return 0; }

    // True from now on until the result goes; everything is always accessible here.
    struct ContentAccessScope {
        ~ContentAccessScope() {}
    };
    ContentAccessScope setContentTemporarilyAccessible(bool = true) { return {}; }

private:
    friend class RegenStepRepositorySwapper;

    std::unique_ptr<ElementTable> m_elements;
    std::unique_ptr<RegenDependencyIndex> m_dependencyIndex;
    std::unique_ptr<RegenStepRepository> m_ownRepository;
    RegenStepRepository* m_repository = nullptr;  // the own one, or what a swapper put in its place
    std::unique_ptr<DocFailures> m_failures;
    std::unique_ptr<ADocWarnings> m_warnings;
    std::unique_ptr<ElementDependencies> m_dependencies;
    std::unique_ptr<AppInfoManager> m_appInfos;
    std::unique_ptr<DocumentHistory> m_history;
    std::unique_ptr<DocumentFileState> m_fileState;
    std::unique_ptr<DocTransactions> m_transactions;
    std::unique_ptr<AfterExecutionQueue> m_callbacks;
    std::unique_ptr<ContentTable> m_contentTable;
    mutable std::shared_ptr<StyleSettings> m_styleSettings;  // made on first request
    kvo::Set<ElementId> m_idsToMakeConsistent;
    kvo::Set<ElementId> m_idsToDelete;
    RegenLog* m_regenLog = nullptr;

    ADocument* m_mainDocument = nullptr;
    ElementId m_ownerFamilyId;
    ElementId m_editedGroupId;
    bool m_isFamilyOwned = false;
    bool m_isBeforeUpgrade = false;
    int m_loadingDepth = 0;
    int m_pasteModeState = 0;
    int m_numViewUpdates = 0;
    ElementId m_viewIdForNextWindow;
    AString m_title;
    GUIDvalue m_guid;
};

// Access to a document, passed by value: for writing, and for reading only.
class ControlledDocAccess {
public:
    ControlledDocAccess(ADocument* doc = nullptr) : m_doc(doc) {}
    ADocument* getDocument() const { return m_doc; }
    ADocument* operator->() const { return m_doc; }
    operator ADocument*() const { return m_doc; }

private:
    friend struct ControlledDocAccessFields;
    ADocument* m_doc;
};

class ControlledConstDocAccess {
public:
    ControlledConstDocAccess(const ADocument* doc = nullptr) : m_doc(doc) {}
    ControlledConstDocAccess(const ControlledDocAccess& access) : m_doc(access.getDocument()) {}
    const ADocument* getDocument() const { return m_doc; }
    const ADocument* operator->() const { return m_doc; }
    operator const ADocument*() const { return m_doc; }
    bool isHostDocument() const { return m_doc && !m_doc->isContentDocument(); }

private:
    const ADocument* m_doc;
};

// While it lives, writing to the element is refused: somebody relies on what it holds.
class UntouchableElementHolder {
public:
    explicit UntouchableElementHolder(const ADocument* doc, ElementId id = ElementId());
    ~UntouchableElementHolder();
    UntouchableElementHolder(const UntouchableElementHolder&) = delete;
    UntouchableElementHolder& operator=(const UntouchableElementHolder&) = delete;

private:
    const ADocument* m_doc;
    ElementId m_id;
};
