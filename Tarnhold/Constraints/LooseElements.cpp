// Who moves what in a family:
//
// 1. Parameters set the sizes of parts and the values of labelled dimensions (Regeneration/FamilyRegenRun.h).
// 2. Dimensions move the reference planes (RefPlaneSolver.cpp).
// 3. Outlines follow planes, hosts and the parts that they are locked to (Kernova/Sketches/VarSketch.h).
// 4. Loose elements follow all of these, and each other: nested parts, independent lines and flip arrows. They are
//    placed here, after everything else. An outline usually follows the nested parts that it is locked to. If it is
//    dragged or held by a plane, they follow it instead.
//
// Each direction is solved separately. The unknowns are the ways that edges and other references of loose elements have
// to move. Equations are added in order of importance, and dependent ones are dropped:
//
// - the middle of a part stays between its edges
// - distances that are locked, labelled or equal: those to outlines without room come last
// - parts keep their size: first those whose size follows a parameter, then the others
// - distances to dragged outlines that follow loose elements otherwise
// - elements stay where they are: first those that were dragged, then the others
//
// Of several elements, those drawn first come first. So the one drawn last is stretched, or gives way.
#include "Constraints/LooseElements.h"

#include "Constraints/LooseLines.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Dimensions/HeldSegments.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/OutsideRefs.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/LinearSystem.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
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

// An edge, the middle or another reference of a loose element.
struct Side {
    GeomRef ref;
    double position;  // along the direction
    int unknown;
    bool isEdge;     // can be moved without the opposite one
    double way = 0;  // how far it has to move
};

// A loose element in one direction.
struct Item {
    Element* element = nullptr;
    XYZ direction;
    std::vector<Side> sides;   // edges first
    bool isSizeDriven = true;  // by a parameter of the family, or because it can't be stretched
    bool isHeld = false;       // by something that isn't loose

    // The opposite edge, or the middle if only that is held. Null if all sides move as far as the first one.
    const Side* findOpposite() const {
        const auto opposite = std::ranges::find_if(
            sides, [&](const Side& side) { return !almostEqual(side.position, sides[0].position); });
        return opposite == sides.end() || !sides[0].isEdge ? nullptr : &*opposite;
    }
};

// What moves a reference of the part without the opposite one: a handle, or the end of its line.
std::optional<Atom> findEdge(FamilyInstance* part, const GeomRef& ref, const XYZ& direction) {
    Pick pick;
    Arr<Atom> moved;
    if (part->convertGeomRefToPick(ref, &pick) && part->movePick(direction.data(), pick, &moved) == Err_Success)
        for (const Atom& atom : moved)
            if (isOneOf(atom.getType(), {AtomType::ShapeHandle, AtomType::CurveEnd}))
                return atom;
    return {};
}

bool isSizeFree(const FamilyInstance& part, const std::optional<Atom>& edge) {
    if (edge && edge->getType() == AtomType::CurveEnd)
        return true;
    const FamilySymbol* type = part.getComputedSymbol();
    const Arr<int>* dimensions = nullptr;
    if (type && edge)
        type->getHandleDims(edge->getOtherData(), &dimensions);
    return edge && part.allowShapeHandle(edge->getOtherData(), dimensions);
}

const GeomRef* getGeomRef(const LinearConstraint& dimension, int index) {
    ElementEvaluator evaluator(&dimension);
    return dimension.getWitnessRef(evaluator, index)->getDefiningGeomRef();
}

Element* getElement(const LinearConstraint& dimension, int index) {
    const GeomRef* ref = getGeomRef(dimension, index);
    return ref ? dimension.getDocument()->getElement(ref->getElementId()) : nullptr;
}

// Whether the reference is part of an outline that keeps its shape until there is room for the new one.
bool isAtWaitingOutline(const LinearConstraint& dimension, int index) {
    const auto* sketch = dimension.getDocument()->getElementAs<VarSketch>(findSketchOf(getElement(dimension, index)));
    return sketch && sketch->lacksRoom();
}

// All loose elements in one direction.
class Placement {
public:
    Placement(const XYZ& direction, const kvo::Set<ElementId>& dragged) : m_direction(direction), m_dragged(&dragged) {}

    const XYZ& getDirection() const { return m_direction; }
    void add(const LinearConstraint& dimension);
    bool isSatisfied() const;
    bool isSatisfiedBesideWaitingOutlines() const;
    void ignoreWaitingOutlines() {
        std::erase_if(m_rows, [](const Row& row) { return row.isAtWaitingOutline; });
    }
    void addViolated(kvo::Set<ElementId>* dimensions) const;
    void solve();
    const std::map<ElementId, Item>& getItems() const { return m_items; }

private:
    struct Term {
        int index;  // of the reference
        double factor;
    };
    // An equation between the ways of references.
    struct Row {
        const LinearConstraint* dimension;
        std::vector<Term> terms;
        double value;
        bool isAtWaitingOutline;
    };
    using Unknown = std::optional<int>;  // nothing if it doesn't move any more

    void addRow(const LinearConstraint& dimension, const std::vector<Term>& terms, double value);
    Unknown findUnknown(const LinearConstraint& dimension, int index);
    // Loose elements, each with a reference of a dimension to it.
    using Leaders = std::map<ElementId, std::pair<const LinearConstraint*, int>>;
    Unknown findLeader(const Element& element, const GeomRef& ref);
    bool isHeldInPlace(const Element& element, const GeomRef& ref, kvo::Set<ElementId>* visited,
                       Leaders* leaders) const;
    void keepShape(const Item& item);

    XYZ m_direction;
    const kvo::Set<ElementId>* m_dragged;
    std::vector<Row> m_rows;
    std::map<ElementId, Item> m_items;
    LinearSystem m_system;
};

void Placement::addRow(const LinearConstraint& dimension, const std::vector<Term>& terms, double value) {
    const auto isOfLoose = [&](const Term& term) { return isLooseElement(getElement(dimension, term.index)); };
    const auto isWaiting = [&](const Term& term) { return isAtWaitingOutline(dimension, term.index); };
    if (std::ranges::any_of(terms, isOfLoose))
        m_rows.push_back({&dimension, terms, vecDot(dimension.getDimDir(), m_direction) * value,
                          std::ranges::any_of(terms, isWaiting)});
}

void Placement::add(const LinearConstraint& dimension) {
    ElementEvaluator evaluator(&dimension);
    std::optional<double> before;
    for (int seg = 0; seg < dimension.getNumSegs(evaluator); ++seg) {
        double measured = 0;
        if (dimension.measureSeg(seg, &measured)) {
            before.reset();
            continue;
        }
        if (isSegHeld(dimension, seg))
            addRow(dimension, {{seg, -1}, {seg + 1, 1}}, dimension.getSegValue(evaluator, seg) - measured);
        if (before && dimension.isSegAmongEquals(evaluator, seg))
            addRow(dimension, {{seg - 1, 1}, {seg, -2}, {seg + 1, 1}}, *before - measured);
        before = measured;
    }
}

bool Placement::isSatisfied() const {
    return std::ranges::none_of(m_rows, [](const Row& row) { return isMoved(row.value); });
}

bool Placement::isSatisfiedBesideWaitingOutlines() const {
    return std::ranges::none_of(m_rows, [](const Row& row) { return isMoved(row.value) && !row.isAtWaitingOutline; });
}

void Placement::addViolated(kvo::Set<ElementId>* dimensions) const {
    for (const Row& row : m_rows)
        if (isMoved(row.value))
            dimensions->insert(row.dimension->getId());
}

Placement::Unknown Placement::findUnknown(const LinearConstraint& dimension, int index) {
    const GeomRef* ref = getGeomRef(dimension, index);
    Element* element = getElement(dimension, index);
    if (!isLooseElement(element))
        return element ? findLeader(*element, *ref) : Unknown();
    if (element->isLockedByElement())
        return {};
    Item& item = m_items[element->getId()];
    item.element = element;
    item.direction = m_direction;
    const auto known = std::ranges::find(item.sides, *ref, &Side::ref);
    if (known != item.sides.end())
        return known->unknown;
    Side side{*ref, 0, m_system.addVar(), false};
    if (auto* part = asKindOf<FamilyInstance>(element)) {
        ElementEvaluator evaluator(&dimension);
        const auto* inPlane = asKindOf<SegInPlaneRef>(dimension.getWitnessRef(evaluator, index));
        getPositionAlongDir(dimension.getDocument(), *inPlane, m_direction, dimension.getDimPlaneNormal(),
                            &side.position);
        const std::optional<Atom> edge = findEdge(part, *ref, m_direction);
        side.isEdge = edge.has_value();
        item.isSizeDriven &= !isSizeFree(*part, edge);
    } else if (asKindOf<CurveElem>(element) && ref->getSubTag() >= 0) {
        side.position = ref->getSubTag();  // both ends can move separately, wherever they are
        side.isEdge = true;
    }
    item.sides.insert(side.isEdge ? std::ranges::find(item.sides, false, &Side::isEdge) : item.sides.end(), side);
    return side.unknown;
}

// Outlines are moved by their sketch. A line of an outline will move as far as the loose element to which it is locked,
// directly or through other lines. If there are several, all of them move with the first one.
Placement::Unknown Placement::findLeader(const Element& element, const GeomRef& ref) {
    kvo::Set<ElementId> visited;
    Leaders leaders;
    if (isHeldInPlace(element, ref, &visited, &leaders) || leaders.empty())
        return {};
    const auto& [dimension, index] = leaders.begin()->second;
    return findUnknown(*dimension, index);
}

// Whether the outline was dragged, or the line is locked to something that isn't loose. Otherwise, also finds the loose
// elements that it is locked to.
bool Placement::isHeldInPlace(const Element& element, const GeomRef& ref, kvo::Set<ElementId>* visited,
                              Leaders* leaders) const {
    const ADocument* doc = element.getDocument();
    const auto* sketch = doc->getElementAs<Sketch>(findSketchOf(&element));
    if (!sketch || m_dragged->count(sketch->getId()))
        return true;
    const auto* form = asKindOf<GenSweep>(&element);
    const ElementId line =
        form ? sketch->getCurveElementIdFromTag(form->getCurveTagOfSideFace(ref.getGeomTag())) : element.getId();
    if (!line.isValid())
        return true;
    if (!visited->insert(line).second)
        return false;
    for (const ElementId id : sketch->getDimIds()) {
        const auto* dimension = doc->getElementAs<LinearConstraint>(id);
        if (!dimension || !vecsAreParallel(dimension->getDimDir(), m_direction))
            continue;
        ElementEvaluator evaluator(dimension);
        for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg)
            for (const int end : {0, 1}) {
                const Element* other = getElement(*dimension, seg + 1 - end);
                if (!isSegHeld(*dimension, seg) || getGeomRef(*dimension, seg + end)->getElementId() != line || !other)
                    continue;
                if (isLooseElement(other))
                    leaders->emplace(other->getId(), std::pair(dimension, seg + 1 - end));
                else if (isHeldInPlace(*other, *getGeomRef(*dimension, seg + 1 - end), visited, leaders))
                    return true;
            }
    }
    return false;
}

// Each side moves in proportion to two of them, or as far as the first one if the element can't be stretched.
void Placement::keepShape(const Item& item) {
    const Side &first = item.sides[0], &opposite = item.findOpposite() ? *item.findOpposite() : first;
    for (const Side& side : item.sides) {
        if (&side == &first || &side == &opposite)
            continue;
        const double share =
            &opposite == &first ? 0 : (side.position - first.position) / (opposite.position - first.position);
        m_system.add({{side.unknown, 1}, {first.unknown, share - 1}, {opposite.unknown, -share}}, 0);
    }
}

void Placement::solve() {
    std::ranges::stable_partition(m_rows, [](const Row& row) { return !row.isAtWaitingOutline; });
    std::vector<std::vector<LinearSystem::Term>> rows;
    for (const Row& row : m_rows) {
        std::vector<LinearSystem::Term>& terms = rows.emplace_back();
        for (const Term& term : row.terms)
            if (const Unknown unknown = findUnknown(*row.dimension, term.index))
                terms.push_back({*unknown, term.factor});
        for (const Term& term : row.terms)
            if (const Element* element = getElement(*row.dimension, term.index))
                if (const auto item = m_items.find(element->getId()); item != m_items.end())
                    item->second.isHeld |= terms.size() < row.terms.size();
    }
    for (const auto& [id, item] : m_items)
        keepShape(item);
    const auto addRows = [&](bool isOutlineDragged) {
        for (size_t i = 0; i < rows.size(); ++i)
            if ((m_dragged->count(m_rows[i].dimension->getSketchAnyId()) != 0) == isOutlineDragged)
                m_system.add(rows[i], m_rows[i].value);
    };
    addRows(false);
    for (const bool isDriven : {true, false})
        for (const auto& [id, item] : m_items)
            if (const Side* opposite = item.findOpposite(); opposite && item.isSizeDriven == isDriven)
                m_system.add({{item.sides[0].unknown, 1}, {opposite->unknown, -1}}, 0);
    addRows(true);
    for (const bool isDragged : {true, false})
        for (const auto& [id, item] : m_items)
            if ((m_dragged->count(id) != 0) == isDragged)
                m_system.add({{item.sides[0].unknown, 1}}, 0);
    for (auto& [id, item] : m_items)
        for (Side& side : item.sides)
            side.way = m_system.getValue(side.unknown);
}

// ---- Moving ---------------------------------------------------------------------------------------------------------

// An element is moved as a whole first. Then one edge is moved alone if the element has to be stretched.
struct Move {
    double whole;
    const Side* edge = nullptr;
};

Move getMove(const Item& item) {
    const Side &first = item.sides[0], *opposite = item.findOpposite();
    if (!opposite || !isMoved(opposite->way - first.way))
        return {first.way};
    if (opposite->isEdge)
        return {first.way, opposite};
    return {2 * opposite->way - first.way, &first};  // the middle is held, so the other edge moves just as far from it
}

// The move that goes just as far along each direction. They needn't be perpendicular, for instance if a triangular
// shelf is held at two of its sides.
XYZ combine(const std::vector<std::pair<XYZ, double>>& ways) {
    constexpr double kLeastSlope = 0.1;
    XYZ move;
    std::vector<XYZ> others;  // perpendicular to each other
    for (const auto& [direction, way] : ways) {
        XYZ free = direction;
        for (const XYZ& other : others)
            free = free - vecDot(free, other) * other;
        if (vecLength(free) < kLeastSlope)
            continue;
        move += (way - vecDot(move, direction)) / vecDot(free, direction) * free;
        vecUnit(&free);
        others.push_back(free);
    }
    return move;
}

// `items` are those of one element. Returns whether it was moved.
bool moveElement(const std::vector<const Item*>& items) {
    Element* element = items[0]->element;
    std::vector<std::pair<XYZ, double>> ways;
    for (const Item* item : items)
        if (const double whole = getMove(*item).whole; item->isHeld || isMoved(whole))
            ways.emplace_back(item->direction, whole);
    const XYZ way = combine(ways);
    bool isAny = !vecIsNull(way) && element->move(way.data(), nullptr) == Err_Success;
    for (const Item* item : items) {
        const auto [whole, edge] = getMove(*item);
        Pick pick;
        if (edge && isMoved(edge->way - whole) && element->convertGeomRefToPick(edge->ref, &pick))
            isAny |= element->movePick(((edge->way - whole) * item->direction).data(), pick, nullptr) == Err_Success;
    }
    return isAny;
}

bool moveElements(const FamilyBase& family, const std::vector<Placement>& placements) {
    std::map<ElementId, std::vector<const Item*>> others;
    std::vector<HeldLineEnd> lineEnds;
    for (const Placement& placement : placements)
        for (const auto& [id, item] : placement.getItems()) {
            const auto* line = asKindOf<CurveElem>(item.element);
            if (!line) {
                others[id].push_back(&item);
                continue;
            }
            for (const Side& side : item.sides)
                for (const int end : {0, 1})
                    if (side.ref.getSubTag() < 0 || side.ref.getSubTag() == end)
                        lineEnds.push_back({id, end, line->getCurve()->getEnd(end), item.direction, side.way});
        }
    bool isAny = moveLines(family, lineEnds);
    for (const auto& [id, items] : others)
        isAny |= moveElement(items);
    return isAny;
}

}  // namespace

bool placeLooseElements(const FamilyBase& family, kvo::Set<ElementId>* dragged) {
    ADocument* doc = family.getDocument();
    const ElementTable& elements = doc->getElementTable();
    // Most families have no parts, and searching the dimensions of all outlines takes long. Buildings have many.
    std::optional<bool> hasParts;
    const auto isLeftToSketch = [&](const LinearConstraint& dimension) {
        if (!dimension.getSketchAnyId().isValid())
            return false;
        if (!hasParts)
            hasParts = !elements.getIds(Instance::s_GetARunTimeClass()).empty();
        return !*hasParts || !dimension.isConstraint() || !hasPart(dimension) || isWaitingForRoom(dimension);
    };
    std::vector<Placement> placements;
    for (const ElementId id : elements.getIds(LinearConstraint::s_GetARunTimeClass())) {
        const auto* dimension = doc->getElementAs<LinearConstraint>(id);
        if (dimension->getFamilyId() != family.getId() || isLeftToSketch(*dimension) || !hasLooseElement(*dimension))
            continue;
        auto parallel = std::ranges::find_if(placements, [&](const Placement& placement) {
            return vecsAreParallel(placement.getDirection(), dimension->getDimDir()) != 0;
        });
        if (parallel == placements.end())
            parallel = placements.emplace(parallel, dimension->getDimDir(), *dragged);
        parallel->add(*dimension);
    }
    if (std::ranges::all_of(placements, &Placement::isSatisfied))
        return false;
    // These outlines are still where they were. Moving other elements may make room for them.
    if (!std::ranges::all_of(placements, &Placement::isSatisfiedBesideWaitingOutlines))
        std::ranges::for_each(placements, &Placement::ignoreWaitingOutlines);
    for (Placement& placement : placements)
        placement.solve();
    if (moveElements(family, placements))
        return true;
    kvo::Set<ElementId> violated;
    for (const Placement& placement : placements)
        placement.addViolated(&violated);
    kvo::Set<ElementId> returning;  // dragged outlines
    for (const ElementId id : violated)
        if (const ElementId sketch = doc->getElementAs<LinearConstraint>(id)->getSketchAnyId();
            dragged->count(sketch)) {
            returning.insert(sketch);
            doc->markAtomTouched(Dimension::valueAtom(id));
        }
    if (returning.empty())
        postContradiction(doc, violated);
    for (const ElementId sketch : returning)
        dragged->erase(sketch);
    return !returning.empty();
}
