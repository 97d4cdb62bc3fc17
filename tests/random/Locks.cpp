// Rolls parts and outlines, their places, and what holds them.
#include "Locks.h"

#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Subjects.h"

#include <algorithm>

namespace {

// Low, Middle and High give 0, 0.5 and 1: the part of an item's size that lies below this side.
// This depends on the order of the enum.
double getShare(Side side) { return static_cast<int>(side) / 2.0; }
constexpr const char* kSideNames[] = {"low side", "middle", "high side"};

}  // namespace

// In the axes of the item's frame, before it is turned. The height of 1 is that of an outline's
// extrusion; for parts and cubes, the expected shapes take their height from elsewhere.
std::array<XYZ, 2> Item::getCorners(const Values& values) const {
    const XYZ low(extents[0].low(values), extents[1].low(values), 0);
    return {low, low + XYZ(extents[0].size(values), extents[1].size(values), 1)};
}

LockedFamily::LockedFamily(int seed) : RandomFamily(seed, OnlyPlanes()) {
    canExchangeParts = true;
    for (const int axis : {0, 1})
        if (const PlaneAt last = getPlanes(axis).back(); last.isFree && seed % 2)
            addLabelledPlane(axis, last);
    // The frame gets copies of the plane lists, so a labelled plane has to be added before this if
    // items are to be locked to it.
    m_frames.push_back({0, {getPlanes(0), getPlanes(1)}});
    if (dice.roll(3) == 0)
        addSlantedPlanes();
    // The order matters: rollPieces() keeps the members of a row together, so it needs the rows,
    // and rollExtents() compares the pieces of items when it looks for leaders.
    rollItems();
    rollPieces();
    rollExtents();
    // The map is sorted, so constructions are added by ascending piece number, whatever the order
    // of the items.
    std::map<int, std::vector<int>> pieces;
    for (size_t i = 0; i < m_items.size(); ++i)
        pieces[m_items[i].piece].push_back(static_cast<int>(i));
    for (const auto& [piece, items] : pieces)
        addPiece(items);
    if (m_frames.size() > 1)
        addWedge();
    addDraggables();
}

// ---- Rolling --------------------------------------------------------------------------------------------------------
void LockedFamily::rollItems() {
    // Repeated kinds are more likely: parts and outlines come up twice as often as cubes.
    constexpr Item::Kind kKinds[] = {Item::Part, Item::Part, Item::Cube, Item::Outline, Item::Outline};
    const size_t number = 2 + dice.roll(7);
    while (m_items.size() < number) {
        const Item::Kind kind = dice.pick(kKinds);
        const int axis = dice.roll(2), frame = dice.roll(static_cast<int>(m_frames.size()));
        const Item item{kind, kind == Item::Cube ? "Cube" : dice.pick(kPartNames), frame};
        const std::array ends{dice.pick(m_frames[frame].planes[axis]), dice.pick(m_frames[frame].planes[axis])};
        // Of the items that could start a row, one in three does. The planes must be at least 0.4
        // apart and in ascending order, which also rules out picking the same one twice. Outlines
        // don't form rows.
        if (kind == Item::Outline || ends[1].at(drawn) - ends[0].at(drawn) < 0.4 || dice.roll(3)) {
            m_items.push_back(item);
            continue;
        }
        // Cubes are held at their low or high side, since 2 * roll(2) is 0 or 2. Parts can also be
        // held in the middle.
        const Side side = static_cast<Side>(kind == Item::Part ? dice.roll(3) : 2 * dice.roll(2));
        EvenRow& row = m_rows.emplace_back(EvenRow{frame, axis, ends[0], ends[1], side});
        // Adds one to three equal members, so the total can exceed the number that was rolled: 7
        // items of 8 can become 10.
        for (int i = 1 + dice.roll(3); i > 0; --i) {
            row.items.push_back(static_cast<int>(m_items.size()));
            m_items.push_back(item);
            m_items.back().row = static_cast<int>(m_rows.size()) - 1;
        }
    }
}

// Often in order. All parts of a row are drawn together.
void LockedFamily::rollPieces() {
    int next = getNextPiece();
    // Members of a row get their number with the first of them and are skipped afterwards. If
    // items 1 and 2 form a row and the order is 0, 1, 2, then item 0 gets one number and both
    // others the next.
    for (const int index : rollOrder(static_cast<int>(m_items.size()))) {
        if (m_items[index].piece >= 0)
            continue;
        m_items[index].piece = next;
        if (const int row = m_items[index].row; row >= 0)
            for (const int other : m_rows[row].items)
                m_items[other].piece = next;
        ++next;
    }
}

// An item can follow another one along one axis, and lead it along the other.
void LockedFamily::rollExtents() {
    for (const int axis : {0, 1}) {
        std::vector<int> leadersFirst = rollOrder(static_cast<int>(m_items.size()));
        // The orders are mostly ascending, so reversing one makes it likely that an item follows
        // another along x and leads it along y.
        if (axis == 1 && dice.flip())
            std::ranges::reverse(leadersFirst);
        for (const int item : leadersFirst) {
            m_items[item].extents[axis] = rollExtent(item, axis);
            // Set after rolling, so that an item can't lead itself. As leaders must have been
            // rolled before their followers, locks along one axis can't form a loop.
            m_items[item].extents[axis].isRolled = true;
            m_latest[axis] = item;
        }
    }
}

std::vector<int> LockedFamily::rollOrder(int number) {
    std::vector<int> order;
    // Two times out of three the next number goes to the end, otherwise to a random position among
    // the earlier ones. The result contains each number once.
    for (int i = 0; i < number; ++i)
        order.insert(order.begin() + (dice.roll(3) ? i : dice.roll(i + 1)), i);
    return order;
}

Leader LockedFamily::rollLeader(int axis, int follower) {
    // If no plane holds several items, the one that was drawn first stays in place.
    const auto canLead = [&](int index) {
        // If the leader hangs from a loose item, that one must belong to an earlier piece than the
        // follower. When its piece is 4, a follower in piece 5 is possible, but not one in 3 or 4.
        const Extent& extent = m_items[index].extents[axis];
        return m_items[index].frame == m_items[follower].frame && extent.isRolled &&
               (extent.loose < 0 || m_items[extent.loose].piece < m_items[follower].piece);
    };
    std::vector<int> items;
    for (size_t i = 0; i < m_items.size(); ++i)
        if (canLead(static_cast<int>(i)))
            items.push_back(static_cast<int>(i));
    if (items.empty() || dice.roll(3) == 0) {
        const auto& planes = m_frames[m_items[follower].frame].planes[axis];
        const int index = dice.roll(static_cast<int>(planes.size()));
        const PlaneAt& plane = planes[index];
        return {plane.at, plane.name, index};
    }
    // Prefers the item that was rolled last about half of the time, which makes longer chains of
    // locks.
    const int latest = m_latest[axis],
              index = latest >= 0 && dice.flip() && canLead(latest) ? latest : dice.pick(items);
    const Item& item = m_items[index];
    const Extent& extent = item.extents[axis];
    const Side side = static_cast<Side>(item.kind == Item::Part ? dice.roll(3) : 2 * dice.roll(2));
    Leader leader{extent.low + extent.size * getShare(side)};
    leader.item = index;
    leader.side = side;
    leader.isFace = item.kind == Item::Outline && dice.flip();
    leader.name = std::string(kSideNames[side]) + (leader.isFace ? " (face)" : "") + " of " + nameOf(index);
    // A side is firm if it is held directly by a firm leader, or if the size between it and the
    // held side can't stretch. Without locks the first test passes, and the size decides.
    leader.isFirm = std::ranges::all_of(extent.locks, [](const Lock& lock) { return lock.leader.isFirm; }) &&
                    (extent.isSizeFirm || (!extent.locks.empty() && side == extent.locks[0].side));
    leader.loose = extent.loose;
    return leader;
}

Leader LockedFamily::findPlaceInRow(int item) const {
    const EvenRow& row = m_rows[m_items[item].row];
    // Places count from 1 and the ends are planes, so three members are at 0.25, 0.5 and 0.75 of
    // the distance.
    const auto place = std::ranges::find(row.items, item) - row.items.begin() + 1.0;
    const double share = place / (static_cast<double>(row.items.size()) + 1);
    Leader leader{row.low.at + (row.high.at - row.low.at) * share};
    leader.name = AString::format("%g of the way from ", share).c_str() + row.low.name + " to " + row.high.name;
    leader.row = m_items[item].row;
    return leader;
}

// Between two leaders.
Extent LockedFamily::rollStretch(int item, int axis) {
    constexpr double kGaps[] = {0, 0, 0.25};
    // Most pairs of leaders don't fit, so it tries up to 30. If none does, the result has no
    // locks, which tells rollExtent() to choose another way.
    for (int i = 0; i < 30; ++i) {
        const std::array leaders{rollLeader(axis, item), rollLeader(axis, item)};
        const std::array gaps{dice.pick(kGaps), dice.pick(kGaps)};
        // The gaps are inside the leaders: with these at 1 and 4 and two gaps of 0.25, the item
        // starts at 1.25 and is 2.5 wide. The second lock has a negative distance, as its side is
        // below its leader.
        Extent extent{leaders[0].at + gaps[0], leaders[1].at - gaps[1] - leaders[0].at - gaps[0]};
        // Both leaders must hang from the same loose item or both from planes. Otherwise moving
        // one of them would change the size.
        if (!leaders[0].isFirm || !leaders[1].isFirm || leaders[0].loose != leaders[1].loose ||
            extent.size(drawn) < 0.4)
            continue;
        extent.name = "from " + leaders[0].name + " to " + leaders[1].name;
        extent.locks = {{Low, leaders[0], gaps[0]}, {High, leaders[1], -gaps[1]}};
        extent.loose = leaders[0].loose;
        return extent;
    }
    return {};
}

// Besides returning the size, it records in the extent which parameter drives it, or whether a
// fixed size is firm. That of an outline is, as it gets a dimension in its sketch; that of a part
// is just a value.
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

// An item is stretched between two leaders, left loose where it was placed, or locked at one side.
// A member of a row takes the last way along the axis of the row, but can take the others across
// it.
Extent LockedFamily::rollExtent(int item, int axis) {
    const Item::Kind kind = m_items[item].kind;
    const bool isInRow = m_items[item].row >= 0 && m_rows[m_items[item].row].axis == axis;
    if (kind != Item::Cube && !isInRow && dice.roll(3) == 0)
        if (const Extent stretched = rollStretch(item, axis); !stretched.locks.empty())
            return stretched;
    Extent extent;
    extent.size = rollSize(kind, &extent);
    extent.name = extent.size.getText() + " wide, ";
    if (kind != Item::Outline && !isInRow && dice.roll(6) == 0) {
        const double point = dice.roll(6);
        // Looks up the dragged distance when the formula is evaluated, so the place follows later
        // moves. An item that wasn't dragged stays at its point.
        const Formula place(AString::format("%g", point).c_str(), [=, name = nameOf(item)](const Values& values) {
            const auto way = values.dragged.find(name);
            return point + (way == values.dragged.end() ? 0 : way->second[axis]);
        });
        // The point is where drawPart() places it: the centre of a part, but the low corner of a
        // cube.
        extent.low = kind == Item::Part ? place - extent.size / 2 : place;
        extent.name += "at " + place.getText();
        extent.loose = item;
        return extent;
    }
    constexpr double kDistances[] = {0, 0, 0.25, -0.5, 1};
    Lock lock{static_cast<Side>(kind == Item::Part ? dice.roll(3) : 2 * dice.roll(2)),
              isInRow ? findPlaceInRow(item) : rollLeader(axis, item), dice.pick(kDistances)};
    Formula distance = lock.distance;
    if (isInRow) {
        lock.side = m_rows[m_items[item].row].side;
        distance = lock.distance = 0;
    } else if (lock.distance != 0 && dice.flip()) {
        // With a label, the rolled distance only determines the direction, and the parameter how
        // far. For -0.5 it is subtracted.
        lock.label = pickParameter(Parameter::Length);
        distance = lock.distance > 0 ? valueOf(lock.label) : 0 - valueOf(lock.label);
    }
    // Goes from the held side back to the low one. With the leader at 3, a distance of 0.25 and a
    // size of 2, an item held at its high side runs from 1.25 to 3.25.
    extent.low = lock.leader.at + distance - extent.size * getShare(lock.side);
    extent.name += std::string(kSideNames[lock.side]) + " " + distance.getText() + " from " + lock.leader.name;
    extent.loose = lock.leader.loose;
    extent.locks.push_back(lock);
    return extent;
}

// ---- Constructions --------------------------------------------------------------------------------------------------
// Draws these items together.
void LockedFamily::addPiece(const std::vector<int>& items) {
    Construction construction;
    const int piece = m_items[items[0]].piece;
    for (const int index : items) {
        const Item& item = m_items[index];
        construction.name += (construction.name.empty() ? "" : "; ") + nameOf(index) + ": " +
                             (item.kind == Item::Outline ? "outline" : item.family) + (item.frame ? " (aslant)" : "");
        for (const int axis : {0, 1}) {
            construction.name += std::string(", ") + "xy"[axis] + " " + item.extents[axis].name;
            // Collects the pieces that its extents depend on. These can have higher numbers than
            // its own, since leaders and pieces are rolled in separate orders. A place in a row
            // depends on the planes at both ends.
            for (const Lock& lock : item.extents[axis].locks)
                if (lock.leader.plane >= 0)
                    construction.needs.insert(m_frames[item.frame].planes[axis][lock.leader.plane].piece);
                else if (lock.leader.item >= 0)
                    construction.needs.insert(m_items[lock.leader.item].piece);
                else
                    for (const PlaneAt& plane : {m_rows[item.row].low, m_rows[item.row].high})
                        construction.needs.insert(plane.piece);
        }
        if (item.kind == Item::Outline)
            construction.needs.insert(getPlanes(2)[0].piece);
    }
    // Items can be locked to others of the same piece, which must not make it depend on itself.
    construction.needs.erase(piece);
    // The functions copy the list of items but refer to this family, which has to outlive them.
    // Locks come last, when the items at both ends have been drawn.
    construction.draw = [=, this](Sheet& sheet) {
        for (const int index : items)
            m_items[index].kind == Item::Outline ? drawOutline(sheet, index) : drawPart(sheet, index);
        drawLocks(sheet, piece);
    };
    construction.expect = [=, this](const Values& values) {
        ExpectedShape shape;
        for (const int index : items) {
            const Item& item = m_items[index];
            const auto [low, high] = item.getCorners(values);
            const XYZ size = high - low, base(0, 0, getPlanes(2)[0].at(values));
            const Trf turn = m_frames[item.frame].getTrf();
            // The shape of a part is positioned by its centre, while the boxes for cubes and
            // outlines start at their low corner. Outlines are also raised to the plane of their
            // sketch.
            if (item.kind == Item::Part)
                shape.add(getPartShape({size.x, size.y, kPartSize[2]}),
                          turn * Trf::translation(low + XYZ(size.x, size.y, 0) / 2));
            else if (item.kind == Item::Cube)
                shape.solids.push_back(moved(makeBox(low, low + XYZ(size.x, size.y, size.x)), turn));
            else
                shape.solids.push_back(moved(makeBox(low + base, high + base), turn));
        }
        return shape;
    };
    // Rejects values that make an item 0.2 or less in size, or bring the end planes of its row
    // that close together, even when the items themselves would still have a size.
    construction.fits = [=, this](const Values& values) {
        return std::ranges::all_of(items, [&](int index) {
            const Item& item = m_items[index];
            return std::ranges::all_of(item.extents, [&](const Extent& extent) { return extent.size(values) > 0.2; }) &&
                   (item.row < 0 || m_rows[item.row].high.at(values) - m_rows[item.row].low.at(values) > 0.2);
        });
    };
    add(std::move(construction));
}

TrialOutcome tryLocks(int seed) {
    LockedFamily family(seed);
    // The constructor tests the same parity, so its labelled planes after the last free one occur
    // in families with a document of their own.
    return seed % 2 ? tryInOwnDocument(&family, seed) : tryInBuilding(&family, seed);
}
