// Takes the point of a placement and its chosen host, and works out the final point, the level, a
// holder for the host and, for a single instance in a section or 3D view, which side of a wall
// faces out. The free function at the end checks its pointers and runs a short-lived worker
// object. The worker tests the host's thickness, notes which side of the type is its front, then
// branches into walls or other hosts. The abstract helper supplies the inputs and the policy for
// heights and levels, so the same steps serve different kinds of placement.
#define A_SOURCE "Elem\\PlaceAnInstanceHelper"
#include "Placement/SnapPoint.h"

#include "Hosting/InplaceInsertionHelper.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostInfill.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

SnapPointPlaceAnInstanceHelper::SnapPointPlaceAnInstanceHelper(DBView* view, const Arr<ElementId>& insertIds,
                                                               ADocument* doc, Element* chosenHost,
                                                               double defaultElevation, double minDepth,
                                                               double modelPickEps, double hostBaseHeight,
                                                               double halfHeight, bool forceDefaultElev,
                                                               bool useDefaultElev)
    : m_defaultElevation(defaultElevation),
      m_minDepth(minDepth),
      m_modelPickEps(modelPickEps),
      m_hostBaseHeight(hostBaseHeight),
      m_halfHeight(halfHeight),
      m_forceDefaultElev(forceDefaultElev),
      m_useDefaultElev(useDefaultElev),
      m_view(view),
      m_insertIds(insertIds),
      m_doc(doc),
      m_chosenHost(chosenHost) {}
SnapPointPlaceAnInstanceHelper::~SnapPointPlaceAnInstanceHelper() = default;

DBView* SnapPointPlaceAnInstanceHelper::getDBView() const { return m_view.get(); }

// With a level at 10 and a default elevation of 3, the point ends at z = 13 whatever its height
// was. Without a level, or when the default elevation is not in use, z stays as it came in.
void DBSnapPointPlaceAnInstanceHelper::applyLevelToWallPoint(const Level* level, XYZ* point) const {
    if (getUseDefaultElev() && level)
        point->z = level->getElevation() + getDefaultElevation();
}

namespace {

using HostHolder = PlaceAnInstanceHelper::HostHolder;

// Holds the state of one snap. `m_point` refers to the caller's own point, so each height change
// is visible outside at once, while `m_snapped` is written in `take`.
class PointSnap {
public:
    PointSnap(const SnapPointPlaceAnInstanceHelper& helper, const XYZ& viewDirection, HostHolder* host, XYZ* point,
              XYZOut snapped, bool* isLeftOut, ElementId* levelId)
        : m_helper(helper),
          m_viewDirection(viewDirection),
          m_host(host),
          m_point(*point),
          m_snapped(snapped),
          m_isLeftOut(isLeftOut),
          m_levelId(levelId) {}

    Err execute() {
        Element* chosen = m_helper.getChosenHostElem();
        const auto* hostObject = asKindOf<HostObj>(chosen);
        // The tolerance lets a host pass whose width equals the minimum. With a minimum of 0.5, a
        // width of 0.3 is refused. Hosts that are not a `HostObj` skip this test.
        if (hostObject && hostObject->getHostWidth() < m_helper.getMinDepth() - kVecTolerance)
            return Err_Failure;
        // Has to run before the wall branch, which reads the two flags set here.
        if (const Err err = findFrontOfType())
            return err;
        if (auto* wall = asKindOf<VWall>(chosen))
            return snapToWall(wall);
        const bool hasOwnShape = isFreeFormHost(chosen);
        // `hasOwnShape` both admits the host and later decides whether it keeps its point's height
        // and has its instances located on its faces. Anything that casts to `VWall` has already
        // left through the wall path.
        if (hasOwnShape || asKindOf<CeilingAndFloor>(chosen) || asKindOf<RoofBase>(chosen) ||
            asKindOf<HostInfill>(chosen))
            return snapToOther(chosen, hasOwnShape);
        A_WARN("this host type is not handled");
        return Err_Failure;
    }

private:
    // In section and 3D views, a single instance faces the viewer. Its type determines which side is its front.
    Err findFrontOfType() {
        const DBView* view = m_helper.getDBView();
        const int viewType = view ? int(view->getViewType()) : int(ViewType::None);
        // With several instances or in another kind of view, `m_turnsToViewer` stays false and
        // `isLeftOut` is never written, so the caller's value survives.
        if ((viewType != ViewType::Section && viewType != ViewType::ThreeD) || m_helper.getInsertIds().size() != 1)
            return Err_Success;
        const auto* instance = m_helper.getADoc()->getElementAs<FamilyInstance>(m_helper.getInsertIds()[0]);
        if (!instance)
            return A_WARNED(Err_Failure, "Not a FamInst");
        m_turnsToViewer = true;
        const FamilySymbol* type = instance->getComputedSymbol();
        const auto* master = type ? m_helper.getADoc()->getElementAs<FamilySymbol>(type->getMasterSymbolId()) : nullptr;
        XYZ low, high;
        // The sign of low.y + high.y tells on which side of the type's origin the middle of its
        // box lies. From -0.2 to 0.5 the sum is 0.3 and the front counts as left; from -0.5 to 0.1
        // it is -0.4 and it does not. Without a master type or box, the default of true remains.
        if (master && master->getBBox(&low, &high))
            m_isFrontLeft = low.y + high.y >= -kVecTolerance;
        return Err_Success;
    }

    // The level for a given height on the host.
    const Level* findLevel(const Element& host, double height, bool isForced) {
        const ADocument* doc = m_helper.getADoc();
        // A level that the caller passed in is kept and no search takes place. The result may
        // still be null if nothing was found, which is acceptable unless the default elevation is
        // forced.
        if (!m_levelId->isValid()) {
            bool found = false;
            findLevelNear(doc, height, m_helper.getDefaultElevation(), m_helper.getModelPickEps_NON_PERSPECTIVE(),
                          isForced, m_levelId, &found, host.getDesignOptionId(), host.getUnplacedOwnerId_());
        }
        A_ASSERT(m_levelId->isValid() || !m_helper.getForceDefaultElev());
        return doc->getElementAs<Level>(*m_levelId);
    }

    // Copies the point as it stands now, so height changes have to be made before this call.
    void take(Element* host) {
        m_snapped = m_point;
        *m_host = HostHolder(new placeAnInstanceUtils::HostElemPtrOrPointOnFaceDriver(host));
    }

    // ---- Walls
    Err snapToWall(VWall* wall) {
        const GCurve* curve = wall->getCurve_();
        XYZ foot;
        bool isOnCurve = false;
        // A nonzero result of `projectPoint` is an error, whereas a foot off the curve is an
        // ordinary refusal. The foot serves just for finding the side: x and y of the point are
        // not moved onto the curve.
        if (!curve || curve->projectPoint(m_point, &foot, nullptr, false, &isOnCurve))
            return A_WARNED(Err_Failure, "is projectErr handled properly?");
        if (!isOnCurve)
            return Err_Failure;
        // The level is chosen from the height before the next step replaces it.
        const Level* level = findLevel(*wall, m_helper.getSnapElevation(m_point, m_helper.getHalfHeight()),
                                       m_helper.getForceDefaultElev());
        if (m_levelId->isValid())
            m_helper.applyLevelToWallPoint(level, &m_point);
        // This flag is set only after a view was found, so the view is not null here.
        if (m_turnsToViewer) {
            XYZ towardsViewer;
            m_helper.getDBView()->getViewDirections(nullptr, nullptr, &towardsViewer);
            *m_isLeftOut = (vecDot(towardsViewer, getLeftOf(*curve, foot)) >= 0.0) == m_isFrontLeft;
        }
        // Refuses a point whose instance would end below the base of the wall. With z = 1, half
        // height 1.5 and base 3, the top is at 2.5 and the snap fails.
        if (m_point.z + m_helper.getHalfHeight() < m_helper.getHostBaseHeight() - kVecTolerance)
            return Err_Failure;
        take(wall);
        return Err_Success;
    }

    // Returns a horizontal vector to the left of the curve's direction for a level line; along x
    // it is +y. An arc with an upward normal runs counterclockwise, so its left points to the
    // centre. The length is not normalized because the caller uses just the sign of a dot product.
    static XYZ getLeftOf(const GCurve& curve, const XYZ& foot) {
        if (const auto* line = asKindOf<GLine>(&curve))
            return vecCross({0, 0, 1}, line->getDirection());
        if (const auto* arc = asKindOf<GArc>(&curve)) {
            const XYZ outwards = foot - arc->getCenter();
            return arc->getNorm().z >= 0.0 ? -outwards : outwards;
        }
        A_WARN("Unknown Wall curve type");
        return {};
    }

    // ---- Floors and similar hosts, and hosts with a free shape
    Err snapToOther(Element* host, bool hasOwnShape) {
        // Three cases: a free-form wall looks for a level from the bottom of the instance, a floor
        // or similar host puts the point at the base height, and another free-form host leaves the
        // height alone.
        if (isFreeFormWall(host)) {
            const Level* level =
                findLevel(*host, m_point.z - m_helper.getHalfHeight(), m_helper.levelSearchOptionOnFaceHost());
            if (m_levelId->isValid())
                m_helper.applyLevelToFaceHostPoint(level, &m_point);
        } else if (!hasOwnShape) {
            m_point.z = m_helper.getHostBaseHeight();
        }
        take(host);
        takeLevelOf(*host);
        if (!hasOwnShape)
            return Err_Success;
        // Hosts with a free shape need a location for each instance on their faces. A failure here
        // comes after the host, snapped point and level have been handed out, so callers must go
        // by the returned error.
        for (ElementId id : m_helper.getInsertIds()) {
            auto* instance = m_helper.getADoc()->getElementAs<FamilyInstance>(id);
            if (!instance)
                return A_WARNED(Err_Failure, "No Family Instance");
            InplaceInsertionHelper* place = instance->initInplaceInsertionHelper();
            place->setTargetRays(&m_point, &m_viewDirection, &m_point);
            if (place->computeInsertLocationFromRays(host, true))
                return Err_Failure;
        }
        return Err_Success;
    }

    // The host's own level wins even over a valid level passed in or found before. The level of
    // the view is a fallback for when there is still none.
    void takeLevelOf(const Element& host) {
        const DBView* view = m_helper.getDBView();
        if (host.getAssocLevelId().isValid())
            *m_levelId = host.getAssocLevelId();
        else if (const Level* ofView = view ? asKindOf<Level>(view->getGenElement()) : nullptr;
                 ofView && !m_levelId->isValid())
            *m_levelId = ofView->getId();
    }

    const SnapPointPlaceAnInstanceHelper& m_helper;
    const XYZ m_viewDirection;
    HostHolder* m_host;
    XYZ& m_point;
    XYZOut m_snapped;
    bool* m_isLeftOut;
    ElementId* m_levelId;
    bool m_turnsToViewer = false;
    bool m_isFrontLeft = true;
};

}  // namespace

Err placeAnInstanceUtils::snapPointInternal(const SnapPointPlaceAnInstanceHelper& helper, const XYZ& viewDirection,
                                            HostHolder* host, XYZ* point, XYZOut snapped, bool* isLeftOut,
                                            ElementId* levelId) {
    // The worker's constructor dereferences `point`, so the check has to come before it.
    if (!host || !point || !snapped || !isLeftOut || !levelId)
        return A_WARNED(Err_InvalidInput, "Invalid input argument.");
    return PointSnap(helper, viewDirection, host, point, snapped, isLeftOut, levelId).execute();
}
