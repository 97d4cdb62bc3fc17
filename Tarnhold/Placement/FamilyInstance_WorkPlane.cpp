// The work plane or face that an instance is placed on.
#define A_SOURCE "Elem\\FamInst"
#include "Adaptive/AdaptiveInstParamUtils.h"
#include "Copying/LinkedHostCell.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/VecOps.h"
#include "Pictal/Pick.h"
#include "Placement/PlacementAdjustments.h"
#include "Structure/AnalyticalChoices.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Types/FamilySymbol.h"
#include "Wallix/CutPairGStep.h"

#include <cmath>

namespace {
// Decides whether a family instance stands on a work plane, finds that plane and changes it. The
// instance is tied either to a sketch plane, stored as its free host, or to a face through a
// PointOnFaceDriver; setting one in setWorkPlaneId or setPointOnFaceDriver clears the other. For
// face-based instances, both prefer the face as it was before cuts. Curve-driven instances have a
// separate associated sketch plane. getWorkPlaneRefId and getPlacementGeomRef ask the driver first
// and then turn to the sketch planes. Methods that assign members directly call preTouch
// beforehand.
const DbgWarnSuppressKeyAccess kNoSketchPlane("noSPinWPBinstance");
}

// ---- Whether there is a work plane -----------------------------------------------------------------------------

void FamilyInstance::setWorkPlaneBasedInst(bool workPlaneBased) {
    // A nested instance, which has a valid super-instance id, can't be given the flag, but it can
    // still lose it.
    if (workPlaneBased && m_superInstanceId.isValid()) {
        A_WARN("Refusing to make sub-instance WP-based");
        return;
    }
    if (workPlaneBased == m_workPlaneBased)
        return;
    store(&FamilyInstance::m_workPlaneBased, workPlaneBased);
    // setPointOnFaceDriver wouldn't work here: it refuses instances whose flag is off, and the
    // flag has just been cleared.
    if (!workPlaneBased)
        unsetPointOnFaceDriver();
}

namespace {

// Whether the family is a detail component placed on the work plane of a model family.
bool liesOnPlaneWithin(const FamilyBase& family, const FamilyBase* owner) {
    // The warning below doesn't affect the result, which depends only on the owner from here on.
    // Without an owner, the answer is false.
    if (family.getFamilyCategoryId() != OST_DetailComponents || family.isCurveBased())
        return false;
    if (!family.is2d() || !family.isModel())
        A_WARN_SEVERITY(5, "Expected Detail Family to be 2d model.");
    return owner && !owner->is2d();
}

}  // namespace

// Line-based components get their plane from the line, and adaptive ones are positioned by their points.
static bool standsOnPlane(const FamilyBase& family) {
    return family.isWorkPlaneBased() && !family.isCurveBased() && !family.isAdaptiveComponent(nullptr);
}

// For an instance that doesn't exist yet: only the family is known, so the surrounding family is
// taken from the family's document.
bool FamilyInstance::shouldNextOneBeWorkPlaneBasedInst(const FamilyBase* family) {
    const ADocument* doc = family->getDocument();
    return standsOnPlane(*family) || liesOnPlaneWithin(*family, doc ? doc->getOwnerFamilyBase() : nullptr);
}

bool FamilyInstance::shouldBeWorkPlaneBasedInst() const {
    const FamilySymbol* type = getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        A_WARN("No family");
    // A work-plane-based family is settled here; only the others go on to the test for detail
    // components. Without a family, the answer is false.
    if (!family || family->isWorkPlaneBased())
        return family && standsOnPlane(*family);
    const ADocument* doc = getDocument();
    // An instance that is already in the document looks up the owner through its own family id; a
    // new or transient one uses the family that owns the document.
    const bool isAdded = getId().isValid() && !isTransient();
    return liesOnPlaneWithin(*family,
                             isAdded ? doc->getElementAs<FamilyBase>(getFamilyId()) : doc->getOwnerFamilyBase());
}

// Upright instances can't be flipped: they would end up below the plane.
bool FamilyInstance::canFlipWorkPlane() const {
    if (m_workPlaneBased)
        return !isVerticalInstance(this);
    const FamilySymbol* type = getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        A_WARN("No family");
    return family && family->isCurveBased() && !family->is2d();
}

// setWorkPlaneId and setPointOnFaceDriver look for the uncut face only if this is true.
bool FamilyInstance::isFaceBasedInst() const {
    const Family* family = m_workPlaneBased ? getFamInstFamily() : nullptr;
    return family && family->hasGenericHost();
}

FaceBasedHostNormal::Enum FamilyInstance::getFaceBasedHostNormalInst() const {
    const FamilySymbol* type = getComputedSymbol();
    return type ? type->getFaceBasedHostNormal() : FaceBasedHostNormal::Default;
}

void FamilyInstance::getPlacementNormal(XYZOut normal) const {
    if (!m_workPlaneBased) {
        getZAxis(normal);
        return;
    }
    Trf workPlane;
    getWorkPlaneTrf(workPlane);
    normal = workPlane.getZ();
}

// ---- Finding the plane -----------------------------------------------------------------------------------------

ElementId FamilyInstance::getSketchPlaneIdAny() const {
    const ADocument* doc = getDocument();
    const ElementId hostId = getFreeFamilyHostId();
    // Listed in order of preference. The free host can be something other than a sketch plane, so
    // its id counts only if it resolves to one.
    const ElementId candidates[] = {doc && doc->getElementAs<SketchPlane>(hostId) ? hostId : ElementId(),
                                    m_assocSketchPlaneId, AdaptiveInstParamUtils::getSketchPlaneId(this)};
    ElementId found;
    // Goes on after the first hit so that a second valid id is reported; the first one still wins.
    for (ElementId id : candidates) {
        if (id.isValid() && found.isValid())
            A_WARN("Multiple sketch planes detected for family instance.");
        if (!found.isValid())
            found = id;
    }
    return found;
}

// Returns the element behind the plane, such as the owner of the face or what the sketch plane
// refers to, and not the sketch plane itself. The id is invalid if there is none.
ElementId FamilyInstance::getWorkPlaneRefId(bool* isLevel) const {
    // Set first so that every early return leaves a defined value. An instance on a face therefore
    // reports false.
    if (isLevel)
        *isLevel = false;
    if (!m_workPlaneBased && !adaptiveInstBehavesLikeWPB(this))
        return A_WARNED(ElementId(), "Not workplane-based");
    if (m_oPOFDriver)
        return m_oPOFDriver->getGeomRef().getElementId();
    const ElementId planeId = getSketchPlaneIdAny();
    if (!planeId.isValid()) {
        // Transient instances, and adaptive ones that only behave as if work-plane-based, may lack
        // a plane without a warning.
        if (m_workPlaneBased && !isTransient())
            dbgWarn(__LINE__, A_SOURCE, "No sketch plane id in WPB instance", "", "", 8, kNoSketchPlane.getKey());
        return ElementId();
    }
    const SketchPlane* plane = getDocument()->getElementAs<SketchPlane>(planeId);
    if (!plane)
        return A_WARNED(ElementId(), "No SketchPlane");
    if (isLevel)
        *isLevel = asKindOf<Level>(plane->getRefElem_()) != nullptr;
    return plane->getRefElemId_();
}

namespace {

// The face before inserts were cut out of it; null if there is none.
Owner<Pick> getUncutFace(const ADocument* doc, const GeomRef& face) {
    // Null also covers an element that is gone or a reference that can't be converted. Callers
    // then keep the face they have.
    const Element* element = doc->getElement(face.getElementId());
    Pick pick;
    if (!element || !element->convertGeomRefToPick(face, &pick))
        return Owner<Pick>();
    return CutPairGStep::getOriginalPickBeforeCut(doc, pick);
}

}  // namespace

// Prefers the uncut face, so that the instance stays there if an opening removes this part of the face.
ElementId FamilyInstance::getBetterSketchPlaneForWPBInstance(ADocument* doc, const SketchPlane* plane) {
    // Null is an error only here; the overload that takes an id returns unknown and transient
    // planes unchanged.
    if (!plane)
        throw ArgumentException(A_FUNCTION_ID, "pSP", "cannot be NULL");
    const PlaneRef* ref = RestrictedSketchPlaneRefAccess(*plane).getPlaneRef();
    const GeomRef* face = ref ? ref->getDefiningGeomRef() : nullptr;
    const Owner<Pick> uncut = face ? getUncutFace(doc, *face) : Owner<Pick>();
    GeomRef uncutRef;
    // Every failure on the way to the uncut face falls back to the plane that was passed in, so
    // the result is never worse than the input.
    if (!uncut || !doc->getElement(uncut->getElemId()) ||
        !doc->getElement(uncut->getElemId())->convertPickToGeomRef(*uncut, &uncutRef))
        return plane->getId();
    // This plane only describes the uncut face to chooseSketchPlane. The id that comes back is
    // used if it is valid.
    Owner<SketchPlane> candidate(new SketchPlane(doc, newGeomOnPlaneRef(uncutRef), ElementId()));
    const ElementId better = chooseSketchPlane(doc, 1, ElementId(), candidate);
    return better.isValid() ? better : plane->getId();
}

ElementId FamilyInstance::getBetterSketchPlaneForWPBInstance(ADocument* doc, ElementId sketchPlaneId) {
    const auto* plane = doc->getElementAs<SketchPlane>(sketchPlaneId);
    return plane && !plane->isTransient() ? getBetterSketchPlaneForWPBInstance(doc, plane) : sketchPlaneId;
}

// If the new plane faces the opposite way, the instance is flipped so that it stays on the same side.
void FamilyInstance::setWorkPlaneId(ADocument* doc, ElementId id) {
    // Reads the plane that the instance has at the time of the call, so the same lambda gives the
    // former normal and later the new one.
    auto getNormal = [&] {
        Trf workPlane;
        getWorkPlaneTrf(workPlane);
        return workPlane.getZ();
    };
    const ElementId former = getFreeFamilyHostId();
    // Sub-instances keep exactly the plane they are given.
    if (id.isValid() && !m_superInstanceId.isValid() && isFaceBasedInst())
        id = getBetterSketchPlaneForWPBInstance(doc, id);
    const bool changesPlane = id.isValid() && former.isValid();
    // Has to be read before the host id is replaced; afterwards the former normal is lost. If
    // either id is invalid, there is nothing to compare and the instance isn't flipped.
    const XYZ formerNormal = changesPlane ? getNormal() : XYZ();
    setFreeFamilyHostId(id);
    // An invalid id only clears the host; a driver, if there is one, stays.
    if (!id.isValid())
        return;
    // An empty driver removes a former face but leaves the host id that was just set, since
    // setPointOnFaceDriver clears that only for a real driver.
    Owner<PointOnFaceDriver> none;
    setPointOnFaceDriver(none);
    if (!changesPlane)
        return;
    // Going from (0, 0, 1) to (0, 0, -1) gives -1 and toggles the flip; an unchanged normal gives
    // 1 and does nothing. Anything between, such as 0.7 for a tilted plane, only warns, and the
    // new plane is kept.
    const double sense = vecDot(formerNormal, getNormal());
    if (std::abs(sense + 1.0) < kVecTolerance)
        setWorkPlaneFlipped(!m_workPlaneFlipped);
    else if (std::abs(sense - 1.0) > kVecTolerance)
        A_WARN_SEVERITY(5, "Strange work plane normal");
}

// Afterwards, the stored origin and direction are in model coordinates.
void FamilyInstance::detachFromWorkPlane(bool useInstanceOrigin) {
    if (!m_workPlaneBasedAttached)
        return;
    // All three values are worked out in locals while the instance is still attached, then stored
    // together, so none is derived from a half-changed instance.
    XYZ origin = getPlacedPoint(*this), direction = m_RefDir, zAxis = m_zAxis;
    if (useInstanceOrigin)
        getInstanceOrigin(&origin);
    getWPBRefDirAndZAxisFromInstTrf(&direction, &zAxis, useInstanceOrigin);
    preTouch();
    m_instOrigin = origin;
    m_RefDir = direction;
    m_zAxis = zAxis;
    m_workPlaneBasedAttached = false;
    touchPlacement();
    markAtomTouched(AtomType::WorkPlaneOrigin);
}

// ---- The plane of a curve-driven instance ----------------------------------------------------------------------

bool FamilyInstance::shouldHaveAssocSketchPlane() const {
    // The structural type decides first: a beam has such a plane and a brace doesn't, whatever
    // drives them. Other instances need a curve driver that isn't the one for columns.
    const StructuralType::Enum type = getStructTypeFromSymbol_(getMasterFamilySymbol(), this);
    if (type == StructuralType::Beam || type == StructuralType::Brace)
        return type == StructuralType::Beam;
    return getGenFamInstCurveDriver() && !getStructColumnCurveDriver();
}

bool FamilyInstance::hasComputedSketchPlane() const {
    const StructCurveDriverBase* driver = getStructCurveDriverBase();
    return driver && driver->hasComputedSketchPlane(this);
}

void FamilyInstance::setAssocSketchPlaneId(ElementId id, bool markAtom) {
    // Only a valid id is refused, so the plane can be cleared on any instance.
    if (id.isValid() && !shouldHaveAssocSketchPlane()) {
        A_WARN("Trying to set assoc plane id in non-curve-driven instance");
        return;
    }
    if (id.isValid() && m_assocSketchPlaneId.isValid() && getStructType() == StructuralType::Brace) {
        A_WARN("It is not possible to set the sketch plane on braces");
        return;
    }
    if (id == m_assocSketchPlaneId)
        return;
    // Comes before the store because it needs the former plane as well as the new one, and the
    // member still holds the former id here.
    if (const ADocument* doc = getDocument())
        moveAnalysisToLevel(this, doc->getElementAs<SketchPlane>(m_assocSketchPlaneId),
                            doc->getElementAs<SketchPlane>(id));
    store(&FamilyInstance::m_assocSketchPlaneId, id);
    if (markAtom)
        markAtomTouched(AtomType::CurveSketchPlane);
}

// Either output may be left out. On failure, neither is written.
Err FamilyInstance::getSketchPlaneParams(XYZOut origin, XYZOut normal) const {
    const char* trouble = nullptr;
    const SketchPlane* plane = nullptr;
    if (!shouldHaveAssocSketchPlane())
        trouble = "Trying to get SketchPlaneParams of a family that is not Curve Driven";
    else if (hasComputedSketchPlane())
        trouble = "Attempting to get SketchPlaneParams of an instance that doesn't have a real SketchPlane";
    else if (!(plane = getDocument()->getElementAs<SketchPlane>(m_assocSketchPlaneId)))
        trouble = "Sketch plane does not exist in getSketchPlaneParams";
    if (trouble)
        return A_WARNED(Err_NotApplicable, trouble);
    XYZ point, direction;
    plane->getOriginFromPlaneRef(&point);
    plane->getNormFromPlaneRef(&direction);
    if (origin)
        origin = point;
    // A beam's normal is turned so that it doesn't point down: (0, 0, -1) is returned as (0, 0,
    // 1). Other instances get the plane's normal as it is.
    if (normal)
        normal = getStructType() == StructuralType::Beam && direction.z < 0.0 ? -direction : direction;
    return Err_Success;
}

// ---- On a face -------------------------------------------------------------------------------------------------

Err FamilyInstance::setPointOnFaceDriver(Owner<PointOnFaceDriver>& driver) {
    // In this case the driver stays with the caller, because release isn't reached.
    if (!m_workPlaneBased)
        return A_WARNED(Err_Failure, "Attempting to set PointOnFaceDriver in a non-WPB instance");
    const ADocument* doc = getDocument();
    // Moves the driver to the uncut face with the same origin and x direction, so that the
    // instance stays in place. If its data can't be read, the driver keeps the face it came with.
    if (driver && doc && !m_superInstanceId.isValid() && isFaceBasedInst())
        if (const Owner<Pick> uncut = getUncutFace(doc, driver->getGeomRef())) {
            Trf seat;
            const Err err = driver->getData(doc, nullptr, nullptr, &seat);
            if (const XYZ direction = seat.getX(); err == Err_Success)
                driver->setData(doc, *uncut, seat.getOrigin(), &direction, false, nullptr);
        }
    preTouch();
    m_oPOFDriver.reset(driver.release());
    // By now the instance owns the driver and the caller's Owner is empty. A face replaces the
    // sketch plane as host, whereas an empty driver leaves the host id alone, which setWorkPlaneId
    // relies on.
    if (m_oPOFDriver)
        setFreeFamilyHostId(ElementId());
    else
        updateFamInstMonitorRelationshipCell(this);
    touchPlacement();
    return Err_Success;
}

// Unlike setPointOnFaceDriver with an empty driver, this works whatever the flag says, but it
// doesn't call touchPlacement or update the monitor relationship.
void FamilyInstance::unsetPointOnFaceDriver() {
    preTouch();
    m_oPOFDriver.reset();
}

// Calls preTouch up front, since changes through the returned pointer can't be noticed here. Null
// if the instance isn't on a face.
PointOnFaceDriver* FamilyInstance::getPointOnFaceDriverForWrite() {
    preTouch();
    return m_oPOFDriver.get();
}

// ---- What the instance is placed on ----------------------------------------------------------------------------

const GeomRef* FamilyInstance::getPlacementGeomRef() const {
    // The result points into the driver or the sketch plane's reference, so it must not be kept
    // after either is replaced.
    if (m_oPOFDriver)
        return &m_oPOFDriver->getGeomRef();
    const ADocument* doc = getDocument();
    const ElementId hostId = getFreeFamilyHostId();
    // The associated plane is tried only if there is no free host id. A host that isn't a sketch
    // plane gives null, even if an associated plane exists.
    const auto* plane =
        doc ? doc->getElementAs<SketchPlane>(hostId.isValid() ? hostId : m_assocSketchPlaneId) : nullptr;
    const PlaneRef* ref = plane ? RestrictedSketchPlaneRefAccess(*plane).getPlaneRef() : nullptr;
    return ref ? ref->getDefiningGeomRef() : nullptr;
}

// The caller owns the result. It is null if there is no placement reference, its element is gone
// or the conversion fails.
Owner<Pick> FamilyInstance::getPlacementPick() const {
    const GeomRef* ref = getPlacementGeomRef();
    const Element* element = ref ? getDocument()->getElement(ref->getElementId()) : nullptr;
    Owner<Pick> pick(new Pick);
    return element && element->convertGeomRefToPick(*ref, pick.get()) ? std::move(pick) : Owner<Pick>();
}

Err FamilyInstance::getViewPlane(ViewType::Enum viewType, Plane* plane) const {
    const FamilySymbol* type = getComputedSymbol();
    const Err err = type ? type->getViewGraphicsPlane(viewType, plane) : Err_Failure;
    // The symbol's plane is in the symbol's own coordinates; the instance's transform takes it to
    // where the instance stands. On failure the plane isn't transformed and shouldn't be used.
    if (err == Err_Success)
        plane->transform(getTrf());
    return err;
}
