// Stores how each end of a framing member or column is attached to another element: by distance,
// ratio or level, and from which end of that element it is measured. Changing the type or the
// measured end first converts the stored numbers, so that the attachment point stays where it was
// if the referenced element has a usable length. The setters that store a value compare it first
// and call preTouch before writing, so an equal value leaves the instance untouched. When elements
// are deleted, updateForDeletion replaces the level references that would be lost, and braces get
// a new level and height.
#define A_SOURCE "Elem\\FamInstStructAttachment"
#include "CurveDrivers/FamInstStructuralAttachment.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>

A_CLASS_DEF(FamInstStructuralAttachment, CellInterface, A_CREATE)
A_FIELDS(FamInstStructuralAttachment, 1, A_F(m_attachmentRatio), A_F(m_attachmentDistance),
         A_F(m_endOfReferencedElement), A_F(m_attachmentType), A_F(m_levelReferenceId))
A_CLASS_DEF(ColumnStructuralAttachment, FamInstStructuralAttachment, A_CREATE)
A_FIELDS(ColumnStructuralAttachment, 2, A_F(m_attachOffset), A_F(m_justification), A_F(m_columnCutStyle),
         A_F(m_geometryAlignment))

int FamInstStructuralAttachment::checkEnd(int end) { return A_ASSERT(end == 0 || end == 1) ? end : 0; }

// An end without a level of its own uses the level of the instance, so clearing the stored id
// means a return to that level.
ElementId FamInstStructuralAttachment::getLevelReference(const FamilyInstance* instance, int end) const {
    const ElementId stored = m_levelReferenceId[checkEnd(end)];
    return stored.isValid() ? stored : instance->getAssocLevelId();
}

// Columns are asked whether a beam drives the end, other members whether the end is structurally
// joined.
bool FamInstStructuralAttachment::isEndAttached(const FamilyInstance* instance, int end) {
    if (const StructColumnCurveDriver* column = instance->getStructColumnCurveDriver())
        return column->isDrivenByBeam(instance, checkEnd(end));
    const StructCurveDriverBase* driver = instance->getStructCurveDriverBase();
    return A_ASSERT(driver) && driver->isStructJoinedAtEnd(instance, checkEnd(end), false);
}

// The length of the element that an end is attached to; 0 if there is none.
static double getReferencedLength(const FamilyInstance* instance, int end, bool upwardsOnly) {
    const StructCurveDriverBase* driver = instance->getStructCurveDriverBase();
    // Declared outside the call so that a curve the driver puts into it lives until its length has
    // been read.
    Owner<GCurve> copy;
    const GCurve* curve = A_ASSERT(driver) ? driver->getReferencedElementsCurve(instance, end, copy, nullptr) : nullptr;
    if (!curve)
        return 0.0;
    // For a leaning column with ends at z 0 and 3.5, the upward measure is 3.5, whatever its true
    // length is.
    return upwardsOnly ? std::abs(curve->getEnd(1).z - curve->getEnd(0).z) : curve->exactLengthSlowlyComputed();
}

// ---- Setters -------------------------------------------------------------------------------------------------------

Err FamInstStructuralAttachment::setAttachmentDistance(FamilyInstance* instance, int end, double distance, bool mark) {
    // NaN and infinity are refused here, before they can reach the stored value and the
    // conversions that use it.
    if (!A_ASSERT(end == 0 || end == 1) || !std::isfinite(distance))
        return Err_InvalidInput;
    if (almostEqual(m_attachmentDistance[end], distance))
        return Err_Success;
    instance->preTouch();
    if (mark)
        instance->markAtomTouched(AtomType::Param, getAttachmentDistanceParam(instance, end));
    m_attachmentDistance[end] = distance;
    return Err_Success;
}

Err FamInstStructuralAttachment::setAttachmentRatio(FamilyInstance* instance, int end, double ratio) {
    if (!A_ASSERT(end == 0 || end == 1))
        return Err_InvalidInput;
    // The negated range test also catches NaN, for which both comparisons are false. The refused
    // ratio is shown to the user in a posted error, and the old one stays.
    if (!(ratio >= 0.0 && ratio <= 1.0)) {
        Owner<FailureMessage> message(new FailureMessage(FamilyFailures::ValueOutOfRange));
        message->setMessageString(AString::format("%f", ratio));
        message->setRefsToShow(instance->getId());
        instance->getDocument()->postError(std::move(message));
        return Err_Failure;
    }
    if (almostEqual(m_attachmentRatio[end], ratio))
        return Err_Success;
    instance->preTouch();
    instance->markAtomTouched(AtomType::Param, getAttachmentRatioParam(instance, end));
    m_attachmentRatio[end] = ratio;
    return Err_Success;
}

// Converts the stored number to the new type and only then stores the type, so a failed conversion
// leaves the old type in place. If the referenced element has no length, the number is not
// converted, but the type still changes.
Err FamInstStructuralAttachment::setAttachmentType(FamilyInstance* instance, int end, AttachmentType::Enum type) {
    if (!A_ASSERT(end == 0 || end == 1) || (type != AttachmentType::None && type != AttachmentType::Distance &&
                                            type != AttachmentType::Ratio && type != AttachmentType::EndElevation))
        return Err_InvalidInput;
    const AttachmentType::Enum old = m_attachmentType[end];
    if (type == old)
        return Err_Success;
    Err err = Err_Success;
    if (old == AttachmentType::Distance && type == AttachmentType::Ratio) {
        // A distance of 2.5 on a length of 10 becomes the ratio 0.25. A distance of 12 would give
        // 1.2, which setAttachmentRatio refuses, and the type change fails with it.
        if (const double length = getReferencedLength(instance, end, false); length > 0.0)
            err = setAttachmentRatio(instance, end, m_attachmentDistance[end] / length);
    } else if (old == AttachmentType::Ratio) {
        // Leaving Ratio writes the distance whatever the new type is: 0.25 of a length of 10 gives
        // 2.5.
        if (const double length = getReferencedLength(instance, end, false); length > 0.0)
            err = setAttachmentDistance(instance, end, m_attachmentRatio[end] * length, true);
    } else if (old == AttachmentType::EndElevation && type == AttachmentType::Distance) {
        // An end elevation cannot be converted by the length alone, so the distance is measured
        // from the present geometry.
        err = measureDistance(instance, end);
    }
    if (err)
        return err;
    setMeasuredType(instance, end, type);
    return Err_Success;
}

Err FamInstStructuralAttachment::measureDistance(FamilyInstance* instance, int end) {
    double distance = 0.0, ratio = 0.0;
    int referencedEnd = -1;
    // Measuring comes before any change, so a failure here leaves the sketch plane and the stored
    // values as they were.
    if (const Err err = StructCurveDriverBase::calcAttachmentDistance(instance, end, ElementId(), distance, ratio,
                                                                      referencedEnd, true, true))
        return err;
    if (FamInstCurveDriver* driver = instance->getFamInstCurveDriverForWrite();
        driver && !driver->hasComputedSketchPlane(instance))
        driver->dissociateFromSketchPlane(instance);
    if (const Err err = setAttachmentDistance(instance, end, distance, true))
        return err;
    // The distance was just measured from this referenced end, so converting it again would turn
    // it round to the other end.
    return setEndOfReferencedElement(instance, end, referencedEnd, false, true);
}

void FamInstStructuralAttachment::setMeasuredType(FamilyInstance* instance, int end, AttachmentType::Enum type) {
    AttachmentType::Enum& stored = m_attachmentType[checkEnd(end)];
    if (stored == type)
        return;
    instance->preTouch();
    instance->markAtomTouched(AtomType::Param, getAttachmentTypeParam(instance, end));
    stored = type;
}

// Chooses the end of the referenced element that distance and ratio are counted from; -1 stands
// for no chosen end. With convert set, the numbers are turned round so that the attachment point
// stays in place. If no end was chosen before, there is nothing to turn round.
Err FamInstStructuralAttachment::setEndOfReferencedElement(FamilyInstance* instance, int end, int referencedEnd,
                                                           bool convert, bool mark) {
    if (!A_ASSERT(end == 0 || end == 1) || referencedEnd < -1 || referencedEnd > 1)
        return Err_InvalidInput;
    if (m_endOfReferencedElement[end] == referencedEnd)
        return Err_Success;
    if (convert && m_endOfReferencedElement[end] != -1) {
        if (m_attachmentType[end] == AttachmentType::Ratio) {
            // A ratio of 0.25 from one end is 0.75 from the other.
            setAttachmentRatio(instance, end, 1.0 - m_attachmentRatio[end]);
        } else if (m_attachmentType[end] == AttachmentType::Distance) {
            const StructCurveDriverBase* driver = instance->getStructCurveDriverBase();
            // A beam on a column is measured by height, so the length to subtract from is the rise
            // of the column and not the length of its curve.
            const bool isOnColumn = instance->getStructType() == StructuralType::Beam && driver &&
                                    driver->isAttachedToColumn(instance, end, nullptr);
            const double length = getReferencedLength(instance, end, isOnColumn);
            const double rest = length - m_attachmentDistance[end];
            // With a length of 10, a distance of 2.5 becomes 7.5. A distance of 12 would leave -2,
            // which is cut to 0 so that the point does not run past the end.
            if (length > 0.0)
                setAttachmentDistance(instance, end, rest < kVecTolerance ? 0.0 : rest, true);
        }
    }
    instance->preTouch();
    if (mark)
        instance->markAtomTouched(AtomType::Param, getAttachmentEndParam(instance, end));
    m_endOfReferencedElement[end] = referencedEnd;
    return Err_Success;
}

// An invalid id is accepted and clears the reference; getLevelReference then falls back to the
// level of the instance.
Err FamInstStructuralAttachment::setLevelReference(FamilyInstance* instance, int end, ElementId level, bool mark) {
    if (!A_ASSERT(end == 0 || end == 1))
        return Err_InvalidInput;
    if (m_levelReferenceId[end] == level)
        return Err_Success;
    instance->preTouch();
    if (mark)
        instance->markAtomTouched(AtomType::Param, getAttachmentLevelParam(instance, end));
    m_levelReferenceId[end] = level;
    return Err_Success;
}

// ---- Free ends of braces -------------------------------------------------------------------------------------------

const Level* FamInstStructuralAttachment::findBraceLevel(const ADocument* doc, double z, double* above, bool isBelow,
                                                         const kvo::Closure1<ElementId, bool>& isDeleted) {
    // Finds the nearest remaining level on one side of z and gives the signed height of z over it.
    // For z 12 and levels at 0, 10 and 15, the search below finds 10 with 2, the search above
    // finds 15 with -3. Without a level the result is null and the height is 1.
    Arr<ElementId> ids;
    findAllLevels(doc, &ids, ElementId(), ElementId());
    const Level* found = nullptr;
    *above = 1.0;
    for (const ElementId id : ids) {
        // Levels in deletion can still be listed by the document, so they are left out by id.
        if (isDeleted(id))
            continue;
        const auto* level = doc->getElementAs<Level>(id);
        const double distance = z - level->getElevation();
        // The tolerance lets a level at the height of the point itself count for both sides.
        const bool isOnSide = isBelow ? distance > -kVecTolerance : distance < kVecTolerance;
        // The initial height of 1 is no real distance, so it is compared only after a level has
        // been found. Of two levels equally far away, the first one stays.
        if (!isOnSide || (found && std::abs(distance) >= std::abs(*above)))
            continue;
        found = level;
        *above = distance;
    }
    return found;
}

Err FamInstStructuralAttachment::updateEndAttachmentDataForFreeEnd(FamilyInstance* instance, int end,
                                                                   const kvo::Closure1<ElementId, bool>& isDeleted) {
    if (!instance || (end != 0 && end != 1))
        return Err_InvalidInput;
    XYZ ends[2];
    if (const StructCurveDriverBase* driver = instance->getStructCurveDriverBase())
        driver->getEnds(&ends[0], &ends[1]);
    // At equal heights within the tolerance, end 1 counts as the upper one, so a level brace still
    // has one end of each kind.
    const int upper = ends[0].z > ends[1].z + kVecTolerance ? 0 : 1;
    const ADocument* doc = instance->getDocument();
    double above = 1.0;
    // The lower end looks for a level below it and the upper end for one above it. The other side
    // is tried only if that finds nothing, as for an upper end over the topmost level.
    const Level* level = findBraceLevel(doc, ends[end].z, &above, end != upper, isDeleted);
    if (!level)
        level = findBraceLevel(doc, ends[end].z, &above, end == upper, isDeleted);
    setLevelReference(instance, end, level ? level->getId() : ElementId(), true);
    // The distance is signed: an end at 12 tied to a level at 15 stores -3.
    return setAttachmentDistance(instance, end, above, true);
}

// ---- Deletion ------------------------------------------------------------------------------------------------------

void FamInstStructuralAttachment::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*,
                                                     DependencySets*, kvo::Set<ElementId>* referenced) const {
    // Only levels stored for an end are reported; the fallback level of the instance is not among
    // them.
    for (const ElementId id : m_levelReferenceId)
        if (referenced && id.isValid())
            referenced->insert(id);
}

bool FamInstStructuralAttachment::updateForDeletion(Element* element, UpdateForDeletionArgs*,
                                                    const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) {
    auto* instance = asKindOf<FamilyInstance>(element);
    if (!A_ASSERT(instance))
        return false;
    const FamInstCurveDriver* driver = instance->getFamInstCurveDriver();
    const bool isBrace = instance->getStructType() == StructuralType::Brace;
    for (int end = 0; end < 2; ++end) {
        // An end without a stored level is left alone, even if a brace is losing its beam there.
        if (!m_levelReferenceId[end].isValid())
            continue;
        // A brace gets the nearest level that remains, with a new distance to it. Other members
        // only lose the reference and fall back to the level of the instance.
        if (isDeleted(m_levelReferenceId[end])) {
            if (isBrace)
                updateEndAttachmentDataForFreeEnd(instance, end, isDeleted);
            else
                setLevelReference(instance, end, ElementId(), true);
            // The end is settled, so the beam below must not overwrite the level just chosen.
            continue;
        }
        // A brace that loses its beam keeps the level and the height of the beam.
        Arr<ElementId> referenced;
        if (isBrace && driver)
            driver->getReferencedElements(end, referenced);
        for (const ElementId id : referenced) {
            // The beam is still read from the document although it is being deleted, because its
            // level and height are needed now.
            const auto* beam = isDeleted(id) ? doc->getElementAs<FamilyInstance>(id) : nullptr;
            if (!beam || beam->getStructType() != StructuralType::Beam)
                continue;
            setLevelReference(instance, end, beam->getSketchPlaneAssocLevelId(), true);
            const FamInstCurveDriver* theirs = beam->getFamInstCurveDriver();
            // Only the justification Other brings its own height; with the rest the brace end is
            // put at the level itself, with distance 0.
            const bool isRaised = theirs && theirs->getBeamVJustification() == BeamVJustification::Other;
            setAttachmentDistance(instance, end, isRaised ? theirs->getInsertionZ() : 0.0, true);
        }
    }
    return false;
}

// ---- Columns -------------------------------------------------------------------------------------------------------

void ColumnStructuralAttachment::setAttachmentOffset(FamilyInstance* column, FamInstBaseOrTop::Enum end,
                                                     double offset) {
    // A bad end is mapped to 0 by checkEnd after the assertion, so the reference stays inside the
    // array.
    double& stored = m_attachOffset[checkEnd(end)];
    // A missing column or an offset that is not finite is ignored without an error, and the old
    // offset stays.
    if (!column || !std::isfinite(offset) || almostEqual(stored, offset))
        return;
    column->preTouch();
    stored = offset;
}

void ColumnStructuralAttachment::setJustification(FamilyInstance* column, FamInstBaseOrTop::Enum end,
                                                  ColumnAttachmentJustification::Enum justification) {
    ColumnAttachmentJustification::Enum& stored = m_justification[checkEnd(end)];
    if (!column || stored == justification)
        return;
    column->preTouch();
    stored = justification;
    // Base and top have separate parameters, so only the one for the changed end is marked.
    column->markAtomTouched(AtomType::Param, end == FamInstBaseOrTop::Base ? COLUMN_BASE_ATTACH_JUSTIFICATION_PARAM
                                                                           : COLUMN_TOP_ATTACH_JUSTIFICATION_PARAM);
}

void ColumnStructuralAttachment::setEndGeometryAlignment(FamilyInstance* column, FamInstBaseOrTop::Enum end,
                                                         SCEndGeometryAlignment::Enum alignment) {
    SCEndGeometryAlignment::Enum& stored = m_geometryAlignment[checkEnd(end)];
    // An unchanged alignment returns before preTouch, so setting it again does not mark the column
    // as changed.
    if (!column || stored == alignment)
        return;
    column->preTouch();
    stored = alignment;
    column->markAtomTouched(AtomType::Param, end == FamInstBaseOrTop::Base ? SLANTED_COLUMN_GEOMETRY_TREATMENT_BASE
                                                                           : SLANTED_COLUMN_GEOMETRY_TREATMENT_TOP);
}
