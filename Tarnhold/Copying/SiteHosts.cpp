/*
 * Finds the ground for instances with vertical rays. Placement only queues a search, which later
 * makes the surface nearest in height the host. The elevation query intersects that host, and can
 * queue the search again if a site surface is missed. Parking spaces on a site surface get a plane
 * fitted to several hits instead of the single hit at their point.
 */
#include "Copying/SiteHosts.h"

#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "Hosting/HostRay.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Terrane/DLLAccess_Terrane.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Project/DesignOptionRules.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

#include <cmath>
#include <optional>

namespace {

const XYZ kUp(0, 0, 1);

class InstancePlacementCallback : public AfterExecutionCallback {
public:
    // Only x and y are kept; the height is read from the instance's transform when the search
    // runs.
    InstancePlacementCallback(ElementId instance, const XYZ& point)
        : m_instance(instance), m_x(point.x), m_y(point.y) {}
    Err operator()(ADocument* doc) const override { return findSiteHostUnderPoint(doc, m_instance, m_x, m_y); }
    // Compares the instance and not the point, so a newer search takes the place of one for an
    // older position.
    bool replaces(const AfterExecutionCallback& earlier) const override {
        return static_cast<const InstancePlacementCallback&>(earlier).m_instance == m_instance;
    }

private:
    ElementId m_instance;
    double m_x;
    double m_y;
};

void postSearch(const FamilyInstance& instance, const XYZ& point) {
    Owner<FailureMessage> message(new FailureMessage(CreationFailures::CannotMakeSurfaceError));
    message->setMessageString(AString());
    message->setRefsToShow(instance.getId());
    instance.getDocument()->postAfterExecutionCallback(
        Owner<AfterExecutionCallback>(new InstancePlacementCallback(instance.getId(), point)), std::move(message));
}

// ---- Parking spaces follow the slope -------------------------------------------------------------------------------

// The plane that supports the four corners and the centre of the type's bounding box.
class RestingPlane {
public:
    RestingPlane(const Element& surface, const XYZ& point) : m_surface(surface), m_point(point) {}

    // Low and high are offsets from the instance's point, and firstHit is the hit at that point.
    // The hits accumulate in the object, so it serves for one call. The outputs are written only
    // after the plane has been fitted.
    Err compute(const XYZ& low, const XYZ& high, const XYZ& firstHit, XYZ* point, XYZ* normal) {
        const XYZ corners[] = {{low.x, low.y, 0}, {high.x, low.y, 0}, {low.x, high.y, 0}, {high.x, high.y, 0}};
        Arr<XYZ> missed;
        // Corners 0 and 3 are diagonal, so half their sum is the centre: (-4, -9) and (4, 9) give
        // (0, 0).
        for (const XYZ& at : {corners[0], corners[1], corners[2], corners[3], 0.5 * (corners[0] + corners[3])})
            if (const std::optional<XYZ> hit = meet(m_point + at))
                m_hits.append(*hit);
            else
                missed.append(m_point + at);
        // One or two hits don't determine a plane. Without any hit, there is no point to start the
        // retry from.
        if (m_hits.size() == 1 || m_hits.size() == 2)
            retryNearHit(missed);
        // Comes after the retry, so that made-up points are used only where the surface itself
        // yields too few.
        completeToThree(firstHit);
        Plane plane;
        if (const Err err = computeBestFitPlane(m_hits, &plane))
            return err;
        // The fitted normal may point either way. It is turned upwards, since otherwise the
        // largest distance below would belong to the lowest hit.
        const XYZ up = plane.getNorm().z < 0.0 ? -plane.getNorm() : plane.getNorm();
        double highest = -1e30;
        for (const XYZ& hit : m_hits)
            highest = std::max(highest, vecDot(hit - plane.getOrigin(), up));
        // The point moves along the normal until the plane through it clears the highest hit. If
        // firstHit is 0.1 above the fitted plane and the highest hit 0.3, it moves by 0.2 plus the
        // clearance.
        constexpr double clearance = 1.0 / 384.0;  // the minimum length of a curve
        *point = firstHit + (highest - vecDot(firstHit - plane.getOrigin(), up) + clearance) * up;
        if (normal)
            *normal = up;
        return Err_Success;
    }

private:
    std::optional<XYZ> meet(const XYZ& at) const {
        XYZ hit, normal;
        return intersectHostWithRay(&m_surface, GLine::unbounded(at, kUp), &hit, &normal) ? std::optional(hit)
                                                                                          : std::nullopt;
    }
    // Looks for the surface a tiny horizontal step from the first hit towards each missed point,
    // which gives the slope there. A missed point straight above or below the hit has no direction
    // and is skipped.
    void retryNearHit(const Arr<XYZ>& missed) {
        constexpr double beside = 0.0005;
        const XYZ first = m_hits[0];
        for (const XYZ& at : missed) {
            XYZ way = at - first;
            way.z = 0.0;
            if (!vecUnit(&way))
                if (const std::optional<XYZ> hit = meet(first + beside * way))
                    m_hits.append(*hit);
        }
    }
    // If fewer than three points touch the surface, the plane is horizontal, or contains the line through both points.
    void completeToThree(const XYZ& firstHit) {
        XYZ beside;
        // The added point lies level with the first and at right angles to the line. Hits at (0,
        // 0, 0) and (4, 0, 1) get (0, 1, 0) as the third.
        if (m_hits.size() == 2 && !vecCrossUnit(kUp, m_hits[1] - m_hits[0], &beside))
            m_hits.append(m_hits[0] + beside);
        else if (m_hits.size() < 3)
            m_hits = {firstHit, firstHit + XYZ(1, 0, 0), firstHit + XYZ(0, 1, 0)};
    }

    const Element& m_surface;
    const XYZ m_point;
    Arr<XYZ> m_hits;
};

}  // namespace

Err findSiteHostUnderPoint(ADocument* doc, ElementId instanceId, double x, double y, ElementId* host) {
    auto* instance = doc->getElementAs<FamilyInstance>(instanceId);
    if (!instance)
        return Err_Failure;
    if (instance->getRehostFlag())
        instance->setRehostFlag(false);
    const DLLAccess_Terrane& site = DLLAccess_Terrane::getInstance();
    kvo::Set<ElementId> surfaces;
    site.findSurfacesAt(doc, XYZ(x, y, 0), instance->getUnplacedOwnerId_(), &surfaces);
    const double height = instance->getTrf().getOrigin().z;
    double nearest = 1e30;
    ElementId found;
    for (ElementId id : surfaces) {
        const Element* surface = doc->getElement(id);
        XYZ hit, normal;
        if (!surface ||
            !canReferenceOneWayGivenDesignOptionRules(doc, ElemRecAccess(instance), ElemRecAccess(surface)) ||
            !site.intersectSurface(surface, GLine::unbounded({x, y, 0}, kUp), &hit, &normal, nullptr))
            continue;
        const double distance = std::abs(hit.z - height);
        // The ray has no ends, so surfaces above the instance count too. For an instance at 10, a
        // surface at 9 beats one at 12. Within the tolerance, the one visited later wins.
        if (!found.isValid() || distance < nearest + kVecTolerance) {
            found = id;
            nearest = distance;
        }
    }
    // If no surface was found, the id is invalid and an existing host is cleared. The transform is
    // touched only when the host changes.
    if (found != instance->getFreeFamilyHostId()) {
        instance->markAtomTouched(AtomType::InstanceTransform);
        instance->setFreeFamilyHostId(found);
    }
    if (host)
        *host = found;
    return Err_Success;
}

void FamilyInstance::postPlacementCallback() const {
    XYZ origin;
    getInstanceOrigin(&origin, true);
    postSearch(*this, origin);
}

// The point is both input and output: its x and y place the ray, and it is overwritten only on
// success.
Err getHostElevationAtPoint(const FamilyInstance* instance, ElementId hostId, bool postFailure, XYZ* point,
                            XYZ* normal) {
    const ADocument* doc = instance->getDocument();
    const Element* host = doc && hostId.isValid() ? doc->getElement(hostId) : nullptr;
    const DLLAccess_Terrane& site = DLLAccess_Terrane::getInstance();
    const bool isSite = site.isSurface(host);
    XYZ hit, up;
    if (!intersectHostWithRay(host, GLine::unbounded(*point, kUp), &hit, &up)) {
        // The host may no longer reach this point, so another one is searched for later. This call
        // fails all the same.
        if (postFailure && isSite)
            postSearch(*instance, *point);
        return Err_Failure;
    }
    const FamilySymbol* type = instance->getComputedSymbol();
    XYZ low, high, origin;
    // A box without extent in x or y would make corners coincide, so such types use the plain hit.
    if (isSite && instance->getCategoryId() == OST_Parking && type && type->getBBox(&low, &high) &&
        high.x - low.x >= kVecTolerance && high.y - low.y >= kVecTolerance) {
        // The box is relative to the type's coordinates, while the plane needs offsets from the
        // insertion point. A low corner at (2, 0) with the origin at (6, 9) becomes (-4, -9).
        type->getOrigin(&origin);
        return RestingPlane(*host, *point).compute(low - origin, high - origin, hit, point, normal);
    }
    *point = hit;
    if (normal)
        *normal = up;
    return Err_Success;
}
