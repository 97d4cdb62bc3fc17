// Lets sketched openings cut beams, braces, columns and other components. A component that is cut gets its own solids.
// An opening that was pasted without its host finds a new host at its new position.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstOpeningAccessHelper"
#include "TovelDB/Helpers/OpeningAccessHelper.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/CurveTools.h"
#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/GeomTableIters.h"
#include "Formex/Geometry.h"
#include "Formex/SolidQueries.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Kernova/Sketches/SketchPlaneMoves.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GArc.h"
#include "Pictal/GEllipse.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"
#include "TovelDB/Project/RefIterTest.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Search/ElemIter.h"
#include "Types/FamilySymbol.h"

#include <cmath>
#include <limits>
#include <optional>

namespace {

// Answers the questions of the opening code for one FamilyInstance. Cutting first ties the sketch
// to the instance and then makes sure that it has its own solids. The queries about profiles and
// boxes work in the instance's coordinates, where the box of its type is parallel to the axes.
// Positions of reference faces are numbered by axis, three for each, and the same numbers are used
// for drawing, for tying a sketch and for finding a new host.
class FamInstOpeningAccessHelper : public OpeningAccessHelper {
public:
    using OpeningAccessHelper::OpeningAccessHelper;

    void addCutoutSketchGStep(ElementId sketchId) override;
    Err createPlaneRefOfReference(ElementId, int index, int, bool ofInstance, Owner<PlaneRef>* plane) const override;
    int getProfileLoopFlags(const Element* profile) const override;
    bool isOpeningHostCompatible(const Opening* opening) const override;
    bool fixedTrueQueryA() const override { return true; }
    Err replaceDummyHostOfOpening(ADocument* doc, Opening* opening, const kvo::Set<ElementId>* const* dummies,
                                  FindNewHostArgs* args, Element** newHost) const override;
    Err classifyProfileAgainstBox(const CurveLoop& profile, bool* isOutside, bool* enclosesBox,
                                  bool* reachesBoundary) const override;
    Err getBoxCenterAndSize(double* size, XYZOut center) const override;
    Err getNearestReferencesForSketch(const ADocument* doc, ElementId sketchId, Arr<GeomRef>* refs,
                                      bool* hasNoSketch) const override;
    bool fixedTrueQueryB() const override { return true; }

private:
    void moveSketchWithHost(Sketch* sketch) const;
    // Null, with a warning, if the element is of another kind, so each caller has to test the
    // result.
    const FamilyInstance* getFamilyInstance() const {
        const auto* instance = asKindOf<FamilyInstance>(getElement());
        if (!instance)
            A_WARN("Parent is not FamilyInstance");
        return instance;
    }
};

// ---- The bounding box of an instance, in its own coordinates --------------------------------------------------------

bool getTypeBox(const FamilyInstance& instance, Outline* box) {
    // This is the type's box, not yet placed by the instance's transform. `box` is left alone if
    // there is none.
    const FamilySymbol* type = instance.getComputedSymbol();
    XYZ low, high;
    if (!type || !type->getBBox(&low, &high))
        return false;
    *box = Outline(low, high);
    return true;
}

// `inverse` is written even on failure, so it may be used only if the result is true.
bool invertTrf(const Trf& trf, Trf* inverse) {
    Err err = Err_Success;
    *inverse = trf.invert(&err);
    if (err != Err_Success)
        A_WARN("Family instance's trf is not invertible.");
    return err == Err_Success;
}

// The part of a line that the solids cover.
struct Extent {
    // The limits start the wrong way round, so the first point sets both, and an extent without
    // points counts as empty.
    double m_start = 1e30, m_end = -1e30;

    void add(const Edge& edge, const Trf& trf, const GLine& line) {
        // Sampled at twice the density of the edge's own points: with 3 inner points there are 8
        // steps and 9 samples, and a straight edge without inner points still gives its ends and
        // its middle. Samples that can't be evaluated or projected are left out.
        const int numSteps = 2 * (edge.getNumInnerPnts() + 1);
        for (int i = 0; i <= numSteps; ++i) {
            XYZ point, foot;
            double param = 0.0;
            if (edge.evalxyz(double(i) / numSteps, &point) == Err_Success &&
                line.projectPoint(trf.mapPoint(point), &foot, &param) == Err_Success) {
                m_start = std::min(m_start, param);
                m_end = std::max(m_end, param);
            }
        }
    }
    // Solids that cover no more than a single point of the line are treated like none.
    bool isEmpty() const { return !(m_end > m_start + kVecTolerance); }
};

// The type draws a beam in a fixed length. The actual beam extends from one set-back end to the other.
bool getFramingBox(const FamilyInstance& beam, const Trf& toBeam, Outline* box) {
    // Width and height come from the type's box; only the x range is replaced. The beam must
    // therefore be driven by a straight line. `box` may already hold the type's box when this
    // returns false, and the caller then fills it again.
    const FamInstCurveDriver* driver = beam.getFamInstCurveDriver();
    const auto* line = driver ? asKindOf<GLine>(driver->getCurve()) : nullptr;
    if (!line || !getTypeBox(beam, box))
        return false;
    // The finest level comes first. A coarser one is used only if the finer has no solids that
    // cover a part of the line.
    for (const auto level : {ViewDetailLevel::Detailed, ViewDetailLevel::Middle, ViewDetailLevel::Coarse}) {
        Arr<const Geometry*> solids;
        Arr<Trf> trfs;
        if (beam.getGRep())
            parseForGeometry(beam.getGRep(), GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, level), &solids,
                             &trfs);
        Extent extent;
        for (int i = 0; i < solids.size(); ++i)
            for (int j = 0; solids[i]->getNumEdges() > 1 && j < solids[i]->getNumEdges(); ++j)
                extent.add(*solids[i]->getEdge(j), trfs[i], *line);
        if (extent.isEmpty())
            continue;
        const double start = toBeam.mapPoint(line->getPoint(extent.m_start, false)).x;
        const double end = toBeam.mapPoint(line->getPoint(extent.m_end, false)).x;
        XYZ low = box->getMin(), high = box->getMax();
        // The line may run against the x axis. A start at x = 9.5 and an end at x = 0.5 still give
        // the range from 0.5 to 9.5.
        low.x = std::min(start, end);
        high.x = std::max(start, end);
        *box = Outline(low, high);
        return true;
    }
    return false;
}

// The reference names the instance but carries the type's id for the face, which the last argument
// marks. The type must have a face at this position, because its id is read without a test.
GeomRef makeRef(const FamilyInstance& instance, const FamilySymbol& type, int position) {
    return GeomRef(instance.getId(), type.getRefFaceId(position), true);
}

}  // namespace

// ---- Cutting --------------------------------------------------------------------------------------------------------

// In a building the sketch must move with the instance, whatever it was drawn on. It gets its own plane, which depends
// on the instance's parallel outer plane.
void FamInstOpeningAccessHelper::moveSketchWithHost(Sketch* sketch) const {
    // Nothing is done inside a family, for a sketch that is already on this instance, or if the
    // sides can't be found. If no side is parallel to the sketch, it keeps the plane it was drawn
    // on.
    const FamilyInstance* instance = getFamilyInstance();
    const SketchPlane* drawnOn = sketch ? sketch->getSketchPlane() : nullptr;
    Arr<GeomRef> sides;
    if (!instance || instance->isInAFamily() || !drawnOn || drawnOn->getRefElem_() == instance ||
        getNearestReferencesForSketch(instance->getDocument(), sketch->getId(), &sides, nullptr))
        return;
    ADocument* doc = sketch->getDocument();
    // There is one side for each axis, so for a sketch parallel to a side of the box only one of
    // them can match.
    for (const GeomRef& side : sides) {
        Owner<PlaneRef> ref = newGeomOnPlaneRef(side);
        Trf frame;
        if (ref->getFrame(doc, &frame) || !vecsAreParallel(frame.getZ(), drawnOn->getZVector()))
            continue;
        // The sketch first gets a plane of its own in the old frame, and only then is the
        // reference to the side set. Otherwise the reference would go to the plane it was drawn
        // on, which other elements may share.
        Owner<PlaneRef> where(new DummyPlaneRef(drawnOn->getFrame()));
        sketch->setSketchPlaneId(doc->addElement(new SketchPlane(doc, std::move(where), sketch->getId())));
        SketchPlanePlaneRefWriteAccess::setPlaneRefOfAssociatedSketchPlane(sketch, std::move(ref));
        return;
    }
}

// The sketch is tied to the instance before the cut is added, so that the step already finds it on
// its final plane.
void FamInstOpeningAccessHelper::addCutoutSketchGStep(ElementId sketchId) {
    moveSketchWithHost(getElement()->getDocument()->getElementAs<Sketch>(sketchId));
    OpeningAccessHelper::addCutoutSketchGStep(sketchId);
    // A second opening finds the copy step of the first, so the solids are copied by one step
    // only.
    if (!CopyGeomToInstGStep::getCopyStep(getElement()))
        CopyGeomToInstGStep::addCopyGeomToInstGStep(getElement(), true);
}

// The opening's present host and this instance must have the same use, and it must be one of the
// three listed. A beam accepts the opening of another beam but not that of a brace, and a
// component with any other use accepts none.
bool FamInstOpeningAccessHelper::isOpeningHostCompatible(const Opening* opening) const {
    if (!opening)
        return A_WARNED(false, "Opening is gone.");
    const FamilyInstance* instance = getFamilyInstance();
    const auto* host = asKindOf<FamilyInstance>(opening->getHostElement());
    if (!instance || !host)
        return false;
    const StructuralType::Enum use = instance->getStructType();
    return (use == StructuralType::Beam || use == StructuralType::Brace || use == StructuralType::Column) &&
           host->getStructType() == use;
}

// ---- Position of a sketch -------------------------------------------------------------------------------------------

Err FamInstOpeningAccessHelper::createPlaneRefOfReference(ElementId, int index, int, bool ofInstance,
                                                          Owner<PlaneRef>* plane) const {
    const FamilyInstance* instance = getFamilyInstance();
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    // The order of the tests matters: the index is checked and the type is known to exist before
    // the face is asked for. `plane` is not touched if there is a problem.
    const char* problem = !ofInstance ? "Should not be here."
                          : index < 0 || index >= FamilySymbol::kNumRefFaces
                              ? "iTag is not valid for reference in family symbol."
                          : !type                    ? "Can not find family symbol"
                          : !type->getRefFace(index) ? "Can not reference face"
                                                     : nullptr;
    if (problem)
        return A_WARNED(Err_Failure, problem);
    *plane = newGeomOnPlaneRef(makeRef(*instance, *type, index));
    return Err_Success;
}

// The profile may be the sketch itself or an element that owns one. Without a sketch, or with a
// single loop, the result is 0.
int FamInstOpeningAccessHelper::getProfileLoopFlags(const Element* profile) const {
    constexpr int kHasSeveralLoops = 16;
    const auto* sketch = asKindOf<Sketch>(profile);
    if (const SketchHelper* helper = !sketch && profile ? profile->getSketchHelper() : nullptr)
        sketch = helper->getSketch();
    return sketch && sketch->getCurveLoops().size() >= 2 ? kHasSeveralLoops : 0;
}

Err FamInstOpeningAccessHelper::classifyProfileAgainstBox(const CurveLoop& profile, bool* isOutside, bool* enclosesBox,
                                                          bool* reachesBoundary) const {
    const FamilyInstance* instance = getFamilyInstance();
    Trf toInstance;
    if (!instance || !invertTrf(instance->getTrf(), &toInstance))
        return Err_Failure;
    // The transform changes the loop, so a copy is used and the caller's profile stays in model
    // coordinates.
    const Owner<CurveLoop> loop = profile.copy();
    Outline ofLoop, box;
    // Framing is compared with its actual length. If that can't be found, for instance because the
    // beam is curved, the type's box has to do, as for other categories.
    if (loop->transform(toInstance) != Err_Success || estimateCurveLoopBBox(*loop, &ofLoop) != Err_Success ||
        !((instance->getCategoryId() == OST_StructuralFraming && getFramingBox(*instance, toInstance, &box)) ||
          getTypeBox(*instance, &box))) {
        A_WARN("Can't compare the profile with the bounding box");
        return Err_Failure;
    }
    const XYZ low = ofLoop.getMin(), high = ofLoop.getMax(), boxLow = box.getMin(), boxHigh = box.getMax();
    // The first axis along which the loop has no extent. For an oblique profile there is none; the
    // value is then 3, and all three axes are compared.
    int across = 0;  // the axis perpendicular to the profile
    while (across < 3 && high[across] - low[across] > kVecTolerance)
        ++across;
    bool isBeside = false, isRound = true, reaches = false;
    for (int axis = 0; axis < 3; ++axis) {
        if (axis == across)
            continue;
        // In a box from 0 to 10, a loop from 4 to 6 doesn't reach the boundary, but one from 4 to
        // 10 does, because touching counts. One axis is enough.
        reaches |= low[axis] < boxLow[axis] + kVecTolerance || boxHigh[axis] < high[axis] + kVecTolerance;
        // A loop from 10 to 12 only touches the box and is already beside it. Again one axis is
        // enough.
        isBeside |= high[axis] < boxLow[axis] + kVecTolerance || boxHigh[axis] < low[axis] + kVecTolerance;
        // This has to hold on every compared axis, and with a clear margin: from -1 to 11 goes
        // round a box from 0 to 10, but from 0 to 11 doesn't.
        isRound &= low[axis] <= boxLow[axis] - kVecTolerance && high[axis] >= boxHigh[axis] + kVecTolerance;
    }
    if (isOutside)
        *isOutside = isBeside;
    if (enclosesBox)
        *enclosesBox = isRound;
    if (reachesBoundary)
        *reachesBoundary = reaches;
    return Err_Success;
}

// The centre is returned in model coordinates, the size as a length for which the caller may pass
// null.
Err FamInstOpeningAccessHelper::getBoxCenterAndSize(double* size, XYZOut center) const {
    const FamilyInstance* instance = getFamilyInstance();
    Outline box;
    if (!instance || !getTypeBox(*instance, &box))
        return A_WARNED(Err_Failure, "No bounding box");
    const XYZ extent = box.getSize();
    const double largest = std::max({extent.x, extent.y, extent.z});
    center = box.getCenter();
    if (largest <= kVecTolerance)
        return A_WARNED(Err_Failure, "The bounding box of the family symbol is too small");
    // Twice the longest side: a box of 12 by 1 by 0.5 gives 24, so that something of this size
    // around the centre extends beyond the box in each direction of its axes.
    if (size)
        *size = 2.0 * largest;
    center = instance->getTrf().mapPoint(box.getCenter());
    return Err_Success;
}

// On success there are three references, in the order x, y, z, each to the low or the high side of
// that axis. `hasNoSketch` is set even if the call fails, so that a caller can tell a missing
// sketch from other reasons.
Err FamInstOpeningAccessHelper::getNearestReferencesForSketch(const ADocument* doc, ElementId sketchId,
                                                              Arr<GeomRef>* refs, bool* hasNoSketch) const {
    const auto* sketch = doc->getElementAs<Sketch>(sketchId);
    if (hasNoSketch)
        *hasNoSketch = !sketch;
    const FamilyInstance* instance = getFamilyInstance();
    Trf toInstance;
    if (!sketch || !instance || !invertTrf(instance->getTrf(), &toInstance))
        return Err_NotApplicable;
    Outline box;
    if (!getTypeBox(*instance, &box))
        return A_WARNED(Err_NotApplicable, "No bounding box");
    Outline drawn;
    for (int i = 0; i < sketch->getNumCurveElems(); ++i) {
        const GCurve* curve = sketch->getCurveElem(i)->getCurve();
        // The ends of a full circle are one and the same point on its rim, so round curves are
        // represented by their centres.
        if (const auto* arc = asKindOf<GArc>(curve)) {
            drawn.addPoint(arc->getCenter());
        } else if (const auto* ellipse = asKindOf<GEllipse>(curve)) {
            drawn.addPoint(ellipse->getCenter());
        } else {
            drawn.addPoint(curve->getEnd(0));
            drawn.addPoint(curve->getEnd(1));
        }
    }
    const XYZ low = toInstance.mapPoint(drawn.getMin()), high = toInstance.mapPoint(drawn.getMax());
    for (int axis = 0; axis < 3; ++axis) {
        // The low sides are compared with each other and the high sides with each other. In a box
        // from 0 to 10, a sketch from 2 to 3 is 2 away from the low side and 7 from the high one,
        // so the low side is taken. A tie also goes to the low side.
        const bool isLow = std::abs(box.getMin()[axis] - low[axis]) <= std::abs(box.getMax()[axis] - high[axis]);
        // The position is three times the axis plus 0 for the low or 2 for the high side, so the
        // high side in z is 3 * 2 + 2 = 8.
        refs->push_back(makeRef(*instance, *instance->getComputedSymbol(), 3 * axis + (isLow ? 0 : 2)));
    }
    return Err_Success;
}

// ---- A new host for a pasted opening --------------------------------------------------------------------------------

namespace {

const ElemIterTestCoverageContext kNewHostContext("context_FamInstOpeningAccessHelper_0");

// The opening's own box is preferred. It may be missing or empty, and then the curves of the
// sketch supply one, starting from a fresh box so that nothing of the first attempt remains.
bool getOpeningBox(const Opening& opening, const Sketch& sketch, Outline* box) {
    if (opening.getBBox(box) && !box->isEmpty())
        return true;
    *box = Outline();
    for (int i = 0; i < sketch.getNumCurveElems(); ++i)
        sketch.getCurveElem(i)->getCurve()->addToBBox(box);
    return !box->isEmpty();
}

// The corners of the opening in the former host, otherwise those of the sketch.
Arr<XYZ> findCorners(const FamilyInstance& formerHost, const Sketch& sketch) {
    Arr<XYZ> corners;
    if (const CutoutSketchGStep* step = getCutoutSketchGStep(&formerHost, sketch.getId()))
        for (ActiveEdgeTableIter it(*step); !it.isDone(); it.increment()) {
            const auto* edge = asKindOf<Edge>(it.getNode());
            for (int side = 0; edge && side < 2; ++side) {
                const Face* face = edge->getFace(side);
                XYZ corner;
                // Faces made by the cut itself are skipped, so that the corner is taken on the
                // face of the host that the cut breaks through. An edge between two faces of the
                // cut gives no corner.
                if (!face || formerHost.getGeomGeneratorIdFromId(face->getTag()) == step->getId())
                    continue;
                if (edge->evalxyz(0.0, &corner, nullptr, face) == Err_Success)
                    corners.push_back(corner);
                // One corner for each edge is enough, so the other side is not looked at any more.
                break;
            }
        }
    // The number of curves is fixed before the loop starts, so the first corner added doesn't end
    // it. If the step already gave corners, it is 0.
    for (int i = corners.empty() ? sketch.getNumCurveElems() : 0; i-- > 0;)
        corners.push_back(sketch.getCurveElem(i)->getCurve()->getEnd(0));
    return corners;
}

// The axis nearest to the normal; -1 if it is too oblique.
int getMainAxis(const XYZ& normal) {
    // A unit normal of (0.6, 0.6, 0.53) has no component above 0.7 and gives -1. At exactly 45
    // degrees between x and y both are about 0.707, and the first axis wins.
    for (int axis = 0; axis < 3; ++axis)
        if (std::abs(normal[axis]) > 0.7)
            return axis;
    return -1;
}

// Chooses among the elements hit by rays from the opening. Members with the same use come first, then faces parallel to
// the sketch.
class HostSearch {
public:
    // The former position is used for hosts that are taken for their use or for a parallel face.
    // Hosts taken by distance get one from the axis of the face that was hit.
    HostSearch(StructuralType::Enum use, int position) : m_use(use), m_formerPosition(position) {}

    const FamilyInstance* getHost() const { return m_host; }
    int getPosition() const { return m_position; }  // of the reference face that the sketch is on; -1 if none

    void look(const FamilyInstance& candidate, const Arr<XYZ>& corners, const XYZ& direction) {
        // The type's solids are placed by the candidate's transform, so openings that already cut
        // the candidate don't get in the way of the rays.
        const FamilySymbol* type = candidate.getComputedSymbol();
        Arr<const Geometry*> solids;
        Arr<Trf> trfs;
        if (type)
            parseForGeometryIn3d(type->getGRep(), &solids, &trfs, candidate.getTrf());
        for (const XYZ& corner : corners)
            for (int i = 0; i < solids.size(); ++i) {
                Trf toSolid;
                TargetHitStruct hit;
                // Open geometry and solids whose transform can't be inverted are left out.
                if (solids[i]->isGeometryOpen() || !invertTrf(trfs[i], &toSolid))
                    continue;
                // Each ray is brought into the solid's coordinates, so the normals compared later
                // are in the same system as `along`.
                const XYZ along = toSolid.mapVector(direction);
                if (rayHitsTarget(toSolid.mapPoint(corner), along, *solids[i], 0.5, &hit) == Err_Success && hit.isHit)
                    judge(candidate, hit, along);
            }
    }

private:
    // Called for one hit at a time and keeps the best so far. The tests go from strong to weak:
    // the same use, then a face parallel to the sketch, then the distance. A weaker one decides
    // only between hits that the stronger ones leave equal.
    void judge(const FamilyInstance& candidate, const TargetHitStruct& hit, const XYZ& along) {
        constexpr double kReach = 1.000000001;
        // A hit further than this behind the corner can't replace a host that has already been
        // found, but it may still supply the first one.
        if (m_host && hit.param < -0.5)
            return;
        XYZ normal;
        hit.face->evaluate(hit.uv, nullptr, &normal);
        const int axis = getMainAxis(normal);
        const bool isSameUse = candidate.getStructType() == m_use;
        // A candidate with the same use replaces one with another use at any distance, and from
        // then on candidates with another use are ignored.
        if (m_isSameUse != isSameUse) {
            if (isSameUse && axis >= 0)
                take(candidate, hit, m_formerPosition);
            return;
        }
        const bool isParallel = hit.face->isPlanar() && vecsAreParallel(normal, along);
        // Until a parallel face is found, curved faces don't count, and the first parallel one is
        // taken whatever its distance, provided that its normal has a main axis.
        if (!m_isParallel) {
            if (!hit.face->isPlanar())
                return;
            if (isParallel) {
                if (axis >= 0) {
                    take(candidate, hit, m_formerPosition);
                    m_isParallel = true;
                }
                return;
            }
        }
        // On the same host the smaller parameter wins, even if negative: -0.4 replaces 0.3.
        // Another host must also be no further away in absolute terms, so there -0.4 loses against
        // 0.3, but -0.2 wins.
        const bool isFarther =
            m_host && (hit.param > m_distance - kVecTolerance ||
                       (m_host != &candidate && std::abs(hit.param) > std::abs(m_distance) + kVecTolerance));
        // Once a parallel face is known, only parallel ones can replace it. The position here is
        // neither the low nor the high one of the axis but the one numbered between them.
        if (std::abs(hit.param) <= kReach && !isFarther && (!m_isParallel || isParallel) && axis >= 0)
            take(candidate, hit, 3 * axis + 1);
    }
    void take(const FamilyInstance& candidate, const TargetHitStruct& hit, int position) {
        m_host = &candidate;
        m_distance = hit.param;
        m_position = position;
        // The flag is only ever set, never cleared, which keeps a host with the former use from
        // being replaced by one with another.
        m_isSameUse |= candidate.getStructType() == m_use;
    }

    StructuralType::Enum m_use;
    int m_formerPosition;
    const FamilyInstance* m_host = nullptr;
    // Counts only once there is a host, because the comparison of distances is skipped before
    // that.
    double m_distance = std::numeric_limits<double>::infinity();
    int m_position = -1;
    bool m_isSameUse = false, m_isParallel = false;
};

// The reference face of the former host that the sketch was drawn on.
int getPositionOfSketch(const FamilyInstance& formerHost, const PlaneRef* ref) {
    // The sketch's plane refers to a face by its tag, which is compared with the ids of the type's
    // reference faces. The result is -1 if the plane refers to no face or to one that isn't among
    // them.
    const GeomRef* geomRef = ref ? ref->getDefiningGeomRef() : nullptr;
    const FamilySymbol* type = formerHost.getComputedSymbol();
    for (int i = 0; geomRef && type && i < FamilySymbol::kNumRefFaces; ++i)
        if (type->getRefFace(i) && type->getRefFaceId(i) == geomRef->getGeomTag())
            return i;
    return -1;
}

}  // namespace

// This helper belongs to the former host, whose use, transform and cut guide the search. The steps
// are: find the corners, shoot rays from them at the components nearby, and tie sketch and opening
// to the best one. The opening itself gets its new host only after the sketch has been moved
// successfully.
Err FamInstOpeningAccessHelper::replaceDummyHostOfOpening(ADocument* doc, Opening* opening,
                                                          const kvo::Set<ElementId>* const* dummies,
                                                          FindNewHostArgs* args, Element** newHost) const {
    Sketch* sketch = opening ? opening->getSketch() : nullptr;
    if (!sketch)
        return A_WARNED(Err_Failure, opening ? "Opening is not sketch-based." : "Where is the opening?");
    const SketchPlane* plane = sketch->getSketchPlane();
    const ElementId formerId = opening->getHostId();
    const kvo::Set<ElementId>* replaced = dummies ? *dummies : nullptr;
    // The host is not one of the dummies, so the opening keeps it. Only a plane without a valid
    // element is worth a warning.
    if (!replaced || !replaced->count(formerId)) {
        if (!plane || !plane->getRefElemId_().isValid())
            A_WARN("Opening is ok, but its SketchPlane has a dummy");
        return Err_Success;
    }
    // Giving up still returns success. The opening is marked through `args` and reports its own
    // paste error, so the caller isn't stopped by it.
    const auto giveUp = [&] {
        args->setRequestMoribund_deprecated();
        opening->postOpeningPasteError();
        return Err_Success;
    };
    const FamilyInstance* formerHost = getFamilyInstance();
    Outline place;
    if (!formerHost || !plane || !getOpeningBox(*opening, *sketch, &place))
        return giveUp();
    // The box is widened by 0.5 to the sides and by 1 up and down, so that components just beside
    // the opening are considered too. An opening from z = 3 to 4 looks for hosts between 2 and 5.
    place.setOutline_(place.getMin() - XYZ(0.5, 0.5, 1.0), place.getMax() + XYZ(0.5, 0.5, 1.0));

    const Arr<XYZ> corners = findCorners(*formerHost, *sketch);
    const PlaneRef* formerRef = plane->getRestrictedPlaneRefAccess().getPlaneRef();
    HostSearch search(formerHost->getStructType(), getPositionOfSketch(*formerHost, formerRef));
    const TwoWayRefIterTest mayBeReferredTo(formerHost);
    // If the opening doesn't suit its former host, no candidate is looked at, and the missing host
    // leads to giveUp below.
    if (isOpeningHostCompatible(opening))
        for (ElemIter it(*doc, kNewHostContext, ElemIterOption::WholeDocument, &mayBeReferredTo); !it.isDone();
             it.increment()) {
            const auto* candidate = asKindOf<FamilyInstance>(it.getElement());
            // Dummies are no candidates, except for the former host itself if the arguments allow
            // the opening to keep it.
            const bool isKept = it.elementId() == formerId && args->canKeepDummyHost();
            Outline box;
            if (candidate && (isKept || !replaced->count(it.elementId())) && candidate->getBBox(&box) &&
                box.intersects(place))
                search.look(*candidate, corners, sketch->getNorm());
        }
    // The search only reads its candidates, but the caller receives the chosen host as an element
    // that it may change.
    auto* host = const_cast<FamilyInstance*>(search.getHost());
    const FamilySymbol* type = host ? host->getComputedSymbol() : nullptr;
    if (!type || !type->getRefFace(search.getPosition()))
        return giveUp();

    // The sketch stays where it was pasted, and follows the new host from now on.
    Owner<PlaneRef> ref = newGeomOnPlaneRef(makeRef(*host, *type, search.getPosition()));
    // This comes before the opening is changed, so on failure it still has its former host.
    if (moveSketchCurvesToPlaneRef4export(sketch, *ref) != Err_Success) {
        A_WARN("unhandled plane error");
        return giveUp();
    }
    opening->setHostId(host->getId());
    if (newHost)
        *newHost = host;
    return SketchPlanePlaneRefWriteAccess::setPlaneRefOfAssociatedSketchPlane(sketch, std::move(ref));
}

// ---- The helper of an instance --------------------------------------------------------------------------------------

OpeningAccessHelper* FamilyInstance::getOpeningAccessHelper() {
    // The helper is made on first use and belongs to the instance, so the returned pointer is
    // valid only as long as the instance keeps it.
    if (!m_openingAccessHelper)
        m_openingAccessHelper = std::make_shared<FamInstOpeningAccessHelper>(this);
    return m_openingAccessHelper.get();
}

// The first call may have to create the helper, which writes to the instance, so the const
// overload goes through the other one.
const OpeningAccessHelper* FamilyInstance::getOpeningAccessHelper() const {
    return const_cast<FamilyInstance*>(this)->getOpeningAccessHelper();
}
