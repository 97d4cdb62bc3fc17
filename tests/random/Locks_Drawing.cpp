// Draws parts, outlines and what holds them.
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Locks.h"
#include "Pictal/GLine.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParameterValue.h"

#include <algorithm>
#include <numbers>

namespace {

constexpr int kLines[2][3] = {{3, -1, 1}, {0, -1, 2}};  // of an outline, by axis and side

}  // namespace

// Works for parts and outlines alike, and gives an empty reference if neither was noted under this
// name. drawLock() relies on that to leave out the lock.
GeomRef LockedFamily::refTo(const Sheet& sheet, int index, int axis, Side side, bool isFace) const {
    const auto* drawn = sheet.site.get(nameOf(index));
    if (const auto* part = asKindOf<FamilyInstance>(drawn))
        return getSide(*part, axis, side);
    const auto* form = asKindOf<ExtrusionElem>(drawn);
    if (!form)
        return {};
    const int line = kLines[axis][side];
    return isFace ? GeomRef(form->getId(), form->getSideFaceId(line))
                  : Drawing::refTo(form->getSketch()->getCurveElem(line));
}

void LockedFamily::drawPart(Sheet& sheet, int index) const {
    const Item& item = m_items[index];
    ElementType* type = sheet.findPart(item.family);
    const auto [low, high] = item.getCorners(drawn);
    const Frame& frame = m_frames[item.frame];
    // A cube is placed by its low corner and a part by its centre. rollExtent() and the expected
    // shapes assume the same.
    const XYZ point =
        frame.getTrf().mapPoint(item.kind == Item::Cube ? low : XYZ((low.x + high.x) / 2, (low.y + high.y) / 2, 0));
    Instance* part = sheet.place(type, point);
    if (!part)
        return sheet.site.fail("no part");
    // The axis passes through the point of placement, so turning the part leaves this point where
    // it is.
    if (frame.degrees != 0)
        sheet.site.expect(rotateElements(sheet.paper, {part->getId()}, GLine(point, point + XYZ(0, 0, 1)),
                                         frame.degrees * std::numbers::pi / 180),
                          "rotate");
    sheet.site.note(nameOf(index), part);
    // The size of a cube comes from the chosen type, so the width parameters below don't apply.
    if (item.kind == Item::Cube)
        return sheet.site.expect(PEP::bindSymbol(part, sheet.getParameter(Choice)), "bindSymbol");
    for (const int axis : {0, 1}) {
        const Extent& extent = item.extents[axis];
        const ElementId size = sheet.findParameter(type, kSizeNames[axis]);
        // A size without a parameter is set once, to its value when drawn.
        if (extent.parameter >= 0)
            sheet.bind(part, size, extent.parameter);
        else
            sheet.site.expect(
                part->setParameterValue(size, ParameterValue::create(ParamStorage(extent.size(drawn))).get()),
                "setParameterValue");
    }
}

void LockedFamily::drawOutline(Sheet& sheet, int index) const {
    const Item& item = m_items[index];
    const auto [low, high] = item.getCorners(drawn);
    const Frame& frame = m_frames[item.frame];
    // Keep this order, as kLines refers to the lines between these corners by index.
    std::vector<XYZ> corners{low, {high.x, low.y, 0}, {high.x, high.y, 0}, {low.x, high.y, 0}};
    for (XYZ& corner : corners)
        corner = frame.getTrf().mapPoint(corner);
    VarSketch* sketch = sheet.addSketch(sheet.addSketchPlane(sheet.get(getPlanes(2)[0])), corners);
    const auto* form = sketch ? ExtrusionElem::create(sheet.paper, sketch, 0, 1) : nullptr;
    if (!form)
        return sheet.site.fail("no form");
    sheet.site.note(nameOf(index), form);
    for (const int axis : {0, 1}) {
        const Extent& extent = item.extents[axis];
        // Two locks already determine both sides, so a dimension for the size would constrain them
        // twice.
        if (extent.locks.size() == 2)
            continue;
        const auto getLine = [&](Side side) { return sketch->getCurveElem(kLines[axis][side]); };
        LinearConstraint* size =
            sheet.addDimension(getLine(Low), getLine(High), frame.getDirection(axis), sketch, extent.parameter < 0);
        if (extent.parameter >= 0)
            sheet.label(size, extent.parameter);
    }
}

// Draws all locks between this piece and earlier ones.
void LockedFamily::drawLocks(Sheet& sheet, int lastPiece) const {
    // Goes through the items of all pieces, because a leader can be drawn after its follower. The
    // later one of the two draws the lock: if an item is in piece 2 and its leader in 5, this
    // happens with piece 5. Planes count as -1, so the item's own piece decides.
    for (size_t i = 0; i < m_items.size(); ++i)
        for (const int axis : {0, 1})
            for (const Lock& lock : m_items[i].extents[axis].locks) {
                const int leader = lock.leader.item < 0 ? -1 : m_items[lock.leader.item].piece;
                if (lock.leader.row < 0 && std::max(m_items[i].piece, leader) == lastPiece)
                    drawLock(sheet, static_cast<int>(i), axis, lock);
            }
    // The members of a row share a piece, so the first one tells when they are drawn. They have
    // one dimension together instead of separate locks.
    for (const EvenRow& row : m_rows)
        if (m_items[row.items[0]].piece == lastPiece)
            drawRow(sheet, row);
}

void LockedFamily::drawLock(Sheet& sheet, int index, int axis, const Lock& lock) const {
    const Leader& leader = lock.leader;
    const Frame& frame = m_frames[m_items[index].frame];
    if (leader.isFace)
        EarlierCalls::settle(sheet.paper);  // its faces only exist now
    const GeomRef to = leader.item >= 0 ? refTo(sheet, leader.item, axis, leader.side, leader.isFace)
                                        : Drawing::refTo(sheet.get(frame.planes[axis][leader.plane]));
    const GeomRef side = refTo(sheet, index, axis, lock.side, false);
    if (!to.getElementId().isValid() || !side.getElementId().isValid())
        return;  // one of them wasn't drawn
    // If the locked item is an outline, the dimension belongs to its sketch. For a part there is
    // no form, and the id stays invalid.
    const auto* form = sheet.site.get<ExtrusionElem>(nameOf(index));
    auto* dimension = LinearConstraint::create(sheet.paper, {to, side}, frame.getDirection(axis), {0, 0, 1},
                                               form ? form->getSketchId() : ElementId());
    // The rolled distance isn't passed on, since the items were already placed that far apart.
    // Without a label, the dimension is locked at what it measures now.
    if (!dimension)
        sheet.site.fail("no lock");
    else if (lock.label >= 0)
        sheet.label(dimension, lock.label);
    else
        dimension->setSegLocked(sheet.evaluator, 0, true);
}

// One dimension runs from the low plane through the members to the high one. Three members make
// four equal segments, which puts them where findPlaceInRow() expects them.
void LockedFamily::drawRow(Sheet& sheet, const EvenRow& row) const {
    Arr<GeomRef> refs{Drawing::refTo(sheet.get(row.low))};
    for (const int index : row.items)
        refs.push_back(refTo(sheet, index, row.axis, row.side, false));
    refs.push_back(Drawing::refTo(sheet.get(row.high)));
    auto* dimension =
        LinearConstraint::create(sheet.paper, refs, m_frames[row.frame].getDirection(row.axis), {0, 0, 1});
    if (dimension)
        dimension->setSegsEqual(true);
    else
        sheet.site.fail("no row");
}
