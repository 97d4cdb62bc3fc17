// Lets the content of an ad hoc family be edited in the project document itself, at the place of
// one of its instances. Beginning records that instance and makes the family the document's owner
// family, then moves the content by the instance's transform. Finishing finds both again through
// this state, moves the content back by the inverse, clears the state and fits the type to the
// instance's references. The two halves therefore have to run as a pair, and a second edit cannot
// begin while an owner family is set. Both end by regenerating the document and redrawing the
// content and the instances.
#define A_SOURCE "Elem\\FamilyAdHoc"
#include "Authoring/AdHocEditing.h"

#include "Authoring/InPlaceEditing.h"
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Family/FamilyVersionKey.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/FamilyContent/FamMoveRestrictions.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Pasting/ProjectStandardsUtils.h"
#include "TovelDB/Project/EditModeMgr.h"
#include "TovelDB/Project/InEditModeInfoMgr.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "Types/FamilySymbol.h"

namespace {

InEditModeInfoMgr* getOrCreateInEditModeInfoMgr(ADocument* doc) {
    return AppInfo::getOrCreate<InEditModeInfoMgr>(doc, AppInfoType::InEditMode);
}

// Adds to `ids` without clearing it. Children of a type can be more than its instances, so types
// and families are left out, as is any element whose own type is a different one.
void appendInstancesOfSymbol(const ADocument* doc, ElementId typeId, Arr<ElementId>* ids) {
    const Arr<ElementId> children = ElemDepFunctions::getChildren(doc, typeId);
    for (int i = children.size() - 1; i >= 0; --i) {
        const Element* child = doc->getElement(children[i]);
        if (child && !asKindOf<const ElementType>(child) && !asKindOf<const Family>(child) &&
            child->getTypeId() == typeId)
            ids->append(children[i]);
    }
}

// The planes of the family's only placeholder move with the content.
void transformAdHocFamilyContents(Family* family, const Trf& trf) {
    // Called with the instance's transform on beginning and with the inverse on finishing. For an
    // instance shifted by 10 along x, content at x = 2 is edited at x = 12 and then returns to 2.
    family->transformContents(trf);
    if (family->getNumDummyRefs() != 1)
        return;
    Arr<ElementId> planes;
    family->getDummyRef(0)->getRefPlaneIds(&planes);
    // The set drops repeated ids, so a plane listed twice is still moved once.
    transformElements(family->getDocument(), kvo::Set<ElementId>(planes.begin(), planes.end()), trf);
}

AString describe(const Element& element) {
    return AString::format("%d [%s]", element.getId().getInt(), element.getRuntimeClass()->getName());
}

// The content should only refer to project elements that every document has.
void checkAdHocFamilyElemReferences(const ADocument* doc, const Family* family) {
    // Only warns and changes nothing. A parent is accepted if it is the family itself, belongs to
    // the family, is kept as a parent in cutting or counts as a project standard. The rest are
    // gathered into one warning per element, such as "12 [A], 15 [B]".
    for (const auto& [id, index] : family->getContents()) {
        const Element* element = doc->getElement(id);
        if (!element)
            continue;
        kvo::Set<ElementId> parents;
        DependencySets dependencies;
        element->addDeletionParentsToSets(nullptr, &parents, &dependencies, nullptr);
        AString outside;
        for (ElementId parentId : parents) {
            const Element* parent = doc->getElement(parentId);
            if (!parent || parent->getFamilyId() == family->getId() || parent == family)
                continue;
            const PasteHelper* helper = parent->getPasteHelper();
            if ((helper && helper->retainAsParentInCutting()) ||
                ProjectStandardsUtils::isProjectStandardsElementForPaste(parent))
                continue;
            outside = outside + (outside.isEmpty() ? "" : ", ") + describe(*parent);
        }
        if (!outside.isEmpty())
            A_WARN(AString("AdHocFamElem ") + describe(*element) + " refers to: " + outside);
    }
}

void showAll(ADocument* doc, const Arr<ElementId>& ids) {
    const ExcludePretouchesFromUndoNecessityCheck exclude(doc);
    for (ElementId id : ids)
        doc->preTouchElement(id);
    doc->changeAppearance(ids);
    doc->updateAllViews(nullptr, 1, nullptr);
}

Arr<ElementId> getContentAndInstances(const Family& family, ElementId typeId) {
    Arr<ElementId> ids = family.getContents().getIds();
    appendInstancesOfSymbol(family.getDocument(), typeId, &ids);
    return ids;
}

}  // namespace

// ---- Beginning ----------------------------------------------------------------------------------------------------

Err beginEditingAdHocFam(ADocument* doc, FamilyInstance* instance) { return beginEditingAdHocFamImpl(doc, instance); }

// Expects an instance whose computed type belongs to an ad hoc family. Everything that can be
// refused is tested before the mode is switched.
Err beginEditingAdHocFamImpl(ADocument* doc, FamilyInstance* instance) {
    const EarlierCalls::Whole call(doc);
    FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    Family* family = type ? type->getSymbolFamily() : nullptr;
    // The order matters: synchronizeParamValuesUp() comes last, so it runs only for an ad hoc
    // family in a document that is not already editing one. A nonzero result from it counts as
    // failure.
    if (!family || !family->isAdHoc() || doc->getOwnerFamilyId().isValid() || family->synchronizeParamValuesUp())
        return Err_Failure;
    InEditModeInfoMgr* modeInfo = getOrCreateInEditModeInfoMgr(doc);
    if (!modeInfo)
        return Err_Failure;
    family->setAppVersionAtLoadFam(FamilyBase::NeverLoaded);
    EditModeMgr::pushOrPopAll(doc, true);
    // finishEditingAdHocFamilyImpl() has no instance parameter and finds the instance through this
    // id.
    modeInfo->setEditedInstanceId(instance->getId());
    // From here on the family is the document's owner family, which is what blocks a second
    // beginning and what finishing starts from.
    doc->setOwnerFamilyId(family->getId(), ElementId(), false);
    type->setActive(false, nullptr);
    markBrowserDirty(doc);

    const Trf trf = instance->getTrf();
    OwnerArr<FamilyRef> refs;
    // The references are copied so that the regeneration gets a list of its own and not the one
    // held by the type.
    for (const FamilyRef* ref : type->getFamilyRefs())
        refs.append(copyObject(ref));
    FamMoveRestrictions restrictions;
    if (const Err result =
            Family::regen(doc, family->getId(), type->getParams(), refs, &restrictions, nullptr, nullptr, false))
        return result;
    // Brings the content from the family's coordinates to where the instance stands in the
    // project. An identity transform would move nothing, so it is skipped.
    if (!trf.isIdentity())
        transformAdHocFamilyContents(family, trf);
    const Arr<ElementId> ids = getContentAndInstances(*family, type->getId());
    const Err result = doc->regenerate(RegenerateOptions("beginEditingAdHocFamImpl"));
    // The display is refreshed even if the regeneration failed, and its error is returned
    // afterwards.
    showAll(doc, ids);
    return result;
}

// Starts a new ad hoc family. A given instance is switched to the family's type, and with a null
// element a new instance is created. Any other kind of element is refused.
Err DLLAccess_TarnholdImpl::beginEditingAdHocFamily(ADocument* doc, ElementId categoryId, Element* element) {
    const EarlierCalls::Whole call(doc);
    auto* instance = asKindOf<FamilyInstance>(element);
    // A null manager stands for every refusal: an edit already under way, an element that is no
    // instance, or no manager to be had. Nothing has been added to the document by then.
    FamilyMgr* manager =
        doc->getOwnerFamilyId().isValid() || (element && !instance) ? nullptr : getOrCreateFamilyMgr(doc);
    if (!manager)
        return Err_Failure;
    auto* family = new Family(doc);
    family->setName(comeUpWithAUniqueFamName(doc, categoryId, nullptr));
    family->setFamilyCategoryId(categoryId);
    // beginEditingAdHocFamImpl() refuses families without this flag.
    family->setAdHoc(true);
    family->setIsParametric(false);
    doc->addElement(family);
    manager->addLoadedFamily(family->getId());

    // The type has to exist before the instance, which is either changed to it or created from it.
    const FamilySymbol* type = addOwnerSymbol(doc, family);

    if (instance) {
        if (const Err result = instance->changeTypeIdInternal(type->getId(), nullptr, true))
            return result;
    } else {
        XYZ origin;
        instance = FamilyInstance::create(doc, origin.data(), type->getId());
        doc->addElement(instance);
    }
    return beginEditingAdHocFamImpl(doc, instance);
}

// ---- Finishing ----------------------------------------------------------------------------------------------------

Err finishEditingAdHocFamilyImpl(ADocument* doc, Family* family) {
    const EarlierCalls::Whole call(doc);
    InEditModeInfoMgr* modeInfo = getOrCreateInEditModeInfoMgr(doc);
    // Without mode info or a recorded instance there is no edit to finish, and both cases end in
    // the failure below.
    auto* instance = modeInfo ? doc->getElementAs<FamilyInstance>(modeInfo->getEditedInstanceId()) : nullptr;
    if (!family->isAdHoc() || !instance)
        return Err_Failure;
    Trf trf = instance->getTrf();
    // With exactly one reference, the placement comes from that reference if it can compute one.
    // Otherwise the instance's own transform stands.
    if (instance->getNumRefs() == 1) {
        const FamilySymbol* computed = instance->getComputedSymbol();
        const Family* itsFamily = computed ? computed->getSymbolFamily() : nullptr;
        const FamilyRef* ref = instance->getFamilyRef(0);
        if (itsFamily && ref->canComputeTrf(itsFamily))
            ref->computeTrfOrGetParents(itsFamily, &trf, nullptr);
    }
    // Takes back the move made on beginning. The inverse is computed before the content is
    // touched, so a transform that cannot be inverted leaves it where it is.
    if (!trf.isIdentity()) {
        Err error = Err_Success;
        const Trf toFamily = trf.invert(&error);
        if (error)
            return Err_Failure;
        transformAdHocFamilyContents(family, toFamily);
    }
    family->setAppVersionAtLoadFam(FamilyVersionKey::Current);
    if (family->synchronizeParamValuesDown())
        return Err_Failure;
    // Takes back the state set on beginning. The edit mode was pushed before that state was set
    // and is popped after it is cleared.
    modeInfo->setEditedInstanceId(ElementId());
    doc->setOwnerFamilyId(ElementId(), ElementId(), false);
    markBrowserDirty(doc);
    EditModeMgr::pushOrPopAll(doc, false);

    auto* type = doc->getElementAs<FamilySymbol>(family->getOwnerSymbolId());
    if (!type)
        return Err_Failure;
    // Counterpart of the deactivation in beginEditingAdHocFamImpl().
    type->setActive(true, nullptr);
    type->markTouchedAfterParamChange();
    // The type receives cooked forms of the instance's references, made for this family, so that
    // it matches the instance that was edited.
    OwnerArr<FamilyRef> refs;
    for (int i = 0; i < instance->getNumRefs(); ++i)
        refs.append(instance->getFamilyRef(i)->getCookedRef(family, instance->getId()));
    // A type that cannot be fitted only causes a warning. The edit mode has already ended, so
    // finishing goes on.
    if (!type->becomeAppropriate(refs, FamilyParams(), false, false))
        A_WARN("Symbol could not become appropriate");

    const Arr<ElementId> ids = getContentAndInstances(*family, type->getId());
    if (doc->regenerate(RegenerateOptions("finishEditingAdHocFamilyImpl")))
        return Err_Failure;
    showAll(doc, ids);
    // Runs last, and its findings do not change the result.
    checkAdHocFamilyElemReferences(doc, family);
    return Err_Success;
}

// A document without an owner family has nothing to finish, so this warns but reports success.
Err DLLAccess_TarnholdImpl::finishEditingAdHocFamily(ADocument* doc) {
    Family* family = getOwnerFamily(doc);
    if (!family)
        return A_WARNED(Err_Success, "Missing family");
    Transaction transaction({A_SOURCE, __LINE__}, doc, ResourceId("IDS_FAMILY", 8312), 1);
    const Err result = finishEditingAdHocFamilyImpl(doc, family);
    // The transaction is committed only if finishing succeeded. Otherwise the first error is
    // returned and no commit takes place.
    return result ? result : transaction.commit();
}
