#include "Kernova/Dimensions/LinearConstraint.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Dimensions/ArcLengthDim.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Dimensions/LinearDimString.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/FamilyHelper.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

A_CLASS_DEF(LinearConstraint, DimWithSegRefs, A_CREATE)
A_FIELDS(LinearConstraint, 1, A_F(m_kind), A_F(m_directionType))
A_CLASS_DEF(AngularDim, DimWithSegRefs, A_CREATE)
A_FIELDS(AngularDim, 1, A_F_OPT(m_oArc, 1, 0, 0), A_F(m_backwardRefs), A_F(m_hingePlanes))
A_CLASS_DEF(ArcLengthDim, AngularDim, A_CREATE)
A_FIELDS(ArcLengthDim, 1)

LinearConstraint::LinearConstraint() = default;
LinearConstraint::~LinearConstraint() = default;

LinearConstraint::LinearConstraint(ADocument* doc, OwnerArr<SegInPlaneRef> refs, const XYZ& dir, const XYZ& planeNormal,
                                   const XYZ& origin)
    : DimWithSegRefs(doc, Trf(dir, vecCross(planeNormal, dir), planeNormal, origin), std::move(refs)) {
    ElementEvaluator evaluator;
    for (int seg = 0; seg < getNumSegs(evaluator); ++seg) {
        double value = 0.0;
        if (measureSeg(seg, &value) == Err_Success)
            writeMeasuredValue(seg, value);
    }
}

LinearConstraint* LinearConstraint::create(ADocument* doc, const Arr<GeomRef>& refs, const XYZ& dir,
                                           const XYZ& planeNormal, ElementId sketch, ElementId view) {
    XYZ unitDir = dir, unitNormal = planeNormal;
    if (refs.size() < 2 || vecUnit(&unitDir) != Err_Success || vecUnit(&unitNormal) != Err_Success ||
        !vecsAreOrthogonal(unitDir, unitNormal))
        return nullptr;
    const auto isComponent = [doc](const GeomRef& ref) { return doc->getElementAs<Instance>(ref.getElementId()); };
    const bool mayBeOutdated = std::ranges::any_of(refs, isComponent);  // planes and lines are always up to date
    const EarlierCalls::Whole call(mayBeOutdated ? doc : nullptr);

    // References are sorted along the measuring direction, so that no value is negative.
    struct Placed {
        GeomRef ref;
        double position;
    };
    std::vector<Placed> placed;
    for (const GeomRef& ref : refs) {
        double position = 0.0;
        if (getPositionAlongDir(doc, GeomSegInPlaneRef(ref), unitDir, unitNormal, &position, view) != Err_Success)
            return nullptr;
        placed.push_back({ref, position});
    }
    std::stable_sort(placed.begin(), placed.end(),
                     [](const Placed& a, const Placed& b) { return a.position < b.position - kVecTolerance; });

    OwnerArr<SegInPlaneRef> owned;
    for (const Placed& entry : placed)
        owned.append(new GeomSegInPlaneRef(entry.ref));
    auto* dimension = new LinearConstraint(doc, std::move(owned), unitDir, unitNormal, XYZ());
    if (view.isValid())
        dimension->setOwnerDBViewId(view);
    doc->addElement(dimension);
    if (sketch.isValid())
        dimension->setSketchId(sketch);
    return dimension;
}

void LinearConstraint::setKind(Kind::Enum kind) {
    preTouch();
    m_kind = kind;
}

void LinearConstraint::setDirectionType(DirectionType::Enum type) {
    preTouch();
    m_directionType = type;
}

Err LinearConstraint::measureSeg(int seg, double* value) const {
    if (!isSegIndex(seg))
        return Err_InvalidInput;
    double ends[2] = {0.0, 0.0};
    for (int i = 0; i < 2; ++i)
        if (getPositionAlongDir(getDocument(), *getRef(seg + i), getDimDir(), getDimPlaneNormal(), &ends[i],
                                getOwnerDBViewId()) != Err_Success)
            return Err_Failure;
    *value = ends[1] - ends[0];
    return Err_Success;
}

// If elements have changed their order, for instance because a column was moved past its neighbour, the dimension
// measures them in the new order. Segments of a dimension with constraints or custom texts keep their references.
static bool sortReferences(LinearConstraint* dimension) {
    ElementEvaluator evaluator(dimension);
    const auto* withTexts = asKindOf<LinearDimString>(dimension);
    bool isPlain = !getFamilyOf(dimension) && !dimension->getSketchAnyId().isValid() && !dimension->isConstraint();
    for (int seg = 0; isPlain && withTexts && seg < dimension->getNumSegs(evaluator); ++seg)
        isPlain = withTexts->getSegText(seg).isEmpty();
    const int count = dimension->getNumWitnessRefs(evaluator);
    std::vector<std::pair<double, GeomRef>> places;
    for (int i = 0; isPlain && i < count; ++i) {
        const auto* ref = asKindOf<SegInPlaneRef>(dimension->getWitnessRef(evaluator, i));
        double position = 0.0;
        if (!ref || ref->getNumGeomRefs() != 1 ||
            getPositionAlongDir(dimension->getDocument(), *ref, dimension->getDimDir(), dimension->getDimPlaneNormal(),
                                &position, dimension->getOwnerDBViewId()) != Err_Success)
            return false;
        places.emplace_back(position, *ref->getGeomRef(0));
    }
    const auto isBefore = [](const auto& a, const auto& b) { return a.first < b.first - kVecTolerance; };
    if (std::is_sorted(places.begin(), places.end(), isBefore))
        return false;
    if (std::is_sorted(places.rbegin(), places.rend(), isBefore) &&
        almostEqual(places[0].first - places[1].first, dimension->getSegValue(evaluator, 0)))
        return false;  // the dimension is rotated as a whole
    std::stable_sort(places.begin(), places.end(), isBefore);
    for (int i = 0; i < count; ++i)
        if (const Ref* present = dimension->getWitnessRef(evaluator, i); !(*present->getGeomRef(0) == places[i].second))
            *dimension->getWitnessRefForWrite(evaluator, i)->getGeomRefForWrite(0) = places[i].second;
    return true;
}

void LinearConstraint::followReferences() {
    double value = 0.0, ends[2] = {};
    if (!getRef(1) || sortReferences(this))
        return;
    const XYZ normal = getDimPlaneNormal(), before = getDimDir();
    Plane plane;
    GLine line;
    getDimPlane(&plane);
    if (measureSeg(0, &value) == Err_Success) {
        ElementEvaluator asDrawn(this);
        if (value < -kVecTolerance && almostEqual(-value, getSegValue(asDrawn, 0)) && !getFamilyOf(this) &&
            !getSketchAnyId().isValid()) {
            Trf turn;  // the references have swapped places, by mirroring or half a turn
            turn.setToRotationAtPoint(plane.getOrigin(), normal, std::numbers::pi);
            transformDimension(turn, nullptr);
        }
        return;
    }
    if (getRef(0)->getSeg(plane, getDocument(), &line, getOwnerDBViewId()) != Err_Success)
        return;
    XYZ dir = vecCross(line.getDirection(), normal);
    if (vecDot(dir, before) < 0.0)
        dir = -dir;
    for (int i = 0; i < 2; ++i)
        if (getPositionAlongDir(getDocument(), *getRef(i), dir, normal, &ends[i], getOwnerDBViewId()) != Err_Success)
            return;  // only one reference has been rotated
    ElementEvaluator evaluator(this);
    if ((ends[1] - ends[0]) * getSegValue(evaluator, 0) < 0.0)
        dir = -dir;
    Trf turn;
    turn.setToRotationAtPoint(plane.getOrigin(), normal, vecAngle(before, dir, normal));
    transformDimension(turn, nullptr);
}

// ---- Angles ---------------------------------------------------------------------------------------------------------

AngularDim::AngularDim() : m_oArc(new GArc) {}

AngularDim::AngularDim(ADocument* doc, OwnerArr<SegInPlaneRef> refs, const XYZ& center, double radius,
                       const XYZ& planeNormal, const XYZ& startDir)
    : DimWithSegRefs(doc, Trf(startDir, vecCross(planeNormal, startDir), planeNormal, center), std::move(refs)),
      m_oArc(new GArc(center, startDir, vecCross(planeNormal, startDir), radius, 0.0, 2.0 * std::numbers::pi)) {
    for (int i = 0; getRef(i); ++i)
        if (isDrawnBackwards(i, startDir))
            m_backwardRefs.push_back(i);
    ElementEvaluator evaluator;
    for (int seg = 0; seg < getNumSegs(evaluator); ++seg) {
        double value = 0.0;
        if (measureSeg(seg, &value) == Err_Success)
            writeMeasuredValue(seg, value);
    }
}

AngularDim::~AngularDim() = default;

Err AngularDim::getOrientedRefDir(ElementEvaluator&, int index, XYZ* dir) const {
    const SegInPlaneRef* ref = getRef(index);
    Plane plane;
    getDimPlane(&plane);
    GLine line;
    if (!ref || ref->getSeg(plane, getDocument(), &line, getOwnerDBViewId()) != Err_Success)
        return Err_Failure;
    // From the centre towards the middle of the drawn line. A line through the centre keeps its own direction.
    const XYZ toLine = line.getPoint(0.5) - m_oArc->getCenter();
    *dir = line.getDirection();
    if ((vecDot(*dir, toLine) < -kVecTolerance) != m_backwardRefs.contains(index))
        *dir = -*dir;
    return Err_Success;
}

// A plane is unbounded. The first reference follows the start direction of the dimension. The others follow the ends
// with which they were drawn, or are within half a turn of the first if these ends are on both sides of the centre.
bool AngularDim::isDrawnBackwards(int index, const XYZ& startDir) const {
    ElementEvaluator evaluator(this);
    XYZ dir, first;
    if (!getDocument()->getElementAs<DatumPlane>(getRef(index)->getElementId()) ||
        getOrientedRefDir(evaluator, index, &dir) || getOrientedRefDir(evaluator, 0, &first))
        return false;
    if (const double onward = vecDot(startDir, dir); index == 0 && std::fabs(onward) > kVecTolerance)
        return onward < 0.0;
    if (const int side = getDrawnSide(index, dir))
        return side < 0;
    return vecAngle(first, dir, getDimPlaneNormal()) > std::numbers::pi - kVecTolerance;
}

// 1 if the reference was drawn from the centre in the given direction, -1 if in the opposite one. 0 if it doesn't end
// at the centre: then it shows only where the plane is, and may be anywhere on it.
int AngularDim::getDrawnSide(int index, const XYZ& dir) const {
    const auto* plane = getDocument()->getElementAs<DatumPlane>(getRef(index)->getElementId());
    if (!plane)
        return 1;
    XYZ ends[2];
    plane->getDatumPlane(nullptr, &ends[0], &ends[1]);
    const auto [low, high] =
        std::minmax({vecDot(ends[0] - m_oArc->getCenter(), dir), vecDot(ends[1] - m_oArc->getCenter(), dir)});
    return high - low < kVecTolerance ? 0 : almostEqual(low, 0.0) ? 1 : almostEqual(high, 0.0) ? -1 : 0;
}

void AngularDim::adaptToLabel(int seg, double value) {
    ElementEvaluator evaluator(this);
    const int index = (seg + 1) % getNumWitnessRefs(evaluator);
    double measured = 0.0;
    XYZ dir;
    if (measureSeg(seg, &measured) || !almostEqual(std::cos(value - measured), -1.0) ||
        getOrientedRefDir(evaluator, index, &dir) || getDrawnSide(index, dir))
        return;
    preTouch();
    if (const auto found = std::find(m_backwardRefs.begin(), m_backwardRefs.end(), index);
        found != m_backwardRefs.end())
        m_backwardRefs.erase(found);
    else
        m_backwardRefs.push_back(index);
}

void AngularDim::setHingePlanes(const Arr<ElementId>& planes) {
    if (planes == m_hingePlanes)
        return;
    preTouch();
    m_hingePlanes = planes;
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
    if (!asKindOf<ArcLengthDim>(this) && almostEqual(std::remainder(*value - current, 2 * std::numbers::pi), 0.0))
        *value = current;
    return Err_Success;
}

void AngularDim::followReferences() {
    Plane plane;
    getDimPlane(&plane);
    GLine lines[2];
    for (int i = 0; i < 2; ++i)
        if (!getRef(i) || getRef(i)->getSeg(plane, getDocument(), &lines[i], getOwnerDBViewId()) != Err_Success)
            return;
    const XYZ across = vecCross(getDimPlaneNormal(), lines[1].getDirection());
    const double slope = vecDot(lines[0].getDirection(), across);
    const XYZ way = lines[1].getOrigin() - lines[0].getOrigin();
    XYZ crossing = m_oArc->getCenter();
    if (std::fabs(slope) >= kVecTolerance)
        crossing = lines[0].getOrigin() + vecDot(way, across) / slope * lines[0].getDirection();
    else if (almostEqual(vecDot(way, across), 0.0))  // the lines coincide
        crossing = crossing - vecDot(crossing - lines[1].getOrigin(), across) * across;
    if (vecDist(crossing, m_oArc->getCenter()) > kVecTolerance)
        transformDimension(Trf::translation(crossing - m_oArc->getCenter()), nullptr);
}

Err AngularDim::transformDimension(const Trf& trf, Arr<Atom>* atoms) {
    const Err err = DimWithSegRefs::transformDimension(trf, atoms);
    if (err == Err_Success && !atoms && m_oArc)
        m_oArc->transform(trf);
    return err;
}

Err ArcLengthDim::measureSeg(int seg, double* value) const {
    const Err err = AngularDim::measureSeg(seg, value);
    *value *= getDimArc()->getRadius();
    return err;
}
