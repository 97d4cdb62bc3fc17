/*
 * Keeps, for one end of an element, the list of other ends, columns and foundations that take part
 * in its cleanup, and carries that list through copying and deletion. The static functions find or
 * create the step for an end, and the remaining methods read or edit its records. A record names
 * an element and its end, and can hold an offset and a parent, such as the column on whose behalf
 * it was made. Records with the same parent are replaced as a group.
 */
#include "JoinCleanup/AdjustEndGStep.h"

#include "Instances/FamilyInstance.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/GeomStepList.h"

#include <algorithm>

A_CLASS_DEF(AdjustEndGStep, GeomStep, A_CREATE)
A_FIELDS(AdjustEndGStep, 2, A_F(m_end), A_F(m_bAllowAutomaticUpgrade), A_F(m_geomJoined), A_F(m_shapeHandles))

AdjustEndGStep::AdjustEndGStep() = default;
AdjustEndGStep::AdjustEndGStep(Element* element, int end, bool allowAutomaticUpgrade)
    : CleanedEndGStep(element, 1), m_end(end), m_bAllowAutomaticUpgrade(allowAutomaticUpgrade) {}

// Null if the end has no step, so callers that have not just added one must check. This does not
// call preTouch itself.
AdjustEndGStep* AdjustEndGStep::getAdjustEndGStepForWrite(Element* element, int end) {
    return const_cast<AdjustEndGStep*>(findAtEnd(element, end));
}

bool AdjustEndGStep::addAdjustEndGStep(Element* element, int end, bool allowAutomaticUpgrade) {
    // Keeps the element to one step per end. An existing step is left as it is, including its
    // upgrade flag.
    if (getAdjustEndGStep(element, end))
        return false;
    element->preTouch();
    element->getGeomStepsForWrite().addGStep(new AdjustEndGStep(element, end, allowAutomaticUpgrade));
    addCopyStepWithAllDetailLevelsOrPromoteExistingCopyStep(element, false);
    return true;
}

void AdjustEndGStep::addCopyTo(Element* element) const {
    // Does nothing if the target already has a step at this end. In that case its records and
    // handles are overwritten below, but its upgrade flag stays.
    addAdjustEndGStep(element, m_end, m_bAllowAutomaticUpgrade);
    AdjustEndGStep* copy = getAdjustEndGStepForWrite(element, m_end);
    copy->m_geomJoined = m_geomJoined;
    copy->m_shapeHandles = m_shapeHandles;
}

// An invalid id asks whether either end has a step at all; a valid one asks for a step that has
// this element on record.
bool AdjustEndGStep::hasAdjustEndGStep(const Element* element, ElementId id) {
    for (int end = 0; end < 2; ++end)
        if (const AdjustEndGStep* step = getAdjustEndGStep(element, end);
            step && (!id.isValid() || step->hasIdAsGeomJoined(id)))
            return true;
    return false;
}

// ---- Records -------------------------------------------------------------------------------------------------------

void AdjustEndGStep::addGeomJoinedForParent(ElementId parentId, const Arr<EndInfo>& infos) {
    Arr<EndInfo> known;
    getGeomJoinedForParent(parentId, &known);
    // The parent's old records go first, so that the new list replaces them instead of adding to
    // them.
    rmvGeomJoinedArr(&known);
    getElement()->preTouch();
    // Appends from last to first: infos A, B, C are stored, and later read back, as C, B, A.
    // Offsets start out unset.
    for (int i = infos.size() - 1; i >= 0; --i)
        m_geomJoined.push_back(
            OffsetEndInfo(EndInfo(infos[i].getElementId(), infos[i].getEnd()), OffsetEndInfo::Unset, parentId));
}

void AdjustEndGStep::getGeomJoinedForParent(ElementId parentId, Arr<EndInfo>* infos) const {
    for (const OffsetEndInfo& record : m_geomJoined)
        if (record.getParentId() == parentId)
            infos->push_back(record.getEndInfo());
}

double AdjustEndGStep::getGeomJoinedOffset(int index) const {
    return index >= 0 && index < countGeomJoined() ? m_geomJoined[index].getOffset() : OffsetEndInfo::Unset;
}

void AdjustEndGStep::setGeomJoinedOffset(int index, double offset) {
    if (index < 0 || index >= countGeomJoined())
        return;
    getElement()->preTouch();
    markMyAtomTouched();
    m_geomJoined[index].setOffset(offset);
}

int AdjustEndGStep::copyGeomJoinedFromStep(Arr<OffsetEndInfo>* infos, bool onlyUnattached) const {
    const CurveDriver* driver = getElement() ? getElement()->getCurveDriver() : nullptr;
    // Existing entries in `infos` win over records with the same element and end. Since newly
    // added entries are compared too, of two equal records only the later one is copied.
    for (int i = countGeomJoined() - 1; i >= 0; --i) {
        const OffsetEndInfo& record = m_geomJoined[i];
        const bool isThere = std::any_of(infos->begin(), infos->end(), [&](const OffsetEndInfo& one) {
            return one.getEndInfo() == record.getEndInfo();
        });
        // With onlyUnattached, records are left out if the driver is attached to the element, if
        // they belong to a parent, or if they name a column or footing. Without a curve driver
        // nothing is left out.
        const bool isAttached =
            onlyUnattached && driver &&
            (driver->isAttachedAtEndTo(m_end, record.getElementId()) || record.getParentId().isValid() ||
             isColumnOrFooting(getOtherElement(record.getElementId())));
        if (!isThere && !isAttached)
            infos->push_back(record);
    }
    // This is the full size of the list, not the number added: 2 entries on input and 1 copied
    // give 3.
    return infos->size();
}

bool AdjustEndGStep::isGeomArrayValid() const {
    // An empty list counts as valid.
    return std::all_of(m_geomJoined.begin(), m_geomJoined.end(),
                       [](const OffsetEndInfo& record) { return record.getElementId().isValid(); });
}

// ---- Columns and foundations that support the end ------------------------------------------------------------------

bool AdjustEndGStep::hasColumnOrFootingJoined() const {
    const auto* inst = asKindOf<FamilyInstance>(getElement());
    if (!inst)
        return false;
    bool isJoined = false;
    for (const OffsetEndInfo& record : m_geomJoined) {
        const auto* other = asKindOf<FamilyInstance>(getOtherElement(record.getElementId()));
        // Only elements joined as a whole can support the end; records of single ends are passed
        // over.
        if (!other || !isJoinedAsWhole(record.getEndInfo()))
            continue;
        if (other->getCategoryId() == OST_StructuralFoundation)
            isJoined = true;
        else if (other->getCategoryId() == OST_StructuralColumns)
            isJoined = StructJoinCleanup::cleansLikeConcrete(other->structMaterial());
    }
    // A column referenced by the end takes precedence.
    for (const ElementId carrier : inst->getCarriers(m_end))
        if (const auto* column = asKindOf<FamilyInstance>(getOtherElement(carrier));
            column && column->getCategoryId() == OST_StructuralColumns)
            isJoined = StructJoinCleanup::cleansLikeConcrete(column->structMaterial()) &&
                       column->structMaterial() == inst->structMaterial();
    // A column among the carriers has replaced the result from the records, even turning true into
    // false. It must also match the member's material, which is not asked of recorded columns.
    return isJoined;
}

const FamilyInstance* AdjustEndGStep::getNonCDGeomJoiner(int* index) const {
    if (index)
        *index = -1;
    // For an element that is not a family instance the loop never starts, so the result is null
    // and the index stays -1.
    for (int i = 0; asKindOf<FamilyInstance>(getElement()) && i < countGeomJoined(); ++i) {
        const Element* other = getOtherElement(m_geomJoined[i].getElementId());
        if (!isJoinedAsWhole(m_geomJoined[i].getEndInfo()) || !isColumnOrFooting(other))
            continue;
        if (index)
            *index = i;
        return static_cast<const FamilyInstance*>(other);
    }
    return nullptr;
}

// ---- GeomStep ------------------------------------------------------------------------------------------------------

void AdjustEndGStep::addDeletionParentsGStep(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                             kvo::Set<ElementId>* referenced) const {
    // The handles' references are reported as referenced, not as parents. updateForDeletionGStep
    // then clears those whose element is deleted.
    CleanedEndGStep::addDeletionParentsGStep(args, parents, referenced);
    if (referenced)
        for (const ShapeHandleForEndAdjust& handle : m_shapeHandles)
            if (handle.m_refId.isValid())
                referenced->insert(handle.m_refId);
}

// Clears references to deleted elements but keeps the handles themselves. The base class runs last
// and alone decides the return value.
bool AdjustEndGStep::updateForDeletionGStep(UpdateForDeletionArgs* args,
                                            const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) {
    getElement()->preTouch();
    for (ShapeHandleForEndAdjust& handle : m_shapeHandles)
        if (handle.m_refId.isValid() && isDeleted(handle.m_refId))
            handle.m_refId = ElementId();
    return CleanedEndGStep::updateForDeletionGStep(args, isDeleted, doc);
}
