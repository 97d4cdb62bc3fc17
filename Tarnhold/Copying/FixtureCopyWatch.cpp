// Copies fixtures of one category from a linked document and decides which types and instances
// qualify. The filters check an original and hand out predicates for the types to choose from;
// copyElementFnc then handles a list of originals. For each one it settles the type, copying the
// family if the settings ask for the original type, then places an instance and transfers
// parameter values and phases. CopyWatchProperties is the shared state: it holds the chosen type
// for each original type and is updated when a family is copied, so that later fixtures reuse the
// copy.
#define A_SOURCE "Elem\\FixtureCopyWatch"
#include "Copying/FixtureCopyWatch.h"

#include "Authoring/FaceHostConverter.h"
#include "Copying/FixturePlacement.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Kernova/Instances/TvlLinkSymbol.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Links/CopyWatchProperties.h"
#include "TovelDB/Links/CopyWatchUtil.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Project/DesignOptionRules.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(FixtureCopyWatchFunctionRegRec, CopyWatchSettingsFncRegRec, A_CREATE)
A_FIELDS(FixtureCopyWatchFunctionRegRec, 1, A_F(m_categoryId))
A_CLASS_DEF(FixtureSymbolPredicate, SymbolPredicate, A_KIND_ONLY)

// ---- Elements that can be copied ---------------------------------------------------------------------------------

bool FixtureSymbolPredicate::operator()(const ElemRecAccess& record, const ControlledConstDocAccess&) const {
    const auto* type = asKindOf<FamilySymbol>(record.getElement());
    // Slave types are left out, so that just the types they derive from are offered.
    if (!type || type->getCategoryId() != m_categoryId || type->isASlave())
        return false;
    // The family matters only for types of copies: it must not be in-place, and its host must be
    // none, a level or a work plane. Types of originals aren't restricted by host.
    const Family* family = m_isForCopies ? type->getSymbolFamily() : nullptr;
    return !m_isForCopies || (family && !family->isInPlace() &&
                              isOneOf(family->getHostType(0), {FamHost::None, FamHost::Level, FamHost::WorkPlane}));
}

Owner<SymbolPredicate> FixtureSymbolPredicate::copy() const {
    return Owner<SymbolPredicate>(new FixtureSymbolPredicate(m_categoryId, m_isForCopies));
}

bool FixtureSymbolPredicate::mergeImpl(const SymbolPredicate& other) {
    const auto* same = asKindOf<FixtureSymbolPredicate>(&other);
    return same && same->m_categoryId == m_categoryId;
}

// Fills the outputs before any check, so they are set even if the result is false. Either may be
// null, as in the calls below. A missing document gives false.
bool FixtureCopyWatchFunctionRegRec::typeFilterFunc(const ADocument* doc, const ADocument* linked, ElementId id,
                                                    ElementId* category, ElementId* copyType) const {
    if (category)
        *category = m_categoryId;
    if (copyType)
        *copyType = CWP_COPY_ORIGINAL_TYPE;
    const auto* type = doc && linked ? linked->getElementAs<FamilySymbol>(id) : nullptr;
    return type && type->getCategoryId() == m_categoryId && !type->isInplaceFamSym() &&
           CopyWatchUtil::isEligibleCategoryForFixtureCopyWatch(m_categoryId);
}

// Returns a null Owner if the linked type isn't eligible, so callers must test the result before
// they use it.
Owner<SymbolPredicate> FixtureCopyWatchFunctionRegRec::typePredFnc(const ADocument* doc, const ADocument* linked,
                                                                   ElementId type) const {
    return Owner<SymbolPredicate>(typeFilterFunc(doc, linked, type, nullptr, nullptr)
                                      ? new FixtureSymbolPredicate(m_categoryId, false)
                                      : nullptr);
}
// Differs from typePredFnc in the flag, which adds the conditions on the family's host.
Owner<SymbolPredicate> FixtureCopyWatchFunctionRegRec::typePredForDestinationTypeFnc(const ADocument* doc,
                                                                                     const ADocument* linked,
                                                                                     ElementId type) const {
    return Owner<SymbolPredicate>(
        typeFilterFunc(doc, linked, type, nullptr, nullptr) ? new FixtureSymbolPredicate(m_categoryId, true) : nullptr);
}

bool FixtureCopyWatchFunctionRegRec::elementFilterFnc(const ADocument* doc, const ADocument* linked, ElementId id,
                                                      const CopyWatchProperties* properties, bool checkType) const {
    // A document can't be watched against itself, so equal documents are refused like missing
    // ones.
    if (!doc || !linked || doc == linked || !properties)
        return false;
    const auto* link = doc->getElementAs<TvlLinkInstance>(properties->getLinkInstanceId());
    const auto* instance = linked->getElementAs<FamilyInstance>(id);
    // The link must be a top-level one, and the instance must be in the main model or a primary
    // option. Copying must also not be switched off for the category.
    if (!link || !link->isTopLevel_() || !instance || instance->getCategoryId() != m_categoryId ||
        !isMainModelOrPrimaryOption(linked, instance->getDesignOptionId()) ||
        properties->getCopyBehavior(m_categoryId) == CopyBehavior::DontCopy)
        return false;
    // With checkType, a type without a choice or with CWP_DONT_COPY_TYPE is refused.
    // CWP_COPY_ORIGINAL_TYPE passes, as copyElementFnc resolves it later.
    const ElementId copyType = properties->getCopyType(ForeignElemRef(instance->getTypeId()));
    return !checkType || (copyType != ElementId() && copyType != CWP_DONT_COPY_TYPE);
}

// ---- Copying -----------------------------------------------------------------------------------------------------

namespace {

// Finds or copies the type that corresponds to the original's. Its family is copied, too, and converted to fit on any
// face.
Err copyType(ADocument* doc, const ADocument* linked, const FamilyInstance& original, CopyWatchProperties* properties,
             ElementId* typeId) {
    // Uses the master type because the instance's own type may be a slave, and
    // collectExistingMasterIds below gathers masters.
    const ElementId originalType = original.getMasterFamilySymbol()->getId();
    if (doc == linked) {
        *typeId = originalType;
        return Err_Success;
    }
    // The family is copied with its existing master types, not just the one needed, so that their
    // copies can be recorded as well.
    const ElementId familyId = original.getFamInstFamilyId();
    Arr<ElementId> ids, newIds;
    Family::collectExistingMasterIds(linked, familyId, &ids, nullptr, nullptr);
    ids.append(familyId);
    kvo::Map<ElementId, ElementId> originals;
    if (copyWatchCopyElementsFunction(doc, linked, ids, &newIds, &originals))
        return A_WARNED(Err_Failure, "Copying the family failed during copy/monitor");
    // `originals` leads from copy to original, so the copy of the wanted type has to be searched
    // for by value.
    for (const auto& [copy, from] : originals)
        if (from == originalType)
            *typeId = copy;
    const auto* type = doc->getElementAs<FamilySymbol>(*typeId);
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        return Err_Failure;
    const ElementId copiedFamilyId = family->getId();
    // Families hosted by none, a level or a work plane fit as they are; others are converted. A
    // result other than zero from the conversion is a failure.
    if (!isOneOf(family->getHostType(0), {FamHost::None, FamHost::Level, FamHost::WorkPlane}) &&
        FamilyUtils::convertFamilyToFaceHostBased_(doc, copiedFamilyId)) {
        A_WARN("conversion to face-hosted failed");
        return Err_Failure;
    }
    doc->getElement(copiedFamilyId)->markAtomTouched(AtomType::FamilyContents);
    // Records the copied types that belong to the copied family; other elements that came along
    // are passed over. If type 300 was set to be copied and its copy is 810, the next fixture of
    // type 300 gets 810 from getCopyType and the family isn't copied again. A type the user has
    // mapped otherwise keeps its choice.
    for (const auto& [copy, from] : originals) {
        const auto* copied = doc->getElementAs<FamilySymbol>(copy);
        if (!copied || copied->getSymbolFamilyId() != copiedFamilyId)
            continue;
        properties->setCopy(ForeignElemRef(from), copy);
        if (properties->getCopyType(ForeignElemRef(from)) == CWP_COPY_ORIGINAL_TYPE)
            properties->setCopyType(ForeignElemRef(from), copy);
    }
    return Err_Success;
}

// Copies the instance parameters that also exist, by name, in the copy's family.
void copyOwnValues(const FamilyInstance& original, FamilyInstance* copy) {
    const FamilyBase *from = original.getFamInstFamilyBase(), *to = copy->getFamInstFamilyBase();
    const ADocument *linked = original.getDocument(), *doc = copy->getDocument();
    // A negative id is used unchanged. Other ids belong to one document, so the parameter is
    // looked up by its name among those of the copy's family.
    const auto findSame = [&](ElementId id) {
        const ParamDef* definition = id.getInt() < 0 ? nullptr : getParamDef(linked, id);
        return definition ? to->getDefaultParams()->lookup_(doc, definition->getName()) : id;
    };
    for (const ElementId id : from->getDefaultParams()->listFamParams(false, true)) {
        const ElementId same = findSame(id);
        const Owner<ParameterValue> value = original.getParameterValue(id);
        // Values that are element ids are skipped because they refer to elements of the linked
        // document. The parameter must also exist in the copy's family and be modifiable on the
        // copy.
        if (value && !getErrFromParameterValue(value) && !value->isElementId() &&
            to->getDefaultParams()->lookup(same) && copy->isParameterModifiable(same))
            copy->setParameterValue(same, value.get());
    }
}

// Assigns the phases that correspond to those in the linked document. Without a match, the copy is new.
void copyPhases(const FamilyInstance& original, const TvlLinkSymbol& link, FamilyInstance* copy) {
    const AllProjectPhases* phases = AllProjectPhases::get(copy->getDocument());
    for (const ElementId id : phases ? phases->getPhaseIds() : Arr<ElementId>()) {
        // Goes through the phases of the copy's document and asks for the equivalent in the linked
        // one. If phase 5 here corresponds to 12 there and the original was created in 12, the
        // copy is created in 5. The two tests are separate, since one phase can match both.
        const ElementId there = link.getEquivalentPhaseInOtherDoc(id);
        if (there.isValid() && there == original.getCreatedPhaseId())
            copy->setPhaseCreated_(id);
        if (there.isValid() && there == original.getDemolishedPhaseId())
            copy->setPhaseDemolished_(id);
    }
}

// The placement is computed before anything is created, so a failure there leaves the document
// unchanged. The instance is then created, added and given its values before the document is
// regenerated.
Err copyFixture(ADocument* doc, const ADocument* linked, const FamilyInstance& original, const Trf& link,
                ElementId typeId, FamilyInstance** copy) {
    const auto* type = doc->getElementAs<FamilySymbol>(typeId);
    if (!type || !type->getSymbolFamily())
        return Err_Failure;
    FixturePlacement placement;
    if (const Err err = computeCopiedFixturePlacement(linked, original, doc, *type, link, &placement))
        return err;
    // Noted before the call to create, which gets a pointer to the driver and may take it over.
    const bool isOnFace = bool(placement.driver);
    FamilyInstance* made = FamilyInstance::create(doc, placement.origin.data(), typeId, placement.turn.direction.data(),
                                                  ElementId(), placement.levelId, ElementId(), &placement.driver);
    if (!made)
        return Err_Failure;
    // On a face, the driver determines the position, so a height is set only without one.
    if (!isOnFace)
        made->setHeightAboveLevel(placement.height);
    doc->addElement(made);
    copyOwnValues(original, made);
    // Touches the three origin coordinates and the direction, so that the new position is taken
    // into account by the regeneration below.
    for (const int axis : {0, 1, 2})
        made->markAtomTouched(AtomType::OriginCoordinate, axis);
    made->markAtomTouched(AtomType::RefDirection);
    made->makeConsistent(doc);
    made->markAtomTouched(AtomType::InstanceTransform);
    // The result is kept and returned at the end: the flips are still applied and `copy` is still
    // set if regeneration reports an error.
    const Err err = doc->regenerate(RegenerateOptions("FixtureCopyWatchFunctionRegRec::copyElementFnc"));
    if (placement.turn.isFlippedX)
        made->flipX();
    if (placement.turn.isFlippedY)
        made->flipY();
    *copy = made;
    return err;
}

}  // namespace

// The element must exist before the record access is built for it, hence the order of the
// conditions. A null predicate means that the linked type itself isn't eligible.
bool FixtureCopyWatchFunctionRegRec::canBeTypeOfCopies(const ADocument* doc, const ADocument* linked,
                                                       ElementId linkedType, ElementId type) const {
    const Owner<SymbolPredicate> isAdmitted = typePredForDestinationTypeFnc(doc, linked, linkedType);
    return isAdmitted && doc->getElement(type) &&
           (*isAdmitted)(ElemRecAccess(doc, type), ControlledConstDocAccess(doc));
}

// Originals that can't be found, aren't family instances or have no suitable type are skipped,
// while a failure in copying ends the call with its error. Fixtures copied before that stay listed
// in `newIds` and `originals`.
Err FixtureCopyWatchFunctionRegRec::copyElementFnc(ADocument* doc, const ADocument* linked, const Arr<ElementId>* ids,
                                                   Arr<ElementId>* newIds, kvo::Map<ElementId, ElementId>* originals,
                                                   CopyWatchProperties* properties) const {
    if (!doc || !linked || !ids || !newIds || !originals || !properties)
        return A_WARNED(Err_InvalidInput, " invalid input in FixtureCopyWatchFunctionRegRec::copyElementFnc()");
    const EarlierCalls::Whole call(doc);
    for (const ElementId id : *ids) {
        const Element* element = nullptr;
        Trf link;
        const Pick pick = makeLinkedPick(properties->getLinkInstanceId(), ForeignElemRef(id));
        if (getElementAndTrfForCopyWatch(doc, pick, &element, &link)) {
            A_WARN("No original element");
            continue;
        }
        const auto* original = asKindOf<FamilyInstance>(element);
        const FamilySymbol* originalType = original ? original->getMasterFamilySymbol() : nullptr;
        if (!originalType)
            continue;
        ElementId type = properties->getCopyType(ForeignElemRef(originalType->getId()));
        // The second test lets CWP_COPY_ORIGINAL_TYPE through even if isValid() refuses it, since
        // it is a marker and not the id of a type.
        if (!type.isValid() && type != CWP_COPY_ORIGINAL_TYPE) {
            A_WARN("No copy symbol");
            continue;
        }
        if (type == CWP_COPY_ORIGINAL_TYPE) {
            // Replaces the marker in `type` with the id of the copied type, which copyFixture
            // needs.
            if (const Err err = copyType(doc, linked, *original, properties, &type))
                return err;
        } else if (!canBeTypeOfCopies(doc, linked, originalType->getId(), type)) {
            continue;
        }
        FamilyInstance* copy = nullptr;
        if (const Err err = copyFixture(doc, linked, *original, link, type, &copy))
            return err;
        // Phases are matched through the link's type, so they stay as created if the link instance
        // isn't found.
        if (const auto* placed = doc->getElementAs<TvlLinkInstance>(properties->getLinkInstanceId()))
            copyPhases(*original, *placed->getTvlLinkSymbol(), copy);
        // Skipped originals leave no gap in `newIds`, so its positions needn't match those in
        // `ids`. `originals`, keyed by the copy, tells which original belongs to it.
        newIds->append(copy->getId());
        originals->emplace(copy->getId(), id);
    }
    return Err_Success;
}
