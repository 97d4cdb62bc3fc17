// Determines what a type can't exist without, and updates it when an element that it refers to is deleted.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Annora/TextNoteData.h"
#include "Family/Family.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/FamilyContent/FamMoveRestrictions.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IntSetWrapper.h"
#include "Ostrel/Journal.h"
#include "Ostrel/Matrix.h"
#include "Pictal/GRep.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Families/FamSymRegenData.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTypeSpec.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

// ---- Required and optional references -----------------------------------------------------------------------------

namespace {

// False if either set is empty.
bool intersects(const kvo::Set<ElementId>& a, const kvo::Set<ElementId>& b) {
    return std::any_of(a.begin(), a.end(), [&b](ElementId id) { return b.contains(id); });
}

// Ids below 0 don't denote elements of the document, so there is nothing whose deletion would
// matter.
void addIfValid(ElementId id, kvo::Set<ElementId>* ids) {
    if (id.getInt() >= 0)
        ids->insert(id);
}

// The storage type is tested first, because the id has a meaning only for values of that type.
bool isElementValue(const ParamStorage& value) {
    return value.getStorageType() == StorageTypeEnum::STU_ELEMENTID && value.getElemId().getInt() >= 0;
}

}  // namespace

// The type is deleted with its family, master, owner instance, surrogate, tracker, and the elements in its references.
void FamilySymbol::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                      DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // The two sets differ in their effect. The type can't outlive an element in parents, while one
    // in referenced is merely named by the type, and updateForDeletion() removes the mention.
    // Putting an id in the wrong set either deletes types needlessly or leaves a stale id behind.
    InsertableObj::addDeletionParents(args, parents, dependencies, referenced);
    for (ElementId id : {m_familyId, m_masterId, m_ownerInstanceId, m_partitionSurrogateId, m_slaveTrackerId})
        if (id.isValid())
            parents->insert(id);
    parents->insert(m_setOfInPlaceTotalParentIds.begin(), m_setOfInPlaceTotalParentIds.end());
    addRefParents(args, parents, dependencies, referenced);
    // These parameters are optional, so the value is looked at only if it could be read and names
    // an element.
    for (ElementId id : {COUPLER_REFERENCED_ELEMENT_1, COUPLER_REFERENCED_ELEMENT_2})
        if (ParamStorage value; m_pParams->getParam_(id, &value) == Err_Success && isElementValue(value))
            parents->insert(value.getElemId());
    // A caller that only wants the parents passes null, which saves collecting the names.
    if (referenced)
        addNamedElements(args, referenced);
}

// An in-place type only loses such a reference, unless its content can't exist without the element.
void FamilySymbol::addRefParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                 kvo::Set<ElementId>* referenced) const {
    ADocument* doc = getDocument();
    const auto* master = doc ? doc->getElementAs<FamilySymbol>(m_masterId) : nullptr;
    const FamilySymbol& type = master ? *master : *this;  // a mirrored type has the same references as its master
    for (const FamilyRef* ref : m_refs) {
        if (!ref)
            continue;
        // Without an owner instance each reference is vital. For an in-place type it depends on
        // the elements that it uses.
        bool isVital = !type.m_ownerInstanceId.isValid();
        if (!isVital) {
            // A trial run into temporary sets shows what the reference depends on. It is vital if
            // one of those elements is a total parent: with own elements 10 and 20 and the total
            // parent 20, the second call then adds both 10 and 20 to the parents.
            kvo::Set<ElementId> own, others;
            ref->addDeletionParents(args, doc, &own, dependencies, &others);
            isVital = intersects(own, type.m_setOfInPlaceTotalParentIds);
        }
        if (isVital)
            ref->addDeletionParents(args, doc, parents, dependencies, referenced);
        else if (referenced)
            ref->addDeletionParents(args, doc, referenced, dependencies, referenced);
    }
}

// Gathers the ids in the data that updateForDeletion() looks through. A new member that names
// elements belongs in both places. If it were missing here, the type might not be told of the
// deletion.
void FamilySymbol::addNamedElements(DeletionParentsArgs* args, kvo::Set<ElementId>* ids) const {
    for (const TextNoteData* text : m_textNoteData)
        if (text)
            addIfValid(text->m_attributesId, ids);
    for (const TagNoteData* label : m_tagNoteData) {
        if (!label)
            continue;
        addIfValid(label->m_attributesId, ids);
        Arr<ElementId> params;
        label->getParamIds(&params);
        for (ElementId id : params)
            addIfValid(id, ids);
    }
    // With a set, this call collects ids. updateForDeletion() calls the same method with null and
    // a predicate to test for deleted ones.
    m_pParams->addDeletionParentsOrCheck(ids);
    // Comes from a cache, so whoever changes nodes with ids must call
    // invalidateNonBRepGeomIdsCache().
    const kvo::Set<ElementId>& inGraphics = getNonBRepGeomIds();
    ids->insert(inGraphics.begin(), inGraphics.end());
    for (ElementId id : m_labelParamTagInfo)
        addIfValid(id, ids);
    for (ElementId id : m_lightSrcParamIds)
        addIfValid(id, ids);
    // A light's values can name elements as well as its parameters.
    for (const ParamStorage& value : m_lightSrcValues)
        if (isElementValue(value))
            ids->insert(value.getElemId());
    for (const FamSymRegenData* data : m_arrFamSymRegenData)
        if (data)
            collectElementIds(*data, ids);
    for (const auto& [key, nested] : m_subInstData)
        nested.addParents(args, getDocument(), ids);
    if (m_oFamMoveRestrictions)
        m_oFamMoveRestrictions->addDeletionParents(args, ids);
    m_handleMgr.addDeletionParents(ids);
    for (const GeomRef& ref : m_flippedGeomRefHandlesSet)
        addIfValid(ref.getElementIdIgnoreProtection(), ids);
    addIfValid(m_stretchPrototypeId, ids);
    for (const auto& [tag, material] : m_geomTag2MaterialId)
        addIfValid(material, ids);
}

// ---- Deleting a referenced element ---------------------------------------------------------------------------------

namespace {
// Whether the type of a nested part was deleted that is not an instance parameter.
bool isPartDeleted(const FamilyParams& values, const ADocument* doc, const kvo::Closure1<ElementId, bool>& isDeleted) {
    for (int i = 0; i < values.getNumNamedParams(); ++i) {
        ParamStorage value;
        bool isOfInstance = false;
        const ElementId id = values.getNamedParam(nullptr, i, &value, &isOfInstance);
        // The definition is looked up last, so only for the values whose element is really being
        // deleted.
        if (!isOfInstance && isElementValue(value) && isDeleted(value.getElemId()) &&
            paramDefToParamType(getParamDef(doc, id)).m_type == ParamType::FamilyType)
            return true;
    }
    return false;
}
}  // namespace

// Each kind of data is checked for deleted elements and cleaned, and the type is touched where
// something changes. The results are combined, so that the first geometry step is marked once near
// the end. A missing family is reported, but the cleaning goes on without default parameters.
void FamilySymbol::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                     ADocument* doc) {
    const Family* family = getSymbolFamily();
    if (!family)
        A_WARN("Where's my family?");
    // With a null set this only asks whether a parameter names a deleted element, so that an
    // unaffected type isn't touched.
    if (m_pParams->addDeletionParentsOrCheck(nullptr, &isDeleted)) {
        // Must come before the parameters are updated, since the deleted ids may be gone from them
        // afterwards. Slaves aren't reported.
        if (args && !isASlave() && isPartDeleted(*m_pParams, doc, isDeleted))
            args->noteLostPart(getId());
        preTouch();
        m_pParams->updateForDeletionAndTouch(doc, isDeleted, getFirstGStepAtom(),
                                             family ? family->getDefaultParams() : nullptr);
    }
    // Goes backwards because dropRef() removes the entry, which moves the later ones down by one.
    // A result of true means that the reference itself can't remain.
    for (int i = m_refs.size() - 1; i >= 0; --i)
        if (m_refs[i] && m_refs[i]->updateForDeletion(args, getId(), isDeleted, getDocument()))
            dropRef(i);

    bool needsNewGeometry = updateTextsForDeletion(isDeleted);
    updateGraphicsForDeletion(isDeleted);
    updateLightsForDeletion(isDeleted);
    // The operator |= calls the function even if new geometry is already needed. With || the
    // nested instances would then not be cleaned.
    needsNewGeometry |= updateNestedForDeletion(args, isDeleted);
    if (m_oFamMoveRestrictions) {
        preTouch();
        m_oFamMoveRestrictions->updateForDeletion(isDeleted);
        // The stored matrix is derived from the restrictions and has to be computed again after
        // they change.
        m_oFamMoveRestrictions->computeBasis(m_pMoveRestrictions.get());
    }
    needsNewGeometry |= m_handleMgr.updateForDeletion(isDeleted);
    // Changes to graphics and lights alone don't lead here. Lost materials mark AtomType::Finish
    // instead.
    if (needsNewGeometry)
        markAtomTouched(getFirstGStepAtom().getType(), getFirstGStepAtom().getOtherData());
    InsertableObj::updateForDeletion(args, isDeleted, doc);
}

// Complex cuts refer to their reference by index. Those of the deleted one must be removed, too, because the index now
// belongs to the next one.
void FamilySymbol::dropRef(int index) {
    preTouch();
    m_refs.removeAt(index);
    // addRefParents() makes the references of a type without an owner instance vital, so such a
    // type is expected to be deleted with the element and not to get here.
    if (!isInplaceFamSym()) {
        A_WARN("Not an in-place family");
        return;
    }
    // Backwards, because cuts are removed on the way. If reference 1 of 0, 1 and 2 is dropped, a
    // cut with 0 stays as it is, one with 1 is removed, and one with 2 now refers to 1.
    for (int i = getNumCuts() - 1; i >= 0; --i) {
        int refIndex = -1;
        getCut(i, nullptr, nullptr, &refIndex);
        if (refIndex == index) {
            A_WARN("A cut has lost its reference");
            removeCut(i);
        } else if (refIndex > index) {
            setCutReferenceIdx(i, refIndex - 1);
        }
    }
    // The same for complex cuts. An unattached void has -1, which is below any index, so it is
    // neither removed nor renumbered.
    for (int i = m_complexCutRefIds.size() - 1; i >= 0; --i) {
        if (m_complexCutRefIds[i] == index) {
            A_WARN("A cut has lost its reference");
            removeComplexCut(i);
        } else if (m_complexCutRefIds[i] > index) {
            --m_complexCutRefIds[i];
        }
    }
}

// Keeps the parallel arrays in step, so that an index still means the same cut in each of them.
// The first two have an entry for every cut, but those for the dummy host may be shorter. The
// caller has to call preTouch() beforehand, as dropRef() does.
void FamilySymbol::removeComplexCut(int index) {
    m_complexCutRefIds.removeAt(index);
    m_complexCutGeoms.removeAt(index);
    if (index < m_dummyHostGeoms.size())
        m_dummyHostGeoms.removeAt(index);
    if (index < m_dummyHostCutFaceTags.size())
        m_dummyHostCutFaceTags.removeAt(index);
    if (index < m_dummyHostInsertionFaceTags.size())
        m_dummyHostInsertionFaceTags.removeAt(index);
    // The geometry of the removed cut may have named elements that the cache still lists.
    invalidateNonBRepGeomIdsCache();
}

// True if the appearance of a text or label has changed.
bool FamilySymbol::updateTextsForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted) {
    bool changed = false;
    // Takes the common base class, so it serves both notes and labels. The text itself stays and
    // only loses its style.
    const auto dropStyle = [&](TextData* text) {
        if (text->m_attributesId.getInt() < 0 || !isDeleted(text->m_attributesId))
            return;
        preTouch();
        text->m_attributesId = ElementId();
        changed = true;
    };
    for (TextNoteData* text : m_textNoteData)
        if (text)
            dropStyle(text);
    for (TagNoteData* label : m_tagNoteData) {
        if (!label)
            continue;
        dropStyle(label);
        // A separate list, so that removing a parameter from the label doesn't disturb the loop
        // over its parameters.
        Arr<ElementId> params;
        label->getParamIds(&params);
        for (ElementId id : params)
            if (id.getInt() >= 0 && isDeleted(id)) {
                preTouch();
                label->removeFromParamFormattingArr(id);
                changed = true;
            }
    }
    const auto isGone = [&](ElementId id) { return id.getInt() >= 0 && isDeleted(id); };
    // This list is only inspected. A deleted parameter in it is enough to report a change.
    return changed | std::any_of(m_labelParamTagInfo.begin(), m_labelParamTagInfo.end(), isGone);
}

void FamilySymbol::updateGraphicsForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted) {
    const kvo::Set<ElementId>& inGraphics = getNonBRepGeomIds();
    // The cached ids tell whether any node is affected, which avoids touching the type and walking
    // through its graphics for nothing.
    if (std::any_of(inGraphics.begin(), inGraphics.end(), [&](ElementId id) { return isDeleted(id); })) {
        preTouch();
        // Generic, because the arrays hold different classes of nodes.
        const auto clean = [&](auto& nodes) {
            for (auto* node : nodes)
                if (node)
                    invalidateElementIds(node, GNode::s_GetARunTimeClass(), isDeleted);
        };
        clean(m_nonBRepGeomPtrs);
        clean(m_refFaces);
        clean(m_complexCutGeoms);
        clean(m_pretaggingGNodes);
        // Must follow the cleaning, as the cache still lists the ids just removed. The reference
        // inGraphics must not be used after this.
        invalidateNonBRepGeomIdsCache();
    }
    // Collected first, because erasing from a set while iterating over it would invalidate the
    // iterator.
    Arr<GeomRef> lostHandles;
    for (const GeomRef& ref : m_flippedGeomRefHandlesSet)
        if (isDeleted(ref.getElementIdIgnoreProtection()))
            lostHandles.append(ref);
    // The accessor touches the type, and it is called only if a handle was really lost.
    for (const GeomRef& ref : lostHandles)
        getFlippedGeomRefHandlesForWrite().erase(ref);

    if (m_stretchPrototypeId.isValid() && isDeleted(m_stretchPrototypeId)) {
        if (DebugModes::FamSymStretchingVerbose)
            FYI::fyiComment(AString::format("FamSymStretching: deleting prototype %d of %d",
                                            m_stretchPrototypeId.getInt(), getId().getInt()));
        setStretchPrototypeId(ElementId());
    }
    // Again two passes, since entries can't be erased from the map during the loop over it.
    Arr<int> bare;
    for (const auto& [tag, material] : m_geomTag2MaterialId)
        if (material.isValid() && isDeleted(material))
            bare.append(tag);
    if (bare.empty())
        return;
    preTouch();
    for (int tag : bare)
        m_geomTag2MaterialId.erase(tag);
    // Losing a material changes the finish and not the shape. If the material of tag 7 is deleted,
    // getMaterialIdForGeomTag(7) returns a default id from now on.
    markAtomTouched(AtomType::Finish);
}

void FamilySymbol::updateLightsForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted) {
    // A light goes with its parameter. The same index is removed from all three arrays to keep
    // them parallel, and going backwards keeps the remaining indices right.
    for (int i = m_lightSrcParamIds.size() - 1; i >= 0; --i)
        if (m_lightSrcParamIds[i].getInt() >= 0 && isDeleted(m_lightSrcParamIds[i])) {
            A_WARN("Slightly unexpected deletion of a light source");
            preTouch();
            m_lightSrcParamIds.removeAt(i);
            m_lightSrcGReps.removeAt(i);
            m_lightSrcValues.removeAt(i);
        }
    // Here the light remains, so the value is replaced by an empty id and not removed. Otherwise
    // the values after it would belong to the wrong lights.
    for (ParamStorage& value : m_lightSrcValues)
        if (isElementValue(value) && isDeleted(value.getElemId())) {
            A_WARN("Slightly unexpected deletion of a light source value");
            preTouch();
            value = ParamStorage(ElementId());
        }
}

// True if a nested instance was removed.
bool FamilySymbol::updateNestedForDeletion(UpdateForDeletionArgs* args,
                                           const kvo::Closure1<ElementId, bool>& isDeleted) {
    for (FamSymRegenData* data : m_arrFamSymRegenData) {
        kvo::Set<ElementId> named;
        if (data)
            collectElementIds(*data, &named);
        // For null data the set is empty and std::none_of() is true, so the loop continues and the
        // call below doesn't receive null.
        if (std::none_of(named.begin(), named.end(), [&](ElementId id) { return isDeleted(id); }))
            continue;
        preTouch();
        invalidateElementIds(data, FamSymRegenData::s_GetARunTimeClass(), isDeleted);
    }
    Arr<int> gone;
    for (auto& [key, nested] : m_subInstData) {
        // A nested instance can't do without its type, so its whole entry goes. It is skipped here
        // because cleaning it first would be wasted. For other deleted elements, the entry only
        // drops what it names.
        if (isDeleted(nested.m_masterSymId)) {
            gone.append(key);
            continue;
        }
        if (nested.namesDeleted(isDeleted)) {
            preTouch();
            nested.updateForDeletion(args, getDocument(), getId(), isDeleted);
        }
    }
    // Only a removed instance asks for new geometry. Entries that were merely cleaned yield false.
    if (gone.empty())
        return false;
    preTouch();
    for (int key : gone)
        m_subInstData.erase(key);
    return true;
}

// ---- Elements deleted with a type that can't be regenerated ------------------------------------------------------

namespace {

// A nested instance is created by the one that contains it, so that one must be deleted, too.
void addWithSuperInstances(const ADocument* doc, ElementId id, kvo::Set<ElementId>* ids) {
    // Climbs from the instance to those that contain it, and stops at an id that is already in the
    // set, because the ones above it were added along with it. If 30 is in 20 and 20 in 10, all
    // three are added; a later call for 31 in 20 adds 31 and stops at 20. This also ends the loop
    // should the chain ever be circular.
    while (id.isValid() && ids->insert(id).second) {
        const auto* instance = doc->getElementAs<FamilyInstance>(id);
        id = instance ? instance->getSuperInstanceId() : ElementId();
    }
}

}  // namespace

// Collects first the ordinary children and then, for a slave, the instances that use it through a
// weak reference. Ids are added to those already in the set. In-place types yield nothing.
void FamilySymbol::getChildrenToDeleteWithThisSymbol(const ADocument* doc, kvo::Set<ElementId>* ids) const {
    if (!ids || !doc || isInplaceFamSym())
        return;
    const Arr<ElementId> children = ElemDepFunctions::getChildren(doc, getId());
    for (int i = children.size() - 1; i >= 0; --i) {
        const Element* child = doc->getElement(children[i]);
        // Left out are other types, elements with a unique key, slave trackers, the family of this
        // type and the owner family of the document. They must survive even if this one type
        // fails.
        if (child && !asKindOf<const ElementType>(child) && child->getUniqueElementKey() < 0 &&
            !asKindOf<const FamilySlaveTrackerElem>(child) && child->getId() != m_familyId &&
            child->getId() != doc->getOwnerFamilyId())
            addWithSuperInstances(doc, child->getId(), ids);
    }
    // Instances only refer weakly to the slave that they use. If they were kept, they would recreate it, and that would
    // fail again.
    if (!isASlave() || doc->isLoading())
        return;
    for (ElementId id : ElemDepFunctions::updateAndGetElementDependencies(doc).getPartialChildren(getId())) {
        const auto* instance = doc->getElementAs<FamilyInstance>(id);
        // A weak reference alone isn't enough. Only instances whose computed type is this slave
        // are deleted.
        if (instance && instance->getComputedSymbolId() == getId())
            addWithSuperInstances(doc, id, ids);
    }
}

// Returns null both without a family, which is reported, and if there is nothing to delete, so
// null doesn't mean an error. The flag only selects between the two failures; the elements and the
// resolution are the same.
Owner<FailureMessage> FamilySymbol::getFailureMessageToRemoveOutsideRefs(const kvo::Set<ElementId>& ids,
                                                                         bool error) const {
    const Family* family = getSymbolFamily();
    if (!family)
        return A_WARNED(nullptr, "No family");
    kvo::Set<ElementId> deletable;
    // The family picks those of the given elements that can be deleted and refer to the outside.
    // The message names exactly these, and its resolution deletes the same ones.
    family->getDeletableElemIdsWithRefsToOutside(ids, &deletable);
    if (deletable.empty())
        return nullptr;
    Owner<FailureMessage> message(new FailureMessage(
        error ? RegenFailures::CircularDependencyConstraintError : RegenFailures::CircularDependencyConstraint,
        deletable));
    message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(deletable));
    return message;
}
