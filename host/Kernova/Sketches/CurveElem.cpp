/*
 * Implements a line element whose geometry is held by a driver and which is placed by two points,
 * by a sketch or by its own plane. Moves go through transformCurve and movePick, which pass them
 * on to the points if there are any and otherwise set the curve through the driver. Regeneration
 * steps then let an independent line follow its plane and its neighbours. Helpers answer for it in
 * moves and in family symbols. `m_planeFrame` is the plane's frame for which an independent curve
 * was last placed, so the two have to change together.
 */
#include "Kernova/Sketches/CurveElem.h"

#include "Formex/Plane.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/CurveEndParamByIntStep.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/FamilyContent/FamSymContributions.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Kernova/Sketches/CurveByPointsData.h"
#include "Kernova/Sketches/MovedCurves.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Kernova/Sketches/WorkPlaneUser.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Regeneration/RegenStep.h"

#include <algorithm>
#include <cmath>

A_CLASS_DEF(UserElemCurveData, AObject, A_CREATE)
A_FIELDS(UserElemCurveData, 1)
A_RECORD_DEF(CurveElemData)
A_FIELDS(CurveElemData, 1, A_F(m_allowRotate), A_F(m_parentIds))
A_CLASS_DEF(CurveElem, Element, A_CREATE)
A_FIELDS(CurveElem, 1, A_F_OPT(m_oDriver, 1, 0, 0), A_F(m_sketchPlaneId), A_F(m_planeFrame), A_F(m_type),
         A_F(m_strength), A_F(m_flags), A_F(m_data), A_F(m_tangentLocks), A_F(m_oUserData), A_F(m_noDims),
         A_F(m_useOffsetPos), A_F(m_joinKey))

namespace {
// The tags of the two planes along a reference line: the one perpendicular to its sketch plane, and the sketch plane
// itself.
constexpr int kPlaneTags[2] = {1, 2};

class CurveElemMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        return static_cast<CurveElem*>(getElement())->transformCurve(trf, atoms);
    }
    bool canRotatePick(const Pick&) const override {
        return static_cast<const CurveElem*>(getElement())->getData().allowRotate();
    }

protected:
    // True if the curve gets the motion by way of something else that moves; applying the
    // transform to it as well would move it twice. Points are asked first, then the sketch, then
    // the plane, and the first of these that exists decides alone.
    bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved,
                                  SuppressGenTrfArgs* args) const override {
        const auto* curve = static_cast<const CurveElem*>(getElement());
        if (const auto* points = curve->getCells().getUniqueCell<CurveByPointsData>())
            return std::any_of(points->getPointIds().begin(), points->getPointIds().end(),
                               [&](ElementId id) { return moved.isMoved(id); });
        if (const Sketch* sketch = curve->getSketchAny())
            return sketch->isMovedIndirectly(moved, *args);
        const SketchPlane* plane = curve->getSketchPlane();
        return plane && plane->getMotion(moved, *args) != SketchPlane::Motion::Stays;
    }
};

class CurveElemFamilyHelper : public FamilyHelper {
public:
    explicit CurveElemFamilyHelper(const CurveElem* curve) : m_curve(curve) {}
    // A line counts as drawn by the user as long as no sketch owns it. generateModelGNodes4FamSym
    // relies on this to leave out the lines of sketches.
    bool isUserCreated() const override { return !m_curve->getSketchAnyId().isValid(); }
    FamElemVisType::Enum getVisType() const override {
        return m_curve->getCurveElementType() == CurveElem::Type::Model ? FamElemVisType::Model
                                                                        : FamElemVisType::Planar;
    }
    // Few lines have their own visibility settings.
    FamElemVisibility getFamElemVisibility() const override {
        ParamStorage bits;
        const bool isModel = m_curve->getCurveElementType() == CurveElem::Type::Model;
        return m_curve->getParameterStorage(CURVE_VISIBILITY_PARAM, &bits) ? FamElemVisibility(bits.getInt())
                                                                           : FamElemVisibility(isModel);
    }
    void setFamElemVisibility(const FamElemVisibility& visibility, bool) override {
        auto* curve = const_cast<CurveElem*>(m_curve);
        // From now on, getFamElemVisibility reads these bits instead of deriving a default from
        // the line's type.
        curve->addParamInt(CURVE_VISIBILITY_PARAM, int(visibility.getBits()));
        curve->markAtomTouched(AtomType::Appearance);
    }
    Err getPlaneNorm(double (&normal)[3]) const override {
        XYZ up;
        const Err err = m_curve->getPlaneNorm(&up);
        std::copy_n(up.data(), 3, normal);
        return err;
    }
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override;
    BendBehavior::Enum shouldBendInFamSym(const GeometryBender*, FailureDefinitionId*) const override {
        return BendBehavior::Bendable;
    }

private:
    Err addLineOfComponents(FamSymRegenArgs* args, const FamilyBase* family) const;

    const CurveElem* m_curve;
};

// The line along which components are drawn. It is invisible, but other elements refer to it and its ends. It is as
// long as the component, even if nothing in the family constrains its ends.
Err CurveElemFamilyHelper::addLineOfComponents(FamSymRegenArgs* args, const FamilyBase* family) const {
    // A copy, because the line is stretched and hidden below, and the element's own curve must
    // stay as it is.
    Owner<GCurve> curve = m_curve->getCurve()->copy();
    ParamStorage length;
    auto* line = asKindOf<GLine>(curve.get());
    // getParam returns an error code, so the negation means that the length was found. The start
    // stays and the end is placed at that length: a line from (0, 0, 0) along (1, 0, 0) with a
    // length of 5 ends at (5, 0, 0), however long it was drawn. Other curves keep their length.
    if (line && family &&
        !family->getDefaultParams()->getParam(family->getDocument(), FAMILY_LINE_LENGTH_PARAM, &length, nullptr))
        line->dragEnds(line->getEnd(0), line->getEnd(0) + length.getDbl() * line->getDirection());
    curve->setDisplayCode(DisplayCode::Hidden);
    return addCurveToFamSym(args, *curve, FamElemVisibility(true), nullptr);
}

// Lines of a sketch are shown as the form made from it, reference lines as the planes along them.
Err CurveElemFamilyHelper::generateModelGNodes4FamSym(FamSymRegenArgs* args) {
    // Set before the first return, so that it holds for each outcome below.
    args->m_visProcessed = true;
    if (!isUserCreated())
        return Err_NotApplicable;
    const bool isStrong = m_curve->getReferenceType() == ReferenceLineStrength::Strong;
    if (m_curve->isReferenceLine()) {
        for (int tag : kPlaneTags) {
            Plane plane;
            // This fails for a curved reference line or one without a sketch plane, which then
            // adds no planes but may still add its hidden curve below.
            if (m_curve->getPlaneFromGeomRef(GeomRef(m_curve->getId(), tag), &plane, nullptr) == Err_Success)
                addRefPlaneToFamSym(args, plane,
                                    isStrong ? FamilyPredefRef::StrongReference : FamilyPredefRef::WeakReference, true,
                                    tag);
        }
        if (!args->m_dummyCurveRefs.count(m_curve->getId()))
            return Err_Success;
        return addLineOfComponents(args, getFamilyOf(m_curve));
    }
    const FamilyBase* family = getFamilyOf(m_curve);
    // The curve is recorded for the profile in addition to being drawn below, not instead of it.
    if (family && family->isProfile() && m_curve->getCurveElementType() != CurveElem::Type::Detail)
        addProfileCurveToFamSym(args, *m_curve->getCurve());
    XYZ normal;
    if (isStrong && !args->m_invisible) {
        args->m_strongRefTags.push_back(args->m_memberIdx);
        const auto* line = asKindOf<GLine>(m_curve->getCurve());
        // The direction lies in the sketch plane at right angles to the line. For a line along (1,
        // 0, 0) in a plane with the normal (0, 0, 1), the cross product is (0, 1, 0). Curves that
        // aren't straight have no such direction and get just the tag.
        if (line && m_curve->getPlaneNorm(&normal) == Err_Success)
            args->m_dirFlags.push_back(
                GTagDirFlagsPair(args->m_memberIdx, DirFlags(vecCross(normal, line->getDirection()))));
    }
    const bool isModel = m_curve->getCurveElementType() == CurveElem::Type::Model;
    // A model line is drawn without a normal, so it doesn't need a sketch plane. Other lines are
    // left out if they have none, and the symbol is still generated without an error.
    if (!args->m_invisible && (isModel || m_curve->getPlaneNorm(&normal) == Err_Success))
        return addCurveToFamSym(args, *m_curve->getCurve(), getFamElemVisibility(), isModel ? nullptr : &normal);
    return Err_Success;
}

// Keeps an independent line in the plane in which it was drawn.
class CurveFollowsPlaneStep : public RegenStep {
public:
    // The step that follows points uses the same atom. The two don't meet on a curve created
    // through points, because that has no sketch plane of its own and getDetermRegenSteps then
    // doesn't add this one.
    explicit CurveFollowsPlaneStep(ElementId curve) : RegenStep(AtomType::CurveSketchPlane, curve) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* curve = doc->getElementAs<CurveElem>(getElementId());
        if (!curve || curve->getSketchAnyId().isValid())  // a newly drawn curve follows its sketch
            return Err_Success;
        // Naming the plane's atom as a parent makes this step wait until the plane has its new
        // frame.
        if (parents)
            parents->push_back(SketchPlane::atom_(curve->getSketchPlaneId()));
        else
            curve->followPlane();
        return Err_Success;
    }
};
}  // namespace

void CurveElemData::addCurveElemDataDeletionParents(kvo::Set<ElementId>* parents) const {
    parents->insert(m_parentIds.begin(), m_parentIds.end());
}

CurveElem::CurveElem() : m_oDriver(new CurveDriver) { m_oDriver->setElement_(this); }

CurveElem::CurveElem(ADocument* doc, Owner<GCurve> curve, ElementId sketchPlane, Type::Enum type)
    : Element(doc), m_oDriver(new CurveDriver), m_sketchPlaneId(sketchPlane), m_type(type) {
    setCategoryId(OST_Lines);
    m_oDriver->setElement_(this);
    m_oDriver->setCurve(this, std::move(curve), false, false);
    // Recorded at creation, because followPlane measures the plane's motion from this frame.
    if (const SketchPlane* plane = getSketchPlane())
        m_planeFrame = plane->getFrame();
}

CurveElem::~CurveElem() = default;

CurveElem* CurveElem::create(ADocument* doc, Owner<GCurve> curve, ElementId sketchPlane, Type::Enum type) {
    const auto* plane = doc->getElementAs<SketchPlane>(sketchPlane);
    if (!curve || !plane || curve->isTooShort())
        return nullptr;
    // Both ends must be valid points within 1e-6 of the plane, measured along its normal. In a
    // plane through (0, 0, 0) with the normal (0, 0, 1), an end at (3, 4, 0.00001) is refused. The
    // curve between the ends isn't tested, so callers have to pass arcs that lie in the plane.
    for (int end = 0; end < 2; ++end)
        if (!DoubleValidation::isPoint_(curve->getEnd(end)) ||
            std::abs(vecDot(curve->getEnd(end) - plane->getOrigin(), plane->getZVector())) > 1e-6)
            return nullptr;
    auto* element = new CurveElem(doc, std::move(curve), sketchPlane, type);
    doc->addElement(element);
    return element;
}

// ---- The curve ------------------------------------------------------------------------------------------------------

const GCurve* CurveElem::getCurve() const { return m_oDriver->getCurve(); }
const CurveDriver* CurveElem::getCurveDriver() const { return m_oDriver.get(); }
// preTouch comes before the driver is handed out, because the caller then changes it without
// passing through this element again.
CurveDriver* CurveElem::getCurveDriverForWrite() {
    preTouch();
    return m_oDriver.get();
}

// Sets the curve even if `atoms` is given, unlike the move methods, which then only list. Here it
// receives what the driver has touched, collected in a set first so that no atom is added twice by
// one call.
Err CurveElem::setCurve(Owner<GCurve> curve, Arr<Atom>* atoms) {
    Err err = Err_Success;
    kvo::Set<Atom> touched;
    m_oDriver->setCurve(this, std::move(curve), true, true, &err, &touched);
    if (atoms)
        for (const Atom& atom : touched)
            atoms->push_back(atom);
    return err;
}

void CurveElem::placeBySketch(Owner<GCurve> curve) {
    preTouch();
    m_oDriver->setCurve(this, std::move(curve), false, false);
}

// Moves the curve by what the plane has moved since `m_planeFrame` was recorded. The new frame is
// recorded along with it, so a second call finds equal frames and does nothing.
void CurveElem::followPlane() {
    const SketchPlane* plane = getSketchPlane();
    if (!plane || plane->getFrame().isEqual(m_planeFrame, kVecTolerance))
        return;
    // Takes the curve out of the old frame and into the new one. If the origin went from (0, 0, 0)
    // to (0, 0, 3) with the same axes, an end at (1, 2, 0) goes to (1, 2, 3).
    const Trf motion = plane->getFrame() * m_planeFrame.invert();
    preTouch();
    m_planeFrame = plane->getFrame();
    Owner<GCurve> moved = getCurve()->copy();
    moved->transform(motion);
    setCurve(std::move(moved));
}

void CurveElem::setJoinKey(int key) {
    preTouch();
    m_joinKey = key;
    m_flags |= Flag::Keyed;
}

// Replaces all flags at once. A caller that doesn't include Flag::Keyed clears the mark that
// setJoinKey has set.
void CurveElem::setFlags(int flags) {
    preTouch();
    m_flags = flags;
}

void CurveElem::setAllowRotate(bool allow) {
    preTouch();
    m_data.m_allowRotate = allow;
}

// ---- Sketches -------------------------------------------------------------------------------------------------------

ElementId CurveElem::getSketchAnyId() const { return SketchMembership::getSketchIdOf(this); }
Sketch* CurveElem::getSketchAny() const {
    return getDocument() ? getDocument()->getElementAs<Sketch>(getSketchAnyId()) : nullptr;
}
VarSketch* CurveElem::getSketchSolver() const { return asKindOf<VarSketch>(getSketchAny()); }

// While a sketch owns the line, the sketch's plane counts and the line's own id is ignored.
ElementId CurveElem::getSketchPlaneId() const {
    const Sketch* sketch = getSketchAny();
    return sketch ? sketch->getSketchPlaneId() : m_sketchPlaneId;
}
SketchPlane* CurveElem::getSketchPlane() const {
    return getDocument() ? getDocument()->getElementAs<SketchPlane>(getSketchPlaneId()) : nullptr;
}

Err CurveElem::getPlaneNorm(XYZ* normal) const {
    const SketchPlane* plane = getSketchPlane();
    // `normal` isn't written on failure, so callers have to test the result before they use it.
    if (!plane)
        return Err_Failure;
    *normal = plane->getZVector();
    return Err_Success;
}

// ---- Tangency and additional data --------------------------------------------------------------------------------

void CurveElem::setReferenceType(ReferenceLineStrength::Enum strength) {
    preTouch();
    m_strength = strength;
}

bool CurveElem::hasTangentLocks(int end) const { return m_tangentLocks.count(end) != 0; }

// An end has at most one lock: a second call for the same end replaces the neighbour. The lock is
// stored on this curve alone, and the neighbour isn't changed.
void CurveElem::lockTangentJoin(int end, ElementId neighbor) {
    preTouch();
    m_tangentLocks[end] = neighbor;
    makeFamilyParametric(this);
}

// The early return keeps a line without locks, and its family, from being touched for nothing.
// Otherwise the family is told, because lockTangentJoin had made it parametric.
void CurveElem::unlockTangentJoins_() {
    if (m_tangentLocks.empty())
        return;
    preTouch();
    m_tangentLocks.clear();
    if (const FamilyBase* family = getFamilyOf(this))
        family->markAtomTouched(AtomType::FamilyParametricity);
}

void CurveElem::setUserData(Owner<UserElemCurveData> data) {
    preTouch();
    m_oUserData = std::move(data);
}

void CurveElem::setNoDimsAndRemoteSnapping(bool value) {
    preTouch();
    m_noDims = value;
}

void CurveElem::setUseOffsetPos(bool value) {
    preTouch();
    m_useOffsetPos = value;
}

// ---- Moving ---------------------------------------------------------------------------------------------------------

Err CurveElem::transformCurve(const Trf& trf, Arr<Atom>* atoms) {
    // Points come first. The curve is rebuilt from them, so a change made to the curve alone would
    // be lost the next time it follows them.
    if (const auto* points = getCells().getUniqueCell<CurveByPointsData>())
        return points->transformPoints(trf, -1, atoms);
    // Only lists what a move would affect. This has to stay ahead of followPlane, which changes
    // the element.
    if (atoms) {
        atoms->push_back(Atom(AtomType::Curve, getId()));
        atoms->push_back(Atom(AtomType::CurveEnd, getId(), 0));
        atoms->push_back(Atom(AtomType::CurveEnd, getId(), 1));
        return Err_Success;
    }
    // The plane may have moved before the regeneration step has run. Without catching up first,
    // the transform would start from the old position, and transformWithPlane would overwrite the
    // recorded frame and so lose the plane's motion.
    if (!getSketchAnyId().isValid())
        followPlane();
    Trf inPlane = trf;
    const SketchPlane* plane = getSketchPlane();
    if (plane && !plane->isKeptInPlaceBy(trf)) {
        if (!getSketchAnyId().isValid())
            return transformWithPlane(trf, *plane);
        if (!trf.isTranslation())
            return Err_InvalidInput;  // lines of a sketch must stay in its plane
        // Takes the part along the normal out of the translation. With the normal (0, 0, 1), a
        // move by (2, 3, 5) has a part of 5 along it and becomes (2, 3, 0), so the line slides
        // within the plane instead of being refused.
        inPlane.setOrigin(trf.getOrigin() - vecDot(trf.getOrigin(), plane->getZVector()) * plane->getZVector());
    }
    Owner<GCurve> moved = getCurve()->copy();
    moved->transform(inPlane);
    // Just a translation in a sketch with a solver goes on below. Independent lines and lines that
    // are turned within their plane are set as a whole.
    if (!getSketchSolver() || !inPlane.isTranslation())
        return setCurve(std::move(moved));
    // Only the curve is touched, not its ends: the sketch finds these, because its other lines stay where they are.
    const Err err = m_oDriver->setCurve(this, std::move(moved), true, false);
    if (err == Err_Success)
        markAtomTouched(AtomType::Curve);
    return err;
}

// A line that is moved out of its plane gets a free one.
Err CurveElem::transformWithPlane(const Trf& trf, const SketchPlane& plane) {
    Owner<GCurve> moved = getCurve()->copy();
    moved->transform(trf);
    // The curve is set before anything else, so that on an error the line keeps its plane and its
    // recorded frame.
    if (const Err err = setCurve(std::move(moved)))
        return err;
    const Trf turned = trf * plane.getFrame();
    // Y is computed anew as Z × X, which keeps the frame right-handed even if the transform
    // mirrors. Mirroring x turns the axes (1, 0, 0), (0, 1, 0), (0, 0, 1) into (-1, 0, 0), (0, 1,
    // 0), (0, 0, 1), which are left-handed; Z × X gives (0, -1, 0) for Y instead.
    m_planeFrame = Trf(turned.getX(), vecCross(turned.getZ(), turned.getX()), turned.getZ(), turned.getOrigin());
    // The new plane has the very frame that was just recorded, so followPlane finds no motion and
    // doesn't move the curve a second time. The old plane isn't changed, as other elements may lie
    // in it.
    m_sketchPlaneId = getDocument()->addElement(
        new SketchPlane(getDocument(), Owner<PlaneRef>(new DummyPlaneRef(m_planeFrame)), ElementId()));
    return Err_Success;
}

Err CurveElem::move(const double* vector, Arr<Atom>* atoms) { return transformCurve(Trf::translation(vector), atoms); }

Err CurveElem::movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) {
    int end = -1;
    // A pick on anything but an end moves the whole curve. Otherwise, `end` is 0 or 1 from here
    // on.
    if (!m_oDriver->isEndPick(this, pick, &end))
        return move(vector, atoms);
    // Moves just the point at this end; the line follows it in regeneration.
    if (const auto* points = getCells().getUniqueCell<CurveByPointsData>())
        return points->transformPoints(Trf::translation(vector), end, atoms);
    if (atoms) {
        atoms->push_back(Atom(AtomType::Curve, getId()));
        atoms->push_back(Atom(AtomType::CurveEnd, getId(), end));
        return Err_Success;
    }
    Err err = Err_Success;
    XYZ ends[2] = {getCurve()->getEnd(0), getCurve()->getEnd(1)}, normal;
    ends[end] += XYZ(vector);
    // A straight line needs no normal, so it isn't asked for. For other curves, an error from
    // getPlaneNorm means that there is no plane to rebuild them in, and the driver sets the end
    // instead. With a normal, the curve is fitted to both ends, one of which is still at its old
    // place.
    if (asKindOf<GLine>(getCurve()) || getPlaneNorm(&normal))
        err = m_oDriver->setLineEnd(this, end, ends[end], false);
    else
        err = setCurve(moveCurveToEnds(getCurve(), ends, normal));
    // Marks the same atoms as the listing above names for this move, and none if the curve
    // couldn't be set.
    if (err == Err_Success) {
        markAtomTouched(AtomType::Curve);
        markAtomTouched(AtomType::CurveEnd, end);
    }
    return err;
}

// Both overloads share the one helper in `m_oMoveHelper`.
MoveHelper* CurveElem::getMoveHelper() { return makeOnce<CurveElemMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* CurveElem::getMoveHelper() const { return const_cast<CurveElem*>(this)->getMoveHelper(); }

// ---- The planes of a reference line ------------------------------------------------------------------------------

Owner<Pick> getPickToReferenceLineFaceAlongCurve(const CurveElem* curve, int plane) {
    // `plane` is an index and not a tag: 0 stands for tag 1, the plane perpendicular to the sketch
    // plane, and 1 for tag 2, the sketch plane itself.
    if (!curve || !curve->isReferenceLine() || plane < 0 || plane > 1)
        return Owner<Pick>();
    Owner<Pick> pick(new Pick);
    curve->convertGeomRefToPick(GeomRef(curve->getId(), kPlaneTags[plane]), pick.get());
    return pick;
}

Err CurveElem::getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const {
    const auto* line = asKindOf<GLine>(getCurve());
    const bool square = ref.getGeomTag() == kPlaneTags[0], flat = ref.getGeomTag() == kPlaneTags[1];
    XYZ up;
    if (!isReferenceLine() || !line || !(square || flat) || getPlaneNorm(&up) != Err_Success)
        return Err_Failure;
    // The tests above also run when only parents are wanted, so a reference without a plane fails
    // then too instead of naming parents. The plane isn't computed in this case.
    if (parents) {
        Ref::addRefAtoms(ref, parents, getDocument());
        return Err_Success;
    }
    const XYZ along = line->getDirection();
    // Both planes contain the line and have their origin at its start. For a line along (1, 0, 0)
    // and `up` (0, 0, 1), the perpendicular plane has the normal (0, -1, 0), and the flat one has
    // (0, 1, 0) as its second axis and `up` as its normal. With a null `plane`, the call just
    // tells whether the reference has one.
    if (plane && square)
        *plane = Plane(along, up, vecCross(along, up), line->getEnd(0));
    else if (plane)
        *plane = Plane(along, vecCross(up, along), up, line->getEnd(0));
    return Err_Success;
}

Err CurveElem::getUnderlyingRefPlane(const SegInPlaneRef& ref, const double*, const Plane*, Plane* plane,
                                     Arr<Atom>* parents) const {
    return getPlaneFromGeomRef(*ref.getDefiningGeomRef(), plane, parents);
}

// ---- Element --------------------------------------------------------------------------------------------------------

FamilyHelper* CurveElem::getFamilyHelper() { return makeOnce<CurveElemFamilyHelper>(m_oFamilyHelper, this); }
const FamilyHelper* CurveElem::getFamilyHelper() const { return const_cast<CurveElem*>(this)->getFamilyHelper(); }

void CurveElem::getAllAtoms(Arr<Atom>* atoms) const {
    m_oDriver->getAllAtoms(this, atoms);
    atoms->push_back(Atom(AtomType::CurveElemEnds, getId()));
    Element::getAllAtoms(atoms);
}

void CurveElem::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    // Left out for lines of a sketch, which would otherwise be placed both by the sketch and by
    // their own plane, and for lines without a plane to follow.
    if (!getSketchAnyId().isValid() && m_sketchPlaneId.isValid())
        steps->push_back(new CurveFollowsPlaneStep(getId()));
    for (int end = 0; !getSketchAnyId().isValid() && end < 2; ++end)  // sketches keep their corners joined themselves
        if (Arr<ElementId> neighbors; m_oDriver->isEndDetermByNbrs(this, end, &neighbors))
            steps->push_back(new CurveEndParamByIntStep(getId(), end, neighbors));
    m_oDriver->getDetermRegenSteps(this, steps);
    Element::getDetermRegenSteps(steps);
}

void CurveElem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                   DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // The same precedence as in getSketchPlaneId: a line of a sketch names the sketch and not its
    // own plane id.
    if (getSketchAnyId().isValid())
        parents->insert(getSketchAnyId());
    else if (m_sketchPlaneId.isValid())
        parents->insert(m_sketchPlaneId);
    m_data.addCurveElemDataDeletionParents(parents);
    m_oDriver->addDeletionParents(this, args, parents, dependencies, referenced);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void CurveElem::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                  ADocument* doc) {
    m_oDriver->updateForDeletion(this, args, isDeleted, doc);
    // The loop runs over a copy, because erasing from the map itself would invalidate the iterator
    // at the current entry.
    const kvo::Map<int, ElementId> locks = m_tangentLocks;
    for (const auto& [end, neighbor] : locks)
        if (isDeleted(neighbor)) {
            // Called only when a lock is dropped, so that deleting unrelated elements doesn't
            // touch the line here.
            preTouch();
            m_tangentLocks.erase(end);
        }
    Element::updateForDeletion(args, isDeleted, doc);
}

void CurveElem::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                const kvo::Set<ElementId>& copied) const {
    // For a line of a sketch, getSketchPlane would return the sketch's plane, which isn't the
    // line's to bring along.
    if (!getSketchAnyId().isValid())
        addCopiedPlane(getSketchPlane(), copied, children);
    Element::addCopyChildren(args, children, copied);
}
