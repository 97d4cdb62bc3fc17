/*
 * Measures distances between references along one direction and keeps that direction in step with
 * the model. Segment i is the position of reference i + 1 minus that of reference i, so its sign
 * shows whether the two are still in order. create sorts the references so that the values start
 * out non-negative. followReferences later compares fresh measurements with the stored values to
 * tell elements that changed places from a dimension that was mirrored or rotated as a whole; it
 * reassigns the references in the first case and turns the dimension in the second.
 */
#include "Kernova/Dimensions/LinearConstraint.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Dimensions/LinearDimString.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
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

LinearConstraint::LinearConstraint() = default;
LinearConstraint::~LinearConstraint() = default;

LinearConstraint::LinearConstraint(ADocument* doc, OwnerArr<SegInPlaneRef> refs, const XYZ& dir, const XYZ& planeNormal,
                                   const XYZ& origin)
    : DimWithSegRefs(doc, Trf(dir, vecCross(planeNormal, dir), planeNormal, origin), std::move(refs)) {
    // The stored values start out as the measured ones, so a new dimension doesn't demand any
    // movement. Segments that can't be measured are skipped.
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
    // Needs at least two references and two directions that are non-zero and perpendicular to each
    // other; otherwise null is returned and the document stays as it was.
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
        // One reference that can't be measured along the direction rejects the whole dimension,
        // still before anything is added to the document.
        if (getPositionAlongDir(doc, GeomSegInPlaneRef(ref), unitDir, unitNormal, &position, view) != Err_Success)
            return nullptr;
        placed.push_back({ref, position});
    }
    // References at 5, 0 and 3 become 0, 3 and 5, with segments of 3 and 2. Those that coincide
    // within the tolerance keep the caller's order.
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

// The result is signed: references at 2 and 7 give 5, and -5 once they have swapped places. On an
// error, value is left as it was.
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
    // If the dimension isn't plain, the loop below collects nothing, and the empty list counts as
    // sorted, so the references stay.
    bool isPlain = !getFamilyOf(dimension) && !dimension->getSketchAnyId().isValid() && !dimension->isConstraint();
    for (int seg = 0; isPlain && withTexts && seg < dimension->getNumSegs(evaluator); ++seg)
        isPlain = withTexts->getSegText(seg).isEmpty();
    const int count = dimension->getNumWitnessRefs(evaluator);
    std::vector<std::pair<double, GeomRef>> places;
    for (int i = 0; isPlain && i < count; ++i) {
        const auto* ref = asKindOf<SegInPlaneRef>(dimension->getWitnessRef(evaluator, i));
        double position = 0.0;
        // A reference made of several geometry references has no single one that could be
        // exchanged, so the dimension is left alone.
        if (!ref || ref->getNumGeomRefs() != 1 ||
            getPositionAlongDir(dimension->getDocument(), *ref, dimension->getDimDir(), dimension->getDimPlaneNormal(),
                                &position, dimension->getOwnerDBViewId()) != Err_Success)
            return false;
        places.emplace_back(position, *ref->getGeomRef(0));
    }
    const auto isBefore = [](const auto& a, const auto& b) { return a.first < b.first - kVecTolerance; };
    if (std::is_sorted(places.begin(), places.end(), isBefore))
        return false;
    // An exact reversal with an unchanged first distance means that everything was turned or
    // mirrored together. With 5 stored, positions 5 and 0 are such a case and are left to
    // followReferences. Positions 8 and 5 differ by only 3, so one element has passed the other
    // and the references are sorted. There are at least two places here, as a shorter list would
    // have counted as sorted above.
    if (std::is_sorted(places.rbegin(), places.rend(), isBefore) &&
        almostEqual(places[0].first - places[1].first, dimension->getSegValue(evaluator, 0)))
        return false;  // the dimension is rotated as a whole
    std::stable_sort(places.begin(), places.end(), isBefore);
    // Only references that differ from the present ones are opened for writing.
    for (int i = 0; i < count; ++i)
        if (const Ref* present = dimension->getWitnessRef(evaluator, i); !(*present->getGeomRef(0) == places[i].second))
            *dimension->getWitnessRefForWrite(evaluator, i)->getGeomRefForWrite(0) = places[i].second;
    return true;
}

void LinearConstraint::followReferences() {
    double value = 0.0, ends[2] = {};
    // With fewer than two references there is nothing to measure. After sorting, the direction is
    // still right, so no turn is needed.
    if (!getRef(1) || sortReferences(this))
        return;
    const XYZ normal = getDimPlaneNormal(), before = getDimDir();
    Plane plane;
    GLine line;
    getDimPlane(&plane);
    // As long as the first segment can be measured, the direction still fits the references, and
    // at most a half turn is needed.
    if (measureSeg(0, &value) == Err_Success) {
        ElementEvaluator asDrawn(this);
        // With 5 stored and -5 measured, the half turn makes the segment measure 5 again. Any
        // other negative value means that the elements moved relative to each other, and the
        // direction is kept.
        if (value < -kVecTolerance && almostEqual(-value, getSegValue(asDrawn, 0)) && !getFamilyOf(this) &&
            !getSketchAnyId().isValid()) {
            Trf turn;  // the references have swapped places, by mirroring or half a turn
            turn.setToRotationAtPoint(plane.getOrigin(), normal, std::numbers::pi);
            transformDimension(turn, nullptr);
        }
        return;
    }
    // Measuring has failed, so the references may have been rotated. The first one's line in the
    // dimension's plane gives the new direction, which is perpendicular to it.
    if (getRef(0)->getSeg(plane, getDocument(), &line, getOwnerDBViewId()) != Err_Success)
        return;
    XYZ dir = vecCross(line.getDirection(), normal);
    // Both signs are perpendicular to the line; the one closer to the old direction is the first
    // guess.
    if (vecDot(dir, before) < 0.0)
        dir = -dir;
    // Both references have to be measurable along the new direction before anything is changed.
    for (int i = 0; i < 2; ++i)
        if (getPositionAlongDir(getDocument(), *getRef(i), dir, normal, &ends[i], getOwnerDBViewId()) != Err_Success)
            return;  // only one reference has been rotated
    ElementEvaluator evaluator(this);
    // The guess is wrong after more than a quarter turn. If everything was rotated by 120 degrees,
    // the closer direction lies at -60 degrees and measures -5 where 5 is stored, so it is
    // reversed to 120 degrees.
    if ((ends[1] - ends[0]) * getSegValue(evaluator, 0) < 0.0)
        dir = -dir;
    Trf turn;
    turn.setToRotationAtPoint(plane.getOrigin(), normal, vecAngle(before, dir, normal));
    transformDimension(turn, nullptr);
}
