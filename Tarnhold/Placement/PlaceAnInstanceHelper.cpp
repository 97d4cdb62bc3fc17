// Turns previewed inserts into permanent ones and works out flips, levels and positions for each
// of them. A placement first snaps the point, which also determines the host, then makes each
// insert permanent and consistent, and finally updates offset positions if needed. The steps share
// the list from `getInsertIds` and the host holder, and hooks such as `onInstancePlaced` are
// called at fixed points between them. Walls are handled by a parameter along the host, other
// hosts by an origin in space.
#define A_SOURCE "Elem\\PlaceAnInstanceHelper"
#include "Placement/PlaceAnInstanceHelper.h"

#include "Gathra/DLLAccess_Gathra.h"
#include "Hosting/FamInstUtil.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Views/Controls.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Placement/OffsetPosCache.h"
#include "Placement/PreviewDims.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostInfill.h"
#include "Wallix/VWall.h"

#include <cmath>

PlaceAnInstanceHelper::PlaceAnInstanceHelper(ADocument* doc, DBView* view, const GView* graphicsView, ElementId levelId)
    : m_doc(doc), m_view(view), m_graphicsView(graphicsView), m_levelId(levelId) {}
PlaceAnInstanceHelper::~PlaceAnInstanceHelper() = default;

DBView* PlaceAnInstanceHelper::getDBView() const { return m_view.get(); }

// Gives an invalid id if there is no view, as when `InsertableInstCreator` places an instance.
ElementId PlaceAnInstanceHelper::getDBViewId() const {
    const DBView* view = getDBView();
    return view ? view->getId() : ElementId();
}

// Warns and returns null if the id isn't that of a family instance. Callers here then give up with
// `Err_Failure`.
FamilyInstance* PlaceAnInstanceHelper::getInsert(ElementId id) const {
    auto* instance = m_doc->getElementAs<FamilyInstance>(id);
    if (!instance)
        A_WARN("No Family Instance");
    return instance;
}

// Such a host isn't necessarily a `VWall`, so code that handles walls has to test for it
// separately.
bool PlaceAnInstanceHelper::isOnShapedWall(const Element* host) const {
    return getFamilyHostType() == FamHost::Wall && isFreeFormHost(host);
}

// ---- The placement -------------------------------------------------------------------------------------------------

namespace {

// Replaces a work plane created for the preview with a permanent one.
void makeFamInstPermanentWithWorkPlane(ADocument* doc, FamilyInstance* instance) {
    FamInstUtil::makeFamInstPermanent(doc, instance);
    const auto* plane = doc->getElementAs<SketchPlane>(instance->getFreeFamilyHostId());
    // Instances on a lasting work plane, or on none, are finished here.
    if (!plane || !plane->isTransient())
        return;
    Owner<SketchPlane> lasting = cloneSketchPlane(plane);
    const ElementId id = chooseSketchPlane(doc, 1, ElementId(), lasting, true, instance);
    // The instance keeps its current plane if no valid replacement was found.
    if (id.isValid())
        instance->setWorkPlaneId(doc, id);
}

// The transform and type choice of the instance are marked, but only the type choice of its
// subinstances. `InsertableInstTrfRegenStep` is the step for the first of these atoms.
void touchTypes(const FamilyInstance& instance) {
    ADocument* doc = instance.getDocument();
    doc->markAtomTouched(AtomType::InstanceTransform, instance.getId());
    doc->markAtomTouched(AtomType::TypeChoice, instance.getId());
    for (const auto& [id, index] : instance.getSubInstTable())
        doc->markAtomTouched(AtomType::TypeChoice, id);
}

// Updates the groups around an instance, from the innermost outwards, each only once.
void settleGroups(ADocument* doc, const FamilyInstance& instance, kvo::Set<ElementId>* settled) {
    const DLLAccess_Gathra& groups = DLLAccess_Gathra::getInstance();
    ElementId id;
    instance.isElementGroupMember(false, &id, nullptr);
    // `settled` is shared by all inserts of one placement. Meeting a group that is already in it
    // ends the walk, because the groups around that one were visited in the same earlier walk.
    for (Element* group = doc->getElement(id); groups.isGroupElement(group) && settled->insert(id).second;
         group = doc->getElement(id)) {
        if (GroupHelper* helper = group->getGroupHelperForWrite())
            helper->makeConsistent(doc);
        group->makePermanent(doc);
        id = group->getGroupId();
    }
}

// Regenerates before measuring, so that distances are taken from up-to-date geometry, and again
// afterwards to apply the new offsets. The cache lives only for this call and is shared by all the
// inserts.
Err updateOffsetPositions(ADocument* doc, const Arr<ElementId>& ids) {
    const RegenerateOptions options("PlaceAnInstanceHelper::placeAnInstanceInternal");
    if (doc->regenerate(options))
        return Err_Failure;
    OffsetPosCache known;
    for (ElementId id : ids) {
        auto* instance = doc->getElementAs<FamilyInstance>(id);
        if (!instance)
            return Err_Failure;
        instance->updateOffsetPos(doc, false, &known);
    }
    return doc->regenerate(options);
}

}  // namespace

// Family instances take the longer way because their work plane may also have to be made
// permanent.
void placeAnInstanceUtils::makeElemPermanent(ADocument* doc, Element* element) {
    if (auto* instance = asKindOf<FamilyInstance>(element))
        makeFamInstPermanentWithWorkPlane(doc, instance);
    else
        element->makePermanent(doc);
}

// All four outputs are required. An error ends the placement at once, and inserts that were
// already handled stay as they are, so callers must check the result.
Err PlaceAnInstanceHelper::placeAnInstanceInternal(const XYZ& point, const XYZ& viewDirection, HostHolder* host,
                                                   Owner<TempDimDataCache>* dimensions, XYZOut placed, bool* isHosted) {
    if (!isHosted || !host || !dimensions || !placed)
        return A_WARNED(Err_InvalidInput, "Invalid input argument.");
    // Fills `placed` and `host`, which the preview dimensions below start from.
    if (const Err err = snapPoint(point, viewDirection, placed, host))
        return err;
    // Set by `snapPreviewDims` and handed on to `finishPlacement`.
    double hostParam = 0.0;
    if (placeAnInstanceUtils::snapPreviewDims(this, placed.get(), host, dimensions, &hostParam, nullptr, isHosted,
                                              true))
        return Err_Failure;

    kvo::Set<ElementId> settledGroups;
    const Arr<ElementId> ids = getInsertIds();
    for (ElementId id : ids) {
        FamilyInstance* instance = getInsert(id);
        if (!instance)
            return Err_Failure;
        // Comes first, so that the hooks, the infill check and the groups below deal with a
        // permanent instance.
        makeFamInstPermanentWithWorkPlane(m_doc, instance);
        onInstanceMadePermanent(instance);
        touchTypes(*instance);
        if (instance->makeConsistent(m_doc))
            return Err_Failure;
        // Instances without a host object need no infill check.
        if (HostObj* hostObject = instance->getHost())
            checkAddRemoveInfillDoIfNeeded(hostObject, instance, m_doc);
        onInstancePlaced(point, instance);
        settleGroups(m_doc, *instance, &settledGroups);
    }
    if (const Err err = finishPlacement(host, hostParam))
        return err;
    // Runs last because it regenerates the document, which should already contain every insert in
    // its finished state.
    return needsOffsetPosUpdate() ? updateOffsetPositions(m_doc, ids) : Err_Success;
}

// ---- Flips ---------------------------------------------------------------------------------------------------------

Err PlaceAnInstanceHelper::flipElementsIfNecessaryInternal(bool wantedFacing, bool wantedHand, bool* facing,
                                                           bool* wasFacingFlipped, bool* hand) {
    const Arr<ElementId> ids = getInsertIds();
    // `m_isLeftOut` reverses the meaning of `*facing`. If both are true, the effective facing is
    // false, so a wanted facing of true needs a flip. `*facing` then becomes false, which makes
    // the effective facing true.
    const bool flipsFacing = (m_isLeftOut != *facing) != wantedFacing, flipsHand = *hand != wantedHand;
    if (ids.empty() || (!flipsFacing && !flipsHand))
        return Err_Success;
    const EarlierCalls::Whole call;
    if (flipsFacing) {
        *facing = !*facing;
        if (wasFacingFlipped)
            *wasFacingFlipped = true;
    }
    if (flipsHand)
        *hand = !*hand;
    Err err = Err_Success;
    for (ElementId id : ids) {
        FamilyInstance* instance = getInsert(id);
        if (!instance)
            return Err_Failure;
        // Flipping both axes amounts to a half turn in plan.
        if (flipsFacing) {  // which room is on which side depends on the facing, not on the direction of the wall
            instance->flipX();
            instance->flipY();
        }
        if (flipsHand)
            err = instance->performFlipX(m_doc);
        if (err)
            return err;
    }
    // Only a hand flip is followed by a regeneration here.
    if (flipsHand)
        err = m_doc->regenerate(RegenerateOptions("PlaceAnInstanceHelper::flipElementsIfNecessaryInternal"));
    // The hook is told about flips only after all of them have succeeded.
    if (!err)
        onInstancesFlipped(flipsFacing, flipsHand);
    return err;
}

// ---- The position of one instance ----------------------------------------------------------------------------------

namespace {

// On a round wall, host parameters are angles.
double getLengthOfHostParam(const VWall* wall) {
    // An arc's length is its angle times its radius, so dividing a length by the radius gives the
    // angle: with a radius of 20, a shift of 5 becomes 0.25. Elsewhere the factor is 1.
    const auto* arc = asKindOf<ArcWall>(wall) ? asKindOf<GArc>(wall->getCurve_()) : nullptr;
    return arc ? arc->getRadius() : 1.0;
}

}  // namespace

// Adds to `*elevation` instead of setting it, so the caller must supply a starting value.
// `*levelId` changes only if another level is found.
Err PlaceAnInstanceHelper::getCurLevelIdAndElevation(const InstanceLink& instance, const Element* host,
                                                     double* elevation, ElementId* levelId) {
    if (!instance || !elevation || !levelId)
        return A_WARNED(Err_InvalidInput, "Invalid input argument.");
    // Other hosts leave both outputs untouched.
    if (!asKindOf<VWall>(host) && !isOnShapedWall(host))
        return Err_Success;
    double offset = getLevelOffsetDelta(instance->getId());
    if (std::fabs(offset) > kVecTolerance) {
        const auto* level = m_doc->getElementAs<Level>(m_levelId);
        if (!level)
            return A_WARNED(Err_Failure, "No level");
        const double height = level->getElevation() + offset;
        const FamilySymbol* type = instance->getComputedSymbol();
        const bool isForced = type && type->isDefaultElevationForced();
        ElementId found;
        bool isThere = false;
        findLevelNear(m_doc, height, 0.0, kVecTolerance, false, &found, &isThere, instance->getDesignOptionId(),
                      instance->getUnplacedOwnerId_());
        // With the level at 10 and an offset of 3, a level found at 13 replaces the old one and
        // the offset drops to 0. Without one, the 3 is added to the elevation.
        if (isThere && found.isValid()) {
            *levelId = found;
            offset = 0.0;
        } else if (isForced) {
            // A type with a forced default elevation can't take up the remaining offset, so it
            // needs a level at exactly this height.
            return Err_Failure;
        }
    }
    *elevation += getElevationDelta(instance->getId()) + offset;
    return Err_Success;
}

// The type id is set for every host. Walls get only a shifted `*hostParam`, while other hosts get
// an origin. Shaped walls that aren't a `VWall` get both.
Err PlaceAnInstanceHelper::getOriginParamAndSymbolId(const XYZ& point, const InstanceLink& instance,
                                                     const Element* host, XYZOut origin, double* hostParam,
                                                     ElementId* typeId) {
    if (!instance || !hostParam || !typeId)
        return A_WARNED(Err_InvalidInput, "Invalid input argument.");
    const ElementId id = instance->getId();
    const auto* wall = asKindOf<VWall>(host);
    *typeId = instance->getComputedSymbolId();
    if (wall || isOnShapedWall(host))
        *hostParam += getHostParamDelta(id) / getLengthOfHostParam(wall);
    if (wall)
        return Err_Success;

    // The instance's own transform is applied within the placement frame, and the result is
    // carried to `point`, so that inserts placed together keep their arrangement.
    const Trf& frame = getPlacementTrf();
    Trf toPoint;
    if (const Err err = Trf::findTrf(frame, Trf::translation(point), &toPoint))
        return err;
    const XYZ place = (toPoint * (getInstanceTrf(id) * frame)).getOrigin();
    if (origin)
        origin = place;
    if (!isFreeFormHost(host))
        return Err_Success;
    InplaceInsertionHelper* onFace = instance->getInplaceInsertionHelperForWrite();
    if (!onFace)
        return A_WARNED(Err_Failure, "InplaceInsertionHelper not initialized");
    // The rays are shifted by the instance's distance from the point before the location on the
    // face is computed from them.
    onFace->addToTargetRays(place - point);
    return onFace->computeInsertLocationFromRays(host, true);
}
