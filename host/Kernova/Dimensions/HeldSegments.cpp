/*
 * Moves elements so that the held segments of dimensions measure their stored values again. A
 * segment whose line is no longer parallel to its plane can't be measured, and a failed
 * measurement counts as nothing missing, so turnHeldLine has to straighten the line before
 * moveToSegValue can do anything for it. To close a gap, both references become a SegEnd, whose
 * ordering picks the one that follows, and findRival looks for another held segment that the move
 * would break. The caller's set of moved atoms is consulted throughout: what it names should stay
 * where it is.
 */
#include "Kernova/Dimensions/HeldSegments.h"

#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Search/ElemDepFunctions.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <vector>

namespace {

// What measures in the same direction as the dimension and refers to the element, the dimension itself included.
std::vector<const Dimension*> findParallelTo(const Dimension& dimension, ElementId id) {
    // The dependencies are brought up to date before they are read, because a dimension missing
    // here would not be noticed as a rival.
    const ADocument* doc = dimension.getDocument();
    const ElementDependencies& dependencies = ElemDepFunctions::updateAndGetElementDependencies(doc);
    std::vector<ElementId> referring = dependencies.getTotalChildren(id);
    const std::vector<ElementId> outlasting = dependencies.getWeightedChildren(id);
    referring.insert(referring.end(), outlasting.begin(), outlasting.end());  // they survive its deletion
    std::vector<const Dimension*> found;
    for (const ElementId otherId : referring)
        if (const auto* other = doc->getElementAs<Dimension>(otherId);
            other && !other->getSketchAnyId().isValid() &&  // outlines follow what they are locked to
            vecsAreParallel(other->getDimDir(), dimension.getDimDir()))
            found.push_back(other);
    return found;
}

// One of the two references of a segment.
class SegEnd {
public:
    // Segment i lies between the references i and i + 1, so callers pass these two indices.
    SegEnd(const Dimension& dimension, int index, const kvo::Set<Atom>& moved) {
        ElementEvaluator evaluator(&dimension);
        m_ref = dimension.getWitnessRef(evaluator, index)->getDefiningGeomRef();
        m_element = m_ref ? dimension.getDocument()->getElement(m_ref->getElementId()) : nullptr;
        if (m_element)
            Ref::addRefAtoms(*m_ref, &m_atoms, dimension.getDocument());
        // One moved atom among those that determine the position is enough. Without an element the
        // list is empty, and the end counts as unmoved.
        m_hasMoved =
            std::any_of(m_atoms.begin(), m_atoms.end(), [&](const Atom& atom) { return moved.count(atom) != 0; });
        // Any changed parameter of the component counts, whether or not it affects this reference.
        m_isResized = asKindOf<Instance>(m_element) && std::any_of(moved.begin(), moved.end(), [&](const Atom& atom) {
                          return atom.getType() == AtomType::Param && atom.getElementId() == m_element->getId();
                      });
    }

    // Rank 3 covers the lines of sketches and every kind of element that getRank doesn't know, so
    // these are never moved from here.
    bool canFollow() const { return m_element && !isHeldInPlace(*m_element) && getRank() < 3; }
    // The smaller one of two follows the other.
    bool operator<(const SegEnd& other) const {
        // What moved by itself stays, then the lower rank follows, and a resized component stays
        // if all else is equal. An unmoved plane (false, 2, false) therefore follows a moved
        // component (true, 0, false), although components have the lower rank.
        return std::tuple(m_hasMoved, getRank(), m_isResized) <
               std::tuple(other.m_hasMoved, other.getRank(), other.m_isResized);
    }
    bool hasMoved() const { return m_hasMoved; }
    bool isResized() const { return m_isResized; }
    bool isComponent() const { return getRank() == 0; }
    // Whether neither can move without the other. The ends of a line can move separately, and so can the edges of a
    // stretchable component.
    bool isTiedTo(const SegEnd& other) const {
        if (!m_element || m_element != other.m_element)
            return false;
        // A negative tag refers to the line as a whole, which takes both ends along. Two different
        // ends are independent.
        const int ends[] = {m_ref->getSubTag(), other.m_ref->getSubTag()};
        if (asKindOf<CurveElem>(m_element))
            return ends[0] < 0 || ends[1] < 0 || ends[0] == ends[1];
        // Two references of a component are tied if their positions share an atom, or if it was
        // resized, since move() then shifts all of it. For planes and the like, being the same
        // element is enough.
        return m_isResized || !asKindOf<Instance>(m_element) ||
               std::find_first_of(m_atoms.begin(), m_atoms.end(), other.m_atoms.begin(), other.m_atoms.end()) !=
                   m_atoms.end();
    }
    Element* getElement() const { return m_element; }
    // A component that was just resized keeps its size and is moved as a whole.
    bool move(const XYZ& way) const {
        if (m_isResized)
            return m_element->move(way.data(), nullptr) == Err_Success;
        // The pick limits the move to the referenced part, for instance one edge of a stretchable
        // component. If there is no pick, the move has failed and moveToSegValue tries the other
        // end.
        Pick pick;
        return m_element->convertGeomRefToPick(*m_ref, &pick) &&
               m_element->movePick(way.data(), pick, nullptr) == Err_Success;
    }

private:
    // The lower the rank, the sooner the element gives way: free lines and components first, then
    // elements with a curve driver, then planes.
    int getRank() const {
        if (const auto* line = asKindOf<CurveElem>(m_element))
            return line->getSketchAnyId().isValid() ? 3 : 0;
        if (asKindOf<Instance>(m_element))
            return 0;
        return m_element->getCurveDriver() ? 1 : asKindOf<DatumPlane>(m_element) ? 2 : 3;
    }

    const GeomRef* m_ref;
    Element* m_element;
    Arr<Atom> m_atoms;  // the atoms of its position
    bool m_hasMoved = false;
    bool m_isResized = false;
};

// How much further the second reference has to be from the first one.
double getMissingDistance(const Dimension& dimension, int seg) {
    ElementEvaluator evaluator(&dimension);
    double measured = 0.0;
    const double wanted = dimension.getSegValue(evaluator, seg);
    // An error from measureSeg also gives 0. With 5 wanted and 3 measured the result is 2: the
    // second reference has to move by 2 along the dimension's direction, or the first one by 2
    // against it.
    return dimension.measureSeg(seg, &measured) || almostEqual(measured, wanted) ? 0.0 : wanted - measured;
}

// Finds another dimension that constrains the follower in the same direction, is currently satisfied, and whose other
// reference can't follow.
ElementId findRival(const Dimension& dimension, int seg, const SegEnd& follower, const SegEnd& leader,
                    const kvo::Set<Atom>& moved) {
    for (const Dimension* other : findParallelTo(dimension, follower.getElement()->getId())) {
        ElementEvaluator evaluator(other);
        for (int i = 0; i < other->getNumSegs(evaluator); ++i) {
            // Other segments of the same dimension can be rivals too. Those that are already off
            // are skipped, because only a satisfied one can be broken by the move.
            if ((other == &dimension && i == seg) || !isSegHeld(*other, i) || getMissingDistance(*other, i) != 0.0)
                continue;
            const SegEnd ends[] = {{*other, i, moved}, {*other, i + 1, moved}};
            for (int end : {0, 1}) {
                const SegEnd& next = ends[1 - end];
                // The other segment survives only if its far end can come along later. That is
                // ruled out if the far end is fixed, has moved by itself or is tied to the leader.
                // If the follower was resized, only a component may come along.
                if (ends[end].isTiedTo(follower) && (!next.canFollow() || next.hasMoved() || next.isTiedTo(leader) ||
                                                     (follower.isResized() && !next.isComponent())))
                    return other->getId();
            }
        }
    }
    return ElementId();
}

}  // namespace

bool isSegHeld(const Dimension& dimension, int seg) {
    ElementEvaluator evaluator(&dimension);
    return dimension.isSegLocked(evaluator, seg) ||
           (dimension.isSegLabeled(evaluator, seg) && dimension.quilletProtoLockedWhenLabeled());
}

void turnHeldLine(const Dimension& dimension, int seg) {
    ElementEvaluator evaluator(&dimension);
    double measured = 0.0;
    if (!isSegHeld(dimension, seg) || dimension.getSketchAnyId().isValid() ||
        dimension.measureSeg(seg, &measured) == Err_Success)
        return;
    CurveElem* line = nullptr;
    const DatumPlane* datum = nullptr;
    // Either reference may be the line, so the roles are found by type. Two lines or two planes
    // leave one pointer null, and nothing is turned.
    for (const int index : {seg, seg + 1}) {
        const Ref* ref = dimension.getWitnessRef(evaluator, index);
        const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
        Element* element = gref ? dimension.getDocument()->getElement(gref->getElementId()) : nullptr;
        if (auto* curve = asKindOf<CurveElem>(element);
            curve && gref->getSubTag() < 0 && !curve->getSketchAnyId().isValid())
            line = curve;
        else
            datum = asKindOf<DatumPlane>(element);
    }
    const auto* straight = line && datum ? asKindOf<GLine>(line->getCurve()) : nullptr;
    const XYZ normal = dimension.getDimPlaneNormal();
    // The line is turned within the dimension's plane, so its direction and the normal of the
    // datum both have to lie in that plane.
    if (!straight || !vecsAreOrthogonal(straight->getDirection(), normal) ||
        !vecsAreOrthogonal(datum->getNrmVec(), normal))
        return;
    const XYZ before = straight->getDirection(), start = straight->getEnd(0);
    // This is the direction in which the datum cuts the dimension's plane. Of the two signs, the
    // one closer to the present direction is taken, so that the line isn't turned end for end.
    XYZ after = vecCross(normal, datum->getNrmVec());
    if (vecDot(before, after) < 0.0)
        after = -after;
    const double slope = vecDot(before, datum->getNrmVec());
    // The line is practically parallel already: there is no crossing to turn it about, and the
    // division below would blow up.
    if (std::fabs(slope) < kVecTolerance)
        return;
    // For a datum at x = 4 with normal (1, 0, 0) and a line from the origin along (0.6, 0.8, 0),
    // slope is 0.6 and the crossing is 4 / 0.6 * (0.6, 0.8, 0) = (4, 5.33, 0).
    const XYZ crossing = start + vecDot(datum->getOrigin() - start, datum->getNrmVec()) / slope * before;
    Trf turn;
    turn.setToRotationAtPoint(crossing, normal, vecAngle(before, after, normal));
    line->transformCurve(turn, nullptr);
}

bool moveToSegValue(const Dimension& dimension, int seg, const kvo::Set<Atom>& moved) {
    const double way = getMissingDistance(dimension, seg);
    if (way == 0.0)
        return true;
    const SegEnd ends[] = {{dimension, seg, moved}, {dimension, seg + 1, moved}};
    // On a tie, the second reference follows the first.
    const int first = ends[0] < ends[1] ? 0 : 1;
    for (const int end : {first, 1 - first}) {
        if (!ends[end].canFollow())
            continue;
        // A reported contradiction returns true although nothing has moved, and the other end
        // isn't tried. True therefore doesn't prove that the segment is satisfied.
        if (const ElementId rival = findRival(dimension, seg, ends[end], ends[1 - end], moved); rival.isValid()) {
            postContradiction(dimension.getDocument(), {dimension.getId(), rival});
            return true;
        }
        // Moving the second end forwards or the first one backwards changes the length by the same
        // amount.
        if (ends[end].move((end == 1 ? way : -way) * dimension.getDimDir()))
            return true;
    }
    return false;
}
