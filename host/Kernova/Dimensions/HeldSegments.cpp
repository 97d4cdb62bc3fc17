#include "Kernova/Dimensions/HeldSegments.h"

#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/OutsideRefs.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Search/ElemDepFunctions.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>
#include <vector>

namespace {

std::vector<const Dimension*> findReferringTo(const ADocument* doc, ElementId id) {
    const ElementDependencies& dependencies = ElemDepFunctions::updateAndGetElementDependencies(doc);
    std::vector<ElementId> referring = dependencies.getTotalChildren(id);
    const std::vector<ElementId> outlasting = dependencies.getWeightedChildren(id);
    referring.insert(referring.end(), outlasting.begin(), outlasting.end());  // they survive its deletion
    std::vector<const Dimension*> found;
    for (const ElementId otherId : referring)
        if (const auto* dimension = doc->getElementAs<Dimension>(otherId);
            dimension && !dimension->getSketchAnyId().isValid())  // outlines follow what they are locked to
            found.push_back(dimension);
    return found;
}

// What measures in the same direction as the dimension and refers to the element, the dimension itself included.
std::vector<const Dimension*> findParallelTo(const Dimension& dimension, ElementId id) {
    std::vector<const Dimension*> found = findReferringTo(dimension.getDocument(), id);
    std::erase_if(found,
                  [&](const Dimension* other) { return !vecsAreParallel(other->getDimDir(), dimension.getDimDir()); });
    return found;
}

// Whether edges of the component have been dragged in this regeneration. Its dimensions may be updated before its size
// and its position are, and must not drag them again.
bool hasDraggedEdges(const Element& component, const kvo::Set<Atom>& moved) {
    const auto isOfComponent = [&](int type) {
        return std::ranges::any_of(moved, [&](const Atom& atom) {
            return atom.getType() == type && atom.getElementId() == component.getId() &&
                   (type != AtomType::Param || !PEP::isBoundProp(&component, ElementId(atom.getOtherData())));
        });
    };
    // In a building, nothing else would bring back an edge that the user has dragged away.
    return isOfComponent(AtomType::ShapeHandle) && (getFamilyOf(&component) || !isOfComponent(AtomType::Param));
}

// Whether the reference is at the end of a constrained segment or, in families, between equal ones.
bool isRefHeld(const Dimension& dimension, int index) {
    ElementEvaluator evaluator(&dimension);
    const bool isFirst = index == 0, isLast = index == dimension.getNumSegs(evaluator);
    return (!isFirst && isSegHeld(dimension, index - 1)) || (!isLast && isSegHeld(dimension, index)) ||
           (!isFirst && !isLast && dimension.isSegAmongEquals(evaluator, index) && getFamilyOf(&dimension));
}

// One of the two references of a segment.
class SegEnd {
public:
    SegEnd(const Dimension& dimension, int index, const kvo::Set<Atom>& moved) : m_dimension(dimension) {
        ElementEvaluator evaluator(&dimension);
        m_ref = dimension.getWitnessRef(evaluator, index)->getDefiningGeomRef();
        m_element = m_ref ? dimension.getDocument()->getElement(m_ref->getElementId()) : nullptr;
        if (m_element)
            Ref::addRefAtoms(*m_ref, &m_atoms, dimension.getDocument());
        m_hasMoved =
            std::any_of(m_atoms.begin(), m_atoms.end(), [&](const Atom& atom) { return moved.count(atom) != 0; });
        m_isResized = asKindOf<Instance>(m_element) && std::any_of(moved.begin(), moved.end(), [&](const Atom& atom) {
                          return atom.getType() == AtomType::Param && atom.getElementId() == m_element->getId() &&
                                 !isFollowingSize(ElementId(atom.getOtherData()), moved);
                      });
    }

    bool canFollow() const { return m_element && !isHeld() && getRank() < 3; }
    // The smaller one of two follows the other.
    bool operator<(const SegEnd& other) const {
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
        const int ends[] = {m_ref->getSubTag(), other.m_ref->getSubTag()};
        if (asKindOf<CurveElem>(m_element))
            return ends[0] < 0 || ends[1] < 0 || ends[0] == ends[1];
        if (m_isResized || !asKindOf<Instance>(m_element))
            return true;
        return meet(m_atoms, other.m_atoms) && (*m_ref == *other.m_ref || !isStretched());
    }
    Element* getElement() const { return m_element; }
    const GeomRef& getRef() const { return *m_ref; }
    bool isLineOfFamily() const {
        return m_ref && m_ref->getSubTag() < 0 && asKindOf<CurveElem>(m_element) && getFamilyOf(&m_dimension);
    }
    // A component that was just resized keeps its size and is moved as a whole. So is a part of a family that nothing
    // else holds in this direction; in a building, it would be stretched.
    bool move(const XYZ& way) const {
        if (m_isResized || (asKindOf<Instance>(m_element) && getFamilyOf(&m_dimension) && !isHeldElsewhere()))
            return m_element->move(slideAlongOthers(*m_element, way).data(), nullptr) == Err_Success;
        Pick pick;
        return m_element->convertGeomRefToPick(*m_ref, &pick) &&
               m_element->movePick(way.data(), pick, nullptr) == Err_Success;
    }

    // Whether the component gets longer when this reference moves, because an edge is held, too.
    bool isStretched() const { return asKindOf<Instance>(m_element) && !m_isResized && isHeldBesidesEdge(); }
    bool isEdge() const { return isEdge(*m_ref); }

private:
    // A part that is held at both edges is as long as its planes are apart, whatever sizes it takes from its family. If
    // it is held at its middle and an edge, it is twice as long.
    bool isFollowingSize(ElementId paramId, const kvo::Set<Atom>& moved) const {
        return (PEP::isBoundProp(m_element, paramId) || hasDraggedEdges(*m_element, moved)) && isHeldBesidesEdge();
    }
    // Whether this and another reference are held. Both must be edges; in families, one can be the middle.
    bool isHeldBesidesEdge() const {
        const bool isEdgeItself = isEdge(*m_ref), isInFamily = getFamilyOf(&m_dimension);
        return (isEdgeItself || isInFamily) &&
               isHeldElsewhere([&](const GeomRef& ref) { return (isEdgeItself && isInFamily) || isEdge(ref); });
    }
    // Whether dimensions in the same direction hold another reference of the element that meets the condition.
    template <class Condition>
    bool isHeldElsewhere(Condition meetsCondition) const {
        for (const Dimension* other : findParallelTo(m_dimension, m_element->getId())) {
            ElementEvaluator evaluator(other);
            for (int i = 0; i < other->getNumWitnessRefs(evaluator); ++i) {
                const GeomRef* ref = other->getWitnessRef(evaluator, i)->getDefiningGeomRef();
                if (isRefHeld(*other, i) && ref && ref->getElementId() == m_element->getId() && *ref != *m_ref &&
                    meetsCondition(*ref))
                    return true;
            }
        }
        return false;
    }
    bool isHeldElsewhere() const {
        return isHeldElsewhere([](const GeomRef&) { return true; });
    }
    // Whether the component gets longer when it is dragged there, instead of moving as a whole.
    bool isEdge(const GeomRef& ref) const {
        Pick pick;
        Arr<Atom> moved;
        return m_element->convertGeomRefToPick(ref, &pick) &&
               m_element->movePick(m_dimension.getDimDir().data(), pick, &moved) == Err_Success &&
               std::ranges::any_of(moved, [](const Atom& atom) { return atom.getType() == AtomType::ShapeHandle; });
    }
    static bool meet(const Arr<Atom>& a, const Arr<Atom>& b) {
        return std::find_first_of(a.begin(), a.end(), b.begin(), b.end()) != a.end();
    }
    // The planes of a family may move members of groups; the groups adapt.
    bool isHeld() const {
        return getFamilyOf(&m_dimension) ? m_element->isLockedByElement() : isHeldInPlace(*m_element);
    }
    int getRank() const {
        if (const auto* line = asKindOf<CurveElem>(m_element))
            return line->getSketchAnyId().isValid() ? 3 : 0;
        if (asKindOf<Instance>(m_element) ||
            m_element->overloadedGetCreateSimilarCommand() == CoreId::CreateControlIcon)
            return 0;
        if (getFamilyOf(&m_dimension))
            return 3;
        return m_element->getCurveDriver() ? 1 : asKindOf<DatumPlane>(m_element) ? 2 : 3;
    }

    const Dimension& m_dimension;
    const GeomRef* m_ref;
    Element* m_element;
    Arr<Atom> m_atoms;  // the atoms of its position
    bool m_hasMoved = false;
    bool m_isResized = false;
};

// Finds another dimension that constrains the follower in the same direction, is currently satisfied, and whose other
// reference can't follow.
ElementId findRival(const Dimension& dimension, int seg, const SegEnd& follower, const SegEnd& leader,
                    const kvo::Set<Atom>& moved) {
    for (const Dimension* other : findParallelTo(dimension, follower.getElement()->getId())) {
        ElementEvaluator evaluator(other);
        for (int i = 0; i < other->getNumSegs(evaluator); ++i) {
            if ((other == &dimension && i == seg) || !isSegHeld(*other, i) || getMissingDistance(*other, i) != 0.0)
                continue;
            const SegEnd ends[] = {{*other, i, moved}, {*other, i + 1, moved}};
            for (int end : {0, 1}) {
                const SegEnd& next = ends[1 - end];
                if (ends[end].isTiedTo(follower) && (!next.canFollow() || next.hasMoved() || next.isTiedTo(leader) ||
                                                     (follower.isResized() && !next.isComponent())))
                    return other->getId();
            }
        }
    }
    return ElementId();
}

// A held reference of a component, and how far it has to move.
struct Pull {
    SegEnd end;
    bool isEdge;
    XYZ direction, step;
};

// A reference that several dimensions hold follows the first of them that isn't satisfied.
std::vector<Pull> findPulls(const Element& part, const kvo::Set<Atom>& moved) {
    std::vector<Pull> pulls;
    const auto add = [&](const Dimension& dimension, int index, double way) {
        const SegEnd held(dimension, index, moved);
        if (held.getElement() != &part || !held.isStretched())
            return;
        const XYZ step = way * dimension.getDimDir();
        const auto known =
            std::ranges::find_if(pulls, [&](const Pull& other) { return other.end.getRef() == held.getRef(); });
        if (known == pulls.end())
            pulls.push_back({held, held.isEdge(), dimension.getDimDir(), step});
        else if (vecIsNull(known->step))
            known->step = step;
    };
    for (const Dimension* dimension : findReferringTo(part.getDocument(), part.getId())) {
        ElementEvaluator evaluator(dimension);
        for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg)
            for (int end = 0; end < 2 && isSegHeld(*dimension, seg); ++end)
                add(*dimension, seg + end, (end == 1 ? 1 : -1) * getMissingDistance(*dimension, seg));
        const std::vector<double> ways = findWaysToShare(*dimension, moved);
        for (int i = 1; i + 1 < int(ways.size()); ++i)
            add(*dimension, i, ways[i]);
    }
    return pulls;
}

// The middle of the component if it is held instead of the opposite edge, otherwise null.
const Pull* findMiddle(const std::vector<Pull>& pulls, const Pull& edge) {
    const Pull* middle = nullptr;
    for (const Pull& other : pulls) {
        if (&other == &edge || !vecsAreParallel(other.direction, edge.direction))
            continue;
        if (other.isEdge)
            return nullptr;
        middle = &other;
    }
    return middle;
}

// Whether a lock connects it with another component or with an outline.
bool isLockedToOthers(const Element& part) {
    for (const Dimension* dimension : findReferringTo(part.getDocument(), part.getId())) {
        ElementEvaluator evaluator(dimension);
        for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg) {
            if (!isSegHeld(*dimension, seg))
                continue;
            const Element* ends[] = {SegEnd(*dimension, seg, {}).getElement(),
                                     SegEnd(*dimension, seg + 1, {}).getElement()};
            const Element* other = ends[0] == &part ? ends[1] : ends[0];
            if ((ends[0] == &part) != (ends[1] == &part) &&
                (asKindOf<Instance>(other) || findSketchOf(other).isValid()))
                return true;
        }
    }
    return false;
}

// Drags all held edges of the component to their planes at once, because its type is computed only once.
void stretchToPlanes(Element& part, const kvo::Set<Atom>& moved) {
    if (hasDraggedEdges(part, moved))
        return;
    const std::vector<Pull> pulls = findPulls(part, moved);
    for (const Pull& edge : pulls) {
        if (!edge.isEdge)
            continue;
        XYZ step = edge.step;
        if (const Pull* middle = findMiddle(pulls, edge)) {
            const XYZ opposite = 2 * middle->step - step;  // how far the opposite edge has to move
            part.move(opposite.data(), nullptr);
            step = step - opposite;
        }
        if (!vecIsNull(step))
            edge.end.move(step);
    }
}

// The distance and direction by which a line must move as a whole.
struct LineMove {
    XYZ across;
    double length = 0.0;
};

// A corner of several lines moves to the intersection of those that are constrained.
XYZ getMoveOfCorner(const std::vector<LineMove>& held) {
    for (const LineMove& way : held)
        if (!vecsAreParallel(held[0].across, way.across)) {
            const double cosine = vecDot(held[0].across, way.across);
            return 1 / (1 - cosine * cosine) *
                   ((held[0].length - cosine * way.length) * held[0].across +
                    (way.length - cosine * held[0].length) * way.across);
        }
    return held.empty() ? XYZ() : held[0].length * held[0].across;
}

// The distances by which dimensions of the family require independent lines to move.
kvo::Map<ElementId, LineMove> findLineMoves(const FamilyBase& family, const kvo::Set<Atom>& moved) {
    kvo::Map<ElementId, LineMove> ways;
    const ADocument* doc = family.getDocument();
    for (const ElementId id : doc->getElementTable().getIds(LinearConstraint::s_GetARunTimeClass())) {
        const auto* dimension = doc->getElementAs<LinearConstraint>(id);
        if (dimension->getFamilyId() != family.getId() || dimension->getSketchAnyId().isValid())
            continue;
        ElementEvaluator evaluator(dimension);
        for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg) {
            if (!isSegHeld(*dimension, seg))
                continue;
            const SegEnd ends[] = {{*dimension, seg, moved}, {*dimension, seg + 1, moved}};
            const int end = ends[0] < ends[1] ? 0 : 1;
            if (!ends[end].isLineOfFamily() || !ends[end].canFollow())
                continue;
            LineMove& way = ways[ends[end].getElement()->getId()];
            if (way.length == 0.0)
                way = {dimension->getDimDir(), (end == 1 ? 1 : -1) * getMissingDistance(*dimension, seg)};
        }
    }
    return ways;
}

// Moves all constrained independent lines of a family at once. Adjoining lines are stretched, so that corners stay
// closed.
void moveLines(const FamilyBase& family, const kvo::Set<Atom>& moved) {
    struct HeldEnd {
        ElementId lineId;
        XYZ point;
        LineMove way;
    };
    std::vector<HeldEnd> heldEnds;
    const ADocument* doc = family.getDocument();
    for (const auto& [id, way] : findLineMoves(family, moved))
        for (const int end : {0, 1})
            heldEnds.push_back({id, doc->getElementAs<CurveElem>(id)->getCurve()->getEnd(end), way});
    const auto getMoveOfLine = [&](ElementId lineId, const XYZ& point, const XYZ& along) {
        std::vector<LineMove> ways;
        for (const HeldEnd& end : heldEnds)
            if (vecAlmostEqual(end.point, point) && (end.lineId == lineId || !vecsAreOrthogonal(end.way.across, along)))
                ways.insert(end.lineId == lineId ? ways.begin() : ways.end(), end.way);
        return getMoveOfCorner(ways);
    };
    for (const ElementId id : doc->getElementTable().getIds(CurveElem::s_GetARunTimeClass())) {
        auto* line = doc->getElementAs<CurveElem>(id);
        const auto* straight = asKindOf<GLine>(line->getCurve());
        if (!straight || line->getFamilyId() != family.getId() || line->getSketchAnyId().isValid())
            continue;
        const XYZ from = straight->getEnd(0), to = straight->getEnd(1), along = straight->getDirection();
        const XYZ ways[] = {getMoveOfLine(id, from, along), getMoveOfLine(id, to, along)};
        if (!vecAlmostEqual(ways[0], {}) || !vecAlmostEqual(ways[1], {}))
            line->setCurve(Owner<GCurve>(new GLine(from + ways[0], to + ways[1])));
    }
}

}  // namespace

bool isSegHeld(const Dimension& dimension, int seg) {
    ElementEvaluator evaluator(&dimension);
    return dimension.isSegLocked(evaluator, seg) ||
           (dimension.isSegLabeled(evaluator, seg) && dimension.quilletProtoLockedWhenLabeled());
}

double getMissingDistance(const Dimension& dimension, int seg) {
    ElementEvaluator evaluator(&dimension);
    double measured = 0.0;
    const double wanted = dimension.getSegValue(evaluator, seg);
    return dimension.measureSeg(seg, &measured) || almostEqual(measured, wanted) ? 0.0 : wanted - measured;
}

XYZ slideAlongOthers(const Element& part, const XYZ& way) {
    constexpr double kLeastSlope = 0.1;
    // Other components follow this one. A dimension whose planes have just rotated can't be measured, because it still
    // has its former direction.
    const auto holdsPart = [&](const Dimension& dimension) {
        ElementEvaluator evaluator(&dimension);
        double measured = 0.0;
        for (int seg = 0; seg < dimension.getNumSegs(evaluator); ++seg)
            for (const int end : {0, 1})
                if (SegEnd(dimension, seg + end, {}).getElement() == &part && isRefHeld(dimension, seg + end) &&
                    !SegEnd(dimension, seg + 1 - end, {}).isComponent() &&
                    dimension.measureSeg(seg, &measured) == Err_Success)
                    return true;
        return false;
    };
    XYZ free = way;
    std::vector<XYZ> others;  // perpendicular to each other
    for (const Dimension* dimension : findReferringTo(part.getDocument(), part.getId())) {
        XYZ direction = dimension->getDimDir();
        if (vecsAreParallel(direction, way) || !holdsPart(*dimension))
            continue;
        for (const XYZ& other : others)
            direction = direction - vecDot(direction, other) * other;
        if (vecUnit(&direction))
            continue;
        others.push_back(direction);
        free = free - vecDot(free, direction) * direction;
    }
    return vecLength(free) < kLeastSlope * vecLength(way) ? way : vecDot(way, way) / vecDot(free, way) * free;
}

bool canBeMovedBy(const Dimension& dimension, int index) { return SegEnd(dimension, index, {}).canFollow(); }

bool isPlacedWithOthers(const Dimension& dimension, int seg) {
    ElementEvaluator evaluator(&dimension);
    return getFamilyOf(&dimension) &&
           (isSegHeld(dimension, seg) ? getMissingDistance(dimension, seg) != 0.0
                                      : dimension.isSegAmongEquals(evaluator, seg)) &&
           std::ranges::any_of(std::array{seg, seg + 1}, [&](int index) {
               const Element* part = SegEnd(dimension, index, {}).getElement();
               return asKindOf<Instance>(part) && isLockedToOthers(*part);
           });
}

void turnHeldLine(const Dimension& dimension, int seg) {
    ElementEvaluator evaluator(&dimension);
    double measured = 0.0;
    if (!isSegHeld(dimension, seg) || dimension.getSketchAnyId().isValid() ||
        dimension.measureSeg(seg, &measured) == Err_Success)
        return;
    CurveElem* line = nullptr;
    const DatumPlane* datum = nullptr;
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
    if (!straight || !vecsAreOrthogonal(straight->getDirection(), normal) ||
        !vecsAreOrthogonal(datum->getNrmVec(), normal))
        return;
    const XYZ before = straight->getDirection(), start = straight->getEnd(0);
    XYZ after = vecCross(normal, datum->getNrmVec());
    if (vecDot(before, after) < 0.0)
        after = -after;
    const double slope = vecDot(before, datum->getNrmVec());
    if (std::fabs(slope) < kVecTolerance)
        return;
    const XYZ crossing = start + vecDot(datum->getOrigin() - start, datum->getNrmVec()) / slope * before;
    Trf turn;
    turn.setToRotationAtPoint(crossing, normal, vecAngle(before, after, normal));
    line->transformCurve(turn, nullptr);
}

bool moveToSegValue(const Dimension& dimension, int seg, const kvo::Set<Atom>& moved) {
    double way = getMissingDistance(dimension, seg);
    if (way == 0.0)
        return true;
    const SegEnd ends[] = {{dimension, seg, moved}, {dimension, seg + 1, moved}};
    const int first = ends[0] < ends[1] ? 0 : 1;
    for (const int end : {first, 1 - first}) {
        if (!ends[end].canFollow())
            continue;
        if (const ElementId rival = findRival(dimension, seg, ends[end], ends[1 - end], moved); rival.isValid()) {
            if (end == first && getFamilyOf(&dimension) && ends[1 - end].canFollow() && !ends[1 - end].hasMoved())
                continue;  // neither has moved, so the other part can follow as well; walls don't follow components
            postContradiction(dimension.getDocument(), {dimension.getId(), rival});
            return true;
        }
        if (ends[end].isLineOfFamily()) {
            moveLines(*getFamilyOf(&dimension), moved);
            way = getMissingDistance(dimension, seg);
        }
        if (way == 0.0)
            return true;
        if (ends[end].isStretched()) {
            stretchToPlanes(*ends[end].getElement(), moved);
            return true;
        }
        if (ends[end].move((end == 1 ? way : -way) * dimension.getDimDir()))
            return true;
    }
    return false;
}

std::vector<double> findWaysToShare(const Dimension& dimension, const kvo::Set<Atom>& moved) {
    ElementEvaluator evaluator(&dimension);
    const int numSegs = dimension.getNumSegs(evaluator);
    if (numSegs < 2 || !dimension.isSegAmongEquals(evaluator, 0) || dimension.getSketchAnyId().isValid() ||
        !getFamilyOf(&dimension) || SegEnd(dimension, 0, moved).isComponent() ||
        SegEnd(dimension, numSegs, moved).isComponent())
        return {};
    std::vector<double> places{0.0};
    for (int seg = 0; seg < numSegs; ++seg) {
        double measured = 0.0;
        if (dimension.measureSeg(seg, &measured))
            return {};
        places.push_back(places.back() + measured);
    }
    std::vector<double> ways;
    for (int i = 0; i <= numSegs; ++i)
        ways.push_back(places.back() * i / numSegs - places[i]);
    return ways;
}

void shareEvenly(const Dimension& dimension, const kvo::Set<Atom>& moved, bool sparesLocked) {
    const std::vector<double> ways = findWaysToShare(dimension, moved);
    for (int i = 1; i + 1 < int(ways.size()); ++i) {
        const SegEnd part(dimension, i, moved);
        if (!part.isComponent() || !part.canFollow() || almostEqual(ways[i], 0.0) ||
            (sparesLocked && isLockedToOthers(*part.getElement())))
            continue;
        if (const ElementId rival = findRival(dimension, i, part, {dimension, 0, moved}, moved); rival.isValid()) {
            postContradiction(dimension.getDocument(), {dimension.getId(), rival});
            return;
        }
        if (part.isStretched())
            stretchToPlanes(*part.getElement(), moved);
        else
            part.move(ways[i] * dimension.getDimDir());
    }
}
