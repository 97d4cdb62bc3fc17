// Nested parts and outlines that are locked to planes and to each other, like furniture that is drawn piece by piece.
// Each side is a sum of parameters, and the order in which they are drawn doesn't matter.
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "NestedParts.h"
#include "Subjects.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParameterValue.h"

#include <algorithm>

namespace {

enum Side { Low, Middle, High };
double getShare(Side side) { return static_cast<int>(side) / 2.0; }
constexpr const char* kSideNames[] = {"low side", "middle", "high side"};
constexpr int kLines[2][3] = {{3, -1, 1}, {0, -1, 2}};  // of an outline, by axis and side

// A plane, or a side of another item.
struct Leader {
    Formula at;
    std::string name;
    int plane = -1, item = -1;
    Side side = Low;
    bool isFace = false;  // of the form instead of the line of its outline
    bool isFirm = true;   // nothing between it and the planes could be stretched instead of something else
};
struct Lock {
    Side side;
    Leader leader;
    double distance;  // from the leader to the side
};

// Determines the place and the size of an item along one axis.
struct Extent {
    Formula low, size;
    std::string name;
    std::vector<Lock> locks;  // none if it stays where it was placed; two if they determine its size
    int parameter = -1;       // for its size
    bool isSizeFirm = true;   // false if locks could stretch it
};

struct Item {
    enum Kind { Part, Cube, Outline } kind = Part;
    std::string family;  // of a part
    std::array<Extent, 2> extents = {};
    int piece = -1;

    std::array<XYZ, 2> getCorners(const Values& values) const {
        const XYZ low(extents[0].low(values), extents[1].low(values), 0);
        return {low, low + XYZ(extents[0].size(values), extents[1].size(values), 1)};
    }
};

class LockedFamily : public RandomFamily {
public:
    explicit LockedFamily(int seed);

private:
    Leader rollLeader(int axis);
    Extent rollExtent(Item::Kind kind, int axis);
    Extent rollStretch(int axis);
    Formula rollSize(Item::Kind kind, Extent* extent);
    std::vector<int> rollOrder(int number);

    void addItem(const Item& item);
    void draw(Sheet& sheet, const Item& item) const;
    void drawPart(Sheet& sheet, const Item& item) const;
    void drawOutline(Sheet& sheet, const Item& item) const;
    void drawLocks(Sheet& sheet, const Item& last) const;
    static GeomRef refTo(const Sheet& sheet, const Item& item, int axis, Side side, bool isFace);

    std::vector<Item> m_items;
};

LockedFamily::LockedFamily(int seed) : RandomFamily(seed, OnlyPlanes()) {
    canExchangeParts = true;
    const int number = 2 + dice.roll(7), firstPiece = getNextPiece();
    constexpr Item::Kind kKinds[] = {Item::Part, Item::Part, Item::Cube, Item::Outline, Item::Outline};
    for (int i = 0; i < number; ++i) {
        const Item::Kind kind = dice.pick(kKinds);
        m_items.push_back({kind, kind == Item::Cube ? "Cube" : dice.pick(kPartNames)});
    }
    // An item can follow another one along one axis, and lead it along the other.
    for (const int axis : {0, 1}) {
        std::vector<int> leadersFirst = rollOrder(number);
        if (axis == 1 && dice.flip())
            std::ranges::reverse(leadersFirst);
        for (const int item : leadersFirst)
            m_items[item].extents[axis] = rollExtent(m_items[item].kind, axis);
    }
    const std::vector<int> order = rollOrder(number);
    for (int i = 0; i < number; ++i)
        m_items[order[i]].piece = firstPiece + i;
    for (const int item : order)
        addItem(m_items[item]);
}

// ---- Rolling --------------------------------------------------------------------------------------------------------
Leader LockedFamily::rollLeader(int axis) {
    std::vector<int> held;
    for (size_t i = 0; i < m_items.size(); ++i)
        if (!m_items[i].extents[axis].locks.empty())
            held.push_back(static_cast<int>(i));
    if (held.empty() || dice.roll(3) == 0) {
        const int index = dice.roll(static_cast<int>(getPlanes(axis).size()));
        const PlaneAt& plane = getPlanes(axis)[index];
        return {plane.at, plane.name, index};
    }
    const int index = dice.pick(held);
    const Item& item = m_items[index];
    const Extent& extent = item.extents[axis];
    const Side side = static_cast<Side>(item.kind == Item::Part ? dice.roll(3) : 2 * dice.roll(2));
    const bool isFace = item.kind == Item::Outline && dice.flip();
    const bool isFirm = std::ranges::all_of(extent.locks, [](const Lock& lock) { return lock.leader.isFirm; }) &&
                        (extent.isSizeFirm || side == extent.locks[0].side);
    return {extent.low + extent.size * getShare(side),
            std::string(kSideNames[side]) + (isFace ? " (face)" : "") + " of item " + std::to_string(index),
            -1,
            index,
            side,
            isFace,
            isFirm};
}

// Between two leaders.
Extent LockedFamily::rollStretch(int axis) {
    constexpr double kGaps[] = {0, 0, 0.25};
    for (int i = 0; i < 30; ++i) {
        const std::array leaders{rollLeader(axis), rollLeader(axis)};
        const std::array gaps{dice.pick(kGaps), dice.pick(kGaps)};
        const Formula low = leaders[0].at + gaps[0], size = leaders[1].at - gaps[1] - low;
        if (leaders[0].isFirm && leaders[1].isFirm && size(drawn) > 0.4)
            return {low,
                    size,
                    "from " + leaders[0].name + " to " + leaders[1].name,
                    {{Low, leaders[0], gaps[0]}, {High, leaders[1], -gaps[1]}}};
    }
    return {};
}

Formula LockedFamily::rollSize(Item::Kind kind, Extent* extent) {
    if (kind == Item::Cube)
        return Formula("size of the chosen cube",
                       [](const Values& values) { return kCubeSizes[static_cast<int>(values[Choice])]; }, {Choice});
    if (dice.roll(3)) {
        extent->parameter = pickParameter(Parameter::Length);
        return valueOf(extent->parameter);
    }
    extent->isSizeFirm = kind == Item::Outline;
    return 0.75 + 0.25 * dice.roll(5);
}

Extent LockedFamily::rollExtent(Item::Kind kind, int axis) {
    if (kind != Item::Cube && dice.roll(3) == 0)
        if (const Extent stretched = rollStretch(axis); !stretched.locks.empty())
            return stretched;
    Extent extent;
    extent.size = rollSize(kind, &extent);
    extent.name = extent.size.getText() + " wide, ";
    if (kind != Item::Outline && dice.roll(6) == 0) {
        const double point = dice.roll(6);
        extent.low = kind == Item::Part ? point - extent.size / 2 : point;
        extent.name += AString::format("at %g", point).c_str();
        return extent;
    }
    constexpr double kDistances[] = {0, 0, 0.25, -0.5, 1};
    const Side side = static_cast<Side>(kind == Item::Part ? dice.roll(3) : 2 * dice.roll(2));
    const Lock lock{side, rollLeader(axis), dice.pick(kDistances)};
    extent.low = lock.leader.at + lock.distance - extent.size * getShare(side);
    extent.name +=
        std::string(kSideNames[side]) + AString::format(" %g from ", lock.distance).c_str() + lock.leader.name;
    extent.locks.push_back(lock);
    return extent;
}

// Often as it is.
std::vector<int> LockedFamily::rollOrder(int number) {
    std::vector<int> order;
    for (int i = 0; i < number; ++i)
        order.insert(order.begin() + (dice.roll(3) ? i : dice.roll(i + 1)), i);
    return order;
}

// ---- Drawing --------------------------------------------------------------------------------------------------------
GeomRef LockedFamily::refTo(const Sheet& sheet, const Item& item, int axis, Side side, bool isFace) {
    const auto* drawn = sheet.site.get(nameOf(item.piece));
    if (const auto* part = asKindOf<FamilyInstance>(drawn))
        return getSide(*part, axis, side);
    const auto* form = asKindOf<ExtrusionElem>(drawn);
    if (!form)
        return {};
    const int line = kLines[axis][side];
    return isFace ? GeomRef(form->getId(), form->getSideFaceId(line))
                  : Drawing::refTo(form->getSketch()->getCurveElem(line));
}

void LockedFamily::drawPart(Sheet& sheet, const Item& item) const {
    ElementType* type = sheet.findPart(item.family);
    const auto [low, high] = item.getCorners(drawn);
    const XYZ point = item.kind == Item::Cube ? low : XYZ((low.x + high.x) / 2, (low.y + high.y) / 2, 0);
    Instance* part = sheet.place(type, point);
    if (!part)
        return sheet.site.fail("no part");
    sheet.site.note(nameOf(item.piece), part);
    if (item.kind == Item::Cube)
        return sheet.site.expect(PEP::bindSymbol(part, sheet.getParameter(Choice)), "bindSymbol");
    for (const int axis : {0, 1}) {
        const Extent& extent = item.extents[axis];
        const ElementId size = sheet.findParameter(type, kSizeNames[axis]);
        if (extent.parameter >= 0)
            sheet.bind(part, size, extent.parameter);
        else
            sheet.site.expect(
                part->setParameterValue(size, ParameterValue::create(ParamStorage(extent.size(drawn))).get()),
                "setParameterValue");
    }
}

void LockedFamily::drawOutline(Sheet& sheet, const Item& item) const {
    const auto [low, high] = item.getCorners(drawn);
    VarSketch* sketch = sheet.addSketch(sheet.addSketchPlane(sheet.get(getPlanes(2)[0])),
                                        {low, {high.x, low.y, 0}, {high.x, high.y, 0}, {low.x, high.y, 0}});
    const auto* form = sketch ? ExtrusionElem::create(sheet.paper, sketch, 0, 1) : nullptr;
    if (!form)
        return sheet.site.fail("no form");
    sheet.site.note(nameOf(item.piece), form);
    for (const int axis : {0, 1}) {
        const Extent& extent = item.extents[axis];
        if (extent.locks.size() == 2)
            continue;
        const auto getLine = [&](Side side) { return sketch->getCurveElem(kLines[axis][side]); };
        LinearConstraint* size =
            sheet.addDimension(getLine(Low), getLine(High), vecGetBasis(axis), sketch, extent.parameter < 0);
        if (extent.parameter >= 0)
            sheet.label(size, extent.parameter);
    }
}

// Draws all locks between the last item and earlier ones.
void LockedFamily::drawLocks(Sheet& sheet, const Item& last) const {
    for (const Item& item : m_items)
        for (const int axis : {0, 1})
            for (const Lock& lock : item.extents[axis].locks) {
                const Leader& leader = lock.leader;
                const Item* other = leader.item < 0 ? nullptr : &m_items[leader.item];
                if (std::max(item.piece, other ? other->piece : -1) != last.piece)
                    continue;
                if (leader.isFace)
                    EarlierCalls::settle(sheet.paper);  // its faces only exist now
                const GeomRef to = other ? refTo(sheet, *other, axis, leader.side, leader.isFace)
                                         : Drawing::refTo(sheet.get(getPlanes(axis)[leader.plane]));
                const GeomRef side = refTo(sheet, item, axis, lock.side, false);
                if (!to.getElementId().isValid() || !side.getElementId().isValid())
                    continue;  // one of them wasn't drawn
                const auto* form = sheet.site.get<ExtrusionElem>(nameOf(item.piece));
                auto* dimension = LinearConstraint::create(sheet.paper, {to, side}, vecGetBasis(axis), {0, 0, 1},
                                                           form ? form->getSketchId() : ElementId());
                if (dimension)
                    dimension->setSegLocked(sheet.evaluator, 0, true);
                else
                    sheet.site.fail("no lock");
            }
}

void LockedFamily::draw(Sheet& sheet, const Item& item) const {
    item.kind == Item::Outline ? drawOutline(sheet, item) : drawPart(sheet, item);
    drawLocks(sheet, item);
}

void LockedFamily::addItem(const Item& item) {
    Construction construction;
    construction.name = "item " + std::to_string(&item - m_items.data()) + ": " +
                        (item.kind == Item::Outline ? "outline" : item.family);
    for (const int axis : {0, 1}) {
        construction.name += std::string(", ") + "xy"[axis] + " " + item.extents[axis].name;
        for (const Lock& lock : item.extents[axis].locks)
            construction.needs.insert(lock.leader.item < 0 ? getPlanes(axis)[lock.leader.plane].piece
                                                           : m_items[lock.leader.item].piece);
    }
    if (item.kind == Item::Outline)
        construction.needs.insert(getPlanes(2)[0].piece);
    construction.draw = [&](Sheet& sheet) { draw(sheet, item); };
    construction.expect = [&](const Values& values) {
        const auto [low, high] = item.getCorners(values);
        const XYZ size = high - low, base(0, 0, getPlanes(2)[0].at(values));
        ExpectedShape shape;
        if (item.kind == Item::Part)
            shape.add(getPartShape({size.x, size.y, kPartSize[2]}), Trf::translation(low + XYZ(size.x, size.y, 0) / 2));
        else if (item.kind == Item::Cube)
            shape.solids.push_back(makeBox(low, low + XYZ(size.x, size.y, size.x)));
        else
            shape.solids.push_back(makeBox(low + base, high + base));
        return shape;
    };
    construction.fits = [&](const Values& values) {
        return std::ranges::all_of(item.extents, [&](const Extent& extent) { return extent.size(values) > 0.2; });
    };
    add(std::move(construction));
}

}  // namespace

TrialOutcome tryLocks(int seed) {
    LockedFamily family(seed);
    return seed % 2 ? tryInOwnDocument(&family, seed) : tryInBuilding(&family, seed);
}
