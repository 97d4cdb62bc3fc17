// Carries out a placement on the inserts of a PlaceAnInstanceHelper. snapPreviewDims chooses the
// way: PreviewOnHost for a host element, placeOnFacePoint for a bare point on a face, and
// clearHosts once the pointer has left the last host. PreviewOnHost first determines the parameter
// and height that all inserts share, then gives each insert its host, position and type. The first
// insert also updates the temporary dimensions, which can correct the shared values for the
// inserts after it. Extra hosts are searched for last, when the insert is in its new place. The
// first error ends the run.
#define A_SOURCE "Elem\\PlaceAnInstanceHelper"
#include "Placement/PreviewDims.h"

#include "Hosting/FamInstUtil.h"
#include "Hosting/InplaceHosting.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Views/Controls.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Placement/InsertFit.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"
#include "Wallix/FaceWall.h"
#include "Wallix/HostInfill.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

#include <cmath>

namespace {

// Removes the rounding residue of subtracted heights, so that an insert picked at the height of
// its level gets exactly 0. Larger values pass unchanged.
double snapToZero(double value) { return std::fabs(value) <= kVecTolerance ? 0.0 : value; }

// Reduces every regeneration error to Err_Failure; callers only test whether the result is zero.
Err regeneratePreview(ADocument* doc) {
    return doc->regenerate(RegenerateOptions("placeAnInstanceUtils::snapPreviewDims")) ? Err_Failure : Err_Success;
}

// Belongs after each direct change of origin or direction in this code, so that whatever depends
// on the three coordinates is updated by the next regeneration.
void touchOrigin(FamilyInstance* instance) {
    for (int axis : {0, 1, 2})
        instance->markAtomTouched(AtomType::OriginCoordinate, axis);
}

// ---- Without a host ------------------------------------------------------------------------------------------------

Err placeOnFacePoint(PlaceAnInstanceHelper* helper, placeAnInstanceUtils::HostElemPtrOrPointOnFaceDriver* place) {
    // The driver can be handed to one instance only, so a group of inserts is refused, as is an
    // instance that isn't work plane-based.
    const Arr<ElementId>& ids = helper->getInsertIds();
    auto* instance = ids.size() == 1 ? helper->getADoc()->getElementAs<FamilyInstance>(ids[0]) : nullptr;
    Trf frame;
    if (!instance || !instance->isWorkPlaneBasedInst() ||
        place->getPointOnFaceDriver()->getData(helper->getADoc(), nullptr, nullptr, &frame))
        return Err_Failure;
    // The driver leaves `place` here. Its data was read beforehand, so that a driver without a
    // valid frame stays where it was.
    Owner<PointOnFaceDriver> driver = place->relinquishPointOnFaceDriver();
    if (instance->setPointOnFaceDriver(driver))
        return Err_Failure;
    instance->setInstanceOrigin(frame.getOrigin());
    touchOrigin(instance);
    return regeneratePreview(helper->getADoc());
}

Err clearHosts(PlaceAnInstanceHelper* helper) {
    // Loops over a copy, so that the loop doesn't depend on the helper's own list while the
    // instances are being changed.
    for (ElementId id : Arr<ElementId>(helper->getInsertIds())) {
        FamilyInstance* instance = helper->getInsert(id);
        if (!instance)
            return Err_Failure;
        instance->setExtraHostIds({});
        // Families for work planes have no host id to clear. They keep their plane unless the
        // helper asks for it to be removed.
        if (helper->getFamilyHostType() != FamHost::WorkPlane)
            instance->setHostId(ElementId());
        else if (helper->clearsWorkPlaneWhenUnhosted())
            instance->setWorkPlaneId(helper->getADoc(), ElementId());
        instance->markAtomTouched(AtomType::InstancePlacement);
    }
    // One regeneration after the loop serves all instances.
    return regeneratePreview(helper->getADoc());
}

// ---- On a host -----------------------------------------------------------------------------------------------------

bool isHost(const Element* element) {
    // Other elements are not an error: snapPreviewDims returns success for them and leaves the
    // instances where they are.
    return asKindOf<VWall>(element) || asKindOf<FaceWall>(element) || asKindOf<CeilingAndFloor>(element) ||
           asKindOf<RoofBase>(element) || asKindOf<FamilyInstance>(element) || asKindOf<HostInfill>(element) ||
           asKindOf<SketchPlane>(element);
}

// Lives for a single call of snapPreviewDims and owns none of what it points to. m_hostParam and
// m_elevation are the starting values for each insert, and updatePreviewDims may overwrite them.
class PreviewOnHost {
public:
    PreviewOnHost(PlaceAnInstanceHelper* helper, const XYZ& point, Element* host, Owner<TempDimDataCache>* dimensions,
                  bool silent)
        : m_helper(helper),
          m_doc(helper->getADoc()),
          m_point(point),
          m_host(host),
          m_wall(asKindOf<VWall>(host)),
          m_hostType(helper->getFamilyHostType()),
          m_dimensions(dimensions),
          m_silent(silent) {}

    Err execute() {
        // Only walls with a curve yield a parameter; for all other hosts it stays 0.
        if (m_wall && m_wall->getCurve_())
            m_wall->getCurve_()->projectPoint(m_point, nullptr, &m_hostParam);
        if (const Err err = findElevation())
            return err;
        // The flip concerns the helper and its new host, so it is done once, before any insert is
        // handled.
        if (const Err err = m_helper->flipForNewHost(m_host, m_point))
            return err;
        bool isFirst = true;
        for (ElementId id : Arr<ElementId>(m_helper->getInsertIds())) {
            FamilyInstance* instance = m_helper->getInsert(id);
            if (!instance)
                return Err_Failure;
            // std::exchange hands true to the first insert and false to the rest, so the
            // dimensions are updated only once.
            if (const Err err = apply(instance, std::exchange(isFirst, false)))
                return err;
        }
        return Err_Success;
    }
    double getHostParam() const { return m_hostParam; }

private:
    // The values determined for one instance.
    struct Place {
        XYZ origin;
        double hostParam = 0.0, elevation = 0.0;
        ElementId levelId, typeId;
    };

    // Inserts in walls have their own height. All others are at the height of their host.
    Err findElevation() {
        // For all other hosts m_elevation keeps its initial 0.
        if (!m_wall && !m_helper->isOnShapedWall(m_host))
            return Err_Success;
        const Arr<ElementId>& ids = m_helper->getInsertIds();
        // The first insert stands for all of them. It can be accessed without a check because
        // snapPreviewDims returns early if there are no inserts.
        m_isFromLevel = m_wall || insertInInplaceHostUsesAssocLevel(FamHost::FamilyHosts(m_hostType),
                                                                    m_doc->getElementAs<FamilyInstance>(ids[0]));
        // Turns the picked height into the insert's elevation. With a point at z = 15, a level at
        // 10 and a minimum height of 4 measured from the middle, it is 15 - 10 - 0.5 * 4 = 3. If
        // the height isn't relative to a level, the 10 isn't subtracted.
        m_elevation = m_point.z;
        if (m_isFromLevel) {
            const auto* level = m_doc->getElementAs<Level>(m_helper->getLevelId());
            if (!level)
                return A_WARNED(Err_Failure, "No level");
            m_elevation -= level->getElevation();
        }
        if (m_helper->isElevationAtMidHeight())
            m_elevation -= 0.5 * m_helper->getMinHeight();
        m_elevation = snapToZero(m_elevation);
        return Err_Success;
    }

    Err apply(FamilyInstance* instance, bool isFirst) {
        // Starts with the shared values, which computePlacementData may replace for this insert.
        // The type id starts out invalid, and takeType changes nothing as long as it doesn't name
        // a type.
        Place place{m_point, m_hostParam, m_elevation, m_helper->getLevelId(), ElementId()};
        if (const Err err = m_helper->computePlacementData(m_point, instance, m_host, &place.origin, &place.hostParam,
                                                           &place.elevation, &place.typeId, &place.levelId))
            return err;
        // A work plane-based instance gets its level for schedules only; the level doesn't become
        // its associated one.
        if (instance->isWorkPlaneBasedInst())
            instance->setScheduleOnlyLevelId(place.levelId);
        else
            instance->setAssocLevelId(place.levelId);
        // Extra hosts found for the former position no longer count. findExtraHosts sets the new
        // ones at the end, and if a step before that fails, the list stays empty.
        instance->setExtraHostIds({});
        if (m_wall)
            hostInWall(instance, place);
        else if (const Err err = placeOnOtherHost(instance, place))
            return err;
        // Comes before the dimensions, the regeneration and the fit test, so that these work with
        // the final type.
        takeType(instance, place.typeId);
        if (isFirst)
            if (const Err err =
                    m_helper->updatePreviewDims(instance, m_host, instance->getHostParam(), instance->getElevation(),
                                                m_dimensions, &m_elevation, &m_hostParam))
                return err;
        if (m_helper->needsPreviewRegen() && regeneratePreview(m_doc))
            return Err_Failure;
        // Instances that only serve as dummy parents are not tested for a fit and get no extra
        // hosts.
        return ElementCutting::isDummyParent(m_doc, instance->getId()) ? Err_Success : findExtraHosts(instance);
    }

    // The insert's cut-out is computed at its position, so the new transform is needed first.
    void hostInWall(FamilyInstance* instance, const Place& place) {
        const EarlierCalls::Whole call;
        // Must be read before changeHost, which can alter both flips. The comparisons below then
        // undo only what has changed.
        const bool isFlippedX = instance->flippedX(), isFlippedY = instance->getRawFlippedY();
        instance->changeHost(m_wall->getId(), place.hostParam);
        if (instance->flippedX() != isFlippedX)  // keeps the user's flips, whatever walls the pointer has passed over
            instance->flipX();
        if (instance->getRawFlippedY() != isFlippedY)
            instance->flipY();
        // Set before regenTrf, so that the new transform already includes the height.
        instance->setElevation(place.elevation);
        instance->regenTrf(nullptr);
        instance->markAtomTouched(AtomType::Finish);
    }

    Err placeOnOtherHost(FamilyInstance* instance, Place& place) {
        // A family made for walls has to find a face on a host that isn't a VWall. aimAtFace also
        // changes the height in place.origin, so it must run before the origin is compared and set
        // below.
        if (m_hostType == FamHost::Wall)
            if (const Err err = aimAtFace(instance, place))
                return err;
        if (const Err err = m_hostType == FamHost::WorkPlane ? placeOnWorkPlane(instance) : takeHost(instance))
            return err;
        XYZ former;
        instance->getInstanceOrigin(&former);
        // An origin that stays the same isn't touched, which spares its dependents an update.
        if (!vecAlmostEqual(former, place.origin)) {
            instance->setInstanceOrigin(place.origin);
            touchOrigin(instance);
        }
        orient(instance);
        return Err_Success;
    }

    // Searches for the face at the picked point, but places the instance on it at its own height.
    Err aimAtFace(FamilyInstance* instance, Place& place) {
        // `shown` keeps the picked point while place.origin gets the insert's own height. In the
        // example of findElevation the elevation is 3 and the level is at 10, so the origin is at
        // z = 13, although the point was picked at 15. The difference is half the minimum height.
        const XYZ shown = place.origin;
        const auto* level = m_isFromLevel ? m_doc->getElementAs<Level>(place.levelId) : nullptr;
        place.origin.z = snapToZero(place.elevation + (level ? level->getElevation() : 0.0));
        InplaceInsertionHelper* onFace = instance->getInplaceInsertionHelperForWrite();
        if (!onFace)
            return A_WARNED(Err_Failure, "InplaceInsertionHelper not initialized");
        onFace->setTargetRays(&place.origin, nullptr, &shown);
        // Uses the rays set just above, so the two calls can't be swapped.
        return onFace->computeInsertLocationFromRays(m_host, true);
    }

    Err placeOnWorkPlane(FamilyInstance* instance) {
        const auto* plane = asKindOf<SketchPlane>(m_host);
        // The null check has to stay first because the last condition uses the plane. An instance
        // and its plane must either both be transient or both be permanent.
        const char* fault = !plane                              ? "Expected 'wpSP'"
                            : !instance->isWorkPlaneBasedInst() ? "Expected 'wpFamInst->isWorkPlaneBasedInst()'"
                            : instance->isTransient() != plane->isTransient()
                                ? "Expected 'wpFamInst->isTransient() == wpSP->isTransient()'"
                                : nullptr;
        if (fault)
            return A_WARNED(Err_Failure, fault);
        // On the same plane nothing is set again. On a new one the driver is removed first, by
        // passing an empty owner, since the instance is now carried by the plane and not by a
        // face.
        if (instance->getFreeFamilyHostId() != plane->getId()) {
            Owner<PointOnFaceDriver> none;
            instance->setPointOnFaceDriver(none);
            instance->setFreeFamilyHostId(plane->getId());
        }
        return Err_Success;
    }

    Err takeHost(FamilyInstance* instance) {
        // Sketch planes are accepted only for families of the work plane type, which go through
        // placeOnWorkPlane.
        if (asKindOf<SketchPlane>(m_host))
            return A_WARNED(Err_Failure, "Expected '!isA<SketchPlane>(wpHostElem)'");
        if (instance->getHostId() != m_host->getId())
            instance->setHostId(m_host->getId());
        return Err_Success;
    }

    // Transfers the direction shown by an editor on its host to the host of the instance.
    void orient(FamilyInstance* instance) {
        XYZ hostX, hostZ, direction, ownX, ownZ, former;
        Trf toOwn;
        // If one of the two frames is missing or no rotation can be found, the instance keeps its
        // direction and the helper isn't notified.
        if (!m_helper->getHostOrientInfo(instance, &hostX, &hostZ, &direction) ||
            !placeAnInstanceUtils::getInsertHostAndFamInstTrfInformation(instance, &ownX, &ownZ, &former) ||
            Trf::findRigidBodyTrf({}, hostX, hostZ, {}, ownX, ownZ, &toOwn))
            return;
        // Both frames have their origin at zero, so toOwn is a pure rotation. If the editor's host
        // has x at (1, 0, 0), the own host has it at (0, 1, 0) and both share z, a direction of
        // (1, 0, 0) becomes (0, 1, 0).
        direction = toOwn.mapVector(direction);
        if (!vecAlmostEqual(direction, former)) {
            instance->setRefDir(direction);
            touchOrigin(instance);
        }
        m_helper->onPreviewOriented();
    }

    void takeType(FamilyInstance* instance, ElementId typeId) {
        auto* type = m_doc->getElementAs<FamilySymbol>(typeId);
        if (!type)
            return;
        const FamilySymbol* former = instance->getComputedSymbol();
        // Compares the master types, because the computed symbol can be a variant of the type that
        // is wanted. Such an instance already has the right type and isn't changed.
        if (!former || former->getMasterSymbolId() != type->getMasterSymbolId())
            instance->changeTypeIdInternal(typeId, nullptr, false);
        // Also applies if the type wasn't changed: an instance needs an active type in any case.
        if (!type->isActive()) {
            type->setActive(true, nullptr);
            type->markTouchedAfterParamChange();
        }
    }

    Err findExtraHosts(FamilyInstance* instance) {
        Arr<ElementId> extraHosts;
        // Families for work planes skip the fit test and get an empty list.
        if (m_hostType != FamHost::WorkPlane) {
            const CanHostAcceptInserts accepts(m_helper->canCutArcWalls(), m_helper->areRefsSymmetricAboutY());
            if (const Err err = placeAnInstanceUtils::testInsertFitsInHost(m_silent, m_doc, instance->getId(), m_host,
                                                                           kVecTolerance, &extraHosts, accepts,
                                                                           m_helper->getInsertFitFailureHolder()))
                return err;
        }
        instance->setExtraHostIds(extraHosts);
        return Err_Success;
    }

    PlaceAnInstanceHelper* m_helper;
    ADocument* m_doc;
    const XYZ m_point;
    Element* m_host;
    const VWall* m_wall;  // null if the host isn't a wall
    const int m_hostType;
    Owner<TempDimDataCache>* m_dimensions;
    const bool m_silent;
    double m_hostParam = 0.0;
    double m_elevation = 0.0;
    bool m_isFromLevel = false;
};

}  // namespace

Err placeAnInstanceUtils::snapPreviewDims(PlaceAnInstanceHelper* helper, const XYZ& point,
                                          PlaceAnInstanceHelper::HostHolder* host, Owner<TempDimDataCache>* dimensions,
                                          double* hostParam, XYZOut placed, bool* isHosted, bool silent) {
    if (!helper)
        return A_WARNED(Err_Failure, "pPlaceAnInstanceHelper is Null.");
    if (!host || !dimensions || !isHosted)
        return A_WARNED(Err_InvalidInput, "Invalid input argument.");
    if (helper->getInsertIds().empty())
        return Err_Success;
    if (helper->getFamilyHostType() == FamHost::None)
        return Err_Failure;
    // A null holder is treated like one without a host element.
    Element* element = *host ? (*host)->getHostElem() : nullptr;
    if (!element) {
        if (*host && (*host)->getPointOnFaceDriver())
            return placeOnFacePoint(helper, host->get());
        // The flag is reset before the hosts are cleared, so it is false afterwards even if
        // clearHosts fails.
        return std::exchange(*isHosted, false) ? clearHosts(helper) : Err_Success;
    }
    *isHosted = true;
    if (!isHost(element))
        return Err_Success;
    PreviewOnHost preview(helper, point, element, dimensions, silent);
    if (const Err err = preview.execute())
        return err;
    // Read only after execute(), since the dimensions may have corrected the parameter. On an
    // error the output keeps its former value.
    if (hostParam)
        *hostParam = preview.getHostParam();
    // Returns the point that was passed in, not the origin that the instances were given.
    if (placed)
        placed = point;
    return Err_Success;
}
