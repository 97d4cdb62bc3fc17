/*
 * Implements floors, ceilings and roofs whose body is extruded from the outline of a sketch. The
 * host stores the sketch's id and a height above the level; the outline stays in its plane, and
 * createGeometry lifts a copy by that height and extrudes it by the thickness. Moving and copying
 * therefore split a displacement into a part in the sketch plane and a vertical rise, which goes
 * into the height. The queries for inserts and heights calculate with the same sketch, height and
 * thickness, so they must change together with createGeometry. After construction, addTo puts the
 * host into the document and makes it the sketch's user.
 */
#include "Wallix/SketchedHost.h"

#include "Formex/CurveLoop.h"
#include "Formex/FaceTools.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Forms/ExtrusionHelper.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Kernova/Sketches/SketchUser.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Millimetres.h"
#include "Ostrel/Validation.h"
#include "Pictal/GLine.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/PatternHelper.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "Wallix/HostBodyGStep.h"
#include "Wallix/HostObjAttr.h"

#include <algorithm>
#include <cmath>

A_CLASS_DEF(SketchedHost, HostObj, A_ABSTRACT)
A_FIELDS(SketchedHost, 1, A_F(m_sketchId), A_F(m_heightAboveLevel))
A_CLASS_DEF(CeilingAndFloor, SketchedHost, A_ABSTRACT)
A_FIELDS(CeilingAndFloor, 1)
A_CLASS_DEF(Floor, CeilingAndFloor, A_CREATE)
A_FIELDS(Floor, 1, A_F(m_isStructural))
A_CLASS_DEF(Ceiling, CeilingAndFloor, A_CREATE)
A_FIELDS(Ceiling, 1)
A_RECORD_DEF(SurfacePattern)
A_FIELDS(SurfacePattern, 1, A_F(m_patternId), A_F(m_origin), A_F(m_angle), A_F(m_spacings))
A_CLASS_DEF(CeilingType, HostObjAttr, A_CREATE)
A_FIELDS(CeilingType, 1, A_F(m_pattern))
A_CLASS_DEF(RoofBase, SketchedHost, A_ABSTRACT)
A_FIELDS(RoofBase, 1)
A_CLASS_DEF(Roof, RoofBase, A_CREATE)
A_FIELDS(Roof, 1)

namespace {

class SketchedHostSketchHelper : public SketchHelper {
public:
    using SketchHelper::SketchHelper;
    Sketch* getSketch() const override { return static_cast<const SketchedHost*>(getElement())->getSketch(); }
};

class SketchedHostExtrusionHelper : public ExtrusionHelper {
public:
    explicit SketchedHostExtrusionHelper(const SketchedHost* host) : m_host(host) {}
    Sketch* getSketch() const override { return m_host->getSketch(); }
    // From the lower to the upper side.
    double getEndParam(int end) const override {
        // Read back from the finished face, so it includes the height above the level. For a level
        // outline with its normal upwards, a height of 1.0 and a thickness of 0.3 above it, the
        // ends are 1.0 and 1.3. Without a face or an outline the result is 0.0.
        const Face* face = getEndFace(end);
        const Sketch* sketch = getSketch();
        XYZ point;
        if (!face || !sketch || sketch->getCurveLoops().empty() || face->evaluateAtCenterOfEnvelope(&point))
            return 0.0;
        return vecDot(point - sketch->getCurveLoops()[0]->getCurve(0)->getEnd(0), sketch->getResultNorm());
    }
    const Face* getEndFace(int end) const override {
        // End 0 is the lower cap and end 1 the upper one, because createGeometry extrudes upwards.
        // Null if there is no step with a body.
        const GeomStep* step = m_host->getGeomSteps().findGStep(m_host->getGeomSteps().firstBRepGStep());
        return step ? asKindOf<Face>(
                          m_host->getGeometryFromId(step->getFaceId(FaceHist(FaceHistoryKind::SweepCap, end))))
                    : nullptr;
    }
    // The caller owns the returned plane, which is a copy. Null if the sketch has no sketch plane.
    Owner<Surface> getSketchSurface() const override {
        const SketchPlane* sketchPlane = getSketch() ? getSketch()->getSketchPlane() : nullptr;
        Owner<Plane> plane(sketchPlane ? new Plane : nullptr);
        if (plane)
            sketchPlane->getPlane(plane.get());
        return Owner<Surface>(plane.release());
    }

private:
    const SketchedHost* m_host;
};

// The z of the result isn't negative, whichever way the outline runs. It may still be about zero
// for a vertical plane, so move and getHeightOfSide check it before they divide by it.
XYZ getUpwards(const Sketch& sketch) {
    // A sketch that was just drawn has no result yet.
    const XYZ normal = vecIsNull(sketch.getResultNorm()) ? sketch.getNorm() : sketch.getResultNorm();
    return normal.z < 0.0 ? -normal : normal;
}

}  // namespace

SketchedHost::SketchedHost() = default;
// The sketch must not be null; canCreate checks this. The step that makes the body is added here,
// not in the default constructor.
SketchedHost::SketchedHost(ADocument* doc, ElementId typeId, ElementId categoryId, Sketch* sketch)
    : HostObj(doc, typeId), m_sketchId(sketch->getId()) {
    setCategoryId(categoryId);
    const SketchPlane* plane = sketch->getSketchPlane();
    setAssocLevelId_Internal(plane ? plane->getAssocLevelId() : ElementId());  // a host drawn on a level belongs to it
    getGeomStepsForWrite().addGStep(new HostBodyGStep(this));
}
SketchedHost::~SketchedHost() = default;

Floor::Floor(ADocument* doc, ElementId typeId, Sketch* sketch) : CeilingAndFloor(doc, typeId, OST_Floors, sketch) {}
Ceiling::Ceiling(ADocument* doc, ElementId typeId, Sketch* sketch)
    : CeilingAndFloor(doc, typeId, OST_Ceilings, sketch) {}
Roof::Roof(ADocument* doc, ElementId typeId, Sketch* sketch) : RoofBase(doc, typeId, OST_Roofs, sketch) {}

// A sketch belongs to one host, so one that is already used is refused.
bool SketchedHost::canCreate(const ADocument* doc, ElementId typeId, const Sketch* sketch) {
    return sketch && !sketch->isUsed() && doc->getElementAs<HostObjAttr>(typeId);
}

// A slab drawn while an in-place component is being edited belongs to the building. Its outline gets its own plane,
// which isn't shared with the component.
static void leaveOpenFamily(ADocument* doc, Sketch* sketch) {
    FamilyBase* open = doc->getOwnerFamilyBase();
    const SketchPlane* plane = sketch->getSketchPlane();
    // This comes before the ids are collected, so that they include what the sketch depends on
    // after the change. A sketch on something other than a level keeps its plane.
    if (const auto* level = plane ? asKindOf<Level>(plane->getRefElem_()) : nullptr)
        putSketchOnLevel(sketch, *level, plane->getFrame());
    // The elements that would be copied with the sketch leave the component too. Those that aren't
    // in it are skipped.
    for (const ElementId id : withCopyChildren(*doc, {sketch->getId()}))
        if (open->containsElementId(id))
            open->releaseIntoHostADoc(id);
}

// The host is added before the sketch records its id as the user. The sketch leaves the open
// component only if the host isn't in a family, so the two aren't separated.
SketchedHost* SketchedHost::addTo(ADocument* doc, SketchedHost* host, Sketch* sketch) {
    doc->addElement(host);
    sketch->setUser(host->getId());
    if (sketch->isInAFamily() && !host->isInAFamily())
        leaveOpenFamily(doc, sketch);
    return host;
}

// Also null for a host that isn't in a document, so callers must check.
Sketch* SketchedHost::getSketch() const {
    return getDocument() ? getDocument()->getElementAs<Sketch>(m_sketchId) : nullptr;
}

// ---- Shape --------------------------------------------------------------------------------------------------------

bool SketchedHost::getHeightAboveLevel(double* height) const {
    *height = m_heightAboveLevel;
    return true;
}

// An invalid or equal height returns before anything is touched. preTouch must come before the new
// value is stored.
Err SketchedHost::setHeightAboveLevel(double height) {
    if (!DoubleValidation::isLength_(height))
        return Err_InvalidInput;
    if (height == m_heightAboveLevel)
        return Err_Success;
    // This object lives until the method returns, so it spans the touch and the change.
    const auto call = EarlierCalls::Whole::forNewHeight(getDocument(), getId());
    preTouch();
    m_heightAboveLevel = height;
    markAtomTouched(AtomType::TypeInUse);
    return Err_Success;
}

// The sketch takes the part of the vector in its own plane and the height the vertical rest. With
// `atoms`, the height stays and the host's own atom is added to the list instead.
Err SketchedHost::move(const double* vector, Arr<Atom>* atoms) {
    Sketch* sketch = getSketch();
    if (isPlaceholder() && (!sketch || !sketch->getSketchPlane()))  // they are in another document
        return atoms ? Err_Success : setHeightAboveLevel(m_heightAboveLevel + vector[2]);
    const XYZ up = sketch ? getUpwards(*sketch) : XYZ();
    // Without a sketch `up` is zero, so this also covers the use of `sketch` below. A vertical
    // plane fails, because the rise can't be calculated for it.
    if (up.z <= kVecTolerance)
        return Err_Failure;
    // Chosen so that the remaining vector is perpendicular to `up`. For a level outline it is the
    // vector's z. With `up` (0, -0.6, 0.8) and the vector (0, 1, 0) the rise is -0.75, and the
    // sketch moves by (0, 1, 0.75), along its slope.
    const double rise = vecDot(XYZ(vector), up) / up.z;
    const Trf inPlane = Trf::translation(XYZ(vector) - XYZ(0.0, 0.0, rise));
    if (const Err err = sketch->transformSketch(inPlane, atoms))
        return err;
    if (atoms) {
        atoms->push_back(Atom(AtomType::TypeInUse, getId()));
        return Err_Success;
    }
    return setHeightAboveLevel(m_heightAboveLevel + rise);
}

// Copies the curves of this sketch to the plane of the other one. Fails, without a change, if the other sketch has a
// different number of curves or its plane isn't parallel.
static bool copyOutline(const Sketch& from, Sketch* to, double* rise) {
    Plane plane, otherPlane;
    if (!from.getSketchPlane() || !to->getSketchPlane() || from.getNumCurveElems() != to->getNumCurveElems())
        return false;
    from.getSketchPlane()->getPlane(&plane);
    to->getSketchPlane()->getPlane(&otherPlane);
    // The rise is the vertical distance from the other plane up to this one, which doesn't exist
    // for vertical planes. With level planes at z = 3 and z = 0 it is 3: the curves are lowered by
    // 3, and makeOtherLikeMe adds 3 to the height, so both bodies are in the same place.
    if (!vecsAreParallel(plane.getNorm(), otherPlane.getNorm()) || std::fabs(plane.getNorm().z) <= kVecTolerance)
        return false;
    *rise = vecDot(plane.getOrigin() - otherPlane.getOrigin(), plane.getNorm()) / plane.getNorm().z;
    for (int i = 0; i < from.getNumCurveElems(); ++i) {
        const CurveElem* source = from.getCurveElem(i);
        CurveElem* target = to->getCurveElem(i);
        if (!source || !target)
            return false;
        Owner<GCurve> curve = source->getCurve()->copy();
        curve->move({0.0, 0.0, -*rise});
        // Equal ends are enough only for curves of type 1. Others may differ between their ends,
        // so they are always set.
        const bool isSame = vecAlmostEqual(curve->getEnd(0), target->getCurve()->getEnd(0)) &&
                            vecAlmostEqual(curve->getEnd(1), target->getCurve()->getEnd(1)) &&
                            curve->curveType() == 1 && target->getCurve()->curveType() == 1;
        if (!isSame && target->getCurveDriverForWrite()->setCurve(target, std::move(curve), true, true) != Err_Success)
            return false;
    }
    // The frame is lowered like the curves, so places counted from it keep their position relative
    // to the outline.
    to->countPlacesFrom(Trf::translation({0.0, 0.0, -*rise}) * from.getPlaceFrame());
    return true;
}

bool SketchedHost::makeOtherLikeMe(HostObj* other) const {
    const EarlierCalls::Whole call(other->getDocument());
    double rise = 0.0;
    // The cast below needs exactly the same class, and subclasses such as ProfileRoof rely on this
    // check as well.
    if (other->getRuntimeClass() != getRuntimeClass())
        return false;
    auto* host = static_cast<SketchedHost*>(other);
    // The order matters: copyOutline calculates the rise that the last call adds to the height.
    // The first failure ends the chain.
    return getSketch() && host->getSketch() && copyOutline(*getSketch(), host->getSketch(), &rise) &&
           HostObj::makeOtherLikeMe(other) && host->setHeightAboveLevel(m_heightAboveLevel + rise) == Err_Success;
}

// Lifts the sketch's frame to the height of the body. Without a sketch, `frame` keeps its value.
bool SketchedHost::getBodyFrame(Trf* frame) const {
    const Sketch* sketch = getSketch();
    if (sketch)
        *frame = Trf::translation({0.0, 0.0, m_heightAboveLevel}) * sketch->getPlaceFrame();
    return sketch;
}

// createGeometry reads the loops that the sketch calculates, so the body depends on that result
// and not just on the sketch's existence.
void SketchedHost::addBodyParents(Arr<Atom>* parents) const { parents->push_back(Sketch::getResultAtom(m_sketchId)); }

// Always extruded upwards, so that the lower cap comes first.
Err SketchedHost::createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>*) const {
    const Sketch* sketch = getSketch();
    const double thickness = getThickness();
    if (!sketch || sketch->getCurveLoops().empty() || thickness <= 0.0)
        return Err_Failure;
    const Trf toHeight = Trf::translation({0.0, 0.0, m_heightAboveLevel});
    OwnerArr<CurveLoop> outline;
    // Lifts copies, because the sketch itself must stay in its plane.
    for (const CurveLoop* loop : sketch->getCurveLoops())
        outline.append(loop->transformLoop(toHeight));
    Owner<Geometry> body(new Geometry);
    body->setGenerator(generator);
    // If the height refers to the top, a slab 0.3 thick extends from -0.3 to 0.0, otherwise from
    // 0.0 to 0.3. getHeightOfSide repeats this rule and must agree with it.
    const double bottom = hasHeightAtTop() ? -thickness : 0.0;
    if (const Err err = extrudeLoops(body.get(), outline, getUpwards(*sketch), bottom, bottom + thickness))
        return err;
    *solid = std::move(body);
    return Err_Success;
}

// Projects vertically to the side on which inserts are placed, even where that has a hole.
Err SketchedHost::projectInsertPosition(const XYZ& position, XYZOut point, XYZOut normal,
                                        const Arr<XYZ>* testPoints) const {
    double height = 0.0;
    // The body's face is needed only for test points, which must all be over it. getHeightOfSide
    // fails without a sketch, so the normal below can rely on one.
    if ((testPoints && getFaceIdForInsert(0, &position, nullptr, testPoints) < 0) ||
        !getHeightOfSide(position, holdsInsertsAtUnderside() ? 0.0 : getThickness(), &height))
        return Err_Failure;
    if (point)
        point = XYZ(position.x, position.y, height);
    if (normal)
        normal = (takesInsertsFromBelow() ? -1.0 : 1.0) * getUpwards(*getSketch());
    return Err_Success;
}

bool SketchedHost::getTopAt(const XYZ& place, double* height) const {
    return getHeightOfSide(place, getThickness(), height);
}

// `above` counts from the lower side: 0.0 is the underside and the thickness is the top.
bool SketchedHost::getHeightOfSide(const XYZ& place, double above, double* height) const {
    const Sketch* sketch = getSketch();
    const XYZ up = sketch ? getUpwards(*sketch) : XYZ();
    if (up.z <= kVecTolerance || sketch->getCurveLoops().empty())
        return false;
    const double bottom = hasHeightAtTop() ? -getThickness() : 0.0;
    // A point of the wanted side, still without the height above the level. For a level outline at
    // z = 3 with the height at the bottom, `above` 0.3, a height of 0.5 and a place at z = 1, the
    // result is 1 + 0.5 + 2.3 = 3.8. On a slope, dividing by up.z gives the vertical distance.
    const XYZ onSide = sketch->getCurveLoops()[0]->getCurve(0)->getEnd(0) + (bottom + above) * up;
    *height = place.z + m_heightAboveLevel + vecDot(onSide - place, up) / up.z;
    return true;
}

// Side 0 is the one from which inserts come: the upper cap, or the lower one if the host takes
// them from below. The point isn't used, because each side is a single cap.
int SketchedHost::getFaceIdForInsertImpl(int side, const XYZ*, const Arr<XYZ>* testPoints) const {
    const GeomStep* step = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    if (!step || side < 0 || side > 1)
        return -1;
    const bool isUpper = (side == 0) != takesInsertsFromBelow();
    const int id = step->getFaceId(FaceHist(FaceHistoryKind::SweepCap, isUpper ? 1 : 0));
    const auto* face = testPoints ? asKindOf<Face>(getGeometryFromId(id)) : nullptr;
    // A vertical line through the point must meet the face, so a point over a hole or outside the
    // outline makes the result -1. So does a test point if the face isn't found.
    const auto isOverFace = [face](const XYZ& at) {
        return face && intersectFaceWithLine(*face, GLine::unbounded(at, {0.0, 0.0, 1.0}), nullptr);
    };
    return !testPoints || std::all_of(testPoints->begin(), testPoints->end(), isOverFace) ? id : -1;
}

// ---- Ceilings with a grid -----------------------------------------------------------------------------------------

// A single board, 15 mm thick, until other layers are set.
CeilingType::CeilingType(ADocument* doc) : HostObjAttr(doc) {
    setCategoryId(OST_Ceilings);
    CompoundStructure structure;
    structure.getLayersForWrite().push_back({15 * kMm, ElementId(), true, false});
    setCompoundStructure(structure);
}

// All values are checked before preTouch, so a refused or equal pattern leaves the type untouched.
// The spacings must be valid even if no pattern id is set.
Err CeilingType::setSurfacePattern(const SurfacePattern& pattern) {
    for (double spacing : pattern.m_spacings)
        if (!DoubleValidation::isSize_(spacing))
            return Err_InvalidInput;
    if (!DoubleValidation::isPoint_(pattern.m_origin) || !std::isfinite(pattern.m_angle))
        return Err_InvalidInput;
    if (pattern == m_pattern)
        return Err_Success;
    preTouch();
    m_pattern = pattern;
    markAtomTouched(AtomType::CompoundStructure);
    return Err_Success;
}

// createGeometry looks at the paint of the underside, so the body must also depend on the atoms of
// the pattern helper.
void Ceiling::addBodyParents(Arr<Atom>* parents) const {
    CeilingAndFloor::addBodyParents(parents);
    if (const PatternHelper* patterns = getPatternHelper())
        patterns->addParentAtoms(parents);
}

// The grid is aligned to the ceiling as drawn and moves with it. Paint covers it.
Err Ceiling::createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>* hidden) const {
    const Err err = CeilingAndFloor::createGeometry(generator, solid, hidden);
    const auto* type = asKindOf<CeilingType>(getHostObjAttr());
    if (err || !type || !type->getSurfacePattern().m_patternId.isValid())
        return err;
    const SurfacePattern& pattern = type->getSurfacePattern();
    // The pattern's origin and angle are relative to this frame; an angle of 0 follows its x axis.
    // The direction is mapped as a vector, so the frame's position doesn't affect it.
    const Trf& way = getSketch()->getPlaceFrame();
    const XYZ origin = way.mapPoint(pattern.m_origin),
              direction = way.mapVector({std::cos(pattern.m_angle), std::sin(pattern.m_angle), 0.0});
    // Cap 0 is the underside, because the body is extruded upwards. The face is taken from the new
    // solid, with the tag that the generator gave it.
    Face* face = (*solid)->getFaceWithTag(generator->getFaceId(FaceHist(FaceHistoryKind::SweepCap, 0)));
    const PatternHelper* patterns = getPatternHelper();
    if (face && !(patterns && patterns->getFacePaintMaterial(face->getTag()).isValid()))
        face->getFillingForWrite()->placeFaceHatching(&origin, &direction, 1.0, false, nullptr, pattern.m_patternId, 0,
                                                      false);
    return Err_Success;
}

// ---- Element ------------------------------------------------------------------------------------------------------

const ExtrusionHelper* SketchedHost::getExtrusionHelper() const {
    // Made at the first call and then kept, like the other helpers below.
    return makeOnce<SketchedHostExtrusionHelper>(m_oExtrusionHelper, this);
}

MoveHelper* SketchedHost::getMoveHelper() { return makeOnce<SketchUserMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* SketchedHost::getMoveHelper() const { return const_cast<SketchedHost*>(this)->getMoveHelper(); }

SketchHelper* SketchedHost::getSketchHelper() { return makeOnce<SketchedHostSketchHelper>(m_oSketchHelper, this); }
const SketchHelper* SketchedHost::getSketchHelper() const { return const_cast<SketchedHost*>(this)->getSketchHelper(); }

void SketchedHost::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                   const kvo::Set<ElementId>& copied) const {
    children->insert(m_sketchId);
    // Copies need the plane of the outline. Levels needn't be copied, because another one takes their place.
    const SketchPlane* plane = getSketch() ? getSketch()->getSketchPlane() : nullptr;
    // Only a reference plane is added, and only while no family is open in the document.
    const ElementId carrierId = plane ? plane->getRefElemId_() : ElementId();
    if (!getDocument()->getOwnerFamilyBase() && getDocument()->getElementAs<RefPlane>(carrierId))
        children->insert(carrierId);
    HostObj::addCopyChildren(args, children, copied);
}

// The host depends on its outline and its type, so both are parents when something is deleted.
void SketchedHost::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                      DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    parents->insert(m_sketchId);
    parents->insert(getTypeId());
    HostObj::addDeletionParents(args, parents, dependencies, referenced);
}

// ---- Floors and ceilings -------------------------------------------------------------------------------------------

Atom CeilingAndFloor::getTopOrBottomFacesCreationAtom() const { return Atom(AtomType::HostFacesCreation, getId()); }

// Lists the additional atom for which getDetermRegenSteps adds a step; the two methods must match.
void CeilingAndFloor::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->push_back(getTopOrBottomFacesCreationAtom());
    SketchedHost::getAllAtoms(atoms);
}

// The step does no work. It places the atom for the faces after the creation of the element, so
// that other steps can depend on it. The list takes a plain pointer, so the owner releases the
// step.
void CeilingAndFloor::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    Owner<DoNothingStep> facesMade(new DoNothingStep(AtomType::HostFacesCreation, getId()));
    facesMade->addParent(getCreationAtom());
    steps->push_back(facesMade.release());
    SketchedHost::getDetermRegenSteps(steps);
}

// Only the flag changes: unlike in setHeightAboveLevel, no atom is marked.
void Floor::setStructural(bool structural) {
    if (structural == m_isStructural)
        return;
    preTouch();
    m_isStructural = structural;
}
