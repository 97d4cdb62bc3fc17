// Updates an instance after elements it refers to have been deleted.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/FamRef.h"
#include "Family/Family.h"
#include "FramingEnds/StructSetbackFamRef.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Instances/RelToGridPosInfo.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/OffsetPosInfo.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Placement/HangingInstances.h"
#include "Placement/Placing.h"
#include "Terrane/DLLAccess_Terrane.h"
#include "TovelDB/Copying/DetachedCopyScope.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Parameters/FamGeomRefHandles.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTypeSpec.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/CallLater.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObj.h"

namespace {

using IsDeleted = kvo::Closure1<ElementId, bool>;

// Negative ids, such as the default one, don't stand for a deleted element, and the predicate
// isn't asked about them. Most functions below rely on this to pass unset ids without a check.
bool isGone(ElementId id, const IsDeleted& isDeleted) { return id.getInt() >= 0 && isDeleted(id); }

ElementId findNearestSurvivingLevel(const ADocument* doc, const IsDeleted& isDeleted, const XYZ& point) {
    if (!doc)
        return A_WARNED(ElementId(), "Bad arguments");
    // Levels that are being deleted are still in the document at this point, so the filter has to
    // exclude them. If no level survives, the result is the default id.
    const Level* nearest = findNearestLevel(doc, point.z, ElementId(-2), ElementId(),
                                            [&](const Level& level) { return !isDeleted(level.getId()); });
    return nearest ? nearest->getId() : ElementId();
}

// The top keeps its height, which is now measured from the base level.
void replaceDeletedTopLevel(FamilyInstance* instance, const IsDeleted& isDeleted, const ADocument* doc) {
    const ElementId topId = instance->getRefId(1);
    // The level test comes first because index 1 may hold a reference of another kind, which is
    // handled by resetDeletedEndRefs or removeDeletedReferences.
    if (!hasLevelRefs(instance, true) || !isGone(topId, isDeleted))
        return;
    // A column with a curve driver keeps its reference and just gets another level, the one
    // nearest to the height of its top end.
    if (instance->getStructColumnCurveDriver()) {
        XYZ base, top;
        instance->getEnds(&base, &top);
        instance->setRefId(1, findNearestSurvivingLevel(doc, isDeleted, top));
        return;
    }
    const ElementId baseId = instance->getRefId(0);
    const auto *top = doc->getElementAs<Level>(topId), *base = doc->getElementAs<Level>(baseId);
    // Example: with the top level at 6.0, an offset of 0.5 and the base level at 3.0, the new
    // offset is 6.0 + 0.5 - 3.0 = 3.5, so the top stays at 6.5. If either level can't be read, the
    // offset is 0.0.
    const double offset =
        top && base ? top->getElevation() + instance->getRefLevelOffset(1) - base->getElevation() : 0.0;
    instance->setFamilyRef(1, new FamilyLevelRef(baseId, offset, ElementId()));
}

void resetDeletedEndRefs(FamilyInstance* instance, const IsDeleted& isDeleted) {
    if (!instance->getFamInstCurveDriver())
        return;
    // A deleted end reference is replaced, not removed, because 0 and 1 stand for the two ends.
    // Removing the first would turn the second into end 0.
    for (int end = 0; end < 2; ++end)
        if (isGone(instance->getRefId(end), isDeleted))
            instance->setFamilyRef(end, new StructSetbackFamRef(ElementId(), end));
    if (isInBeamSystemOrTruss(*instance) && isGone(instance->getHostId(), isDeleted)) {
        instance->setHostId(ElementId());
        instance->markAtomTouched(AtomType::CurveSketchPlane);
    }
}

void removeDeletedReferences(FamilyInstance* instance, UpdateForDeletionArgs* args, const IsDeleted& isDeleted,
                             ADocument* doc) {
    const Family* family = instance->getFamInstFamily();
    // Counting down keeps the indices valid: after removing entry 2 of 4, entry 3 moves to 2, but
    // it has already been handled.
    for (int i = instance->getNumRefs() - 1; i >= 0; --i) {
        if (!instance->getFamilyRef(i) || instance->getRefId(i).getInt() < 0)
            continue;
        // The call below may change the reference in place, so the instance is announced as
        // modified beforehand, even if the reference is kept in the end.
        instance->preTouch();
        // A true result means that the reference can't go on without the deleted element.
        // Otherwise it has adjusted itself and stays.
        if (!instance->getFamilyRef(i)->updateForDeletion(args, instance->getId(), isDeleted, doc))
            continue;
        instance->getRefsForWrite()->removeAt(i);
        // The reference has been removed by now; for other families this is merely reported as
        // unexpected.
        if (family && !family->isInPlace())
            A_WARN("Not an in-place family");
    }
}

void removeDeletedOffsetPositions(FamilyInstance* instance, UpdateForDeletionArgs* args, const IsDeleted& isDeleted,
                                  const ADocument* doc) {
    for (int i = instance->getNumOffsetPos() - 1; i >= 0; --i) {
        kvo::Set<ElementId> parents;
        // The position itself names the elements it depends on, through the same method that the
        // deletion uses to collect references. Losing one of them is enough to drop the position.
        instance->getOffsetPos(i)->addDeletionParents(args ? args->getDeletionParentsArgs() : nullptr, doc, &parents);
        if (std::any_of(parents.begin(), parents.end(), [&](ElementId id) { return isGone(id, isDeleted); }))
            instance->removeOffsetPos(i);
    }
}

// Parameters that choose a type are removed along with the type. Other parameters are set to no element.
void removeDeletedValues(FamilyInstance* instance, UpdateForDeletionArgs* args, const IsDeleted& isDeleted,
                         const ADocument* doc) {
    // Ids of the parameters whose chosen type is gone. They are collected first and deleted after
    // both loops, since deleting at once would shift the indices being walked.
    kvo::Set<ElementId> meaningless;
    // The accessor for writing is passed as a member pointer and called when there is something to
    // change, so that an unaffected instance isn't opened for writing.
    const auto forget = [&](const FamilyParams& values, auto getForWrite) {
        for (int i = 0; i < values.getNumNamedParams(); ++i) {
            ParamStorage value;
            const ElementId id = values.getNamedParam_(i, &value);
            if (value.getStorageType() != StorageTypeEnum::STU_ELEMENTID || !isGone(value.getElemId(), isDeleted))
                continue;
            if (paramDefToParamType(getParamDef(doc, id)).m_type == ParamType::FamilyType)
                meaningless.insert(id);
            else
                A_ASSERT((instance->*getForWrite)()->setParam(id, ParamStorage(ElementId())) == Err_Success);
        }
        // With a null set and a predicate the call just checks whether a handle refers to a
        // deleted element.
        if (values.getGeomRefHandles().addDeletionParentsOrCheck(nullptr, &isDeleted))
            (instance->*getForWrite)()->getGeomRefHandlesForWrite().updateForDeletion(isDeleted);
    };
    forget(instance->getInstanceParams(), &FamilyInstance::getInstanceParamsForWrite);
    forget(instance->getInputInstanceParams(), &FamilyInstance::getInputInstanceParamsForWrite);
    // A part of a component isn't reported here, because it has a valid super instance.
    if (args && !meaningless.empty() && !instance->getSuperInstanceId().isValid())
        args->noteLostPart(instance->getId());
    const FamilyParams& values = instance->getInstanceParams();
    bool isAnyGone = !meaningless.empty();
    // A parameter must also go if its own definition is deleted, whatever its value. This loop
    // looks for such a case unless a lost type already calls for the cleanup.
    for (int i = 0; i < values.getNumNamedParams() && !isAnyGone; ++i)
        isAnyGone = isGone(values.getNamedParam(i), isDeleted);
    if (!isAnyGone)
        return;
    instance->getInstanceParamsForWrite()->deleteParamsIfPredicated(
        [&](ElementId id) { return meaningless.contains(id) || isGone(id, isDeleted); });
    // This gets the parameters that lost their type, not those whose definition is gone. The set
    // may therefore be empty here.
    PEP::updateForDeletion(args, instance, kvo::IsMemberOf<ElementId>(meaningless));
}

// The level of the wall on whose face the instance is placed, or -1 if it is deleted, too.
ElementId findLevelOfCarrier(const FamilyInstance& instance, const IsDeleted& isDeleted) {
    const auto* plane = instance.getDocument()->getElementAs<SketchPlane>(instance.getSketchPlaneIdAny());
    const Element* carrier = plane ? plane->getRefElem_() : nullptr;
    // Each missing link, be it the plane, the element it refers to or that element's survival,
    // leads to the default id.
    const ElementId levelId = carrier && !isDeleted(carrier->getId()) ? getStoreyId(*carrier) : ElementId();
    return isGone(levelId, isDeleted) ? ElementId() : levelId;
}

void deleteIfUnattached(FamilyInstance* instance) {
    // This runs later, when the deletion has been worked through, so the state is tested again
    // instead of being passed along.
    if (isUnattached(*instance))
        instance->getDocument()->deleteElementAndChildren(instance->getId());
}

// An instance in a host stays where it is and moves to the host's level.
void replaceDeletedLevels(FamilyInstance* instance, const IsDeleted& isDeleted, const ADocument* doc) {
    if (isGone(instance->getScheduleOnlyLevelId(), isDeleted)) {
        // Lamps and signs are deleted with their storey if the wall or component that they are attached to is deleted,
        // too. That may be another sign, so it is checked later. Those that were already unattached have a tie.
        if (!doc->isLoading() && !DetachedCopyScope::isOpenFor(doc) && !LevelTie::find(instance))
            callLater<deleteIfUnattached>(*instance);
        // The level is replaced in any case, even if the later check then deletes the instance.
        instance->setScheduleOnlyLevelId(findLevelOfCarrier(*instance, isDeleted));
    }
    if (instance->getCategoryId() == OST_StructuralFraming) {
        const Owner<ParameterValue> level = instance->getParameterValue(INSTANCE_REFERENCE_LEVEL_PARAM);
        if (level && level->isElementId() && isGone(level->asElementId(), isDeleted)) {
            const ElementIdParameterValue none{ElementId()};
            instance->setParameterValue(INSTANCE_REFERENCE_LEVEL_PARAM, &none);
            instance->markAtomTouched(AtomType::Param, ElementId(INSTANCE_REFERENCE_LEVEL_PARAM).getInt());
        }
    }
    // Everything below concerns the associated level. Instances that isDeletedWithLevel ties to
    // their level are normally deleted with it, so hosted ones are the usual case here.
    if (!isGone(instance->getAssocLevelId(), isDeleted))
        return;
    instance->markAtomTouched(AtomType::AssocLevel);  // updates schedules
    const HostObj* host = instance->getHost();
    const FamilySymbol* type = instance->getComputedSymbol();
    // Without a host or a type no new elevation can be worked out, so the level is just cleared.
    if (!host || !type) {
        if (!instance->getHostElem())  // an in-place wall has no level that could be used here
            A_WARN("Deleting level of hostless instance");
        instance->invalidateAssocLevelId();
        return;
    }
    const ElementId hostLevelId = host->getAssocLevelId();
    // The host's level may be deleted in the same operation. It is then treated as no level, and
    // the elevation below is measured from zero.
    const auto* level = isGone(hostLevelId, isDeleted) ? nullptr : doc->getElementAs<Level>(hostLevelId);
    XYZ origin;
    type->getOrigin(&origin);
    // The elevation is recomputed so that the instance doesn't move. Example: at height 4.2 with
    // the host's level at 3.0 and a type origin at 0.1, it becomes 4.2 - 3.0 + 0.1 = 1.3; without
    // a level it is 4.3.
    instance->setElevation(instance->getTrf().getOrigin().z - (level ? level->getElevation() : 0.0) + origin.z);
    instance->setAssocLevelId(level ? hostLevelId : ElementId());
}

// The next regeneration creates them again.
void removeDeletedSubInstances(FamilyInstance* instance, const IsDeleted& isDeleted) {
    // The ids are gathered first because erasing from the table while iterating over it would
    // invalidate the loop.
    Arr<ElementId> gone;
    for (const auto& [id, index] : instance->getSubInstTable())
        if (isGone(id, isDeleted))
            gone.append(id);
    for (ElementId id : gone) {
        instance->getSubInstTableFW().erase(id);
        instance->markAtomTouched(AtomType::SubInstanceTable);
    }
}

// Returns whether a host was removed, so that the caller can mark what depends on the list. It
// counts down for the same reason as removeDeletedReferences.
bool removeDeletedHosts(FamilyInstance* instance, Arr<ElementId>* hosts, const IsDeleted& isDeleted) {
    bool hasLeft = false;
    for (int i = hosts->size() - 1; i >= 0; --i) {
        if (!isGone((*hosts)[i], isDeleted))
            continue;
        instance->preTouch();
        hosts->removeAt(i);
        hasLeft = true;
    }
    return hasLeft;
}

}  // namespace

void FamilyInstance::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                       ADocument* doc) {
    // The top level and the end references are replaced before removeDeletedReferences runs.
    // Otherwise that function would meet the deleted ids first and could remove references that
    // should be replaced.
    replaceDeletedTopLevel(this, isDeleted, doc);
    if (m_oPOFDriver)
        m_oPOFDriver->updateForDeletion(this, isDeleted, doc);
    resetDeletedEndRefs(this, isDeleted);
    // The new id is negative, so isGone won't report it in a later deletion.
    if (isGone(m_analyticalTopPlaneId, isDeleted))
        setTopAnalyticalPlane(ElementId(-11), true);
    if (isGone(m_analyticalBottomPlaneId, isDeleted))
        setBottomAnalyticalPlane(ElementId(-11), true);
    removeDeletedReferences(this, args, isDeleted, doc);
    // The computed type is just a reference of the instance, so it can vanish alone. The instance
    // then falls back to its nominal type, and the cached category is reset because it may stem
    // from the old one.
    if (isGone(getComputedSymbolId(), isDeleted) && !isGone(getTypeId(), isDeleted)) {
        InsertableInst::changeTypeIdImpl(getTypeId(), nullptr, true);
        m_cachedCategoryId = ElementId();
    }
    removeDeletedOffsetPositions(this, args, isDeleted, doc);
    removeDeletedValues(this, args, isDeleted, doc);
    replaceDeletedLevels(this, isDeleted, doc);
    if (m_posRelToGrid && isGone(m_posRelToGrid->m_patternId, isDeleted))
        clearPosRelToGrid(true, nullptr);
    // A true result means that the data can't outlive the deleted element, and it is discarded as
    // a whole.
    if (m_oFamInstUserData &&
        m_oFamInstUserData->updateForDeletionIfNeeded(args, this, isDeleted, doc,
                                                      FamInstUserData::Access(this, m_oFamInstUserData.get()))) {
        preTouch();
        m_oFamInstUserData.reset();
    }
    removeDeletedSubInstances(this, isDeleted);
    // This applies to instances of a free symbol, for which the host is not always a parent. The
    // surface test needs the old id, so it must come before the id is cleared.
    if (isGone(m_hostId, isDeleted) && isFreeFamilySymbolElement(getComputedSymbol())) {
        const DLLAccess_Terrane& site = DLLAccess_Terrane::getInstance();
        if (site.isSurface(doc->getElement(m_hostId)))
            setRehostFlag(true);
        preTouch();
        m_hostId = ElementId();
        markAtomTouched(AtomType::InstanceTransform);
    }
    removeDeletedHosts(this, &m_extraHostIds, isDeleted);
    // Only the explicit hosts affect the finish; the result for the extra hosts is ignored.
    if (removeDeletedHosts(this, &m_explicitHostIds, isDeleted))
        markAtomTouched(AtomType::Finish);
    if (m_pCurveDriver)
        m_pCurveDriver->updateForDeletion(this, args, isDeleted, doc);
    if (getFamInstCurveDriver())
        DLLAccess_Trussel::getInstance().updateForDeletion(this, isDeleted);
    // The base class comes last here, unlike in addDeletionParents, so it sees the references,
    // types and levels already replaced.
    InsertableInst::updateForDeletion(args, isDeleted, doc);
}
