// How an element is copied and pasted: what is copied with it, what it needs from the target document, and what is
// adjusted afterwards. Every element has a helper, created on first use.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"

class ADocument;
class AddDummyParentsArgs;
class CanCopyArgs;
class CopyPointAndInsertionLevelInfo;
class CopyWatchHelper;
class CorruptedContainerCleanupCB;
class DBView;
class DeletionParentsArgs;
class Element;
class ElementCutting;
class ElementCuttingOptions;
class FindNewHostArgs;
class PickPredicate;
class ResourceId;
class Trf;
class UpdateAfterPasteArgs;
class UpdateForPasteArgs;

class PasteHelper {
public:
    struct MatchType {
        enum Enum : int { None = 0, SameVersion = 2 };
    };

    explicit PasteHelper(Element* element = nullptr) : m_element(element) {}
    virtual ~PasteHelper();
    Element* getElement() const { return m_element; }

    // ---- What is copied with the element -------------------------------------------------------------------------
    virtual bool isAllowedOptionalChild(ElementId) const { return true; }
    virtual void addExtraRequiredRefsBasedOnCopyIds(kvo::Set<ElementId>* /*refs*/,
                                                    const kvo::Set<ElementId>& /*copied*/, DeletionParentsArgs*) const {
    }
    virtual void addDesiredRefs(kvo::Set<ElementId>* /*refs*/) {}
    virtual bool addRequiredElementsForPropagation(const ADocument*, ElementId, const kvo::Set<ElementId>&,
                                                   const kvo::Set<ElementId>*, const kvo::Set<Atom>*,
                                                   kvo::Set<ElementId>*) const {
        return false;
    }
    bool canCopy(const PickPredicate& picked, ResourceId* message, const ElementCuttingOptions& options,
                 CanCopyArgs* args) const {
        return canCopyInternal(picked, message, options, args);
    }
    bool retainAsParentInCutting() const { return retainAsParentInCuttingImpl(); }
    virtual bool canParticipateInDBViewBasedCutting() const;  // true for view-specific elements
    virtual bool alsoCopyGRepAcrossDocuments() const { return false; }
    bool canGroupElement(int* reason) const { return canGroupElementImpl(reason); }
    virtual bool includeLevelParentsInPaste() const { return false; }
    virtual void getCopyPointAndInsertionLevel(CopyPointAndInsertionLevelInfo*) const {}
    virtual Owner<const CopyWatchHelper> getCopyWatchHelper() const;

    // ---- What the target document must provide ------------------------------------------------------------------
    virtual void addDummyParents(kvo::Set<ElementId>* /*ids*/, const AddDummyParentsArgs&) const {}
    virtual Err replaceDummyParents(ADocument*, const kvo::Set<ElementId>& /*dummies*/, FindNewHostArgs*) {
        return Err_Success;
    }
    Err replaceDummyParentsPublic(ADocument* doc, const kvo::Set<ElementId>& dummies, FindNewHostArgs* args) {
        return replaceDummyParents(doc, dummies, args);
    }
    virtual bool updateGenericParentsOverride() { return false; }
    virtual ElementId getMatchingElementInOtherDocument(const ADocument* /*other*/, ElementId*,
                                                        MatchType::Enum*) const {
        return ElementId();
    }

    // ---- After pasting ------------------------------------------------------------------------------------------
    // Positions the element in the view it was pasted into. Err_NotApplicable: it moves with the others.
    virtual Err updateForPasteInView(ADocument* doc, const DBView* view, ElementCutting* cutting,
                                     const kvo::Set<ElementId>& pasted, const Trf* trf, const UpdateForPasteArgs* args);
    virtual Err updateAfterPasteInto(ADocument*, const kvo::Set<ElementId>& /*copied*/, const kvo::Set<ElementId>&,
                                     UpdateAfterPasteArgs*) {
        return Err_Success;
    }
    virtual void preserveDataOnReplace(const Element* /*replaced*/, const kvo::Map<ElementId, ElementId>&) {}
    virtual bool needsUniqueNameOnPaste(const ADocument*) const { return false; }
    void makeNameUniqueIfNeeded(ADocument* doc);  // for a copy that is in the document
    virtual void patchPasteDeficiencies() {}
    void insertSpecificDBViewIds(kvo::Set<ElementId>* ids) const { insertSpecificDBViewIdsInternal(ids); }
    virtual bool shouldRebuildCorruptedContainerImpl(const void*, const AString&,
                                                     Owner<CorruptedContainerCleanupCB>*) const {
        return false;
    }

    // ---- The sketch plane under the element ---------------------------------------------------------------------
    virtual ElementId getSketchPlaneParentId() const { return ElementId(); }
    virtual Err setSketchPlaneParentId(ElementId) { return Err_NotApplicable; }
    virtual Err setSketchId(ElementId) { return Err_NotApplicable; }

protected:
    virtual bool canCopyInternal(const PickPredicate&, ResourceId*, const ElementCuttingOptions&, CanCopyArgs*) const {
        return true;
    }
    virtual bool retainAsParentInCuttingImpl() const { return false; }
    virtual bool canGroupElementImpl(int*) const { return true; }
    virtual ElementId getSymbolIdToBeReplacedWithMasterOnPasteImpl() const { return ElementId(); }
    virtual ElementId getMasterSymbolIdFromSlaveSymbolOnPasteImpl() const { return ElementId(); }
    virtual void insertSpecificDBViewIdsInternal(kvo::Set<ElementId>* ids) const;

private:
    Element* m_element;
};

// If the other document has a type with the same class, family and name, that is used instead of a copy.
class ElementTypePasteHelper : public PasteHelper {
public:
    using PasteHelper::PasteHelper;
    ElementId getMatchingElementInOtherDocument(const ADocument* other, ElementId* id,
                                                MatchType::Enum* type) const override;

protected:
    bool retainAsParentInCuttingImpl() const override { return true; }
};
