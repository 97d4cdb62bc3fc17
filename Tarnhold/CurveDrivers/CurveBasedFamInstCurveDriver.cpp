// Places a family instance along its driving curve and keeps the data that depends on that curve
// up to date. The curve's direction, the work plane normal and the flips give the instance's
// transform, and edits of the line ends are projected into the work plane first. During
// regeneration one step copies the curve's length into the instance's length parameter, while
// further steps let neighbours determine the ends. The pick methods translate between faces or
// curves of the type and the ends of the line, and the reference plane lookup relies on them to
// find which end was picked. Methods that take a parents array use it to report dependencies.
#define A_SOURCE "Elem\\CurveBasedFamInstCurveDriver"
#include "CurveDrivers/CurveBasedFamInstCurveDriver.h"

#include "CurveDrivers/CDFamEndControlBase.h"
#include "Family/Family.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveEndParamByIntStep.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Views/Controls.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "Types/FamilySymbol.h"

#include <cmath>

A_CLASS_DEF(CurveBasedFamInstCurveDriver, GenFamInstCurveDriver, A_CREATE)
A_FIELDS(CurveBasedFamInstCurveDriver, 1)

// ---- Transform along the line --------------------------------------------------------------------------------------

Err CurveBasedFamInstCurveDriver::computeTrfFromLine(const FamilyInstance* inst, Trf* trf, Arr<Atom>* parents) const {
    // With a parents array the call only gathers dependencies: it returns before any geometry is
    // read, and trf isn't computed here.
    if (parents) {
        GenFamInstCurveDriver::computeTrfFromLine(inst, trf, parents);
        parents->append(Atom(AtomType::OriginCoordinate, inst->getId(), 2));
        parents->append(Atom(AtomType::Elevation, inst->getId()));
        return Err_Success;
    }
    if (!trf)
        return A_WARNED(Err_Success, "No trf and no parents?");
    // A dummy counts as success but leaves *trf untouched, so the caller's value must already be
    // usable.
    if (inst->isDummy())
        return Err_Success;
    // The former transform is stored first, so a failure further down still leaves the caller with
    // the instance's present position.
    const Trf former = inst->getTrf();
    *trf = former;
    // The line comes from this driver but the flips, height and type come from the instance, so
    // the two must belong together.
    if (inst->getGenFamInstCurveDriver() != this)
        return A_WARNED(Err_Failure, "Bad CurveBasedFamInstCurveDriver");
    const XYZ* direction = getDirVec();
    if (!direction)
        return Err_Failure;
    XYZ x = *direction, normal;
    getNormal(inst, &normal);
    // Flipping the normal also reverses y, which is derived from it below, and the direction in
    // which the height is applied.
    if (inst->isWorkPlaneFlipped())
        normal = -normal;
    if (!vecsAreOrthogonal(x, normal)) {
        A_WARN("Bad direction in family instance");
        x = former.getX();
    }
    if (inst->flippedX())
        x = -x;
    // Taking y as normal × x keeps the axes right-handed under each flip. Its length is 1 only if
    // x and normal are perpendicular unit vectors, so the check below also rejects an unsuitable x
    // taken from the former transform.
    const XYZ y = vecCross(normal, x);
    if (!almostEqual(vecLength(y), 1.0))
        return A_WARNED(Err_Failure, "Can't compute family instance trf");
    // The origin of the type is placed at the start of the component's line.
    XYZ inType;
    if (const FamilySymbol* type = inst->getComputedSymbol())
        type->getOrigin(&inType);
    // A flipped instance starts at end 1 and runs back. For a line from (0,0,0) to (10,0,0), x
    // becomes (-1,0,0) and start (10,0,0). With inType.x = 2 the origin lands at 10 + 2 = 12, so
    // the type's point at x = 2 maps to 12 - 2 = 10, the start.
    const XYZ start = getCurve()->getEnd(inst->flippedX() ? 1 : 0);
    // Subtracting inType.z puts the type's origin, not its zero plane, at the wanted height:
    // height 3 with inType.z = 1 shifts by 2, and the point at z = 1 ends up at 3.
    const double height = inst->getHeightAboveLevel() - inType.z;
    *trf = Trf(x, y, normal, start - inType.x * x - inType.y * y + height * normal);
    return Err_Success;
}

// The ends stay in the component's work plane, so a sloping component, such as the handrail of a ramp, keeps its slope.
// To change the slope, place it again.
Err CurveBasedFamInstCurveDriver::setLineEnds(Element* element, const XYZ& start, const XYZ& end, bool touch) {
    XYZ origin, normal;
    const auto* inst = asKindOf<FamilyInstance>(element);
    // Without a work plane to project into, the ends go to the base class unchanged.
    if (!inst || inst->getSketchPlaneParams(&origin, &normal))
        return GenFamInstCurveDriver::setLineEnds(element, start, end, touch);
    // Removes the part of the point that lies off the plane, which needs a unit normal. With
    // origin (0,0,0) and normal (0,0,1), (4,0,3) becomes (4,0,0).
    const auto project = [&](const XYZ& point) { return point - vecDot(point - origin, normal) * normal; };
    return GenFamInstCurveDriver::setLineEnds(element, project(start), project(end), touch);
}

bool CurveBasedFamInstCurveDriver::isOffsetVariable(const FamilyInstance* inst) const {
    const FamilySymbol* type = inst ? inst->getComputedSymbol() : nullptr;
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    // A null instance also ends here, since it yields no type and no family, so inst can be
    // dereferenced below.
    if (!family)
        return A_WARNED(false, "No family");
    return inst->canMoveElevation() && !family->is2d();
}

FailureDefinitionId CurveBasedFamInstCurveDriver::getInaccurateCurveIDS(const Element*) const {
    return InaccurateFailures::InaccurateCurveBasedFamily;
}

// ---- Regeneration --------------------------------------------------------------------------------------------------

void CurveBasedFamInstCurveDriver::getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const {
    const auto* inst = asKindOf<FamilyInstance>(element);
    if (!inst || inst->getCurveDriver() != this) {
        A_WARN("Bad GenFamInstCurveDriver");
        return;
    }
    // An instance nested in another one gets no length step.
    if (!inst->getSuperInstanceId().isValid())
        steps->append(new LineBasedFamInstParamStep(inst->getId()));
    for (int end : {0, 1}) {
        // Declared inside the loop so that neighbours of end 0 don't carry over to end 1.
        Arr<ElementId> neighbors;
        if (isEndDetermByNbrs(inst, end, &neighbors))
            steps->append(new CurveEndParamByIntStep(inst->getId(), end, neighbors));
    }
    GenFamInstCurveDriver::getDetermRegenSteps(element, steps);
}

LineBasedFamInstParamStep::LineBasedFamInstParamStep(ElementId instance)
    : RegenStep(AtomType::InstanceParamInput, instance, FAMILY_LINE_LENGTH_PARAM.getInt()) {}

namespace {

// False if there is nothing to compare. A missing value counts as different.
bool getLengths(const FamilyInstance* inst, double* length, double* value) {
    // A missing instance gives a warning, while an instance with another kind of driver is passed
    // over silently; both return false and leave the outputs unset.
    const auto* driver = inst ? asKindOf<CurveBasedFamInstCurveDriver>(inst->getCurveDriver()) : nullptr;
    if (!inst)
        A_WARN("No instance in LineBasedFamInstParamStep");
    if (!driver)
        return false;
    *length = driver->getLength();
    const Owner<ParameterValue> stored = inst->getParameterValue(FAMILY_LINE_LENGTH_PARAM);
    const bool hasValue = stored && stored->isDouble();
    // One less than the real length forces a difference: a length of 12 gives 11, so the step
    // writes the parameter.
    if (!hasValue)
        A_WARN("No FAMILY_LINE_LENGTH_PARAM");
    *value = hasValue ? stored->asDouble() : *length - 1.0;
    return true;
}

}  // namespace

// Reports the curve and both of its ends as parents, or else writes the length. The parameter is
// set only when it differs by more than the tolerance, so an unchanged length causes no write.
Err LineBasedFamInstParamStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* inst = doc->getElementAs<FamilyInstance>(getElementId());
    if (inst && parents) {
        parents->append(Atom(AtomType::Curve, inst->getId()));
        for (int end : {0, 1}) {
            parents->append(Atom(AtomType::CurveEnd, inst->getId(), end));
            parents->append(Atom(AtomType::CurveEndPoint, inst->getId(), end));  // a neighbour may have moved it
        }
        return Err_Success;
    }
    double length = 0.0, value = 0.0;
    if (getLengths(inst, &length, &value) && std::fabs(length - value) > kVecTolerance) {
        const DoubleParameterValue changed(length);
        inst->setParameterValue(FAMILY_LINE_LENGTH_PARAM, &changed);
    }
    return Err_Success;
}

bool LineBasedFamInstParamStep::isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>*,
                                                   Owner<IsAboutToDoNothingData>*) const {
    const auto* inst = doc->getElementAs<FamilyInstance>(getElementId());
    double length = 0.0, value = 0.0;
    // An instance without this kind of driver has nothing to update, hence true. A missing
    // instance gives false, so the step isn't skipped. The comparison below must stay the exact
    // opposite of the one in executeOrGetParents, or needed updates would be skipped.
    if (!getLengths(inst, &length, &value))
        return inst != nullptr;
    return std::fabs(length - value) <= kVecTolerance;
}

// ---- Grips ---------------------------------------------------------------------------------------------------------

void CurveBasedFamInstCurveDriver::createControls(const Element* element, ADocument* doc, Arr<ElementId>* created,
                                                  ElementId viewId, const GView*,
                                                  RestrictTempElemCreation restriction) const {
    // Bit 2 suppresses the grip at end 0 and bit 4 the one at end 1. The early return needs all
    // the bits of 14 (2 + 4 + 8); flags of 6 pass it, but the loop then creates no grip.
    constexpr unsigned kNotAtEnd[] = {2, 4}, kNone = 14;
    const GCurve* curve = getGeomCurve();
    if (element->isLocked() || (restriction.flags & kNone) == kNone || !curve || !curve->isBounded())
        return;
    for (int end : {0, 1})
        if (!(restriction.flags & kNotAtEnd[end]))
            finishCreatingControl(new GenericCDFamilyEndControl(doc, element->getId(), end), doc, created, viewId);
}

// ---- Picks ---------------------------------------------------------------------------------------------------------

namespace {

// Converts a tag to a face or curve of the type as displayed by the instance.
bool getPickInType(const FamilyInstance& inst, int tag, int subTag, Pick* pick) {
    // A tag of -1 means that the type has no such geometry. The subTag narrows the reference to
    // one end of a curve, or is -1 for the whole.
    return tag != -1 && inst.convertGeomRefToPick(GeomRef(inst.getId(), tag, true, subTag), pick);
}

const FamilySymbol* getTypeWithFamily(const FamilyInstance& inst) {
    const FamilySymbol* type = inst.getComputedSymbol();
    if (type && type->getSymbolFamily())
        return type;
    A_WARN("No family");
    return nullptr;
}

}  // namespace

Err CurveBasedFamInstCurveDriver::getAppropriatePick(const Element* element, int index, Owner<Pick>* pick) const {
    // Index -1 asks for the whole line and 0 or 1 for an end; other values are left to the base
    // class.
    if (index < -1 || index > 1)
        return GenFamInstCurveDriver::getAppropriatePick(element, index, pick);
    const auto* inst = asKindOf<FamilyInstance>(element);
    if (!pick || !inst)
        return A_WARNED(Err_Failure, pick ? "No instance" : "Bad input to getAppropriatePick");
    const FamilySymbol* type = getTypeWithFamily(*inst);
    // Filled locally and handed over only on success, so a failure leaves the caller's pick as it
    // was.
    Owner<Pick> found(new Pick);
    if (!type || !getPickInType(*inst, type->getGeomTagOfDummyCurveRef(), index, found.get()))
        return Err_Failure;
    *pick = std::move(found);
    return Err_Success;
}

// Tries the ends first, then the whole line, then the type's left and right faces. A true result
// with end -1 means the whole line, so callers that need an end must check for it.
bool CurveBasedFamInstCurveDriver::isDriverPick(const FamilyInstance* inst, const Pick& pick, int* end) const {
    if (!inst)
        return A_WARNED(false, "Bad input");
    const auto answer = [end](int value) {
        if (end)
            *end = value;
        return true;
    };
    // Presets end to -1, so that it is defined when the result is false; the returned true is
    // ignored here.
    answer(-1);
    if (pick.isElement() || inst->getSuperInstanceId().isValid())
        return false;
    int pickedEnd = -1;
    if (isEndPick(inst, pick, &pickedEnd))
        return answer(pickedEnd);
    Owner<Pick> wholeLine;
    if (getAppropriatePick(inst, -1, &wholeLine) == Err_Success && pick.equalTo(*wholeLine))
        return answer(-1);
    const FamilySymbol* type = getTypeWithFamily(*inst);
    constexpr int kFaceAtEnd[] = {0, 2};  // left and right
    // The left face (id 0) stands for end 0 and the right face (id 2) for end 1.
    for (int i : {0, 1})
        if (Pick face; type && getPickInType(*inst, type->getRefFaceId(kFaceAtEnd[i]), -1, &face) && pick.equalTo(face))
            return answer(i);
    return false;
}

Err CurveBasedFamInstCurveDriver::getUnderlyingRefPlane(const FamilyInstance* inst, const SegInPlaneRef& ref,
                                                        const double* normal, const Plane*, Plane* plane,
                                                        Arr<Atom>* parents) const {
    const GeomRef* picked = ref.getDefiningGeomRef();
    Pick pick;
    int end = -1;
    // A pick of the whole line has no single end to put a plane through, so it is not applicable,
    // just like a foreign pick.
    if (!picked || !inst->convertGeomRefToPick(*picked, &pick) || !isDriverPick(inst, pick, &end) || end == -1)
        return Err_NotApplicable;
    if (parents) {
        parents->append(Atom(AtomType::Curve, inst->getId()));
        parents->append(Atom(AtomType::CurveEnd, inst->getId(), end));
    }
    // A caller that wants only the parents, or only to know whether the reference applies, passes
    // no plane and needs no normal.
    if (!plane)
        return Err_Success;
    // The plane passes through the picked end of the line, but its orientation comes from the
    // caller, so a missing normal is a failure.
    return normal ? plane->setArbitraryPlane(XYZ(normal), getCurve()->getEnd(end)) : Err_Failure;
}
