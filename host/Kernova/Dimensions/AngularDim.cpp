// Curves and faces extend from the centre towards the middle of what was drawn. A plane is unbounded, so its direction
// is chosen when the dimension is drawn, and then rotates with it.
#include "Kernova/Dimensions/AngularDim.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/ArcLengthDim.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Files/Upgrade.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

A_CLASS_DEF(AngularDim, DimWithSegRefs, A_CREATE)
A_FIELDS(AngularDim, 1, A_F_OPT(m_oArc, 1, 0, 0), A_F(m_backwardRefs), A_F(m_rotatingPlanes), A_F(m_hingePlanes),
         A_OBSOLETE("m_isUpToDate"))
A_CLASS_DEF(ArcLengthDim, AngularDim, A_CREATE)
A_FIELDS(ArcLengthDim, 1)

AngularDim::AngularDim() : m_oArc(new GArc) {}

// The frame has its origin at the centre, x along `startDir` and z along the normal, so `startDir`
// must be a unit vector perpendicular to `planeNormal`. The arc starts as a full turn; measuring
// uses its centre and radius.
AngularDim::AngularDim(ADocument* doc, OwnerArr<SegInPlaneRef> refs, const XYZ& center, double radius,
                       const XYZ& planeNormal, const XYZ& startDir)
    : DimWithSegRefs(doc, Trf(startDir, vecCross(planeNormal, startDir), planeNormal, center), std::move(refs)),
      m_oArc(new GArc(center, startDir, vecCross(planeNormal, startDir), radius, 0.0, 2.0 * std::numbers::pi)) {
    // The order matters. When a plane is tested, it isn't in the list yet, so its direction is the
    // one of its line as given, while that of the first reference is already settled for
    // comparison.
    for (int i = 0; getRef(i); ++i)
        if (isDrawnBackwards(i, startDir))
            m_backwardRefs.push_back(i);
    ElementEvaluator evaluator;
    // Values depend on the directions, so they are measured after the loop above. Segments that
    // can't be measured get no value.
    for (int seg = 0; seg < getNumSegs(evaluator); ++seg) {
        double value = 0.0;
        if (measureSeg(seg, &value) == Err_Success)
            writeMeasuredValue(seg, value);
    }
}

AngularDim::~AngularDim() = default;

// ---- Directions -----------------------------------------------------------------------------------------------------

bool AngularDim::isPlane(int index) const {
    return getDocument()->getElementAs<DatumPlane>(getRef(index)->getElementId()) != nullptr;
}

// Gives the direction of the reference's line in the plane of the dimension, turned to its proper
// side. For a curve, the middle decides: if it is at (-3, 0) from the centre and the line runs
// along (1, 0), the product is -3 and the result is (-1, 0). For a plane, `m_backwardRefs`
// decides. On failure, `dir` isn't written.
Err AngularDim::getOrientedRefDir(ElementEvaluator&, int index, XYZ* dir) const {
    const SegInPlaneRef* ref = getRef(index);
    Plane plane;
    getDimPlane(&plane);
    GLine line;
    if (!ref || ref->getSeg(plane, getDocument(), &line, getOwnerDBViewId()) != Err_Success)
        return Err_Failure;
    *dir = line.getDirection();
    if (isPlane(index) ? m_backwardRefs.contains(index)
                       : vecDot(*dir, line.getPoint(0.5) - m_oArc->getCenter()) < -kVecTolerance)
        *dir = -*dir;
    return Err_Success;
}

// The first plane follows the start direction of the dimension. The others follow their drawn line if it ends at the
// centre; otherwise they are within half a turn of the first.
bool AngularDim::isDrawnBackwards(int index, const XYZ& startDir) const {
    ElementEvaluator evaluator(this);
    XYZ dir, first;
    // Curves are never listed as backward, because their middle already orients them. A direction
    // that can't be found counts as forward.
    if (!isPlane(index) || getOrientedRefDir(evaluator, index, &dir) || getOrientedRefDir(evaluator, 0, &first))
        return false;
    // A first plane perpendicular to the start direction has no clear sign, so it goes on to the
    // rules below.
    if (const double onward = vecDot(startDir, dir); index == 0 && std::fabs(onward) > kVecTolerance)
        return onward < 0.0;
    XYZ ends[2];
    // The drawn ends are measured along `dir` from the centre. Ends at -5 and 0 lie behind it, so
    // the plane is backward; 0 and 5 are forward; -2 and 3 pass the centre and leave the choice to
    // the angle.
    getDocument()->getElementAs<DatumPlane>(getRef(index)->getElementId())->getDatumPlane(nullptr, &ends[0], &ends[1]);
    const auto [low, high] =
        std::minmax({vecDot(ends[0] - m_oArc->getCenter(), dir), vecDot(ends[1] - m_oArc->getCenter(), dir)});
    if (high - low > kVecTolerance && (almostEqual(low, 0.0) || almostEqual(high, 0.0)))
        return almostEqual(high, 0.0);
    // The tolerance makes exactly half a turn count as backward, so a plane parallel to the first
    // gets an angle of 0 rather than 180 degrees. The first plane compared with itself gives 0 and
    // stays forward.
    return vecAngle(first, dir, getDimPlaneNormal()) > std::numbers::pi - kVecTolerance;
}

// Turns the plane at the far side of the segment if the label differs from the measured angle by
// half a turn. With 30 degrees measured and 210 on the label, the cosine of the difference is -1,
// so the plane is turned and the segment then measures 210. A following segment that starts at
// this plane changes by half a turn as well.
void AngularDim::adaptToLabel(int seg, double value) {
    ElementEvaluator evaluator(this);
    // The modulo leads from the last reference back to the first, as in measureSeg.
    const int index = (seg + 1) % getNumWitnessRefs(evaluator);
    double measured = 0.0;
    if (getRotatingPlane(seg).isValid() || !isPlane(index) || measureSeg(seg, &measured) ||
        !almostEqual(std::cos(value - measured), -1.0))
        return;
    preTouch();
    if (const auto found = std::find(m_backwardRefs.begin(), m_backwardRefs.end(), index);
        found != m_backwardRefs.end())
        m_backwardRefs.erase(found);
    else
        m_backwardRefs.push_back(index);
    writeMeasuredValue(seg, value);  // an empty parameter adopts it
}

Err AngularDim::measureSeg(int seg, double* value) const {
    if (!isSegIndex(seg))
        return Err_InvalidInput;
    ElementEvaluator evaluator(this);
    XYZ dirs[2];
    for (int i = 0; i < 2; ++i)
        if (getOrientedRefDir(evaluator, (seg + i) % getNumWitnessRefs(evaluator), &dirs[i]) != Err_Success)
            return Err_Failure;
    *value = vecAngle(dirs[0], dirs[1], getDimPlaneNormal());
    // A parameter may be negative or more than a full turn. It keeps such a value while the planes keep their angle.
    const double current = getSegValue(evaluator, seg);
    // With 10 degrees measured, a current value of 370 or -350 differs by a full turn, so the
    // remainder is 0 and the value is kept. Arc lengths are left out because their current value
    // is a length, not an angle.
    if (!asKindOf<ArcLengthDim>(this) && almostEqual(std::remainder(*value - current, 2 * std::numbers::pi), 0.0))
        *value = current;
    return Err_Success;
}

// The angle is in radians, so a quarter turn at radius 2 gives a length of pi.
Err ArcLengthDim::measureSeg(int seg, double* value) const {
    const Err err = AngularDim::measureSeg(seg, value);
    *value *= getDimArc()->getRadius();
    return err;
}

// ---- The centre -----------------------------------------------------------------------------------------------------

void AngularDim::followReferences() {
    // Moves the centre to where the first two references cross. If either has no line in the
    // plane, the dimension stays where it is.
    Plane plane;
    getDimPlane(&plane);
    GLine lines[2];
    for (int i = 0; i < 2; ++i)
        if (!getRef(i) || getRef(i)->getSeg(plane, getDocument(), &lines[i], getOwnerDBViewId()) != Err_Success)
            return;
    // `across` is perpendicular to the second line, so `slope` is close to 0 if the lines are
    // parallel, and dividing by it is then avoided.
    const XYZ across = vecCross(getDimPlaneNormal(), lines[1].getDirection());
    const double slope = vecDot(lines[0].getDirection(), across);
    const XYZ way = lines[1].getOrigin() - lines[0].getOrigin();
    // Parallel lines that are apart leave the centre here. If they coincide, it moves straight
    // onto them and keeps its position along them.
    XYZ crossing = m_oArc->getCenter();
    // For a line through (0, 0) along x and one through (4, 3) along y, `across` is (-1, 0),
    // `slope` is -1 and the product with `way` is -4, which gives a crossing at (4, 0).
    if (std::fabs(slope) >= kVecTolerance)
        crossing = lines[0].getOrigin() + vecDot(way, across) / slope * lines[0].getDirection();
    else if (almostEqual(vecDot(way, across), 0.0))  // the lines coincide
        crossing = crossing - vecDot(crossing - lines[1].getOrigin(), across) * across;
    if (vecDist(crossing, m_oArc->getCenter()) > kVecTolerance)
        transformDimension(Trf::translation(crossing - m_oArc->getCenter()), nullptr);
}

Err AngularDim::transformDimension(const Trf& trf, Arr<Atom>* atoms) {
    const Err err = DimWithSegRefs::transformDimension(trf, atoms);
    // Directions and lengths are measured from the arc, so it must move together with the frame.
    // It stays if the base failed or `atoms` was passed.
    if (err == Err_Success && !atoms && m_oArc)
        m_oArc->transform(trf);
    return err;
}

void AngularDim::setHinge(int seg, ElementId rotatingPlane, const Arr<ElementId>& hingePlanes) {
    // Setting the same hinge again doesn't touch the element.
    if (rotatingPlane == getRotatingPlane(seg) && hingePlanes == m_hingePlanes)
        return;
    preTouch();
    // Rotating planes are kept per segment, and the list never shrinks here. The hinge planes are
    // shared, so setting them for one segment replaces them for all.
    m_rotatingPlanes.resize(std::max(m_rotatingPlanes.size(), seg + 1));
    m_rotatingPlanes[seg] = rotatingPlane;
    m_hingePlanes = hingePlanes;
}

void AngularDim::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                    DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // The planes are reported as referenced, not as parents: updateForDeletion copes with their
    // loss by giving up the hinge or part of it.
    if (referenced)
        for (const Arr<ElementId>* planes : {&m_rotatingPlanes, &m_hingePlanes})
            for (const ElementId id : *planes)
                if (id.isValid())
                    referenced->insert(id);
    DimWithSegRefs::addDeletionParents(args, parents, dependencies, referenced);
}

void AngularDim::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                   ADocument* doc) {
    // Segments without a rotating plane may hold invalid ids, which don't count as lost.
    const auto isLost = [&](ElementId id) { return id.isValid() && isDeleted(id); };
    // Losing the rotating plane of one segment clears those of all segments, along with the shared
    // hinge planes. This case is tested first because it leaves no hinge planes to filter.
    if (std::ranges::any_of(m_rotatingPlanes, isLost)) {
        preTouch();  // the hinge is found again
        m_rotatingPlanes.clear();
        m_hingePlanes.clear();
    } else if (std::ranges::any_of(m_hingePlanes, isLost)) {
        preTouch();  // it still follows the other plane
        m_hingePlanes.erase(std::remove_if(m_hingePlanes.begin(), m_hingePlanes.end(), isLost), m_hingePlanes.end());
    }
    DimWithSegRefs::updateForDeletion(args, isDeleted, doc);
}

// Has nothing left to do, but files list it, and those with an unknown upgrade are refused.
static const Upgrade kDirections("keepDirectionsOfAngles", ReleaseVersion::Release11,
                                 "5d0c7e1a-93b4-4f6e-8a27-c1be40f8d936", [](ADocument&) {});
