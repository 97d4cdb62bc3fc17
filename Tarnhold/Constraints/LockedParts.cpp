// A lock says how far one of its sides has to move if the other one does. This starts from the planes and outlines,
// which are already in place, and continues through the parts. A part that is only reached at one side keeps its size
// and passes its way on to all of its other sides. If both ends are reached, the part is stretched between them.
#include "Constraints/LockedParts.h"

#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Dimensions/HeldSegments.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Sketches/OutsideRefs.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/VecOps.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <vector>

namespace {

bool isMoved(double way) { return std::fabs(way) > kVecTolerance; }

// One of the sides of a part, or its middle.
struct Side {
    GeomRef ref;
    double position = 0;          // along the direction
    int handle = -1;              // if the part can be stretched there
    std::optional<double> way{};  // how far it has to move
};

struct Part {
    FamilyInstance* instance = nullptr;
    std::vector<Side> sides;
    bool isSizeDriven = true;  // by a parameter of the family, or because it can't be stretched
    bool isDragged = false;

    int getNumReached() const {
        return static_cast<int>(std::ranges::count_if(sides, [](const Side& side) { return side.way.has_value(); }));
    }
    bool isComplete() const { return getNumReached() == static_cast<int>(sides.size()); }
    // The way of any point, given those of one or two sides.
    double getWayAt(double position) const {
        const auto first = std::ranges::find_if(sides, [](const Side& side) { return side.way.has_value(); });
        const auto second = std::find_if(first + 1, sides.end(), [&](const Side& side) {
            return side.way && !almostEqual(side.position, first->position);
        });
        return second == sides.end() ? *first->way
                                     : *first->way + (position - first->position) * (*second->way - *first->way) /
                                                         (second->position - first->position);
    }
};

struct SideId {
    ElementId part;
    int side;
};
struct Lock {
    SideId from, to;
    double distance;  // `to` moves that much further than `from`
};

int findHandle(FamilyInstance* part, const GeomRef& ref, const XYZ& direction) {
    Pick pick;
    Arr<Atom> moved;
    if (part->convertGeomRefToPick(ref, &pick) && part->movePick(direction.data(), pick, &moved) == Err_Success)
        for (const Atom& atom : moved)
            if (atom.getType() == AtomType::ShapeHandle)
                return atom.getOtherData();
    return -1;
}

bool isHandleFree(const FamilyInstance& part, int handle) {
    const FamilySymbol* type = part.getComputedSymbol();
    const Arr<int>* dimensions = nullptr;
    if (type && handle >= 0)
        type->getHandleDims(handle, &dimensions);
    return part.allowShapeHandle(handle, dimensions);
}

// All locks of parts in one direction.
class PartPlacement {
public:
    PartPlacement(const XYZ& direction, const kvo::Set<ElementId>& dragged)
        : m_direction(direction), m_dragged(dragged) {}

    void add(const LinearConstraint& dimension, int seg);
    void addEven(const LinearConstraint& dimension);
    void solve();
    void addMovedParts(kvo::Set<ElementId>* moved) const;
    bool apply();  // whether anything was moved

private:
    std::optional<SideId> findSide(const LinearConstraint& dimension, int index);
    Side& get(const SideId& id) { return m_parts[id.part].sides[id.side]; }
    void reach(const SideId& id, double way);
    void spread();
    bool complete(int minReached, bool (*isNext)(const Part&));

    XYZ m_direction;
    const kvo::Set<ElementId>& m_dragged;
    std::map<ElementId, Part> m_parts;  // those drawn first keep their size before others do
    std::vector<Lock> m_locks;
    std::map<ElementId, std::vector<int>> m_locksOfPart;
    std::vector<SideId> m_reached;  // whose locks have not been followed yet
};

// Nothing if the reference isn't that of a part, or if the part can't be moved.
std::optional<SideId> PartPlacement::findSide(const LinearConstraint& dimension, int index) {
    ElementEvaluator evaluator(&dimension);
    const auto* ref = asKindOf<SegInPlaneRef>(dimension.getWitnessRef(evaluator, index));
    const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
    auto* instance = gref ? dimension.getDocument()->getElementAs<FamilyInstance>(gref->getElementId()) : nullptr;
    if (!instance || instance->isLockedByElement())
        return {};
    Part& part = m_parts[instance->getId()];
    part.instance = instance;
    part.isDragged = m_dragged.count(instance->getId()) != 0;
    const auto known = std::ranges::find_if(part.sides, [&](const Side& side) { return side.ref == *gref; });
    const SideId id{instance->getId(), static_cast<int>(known - part.sides.begin())};
    if (known != part.sides.end())
        return id;
    Side side{*gref};
    getPositionAlongDir(dimension.getDocument(), *ref, m_direction, dimension.getDimPlaneNormal(), &side.position);
    side.handle = findHandle(instance, *gref, m_direction);
    part.isSizeDriven &= !isHandleFree(*instance, side.handle);
    part.sides.push_back(side);
    return id;
}

void PartPlacement::add(const LinearConstraint& dimension, int seg) {
    const double missing = vecDot(dimension.getDimDir(), m_direction) * getMissingDistance(dimension, seg);
    const std::optional<SideId> from = findSide(dimension, seg), to = findSide(dimension, seg + 1);
    if (from && to) {
        m_locksOfPart[from->part].push_back(static_cast<int>(m_locks.size()));
        m_locksOfPart[to->part].push_back(static_cast<int>(m_locks.size()));
        m_locks.push_back({*from, *to, missing});
    } else if (from) {
        reach(*from, -missing);
    } else if (to) {
        reach(*to, missing);
    }
}

// Parts between equal segments.
void PartPlacement::addEven(const LinearConstraint& dimension) {
    const std::vector<double> ways = findWaysToShare(dimension, {});
    for (int i = 1; i + 1 < static_cast<int>(ways.size()); ++i)
        if (const auto side = findSide(dimension, i))
            reach(*side, vecDot(dimension.getDimDir(), m_direction) * ways[i]);
}

void PartPlacement::reach(const SideId& id, double way) {
    if (get(id).way)
        return;
    get(id).way = way;
    m_reached.push_back(id);
}

void PartPlacement::spread() {
    while (!m_reached.empty()) {
        const SideId reached = m_reached.back();
        m_reached.pop_back();
        const double way = *get(reached).way;
        for (const int index : m_locksOfPart[reached.part]) {
            const Lock& lock = m_locks[index];
            if (lock.from.part == reached.part && lock.from.side == reached.side)
                reach(lock.to, way + lock.distance);
            if (lock.to.part == reached.part && lock.to.side == reached.side)
                reach(lock.from, way - lock.distance);
        }
    }
}

// Moves the other sides of a part that was reached at some. False if there is none like this.
bool PartPlacement::complete(int minReached, bool (*isNext)(const Part&)) {
    for (auto& [id, part] : m_parts) {
        if (part.isComplete() || part.getNumReached() < minReached || !isNext(part))
            continue;
        std::vector<double> ways;
        for (const Side& side : part.sides)
            ways.push_back(part.getNumReached() ? part.getWayAt(side.position) : 0);
        for (size_t i = 0; i < ways.size(); ++i)
            reach({id, static_cast<int>(i)}, ways[i]);
        return true;
    }
    return false;
}

void PartPlacement::solve() {
    const auto isAny = [](const Part&) { return true; };
    const auto isSizeDriven = [](const Part& part) { return part.isSizeDriven; };
    const auto isDragged = [](const Part& part) { return part.isDragged; };
    do
        spread();
    while (complete(2, isAny) || complete(1, isSizeDriven) || complete(1, isAny) || complete(0, isDragged) ||
           complete(0, isAny));
}

void PartPlacement::addMovedParts(kvo::Set<ElementId>* moved) const {
    for (const auto& [id, part] : m_parts)
        if (std::ranges::any_of(part.sides, [](const Side& side) { return isMoved(*side.way); }))
            moved->insert(id);
}

bool PartPlacement::apply() {
    bool isAny = false;
    for (const auto& [id, part] : m_parts) {
        const auto isEdge = [](const Side& side) { return side.handle >= 0; };
        const auto edge = std::ranges::find_if(part.sides, isEdge);
        const double first = *part.sides[0].way;
        const bool isStretched = edge != part.sides.end() && std::ranges::any_of(part.sides, [&](const Side& side) {
                                     return isMoved(*side.way - first);
                                 });
        double whole = first;
        if (isStretched && std::ranges::count_if(part.sides, isEdge) == 1) {
            // The middle is held instead of the other end, which therefore moves as well.
            const auto middle = std::ranges::find_if_not(part.sides, isEdge);
            whole = 2 * *middle->way - *edge->way;
        } else if (isStretched) {
            whole = 0;
        }
        if (isMoved(whole))
            part.instance->move(slideAlongOthers(*part.instance, whole * m_direction).data(), nullptr);
        isAny |= isMoved(whole);
        for (const Side& side : part.sides) {
            Pick pick;
            if (!isStretched || !isEdge(side) || !isMoved(*side.way - whole) ||
                !part.instance->convertGeomRefToPick(side.ref, &pick))
                continue;
            part.instance->movePick(((*side.way - whole) * m_direction).data(), pick, nullptr);
            isAny = true;
        }
    }
    return isAny;
}

const Element* getElement(const LinearConstraint& dimension, int index) {
    ElementEvaluator evaluator(&dimension);
    const GeomRef* ref = dimension.getWitnessRef(evaluator, index)->getDefiningGeomRef();
    return ref ? dimension.getDocument()->getElement(ref->getElementId()) : nullptr;
}

// Whether a part is at either end, and nothing that follows parts, such as a line or a flip arrow.
bool isLockOfPart(const LinearConstraint& dimension, int seg) {
    const auto isPart = [&](int index) { return asKindOf<FamilyInstance>(getElement(dimension, index)) != nullptr; };
    const auto isFollower = [&](int index) { return !isPart(index) && canBeMovedBy(dimension, index); };
    return (isPart(seg) || isPart(seg + 1)) && isSegHeld(dimension, seg) && !isFollower(seg) && !isFollower(seg + 1);
}

// Whether all its parts are where the dimension wants them.
bool isSatisfied(const LinearConstraint& dimension) {
    ElementEvaluator evaluator(&dimension);
    for (int seg = 0; seg < dimension.getNumSegs(evaluator); ++seg)
        if (isLockOfPart(dimension, seg) && getMissingDistance(dimension, seg) != 0.0)
            return false;
    const std::vector<double> ways = findWaysToShare(dimension, {});
    for (size_t i = 0; i < ways.size(); ++i)
        if (isMoved(ways[i]) && asKindOf<FamilyInstance>(getElement(dimension, static_cast<int>(i))))
            return false;
    return true;
}

using Dimensions = std::vector<const LinearConstraint*>;

// Along their common direction. Leaves out the parts in `waiting`.
PartPlacement solve(const Dimensions& parallel, const kvo::Set<ElementId>& dragged,
                    const kvo::Set<ElementId>& waiting) {
    PartPlacement placement(parallel[0]->getDimDir(), dragged);
    const auto isWaiting = [&](const LinearConstraint& dimension, int index) {
        const Element* element = getElement(dimension, index);
        return element && waiting.count(element->getId());
    };
    for (const LinearConstraint* dimension : parallel) {
        ElementEvaluator evaluator(dimension);
        bool hasWaiting = isWaiting(*dimension, 0);
        for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg) {
            hasWaiting |= isWaiting(*dimension, seg + 1);
            if (isLockOfPart(*dimension, seg) && !isWaiting(*dimension, seg) && !isWaiting(*dimension, seg + 1))
                placement.add(*dimension, seg);
        }
        if (!hasWaiting)
            placement.addEven(*dimension);
    }
    placement.solve();
    return placement;
}

// Whether an outline is locked to one of the parts along the direction, directly or through other outlines.
bool follows(const Sketch* sketch, const XYZ& direction, const kvo::Set<ElementId>& parts,
             kvo::Set<ElementId>* visited) {
    const auto isAcross = [&](const Dimension* dimension) {
        const auto* linear = asKindOf<LinearConstraint>(dimension);
        return linear && almostEqual(vecDot(linear->getDimDir(), direction), 0.0);
    };
    return sketch && visited->insert(sketch->getId()).second &&
           std::ranges::any_of(listOutsideRefs(*sketch), [&](const OutsideRef& outside) {
               return outside.element && !isAcross(outside.dimension) &&
                      (parts.count(outside.element->getId()) ||
                       follows(sketch->getDocument()->getElementAs<Sketch>(findSketchOf(outside.element)), direction,
                               parts, visited));
           });
}

// The parts that are locked to outlines that follow these parts.
kvo::Set<ElementId> findPartsBehind(const kvo::Set<ElementId>& parts, const Dimensions& parallel) {
    kvo::Set<ElementId> found;
    for (const LinearConstraint* dimension : parallel) {
        ElementEvaluator evaluator(dimension);
        for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg)
            for (const int end : {0, 1}) {
                const Element *leader = getElement(*dimension, seg + end),
                              *follower = getElement(*dimension, seg + 1 - end);
                const auto* sketch = dimension->getDocument()->getElementAs<Sketch>(findSketchOf(leader));
                kvo::Set<ElementId> visited;
                if (sketch && asKindOf<FamilyInstance>(follower) && isLockOfPart(*dimension, seg) &&
                    follows(sketch, dimension->getDimDir(), parts, &visited))
                    found.insert(follower->getId());
            }
    }
    return found;
}

// Parts behind outlines that are still going to move.
kvo::Set<ElementId> findWaitingParts(const Dimensions& parallel, const kvo::Set<ElementId>& dragged) {
    kvo::Set<ElementId> waiting;
    while (true) {
        kvo::Set<ElementId> moved = waiting;
        solve(parallel, dragged, waiting).addMovedParts(&moved);
        const size_t numWaiting = waiting.size();
        waiting.merge(findPartsBehind(moved, parallel));
        if (waiting.size() == numWaiting)
            return waiting;
    }
}

std::vector<Dimensions> groupByDirection(const Dimensions& dimensions) {
    std::vector<Dimensions> groups;
    for (const LinearConstraint* dimension : dimensions) {
        const auto isParallel = [&](const Dimensions& known) {
            return vecsAreParallel(known[0]->getDimDir(), dimension->getDimDir()) != 0;
        };
        const auto group = std::ranges::find_if(groups, isParallel);
        (group == groups.end() ? groups.emplace_back() : *group).push_back(dimension);
    }
    return groups;
}

// A part can follow an outline in one direction and lead it in another one, so these are independent. If all parts are
// waiting, none of them does.
bool placeParts(const Dimensions& dimensions, const kvo::Set<ElementId>& dragged) {
    const std::vector<Dimensions> groups = groupByDirection(dimensions);
    const auto place = [&](bool mayWait) {
        std::vector<PartPlacement> placements;
        for (const Dimensions& parallel : groups)
            placements.push_back(
                solve(parallel, dragged, mayWait ? findWaitingParts(parallel, dragged) : kvo::Set<ElementId>()));
        bool isAny = false;
        for (PartPlacement& placement : placements)
            isAny |= placement.apply();
        return isAny;
    };
    return place(true) || place(false);
}

}  // namespace

bool placeLockedParts(const FamilyBase& family, const kvo::Set<ElementId>& dragged) {
    ADocument* doc = family.getDocument();
    if (!doc->getElementTable().hasAny(
            [](const Element* element) { return asKindOf<FamilyInstance>(element) != nullptr; }))
        return false;
    Dimensions dimensions;
    kvo::Set<ElementId> violated;
    for (const ElementId id : doc->getElementTable().getIds(LinearConstraint::s_GetARunTimeClass())) {
        const auto* dimension = doc->getElementAs<LinearConstraint>(id);
        if (dimension->getFamilyId() != family.getId() || dimension->getSketchAnyId().isValid())
            continue;
        dimensions.push_back(dimension);
        if (!isSatisfied(*dimension))
            violated.insert(id);
    }
    if (violated.empty())
        return false;
    const bool isAny = placeParts(dimensions, dragged);
    if (!isAny)
        postContradiction(doc, violated);
    return isAny;
}
