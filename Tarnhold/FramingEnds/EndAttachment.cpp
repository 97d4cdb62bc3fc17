// The elements that the ends of structural members are attached to.
#define A_SOURCE "Elem\\StructCurveDriverBase"
#include "CurveDrivers/StructCurveDriverBase.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FramingSteps.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Formex/TessEpsCntrl.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GEllipse.h"
#include "Pictal/Pick.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>
#include <limits>

// Knows control joins only, so a question about structural references alone is answered with
// false.
bool StructCurveDriverBase::isStructJoinedAtEnd(const FamilyInstance*, int end, bool structRefsOnly) const {
    return !structRefsOnly && isJoinedAtEnd(end);
}

// Appends without clearing the array first. Callers below skip the instance's own id themselves.
Err StructCurveDriverBase::getReferencedElements(int end, Arr<ElementId>& ids) const {
    Arr<EndInfo> joined;
    getElemsAtControlJoin(end, &joined);
    for (const EndInfo& other : joined)
        ids.append(other.getElementId());
    return Err_Success;
}

namespace {

// The first id in the driver's order that passes the test wins. The instance itself and elements
// that no longer exist are skipped. `found` is written only on success, so a caller's earlier
// value survives a miss.
template <class Test>
bool findReferenced(const StructCurveDriverBase& driver, const FamilyInstance* inst, int end, ElementId* found,
                    Test test) {
    Arr<ElementId> ids;
    driver.getReferencedElements(end, ids);
    const ADocument* doc = inst->getDocument();
    for (const ElementId id : ids) {
        const Element* element = doc && id != inst->getId() ? doc->getElement(id) : nullptr;
        if (!element || !test(*element))
            continue;
        if (found)
            *found = id;
        return true;
    }
    return false;
}

}  // namespace

bool StructCurveDriverBase::isAttachedTo(const FamilyInstance* inst, int end, StructuralType::Enum type,
                                         ElementId* found) const {
    return findReferenced(*this, inst, end, found, [&](const Element& element) {
        const auto* other = asKindOf<const FamilyInstance>(&element);
        return other && other->getStructType() == type;
    });
}

bool StructCurveDriverBase::isAttachedToColumn(const FamilyInstance* inst, int end, ElementId* found) const {
    return isAttachedTo(inst, end, StructuralType::Column, found);
}
bool StructCurveDriverBase::isAttachedToBeam(const FamilyInstance* inst, int end, ElementId* found) const {
    return isAttachedTo(inst, end, StructuralType::Beam, found);
}
bool StructCurveDriverBase::isAttachedToBrace(const FamilyInstance* inst, int end, ElementId* found) const {
    return isAttachedTo(inst, end, StructuralType::Brace, found);
}
// Walls are recognised by class, since isAttachedTo compares the structural type of family
// instances.
bool StructCurveDriverBase::isAttachedToWall(const FamilyInstance* inst, int end, ElementId* found) const {
    return findReferenced(*this, inst, end, found,
                          [](const Element& element) { return asKindOf<const VWall>(&element) != nullptr; });
}

// With -1 no single end is treated, so something is detached only if thisEndOnly is false. With 0
// or 1 that end is released first, then the rest unless thisEndOnly is set. A failure returns at
// once: what was cleared by then stays cleared, and there is no regeneration.
Err StructCurveDriverBase::detachFromJoinedElems(FamilyInstance* inst, int end, bool thisEndOnly, bool regenerate) {
    if (!inst || end < -1 || end > 1)
        return Err_InvalidInput;
    ADocument* doc = inst->getDocument();
    if (end >= 0) {
        // Done before the test for a joint, so a free end loses its attachment data too.
        clearAttachmentData(inst, end);
        if (isStructJoinedAtEnd(inst, end, false)) {
            // The carrier slots of this end are emptied by storing an invalid id. Slots that are
            // already empty aren't written.
            if (FamInstCurveDriver* framing = inst->getFamInstCurveDriverForWrite())
                for (const int slot : FamInstCurveDriver::getCarrierSlots(end))
                    if (framing->getStructRef(slot).isValid())
                        framing->setStructRef(inst, ElementId(), slot);
            inst->preTouch();
            // Only Err_Failure stops the work; other results count as done.
            if (detachEntEnd(doc, inst, end, true) == Err_Failure)
                return Err_Failure;
        }
    }
    if (!thisEndOnly) {
        inst->preTouch();
        if (detachAll(doc, inst, false, nullptr) == Err_Failure)
            return Err_Failure;
    }
    if (regenerate)
        doc->regenerate(RegenerateOptions("StructCurveDriverBase::detachFromJoinedElems"));
    return Err_Success;
}

Err StructCurveDriverBase::getAppropriatePick(const Element* element, int index, Owner<Pick>* pick) const {
    const auto* inst = asKindOf<const FamilyInstance>(element);
    // A foreign element or an index other than 0 and 1 is left to the base class.
    if (!A_ASSERT(inst && inst->getCurveDriver() == this) || (index != 0 && index != 1))
        return GenFamInstCurveDriver::getAppropriatePick(element, index, pick);
    OwnerArr<Pick> ends = inst->getReferences(static_cast<FamilyInstanceReferenceType::Enum>(getEndPredefRef(index)));
    // The first reference of that end is handed to the caller, who then owns it. If there is none,
    // `pick` keeps its value.
    if (ends.empty())
        return Err_Failure;
    *pick = ends.release(0);
    return Err_Success;
}

// ---- The curve of the attached element -----------------------------------------------------------------------------

GCurve* StructCurveDriverBase::getCurveFromReferencedElement(const FamilyInstance* inst, ElementId id,
                                                             Owner<GCurve>& curve) {
    const Element* element = inst->getDocument()->getElement(id);
    if (const auto* wall = asKindOf<const VWall>(element)) {
        if (!wall->getCurve())
            return nullptr;
        // Copied because calcAttachmentDistance trims the curve that it gets; without the copy it
        // would shorten the wall itself.
        curve = wall->getCurve()->copy();
        return curve.get();
    }
    const auto* other = asKindOf<const FamilyInstance>(element);
    if (!other)
        return nullptr;
    // A brace meets the other member where its justification puts it. If that curve can't be
    // computed, the ordinary curve below is used.
    if (inst->getStructType() == StructuralType::Brace && GeomPosUtil::isGeomJustificationEnabledForElement(other) &&
        !GeomPosUtil::computeJustifiedCurve(other, curve, false) && curve)
        return curve.get();
    return other->getCurve(curve);
}

// Elements without a usable curve are passed over, so the result needn't belong to the first
// referenced element; `found` tells whose it is. Null for a free end.
GCurve* StructCurveDriverBase::getReferencedElementsCurve(const FamilyInstance* inst, int end, Owner<GCurve>& curve,
                                                          ElementId* found) const {
    A_ASSERT(inst->getCurveDriver() == this);
    if (!isStructJoinedAtEnd(inst, end, false))
        return nullptr;
    Arr<ElementId> ids;
    getReferencedElements(end, ids);
    for (const ElementId id : ids) {
        GCurve* ofOther = id == inst->getId() ? nullptr : getCurveFromReferencedElement(inst, id, curve);
        if (!ofOther)
            continue;
        if (found)
            *found = id;
        return ofOther;
    }
    return nullptr;
}

// ---- The position along that curve ---------------------------------------------------------------------------------

namespace {

// Leaning columns, columns without a line, and walls. Positions on them are heights.
bool isUprightSupport(const Element& element) {
    // A column that has a curve driver but doesn't follow a curve isn't included.
    const auto* other = asKindOf<const FamilyInstance>(&element);
    return asKindOf<const VWall>(&element) || (other && other->getStructType() == StructuralType::Column &&
                                               (other->isCurveDrivenColumn() || !other->getCurveDriver()));
}

// For a column, the first of exactly two references is taken as its base level. With another
// number of references, or no level, the result is 0 and heights become absolute elevations.
double getBaseElevation(const Element& support) {
    const Level* level = nullptr;
    if (const auto* wall = asKindOf<const VWall>(&support)) {
        level = wall->getLevel_();
    } else if (const auto* column = asKindOf<const FamilyInstance>(&support)) {
        Arr<ElementId> ids;
        column->getRefIds(&ids);
        if (ids.size() == 2)
            level = column->getDocument()->getElementAs<Level>(ids[0]);
    }
    return level ? level->getElevation() : 0.0;
}

// Beams are measured at the ends of their center line, unless the driving curve is asked for;
// other members use the driver's ends.
XYZ getMeetingPoint(const FamilyInstance& inst, const StructCurveDriverBase& driver, int end, bool onDrivingCurve) {
    XYZ ends[2];
    if (inst.getStructType() == StructuralType::Beam && !onDrivingCurve)
        driver.getCenterLineEnds(&inst, &ends[0], &ends[1]);
    else
        driver.getEnds(&ends[0], &ends[1]);
    return ends[end];
}

}  // namespace

// Measures from the end of the member to one end of the support's curve. On a straight beam of
// length 10, a point 3 from its start gives refEnd 0, distance 3 and ratio 0.3. On upright
// supports the distance is a height instead. On failure the outputs may be unchanged, so callers
// must check the result first.
Err StructCurveDriverBase::calcAttachmentDistance(const FamilyInstance* inst, int end, ElementId refId,
                                                  double& distance, double& ratio, int& refEnd, bool clampToCurve,
                                                  bool useStoredRefEnd) {
    const StructCurveDriverBase* driver = inst ? inst->getStructCurveDriverBase() : nullptr;
    if (!A_ASSERT(driver) || !A_ASSERT(end == 0 || end == 1))
        return Err_Failure;
    Owner<GCurve> owner;
    // Without a given id, the first attached element with a curve is used, and its id is written
    // back to refId for the lookup below.
    GCurve* curve = refId.isValid() ? getCurveFromReferencedElement(inst, refId, owner)
                                    : driver->getReferencedElementsCurve(inst, end, owner, &refId);
    const Element* support = inst->getDocument()->getElement(refId);
    double params[2], param = 0.0, away = 0.0, projected = 0.0;
    bool isWithin = false;
    const XYZ point = getMeetingPoint(*inst, *driver, end, useStoredRefEnd);
    if (!curve || !support || curve->getEndParams(params) ||
        curve->closestPoint(point, nullptr, &param, false, &away) ||
        curve->projectPoint(point, nullptr, &projected, false, &isWithin))
        return Err_Failure;
    const auto* member = asKindOf<const FamilyInstance>(support);
    const bool isOnBrace = member && member->getStructType() == StructuralType::Brace;
    // Too far from a brace to touch it. The huge values keep the result from passing for a near
    // one.
    if (isOnBrace && !clampToCurve && away > TessEpsCntrl().getVertexEps()) {
        distance = ratio = std::numeric_limits<double>::max();
        return Err_Failure;
    }
    // Must be taken here, as the curve is cut down to a part of itself further below and the ratio
    // needs the full length.
    const double length = curve->exactLengthSlowlyComputed();
    // Past the end of a line from 0 to 10, a point at 12 keeps its overshoot: refEnd 1, distance
    // 2. With clamping it is set to 10 and the distance is 0.
    if (!isWithin && !clampToCurve)
        param = projected;
    if (clampToCurve)
        param = std::clamp(param, params[0], params[1]);
    // On an ellipse a brace stores the curve parameter itself, not a length, and the normalized
    // parameter as ratio. It is counted from end 0.
    if (inst->getStructType() == StructuralType::Brace && asKindOf<const GEllipse>(curve)) {
        distance = param;
        ratio = curve->normParam(param);
        refEnd = 0;
        return Err_Success;
    }
    // The value -1 stands for no stored end; then the nearer one is chosen.
    refEnd = useStoredRefEnd ? driver->attachmentDataPtr()->getEndOfReferencedElement(end) : -1;
    // The tolerance settles a tie: a point at 5 on a line from 0 to 10 belongs to end 1.
    if (refEnd == -1)
        refEnd = std::abs(params[1] - param) - kVecTolerance <= std::abs(params[0] - param) ? 1 : 0;
    // The part of the curve between the point and that end.
    double part[2] = {refEnd == 0 ? params[0] : param, refEnd == 0 ? param : params[1]};
    // A point beyond an end turns the part around; the smaller parameter has to come first.
    if (part[0] > part[1])
        std::swap(part[0], part[1]);
    curve->setEndParam(0, part[0]);
    curve->setEndParam(1, part[1]);
    // At the very end of the curve nothing is left to measure, so the length isn't computed.
    distance = part[1] - part[0] <= kVecTolerance ? 0.0 : curve->exactLengthSlowlyComputed();
    // One end of the part is the point itself; which one depends on refEnd and on whether the
    // point lies within the curve. On a column from 0 to 10 with its base level at 0, a point at 7
    // is nearer to the top, the part runs from 7 to 10, and its low end gives the height 7. With
    // the stored end, the height of the part counts instead, here 3.
    if (isUprightSupport(*support)) {
        const double low = std::min(curve->getEnd(0).z, curve->getEnd(1).z),
                     high = std::max(curve->getEnd(0).z, curve->getEnd(1).z);
        distance = useStoredRefEnd             ? high - low
                   : (refEnd == 0) == isWithin ? high - getBaseElevation(*support)
                                               : low - getBaseElevation(*support);
    }
    // On upright supports this divides the height by the full length, so it isn't the share of the
    // part. The lower bound prevents a division by zero.
    ratio = std::abs(distance) < kVecTolerance ? 0.0 : distance / std::max(length, kVecTolerance);
    return Err_Success;
}

namespace {

// A free end follows its own level, or the nearest one above or below if it has none. A horizontal brace stays
// horizontal. A truss places its own members.
Err measureFromLevel(FamilyInstance* brace, int end, FamInstStructuralAttachment* record) {
    if (brace->isTrussMember())
        return record->setLevelReference(brace, end, ElementId(), true);
    const ADocument* doc = brace->getDocument();
    const auto* level = doc->getElementAs<Level>(record->getStoredLevelReference(end));
    XYZ ends[2];
    // Without ends there is nothing to measure; the record stays as it is.
    if (brace->getEnds(&ends[0], &ends[1]))
        return Err_Success;
    if (!level && !almostEqual(ends[0].z, ends[1].z))
        return record->updateEndAttachmentDataForFreeEnd(brace, end, [](ElementId) { return false; });
    // Both ends of a horizontal brace search from the same height, so they ask for the same level.
    if (!level)
        level = doc->getElementAs<Level>(findRefLevel(*brace, ends[end].z));
    if (!level)
        return Err_Success;
    record->setLevelReference(brace, end, level->getId(), true);
    // An end at 12.5 over a level at 10 stores 2.5; below the level the distance is negative.
    return record->setAttachmentDistance(brace, end, ends[end].z - level->getElevation(), true);
}

// On a column, the height of a brace is measured from the lower level, unless the user chooses another one.
bool isChosenLevel(const FamilyInstance* column, ElementId levelId) {
    // The lower level of the column is the default and so doesn't count as chosen.
    if (!column || column->getRefId(0) == levelId)
        return false;
    const ADocument& doc = *column->getDocument();
    const auto* former = findFormer<FamilyInstance>(CommitRounds::getFormerElements(doc), doc, column->getId());
    // If the level was the column's lower level before the change, the brace merely followed it.
    // When the base moves from level 1 to level 2, a brace that still refers to level 1 isn't
    // taken as the user's choice and is measured anew.
    return !former || former->getRefId(0) != levelId;
}

}  // namespace

// Expects the brace to have been moved already. If its end was raised by 10 to a height of 11 and
// its level lies at 0, a level is looked up at 10; with one found there, the end refers to it with
// a distance of 1.
void changeLevelsOfBrace(FamilyInstance* brace, const Trf& trf, const kvo::Set<ElementId>& moved) {
    if (!brace->getFamInstCurveDriver() || brace->getStructType() != StructuralType::Brace)
        return;
    const ADocument* doc = brace->getDocument();
    const Trf back = trf.invert();
    for (const int end : {0, 1}) {
        const FamInstCurveDriver& driver = *brace->getFamInstCurveDriver();
        const auto* level = doc->getElementAs<Level>(driver.attachmentData().getStoredLevelReference(end));
        const XYZ now = driver.getCurve()->getEnd(end);
        // The rise of this end, found by undoing the move on its present position. It can differ
        // between the ends if the brace was turned.
        const double rise = now.z - back.mapPoint(now).z;
        // An end whose level moved along keeps its reference, and so does one that is joined or
        // has only moved sideways.
        if (!level || std::abs(rise) <= kVecTolerance || moved.count(level->getId()) ||
            driver.isStructJoinedAtEnd(brace, end, false))
            continue;
        const auto* other = doc->getElementAs<Level>(findRefLevel(*brace, level->getElevation() + rise));
        if (!other || other == level)
            continue;
        FamInstStructuralAttachment* record = brace->getFamInstCurveDriverForWrite()->attachmentDataPtrFW();
        record->setLevelReference(brace, end, other->getId(), true);
        record->setAttachmentDistance(brace, end, now.z - other->getElevation(), true);
    }
}

// Renews the record of one end: picks the kind of measurement, measures against the attached
// element, then writes kind, value, end and level. An end that is free or can't be measured goes
// through letGo. The record itself is needed for that, so a missing one is reported and skipped.
Err StructCurveDriverBase::updateDistanceRatioInformation(FamilyInstance* inst, int end) {
    using Type = FamInstStructuralAttachment::AttachmentType;
    FamInstStructuralAttachment* record = attachmentDataPtrFW();
    if (!A_ASSERT(inst) || !A_ASSERT(record))
        return Err_Success;
    // Clearing the level makes a brace that has just come loose look for a new one in
    // measureFromLevel. A brace that was free before has no type, skips the clearing and keeps its
    // level.
    const auto letGo = [&] {
        if (record->getAttachmentType(end) != Type::None) {
            record->setMeasuredType(inst, end, Type::None);
            record->setLevelReference(inst, end, ElementId(), true);
            record->setAttachmentDistance(inst, end, 0.0, true);
        }
        return inst->getStructType() == StructuralType::Brace ? measureFromLevel(inst, end, record) : Err_Success;
    };
    if (!isStructJoinedAtEnd(inst, end, false))
        return letGo();
    ElementId columnId;
    const bool isBeam = inst->getStructType() == StructuralType::Beam,
               isOnColumn = isAttachedToColumn(inst, end, &columnId);
    Type::Enum type = record->getAttachmentType(end);
    bool useStoredRefEnd = false;
    // A beam on a column keeps the kind it has and gets an end elevation if it has none. Only a
    // distance holds on to its stored end; otherwise it would jump to the other end once that is
    // nearer.
    if (isBeam && isOnColumn) {
        useStoredRefEnd = type == Type::Distance;
        if (type == Type::None)
            type = Type::EndElevation;
    } else if (isAttachedToWall(inst, end, nullptr) ||
               (isOnColumn && inst->getStructType() != StructuralType::Column) || (!isBeam && type == Type::None)) {
        // Overrides the stored type on walls and for braces on columns. A beam without a type on
        // another beam gets none here.
        type = Type::Distance;
    }
    double distance = 0.0, ratio = 0.0;
    int refEnd = record->getEndOfReferencedElement(end);
    // Clamped to the curve, so an end slightly past its support is measured as if it sat at the
    // support's end.
    if (calcAttachmentDistance(inst, end, ElementId(), distance, ratio, refEnd, true, useStoredRefEnd))
        return letGo();
    const auto* level = inst->getDocument()->getElementAs<Level>(record->getStoredLevelReference(end));
    // A level chosen by the user survives as long as it still explains the height: level 10 and
    // distance 2 fit an end at 12. Measuring on would replace it with the column's lower level.
    if (isOnColumn && inst->getStructType() == StructuralType::Brace && type == record->getAttachmentType(end) &&
        level && almostEqual(level->getElevation() + record->getAttachmentDistance(end), getCurve()->getEnd(end).z) &&
        isChosenLevel(inst->getDocument()->getElementAs<FamilyInstance>(columnId), level->getId()))
        return Err_Success;
    // Keep a record that is still correct, even if the other end is nearer by now.
    const int storedRefEnd = record->getEndOfReferencedElement(end);
    // Distance divided by ratio is the full length. With length 10, a fresh distance 3 and ratio
    // 0.3 from end 0, a stored distance 7 from end 1 matches 10 - 3, so 7, 0.7 and end 1 are kept.
    // The bound on the ratio avoids dividing by zero.
    if (storedRefEnd == 1 - refEnd && ratio > kVecTolerance &&
        (type == Type::Distance ? almostEqual(distance / ratio - distance, record->getAttachmentDistance(end))
                                : type == Type::Ratio && almostEqual(1 - ratio, record->getAttachmentRatio(end)))) {
        distance = distance / ratio - distance;
        ratio = 1 - ratio;
        refEnd = storedRefEnd;
    }
    record->setMeasuredType(inst, end, type);
    // Other types, such as an end elevation, store no value here, only their type and end.
    if (type == Type::Ratio)
        record->setAttachmentRatio(inst, end, std::clamp(ratio, 0.0, 1.0));
    else if (type == Type::Distance)
        record->setAttachmentDistance(inst, end, distance, true);
    record->setEndOfReferencedElement(inst, end, refEnd, false, true);
    ElementId firstId;
    // The test accepts whatever exists, so this is the first referenced element, not necessarily
    // the one that was measured.
    findReferenced(*this, inst, end, &firstId, [](const Element&) { return true; });
    const ADocument* doc = inst->getDocument();
    const auto* first = doc->getElementAs<FamilyInstance>(firstId);
    if (first && first->getNumRefIds() > 0 &&
        doc->getElementAs<Level>(first->getRefId(0)))  // beams refer to their neighbours
        record->setLevelReference(inst, end, first->getRefId(0), true);
    return Err_Success;
}

// ---- Ends that are dragged together --------------------------------------------------------------------------------

namespace {

// Straight-line distance. Both instances need a curve driver, which the callers check.
double getDistanceBetweenEnds(const FamilyInstance& a, int end, const FamilyInstance& b, int otherEnd) {
    XYZ own[2], theirs[2];
    a.getCurveDriver()->getEnds(&own[0], &own[1]);
    b.getCurveDriver()->getEnds(&theirs[0], &theirs[1]);
    return vecDist(own[end], theirs[otherEnd]);
}

}  // namespace

// Adds the ends that lie within kJoinReach of the given end: carriers of a brace, and members that
// rest on this one or on its carriers. `found` is only added to, so the caller can collect several
// ends in one set.
void StructCurveDriverBase::getStructJoinsAndChildrenForFraming(const ADocument* doc, const EndInfo& info,
                                                                kvo::Set<EndInfo>& found) {
    const auto* inst = doc->getElementAs<FamilyInstance>(info.getElementId());
    const int end = info.getEnd();
    if (!inst || !inst->getCurveDriver())
        return;
    const bool isBrace = inst->getStructType() == StructuralType::Brace;
    Arr<EndInfo> children;
    FamInstCurveDriver::getStructJoinChildren(doc, inst, children);
    double distance = 0.0, ratio = 0.0;
    int refEnd = -1;
    for (const ElementId carrier : inst->getCarriers(end)) {
        const auto* ref = doc->getElementAs<FamilyInstance>(carrier);
        if (!ref)
            continue;
        // Other members on the same column are candidates too, but they still have to pass the
        // test against this end in the loop below.
        if (ref->getCategoryId() == OST_StructuralColumns)
            FamInstCurveDriver::getStructJoinChildren(doc, ref, children);
        if (!isBrace || (ref->getCategoryId() != OST_StructuralFraming && !ref->isCurveDrivenColumn()) ||
            !ref->getCurveDriver() ||
            calcAttachmentDistance(inst, end, ref->getId(), distance, ratio, refEnd, false, false))
            continue;
        // On a leaning column the measured distance is a height above its base level, which says
        // nothing about nearness, so the ends are compared directly.
        if (ref->isCurveDrivenColumn())
            distance = getDistanceBetweenEnds(*inst, end, *ref, refEnd);
        else if (ref->getStructType() == StructuralType::Beam &&
                 !FamInstUtil::isEndPointInBBox(inst, end, ref, kJoinReach) && !inst->isCarriedBy(ref->getId(), end))
            continue;
        // Near an end of the carrier, that end is dragged along. Further along it, the carrier
        // stays, but others that rest on it may meet the brace there.
        if (std::abs(distance) < kJoinReach)
            found.insert(EndInfo(ref->getId(), refEnd));
        else
            FamInstCurveDriver::getStructJoinChildren(doc, ref, children);
    }
    // A child is kept if it rests near the asked end of this member, not near the opposite one.
    // Side joins, whose index is above 1, have no end to drag.
    for (const EndInfo& child : children) {
        const auto* member = doc->getElementAs<FamilyInstance>(child.getElementId());
        if (!member || !member->getStructCurveDriverBase() || child.getEnd() > 1 ||
            calcAttachmentDistance(member, child.getEnd(), inst->getId(), distance, ratio, refEnd, false, false) ||
            refEnd != end)
            continue;
        if (member->getStructType() == StructuralType::Brace) {
            if (inst->isCurveDrivenColumn())
                distance = getDistanceBetweenEnds(*member, child.getEnd(), *inst, end);
            else if (inst->getStructType() == StructuralType::Beam &&
                     !FamInstUtil::isEndPointInBBox(member, child.getEnd(), inst, kJoinReach) &&
                     !member->isCarriedBy(inst->getId(), child.getEnd()))
                continue;
        }
        if (std::abs(distance) <= kJoinReach)
            found.insert(child);
    }
}

// Searches outwards from the control joins at this end, pass by pass, until no new end turns up.
// The control joins stay first in the result. Without a document, or for other elements than
// family instances, they are the whole result.
void StructCurveDriverBase::getElemJoinsAtEndForJoinDragControl(ADocument* doc, const Element* element, int end,
                                                                Arr<EndInfo>* ends, bool withoutBraces) const {
    ends->clear();
    const CurveDriver* driver = element->getCurveDriver();
    if (driver)
        driver->getElemsAtControlJoin(end, ends);
    const auto* inst = asKindOf<const FamilyInstance>(element);
    if (!doc || (end != 0 && end != 1) || !inst)
        return;
    // With no control joins, the search starts from the element's own end.
    kvo::Set<EndInfo> frontier(ends->begin(), ends->end()), together;
    if (frontier.empty())
        frontier.insert(EndInfo(element->getId(), end));
    constexpr int maxPasses = 1000;
    for (int pass = 0; !frontier.empty(); ++pass) {
        if (pass == maxPasses) {
            A_WARN("Possible infinite loop in getElemJoinsAtEndForJoinDragControl");
            break;
        }
        kvo::Set<EndInfo> next;
        for (const EndInfo& info : frontier) {
            if (info.getEnd() > 1)
                continue;
            getStructJoinsAndChildrenForFraming(doc, info, next);
            // As long as the result is empty, the control joins of a member reached here fill it,
            // and they are searched in the next pass too.
            const Element* member = ends->empty() ? doc->getElement(info.getElementId()) : nullptr;
            if (member && member->getCurveDriver()) {
                member->getCurveDriver()->getElemsAtControlJoin(info.getEnd(), ends);
                next.insert(ends->begin(), ends->end());
            }
        }
        frontier.clear();
        // Only ends not seen before go into the next pass. Two members that find each other thus
        // don't keep the loop going.
        for (const EndInfo& info : next)
            if (together.insert(info).second)
                frontier.insert(info);
    }
    Arr<EndInfo> joint;
    // Added after the search, so these ends aren't followed any further.
    FamInstUtil::getLogicalEndJoins(inst, end, &joint, false);
    together.insert(joint.begin(), joint.end());
    for (const EndInfo& info : together)
        if (!ends->contains(info))
            ends->append(info);
    const auto isOfType = [&](const EndInfo& info, StructuralType::Enum type) {
        const auto* member = doc->getElementAs<FamilyInstance>(info.getElementId());
        return member && member->getStructType() == type;
    };
    // Braces give way only to a beam. A beam with two braces leaves the beam; two braces alone
    // both stay.
    if (!withoutBraces || std::none_of(ends->begin(), ends->end(),
                                       [&](const EndInfo& info) { return isOfType(info, StructuralType::Beam); }))
        return;
    // Runs backwards, so that a removal doesn't shift the entries still to be checked.
    for (int i = ends->size() - 1; i >= 0; --i)
        if (isOfType((*ends)[i], StructuralType::Brace))
            ends->removeAt(i);
}
