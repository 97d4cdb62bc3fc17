// The location curve: the driving curve with an offset at each end. The offset of an end is stored as (x, y, z) in one
// of two coordinate systems:
// - that of the end itself: x along the curve out of the member, z along the normal of its plane, y to the right;
// - that of a joined member: x along its curve, from the point nearest to the end, z along its own upward axis, y to
//   its right. An end may also stay on a line of the other member's section; in that case no offset is stored.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/Plane.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "Positioning/GeomPosTools.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/GeomPositioningCell.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/EarlierCalls.h"

#include <algorithm>
#include <cmath>

// Offsets the driving curve of a member at each end, and stores, converts and clears those
// offsets. To build the location curve, `computeLocationCurveWithOffsets` copies the driving curve
// and reads both ends through `readEndOffset`, which turns an offset kept relative to another
// member into the end's own coordinates; `applyEndOffsets` then lengthens the copy, raises it and
// moves it aside. The public setters write to the member's `GeomPositioningCell`, from which the
// readers take the offsets. `setGeomCurveEnd` goes the other way and moves the driving curve
// itself.
#define A_ENTRY(signature) \
    static constexpr EntryPoint ep { "gensrc\\GeomPositioningUtil.gen", signature }

using namespace GeomPosTools;

namespace {

DebugModes::DebugMode s_offsetting("EnableLocationLineOffsetting", DebugModeCategory::Behavior,
                                   "Enable location line offsetting for Structural Framing elements.");
DebugModes::DebugMode s_offsettingAtEnd("LocationLineOffsettingAtEndMode", DebugModeCategory::Behavior,
                                        "Location line offsetting only at given elements end.");
DebugModes::DebugMode s_noModelLineSnap(
    "StructFramSnapToModelLinesDisabled", DebugModeCategory::Behavior,
    "Disallow structural framers and columns to snap to model lines in the project.");

// Null for a member without a positioning cell, which the callers treat as having no offsets. The
// pointer leads into the cell.
const LocationLineOffsetData* getOffsets(const FamilyInstance* member) {
    const auto* cell = member->getCells().getUniqueCell<GeomPositioningCell>();
    return cell ? &cell->getOffsettingData() : nullptr;
}

const GCurve* getGeomCurve(const FamilyInstance* member) {
    const CurveDriver* driver = member->getCurveDriver();
    return driver ? driver->getGeomCurve() : nullptr;
}

// ---- Frames

// The position of a point relative to a curve: the raw parameter of the nearest point, and the distance to the right
// and up from there.
Err findBeside(const GCurve& curve, const XYZ& normal, const XYZ& point, double* param, XYZ* offset) {
    XYZ up = normal;
    if (vecUnit(&up))
        return warn(__LINE__, "Failed to get normal vector.");
    // The point is dropped to the level of the curve's start before it is projected, so that
    // height and sideways distance don't mix. For a line along x from (0, 0, 0), up (0, 0, 1) and
    // the point (4, -2, 3), the height is 3, the foot (4, 0, 0), `side` (0, -1, 0) and the offset
    // (0, 2, 3). Callers fill in x from `param`.
    const double height = vecDot(point - curve.getEnd(0), up);
    const XYZ level = point - height * up;
    XYZ foot, side;
    if (const Err err = curve.projectPoint(level, &foot, param))
        return warn(__LINE__, "Failed to get closest point.", err);
    if (const Err err = vecCrossUnit(curve.getTangent(*param, false), up, &side))
        return warn(__LINE__, "Failed to get y vector.", err);
    *offset = XYZ(0.0, vecDot(level - foot, side), height);
    return Err_Success;
}

Err computeEndOffsetForPoint(const FamilyInstance* member, int end, const XYZ& point, XYZ* offset) {
    if (!isEnd(end))
        return warn(__LINE__, "Bad arguments");
    const GCurve* curve = getGeomCurve(member);
    if (!curve)
        return warn(__LINE__, "No geom curve");
    XYZ normal;
    double param = 0.0;
    if (FamInstUtil::getSketchOrComputedPlaneParams(member, nullptr, &normal, true) ||
        findBeside(*curve, normal, point, &param, offset))
        return Err_Failure;
    const double last = curve->getEndParam(end);
    // x is positive outwards, away from the member, at both ends. On a line from 0 to 10 a point
    // at -2 gives +2 for end 0, and one at 3 gives -3; for end 1, 12 gives +2 and 7 gives -3.
    const bool isBeyond = end == 0 ? param < last : param >= last;
    offset->x = (isBeyond ? 1.0 : -1.0) * getLengthBetween(*curve, param, last);
    return Err_Success;
}

// Columns without a curve are vertical.
Err getMemberCurveAndNormal(const Element* element, XYZ* normal, Owner<GCurve>& curve) {
    // An element that isn't a column, beam or brace is refused. `curve` doesn't share anything
    // with the driver: it is a copy, or a new line between the ends of a column that has no curve
    // driver.
    const auto* member = asKindOf<const FamilyInstance>(element);
    const StructuralType::Enum type = member ? member->getStructType() : StructuralType::NonStructural;
    const bool isColumn = type == StructuralType::Column;
    if (!isColumn && type != StructuralType::Beam && type != StructuralType::Brace)
        return Err_Failure;
    if (!isColumn && !member->getCurveDriver())
        return warn(__LINE__, "No curve driver");
    if (member->getCurveDriver()) {
        const GCurve* driving = getGeomCurve(member);
        if (!driving)
            return warn(__LINE__, "No curve");
        curve = driving->copy();
    } else {
        XYZ low, high;
        if (const Err err = member->getEnds(&low, &high))
            return err;
        curve = Owner<GCurve>(new GLine(low, high));
    }
    // Beams and braces ask for the upward axis with the section's rotation applied, so that
    // offsets stored against a straight one turn with its section. A column uses the y axis of its
    // transform.
    if (!isColumn)  // its transform may not include the latest rotation yet
        return GeomPosUtil::getCurveZDir(member, curve.get(), *normal, true);
    *normal = member->getTrf().getY();
    return vecUnit(normal);
}

const Element* getOffsetRefElemAtEnd(const FamilyInstance* member, int end) {
    const LocationLineOffsetData* offsets = getOffsets(member);
    const ADocument* doc = member->getDocument();
    return offsets && doc ? doc->getElement(offsets->getRefElemIdAtEnd(end)) : nullptr;
}

Err computeJoinedElemOffsetForPoint(const GCurve& joined, const XYZ& normal, const XYZ& endPoint, const XYZ& point,
                                    XYZ* offset) {
    double from = 0.0, param = 0.0;
    // x starts from the point nearest to `endPoint`, not from an end of the joined curve. If that
    // point is at 4 on a line from 0 to 10, a point beside 7 gets x = 3 and one beside 1 gets x =
    // -3. `findBeside` sets x to 0, so x has to be filled in after it.
    if (const Err err = joined.closestPoint(endPoint, nullptr, &from))
        return err;
    if (const Err err = findBeside(joined, normal, point, &param, offset))
        return err;
    offset->x = (param < from ? -1.0 : 1.0) * getLengthBetween(joined, from, param);
    return Err_Success;
}

// The reverse. Does nothing if the joined member has no length, so that the end keeps its position.
Err computeJoinedElemOffsetPoint(const FamilyInstance* member, int end, const XYZ& offset, XYZ* point) {
    const Element* other = getOffsetRefElemAtEnd(member, end);
    if (!other)
        return warn(__LINE__, "Could not get element");
    XYZ normal;
    Owner<GCurve> joined;
    if (const Err err = getMemberCurveAndNormal(other, &normal, joined))
        return warn(__LINE__, "Cannot get curve and normal vector.", err);
    XYZ ends[2];
    if (!member->getCurveDriver() || member->getCurveDriver()->getEnds(&ends[0], &ends[1]))
        return warn(__LINE__, "Bad arguments");
    *point = ends[end];
    const double length = joined->exactLengthSlowlyComputed();
    double param = 0.0;
    // Returning here keeps the calculation below from dividing by zero; `*point` is the end itself
    // by now.
    if (isNull(length))
        return Err_Success;
    if (const Err err = joined->closestPoint(ends[end], nullptr, &param))
        return err;
    // Turns a length along the curve into a step of its raw parameter: with a range from 0 to 1, a
    // length of 20 and x = 5, the step is 5 * 1 / 20 = 0.25. This takes the parameter to run
    // evenly along the curve.
    param += offset.x * (joined->getEndParam(1) - joined->getEndParam(0)) / length;
    XYZ side;
    if (const Err err = vecCrossUnit(joined->getTangent(param, false), normal, &side))
        return err;
    *point = joined->getPoint(param, false) + offset.y * side + offset.z * normal;
    return Err_Success;
}

// The point nearest to the end on the line of the other member's section that `yRef` and `zRef` stand for.
Err computeJoinedElemFacePoint(const FamilyInstance* member, int end, OffsetYReferenceType::Enum yRef,
                               OffsetZReferenceType::Enum zRef, ElementId refElemId, XYZ* point) {
    const ADocument* doc = member->getDocument();
    const auto* other = doc ? doc->getElementAs<FamilyInstance>(refElemId) : nullptr;
    if (!other)
        return Err_Failure;
    Owner<GCurve> axis, line;
    // If the other member's offsets lead back to this one, its extended insertion curve may depend
    // on the point being computed here, and asking for it could go round without end. Its driving
    // curve, justified but without end offsets, breaks the circle.
    if (isMeasuredFrom(*other, *member)) {
        axis = getGeomCurve(other)->copy();
        justifyCurve(other, axis, false);
    } else if (const Err err = GeomPosUtil::computeExtendedInsertionCurve(other, axis)) {
        return err;
    }
    if (const Err err = GeomPosUtil::getCurveShifted(other, axis.get(), line, yRef, zRef))
        return err;
    XYZ ends[2];
    if (!member->getCurveDriver() || member->getCurveDriver()->getEnds(&ends[0], &ends[1]))
        return warn(__LINE__, "Bad arguments");
    return line->projectPoint(ends[end], point);
}

// The stored offset of an end, in the end's own coordinates. Zero if the element that it refers to was deleted or has
// no length.
Err readEndOffset(const FamilyInstance* member, int end, XYZ* offset) {
    // Without a cell `*offset` isn't written, so it has to be zero on entry, as it is in
    // `computeLocationCurveWithOffsets`.
    const LocationLineOffsetData* offsets = getOffsets(member);
    if (!offsets)
        return Err_Success;
    *offset = offsets->getOffsetAtEnd(end);
    const ElementId refElemId = offsets->getRefElemIdAtEnd(end);
    if (!refElemId.isValid())
        return Err_Success;
    const OffsetYReferenceType::Enum yRef = offsets->getOffsetYRefTypeAtEnd(end);
    const OffsetZReferenceType::Enum zRef = offsets->getOffsetZRefTypeAtEnd(end);
    // Both references must be set for the end to follow a face, and this takes precedence over the
    // offset type. Otherwise only `JoinedElem` needs converting: an offset of another type is in
    // the end's own coordinates already, and so is one without a valid element id.
    const bool isOnFace = yRef != OffsetYReferenceType::Disabled && zRef != OffsetZReferenceType::Disabled;
    if (!isOnFace && offsets->getOffsetTypeAtEnd(end) != LocationLineOffsetType::JoinedElem)
        return Err_Success;
    XYZ point;
    if (const Err err = isOnFace ? computeJoinedElemFacePoint(member, end, yRef, zRef, refElemId, &point)
                                 : computeJoinedElemOffsetPoint(member, end, *offset, &point))
        return err;
    return computeEndOffsetForPoint(member, end, point, offset);
}

// ---- The curve

// Lengthwise offsets extend the curve along its course. For the others the ends are moved, and the whole curve follows.
Err applyEndOffsets(GCurve* curve, const XYZ& normal, const XYZ (&offsets)[2]) {
    bool isReversed = false;
    // Extending comes first, while the curve still has its original course; once the ends are
    // raised or moved aside, the lengthwise offsets would run along a different line.
    if (const Err err = extendCurve(curve, offsets[0].x, offsets[1].x, &isReversed))
        return err;
    // Negative lengthwise offsets can pass each other: -6 at both ends of a line from 0 to 10 puts
    // the start at 6 and the end at 4. The curve then runs the other way and its right-hand side
    // changes over, so the y offsets, measured against the old direction, change sign.
    const double right = isReversed ? -1.0 : 1.0;
    XYZ ends[2], up;
    if (const Err err = raiseEnds(curve, normal, {offsets[0].z, offsets[1].z}, ends, &up))
        return warn(__LINE__, "Failed to move curve ends.", err);
    if (const Err err = moveEndsAside(*curve, up, {right * offsets[0].y, right * offsets[1].y}, ends))
        return warn(__LINE__, "Could not calculate yDir.", err);
    if (const Err err = GeomPosUtil::moveCurveByEnds(curve, ends))
        return warn(__LINE__, "Cannot transform curve", err);
    return Err_Success;
}

Err computeLocationCurveWithOffsets(const FamilyInstance* member, Owner<GCurve>& curve, const XYZ* given) {
    const StructCurveDriverBase* driver = member->getStructCurveDriverBase();
    if (!driver)
        return warn(__LINE__, "Could not get StructCurveDriverBase.");
    const GCurve* driving = driver->getGeomCurve();
    if (!driving)
        return warn(__LINE__, "No geom curve.");
    // Copied before any offset is read, so `curve` still holds a curve if reading fails, and
    // `computeJustifiedCurve` makes use of that.
    curve = driving->copy();
    if (!curve)
        return warn(__LINE__, "Cannot copy curve");
    // Offsets need a usable direction along the curve. One that is invalid or too short is
    // returned as it is, and that counts as success.
    if (!driving->isValid() || driving->isTooShort())
        return Err_Success;
    // `given` points to offsets for both ends and replaces the stored ones entirely; null means
    // the stored ones.
    XYZ offsets[2];
    for (int end = 0; end < 2; ++end)
        if (given)
            offsets[end] = given[end];
        else if (const Err err = readEndOffset(member, end, &offsets[end]))
            return warn(__LINE__, "Failed to calculate curve offset", err);
    // There is nothing to move, so a member without offsets doesn't fail for want of a plane
    // normal.
    if (vecIsNull(offsets[0]) && vecIsNull(offsets[1]))
        return Err_Success;
    XYZ normal;
    if (FamInstUtil::getSketchOrComputedPlaneParams(member, nullptr, &normal, true))
        return Err_Failure;
    return applyEndOffsets(curve.get(), normal, offsets);
}

}  // namespace

// Follows the elements that the ends refer to, from `other` onwards, until `member` turns up or
// nothing new is left. `asked` is both the queue and the record of those seen, so a ring of
// members is gone through once and the search ends. If `other` refers to A and A to `member`, the
// second round finds it.
bool GeomPosTools::isMeasuredFrom(const FamilyInstance& other, const FamilyInstance& member) {
    Arr<const FamilyInstance*> asked{&other};
    for (int i = 0; i < asked.size(); ++i)
        for (const int end : {0, 1}) {
            const auto* next = asKindOf<const FamilyInstance>(getOffsetRefElemAtEnd(asked[i], end));
            if (next == &member)
                return true;
            if (next && !asked.contains(next))
                asked.append(next);
        }
    return false;
}

bool GeomPosUtil::isLocationCurveOffsettingEnabledForStructType(const Element* element) {
    A_ENTRY("bool __cdecl GeomPosUtil::isLocationCurveOffsettingEnabledForStructType(const class Element *)");
    ep.notNull(__LINE__, element, "element");
    // Only beams and braces qualify, and only while the debug mode is on; an element of another
    // kind is treated as non-structural.
    const auto* member = asKindOf<const FamilyInstance>(element);
    const StructuralType::Enum type = member ? member->getStructType() : StructuralType::NonStructural;
    return (type == StructuralType::Beam || type == StructuralType::Brace) && s_offsetting;
}

bool GeomPosUtil::isLocationCurveOffsettingEnabledForElement(const Element* element) {
    A_ENTRY("bool __cdecl GeomPosUtil::isLocationCurveOffsettingEnabledForElement(const class Element *)");
    ep.notNull(__LINE__, element, "element");
    return isLocationCurveOffsettingEnabledForStructType(element) && hasGeomPositioningCell(element);
}

const GCurve* GeomPosUtil::getLocationCurve(const CurveDriver* driver) {
    A_ENTRY("const class GCurve * __cdecl GeomPosUtil::getLocationCurve(const class CurveDriver *)");
    ep.notNull(__LINE__, driver, "curveDriver");
    const auto* structural = asKindOf<const StructCurveDriverBase>(driver);
    return structural ? structural->getLocationCurve() : driver->getGeomCurve();
}

Err GeomPosUtil::computeLocationCurve(const FamilyInstance* instance, Owner<GCurve>& curve) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::computeLocationCurve(const class FamilyInstance *,class Owner<class GCurve> &)");
    ep.notNull(__LINE__, instance, "famInst");
    // Null selects the offsets stored in the member's cell. The debug mode isn't looked at here;
    // `computeJustifiedCurve` asks `isLocationCurveOffsettingEnabledForElement` before it calls
    // this.
    return computeLocationCurveWithOffsets(instance, curve, nullptr);
}

// ---- The offset of one end -----------------------------------------------------------------------------------------

Err GeomPosUtil::computeLocationCurveOffset(FamilyInstance* instance, int end, const XYZ& point,
                                            LocationLineOffsetType::Enum offsetType, ElementId refElemId) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::computeLocationCurveOffset(class FamilyInstance *,int,class XYZ,"
        "enum LocationLineOffsetType::Enum,class ElementId)");
    ep.notNull(__LINE__, instance, "famInst");
    ep.named(__LINE__, offsetType, "offsetType");
    if (!isEnd(end))
        return warn(__LINE__, "Bad arguments");
    GeomPositioningCell* cell = getCellForWrite(instance);
    if (!cell)
        return warn(__LINE__, "GeomPositioningCell not found");
    const StructuralType::Enum type = instance->getStructType();
    if (type != StructuralType::Beam && type != StructuralType::Brace)
        return Err_Failure;
    XYZ offset;
    // The choice of coordinates has to match `readEndOffset`, which takes a stored offset as
    // relative to another member only for `JoinedElem` with a valid id. With that type but no
    // valid id, the end's own coordinates are therefore used.
    if (offsetType == LocationLineOffsetType::JoinedElem && refElemId.isValid()) {
        const ADocument* doc = instance->getDocument();
        XYZ normal, ends[2];
        Owner<GCurve> joined;
        if (const Err err = getMemberCurveAndNormal(doc ? doc->getElement(refElemId) : nullptr, &normal, joined))
            return warn(__LINE__, "Cannot get curve and normal vector.", err);
        if (const Err err = instance->getEnds(&ends[0], &ends[1]))
            return err;
        if (const Err err = computeJoinedElemOffsetForPoint(*joined, normal, ends[end], point, &offset))
            return err;
    } else if (const Err err = computeEndOffsetForPoint(instance, end, point, &offset)) {
        return err;
    }
    cell->getOffsettingData().setOffsetAtEnd(end, offsetType, offset, refElemId);
    return Err_Success;
}

void GeomPosUtil::setLocationCurveOffsetting(FamilyInstance* instance, int end, LocationLineOffsetType::Enum offsetType,
                                             ElementId refElemId, OffsetYReferenceType::Enum offYRef,
                                             OffsetZReferenceType::Enum offZRef) {
    A_ENTRY(
        "void __cdecl GeomPosUtil::setLocationCurveOffsetting(class FamilyInstance *,int,"
        "enum LocationLineOffsetType::Enum,class ElementId,enum OffsetYReferenceType::Enum,"
        "enum OffsetZReferenceType::Enum)");
    ep.notNull(__LINE__, instance, "famInst");
    ep.named(__LINE__, offsetType, "offsetType");
    ep.named(__LINE__, offYRef, "offYRef");
    ep.named(__LINE__, offZRef, "offZRef");
    if (GeomPositioningCell* cell = getCellForWrite(instance)) {
        // The offset is zero because, with both references set, the position is computed from the
        // other member when it is read. The references are written second, so that they stand
        // whatever the first call does to them.
        cell->getOffsettingData().setOffsetAtEnd(end, offsetType, XYZ(), refElemId);
        cell->getOffsettingData().setOffsetRefAtEnd(end, refElemId, offYRef, offZRef);
    }
}

bool GeomPosUtil::getLocationCurveOffsetting(const FamilyInstance* instance, int end,
                                             LocationLineOffsetType::Enum* offsetType, ElementId* refElemId,
                                             OffsetYReferenceType::Enum* offYRef, OffsetZReferenceType::Enum* offZRef) {
    A_ENTRY(
        "bool __cdecl GeomPosUtil::getLocationCurveOffsetting(const class FamilyInstance *,int,"
        "enum LocationLineOffsetType::Enum *,class ElementId *,enum OffsetYReferenceType::Enum *,"
        "enum OffsetZReferenceType::Enum *)");
    ep.notNull(__LINE__, instance, "famInst");
    const LocationLineOffsetData* offsets = getOffsets(instance);
    if (!offsets)
        return false;
    const LocationLineOffsetType::Enum type = offsets->getOffsetTypeAtEnd(end);
    if (offsetType)
        *offsetType = type;
    // `Local` reports the member itself, and a type other than `Local` and `JoinedElem` an empty
    // id, even if one is stored. Each output pointer may be null; without a cell nothing is
    // written.
    if (refElemId)
        *refElemId = type == LocationLineOffsetType::Local        ? instance->getId()
                     : type == LocationLineOffsetType::JoinedElem ? offsets->getRefElemIdAtEnd(end)
                                                                  : ElementId();
    if (offYRef)
        *offYRef = offsets->getOffsetYRefTypeAtEnd(end);
    if (offZRef)
        *offZRef = offsets->getOffsetZRefTypeAtEnd(end);
    return true;
}

void GeomPosUtil::enableLocationCurveOffsettingAtEnd(FamilyInstance* instance, int end, bool enable) {
    A_ENTRY("void __cdecl GeomPosUtil::enableLocationCurveOffsettingAtEnd(class FamilyInstance *,int,bool)");
    ep.notNull(__LINE__, instance, "famInst");
    GeomPositioningCell* cell = getCellForWrite(instance);
    if (!cell)
        return;
    cell->enableOffsettingAtEnd(end, enable);
    // Switching off also clears the stored offset and element, so switching on again doesn't bring
    // them back.
    if (!enable)
        cell->getOffsettingData().setOffsetAtEnd(end, LocationLineOffsetType::Disabled, XYZ(), ElementId());
}

bool GeomPosUtil::isLocationCurveOffsettingEnabledAtEnd(const FamilyInstance* instance, int end) {
    A_ENTRY("bool __cdecl GeomPosUtil::isLocationCurveOffsettingEnabledAtEnd(const class FamilyInstance *,int)");
    ep.notNull(__LINE__, instance, "famInst");
    const LocationLineOffsetData* offsets = getOffsets(instance);
    return offsets && offsets->isOffsettingEnabledAtEnd(end);
}

Err GeomPosUtil::resetLocationCurveOffsets(FamilyInstance* instance) {
    A_ENTRY("enum Err __cdecl GeomPosUtil::resetLocationCurveOffsets(class FamilyInstance *)");
    ep.notNull(__LINE__, instance, "famInst");
    GeomPositioningCell* cell = getCellForWrite(instance);
    if (!cell)
        return warn(__LINE__, "GeomPositioningCell not found");
    // Stops at the first end that can't be reset, so end 0 may be reset already when end 1 fails.
    for (int end = 0; end < 2; ++end)
        if (!cell->getOffsettingData().resetOffsettingAtEnd(end))
            return Err_Failure;
    return Err_Success;
}

// ---- Moving an end of the driving curve ----------------------------------------------------------------------------

// If the new line leaves the member's sketch plane, the member is detached from that plane.
Err GeomPosUtil::setGeomCurveEnd(FamilyInstance* instance, int end, const XYZ& point) {
    A_ENTRY("enum Err __cdecl GeomPosUtil::setGeomCurveEnd(class FamilyInstance *,int,class XYZ)");
    ep.notNull(__LINE__, instance, "famInst");
    if (!isEnd(end))
        return warn(__LINE__, "Bad arguments");
    const EarlierCalls::Whole call(instance->getDocument());
    // Only the moved end gets an offset. The other stays at zero, so its own stored offset isn't
    // worked into the driving curve.
    XYZ offsets[2];
    if (const Err err = computeEndOffsetForPoint(instance, end, point, &offsets[end]))
        return err;
    Owner<GCurve> curve;
    if (const Err err = computeLocationCurveWithOffsets(instance, curve, offsets))
        return err;
    if (!curve->isValid())
        return Err_InvalidInput;
    FamInstCurveDriver* driver = instance->getFamInstCurveDriverForWrite();
    if (!driver)
        return warn(__LINE__, "No family instance curve driver");
    const ADocument* doc = instance->getDocument();
    const auto* plane = doc ? doc->getElementAs<SketchPlane>(instance->getAssocSketchPlaneId()) : nullptr;
    XYZ normal, chord = curve->getEnd(1) - curve->getEnd(0);
    // The other end keeps its place, so a chord that isn't square to the plane's normal shows that
    // the moved end has left the plane. With normal (0, 0, 1), a chord of (3, 0, 4) becomes (0.6,
    // 0, 0.8), and the product 0.8 detaches the member. If the chord has no length, it stays
    // attached.
    if (plane && !plane->getNormFromPlaneRef(&normal) && !vecUnit(&chord) && !isNull(vecDot(chord, normal)))
        driver->dissociateFromSketchPlane(instance);
    if (const Err err = driver->setCurve(instance, std::move(curve), true, true))
        return err;
    GeomPositioningCell* cell = getCellForWrite(instance);
    if (!cell)
        return warn(__LINE__, "GeomPositioningCell not found");
    // The offset is part of the driving curve now. Left in the cell, it would be applied a second
    // time.
    cell->getOffsettingData().setOffsetAtEnd(end, LocationLineOffsetType::Disabled, XYZ(), ElementId());
    return Err_Success;
}
