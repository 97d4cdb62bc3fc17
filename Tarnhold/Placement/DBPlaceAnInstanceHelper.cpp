// Placement without user input: a pasted insert looks for a host at its position.
#define A_SOURCE "Elem\\PlaceAnInstanceHelper"
#include "Copying/FamInstPasteHelper.h"
#include "Formex/TessEpsCntrl.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Pictal/GRep.h"
#include "Placement/PlacementAdjustments.h"
#include "Placement/SnapPoint.h"
#include "Placement/SnapReferences.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"
#include "TovelDB/Project/RefIterTest.h"
#include "TovelDB/Search/ElementFilter.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/GView.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

// Copies from the instance and its type what findOtherHost, snapPoint and flipForNewHost use
// later. Without an instance no id is recorded here, and the values read from the type keep their
// initial state. `args` may be null; the methods that use it check for that.
DBPlaceAnInstanceHelper::DBPlaceAnInstanceHelper(ADocument* doc, DBView* view, const GView* graphicsView,
                                                 ElementId levelId, const InstanceLink& instance,
                                                 ElementId sourceHostId, bool useDefaultElevation,
                                                 FindNewHostArgs* args)
    : PlaceAnInstanceHelper(doc, view, graphicsView, levelId),
      m_usesDefaultElevation(useDefaultElevation),
      m_sourceHostId(sourceHostId),
      m_findNewHostArgs(args) {
    if (!instance) {
        A_WARN("should not happen");
        return;
    }
    m_canCutArcWalls = instance->instanceHasOnlyLinearCuts() || instance->instanceHasCutsForArch();
    m_areRefsSymmetric = areInstXRefsSymmAboutY(instance.get(), nullptr);
    m_insertIds.append(instance->getId());
    // If the type can't be computed, the id recorded above stays, while host type, minimum sizes
    // and default elevation keep their initial values.
    if (const FamilySymbol* type = instance->getComputedSymbol()) {
        m_hostType = type->getFamilyHostType(0);
        m_minDepth = type->getMinDepth();
        m_minHeight = type->getMinHeight();
        m_defaultElevation = type->getDefaultElevation();
        m_isDefaultElevationForced = type->isDefaultElevationForced();
    }
}

// ---- The new host --------------------------------------------------------------------------------------------------

namespace {

// Accepts elements that the instance may refer to. Placeholders are excluded: they stand in for the old host and are
// deleted after pasting.
class PossibleHostFilter : public ElementSlowFilter {
public:
    // `oneWay` is the negated result of instanceNeedsTwoWayRef, see findOtherHost.
    PossibleHostFilter(const FamilyInstance* instance, bool oneWay) : m_mayRefer(instance, oneWay) {}
    ElementFilter* clone_() const override { return new PossibleHostFilter(*this); }

protected:
    bool filterElementImpl_(const Element* element) const override {
        const ElemRecAccess record(element);
        return !element->isPlaceholder() && m_mayRefer(&record);
    }

private:
    ElementDesignOptionReferenceFilter m_mayRefer;
};

}  // namespace

// Prefers the replacement of the current host, then that of the original host.
ElementId DBPlaceAnInstanceHelper::getPreferredHostId(ElementId currentHostId) const {
    // The first valid mapping wins. Without arguments, or if neither id has been mapped, the
    // result is the id of the source host itself.
    if (m_findNewHostArgs)
        for (ElementId known : {currentHostId, m_sourceHostId})
            if (const ElementId mapped = m_findNewHostArgs->getMappedId(known); mapped.isValid())
                return mapped;
    return m_sourceHostId;
}

// The bounding box of a slanting or round wall includes points far from the wall.
static bool isAwayFromWall(const Element* host, const XYZ& point) {
    // The distance is measured in plan and compared with the full width, not half of it. With a
    // width of 0.3, a point 0.25 from the curve is accepted and one 0.4 away is not. Other
    // elements, walls without a curve and failed projections count as not away, so they aren't
    // rejected here.
    const auto* wall = asKindOf<VWall>(host);
    const GCurve* curve = wall ? wall->getCurve_() : nullptr;
    XYZ foot;
    return curve && !curve->closestPoint(point, &foot) && vecDist2d(point, foot) > wall->getHostWidth();
}

// Searches at the point, then at the centre of the instance if the point is outside its bounding box.
bool DBPlaceAnInstanceHelper::findOtherHost(const FamilyInstance& instance, const XYZ& point, ElementId* hostId,
                                            double* baseHeight) const {
    // Writes `hostId` just before returning true. `baseHeight` is handed to each search, so it may
    // hold the value of a rejected host if the result is false.
    const ElementId currentId = instance.getHostId(), preferredId = getPreferredHostId(currentId);
    const PossibleHostFilter filter(&instance, !instanceNeedsTwoWayRef(getADoc(), &instance));
    Outline box;
    // Without graphics there is no box. The given point is then the single probe, and the search
    // runs without a box.
    const bool hasBox = instance.getGRep() && instance.getGRep()->getBBox(&box);
    Arr<XYZ> probes{point};
    if (hasBox && !box.contains_(point, FamInstUtil::getSmallOverlap()))
        probes.append(box.getCenter());
    for (const XYZ& probe : probes) {
        ElementId found;
        FamInstUtil::findHostForPaste(*getADoc(), getDBView(), m_canCutArcWalls, m_areRefsSymmetric, &filter,
                                      probe.data(), FamHost::FamilyHosts(m_hostType), hasBox ? &box : nullptr,
                                      preferredId, &found, baseHeight);
        // Finding the current host again counts as finding nothing, because another one is wanted.
        // The loop then goes on to the next probe, if there is one.
        if (found.isValid() && found != currentId && !isAwayFromWall(getADoc()->getElement(found), probe)) {
            *hostId = found;
            return true;
        }
    }
    return false;
}

// Finds a host near the point, lets snapPointInternal work out the position on it, and stores the
// resulting side and level in the helper. flipForNewHost reads that side through getIsLeftOut, so
// this method has to succeed first. If no host is found, `host` has been reset and `snapped` holds
// the unchanged point.
Err DBPlaceAnInstanceHelper::snapPoint(const XYZ& point, const XYZ& viewDirection, XYZOut snapped, HostHolder* host) {
    if (!host || !snapped)
        return A_WARNED(Err_InvalidInput, "Invalid input argument.");
    snapped = point;
    host->reset();
    // Several inserts give a warning, but the work goes on with the first one.
    if (m_insertIds.size() > 1)
        A_WARN("not expected");
    const FamilyInstance* instance = getInsert(m_insertIds.empty() ? ElementId() : m_insertIds[0]);
    ElementId hostId;
    double baseHeight = 0.0;
    if (!instance || !findOtherHost(*instance, point, &hostId, &baseHeight))
        return Err_Failure;
    if (getDBView())
        A_WARN("Unexpected view");
    // A forced default elevation also counts as one that is used, hence the last argument combines
    // both flags.
    const DBSnapPointPlaceAnInstanceHelper snap(getDBView(), m_insertIds, getADoc(), getADoc()->getElement(hostId),
                                                m_defaultElevation, m_minDepth, getModelPickEps(), baseHeight,
                                                0.5 * m_minHeight, m_isDefaultElevationForced,
                                                m_isDefaultElevationForced || m_usesDefaultElevation);
    // The call below takes the adjusted point by address, so it gets a copy. The copy isn't read
    // afterwards; the result is in `snapped`.
    XYZ adjusted = point;
    bool isLeftOut = true;
    ElementId levelId = getLevelId();
    if (const Err err = placeAnInstanceUtils::snapPointInternal(snap, viewDirection, host, &adjusted, snapped,
                                                                &isLeftOut, &levelId))
        return err;
    // Level and side are stored after success only, so a failed attempt leaves those of the helper
    // as they were.
    setLevelId(levelId);
    setIsLeftOut(isLeftOut);
    return Err_Success;
}

namespace {

// The direction of the wall at its point nearest to `point`; null for other elements.
XYZ getDirectionAt(const Element* element, const XYZ& point) {
    // A null result makes the dot product in flipForNewHost 0. That isn't below the negative
    // tolerance, so an unknown direction counts as not running the opposite way.
    const auto* wall = asKindOf<VWall>(element);
    const GCurve* curve = wall ? wall->getCurve_() : nullptr;
    double param = -1.0;
    XYZ direction;
    if (curve && curve->projectPoint(point, nullptr, &param) == Err_Success)
        curve->evaluate(param, false, nullptr, &direction);
    return direction;
}

// The direction of the insert's wall. For an in-place wall, it is derived from the insert itself.
XYZ getDirectionInHost(const FamilyInstance& insert, const XYZ& point) {
    // Reads the direction from the instance's current host, so it has to be called while the
    // instance still refers to the old one.
    if (asKindOf<VWall>(insert.getHost()))
        return getDirectionAt(insert.getHost(), point);
    const XYZ along = getShownPlace(insert).getX();
    // The shown X axis includes the flip, which is taken out again. A flipped insert with X at
    // (-1,0,0) gives (1,0,0).
    return insert.flippedX() ? -along : along;
}

}  // namespace

// Inserts are oriented by the direction of their wall. If the new wall runs the opposite way, the insert is flipped to
// compensate.
Err DBPlaceAnInstanceHelper::flipForNewHost(Element* newHost, const XYZ& point) {
    const FamilyInstance* instance = getInsert(m_insertIds.empty() ? ElementId() : m_insertIds[0]);
    if (!instance)
        return Err_Failure;
    // Directions (1,0,0) and (-1,0,0) give -1, so the new wall runs against the old one. Walls at
    // right angles give 0 and count as running the same way. Hosts other than walls don't get this
    // test.
    const bool runsAgainst = m_hostType == FamHost::Wall && vecDot(getDirectionInHost(*instance, point),
                                                                   getDirectionAt(newHost, point)) < -kVecTolerance;
    // `facing` is true if both flags agree. An insert that isn't left out, in a wall that runs the
    // same way, gives true; if the wall runs against the old one, it gives false.
    bool facing = getIsLeftOut() == runsAgainst, wasFlipped = false, hand = false;
    return flipElementsIfNecessaryInternal(true, false, &facing, &wasFlipped, &hand);
}

// ---- Position in the new host --------------------------------------------------------------------------------------

Err DBPlaceAnInstanceHelper::computePlacementData(const XYZ& point, const InstanceLink& instance, const Element* host,
                                                  XYZOut origin, double* hostParam, double* elevation,
                                                  ElementId* typeId, ElementId* levelId) {
    // The steps depend on their order: the level is looked up first, then the position and type,
    // and resolvePasteLevelId comes last because it fills in a level only if none was found.
    if (!instance || !hostParam || !elevation || !typeId || !levelId)
        return A_WARNED(Err_InvalidInput, "Invalid input argument.");
    *typeId = ElementId();
    // `typeId` was cleared before this, so it holds no old value if the level lookup fails.
    if (const Err err = getCurLevelIdAndElevation(instance, host, elevation, levelId))
        return err;
    if (const Err err = getOriginParamAndSymbolId(point, instance, host, origin, hostParam, typeId))
        return err;
    resolvePasteLevelId(instance, levelId);
    return Err_Success;
}

// If no level was found, the instance keeps its own. A placeholder level is replaced by the one it was copied from.
void DBPlaceAnInstanceHelper::resolvePasteLevelId(const InstanceLink& instance, ElementId* levelId) const {
    if (!instance || !levelId) {
        A_WARN("Invalid input argument.");
        return;
    }
    // A level that has already been found is kept, and an instance without a level of its own has
    // nothing to offer instead.
    const ElementId own = instance->getAssocLevelId();
    if (!own.isValid() || levelId->isValid())
        return;
    *levelId = own;
    if (!ElementCutting::isDummyParent(getADoc(), own))
        return;
    // Without the arguments the original level can't be looked up. The id then becomes invalid, so
    // that the instance doesn't stay on the placeholder.
    if (!m_findNewHostArgs)
        A_WARN("No m_pFindNewHostArgs in pRemapHelper");
    *levelId = m_findNewHostArgs ? m_findNewHostArgs->getSameDocOriginalParentId(
                                       own, !instanceNeedsTwoWayRef(getADoc(), instance.get()))
                                 : ElementId();
}

// Reports the fixed model axes X, Z and X together with false, whatever the instance is. A null
// instance causes a warning but gets the same answer.
bool DBPlaceAnInstanceHelper::getHostOrientInfo(const InstanceLink& instance, XYZOut hostX, XYZOut hostZ,
                                                XYZOut refDir) {
    if (!instance)
        A_WARN("Invalid input argument.");
    dbgOut(5).printf("RLM_DBG: getHostOrientInfo: no editor passed in.\n");
    hostX = vecGetBasis(0);
    hostZ = vecGetBasis(2);
    refDir = vecGetBasis(0);
    return false;
}

// The pick tolerance in model units. It shrinks as the view is enlarged: a model scale of 0.5 and
// a device scale of 8 give 2 / 4 = 0.5, and twice the model scale gives 0.25. Without a view, the
// vertex tolerance is used.
double DBPlaceAnInstanceHelper::getModelPickEps() const {
    const GView* view = getGView();
    if (!view)
        return TessEpsCntrl().getVertexEps();
    if (view->getProjection() == GView::Projection::Perspective)
        return view->getLocalPickEpsPerspective();
    return 2.0 / (view->getModelScale() * view->getDeviceScale());
}

// The result is a reference, so the identity has to be static to outlive the call.
const Trf& DBPlaceAnInstanceHelper::getInstanceTrf(ElementId) const {
    static const Trf kIdentity;
    return kIdentity;
}
