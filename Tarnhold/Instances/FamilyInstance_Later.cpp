// Operations of instances that have no source of their own yet. Each says so once when it is called, and answers
// neutrally; it leaves this file when its source comes.
#include "Formex/Geometry.h"
#include "Formex/Surface.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"
#include "Pictal/Pick.h"

// The operation has to be a string literal, because the compiler joins it to the prefix: "flipX"
// becomes "FamilyInstance::flipX". The result has to be a type without a comma outside
// parentheses, since the preprocessor would split it into two arguments. Where the value is
// returned, it has to suit the function's return type.
#define A_LATER(result, operation) notBuilt<result>("FamilyInstance::" operation)

// ---- Transform -------------------------------------------------------------------------------------------------

void FamilyInstance::computeTrf(Trf* trf, Arr<Atom>*, bool) const {
    // Hands out the transform that the instance already has, so getUnderlyingRefPlane maps with
    // the same one whether or not a plane is wanted. The atoms aren't added to, and a null trf is
    // allowed.
    A_LATER(void, "computeTrf");
    if (trf)
        *trf = getTrf();
}
// The flag isn't written, so a caller that reads it afterwards has to set it first.
void FamilyInstance::regenTrf(bool*) { A_LATER(void, "regenTrf"); }
// The transform passed in isn't stored, so getTrf() gives the same as before.
void FamilyInstance::setTrfAfterCompute(const Trf&, bool*) { A_LATER(void, "setTrfAfterCompute"); }
// The matrix keeps the caller's values.
void FamilyInstance::getMoveRestrictionBasis(Matrix*) const { A_LATER(void, "getMoveRestrictionBasis"); }

// ---- Flips, position in a ceiling grid, offset positions -------------------------------------------------------

void FamilyInstance::flipX() { A_LATER(void, "flipX"); }
void FamilyInstance::flipY() { A_LATER(void, "flipY"); }
void FamilyInstance::flipHost() { A_LATER(void, "flipHost"); }
void FamilyInstance::flipFromToRoom() { A_LATER(void, "flipFromToRoom"); }
void FamilyInstance::flipWorkPlaneBasedInstance() { A_LATER(void, "flipWorkPlaneBasedInstance"); }
// Unlike flipX, this returns an Err, which tells the caller that no flip took place. The notice is
// raised as void and the error returned by hand, so the result doesn't depend on what notBuilt
// would give for an Err. The other operations that return an Err follow the same pattern.
Err FamilyInstance::performFlipX(ADocument*) {
    A_LATER(void, "performFlipX");
    return Err_NotApplicable;
}
void FamilyInstance::clearPosRelToGrid(bool, bool*) { A_LATER(void, "clearPosRelToGrid"); }
void FamilyInstance::setIfThinHostForPosRelToGrid() { A_LATER(void, "setIfThinHostForPosRelToGrid"); }

// ---- Master type and computed type -----------------------------------------------------------------------------

void FamilyInstance::makeSymbolConsistentAddSteps(ADocument*, const Atom*) {
    // No steps are added, and neither the document nor the atom is read.
    A_LATER(void, "makeSymbolConsistentAddSteps");
}
void FamilyInstance::resetGeomRefHandlesNextRegen() { A_LATER(void, "resetGeomRefHandlesNextRegen"); }

// ---- Regeneration ----------------------------------------------------------------------------------------------

Err FamilyInstance::getSketchPlaneParents(Arr<Atom>*) const {
    // The array stays as it came. The error keeps a caller from concluding that the sketch plane
    // has no parents.
    A_LATER(void, "getSketchPlaneParents");
    return Err_NotApplicable;
}
// The instance's id isn't passed on, so the Atom returned can't be taken as one that names this
// instance.
Atom FamilyInstance::getRigidLinksAtom() const { return A_LATER(Atom, "getRigidLinksAtom"); }
void FamilyInstance::notifyLengthChange() const { A_LATER(void, "notifyLengthChange"); }
// The list of steps stays as it is, here and in addCurvedBeamGeomStep.
void FamilyInstance::addStructuralAnalyticalGeomStep() { A_LATER(void, "addStructuralAnalyticalGeomStep"); }
void FamilyInstance::addCurvedBeamGeomStep() { A_LATER(void, "addCurvedBeamGeomStep"); }

// ---- Hosts -----------------------------------------------------------------------------------------------------

void FamilyInstance::changeHost(ElementId, double) { A_LATER(void, "changeHost"); }
// Plain access to the stored value, with no notice. changeHost ignores its number and leaves this
// field alone.
double FamilyInstance::getHostParam() const { return m_hostParam; }
// The id isn't looked at, so a valid and an invalid one get the same answer.
bool FamilyInstance::hasHost(ElementId) const { return A_LATER(bool, "hasHost"); }
bool FamilyInstance::skipMultiHostCheck() const { return A_LATER(bool, "skipMultiHostCheck"); }

// ---- Levels and elevation --------------------------------------------------------------------------------------

ElementId FamilyInstance::getSketchPlaneAssocLevelId() const {
    return A_LATER(ElementId, "getSketchPlaneAssocLevelId");
}
// Reads the field directly, without regard to levels or the transform. setElevation doesn't write
// it, so a value read after that call is the one from before.
double FamilyInstance::getElevation() const { return m_elevation; }
void FamilyInstance::setElevation(double) { A_LATER(void, "setElevation"); }
// Not derived from m_elevation, so this and getElevation must not be used to check each other.
double FamilyInstance::getHeightAboveLevel() const { return A_LATER(double, "getHeightAboveLevel"); }
void FamilyInstance::setHeightAboveLevel(double) { A_LATER(void, "setHeightAboveLevel"); }
bool FamilyInstance::canMoveElevation() const { return A_LATER(bool, "canMoveElevation"); }
// The number isn't written, so it may be used only after Err_Success.
Err FamilyInstance::getWPBDefaultElevation(double*) const {
    A_LATER(void, "getWPBDefaultElevation");
    return Err_NotApplicable;
}

// ---- Work plane ------------------------------------------------------------------------------------------------

bool FamilyInstance::shouldBeWorkPlaneBasedInst() const { return A_LATER(bool, "shouldBeWorkPlaneBasedInst"); }
void FamilyInstance::setWorkPlaneId(ADocument*, ElementId) { A_LATER(void, "setWorkPlaneId"); }
// Gives back the id it was given, valid or not, without consulting the document. It raises no
// notice.
ElementId FamilyInstance::getBetterSketchPlaneForWPBInstance(ADocument*, ElementId sketchPlaneId) {
    return sketchPlaneId;
}
void FamilyInstance::detachFromWorkPlane(bool) { A_LATER(void, "detachFromWorkPlane"); }
bool FamilyInstance::canFlipWorkPlane() const { return A_LATER(bool, "canFlipWorkPlane"); }
// A plain pointer, which the caller doesn't own, whereas getPlacementPick hands over ownership
// with its Owner. Test both before use.
const GeomRef* FamilyInstance::getPlacementGeomRef() const { return A_LATER(const GeomRef*, "getPlacementGeomRef"); }
Owner<Pick> FamilyInstance::getPlacementPick() const { return A_LATER(Owner<Pick>, "getPlacementPick"); }
// The kind of view makes no difference, and the plane isn't written.
Err FamilyInstance::getViewPlane(ViewType::Enum, Plane*) const {
    A_LATER(void, "getViewPlane");
    return Err_NotApplicable;
}

// ---- References ------------------------------------------------------------------------------------------------

void FamilyInstance::setRefId(int, ElementId) { A_LATER(void, "setRefId"); }
// getFootInType takes the lower level from reference 0. Neither this nor setRefId takes over the
// ids, so that height is the same after these calls.
void FamilyInstance::setRefIds(const Arr<ElementId>&) { A_LATER(void, "setRefIds"); }
// The pick isn't read, here or in getReferenceName, so a null one is accepted.
FamilyInstanceReferenceType::Enum FamilyInstance::getReferenceType(const Pick*) const {
    return A_LATER(FamilyInstanceReferenceType::Enum, "getReferenceType");
}
AString FamilyInstance::getReferenceName(const Pick*) const { return A_LATER(AString, "getReferenceName"); }
// The array and the picks in it belong to the caller. The type of reference asked for isn't
// considered.
OwnerArr<Pick> FamilyInstance::getReferences(FamilyInstanceReferenceType::Enum) const {
    return A_LATER(OwnerArr<Pick>, "getReferences");
}
// The name isn't compared with anything, so the result doesn't tell whether a reference of that
// name exists.
Owner<Pick> FamilyInstance::getReferenceByName(const AString&) const {
    return A_LATER(Owner<Pick>, "getReferenceByName");
}

// ---- Moving and splitting --------------------------------------------------------------------------------------

Err FamilyInstance::moveWithKnownDirFlags(const double*, const Pick&, const DirFlags&, Arr<Atom>*) {
    // The vector isn't read and no atoms are added. The error tells the caller that the instance
    // is still where it was.
    A_LATER(void, "moveWithKnownDirFlags");
    return Err_NotApplicable;
}
bool FamilyInstance::isImmobile() const { return A_LATER(bool, "isImmobile"); }
bool FamilyInstance::canSplit() const { return A_LATER(bool, "canSplit"); }
// No second element is made and the id isn't written, so it may be read only after Err_Success.
// canSplit isn't asked here.
Err FamilyInstance::split(ADocument*, double, ElementId*) {
    A_LATER(void, "split");
    return Err_NotApplicable;
}

// ---- Sub-instances of nested shared families -------------------------------------------------------------------

void FamilyInstance::addAllInstances(Arr<ElementId>*, Arr<const FamilyInstance*>*) const {
    // Adds nothing to either array, not even this instance. Entries that were there remain.
    A_LATER(void, "addAllInstances");
}

// ---- Geometry seen through the type ----------------------------------------------------------------------------

bool FamilyInstance::getDrivingCurveAndProfilePolycurve(Owner<GCurve>*, Owner<GPolyCurve>*, double*, double*) const {
    // A single bool stands for four outputs. Both owners and both numbers keep what the caller put
    // in them.
    return A_LATER(bool, "getDrivingCurveAndProfilePolycurve");
}
bool FamilyInstance::hasSweptProfile() const { return A_LATER(bool, "hasSweptProfile"); }
// The index isn't used, so no range applies to it. The reference, the plane and both flags stay
// unwritten.
Err FamilyInstance::getHandle(int, GeomRef*, Plane*, bool*, bool*) const {
    A_LATER(void, "getHandle");
    return Err_NotApplicable;
}
bool FamilyInstance::allowShapeHandle(int, const Arr<int>*) const { return A_LATER(bool, "allowShapeHandle"); }
bool FamilyInstance::instanceSymmAboutPlane() const { return A_LATER(bool, "instanceSymmAboutPlane"); }
// The array isn't emptied, so entries that a caller left in it must not be taken for voids of this
// instance.
void FamilyInstance::getUnattachedCuttingVoids(OwnerArr<Geometry>*, bool) const {
    A_LATER(void, "getUnattachedCuttingVoids");
}
// Answered on its own, without collecting the voids through getUnattachedCuttingVoids.
bool FamilyInstance::instHasUnattachedCuttingVoids() const { return A_LATER(bool, "instHasUnattachedCuttingVoids"); }
bool FamilyInstance::instanceHasCutsForArch() const { return A_LATER(bool, "instanceHasCutsForArch"); }
bool FamilyInstance::instanceHasOnlyLinearCuts() const { return A_LATER(bool, "instanceHasOnlyLinearCuts"); }
// The tag isn't looked up in the geometry, so a tag without a face gets the same answer as one
// with a face.
ElementId FamilyInstance::getMaterialIdForGeomTag(int) const { return A_LATER(ElementId, "getMaterialIdForGeomTag"); }
// Neither point is written. createSelfDims doesn't rely on this: it gets the ends as references
// from the user data or the curve driver.
Err FamilyInstance::getEnds(XYZOut, XYZOut) const {
    A_LATER(void, "getEnds");
    return Err_NotApplicable;
}
// The owner isn't reset, so a surface that it already holds stays alive. The host isn't read.
Err FamilyInstance::getClosureSurface(Owner<Surface>*, const HostObj*) const {
    A_LATER(void, "getClosureSurface");
    return Err_NotApplicable;
}
Err FamilyInstance::getClosureSurfaces(OwnerArr<Surface>*, const HostObj*) const {
    A_LATER(void, "getClosureSurfaces");
    return Err_NotApplicable;
}
// The arrays hold plain pointers, so they don't own the faces in them. Both keep their contents.
Err FamilyInstance::getInsertionFacesForHost(Element*, Arr<Face*>*, Arr<const Face*>*, const XYZ*) const {
    A_LATER(void, "getInsertionFacesForHost");
    return Err_NotApplicable;
}

// ---- Analytical model ------------------------------------------------------------------------------------------

Err FamilyInstance::createAnalyticalModelElement() {
    A_LATER(void, "createAnalyticalModelElement");
    return Err_NotApplicable;
}
// Neither this nor setBottomAnalyticalPlane changes anything, so their order doesn't matter.
Err FamilyInstance::setTopAnalyticalPlane(ElementId, bool) {
    A_LATER(void, "setTopAnalyticalPlane");
    return Err_NotApplicable;
}
Err FamilyInstance::setBottomAnalyticalPlane(ElementId, bool) {
    A_LATER(void, "setBottomAnalyticalPlane");
    return Err_NotApplicable;
}
// The array is returned by value, but its curves are plain pointers that the caller must not
// delete.
Arr<const GCurve*> FamilyInstance::getAnalyticalModelLines(bool, bool) const {
    return A_LATER(Arr<const GCurve*>, "getAnalyticalModelLines");
}

// ---- Structural references, attachments, reference levels ------------------------------------------------------

void FamilyInstance::addStructRef(ElementId, int) { A_LATER(void, "addStructRef"); }
// Not the source that createSelfDims uses: it asks the curve driver's getStructRef whether an end
// is held.
ElementId FamilyInstance::getStructRef(int) const { return A_LATER(ElementId, "getStructRef"); }
// The index isn't written, so it has no meaning next to the error.
Err FamilyInstance::structRefContains(ElementId, int*) const {
    A_LATER(void, "structRefContains");
    return Err_NotApplicable;
}
int FamilyInstance::getRigidLinks() const { return A_LATER(int, "getRigidLinks"); }
// The value isn't kept, so getRigidLinks answers the same before and after.
void FamilyInstance::setRigidLinks(int, bool) { A_LATER(void, "setRigidLinks"); }
bool FamilyInstance::isSlantedColumnThatIsActuallySlanted() const {
    return A_LATER(bool, "isSlantedColumnThatIsActuallySlanted");
}
bool FamilyInstance::isInPlaceStructuralFraming() const { return A_LATER(bool, "isInPlaceStructuralFraming"); }
// The flag isn't written, here or in isJoistSystemBeam, so a null pointer does no harm and a
// caller's variable keeps its value.
bool FamilyInstance::isTrussMember(bool*) const { return A_LATER(bool, "isTrussMember"); }
bool FamilyInstance::isJoistSystemBeam(bool*) const { return A_LATER(bool, "isJoistSystemBeam"); }
ElementId FamilyInstance::getRefLevelAttachment(int) const { return A_LATER(ElementId, "getRefLevelAttachment"); }
double FamilyInstance::getRefLevelOffset(int) const { return A_LATER(double, "getRefLevelOffset"); }
void FamilyInstance::setTopBottomAttachment(ElementId, FamInstBaseOrTop::Enum) {
    A_LATER(void, "setTopBottomAttachment");
}
// This test and the five after it are answered separately. None calls another, so a change to one
// doesn't carry over to the rest.
bool FamilyInstance::bottomIsAttached(bool) const { return A_LATER(bool, "bottomIsAttached"); }
bool FamilyInstance::topIsAttached(bool) const { return A_LATER(bool, "topIsAttached"); }
bool FamilyInstance::bottomIsAttachedAndActive(bool) const { return A_LATER(bool, "bottomIsAttachedAndActive"); }
bool FamilyInstance::topIsAttachedAndActive(bool) const { return A_LATER(bool, "topIsAttachedAndActive"); }
bool FamilyInstance::bottomattachmentIsWrong(bool*) const { return A_LATER(bool, "bottomattachmentIsWrong"); }
bool FamilyInstance::topattachmentIsWrong(bool*) const { return A_LATER(bool, "topattachmentIsWrong"); }

// ---- Properties ------------------------------------------------------------------------------------------------

bool FamilyInstance::isRoomBounding() const { return m_roomBounding; }
bool FamilyInstance::hasRoomCalculationPoint() const { return A_LATER(bool, "hasRoomCalculationPoint"); }
bool FamilyInstance::hasRoomFromToCalculationPoints() const { return A_LATER(bool, "hasRoomFromToCalculationPoints"); }
void FamilyInstance::setLeadersNumber(int, bool, bool) { A_LATER(void, "setLeadersNumber"); }
bool FamilyInstance::isPretagging() const { return A_LATER(bool, "isPretagging"); }
void FamilyInstance::addGNodesForPretagging(const DBView*, const InstanceInfo&, GGroup*) const {
    // No nodes are put into the group, and neither the view nor the instance info is read.
    A_LATER(void, "addGNodesForPretagging");
}
bool FamilyInstance::shouldCutInstanceInPlan(const DBView*) const { return A_LATER(bool, "shouldCutInstanceInPlan"); }

// ---- Parameters ------------------------------------------------------------------------------------------------

void FamilyInstance::getBuiltInInstanceParamIds(kvo::Set<ElementId>*) const {
    // The set isn't cleared, so it may still hold ids from the caller.
    A_LATER(void, "getBuiltInInstanceParamIds");
}
// Doesn't consult the set of getBuiltInInstanceParamIds, so a change to one has to be made in the
// other as well.
bool FamilyInstance::isBuiltInInstanceParam(ElementId) const { return A_LATER(bool, "isBuiltInInstanceParam"); }
void FamilyInstance::getAtomsDrivingBuiltInInstanceParam(ElementId, Arr<Atom>*) const {
    // An array that stays empty is no proof that nothing drives the parameter.
    A_LATER(void, "getAtomsDrivingBuiltInInstanceParam");
}
bool FamilyInstance::hasBeamJustificationParams() const { return A_LATER(bool, "hasBeamJustificationParams"); }
void FamilyInstance::postPlacementCallback() const { A_LATER(void, "postPlacementCallback"); }
// None of the ids is read, the set isn't searched, and the last id isn't written.
ElementId FamilyInstance::getRoomId(RoomRelationType::Enum, ElementId, ElementId, ElementId, ElementId,
                                    const kvo::Set<ElementId>*, ElementId*) const {
    return A_LATER(ElementId, "getRoomId");
}

// ---- Hosts below -----------------------------------------------------------------------------------------------

Err getHostElevationAtPoint(const FamilyInstance*, ElementId hostId, bool, XYZ*, XYZ*) {
    // A free function, so it calls notBuilt itself; A_LATER would put "FamilyInstance::" before
    // its name. An invalid host id raises no notice.
    if (hostId.isValid())
        notBuilt<void>("getHostElevationAtPoint");
    // The same error with or without a host. Neither XYZ is written, so both may be read only
    // after Err_Success.
    return Err_NotApplicable;
}
