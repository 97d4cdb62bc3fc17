// Connectors in the middle of faces: on boxes, on nested parts and on nozzles.
#include "Ductory/ConnectorElem.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "NestedParts.h"
#include "Pictal/GArc.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/FormParamIds.h"

namespace {

// Tests the box around all corners, widened on each side, so a solid that is aslant counts as
// larger than it is. A round nozzle has just two corners on its axis and a radius of 0.1, which
// the margin of 0.11 covers.
bool isNear(const Corners& solid, const XYZ& point) {
    constexpr double kNear = 0.11;  // the corners of round nozzles are on their axis
    return std::ranges::all_of(std::array{0, 1, 2}, [&](int axis) {
        // `low` and `high` are whole corners that are extreme along this axis alone, so only this
        // component of them may be used.
        const auto [low, high] = std::ranges::minmax(solid, {}, [=](const XYZ& corner) { return corner[axis]; });
        return low[axis] < point[axis] + kNear && point[axis] < high[axis] + kNear;
    });
}

}  // namespace

// The carrier can be repeated together with its connector.
void RandomFamily::addOutlet(const std::string& where, int carrier, std::function<Outlet(const Values&)> getOutlet) {
    // Where several faces meet, a connector follows the smallest.
    const XYZ point = getOutlet(drawn).at;
    // The carrier is in the list already and counts as one. A second solid near the point means
    // that another face may be there, and the connector is given up.
    int numNear = 0;
    for (const Construction& other : constructions)
        for (const Corners& solid : other.expect(drawn).solids)
            numNear += isNear(solid, point);
    if (numNear > 1)
        return;
    const bool canBeHidden = dice.roll(4) == 0;
    Construction outlet;
    outlet.name = "connector on " + where + (canBeHidden ? ", if Shown" : "");
    outlet.needs = constructions[carrier].needs;
    outlet.needs.insert(carrier);
    // Inside the drawing, `drawn` is the outlet at the drawn values and hides the member of that
    // name. The piece number is taken here, before add() puts the outlet into the list.
    outlet.draw = [=, piece = getNextPiece(), drawn = getOutlet(drawn)](Sheet& sheet) {
        auto* connector = ConnectorElem::create(sheet.paper, drawn.at, drawn.facing, ConnectorDomainType::Piping);
        if (!connector)
            return sheet.site.fail("no connector");
        sheet.site.note(nameOf(piece), connector);
        if (canBeHidden)
            sheet.bind(connector, IS_VISIBLE_PARAM, Shown);
    };
    outlet.expect = [=](const Values& values) {
        // The switch is only taken into account for a family that is loaded. Otherwise the
        // connector is expected even while Shown is off.
        const bool isHidden = canBeHidden && values.isLoaded && !values[Shown];
        return isHidden ? ExpectedShape() : ExpectedShape{{}, {getOutlet(values)}};
    };
    const int piece = add(outlet);
    // Each set holds pieces that are repeated together, so the connector joins those in which its
    // carrier is.
    for (std::set<int>& pieces : m_repeatable)
        if (pieces.contains(carrier))
            pieces.insert(piece);
}

// On the end or a side of a box.
void RandomFamily::addOutletOnBox() {
    if (m_boxes.empty())
        return;
    const Box box = dice.pick(m_boxes);
    const auto [axis, u, v, sides] = box.outline;
    const int faceAxis = std::array{axis, u, v}[dice.roll(3)];
    addOutlet("box " + std::to_string(box.piece) + ", facing " + "xyz"[faceAxis], box.piece, [=](const Values& values) {
        const auto [low, high] = box.outline.getCorners(values);
        const double base = box.base(values), end = box.end(values);
        // Starts in the middle between two opposite corners, facing up the chosen axis. The
        // component along the box's own axis is replaced next, since base and end decide it.
        Outlet outlet{0.5 * (low + high), vecGetBasis(faceAxis)};
        outlet.at[axis] = faceAxis == axis ? end : (base + end) / 2;
        if (faceAxis != axis)
            outlet.at[faceAxis] = high[faceAxis];
        else if (end < base)
            outlet.facing = -1 * outlet.facing;
        return outlet;
    });
    // The box is dropped even if addOutlet gave up, so it isn't tried again. `box` is a copy and
    // outlasts the removal.
    std::erase_if(m_boxes, [&](const Box& other) { return other.piece == box.piece; });
}

// On the high side of a nested part along one of its own axes.
void RandomFamily::addOutletOnPart() {
    if (m_parts.empty())
        return;
    const Part part = dice.pick(m_parts);
    const int axis = dice.roll(3);
    addOutlet("part " + std::to_string(part.piece) + ", facing its " + "xyz"[axis], part.piece,
              [=](const Values& values) {
                  const auto size = part.getSize(values);
                  // In the part's own coordinates, whose origin is in the middle of its base. A
                  // size of 1, 2, 3 gives (0.5, 0, 1.5) for axis 0 and (0, 0, 3) for axis 2.
                  XYZ middle(0, 0, size[2] / 2);
                  middle[axis] += size[axis] / 2;
                  const Trf place = part.getPlace(values);
                  // The place carries turns and mirrors, so the high side along the part's own
                  // axis may face down an axis of the family.
                  return Outlet{place.mapPoint(middle), place.getVec(axis)};
              });
    // This has to follow addOutlet, which adds the connector to the same sets.
    if (part.isShared)  // it can't be repeated with such a connector
        std::erase_if(m_repeatable, [&](const std::set<int>& pieces) { return pieces.contains(part.piece); });
    std::erase_if(m_parts, [&](const Part& other) { return other.piece == part.piece; });
}

// A small bar that keeps its distance from two planes, with a connector on its end. Round ones follow the planes
// without locks.
void RandomFamily::addNozzle() {
    // u and v are the other two axes in rising order, so unlike those of a leaf they need not be
    // right-handed with the axis.
    const int axis = dice.roll(3), u = axis == 0 ? 1 : 0, v = axis == 2 ? 1 : 2, piece = getNextPiece();
    const PlaneAt base = pickPlane(axis), sides[] = {pickPlane(u), pickPlane(v)};
    constexpr double kHalf = 0.1, kLength = 0.3;
    const XYZ diagonal = kHalf * (vecGetBasis(u) + vecGetBasis(v));
    const XYZ growth = (axis == 1 ? -kLength : kLength) * vecGetBasis(axis);
    const bool isRound = dice.flip();
    if (isRound && !(isAlone(sides[0]) && isAlone(sides[1])))
        return;
    // From each plane to the middle of the nozzle. At 0.05 a round one, with a radius of 0.1,
    // reaches across both planes; a square one at 0.25 has its nearest side 0.15 away.
    const double distance = isRound ? 0.05 : 0.25 * (1 + dice.roll(3));
    const auto getMiddle = [=, first = sides[0].at, second = sides[1].at](const Values& values) {
        return base.at(values) * vecGetBasis(axis) + (first(values) + distance) * vecGetBasis(u) +
               (second(values) + distance) * vecGetBasis(v);
    };
    Construction nozzle;
    nozzle.name =
        (isRound ? "round nozzle on " : "nozzle on ") + base.name + " near " + sides[0].name + " and " + sides[1].name;
    nozzle.needs = {base.piece, sides[0].piece, sides[1].piece};
    nozzle.draw = [=, first = sides[0], second = sides[1], middle = getMiddle(drawn)](Sheet& sheet) {
        const SketchPlane* plane = sheet.addSketchPlane(sheet.get(base));
        const XYZ low = middle - diagonal, x = 2 * kHalf * vecGetBasis(u), y = 2 * kHalf * vecGetBasis(v);
        VarSketch* outline = isRound ? sheet.draw(new VarSketch(sheet.paper, plane->getId()))
                                     : sheet.addSketch(plane, {low, low + x, low + x + y, low + y});
        if (!outline)
            return sheet.site.fail("no sketch");
        if (isRound)
            outline->addCurve(Owner<GCurve>(new GArc(GArc::circle(middle, vecGetBasis(axis), kHalf))));
        for (int line = 0; !isRound && line < 4; ++line)
            if (!sheet.addDimension(sheet.get(line % 2 ? first : second), outline->getCurveElem(line),
                                    vecGetBasis(line % 2 ? u : v), outline, true))
                sheet.site.fail("no lock");
        sheet.site.note(nameOf(piece), ExtrusionElem::create(sheet.paper, outline, 0, kLength));
    };
    nozzle.expect = [=](const Values& values) {
        const XYZ middle = getMiddle(values);
        // A round nozzle is described by the two ends of its axis only, which isNear allows for.
        return ExpectedShape{
            {isRound ? Corners{middle, middle + growth} : makeBox(middle - diagonal, middle + diagonal + growth)}, {}};
    };
    // Has to come before addOutlet, which looks up the nozzle in `constructions` by its piece
    // number and counts it among the solids near the connector.
    addRepeatable(nozzle);
    addOutlet("nozzle " + std::to_string(piece), piece, [=](const Values& values) {
        // In the middle of the end face. Growth has the length kLength, so dividing by it gives a
        // unit vector, which points to -Y on axis 1.
        return Outlet{getMiddle(values) + growth, 1 / kLength * growth};
    });
}
