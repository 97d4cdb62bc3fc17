// Planes aslant, which pass through the line where two others cross, and everything that can be dragged.
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Locks.h"

#include <cmath>
#include <numbers>

// Adds planes turned about Z, and the wedges locked to them, to a random family. addSlantedPlanes
// fills a frame with one plane per axis through the crossing of x and y, then with others beside
// it, and stores it for addWedge and addDraggables. Positions are kept as formulas along the
// directions of the frame, while the lambdas passed to add() draw the same planes and locks on a
// sheet. Drawing and formula have to describe the same place, so change them together.
XYZ Frame::getDirection(int axis) const { return getTrf().mapVector(vecGetBasis(axis)); }
Trf Frame::getTrf() const {
    Trf turn;
    turn.setToRotationAtPoint({}, {0, 0, 1}, degrees * std::numbers::pi / 180);
    return turn;
}

void LockedFamily::addSlantedPlanes() {
    constexpr int kDegrees[] = {30, 15, -40, 60};
    const PlaneAt x = pickPlane(0), y = pickPlane(1);
    if (!isAlone(x) || !isAlone(y))
        return;  // the hinge would follow planes that are only there as drawn
    Frame frame{dice.pick(kDegrees)};
    for (const int axis : {0, 1}) {
        addPlaneThrough(&frame, axis, x, y);
        for (int i = 1 + dice.roll(2); i > 0; --i)
            addPlaneBeside(&frame, axis);
    }
    // Stored only now because the vector keeps a copy: planes added to the local frame afterwards
    // would not reach addWedge.
    m_frames.push_back(frame);
}

RefPlane* LockedFamily::drawSlanted(Sheet& sheet, const Frame& frame, int axis, const PlaneAt& plane,
                                    const XYZ& point) {
    // A plane across one direction of the frame runs along the other. The point can be anywhere on
    // the plane.
    const XYZ along = frame.getDirection(1 - axis);
    auto* drawn = sheet.draw(new RefPlane(sheet.paper, ElementId(), ElementId(), {0, 0, 1}, point, point + 4 * along));
    sheet.site.note(plane.name, drawn);
    return drawn;
}

// Keeps its angle to the plane across the same axis.
void LockedFamily::addPlaneThrough(Frame* frame, int axis, const PlaneAt& x, const PlaneAt& y) {
    const XYZ direction = frame->getDirection(axis);
    // The offset of the hinge along the normal. At 30° with x = 2 and y = 1, u0 lies at 2 * 0.866
    // + 1 * 0.5 = 2.232 and v0 at -2 * 0.5 + 1 * 0.866 = -0.134.
    const PlaneAt plane{axis, x.at * direction.x + y.at * direction.y, std::string(1, "uv"[axis]) + "0",
                        getNextPiece()};
    frame->planes[axis].push_back(plane);
    const XYZ hinge(x.at(drawn), y.at(drawn), 0);
    // The lambda takes a copy of the frame, since the pointer leads to a local variable of
    // addSlantedPlanes.
    add({plane.name + " through " + x.name + " and " + y.name + AString::format(", at %d°", frame->degrees).c_str(),
         {x.piece, y.piece},
         [=, frame = *frame](Sheet& sheet) {
             OwnerArr<SegInPlaneRef> refs;
             refs.append(new GeomSegInPlaneRef(Drawing::refTo(sheet.get(axis ? y : x))));
             refs.append(new GeomSegInPlaneRef(Drawing::refTo(drawSlanted(sheet, frame, axis, plane, hinge))));
             // A turn by -40° is one by 40° about the opposite axis, so the axis of the dimension
             // flips with the sign.
             const double side = frame.degrees > 0 ? 1 : -1;
             auto* angle = sheet.draw(
                 new AngularDim(sheet.paper, std::move(refs), hinge, 1, {0, 0, side}, vecGetBasis(1 - axis)));
             if (angle)
                 angle->setSegLocked(sheet.evaluator, 0, true);
             else
                 sheet.site.fail("no angle");
         }});
}

void LockedFamily::addPlaneBeside(Frame* frame, int axis) {
    // A copy, because the push_back below may move the elements of this vector.
    const PlaneAt from = dice.pick(frame->planes[axis]);
    const int size = pickParameter(Parameter::Length);
    const PlaneAt plane{axis, dice.flip() ? from.at + valueOf(size) : from.at - valueOf(size),
                        "uv"[axis] + std::to_string(frame->planes[axis].size()), getNextPiece()};
    frame->planes[axis].push_back(plane);
    // The point of the plane nearest to the origin: its offset times the unit normal.
    const XYZ direction = frame->getDirection(axis), point = plane.at(drawn) * direction;
    add({plane.name + " = " + plane.at.getText(), {from.piece}, [=, frame = *frame](Sheet& sheet) {
             const RefPlane* drawn = drawSlanted(sheet, frame, axis, plane, point);
             auto* dimension = LinearConstraint::create(
                 sheet.paper, {Drawing::refTo(sheet.get(from)), Drawing::refTo(drawn)}, direction, {0, 0, 1});
             if (!dimension)
                 sheet.site.fail("no dimension");
             sheet.label(dimension, size);
         }});
}

// A part whose left side is locked to a plane across X, and its front to one aslant.
void LockedFamily::addWedge() {
    // Needs a frame, so addSlantedPlanes must have stored one before.
    const Frame frame = m_frames.back();
    const PlaneAt left = pickPlane(0), front = dice.pick(frame.planes[0]);
    const double gap = 0.25 * dice.roll(3);
    const XYZ direction = frame.getDirection(0);
    const std::vector<XYZ> corners = getWedgeCorners(frame.degrees);
    // The front of the wedge is 1 away from its own origin, so the origin has to satisfy x *
    // direction.x + y * direction.y = front - 1. At 30° with x = 1.5 and the front at 3, y = (2 -
    // 1.299) / 0.5 = 1.402. None of the angles in use makes direction.y zero.
    const Formula x = left.at + gap, y = (front.at - 1 - x * direction.x) / direction.y;
    const std::string name = "wedge", family = "Wedge " + std::to_string(frame.degrees);
    Construction wedge{
        family + ", left side " + Formula(gap).getText() + " from " + left.name + ", front at " + front.name,
        {left.piece, front.piece}};
    wedge.draw = [=, drawn = drawn](Sheet& sheet) {
        const auto* part = asKindOf<FamilyInstance>(sheet.place(sheet.findPart(family), {x(drawn), y(drawn), 0}));
        if (!part)
            return sheet.site.fail("no wedge");
        sheet.site.note(name, part);
        sheet.lock(0, Drawing::refTo(sheet.get(left)), getSide(*part, 0, Low));
        auto* dimension = LinearConstraint::create(
            sheet.paper, {Drawing::refTo(sheet.get(front)), getSide(*part, 1, Low)}, direction, {0, 0, 1});
        if (dimension)
            dimension->setSegLocked(sheet.evaluator, 0, true);
        else
            sheet.site.fail("no lock");
    };
    // Three corners at heights 0 and 1 give the six points of the prism.
    wedge.expect = [=](const Values& values) {
        Corners all;
        for (const XYZ& corner : corners)
            for (const int height : {0, 1})
                all.push_back(corner + XYZ(x(values), y(values), height));
        return ExpectedShape{{all}, {}};
    };
    // Leaves the values as they are: both locks together fix the wedge in plan, so dragging it
    // must not change the result.
    draggables.push_back(
        {name, getNextPiece(), {0, 1}, [](const XYZ&, const std::set<int>&, bool, Values*) { return true; }});
    add(wedge);
}

// Parts and outlines return to what holds them. If no plane does, everything that is locked to them follows.
void LockedFamily::addDraggables() {
    for (const int axis : {0, 1})
        addDraggablePlanes(axis);
    for (size_t i = 0; i < m_items.size(); ++i) {
        // Splits the way along the directions of the item's frame: (1 0) in a frame at 30° is
        // 0.866 along the first and -0.5 along the second. A negative `loose` means that nothing
        // follows on that axis. The item is looked up by index at the time of the call, so this
        // family has to outlive the lambda.
        const auto follow = [=, this](const XYZ& way, const std::set<int>&, bool, Values* values) {
            for (const int axis : {0, 1})
                if (const int loose = m_items[i].extents[axis].loose; loose >= 0)
                    values->dragged[nameOf(loose)][axis] += vecDot(way, m_frames[m_items[i].frame].getDirection(axis));
            return true;
        };
        draggables.push_back({nameOf(static_cast<int>(i)), m_items[i].piece, {0, 1}, follow});
    }
}
