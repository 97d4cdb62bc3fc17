// Casts rays through the outlines of an insert's cuts, in the direction of the cut. Rays that miss the insert's wall
// may hit an adjoining wall that continues it.
#define A_SOURCE "Elem\\PlaceAnInstanceHelper"
#include "Placement/InsertFit.h"

#include "Formex/CurveLoop.h"
#include "Formex/FaceTools.h"
#include "Formex/Plane.h"
#include "Hosting/InsertHostFaces.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Project/RefIterTest.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Types/FamilySymbol.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/VWall.h"
#include "Wallix/WallNeighbors.h"

#include <vector>

namespace {

// The side faces of walls are without cut-outs, and in model coordinates.
bool isMet(const Face& side, const GLine& ray, double tolerance) {
    Arr<UV> hits;
    return intersectFaceWithLine(side, ray, &hits, tolerance, true);
}

// Holds the rays that have hit neither the host's side face nor a face passed to removeRaysHitting
// since they were added. It keeps references to the instance and the face, so both must outlive
// it.
class MissedRays {
public:
    MissedRays(const FamilyInstance& instance, const Face& hostSide, double tolerance)
        : m_instance(instance), m_hostSide(hostSide), m_tolerance(tolerance) {}

    bool empty() const { return m_rays.empty(); }

    // Tests the start of each curve, and the middle of curved ones.
    void addCorners() {
        // In a closed outline the end of a curve is the start of the next, so starts are enough
        // for straight edges. An arch needs its middle too: one that springs at height 7 and peaks
        // at 8.5 leaves a wall of height 8 only there.
        forEachCurve([this](const GCurve& curve, const XYZ& direction) {
            add(curve.getPoint(0.0), direction);
            if (!asKindOf<GLine>(&curve))
                add(curve.getPoint(0.5), direction);
        });
    }
    // Tests points in between, for walls that contain no corner of the outline.
    void addMissedCutSamples() {
        // Gives 15 points per curve, at 1/16 to 15/16, because addCorners has covered the starts.
        // On a straight edge of length 4 they are 0.25 apart, so a narrower strip of wall can fall
        // between two of them.
        constexpr int kPieces = 16;
        forEachCurve([this](const GCurve& curve, const XYZ& direction) {
            for (int k = 1; k < kPieces; ++k)
                add(curve.getPoint(double(k) / kPieces), direction);
        });
    }
    bool removeRaysHitting(const Face& side) {
        return std::erase_if(m_rays, [&](const GLine& ray) { return isMet(side, ray, m_tolerance); }) > 0;
    }

private:
    // Hands over each curve in the coordinates of the type but the direction already in those of
    // the model; add() maps the points. Without a type there are no rays, and the insert counts as
    // having missed nothing.
    template <class Work>
    void forEachCurve(Work work) const {
        const FamilySymbol* type = m_instance.getComputedSymbol();
        for (int i = 0; type && i < type->getNumCuts(); ++i) {
            const CurveLoop* outline = nullptr;
            XYZ direction;
            if (!type->getCut(i, &outline, direction.data(), nullptr) || !outline)
                continue;
            direction = m_instance.getTrf().mapVector(direction);
            for (const GCurve* curve : *outline) {
                if (curve)
                    work(*curve, direction);
                else
                    A_WARN("No GCurve");
            }
        }
    }
    void add(const XYZ& inType, const XYZ& direction) {
        // Being unbounded, the ray meets a wall on either side of the outline, whichever way the
        // cut points.
        const GLine ray = GLine::unbounded(m_instance.getTrf().mapPoint(inType), direction);
        if (!isMet(m_hostSide, ray, m_tolerance))
            m_rays.push_back(ray);
    }

    const FamilyInstance& m_instance;
    const Face& m_hostSide;
    const double m_tolerance;
    std::vector<GLine> m_rays;
};

// Rays that hit no wall at all are ignored: there the insert just projects beyond its walls. Returns false if the
// insert overlaps others or can't be tested.
bool findExtraHostsAndTestFit(ADocument* doc, ElementId instanceId, const Element* host, double tolerance,
                              Arr<ElementId>* extraHosts, const kvo::Closure1<const VWall&, bool>& acceptsInserts) {
    const auto* instance = doc->getElementAs<FamilyInstance>(instanceId);
    if (const auto* wall = asKindOf<VWall>(host); wall && instance) {
        // Without this face there is nothing to test against, so the insert is reported as not
        // fitting before overlaps are even looked at.
        const Face* hostSide = wall->getSideFace_(0);
        if (!hostSide)
            return false;
        MissedRays missed(*instance, *hostSide, tolerance);
        missed.addCorners();
        // If all corner rays hit the host, neighbors are not searched and the points in between
        // are not sampled.
        if (!missed.empty()) {
            const Arr<VWall*> neighbors =
                findAllParallelNbrs(doc, wall, [&](const VWall& other) { return acceptsInserts(other); });
            const TwoWayRefIterTest mayRefer(wall);
            const auto giveToNeighbors = [&] {
                for (const VWall* neighbor : neighbors) {
                    const ElementId id = neighbor->getId();
                    // The caller may pass a list that already has entries, and the second round
                    // meets walls added by the first. Neither may be appended twice.
                    const bool isKnown = extraHosts->contains(id);
                    const Face* side = neighbor->getSideFace_(0);
                    if (!side || (isKnown && ElementCutting::isDummy(doc, id)) || !mayRefer.testId(doc, id))
                        continue;
                    // The removal has to stand first in the condition, so that known walls take
                    // their rays as well. Otherwise a later neighbor that covers the same spot
                    // would be added for rays that are already accounted for.
                    if (missed.removeRaysHitting(*side) && !isKnown)
                        extraHosts->append(id);
                }
            };
            giveToNeighbors();
            missed.addMissedCutSamples();
            giveToNeighbors();
        }
    }
    const auto* hostObject = asKindOf<HostObj>(host);
    // A host that isn't a HostObj can't be asked about overlaps, and passes.
    return !hostObject || !hostObject->elementOverlapsInserts(instanceId);
}

Owner<FailureMessage> makeOverlapWarning(ElementId instanceId) {
    Owner<FailureMessage> warning(new FailureMessage(FamilyFailures::MightntPlaceInsertsWarning, {instanceId}));
    warning->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(instanceId));
    return warning;
}

}  // namespace

// Checks only for overlaps with other inserts; it neither casts rays nor looks for more hosts.
void placeAnInstanceUtils::warnOfOverlap(FamilyInstance* instance) {
    const auto* host = asKindOf<const HostObj>(instance->getHostElem());
    if (host && host->elementOverlapsInserts(instance->getId()))
        instance->getDocument()->postFailure(makeOverlapWarning(instance->getId()));
}

Err placeAnInstanceUtils::testInsertFitsInHost(bool silent, ADocument* doc, ElementId instanceId, const Element* host,
                                               double tolerance, Arr<ElementId>* extraHosts,
                                               const kvo::Closure1<const VWall&, bool>& acceptsInserts,
                                               Owner<FailureMessage>* failure) {
    // The search stands before `silent`, so extraHosts is filled even if no warning is wanted. A
    // poor fit isn't an error: callers learn of it from the warning, not from the returned value.
    if (findExtraHostsAndTestFit(doc, instanceId, host, tolerance, extraHosts, acceptsInserts) || silent)
        return Err_Success;
    Owner<FailureMessage> warning = makeOverlapWarning(instanceId);
    // A caller that passes `failure` receives the warning and decides whether to post it. It is
    // left untouched if the insert fits.
    if (failure)
        *failure = std::move(warning);
    else
        doc->postFailure(std::move(warning));
    return Err_Success;
}

// ---- Directions on the host ----------------------------------------------------------------------------------------

namespace {

bool getNormalOfWorkPlane(const FamilyInstance& instance, XYZ* normal) {
    const SketchHelper* helper = instance.getSketchHelper();
    ElementId planeId;
    Owner<Plane> plane;
    if (!helper || !helper->hasOrCanHaveWorkPlaneParam(&planeId, &plane, true))
        return false;
    // A plane element takes precedence over a bare plane. If the id belongs to something other
    // than a SketchPlane, the result is false, without falling back on `plane`.
    if (planeId.isValid()) {
        const auto* workPlane = instance.getDocument()->getElementAs<SketchPlane>(planeId);
        return workPlane && workPlane->getNormFromPlaneRef(normal) == Err_Success;
    }
    if (plane)
        *normal = plane->getNorm();
    return bool(plane);
}

bool getNormalOfHostFace(const FamilyInstance& instance, XYZ* normal) {
    const Element* host = instance.getHostElem();
    if (!host)
        return A_WARNED(false, "Expected family to have a host");
    XYZ origin;
    instance.getInstanceOrigin(&origin);
    UV uv;
    const int faceId = getFaceIdForInsert(host, origin, nullptr, &uv, -1, true);
    Trf trf;
    const auto* face =
        faceId == -1 ? nullptr
                     : asKindOf<Face>(getGNodeFromGeomRef(host, getGeomRefForGeomTagMaybeShared(host, faceId), &trf));
    // The face is evaluated at the uv that getFaceIdForInsert found for the origin. A nonzero
    // result means failure; otherwise the normal is still in the face's own coordinates and has to
    // be mapped by trf.
    if (!face || face->evaluate(uv, nullptr, normal))
        return false;
    *normal = trf.mapVector(*normal);
    return true;
}

}  // namespace

bool placeAnInstanceUtils::getInsertHostAndFamInstTrfInformation(const FamilyInstance* instance, XYZOut hostDirection,
                                                                 XYZOut upDirection, XYZOut refDirection) {
    XYZ normal;
    if (!(instance->isWorkPlaneBasedInst() ? getNormalOfWorkPlane(*instance, &normal)
                                           : getNormalOfHostFace(*instance, &normal)))
        return false;
    const XYZ up(0, 0, 1);
    XYZ along(1, 0, 0);
    // The horizontal direction along the host is the cross product of up and the normal: (0, 0, 1)
    // and (0, -1, 0) give (1, 0, 0). On a floor or ceiling the two are parallel and have no such
    // product, so the X axis stands in. It is set again after a failed call, which may have
    // written to `along`.
    if (!vecsAreParallel(normal, up) && vecCrossUnit(up, normal, &along))
        along = {1, 0, 0};
    // The outputs are written only from here on, so they keep their values if no normal was found.
    hostDirection = along;
    upDirection = up;
    instance->getRefDir(refDirection);
    return true;
}
