// An element's side of being copied and pasted: what goes along, what the target must supply, and what is put right
// afterwards. Every element has one, made on first request.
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

    // ---- What goes along ----------------------------------------------------------------------------------------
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
    virtual bool canParticipateInDBViewBasedCutting() const;  // what belongs to a view can
    virtual bool alsoCopyGRepAcrossDocuments() const { return false; }
    bool canGroupElement(int* reason) const { return canGroupElementImpl(reason); }
    virtual bool includeLevelParentsInPaste() const { return false; }
    virtual void getCopyPointAndInsertionLevel(CopyPointAndInsertionLevelInfo*) const {}
    virtual Owner<const CopyWatchHelper> getCopyWatchHelper() const;

    // ---- What the target supplies -------------------------------------------------------------------------------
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

    // ---- Afterwards ---------------------------------------------------------------------------------------------
    // Finds its place in the view that it was pasted into. Err_NotApplicable: the element goes with the others.
    virtual Err updateForPasteInView(ADocument* doc, const DBView* view, ElementCutting* cutting,
                                     const kvo::Set<ElementId>& pasted, const Trf* trf, const UpdateForPasteArgs* args);
    virtual Err updateAfterPasteInto(ADocument*, const kvo::Set<ElementId>& /*copied*/, const kvo::Set<ElementId>&,
                                     UpdateAfterPasteArgs*) {
        return Err_Success;
    }
    virtual void preserveDataOnReplace(const Element* /*replaced*/, const kvo::Map<ElementId, ElementId>&) {}
    virtual bool needsUniqueNameOnPaste(const ADocument*) const { return false; }
    void makeNameUniqueIfNeeded(ADocument* doc);  // of a copy that stands in the document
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

// For all types: a document that has a type of the same class, family and name needs no copy.
class ElementTypePasteHelper : public PasteHelper {
public:
    using PasteHelper::PasteHelper;
    ElementId getMatchingElementInOtherDocument(const ADocument* other, ElementId* id,
                                                MatchType::Enum* type) const override;

protected:
    bool retainAsParentInCuttingImpl() const override { return true; }
};
