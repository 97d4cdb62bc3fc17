// Finds the inserts of a host through its cuts.
#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Reach.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Wallix/HostObj.h"
#include "Wallix/InsertCutters.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/WallCutoutGStep.h"

#include <algorithm>

namespace {

// The index counts all cuts, including those of other step classes: with a drawn opening first and
// a door second, the door has index 1. It stays unchanged if nothing matches.
template <class Step, class Test>
bool findCut(const HostObj& host, int* index, Test test) {
    const OwnerArr<GeomStep>& cuts = host.getGeomSteps().getGList(GStepType::Cut);
    for (int i = 0; i < cuts.size(); ++i)
        if (const auto* step = asKindOf<Step>(cuts[i]); step && test(*step)) {
            if (index)
                *index = i;
            return true;
        }
    return false;
}

// Finds the voids and loops with which a step cuts the host.
void findCutters(const HostObj& host, const GeomStep& cut, std::vector<InsertCutter>* cutters) {
    if (const auto* cutout = asKindOf<WallCutoutGStepBase>(&cut))
        cutout->findCutters(cutters);
    // Each loop of a drawn opening becomes a cutter of its own, with an outline but no solid. If
    // the sketch no longer exists, there are none.
    const auto* opening = asKindOf<CutoutSketchGStep>(&cut);
    const auto* sketch = opening ? host.getDocument()->getElementAs<Sketch>(opening->getSketchId()) : nullptr;
    for (int i = 0; sketch && i < sketch->getCurveLoops().size(); ++i)
        cutters->push_back({.outline = sketch->getCurveLoops()[i]->copy(), .direction = sketch->getResultNorm()});
}

// Projects the corners of the bounding box, not the loop itself. In oblique directions this can be
// longer than the loop but never shorter, so a gap between two reaches is a real gap.
Reach getReach(const CurveLoop& loop, const XYZ& direction) {
    Outline box;
    loop.getBBox(&box);
    Reach reach;
    for (int i = 0; i < (box.isEmpty() ? 0 : 8); ++i)
        reach.add(vecDot(box.getCorner(i), direction));
    return reach;
}

// Most doors and windows in a wall are next to each other, which can be recognised without solids.
bool areSideBySide(const InsertCutter& a, const InsertCutter& b) {
    // False means undecided rather than overlapping: cutters given as solids, or with different
    // directions, must be compared as solids.
    if (!a.outline || !b.outline || !vecsAreParallel(a.direction, b.direction))
        return false;
    const XYZ side = getOrientedOrthoVecFrom(a.direction), sides[] = {side, vecCross(a.direction, side)};
    return std::ranges::any_of(sides, [&](const XYZ& direction) {
        const Reach own = getReach(*a.outline, direction), other = getReach(*b.outline, direction);
        // Touching counts as apart: a door from 0 to 3 and a window from 3 to 5 share no volume. A
        // gap along one of the two axes is enough.
        return own.high <= other.low || other.high <= own.low;
    });
}

// A cutter without a solid must have an outline, which is swept through the box. The result can be
// null, so the caller checks it.
Owner<Geometry> makeSolid(const InsertCutter& cutter, const Outline& box) {
    return cutter.solid ? cutter.solid->copy() : makeCutterThrough(box, *cutter.outline, cutter.direction, cutter.span);
}

// Whether both cut a common part of the original host.
bool overlap(const Geometry& a, const Geometry& b, const Arr<const Geometry*>& uncut) {
    // The operation changes its first operand, hence the copy. If it fails, the cutters count as
    // not overlapping. A common part outside the uncut host, such as in front of a wall, doesn't
    // count either.
    Geometry common(a);
    return booleanSolidsCopySecondOperand(&common, b, BooleanOperation::Intersection) == Err_Success &&
           common.hasFaces() && cutsAnyOf(common, uncut);
}

}  // namespace

Arr<ElementId> HostObj::findInserts(bool, bool, bool, bool) const {
    Arr<ElementId> ids;
    for (const GeomStep* step : getGeomSteps().getGList(GStepType::Cut)) {
        ElementId id;
        if (const auto* cutout = asKindOf<WallCutoutGStepBase>(step))
            id = cutout->getInsertId();
        else if (const auto* opening = asKindOf<CutoutSketchGStep>(step))
            if (const auto* sketch = getDocument()->getElementAs<Sketch>(opening->getSketchId()))
                id = sketch->getUserId();
        // An insert can have several cuts but is listed once, at the place of its first. Openings
        // whose sketch is missing leave the id invalid and are skipped.
        if (id.isValid() && !ids.contains(id))
            ids.push_back(id);
    }
    return ids;
}

bool HostObj::containsInstanceCut_(ElementId instanceId, int* index) const {
    return findCut<WallCutoutGStepBase>(*this, index, [&](const auto& cut) { return cut.getInsertId() == instanceId; });
}

void HostObj::removeAllWallCutoutGSteps_(bool) {
    // The ids are collected before the loop, so removing steps from the list doesn't disturb the
    // iteration.
    for (ElementId id : findInserts())
        WallCutoutGStepBase::remove(this, id, true, true);
}

namespace {

// Whether the region swept by a loop along its normal may contain the point.
bool canSweepOver(const CurveLoop& loop, const XYZ& normal, const XYZ& point) {
    Outline box;
    loop.getBBox(&box);
    // Measures the distance from the axis through the box centre along the normal, which must have
    // unit length. A loop of 4 by 3 has a half diagonal of 2.5: a point 2.4 from the axis passes,
    // even if it is beside the loop, and one at 2.6 doesn't.
    const XYZ way = point - box.getCenter();
    return vecLength(way - vecDot(way, normal) * normal) <= 0.5 * vecLength(box.getSize()) + kVecTolerance;
}

}  // namespace

void makeCuttersNear(const XYZ& point, const HostObj& host, const GeomStep& cut, GStepType::Enum uncut,
                     OwnerArr<Geometry>* cutters) {
    if (const auto* cutout = asKindOf<WallCutoutGStepBase>(&cut)) {
        const Element* insert = host.getDocument()->getElement(cutout->getInsertId());
        Outline box;
        // An insert is only ruled out if its box is known and the point is farther away than the
        // box's diagonal. If the element or its box is missing, the cutters are made anyway.
        if (!insert || !insert->getBBox(&box) || box.contains(point, vecLength(box.getSize())))
            cutout->makeCutters(cutters, uncut);
        return;
    }
    const auto* opening = asKindOf<CutoutSketchGStep>(&cut);
    const auto* sketch = opening ? host.getDocument()->getElementAs<Sketch>(opening->getSketchId()) : nullptr;
    if (!sketch)
        return;
    // The extent of the uncut solids determines how far a drawn loop is swept, so that it passes
    // through the whole host.
    Outline box;
    for (const Geometry* solid : findUncutSolids(host, uncut))
        solid->addToBBox(&box);
    for (const CurveLoop* loop : sketch->getCurveLoops())
        if (canSweepOver(*loop, sketch->getResultNorm(), point))
            if (Owner<Geometry> cutter = makeCutterThrough(box, *loop, sketch->getResultNorm()))
                cutters->append(std::move(cutter));
}

bool HostObj::elementOverlapsInserts(ElementId instanceId) const {
    const Element* instance = getDocument()->getElement(instanceId);
    const Arr<const Geometry*> uncut = findUncutSolids(*this);
    Outline box;
    for (const Geometry* solid : uncut)
        solid->addToBBox(&box);
    std::vector<InsertCutter> own, others;
    for (const GeomStep* step : getGeomSteps().getGList(GStepType::Cut)) {
        const auto* cutout = asKindOf<WallCutoutGStepBase>(step);
        const Element* other = cutout ? getDocument()->getElement(cutout->getInsertId()) : nullptr;
        // `other` is null for drawn openings, which have no insert to test for phase or distance,
        // so they are always compared. Inserts that never exist together with the instance, or are
        // far from it, are left out.
        if (other == instance)
            findCutters(*this, *step, &own);
        else if (!other || (elemsCoexist(instance, other) && !areFarApart(instance, other)))
            findCutters(*this, *step, &others);
    }
    for (const InsertCutter& cutter : own)
        for (const InsertCutter& other : others) {
            // Comes first because it is cheap; solids are built and intersected only for the pairs
            // it can't settle.
            if (areSideBySide(cutter, other))
                continue;
            const Owner<Geometry> solid = makeSolid(cutter, box), otherSolid = makeSolid(other, box);
            if (solid && otherSolid && overlap(*solid, *otherSolid, uncut))
                return true;
        }
    return false;
}
