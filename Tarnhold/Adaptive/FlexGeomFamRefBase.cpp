// Places an adaptive instance by the points that drive it, and expresses those points in the
// instance's own axes so that a type can be found for them. Derived classes supply the references
// through getDrivingGeomRefMap. These are resolved to project locations, checked against the ids
// in the family and fitted to the family's placement points, and the inverse of that fit carries
// the driving points into the instance. One flip flag affects the fit, the point positions and the
// flip state of the FamilyInstance, so it has to be changed through setFlipped, which keeps them
// in step. The rest exposes the flip as a parameter, posts the failure for missing references and
// reports the placement points to callers.
#define A_SOURCE "Elem\\Adaptive\\FlexGeomFamRefBase"
#include "Adaptive/FlexGeomFamRefBase.h"

#include "Adaptive/OldPointArrays.h"
#include "Family/Family.h"
#include "Family/SubInstFamRefData.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/GroupMembership.h"
#include "Kernova/Datums/PointCarriers.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Kernova/FamilyContent/RigidBodyFit.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Exceptions.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

namespace {

// Only gives the retired array a type to be read into; the class itself no longer has such a
// member.
struct OldFields {
    Arr<GeomRef> m_geomRefsArr;
};

}  // namespace

A_CLASS_DEF(FlexGeomInstFamRefBase, FamilyRef, A_ABSTRACT)
A_FIELDS(FlexGeomInstFamRefBase, 4, A_F(m_bFlipped),
         A_RETIRED(OldFields, m_geomRefsArr, [](auto&, const auto& array, const auto& context) {
             // The object being read is ignored here: the array goes to OldPointArrays together
             // with the reading context, not into a field.
             OldPointArrays::keep(&OldPointArrays::drivingRefs, array, context);
         }))

namespace {

// Both getInstRefTrf and setFlipped depend on this mode and must agree on it: the first decides
// whether the transform may be mirrored, the second whether the instance is marked as flipped in
// X.
DebugModes::DebugMode s_enableMirrorTrf(
    "EnableMirrorTrfForFlexGeomFamInst", 5,
    "Use a mirrored transform instead of a mirrored type. Existing instances may be displaced when they are "
    "regenerated; flipping them twice may help.");

// The element in the message is an instance; resolving the failure deletes it.
const RegisterFailureDefinition kCouldNotGenerateRefs =
    defineFailure(FamilyFailures::CouldNotGenerateReferencesForFamilyInstance, FailureSeverity::Error,
                  {"String_Family_CouldNotGenerateReferencesForFamilyInstance"})
        .addDeletion({"IDS_DELETE_INSTANCE", 10539});

// Turns a frame upright by the smallest possible rotation about its origin.
Err makeTrfVertical(const Trf& trf, Trf* vertical) {
    bool isMirrored = false, isStillMirrored = false;
    if (!trf.isConformal(nullptr, &isMirrored))
        return A_WARNED(Err_Failure, "The frame of a point must not be distorted");
    // Rotating about the project origin also swings the frame's own origin. A frame at (10, 0, 0)
    // whose Z points along X would end up at (0, 0, 10), so the origin is put back below.
    Trf turn;
    if (const Err err = turn.setToMinimalTransform(trf.getZ(), XYZ(0, 0, 1), XYZ(), XYZ()))
        return err;
    // Built in a local variable because getInstRefTrf passes the same object as input and output.
    Trf result = turn * trf;
    result.setOrigin(trf.getOrigin());
    // A rotation can't change handedness, so a mirrored frame must still be mirrored and any other
    // must still not be.
    if (!result.isConformal(nullptr, &isStillMirrored) || isStillMirrored != isMirrored)
        return A_WARNED(Err_Failure, "Turning a frame upright must neither distort nor mirror it");
    *vertical = result;
    return Err_Success;
}

// The list follows the order of the ids. Two maps with the same ids therefore give lists whose
// entries belong together by index, which the rigid body fit in getInstRefTrf needs.
Arr<Trf> getLocations(const AdaptiveGeomDataMap& map) {
    Arr<Trf> locations;
    for (const auto& [id, data] : map)
        if (data)
            locations.push_back(data->getLocation());
        else
            A_WARN("A point has no location");
    return locations;
}

}  // namespace

bool enableMirrorTrfForFamInst() { return s_enableMirrorTrf; }

// ---- Driving references --------------------------------------------------------------------------------------------

Err FlexGeomInstFamRefBase::getAdaptiveGeomDataMapFromGeomRefs(const Family* family, AdaptiveGeomDataMap* map) const {
    // Resolves each driving reference to its location in the project. One point without a location
    // fails the whole call, and `map` is then left unchanged. A null `map` turns the call into a
    // mere check.
    if (!family)
        return A_WARNED(Err_Failure, "The family must be given");
    GeomRefMap refs;
    if (getDrivingGeomRefMap(family, &refs) != Err_Success)
        return Err_Failure;
    const ControlledConstDocAccess doc(family->getDocument());
    AdaptiveGeomDataMap found;
    for (const auto& [id, ref] : refs) {
        Owner<AdaptiveGeomData> data = getAdaptiveGeomDataFromGeomRef(doc, ref);
        if (!data)
            return A_WARNED(Err_Failure, "A point has no location");
        found.emplace(id, std::move(data));
    }
    if (map)
        *map = std::move(found);
    return Err_Success;
}

// Gives the points as drawn in the family, in contrast to the driving points in the project.
Err FlexGeomInstFamRefBase::getMasterAdaptiveGeomDataArr(const Family* family, AdaptiveGeomDataMap* map) const {
    const AdaptiveLoadedFamBaseCell* cell = getAdaptiveLoadedFamBaseCell(family);
    if (!cell)
        return A_WARNED(Err_Failure, "The family isn't adaptive");
    return cell->getAUIDToAdaptiveGeomDataMap(map);
}

bool FlexGeomInstFamRefBase::hasCompatiblePointsWithFam(const Family* family, AdaptiveGeomDataMap* master,
                                                        AdaptiveGeomDataMap* driving) const {
    if (!family || !master || !driving)
        return A_WARNED(false, "The family and two maps to fill must be given");
    // Compares ids only, never positions. Passing both end iterators makes a difference in size
    // count too: a family with points A, B, C and an instance with A, B are not compatible. On
    // false, the maps may already be filled, so callers must not use them.
    return getMasterAdaptiveGeomDataArr(family, master) == Err_Success &&
           getAdaptiveGeomDataMapFromGeomRefs(family, driving) == Err_Success &&
           std::equal(master->begin(), master->end(), driving->begin(), driving->end(),
                      [](const auto& a, const auto& b) { return a.first == b.first; });
}

// The references come in the order of the point ids, not of the placement numbers. On failure
// `refs` keeps its old content.
void FlexGeomInstFamRefBase::getDrivingGeomRefs(const Family* family, Arr<GeomRef>* refs) const {
    GeomRefMap map;
    if (!refs || getDrivingGeomRefMap(family, &map) != Err_Success) {
        A_WARN("The points of the component can't be found");
        return;
    }
    refs->clear();
    for (const auto& [id, ref] : map)
        refs->push_back(ref);
}

// Returns -1 for a family that isn't adaptive, so that it can be told from an adaptive family with
// 0 points.
int FlexGeomInstFamRefBase::numPointsInFamily(const Family* family) const {
    const AdaptiveLoadedFamBaseCell* cell = getAdaptiveLoadedFamBaseCell(family);
    if (!cell)
        A_WARN("The family isn't adaptive");
    return cell ? cell->numElementsInCell() : -1;
}

// ---- Transform of the instance -------------------------------------------------------------------------------------

namespace {

// Keeps placement points only, since shape handles never move the instance.
Err keepPlacementPoints(const Family* family, AdaptiveGeomDataMap* master, AdaptiveGeomDataMap* driving) {
    // The ids are collected first because erasing from `master` inside the loop over it would
    // invalidate the iterator. Erasing from both maps keeps their ids equal.
    Arr<AUID> others;
    for (const auto& [id, data] : *master) {
        const AdaptiveElementData* element = id.getAdaptiveElementData(family);
        if (!driving->count(id) || !element)
            return A_WARNED(Err_Failure, "A point of the family has no counterpart in the component");
        if (element->getPlacementNumber() < 0)
            others.push_back(id);
    }
    for (const AUID& id : others) {
        master->erase(id);
        driving->erase(id);
    }
    return Err_Success;
}

}  // namespace

// Fits the placement points of the family onto the points that drive them, then applies the flip,
// then stands the instance upright if the family demands it. `trf` is only written when all steps
// succeed.
Err FlexGeomInstFamRefBase::getInstRefTrf(const Family* family, Trf* trf) const {
    if (!family || !trf)
        return A_WARNED(Err_Failure, "The family and a transform to fill must be given");
    AdaptiveGeomDataMap master, driving;
    if (!hasCompatiblePointsWithFam(family, &master, &driving) ||
        keepPlacementPoints(family, &master, &driving) != Err_Success)
        return Err_Failure;
    Trf result;
    if (computeFlexGeomRigidBodyTrf(getLocations(master), getLocations(driving), false, &result) != Err_Success)
        return Err_Failure;
    // Flipped instances have a mirrored type or a mirrored transform.
    const bool isFlippedOver = usesMirroredSymbol(family->getDocument());
    // With a mirrored type the geometry is already mirrored, so the transform must stay a pure
    // rotation and shift. Only without such a type may the transform itself mirror.
    const bool isMirrorExpected = isFlippedOver && enableMirrorTrfForFamInst();
    if (isFlippedOver) {
        // Reversing Z alone mirrors the frame. Reversing Y as well makes it a half turn about X:
        // axes Y = (0, 1, 0) and Z = (0, 0, 1) become (0, -1, 0) and (0, 0, -1), and the
        // handedness is kept.
        result.setVec(2, -result.getZ());
        if (!isMirrorExpected)
            result.setVec(1, -result.getY());
    }
    bool isMirrored = false;
    if (!result.isConformal(nullptr, &isMirrored) || isMirrored != isMirrorExpected)
        return A_WARNED(Err_Failure, "The points must not distort the component, and only flipping may mirror it");
    // Comes after the flip, so that the flipped Z axis is the one turned upright. The turn keeps
    // the handedness checked above.
    if (family->isVertical() && makeTrfVertical(result, &result) != Err_Success)
        return Err_Failure;
    *trf = result;
    return Err_Success;
}

Err FlexGeomInstFamRefBase::computeTrfOrGetParents(const Family* family, Trf* trf, Arr<Atom>* parents) const {
    // Both null and both given are rejected: exactly one output must be passed.
    if (!trf == !parents)
        return A_WARNED(Err_Failure, "Either a transform or a list of atoms must be given");
    // Without a map, only the placement is computed, and each kind of error is reported as
    // Err_Failure.
    if (!parents)
        return getAdaptiveGeomDataMapAndComputeTrf(family, nullptr, trf) ? Err_Failure : Err_Success;
    addFamInstParentAtoms(family, parents);
    return Err_Success;
}

// ---- Point positions relative to the instance ----------------------------------------------------------------------

namespace {

// Converts frames from project to instance coordinates, and reduces them to the orientation that the family uses.
class PointOrienter {
public:
    // Keeps a reference to `intoInstance`, which must therefore outlive the orienter.
    PointOrienter(const Trf& intoInstance, const AdaptivePointElementData& point)
        : m_into(intoInstance),
          m_isPlacementPoint(point.getPlacementNumber() >= 0),
          m_type(point.getPointOrientType()) {}

    Err orient(const Trf& location, Trf* result) const {
        using Type = AdaptivePointOrientationType;
        // The frame as seen from the instance. It is the result unless a case below replaces it,
        // including for shape handles with an unknown orientation.
        const Trf own = m_into * location;
        *result = own;
        switch (m_type) {
            case Type::PointFrame:
                return Err_Success;
            case Type::PointFrameUpward:
                // Upward is meant relative to the instance: Z = (0, 0, -1) becomes (0, 0, 1),
                // while X and Y stay as they are. Shape handles keep their direction.
                if (m_isPlacementPoint && own.getZ().z < 0)
                    result->setVec(2, -own.getZ());
                return Err_Success;
            case Type::VerticalInProject: {
                Trf upright;
                // The frame is made upright before it is converted, so its Z follows the vertical
                // of the project. In a tilted instance, the result is tilted in instance
                // coordinates.
                if (makeTrfVertical(location, &upright) != Err_Success)
                    return Err_Failure;
                *result = m_into * upright;
                return Err_Success;
            }
            // Drops the point's rotation but keeps its position, so the result shows how the
            // project's axes lie in the instance.
            case Type::ProjectAxes:
                *result = m_into * Trf::translation(location.getOrigin());
                return Err_Success;
            case Type::VerticalInInstance:
                // Here the conversion comes first, so Z is aligned with the instance's own Z,
                // whatever its tilt in the project.
                return makeTrfVertical(own, result) ? Err_Failure : Err_Success;
            // Only the position remains. Turning a driving point in place then makes no difference
            // to this point's entry.
            case Type::InstanceAxes:
                *result = Trf::translation(own.getOrigin());
                return Err_Success;
        }
        // Reached only if the orientation is none of the above. Placement points need a known one,
        // so they fail.
        if (!m_isPlacementPoint)
            return Err_Success;
        A_WARN("A placement point must have one of the known orientations");
        return Err_Failure;
    }

private:
    const Trf& m_into;
    const bool m_isPlacementPoint;
    const AdaptivePointOrientationType::Enum m_type;
};

// A point's own frame does not flip with the instance.
Trf getHostingLocation(const ADocument* doc, const GeomRef& ref, const AdaptivePointElementData& element,
                       const AdaptivePointGeomData& data) {
    // For other orientations, or if the reference doesn't lead to a PointElement, the location
    // resolved from the reference is used.
    const auto* point = doc->getElementAs<PointElement>(ref.getElementId());
    const bool hasOwnFrame = element.getPointOrientType() == AdaptivePointOrientationType::PointFrame;
    return point && hasOwnFrame ? point->getCoordinateSystem() : data.getLocation();
}

Err getPointInInstance(const Family* family, const AUID& id, const GeomRef& ref, const AdaptiveGeomData& data,
                       const Trf& intoInstance, Owner<AdaptiveGeomData>* result) {
    const auto* point = asKindOf<const AdaptivePointGeomData>(&data);
    const auto* element = asKindOf<const AdaptivePointElementData>(id.getAdaptiveElementData(family));
    // Counts as success but leaves `result` empty, so the caller skips this entry, as with curves,
    // instead of failing the whole instance.
    if (!point || !element)
        return A_WARNED(Err_Success, "A point of the family has no location or no orientation");
    if (!point->getLocation().isConformal())
        return A_WARNED(Err_Failure, "The frame of a point must not be distorted");
    Trf location;
    if (PointOrienter(intoInstance, *element)
            .orient(getHostingLocation(family->getDocument(), ref, *element, *point), &location) != Err_Success)
        return Err_Failure;
    result->reset(new AdaptivePointGeomData(location));
    return Err_Success;
}

}  // namespace

// Computes the placement first and then, only if `map` is given, the position of each driving
// point relative to it.
Err FlexGeomInstFamRefBase::getAdaptiveGeomDataMapAndComputeTrf(const Family* family, AdaptiveGeomDataMap* map,
                                                                Trf* trf) const {
    AdaptiveGeomDataMap master, driving, found;
    GeomRefMap refs;
    Trf place;
    if (!hasCompatiblePointsWithFam(family, &master, &driving) || getInstRefTrf(family, &place) != Err_Success ||
        getDrivingGeomRefMap(family, &refs) != Err_Success)
        return Err_Failure;
    // Written before the points are converted, so `trf` may already be set when a later step
    // fails. `map` is replaced only after all points have succeeded.
    if (trf)
        *trf = place;
    if (!map)
        return Err_Success;
    Trf intoInstance = place.invert();
    // Converts into the coordinates of the mirrored type. By default, a point at (1, 2, 3) in the
    // unflipped frame is at (1, -2, -3) after the half turn, and reversing Y gives (1, 2, -3): the
    // same point mirrored in Z. A flipped instance thus gets other positions, and another type,
    // than an unflipped one.
    if (usesMirroredSymbol(family->getDocument()))
        intoInstance = Trf({1, 0, 0}, {0, -1, 0}, {0, 0, 1}, XYZ()) * intoInstance;
    for (const auto& [id, data] : driving) {
        Owner<AdaptiveGeomData> result;
        // The ids in `driving` come from the driving references too, so `refs` has an entry for
        // each.
        if (const Err err = getPointInInstance(family, id, refs.at(id), *data, intoInstance, &result))
            return err;
        if (result)
            found.emplace(id, std::move(result));
    }
    *map = std::move(found);
    return Err_Success;
}

bool FlexGeomInstFamRefBase::forceKeepCurrentSymbol(const Family* family) const {
    // Passing no map stops the computation after the placement. The current type is therefore kept
    // when the instance can't be placed; errors in single point orientations don't show here.
    return getAdaptiveGeomDataMapAndComputeTrf(family, nullptr, nullptr) != Err_Success;
}

bool FlexGeomInstFamRefBase::isAppropriate(const FamilyRef*, const Family*, bool) const {
    A_WARN("Only the references of types can be compared");
    return false;
}

bool FlexGeomInstFamRefBase::isLessForSorting(const FamilyRef*, const Family*) const {
    A_WARN("Only the references of types can be compared");
    return false;
}

void FlexGeomInstFamRefBase::cookupSubInstRefsImpl(const SubInstFamRefData& data, OwnerArr<FamilyRef>* out) const {
    if (!data.m_refs || data.m_refs->size() != 1 || !data.m_family || !out) {
        A_WARN("A nested adaptive component must have a family and one reference");
        return;
    }
    // A part that can't be placed adds nothing to `out`, and no further warning is given here.
    if (forceKeepCurrentSymbol(data.m_family))
        return;
    // The cooked reference belongs to this function until it is moved to `out`; one that doesn't
    // support nested components is deleted on return.
    Owner<FamilyRef> cooked(getCookedRef(data.m_family, ElementId()));
    if (cooked && cooked->supportsFamSubInstOps())
        out->append(std::move(cooked));
    else
        A_WARN("This reference can't be used for nested components");
}

// ---- Flips ---------------------------------------------------------------------------------------------------------

bool FlexGeomInstFamRefBase::isFlipped() const {
    // The stored flag has no effect while flipping isn't allowed, so the other methods ask here
    // instead of reading it.
    if (!allowFlip() && m_bFlipped)
        A_WARN("This instance is flipped, although it can't be");
    return allowFlip() && m_bFlipped;
}

Err FlexGeomInstFamRefBase::setFlipped(FamilyInstance* instance, bool flipped) {
    if (!allowFlip() || !instance)
        return A_WARNED(Err_Failure, "This component can't be flipped");
    if (flipped == isFlipped())
        return Err_Success;
    // The order matters: the instance is told before anything changes, and onFlipped and
    // usesMirroredSymbol run after the flag is set, so they see the new state.
    instance->preTouch();
    m_bFlipped = flipped;
    onFlipped(instance->getDocument());
    // flipX() toggles, so it is called only on a difference. Flipping by default gives true here
    // against false in the instance, which is then toggled; with mirrored transforms this value is
    // false and the instance stays unmarked.
    const bool hasMirroredType = usesMirroredSymbol(instance->getDocument()) && !enableMirrorTrfForFamInst();
    if (instance->flippedX() != hasMirroredType)
        instance->flipX();
    instance->markAtomTouched(AtomType::InstanceFlips);
    instance->markAtomTouched(AtomType::InstancePlacement);
    return Err_Success;
}

// An instance that can't be flipped counts as success and stays unchanged, so mirroring it is not
// an error.
Err FlexGeomInstFamRefBase::mirror(FamilyInstance* instance, Arr<Atom>* atoms) {
    if (!allowFlip())
        return Err_Success;
    if (!instance)
        return A_WARNED(Err_Failure, "The component to be mirrored must be given");
    if (!atoms) {
        setFlipped(instance, !isFlipped());
        return Err_Success;
    }
    // These must stay the same atoms that setFlipped touches, or the list would not match the real
    // change.
    atoms->append(Atom(AtomType::InstanceFlips, instance->getId()));
    atoms->append(Atom(AtomType::InstancePlacement, instance->getId()));
    return Err_Success;
}

// The flip is listed even where it isn't allowed; isParameterModifiable then answers false for it.
void FlexGeomInstFamRefBase::listParams(const Element*, Arr<ElementId>* ids) const {
    ids->push_back(FLEXIBLE_INSTANCE_FLIP);
}

TrueFalseMaybe FlexGeomInstFamRefBase::isParameterModifiable(const Element*, ElementId paramId) const {
    // -1 is the third answer besides true and false: this class takes no stand on other
    // parameters.
    return paramId == FLEXIBLE_INSTANCE_FLIP ? TrueFalseMaybe(allowFlip()) : TrueFalseMaybe(-1);
}

Owner<ParameterValue> FlexGeomInstFamRefBase::getParameterValue(const Element* owner, ElementId paramId) const {
    if (paramId != FLEXIBLE_INSTANCE_FLIP)
        return FamilyRef::getParameterValue(owner, paramId);
    // Uses isFlipped(), so an instance that can't be flipped shows 0 even if its stored flag is
    // set.
    return Owner<ParameterValue>(new IntegerParameterValue(isFlipped()));
}

Err FlexGeomInstFamRefBase::setParameterValue(Element* owner, ElementId paramId, const ParameterValue* value) {
    if (paramId != FLEXIBLE_INSTANCE_FLIP)
        return FamilyRef::setParameterValue(owner, paramId, value);
    // Any number other than 0 flips; a null value unflips. An owner that isn't a FamilyInstance
    // arrives as null and makes setFlipped fail.
    return setFlipped(asKindOf<FamilyInstance>(owner), value && value->asInteger() != 0);
}

// ---- Other operations ----------------------------------------------------------------------------------------------

void FlexGeomInstFamRefBase::dump(ADumpContext& out) const {
    // The named object holds the indentation until the end of the method. The raw flag is printed,
    // which may differ from isFlipped().
    const auto indent = out.addIndent(3);
    out.printf("m_bFlipped = %s\n", m_bFlipped ? "true" : "false");
}

void FlexGeomInstFamRefBase::postCouldNotGenerateRefsError(const Family* family, ElementId elementId) const {
    if (!family) {
        A_WARN("The family of the component must be given");
        return;
    }
    // Without a document there is nowhere to post the failure, so nothing happens.
    ADocument* doc = family->getDocument();
    if (!doc)
        return;
    Owner<FailureMessage> message(new FailureMessage(FamilyFailures::CouldNotGenerateReferencesForFamilyInstance));
    message->setFailingElement(elementId);
    message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(elementId));
    doc->postError(std::move(message));
}

namespace {

// The signature is part of the message that external programs get.
[[noreturn]] void fail(int line, const char* text) {
    // The line is passed in by the caller, since __LINE__ used here would give the same number for
    // every failure. The signature also stays the same when the free function at the end fails.
    throw InternalException(
        FunctionId(A_SOURCE, line,
                   "class Arr<class FamilyPointPlacementReference> __cdecl "
                   "FlexGeomInstFamRefBase::getFamilyPointPlacementReferences(const class Family *)"),
        text);
}

}  // namespace

// Distinguishes missing from inconsistent data: references that can't be found, or a family that
// isn't adaptive, give an empty list, while an adaptive family whose points don't fit its instance
// throws.
Arr<FamilyPointPlacementReference> FlexGeomInstFamRefBase::getFamilyPointPlacementReferences(
    const Family* family) const {
    if (!family)
        throw ArgumentNullException(FunctionId(A_SOURCE, __LINE__, "getFamilyPointPlacementReferences"),
                                    "NULL pointer input to function.");
    Arr<FamilyPointPlacementReference> result;
    GeomRefMap refs;
    if (getDrivingGeomRefMap(family, &refs) != Err_Success) {
        A_WARN("The points of the component can't be found");
        return result;
    }
    if (!hasAdaptiveLoadedFamBaseCell(family))
        return result;
    int count = 0;
    AdaptiveGeomDataMap places;
    if (getNumberOfAdaptivePoints(family, &count) != Err_Success || count < 1)
        fail(__LINE__, "No point refs in Family.");
    if (getAdaptiveGeomDataMapFromGeomRefs(family, &places) != Err_Success)
        fail(__LINE__, "Could not find the locations FamRef.");
    // A family with 3 points and an instance with only 2 references yields 2 locations and stops
    // here, so callers never get a partial list.
    if (static_cast<int>(places.size()) != count)
        fail(__LINE__, "Could not find transformations for all point refs in Family.");
    if (static_cast<int>(refs.size()) != count)
        fail(__LINE__, "Could not find geom refs for all point refs in Family.");
    // The results follow the order of the point ids. Each combines the name from the family with
    // the location in the project and the reference that drives it.
    for (const auto& [id, ref] : refs) {
        const Owner<AdaptiveGeomData>* place = kvo::find(places, id);
        if (!place || !asKindOf<AdaptivePointGeomData>(place->get()))
            fail(__LINE__, "Invalid map structures.");
        const auto* element = asKindOf<const AdaptivePointElementData>(id.getAdaptiveElementData(family));
        if (!element)
            fail(__LINE__, "Could not find Data.");
        result.push_back(FamilyPointPlacementReference(element->getName(), (*place)->getLocation(), ref));
    }
    return result;
}

Arr<FamilyPointPlacementReference> getFamilyPointPlacementReferences(const FamilyInstance* instance) {
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    // A null instance, or one whose type or family can't be found, throws. Only an instance whose
    // first reference isn't an adaptive one gives an empty list.
    if (!family)
        fail(__LINE__, "Could not find Family pointer.");
    const auto* ref = asKindOf<FlexGeomInstFamRefBase>(instance->getFamilyRef(0));
    return ref ? ref->getFamilyPointPlacementReferences(family) : Arr<FamilyPointPlacementReference>();
}
