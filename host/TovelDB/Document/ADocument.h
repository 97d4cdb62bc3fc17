// A document: a project, a family, or the content document of a loaded family. It owns its elements and controls all
// changes to them.
//
// The components behind these operations have their own headers:
//   ElementTable          the elements by id and by class
//   DocTransactions       transactions, undo and redo
//   RegenStepRepository   touched atoms and pending steps, which regenerate() processes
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
    Element* getElement(ElementId id) const;  // null if the id has no element
    template <class T>
    T* getElementAs(ElementId id) const {
        return asKindOf<T>(getElement(id));
    }
    bool isElementValid(ElementId id) const { return getElement(id) != nullptr; }
    std::vector<ElementId> getAllElementIds() const;  // in ascending order
    // The only element of this kind (see UniqueElementKind), or null.
    Element* getUniqueElement(int kind) const;

    // Takes ownership of the element, assigns the given or the next free id, and schedules its regeneration steps.
    ElementId addElement_impl(Element* element, ElementId id);
    ElementId addElement(Element* element) { return addElement_impl(element, ElementId()); }
    ElementId addSymbol(Element* type, ElementId id) { return addElement_impl(type, id); }
    // Adds copies that already have graphics, with consecutive ids starting at `base`. The caller must add steps and
    // family membership.
    Err addElements(Arr<Element*>& elements, ElementId base, const Arr<ElementId>* familyIds);
    void addGRep(ElementId id, Owner<GRep> grep);
    void addGRep(ElementId id, GRep* grep);
    // Removes the element and returns it. Undo restores a copy.
    Owner<Element> relinquishElement(ElementId id);
    Owner<GRep> relinquishGRep(ElementId id);
    // Replaces the element that has this id.
    Err replaceElement(ElementId id, Element* element);
    // Only removes the element itself; called at the end of a deletion.
    void removeElement_(ElementId id);

    // Copies that are in no document but still refer to this one: their ids mean elements of this document. They can be
    // changed freely. `isGone` makes the copy drop its references to the given elements as if they had been deleted.
    Owner<Element> copyElement(ElementId id) const;
    Owner<Element> copyElement_(ElementId id, const kvo::Closure1<ElementId, bool>& isGone) const;
    static Owner<Element> copyOfCopy(const Element& copy);  // the result has the same class
    Owner<ElementAndGRep> copyElemAndGRep(const ElemRecAccess& record,
                                          const kvo::Closure1<ElementId, bool>* isGone = nullptr,
                                          UpdateForDeletionArgs* args = nullptr) const;

    ElementId reserveSequentialIds(int count);  // the first of `count` consecutive ids
    ElementId getNextSequentialId() const;

    // ---- Deletion, including everything that depends on the elements (ADocument_Elements.cpp) --------------------
    Err deleteElementAndChildren(ElementId id);
    Err deleteElementsAndChildren(const Arr<ElementId>& ids);
    Err deleteElementsAndChildren(const kvo::Set<ElementId>& ids);
    void deleteElementDeferred(ElementId id);  // at the next commit, or at the end of the upgrades
    void computeDeletionClosure(const Arr<ElementId>& ids, kvo::Set<ElementId>* closure, kvo::Set<ElementId>* other,
                                bool) const;

    // ---- Changing (ADocument_Changes.cpp) -----------------------------------------------------------------------
    // Saves the element for undo; call this before every write. False if writing isn't allowed.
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
    Err addStepIfConsistent(RegenStep* step);  // takes ownership; Err_Success if the step will run
    // Temporary data for one regeneration, stored under an atom or a wildcard.
    RegenTempDataEntry* getRegenTempDataEntry(const Atom& atom) const;
    void setRegenTempDataEntry(const Atom& atom, RegenTempDataEntry* entry);
    bool isRubberbanding() const { return false; }
    RegenDependencyIndex& getRegenDependencyIndex() const { return *m_dependencyIndex; }

    // ---- After the transaction's regeneration (ADocument_Changes.cpp) --------------------------------------------
    // The document takes ownership of both. The failure is posted only if the callback returns an error. Failures with
    // a resolution are posted immediately, because they ask the user something.
    void postAfterExecutionCallback(AfterExecutionCallback* callback, FailureMessage* failure);
    void postAfterExecutionCallback(Owner<AfterExecutionCallback> callback, Owner<FailureMessage> failure);
    // All of these use the severity of the failure's definition.
    void postError(FailureMessage* message);
    void postError(Owner<FailureMessage> message);
    void postFailure(FailureMessage* message);
    void postFailure(Owner<FailureMessage> message);
    DocFailures* getFailures() const { return m_failures.get(); }
    ADocWarnings* getDocWarnings() const { return m_warnings.get(); }

    // ---- Families and content documents (ADocument.cpp) ---------------------------------------------------------
    ElementId getOwnerFamilyId() const { return m_ownerFamilyId; }
    void setOwnerFamilyId(ElementId familyId, ElementId groupId = ElementId(), bool = false);
    ElementId getEditedGroupId() const { return m_editedGroupId; }
    FamilyBase* getOwnerFamilyBase() const;
    bool isFamilyOwned() const { return m_isFamilyOwned; }  // also while another family is edited in it
    void setFamilyOwned(bool familyOwned);
    // For a content document, the top-level document it belongs to; otherwise the document itself.
    ADocument* getMainDocument() const { return m_mainDocument ? m_mainDocument : const_cast<ADocument*>(this); }
    void setMainDocument(ADocument* doc) { m_mainDocument = doc; }
    ADocument* getCoreDocument() const { return getMainDocument(); }
    bool isContentDocument() const { return m_mainDocument != nullptr; }
    ContentTable* getContentTable() const;  // shared with the top-level document

    // ---- State (ADocument.cpp) ----------------------------------------------------------------------------------
    // From reading the first element until the final regeneration has finished.
    bool isLoading() const { return m_loadingDepth > 0; }
    bool isBeforeDocUpgrade() const { return m_isBeforeUpgrade; }
    class LoadingScope {
    public:
        explicit LoadingScope(ADocument* doc) : m_doc(doc) { ++doc->m_loadingDepth; }
        ~LoadingScope() {
            if (m_doc)  // a family's document may be destroyed in the meantime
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
    void onElementChanged(ElementId id);   // its dependencies may have changed
    void onElementRestored(ElementId id);  // changed, restored or removed by undo or a rollback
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
    Arr<DBDrawing*> getAllDBDrawings();  // one per view, created on first use
    void setDBViewIdForNextWindow(ElementId viewId) { m_viewIdForNextWindow = viewId; }
    // Only records the call; nothing is drawn.
    void updateAllViews(const void* sender, int hint, const void* data = nullptr);
    void changeAppearance(const Arr<ElementId>& ids);
    int getMassDisplayTemporaryOverrideType() const { return 0; }

    // Does nothing, because all content is always accessible in this host.
    struct ContentAccessScope {
        ~ContentAccessScope() {}
    };
    ContentAccessScope setContentTemporarilyAccessible(bool = true) { return {}; }

private:
    friend class RegenStepRepositorySwapper;

    std::unique_ptr<ElementTable> m_elements;
    std::unique_ptr<RegenDependencyIndex> m_dependencyIndex;
    std::unique_ptr<RegenStepRepository> m_ownRepository;
    RegenStepRepository* m_repository = nullptr;  // the document's own, unless a swapper has replaced it
    std::unique_ptr<DocFailures> m_failures;
    std::unique_ptr<ADocWarnings> m_warnings;
    std::unique_ptr<ElementDependencies> m_dependencies;
    std::unique_ptr<AppInfoManager> m_appInfos;
    std::unique_ptr<DocumentHistory> m_history;
    std::unique_ptr<DocumentFileState> m_fileState;
    std::unique_ptr<DocTransactions> m_transactions;
    std::unique_ptr<AfterExecutionQueue> m_callbacks;
    std::unique_ptr<ContentTable> m_contentTable;
    mutable std::shared_ptr<StyleSettings> m_styleSettings;  // created on first use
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

// Access to a document, passed by value: for writing and, below, for reading only.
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

// Blocks changes to the element during the scope, because other code relies on its state.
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
