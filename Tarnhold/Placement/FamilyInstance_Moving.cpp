// Moves an instance as far as its hosts and family allow. Each function has two modes: with an array, it only reports
// the atoms that the move would touch; without one, it moves the instance.
#define A_SOURCE "Elem\\FamInst"
#include "Adaptive/FlexGeomFamRef.h"
#include "Annora/Leader.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "CurveDrivers/CurveBasedFamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/AdjustEndHandles.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Datums/GroupMembership.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/FamilyContent/DirFlags.h"
#include "Kernova/Forms/ExtrusionHelper.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Placement/AfterMoves.h"
#include "Placement/Placing.h"
#include "Placement/SnapReferences.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamGeomRefHandles.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

#include <cmath>

namespace {

XYZ getWorkPlaneNormal(const FamilyInstance& instance) {
    Trf workPlane;
    instance.getWorkPlaneTrf(workPlane);
    return workPlane.getZ();
}

// Returns the family only when its elevation is fixed, so callers can use the pointer as a yes or
// no. Null means either that there is no family or that its elevation is free.
const Family* getFixedFamily(const FamilyInstance& instance) {
    const Family* family = instance.getFamInstFamily();
    return family && family->isElevationFixed() ? family : nullptr;
}

// Reports atoms of the instance or touches them, depending on the mode.
class MovedAtoms {
public:
    // A null array selects the mode that touches atoms, so callers can pass on their own atoms
    // argument unchanged. The instance is held by reference and must outlive this object.
    MovedAtoms(const FamilyInstance& instance, Arr<Atom>* reported) : m_instance(instance), m_reported(reported) {}
    bool isReport() const { return m_reported; }
    void add(int type, int index = -1) const {
        if (m_reported)
            m_reported->append(Atom(type, m_instance.getId(), index));
        else
            m_instance.markAtomTouched(type, index);
    }
    // The axis number becomes the index of the atom. With only directions[2] set, one atom with
    // index 2 is added; with no direction set, none is.
    void addPlace(int type, const DirFlags& directions) const {
        for (int axis = 0; axis < 3; ++axis)
            if (directions[axis])
                add(type, axis);
    }

private:
    const FamilyInstance& m_instance;
    Arr<Atom>* m_reported;
};

// Gives -1 unless the instance has a column driver and the pick names this one element with
// exactly one tag. Callers must test for >= 0, because end 0 is a valid result.
int getColumnEnd(const FamilyInstance& instance, const Pick& pick) {
    const StructColumnCurveDriver* driver = instance.getStructColumnCurveDriver();
    const bool isOwn = pick.numElements() == 1 && pick.getElemId() == instance.getId() && pick.numTags() == 1;
    return driver && isOwn ? driver->findDraggedEnd(pick.getTag(0)) : -1;
}
// An end other than 0 counts as the top, so the caller has to rule out -1 first.
ElementId getHeightParam(int end) { return end == 0 ? FAMILY_BASE_LEVEL_OFFSET_PARAM : FAMILY_TOP_LEVEL_OFFSET_PARAM; }

// Moves a handle at the end of a column. The vertical part changes the end's level offset; the horizontal part moves
// the end in plan, as when its grid moves.
void moveColumnEnd(FamilyInstance* instance, int end, const XYZ& step) {
    // The end is shifted by the plan part alone, because the height is kept in a level offset. A
    // step of (3, 0, 2) shifts the end by (3, 0, 0) and raises the offset by 2. A purely vertical
    // drag leaves the line alone.
    if (const XYZ aside(step.x, step.y, 0.0); vecLength(aside) > kVecTolerance)
        CDUtil::setLineEnd(instance, end, instance->getCurveDriver()->getCurve()->getEnd(end) + aside);
    if (std::abs(step.z) <= kVecTolerance)
        return;
    // A missing value counts as 0, so the offset then becomes the vertical step itself.
    const Owner<ParameterValue> current = instance->getParameterValue(getHeightParam(end));
    const DoubleParameterValue raised((current ? current->asDouble() : 0.0) + step.z);
    instance->setParameterValue(getHeightParam(end), &raised);
}

// Removes the vertical part of the vector for families with a fixed elevation.
XYZ keepElevation(const FamilyInstance& instance, const XYZ& vector) {
    // Without a work plane, elevation is measured along the model's Z axis, so (1, 2, 3) becomes
    // (1, 2, 0).
    if (!instance.isWorkPlaneBasedInst())
        return {vector.x, vector.y, 0.0};
    // An instance whose point-on-face driver is free isn't held at a distance from a plane, so its
    // vector is kept whole.
    const PointOnFaceDriver* driver = instance.getPointOnFaceDriver();
    if (driver && driver->isFree())
        return vector;
    // On a work plane, the part along the plane's normal is removed, whatever way the plane faces.
    // With the normal (0, 1, 0), the vector (1, 2, 3) becomes (1, 0, 3). The subtraction relies on
    // a normal of length 1.
    const XYZ normal = getWorkPlaneNormal(instance);
    return vector - vecDot(vector, normal) * normal;
}

}  // namespace

// For such a panel, move and movePick return success without moving it or reporting atoms, so a
// caller that moves many elements isn't stopped by it.
bool FamilyInstance::isImmobile() const { return isCurtainPanel(this) && isGridMember(*this); }

Err FamilyInstance::move(const double* vector, Arr<Atom>* atoms) {
    if (isImmobile())
        return Err_Success;
    if (!isMullion(this))
        return movePick(vector, getWholeElementPick(), atoms);
    // The marks are shifted only in a real move with a vector; a report must leave the instance as
    // it is.
    if (!atoms && vector) {
        trfRefPnt(Trf::translation(vector));
        trfPosRelToGrid(Trf::translation(vector));
    }
    return DLLAccess_Mullara::getInstance().moveMullion(this, vector, atoms);
}

// Tries the special cases in order: column end, framing end or handle, mullion, leaders. What
// remains goes to moveWithKnownDirFlags. The order matters, because a case that handles the pick
// returns and the later ones never see it.
Err FamilyInstance::movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) {
    if (isImmobile())
        return Err_Success;
    XYZ step = vector ? XYZ(vector[0], vector[1], vector[2]) : XYZ();
    // One NaN or infinite coordinate makes the length non-finite, so a bad vector is refused
    // before anything changes. A null vector has become a zero step by now and passes.
    if (!std::isfinite(vecLength(step)))
        return Err_InvalidInput;
    // A real move of a column end is finished here. A report adds the offset parameter and then
    // goes on, so that the general code below can add its own atoms.
    if (const int end = getColumnEnd(*this, pick); end >= 0) {
        if (!atoms) {
            moveColumnEnd(this, end, step);
            return Err_Success;
        }
        atoms->append(Atom(AtomType::Param, getId(), getHeightParam(end).getInt()));
    }
    if (getCategoryId() == OST_StructuralFraming && m_pCurveDriver && !pick.isElement()) {
        bool isHandle = false;
        // Framing whose joins are cleaned up gets the first try at the pick, through isHandle. If
        // it isn't one of those handles, GeomPosUtil tries next.
        if (StructJoinCleanup::shouldHaveJoinGeometryCleaned(this) &&
            AdjustEndGStep::hasAdjustEndGStep(this, ElementId()))
            moveHandleIfApplicable(this, step.data(), pick, &isHandle, atoms);
        if (isHandle)
            return Err_Success;
        // The atoms are collected apart and appended only if the pick was handled here. Otherwise
        // the caller's array would keep atoms of a move that didn't take place this way. The null
        // pointer passes on the moving mode.
        Arr<Atom> atEnd;
        if (GeomPosUtil::movePickIfApplicable(this, step.data(), pick, atoms ? &atEnd : nullptr)) {
            if (atoms)
                atoms->append(atEnd);
            return Err_Success;
        }
    }
    if (isMullion(this))
        return DLLAccess_Mullara::getInstance().moveMullion(this, vector, atoms);
    // Only a move of the whole instance loses its vertical part here. A picked handle keeps the
    // full step, since dragging it can change a size without moving the instance.
    const bool isWhole = pick.isElement();
    if (isWhole && getFixedFamily(*this))
        step = keepElevation(*this, step);
    // This comes after keepElevation, so leaders get the same reduced step as the instance. For a
    // whole pick the call moves the leaders and returns false, and the instance itself is moved
    // further down.
    if (!atoms && !m_leaders.empty() && moveLeaders(step, pick))
        return Err_Success;
    if (!atoms && isWhole && m_useOffsetPos && !vecIsNull(step))
        measureAfterMoves(this);  // otherwise it would return to its old distances

    // The flags are looked up only if the pick leads to geometry inside the symbol. In the other
    // cases, including whole picks, they keep their default value.
    DirFlags directions;
    GeomRef ref;
    if (!isWhole && convertPickToGeomRef(pick, &ref) && ref.isInSymbol()) {
        if (const FamilySymbol* type = getComputedSymbol())
            directions = type->getMoveDirFlags(ref.getGeomTag());
        else
            A_WARN("Picked inst without symbol");
    }
    // Passes the step and not the original vector, because the step may have lost its vertical
    // part.
    return moveWithKnownDirFlags(step.data(), pick, directions, atoms);
}

// Leaders move with the instance, and parts of a leader can be moved on their own. Returns true if only leaders were
// moved.
bool FamilyInstance::moveLeaders(const XYZ& step, const Pick& pick) {
    // A leader part is picked with two tags: 100 plus the leader's index, then the part. The first
    // tag 102 means the leader with index 2. The index is checked against the array, so a tag
    // outside it falls through to the test for the origin.
    constexpr int firstLeaderTag = 100, originTag = 10;
    if (pick.isElement()) {
        for (Leader* leader : *getLeadersFW())
            leader->move(step);
        // The leaders are done, but the result is false so that movePick goes on to move the
        // instance.
        markAtomTouched(AtomType::Finish);
        return false;
    }
    const int numTags = pick.numTags();
    const int index = numTags == 2 ? pick.getTag(0) - firstLeaderTag : -1;
    if (index >= 0 && index < m_leaders.size()) {
        (*getLeadersFW())[index]->movePick(step, pick.getTag(1));
        markAtomTouched(AtomType::Finish);
        return true;
    }
    // A last tag of 10 is the origin: it moves alone, and only the elbows of the leaders go with
    // it.
    if (numTags == 0 || pick.getTag(numTags - 1) != originTag)
        return false;
    preTouch();
    m_instOrigin = m_instOrigin + step;
    if (touchesAtomInstanceParamsOnOriginChange())
        markAtomTouched(AtomType::InstancePlacement);
    for (Leader* leader : *getLeadersFW())
        if (leader->getHasElbow_())
            leader->setElbow(leader->getElbow() + step);
    markAtomTouched(AtomType::Finish);
    return true;
}

// Handles the parts that can be dragged first, then chooses the way to move the rest by how the
// instance is placed. Without a type or family nothing is moved or reported, yet the result is
// success; only a real move warns.
Err FamilyInstance::moveWithKnownDirFlags(const double* vector, const Pick& pick, const DirFlags& directions,
                                          Arr<Atom>* atoms) {
    const XYZ step = vector ? XYZ(vector[0], vector[1], vector[2]) : XYZ();
    const FamilySymbol* type = getComputedSymbol();
    if (!type || !type->getSymbolFamily()) {
        if (!atoms)
            A_WARN("No family");
        return Err_Success;
    }
    // An empty result means that the pick is no handle. Any error code, success included, ends the
    // move here.
    if (const std::optional<Err> done = moveHandle(step, pick, atoms))
        return *done;
    switch (getPlacing(*this)) {
        // An instance that belongs to a larger one hands the move to it, so the whole moves
        // together. A step within the tolerance is dropped, also in a report.
        case Placing::InWhole: {
            FamilyInstance* super = getSuperInstance();
            return super && vecLength(step) > kVecTolerance ? super->move(vector, atoms) : Err_Success;
        }
        case Placing::AlongLine:
            moveDrivingCurve(step, atoms);
            break;
        case Placing::InGrid:
        case Placing::InWall:
            moveInHost(step, directions, atoms);
            break;
        case Placing::OnPlane:
            moveOnWorkPlane(step, directions, atoms);
            break;
        case Placing::ByPoints:
        case Placing::OnShape:
        case Placing::OnHost:
        case Placing::Freely:
            moveFreely(step, directions, atoms);
            break;
    }
    return Err_Success;
}

// ---- Ends and handles --------------------------------------------------------------------------------------------

std::optional<Err> FamilyInstance::moveHandle(const XYZ& step, const Pick& pick, Arr<Atom>* atoms) {
    const MovedAtoms moved(*this, atoms);
    int end = -1, handle = -1;
    const GenFamInstCurveDriver* driver = getGenFamInstCurveDriver();
    // An end can only lengthen or shorten its line, so just the part of the step along the line
    // counts. With ends (0, 0, 0) and (10, 0, 0), dragging end 1 by (2, 3, 0) puts it at (12, 0,
    // 0).
    if (driver && driver->isDriverPick(this, pick, &end) && (end == 0 || end == 1)) {
        if (!atoms) {
            XYZ ends[2];
            driver->getEnds(&ends[0], &ends[1]);
            const XYZ along = (ends[1] - ends[0]).unit();
            CDUtil::setLineEnd(this, end, ends[end] + vecDot(step, along) * along);
        }
        moved.add(AtomType::CurveEnd, end);
        return Err_Success;
    }
    if (isHandlePick(this, pick, &handle)) {
        // If the handle couldn't be dragged, its atom isn't touched. A report doesn't try the drag
        // and lists the atom in either case.
        if (!atoms && !dragHandle(handle, step))
            return Err_Success;
        moved.add(AtomType::ShapeHandle, handle);
        return Err_Success;
    }
    GeomRef ref, paramRef;
    double base = 0.0;
    int sign = 1;
    if (!isGeomRefHandlePick(this, pick, &ref, &paramRef, &base, &sign))
        return std::nullopt;
    if (!atoms) {
        XYZ direction;
        // A true result is a failure here; the direction is then unusable and the handle keeps its
        // value.
        if (FamGeomRefHandles::evalGeomRefHandle(getDocument(), ref, &direction))
            return A_WARNED(Err_Success, "FamGeomRefHandles::evalGeomRefHandle failure");
        // Only movement along the handle's direction changes the value, and the sign tells whether
        // it grows or shrinks. With base 5, a drag of 2 and sign -1, the new value is 3.
        const double by = vecDot(step, direction);
        if (std::abs(by) <= kVecTolerance)
            return Err_Success;
        getInstanceParamsForWrite()->setGeomRefHandle(paramRef, sign * by + base);
        if (DebugModes::DebugFamGeomRefHandles)
            dbgOut(7).printf("FamilyInstance::moveWithKnownDirFlags: (%d, %d, %d) to %.7g + %.7g\n",
                             paramRef.getElementId().getInt(), paramRef.getGeomTag(), paramRef.getSubTag(), base, by);
    }
    moved.add(AtomType::GeomRefHandles);
    return Err_Success;
}

// Returns false if nothing was stored, which keeps moveHandle from touching the atom.
bool FamilyInstance::dragHandle(int handle, const XYZ& step) {
    Plane plane;
    bool isAlongCurve = false;
    double from = 0.0, to = 0.0;
    if (getHandlePosition(handle, &plane, &isAlongCurve, &from, &to))
        return false;
    // A handle that doesn't follow the curve simply takes its plane along by the full step; the
    // two curve parameters are then stored as 0.
    if (!isAlongCurve) {
        plane.transform(Trf::translation(step));
        storeHandlePosition(handle, plane, false, 0.0, 0.0);
        return true;
    }
    XYZ derivative;
    double param = 0.0;
    // The derivative is a divisor below, so a squared length near zero has to be refused.
    if (getDriverParamForShapeHandle(handle, &param, derivative.data()) ||
        vecDot(derivative, derivative) <= kVecTolerance) {
        A_WARN_SEVERITY(5, "Zero driver curve derivative");
        return false;
    }
    // Turns the step into a change of curve parameter by a linear estimate: the step's share along
    // the derivative, divided by the derivative's squared length. With derivative (2, 0, 0) and
    // step (3, 0, 0) the parameter grows by 6 / 4 = 1.5.
    storeHandlePosition(handle, plane, true, param, param + vecDot(derivative, step) / vecDot(derivative, derivative));
    return true;
}

// ---- Whole instances, by how they are placed ---------------------------------------------------------------------

void FamilyInstance::trfPlaceMarks(const Trf& trf) {
    trfRefPnt(trf);
    trfPosRelToGrid(trf);
}

// An insert slides along its wall. In other hosts only its height can change.
void FamilyInstance::moveInHost(const XYZ& step, const DirFlags& directions, Arr<Atom>* atoms) {
    const MovedAtoms moved(*this, atoms);
    // The height changes only if both the family and the picked geometry's third direction allow
    // it.
    const bool isRaised = canMoveElevation() && directions[2];
    const auto* wall = asKindOf<const VWall>(getHostElem());
    // A report lists the host parameter even if the host is no wall, while a real move needs the
    // wall's curve to slide along.
    if (directions[0] && (atoms || wall)) {
        if (!atoms)
            slideAlongWall(*wall, step);
        moved.add(AtomType::HostParam);
    }
    if (!isRaised)
        return;
    // The marks get only the vertical part here, because slideAlongWall has already carried them
    // along the wall.
    if (!atoms) {
        setElevation(getElevation() + step.z);
        trfPlaceMarks(Trf::translation(XYZ(0, 0, step.z)));
    }
    moved.add(AtomType::Elevation);
}

void FamilyInstance::slideAlongWall(const VWall& wall, const XYZ& step) {
    const GCurve* curve = wall.getCurve_();
    XYZ from, fromTangent, to, toTangent;
    double param = getHostParam();
    if (!curve)
        return;
    // The old point and tangent must be read before projectPoint overwrites the parameter.
    curve->evaluate(param, false, &from, nullptr, &fromTangent);
    if (curve->projectPoint(from + step, nullptr, &param)) {
        A_WARN("is projectErr handled properly?");
        return;
    }
    curve->evaluate(param, false, &to, nullptr, &toTangent);
    Trf slide;
    const XYZ up(0, 0, 1);
    // On a curved wall the tangent turns during the slide, so the marks may have to be rotated as
    // well as shifted. A true result means that no such transform was found; the marks then stay,
    // but the insert still gets its new parameter.
    if (!Trf::findRigidBodyTrf(from, fromTangent, up, to, toTangent, up, &slide))
        trfPlaceMarks(slide);
    setHostParam(param);
}

void FamilyInstance::moveFreely(const XYZ& step, const DirFlags& directions, Arr<Atom>* atoms) {
    const MovedAtoms moved(*this, atoms);
    const bool isOnFace = isInFreeFormHost(this);
    moved.addPlace(AtomType::OriginCoordinate, directions);
    if (isOnFace)
        moved.add(AtomType::TypeInUse);
    // Points that place the instance are moved too. They get the same array, so in a report their
    // atoms join those of the instance.
    for (PointElement* point : getPointsThatPlace(this))
        point->movePick(step.data(), point->getWholeElementPick(), atoms);
    if (atoms)
        return;
    XYZ allowed = step;
    // The fixed elevation is taken along the instance's own Z axis, which may be tilted, and not
    // along the model's.
    if (getFixedFamily(*this))
        allowed = allowed - vecDot(allowed, getTrf().getZ()) * getTrf().getZ();
    // Directions forbidden by the restriction basis are taken out of the step. An insert on a
    // free-form host skips this, because its insertion helper slides it over the face instead.
    if (!isOnFace) {
        Matrix restrictions;
        getMoveRestrictionBasis(&restrictions);
        allowed = projectPerpToBasis(restrictions, allowed);
    }
    moveInstanceOrigin(allowed);
    if (isOnFace && !moveOnHostFace(allowed))
        return;
    trfPlaceMarks(Trf::translation(step));
}

// Returns false if there is no helper to slide, and moveFreely then leaves the marks where they
// are.
bool FamilyInstance::moveOnHostFace(const XYZ& step) {
    if (!m_pInplaceInsertionHelper)
        return A_WARNED(false, "InplaceInsertionHelper not initialized");
    preTouch();
    m_pInplaceInsertionHelper->slide(getHostElem(), step);
    return true;
}

void FamilyInstance::moveOnWorkPlane(const XYZ& step, const DirFlags& directions, Arr<Atom>* atoms) {
    const MovedAtoms moved(*this, atoms);
    moved.addPlace(AtomType::WorkPlaneOrigin, directions);
    moved.addPlace(AtomType::OriginCoordinate, directions);
    if (atoms)
        return;
    // Detaching has to come first: a detached instance has its origin in model coordinates, and
    // the step is in model coordinates too. The next regeneration attaches it again.
    detachFromWorkPlane(true);
    preTouch();
    m_instOrigin = m_instOrigin + step;
    if (touchesAtomInstanceParamsOnOriginChange())
        markAtomTouched(AtomType::InstancePlacement);
}

// Splits the step into a part within the driver's plane, which moves the curve, and a part out of
// it, which can only change the height. The instance must have a curve driver, as it is used
// without a test.
void FamilyInstance::moveDrivingCurve(const XYZ& step, Arr<Atom>* atoms) {
    const MovedAtoms moved(*this, atoms);
    const GenFamInstCurveDriver* driver = getGenFamInstCurveDriver();
    const bool isVerticalColumn = isCurveDrivenColumnVertical();
    moved.add(AtomType::Curve);
    if (atoms) {
        if (driver->isOffsetVariable(this))
            moved.add(AtomType::Elevation);
        if (isVerticalColumn)
            moved.addPlace(AtomType::OriginCoordinate, DirFlags());
        return;
    }
    XYZ allowed = step, normal;
    // getNormal returns true on failure. The plane holds the curve only if there is no computed
    // sketch plane and the normal is known; otherwise the curve takes the full step.
    const bool isHeldByPlane = !hasComputedSketchPlane() && !driver->getNormal(this, &normal);
    // With normal (0, 0, 1) and step (1, 0, 2), away is 2 and the curve moves by (1, 0, 0).
    const double away = isHeldByPlane ? vecDot(step, normal) : 0.0;
    allowed = allowed - away * normal;
    trfPlaceMarks(Trf::translation(step));
    CDUtil::moveCurve(this, allowed);
    // The origin of a vertical column is kept apart from its curve and has to follow by the same
    // vector.
    if (isVerticalColumn)
        setInstanceOrigin(m_instOrigin + allowed, true);
    // The part out of the plane goes into the height, with its sign reversed on a flipped work
    // plane. If the offset isn't variable, this part of the step is dropped.
    if (std::abs(away) > kVecTolerance && driver->isOffsetVariable(this))
        setHeightAboveLevel(getHeightAboveLevel() + (m_workPlaneFlipped ? -away : away));
}

// ---- The plane in which an instance is dragged -------------------------------------------------------------------

namespace {

// The flag is optional and may be null, but out must have room for three numbers. The result is
// success so that callers can return it directly.
Err giveNormal(const XYZ& normal, bool stays, double* out, bool* staysInPlane) {
    std::copy_n(normal.data(), 3, out);
    if (staysInPlane)
        *staysInPlane = stays;
    return Err_Success;
}

Err getNormalInHost(const HostObj& host, double* out, bool* staysInPlane) {
    const XYZ up(0, 0, 1);
    // A straight wall gives the horizontal normal of its own plane: for the direction (1, 0, 0) it
    // is (0, 1, 0). A curved wall has no single plane, so the insert is dragged in plan and isn't
    // said to stay there.
    if (const auto* wall = asKindOf<const VWall>(&host)) {
        const auto* line = asKindOf<const GLine>(wall->getCurve_());
        return line ? giveNormal(vecCross(up, line->getDirection()), true, out, staysInPlane)
                    : giveNormal(up, false, out, staysInPlane);
    }
    const auto* slab = asKindOf<const SketchedHost>(&host);
    const ExtrusionHelper* extrusion = slab ? slab->getExtrusionHelper() : nullptr;
    // The surface is owned here and the plane only points into it, so the normal is copied out
    // before the function returns.
    const Owner<Surface> surface = extrusion ? extrusion->getSketchSurface() : Owner<Surface>();
    const auto* plane = asKindOf<const Plane>(surface.get());
    return plane ? giveNormal(plane->getNorm(), true, out, staysInPlane) : Err_Failure;
}

// An instance placed by points is dragged in the plane of its points, if they have the same one.
Err getNormalOfPlacementPoints(const FamilyInstance& instance, double* out, bool* staysInPlane) {
    Arr<ElementId> ids;
    std::optional<XYZ> first;
    if (!hasFlexGeomPointElems(&instance, &ids, nullptr) || ids.empty())
        return A_WARNED(Err_Failure, "Where are the PointElements?");
    for (ElementId id : ids) {
        const auto* point = instance.getDocument()->getElementAs<PointElement>(id);
        const auto* membership = PointAdaptiveInstanceMembershipBase::findInElement(point);
        if (!membership)
            return A_WARNED(Err_Failure,
                            point ? "Where is the PointAdaptiveInstanceMembershipBase?" : "Where is the PointElement?");
        // Coordinate systems, and below them points with a negative placement number, don't place
        // the instance and have no say in the plane.
        if (membership->isCSysElem())
            continue;
        const auto* data = asKindOf<const AdaptivePointElementData>(membership->getAdaptiveElementData());
        if (!data)
            return A_WARNED(Err_Failure, "Where is the Data?");
        if (data->getPlacementNumber() < 0)
            continue;
        XYZ own;
        const Pick whole = point->getWholeElementPick();
        // Each normal is compared with the first one found. One point that has no normal, or a
        // normal that isn't parallel, means that there is no common plane.
        if (point->getPreferredMoveNormVector(&whole, own.data(), nullptr) != Err_Success ||
            (first && !vecsAreParallel(*first, own)))
            return Err_NotApplicable;
        if (!first)
            first = own;
    }
    return first ? giveNormal(*first, false, out, staysInPlane)
                 : A_WARNED(Err_Failure, "Are there no placement points?");
}

}  // namespace

// Goes from the most specific case to the most general, and the first that applies decides.
// Success goes with a normal for the drag plane, while Err_NotApplicable is used for picks that
// aren't dragged in a plane.
Err FamilyInstance::getPreferredMoveNormVector(const Pick* pick, double* normal, bool* found) const {
    // A column end is dragged in the vertical plane across the X axis, which lets the drag change
    // its height; found is left as it was.
    if (pick && getColumnEnd(*this, *pick) >= 0) {
        std::copy_n(XYZ(1, 0, 0).data(), 3, normal);
        return Err_Success;
    }
    XYZ ofDriver;
    if (pick && GeomPosUtil::isStructFramShapeHandlePick(this, *pick, nullptr) &&
        !GeomPosUtil::getInsertionCurveZDir(this, ofDriver, false)) {
        std::copy_n(ofDriver.data(), 3, normal);
        return Err_Success;
    }
    const GenFamInstCurveDriver* driver = getGenFamInstCurveDriver();
    // With a fixed elevation the instance is reported to stay in the plane, which agrees with
    // keepElevation removing the rest of the step.
    const bool isFixed = getFixedFamily(*this);
    int end = -1;
    // An end moves only along its line, as in moveHandle, so a drag plane has no meaning for it.
    if (driver && pick && driver->isDriverPick(this, *pick, &end) && (end == 0 || end == 1))
        return Err_NotApplicable;
    if (asKindOf<const CurveBasedFamInstCurveDriver>(driver))
        return driver->getNormal(this, &ofDriver) ? Err_Success : giveNormal(ofDriver, isFixed, normal, found);
    if (pick && (isHandlePick(this, *pick) || isGeomRefHandlePick(this, *pick)))
        return Err_NotApplicable;
    if (const HostObj* host = getHost())
        return getNormalInHost(*host, normal, found);
    if (isWallFamilyInstance(getHostElem()))
        return Err_Failure;
    // Without a variable offset the curve can't leave the driver's plane, so that plane is the
    // drag plane. With a computed sketch plane, the curve is dragged in plan instead and isn't
    // tied to that level.
    if (driver && !driver->isOffsetVariable(this)) {
        if (hasComputedSketchPlane())
            return giveNormal({0, 0, 1}, false, normal, found);
        return driver->getNormal(this, &ofDriver) ? Err_Failure : giveNormal(ofDriver, true, normal, found);
    }

    if (const auto* connectors = asKindOf<FamilyInstanceConnectorManager>(getConnectorManager()))
        connectors->getPreferredMoveNormVector(pick, normal, found);
    Matrix restrictions;
    getMoveRestrictionBasis(&restrictions);
    const XYZ workPlane = m_workPlaneBased ? getWorkPlaneNormal(*this) : XYZ();
    // A vertical instance on a vertical work plane can't move away from it, so the plane's normal
    // counts as one more forbidden direction.
    if (m_workPlaneBased && isVerticalInstance(this) && std::abs(workPlane.z) < kVecTolerance)
        addToBasis(workPlane.data(), &restrictions);
    // One forbidden direction leaves a plane to move in, and that direction is its normal. Two or
    // more leave at most a line, so no drag plane can be given.
    if (restrictions.numRows() == 1)
        return giveNormal({restrictions[0][0], restrictions[0][1], restrictions[0][2]}, true, normal, found);
    if (restrictions.numRows() > 1)
        return Err_Failure;
    if (!m_workPlaneBased && asKindOf<const FlexGeomInstFamRef>(getFamilyRef(0)))
        return getNormalOfPlacementPoints(*this, normal, found);
    if (!m_workPlaneBased) {
        XYZ axis;
        getZAxis(&axis);
        return giveNormal(axis, isFixed, normal, found);
    }
    // A free point-on-face driver has no fixed plane, the same case in which keepElevation leaves
    // the vector whole.
    return m_oPOFDriver && m_oPOFDriver->isFree() ? Err_NotApplicable : giveNormal(workPlane, isFixed, normal, found);
}
