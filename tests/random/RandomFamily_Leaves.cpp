// Leaves that turn about the line where two planes cross, parts on them, and nested slats that turn by themselves.
#include "RandomFamily.h"

#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "NestedParts.h"
#include "TovelDB/Helpers/MoveHelper.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double kDegree = std::numbers::pi / 180;

// The axis across a plane on which these directions are, or -1 if it is aslant. A plane that is drawn across an axis
// faces along it, but forms on planes across Y grow towards -Y.
int findAxisAcross(const XYZ& along, int w) {
    // The directions are of length 1 and at right angles to w, so the product is too, and a plane
    // across an axis leaves one component at 1 or -1. With w = 2, (0, 1, 0) gives (1, 0, 0) and so
    // axis 0, while a turn by 30 degrees gives (0.5, -0.87, 0) and so -1.
    const XYZ normal = vecCross(along, vecGetBasis(w));
    // The tolerance is needed because the cosine of 90 degrees, computed in radians, is not
    // exactly 0.
    for (const int axis : {0, 1, 2})
        if (std::fabs(std::fabs(normal[axis]) - 1) < 1e-9)
            return axis;
    return -1;
}
// Tells by 1 or -1 whether a form on such a plane grows along the product of `along` and w or
// against it. The axis must be one that findAxisAcross has found, not -1. With along = (1, 0, 0)
// and w = 2 the product is (0, -1, 0), and on axis 1 the result is 1, since growth there is
// towards -Y as well.
double getSenseAcross(const XYZ& along, int w, int axis) {
    return (axis == 1 ? -1 : 1) * vecCross(along, vecGetBasis(w))[axis];
}

// From the first plane to the second, counter-clockwise round the normal.
AngularDim* labelAngle(Sheet& sheet, const std::array<const RefPlane*, 2>& planes, const XYZ& hinge, const XYZ& normal,
                       const XYZ& start, int parameter) {
    // The order of the references matters: the arc runs from the first to the second, so a caller
    // that swaps the planes must also turn the normal round and start at the other plane.
    OwnerArr<SegInPlaneRef> refs;
    for (const RefPlane* plane : planes)
        refs.append(new GeomSegInPlaneRef(Drawing::refTo(plane)));
    auto* angle = sheet.draw(new AngularDim(sheet.paper, std::move(refs), hinge, 1, normal, start));
    // A result other than zero from setSegParamId counts as a failure. The dimension is returned
    // even then, and it is null if it couldn't be drawn.
    if (!angle || angle->setSegParamId(sheet.evaluator, 0, sheet.getParameter(parameter)))
        sheet.site.fail("no angle");
    return angle;
}

// A board on the plane. Its length is measured from the hinge, which is its first edge, or towards it.
ExtrusionElem* drawBoard(Sheet& sheet, const RefPlane* plane, const std::array<XYZ, 2>& hinge, const XYZ& way,
                         int length, bool isLabelledBackwards, double thickness) {
    // The corners go along the hinge and back along the far edge, so curve 0 lies on the hinge and
    // curve 2 opposite to it. The length dimension below relies on these two indexes.
    VarSketch* outline =
        sheet.addSketch(sheet.addSketchPlane(plane), {hinge[0], hinge[1], hinge[1] + way, hinge[0] + way});
    if (!outline) {
        sheet.site.fail("no sketch");
        return nullptr;
    }
    sheet.label(sheet.addDimension(outline->getCurveElem(isLabelledBackwards ? 2 : 0),
                                   outline->getCurveElem(isLabelledBackwards ? 0 : 2), way.unit(), outline),
                length);
    // The extrusion starts on the plane itself, so the side on which the thickness lies depends on
    // how the plane faces. The expected shapes follow this through their `sense`.
    return ExtrusionElem::create(sheet.paper, outline, 0, thickness);
}

}  // namespace

// A point on the line where both planes cross, with 0 along w; the callers add the start or the
// end of the board. With w = 2, first at 2 and second at 1, it is (2, 1, 0).
XYZ RandomFamily::Leaf::getHinge(const Values& values) const {
    return first.at(values) * vecGetBasis(u) + second.at(values) * vecGetBasis(v);
}
// A unit vector that starts along u, on the side given by `side`, and turns towards v. At 30
// degrees it is 0.87 u + 0.5 v, or -0.87 u + 0.5 v if side is -1. At 0 it lies in the second
// plane, which is why the angle is measured from there.
XYZ RandomFamily::Leaf::getDirection(const Values& values) const {
    const double turn = values[angle] * kDegree;
    return side * std::cos(turn) * vecGetBasis(u) + std::sin(turn) * vecGetBasis(v);
}
// The way in which the board gets thicker. It turns with the leaf, and `sense` must match how the
// plane was drawn, which addLeaf works out.
XYZ RandomFamily::Leaf::getNormal(const Values& values) const {
    return sense * vecCross(getDirection(values), vecGetBasis(w));
}

void RandomFamily::addLeaf() {
    // The axes follow each other cyclically, so that u, v and w are right-handed and a turn from u
    // to v is counter-clockwise round w. For w = 1, u is 2 and v is 0.
    const int w = dice.roll(3), u = (w + 1) % 3, v = (w + 2) % 3;
    const auto ends = pickPlanes(w);
    if (!ends)
        return;
    const auto [start, end] = *ends;
    // The piece number is also the index in `constructions`, by which addForearm and addPartOnLeaf
    // find the leaf again. Nothing else may be added before addRepeatable below.
    Leaf leaf{getNextPiece(), w, u, v, pickParameter(Parameter::Angle), pickPlane(u), pickPlane(v), start, end};
    leaf.side = dice.flip() ? 1 : -1;
    // The drawing sets no locks to these four planes. The hinge and the ends of the board merely
    // lie on them and are expected to follow, so a leaf is given up if isAlone turns one of them
    // down.
    if (!isAlone(leaf.first) || !isAlone(leaf.second) || !isAlone(start) || !isAlone(end))
        return;
    for (const PlaneAt& plane : {leaf.first, leaf.second})
        if (std::fabs(std::fabs(plane.at(drawn)) - 5) < 1e-6)
            return;  // `addPlane` draws up to there, which would be an end at the hinge
    const int size = pickParameter(Parameter::Length);
    const int thickness = pickParameter(Parameter::Length);
    const bool isThicknessBound = dice.roll(3) == 0, isReversed = dice.roll(3) == 0, isLabelledBackwards = dice.flip();
    // One formula serves for drawing and for the expected shape. Without a parameter it is the
    // constant 0.1, and nothing is bound to the form.
    const Formula depth = isThicknessBound ? valueOf(thickness) : 0.1;

    // How its plane is drawn: through two points, by its normal, or like planes that don't turn.
    enum How { ByLine, ByNormal, ByAxis } how = static_cast<How>(dice.roll(3));
    const XYZ along = leaf.getDirection(drawn);
    const int axis = findAxisAcross(along, w);
    // Such a plane can only be drawn if the leaf, as drawn, lies across an axis, for instance at 0
    // or 90 degrees but not at 30.
    if (how == ByAxis && axis < 0)
        how = ByLine;
    // The normal used in the drawing is w times the direction, which is the opposite of the
    // product in getNormal.
    if (how == ByNormal)
        leaf.sense = -1;
    if (how == ByAxis)
        leaf.sense = getSenseAcross(along, w, axis);

    const bool isMirrored = how != ByAxis && dice.roll(4) == 0;
    // A mirror turns a cross product round. With w = 2, a leaf along x is first drawn along -x,
    // whose product with w is +y. The mirror across x leaves that as it is, while the product for
    // +x is -y.
    if (isMirrored)
        leaf.sense = -leaf.sense;

    Construction construction;
    construction.name = (isMirrored ? "mirrored leaf about " : "leaf about ") + leaf.first.name + ", " +
                        leaf.second.name + " from " + start.name + " to " + end.name +
                        (leaf.side > 0 ? ", turned by " : ", turned back by ") + parameters[leaf.angle].name +
                        (isReversed ? " (reversed), " : ", ") + parameters[size].name + " long, " + depth.getText() +
                        " thick, plane " + std::array{"through two points", "by its normal", "by its axis"}[how];
    construction.needs = {leaf.first.piece, leaf.second.piece, start.piece, end.piece};
    // `drawn` is a member, which [=] would reach through `this`. The separate capture gives the
    // drawing its own copy of the values.
    construction.draw = [=, drawn = drawn](Sheet& sheet) {
        const XYZ hinge = leaf.getHinge(drawn), across = vecGetBasis(w);
        Trf mirror;
        if (isMirrored)
            mirror.setMirrorTrf(hinge, vecGetBasis(u));
        // Mirroring changes only the u part of the direction, so a leaf on the other side with the
        // same angle describes it, and the angle keeps its value.
        const double side = isMirrored ? -leaf.side : leaf.side;
        // Of the full length as drawn, so it is both the edge of the board and the second point of
        // a plane through two points. Users that need only the direction take its unit.
        const XYZ way = drawn[size] * mirror.mapVector(along);
        // Each of the three ways puts the plane through the hinge, but they make it face
        // differently, which `sense` has recorded above.
        RefPlane* plane =
            how == ByLine ? sheet.draw(new RefPlane(sheet.paper, ElementId(), ElementId(), across, hinge, hinge + way))
            : how == ByNormal
                ? sheet.draw(new RefPlane(sheet.paper, ElementId(), Plane(vecCross(across, way.unit()), hinge)))
                : sheet.addPlane(axis, hinge[axis]);
        // This plane runs along u and contains the direction in which the leaf has an angle of 0.
        const RefPlane* base = sheet.get(leaf.second);
        // Counter-clockwise round `side * across` leads from the base to the leaf: with side 1
        // from u towards v, with side -1 from -u towards v. Measured from the leaf back to the
        // base, the same arc starts at the leaf and needs the opposite normal. Otherwise the
        // dimension would show the rest of the circle instead.
        const AngularDim* angle =
            isReversed ? labelAngle(sheet, {plane, base}, hinge, -side * across, way.unit(), leaf.angle)
                       : labelAngle(sheet, {base, plane}, hinge, side * across, side * vecGetBasis(u), leaf.angle);
        auto* form = drawBoard(sheet, plane, {hinge + start.at(drawn) * across, hinge + end.at(drawn) * across}, way,
                               size, isLabelledBackwards, depth(drawn));
        if (!angle || !form)
            return;
        // The form was drawn with the value that this parameter has now, so binding it changes
        // nothing until the parameter does.
        if (isThicknessBound)
            sheet.bind(form, form->getEndParamId(1), thickness);
        // The names under which other pieces find these again: a part on the leaf asks for the
        // form, a forearm for the plane.
        sheet.site.note(nameOf(leaf.piece), form);
        sheet.site.note(leaf.getPlaneName(), plane);
        // The mirror goes through the hinge across u, like the one that was applied to `way`, so
        // applying it again undoes it. Plane, angle and form are moved together, because the angle
        // belongs to the plane and the board lies on it.
        if (isMirrored)  // to where it belongs
            sheet.site.expect(mirrorElements(sheet.paper, {plane->getId(), angle->getId(), form->getId()},
                                             Plane(vecGetBasis(u), hinge)),
                              "mirror");
    };
    construction.expect = [=](const Values& values) {
        const double from = start.at(values), to = end.at(values);
        // One corner and three edges: along the hinge, along the leaf, and through its thickness.
        // With w = 2, side and sense 1, the hinge at (2, 1, 0), ends at 0 and 3, length 2, 90
        // degrees and 0.1 thick, the corner is (2, 1, 0) and the edges are (0, 0, 3), (0, 2, 0)
        // and (0.1, 0, 0).
        return ExpectedShape{
            {makeBlock(leaf.getHinge(values) + from * vecGetBasis(w), (to - from) * vecGetBasis(w),
                       values[size] * leaf.getDirection(values), depth(values) * leaf.getNormal(values))},
            {}};
    };
    // Values that bring the ends together or let them change places leave no proper board. The
    // length and the angle are not restricted here.
    construction.fits = [=](const Values& values) { return end.at(values) - start.at(values) > 0.2; };
    addRepeatable(construction);
    // Only leaves whose plane goes through two points can carry forearms and parts.
    if (how == ByLine)
        m_leaves.push_back(leaf);
}

// At the end of a leaf, which carries it. No planes cross at its joint, because it would follow them.
void RandomFamily::addForearm() {
    if (m_leaves.empty())
        return;
    const Leaf leaf = dice.pick(m_leaves);
    const int bend = pickParameter(Parameter::Angle), size = pickParameter(Parameter::Length);
    // Gives 1 or 2. The joint keeps this distance from the hinge whatever the length of the leaf
    // becomes, so it need not stay at the very end.
    const double out = 1 + dice.roll(2);
    const bool isLabelledBackwards = dice.flip();
    // Signed like the normal of the leaf's own angle, so a positive bend goes on turning the same
    // way as the leaf does.
    const XYZ across = vecGetBasis(leaf.w), normal = leaf.side * across;
    const auto getJoint = [=](const Values& values) { return leaf.getHinge(values) + out * leaf.getDirection(values); };
    // The distance from the joint, as drawn, to the nearest plane across this axis, or 1 if none
    // is nearer. A joint at 2 with planes at 0 and 2.15 has a gap of 0.15.
    const auto getGap = [&](int axis) {
        double gap = 1;
        for (const PlaneAt& plane : m_planes[axis])
            gap = std::min(gap, std::fabs(plane.at(drawn) - getJoint(drawn)[axis]));
        return gap;
    };
    const auto isBeside = [](double gap) { return gap > 1e-6 && gap < 0.2; };
    const double gaps[] = {getGap(leaf.u), getGap(leaf.v)};
    // Forms on a plane beside that of the forearm may be measured from the latter.
    if (std::max(gaps[0], gaps[1]) < 1e-6 || isBeside(gaps[0]) || isBeside(gaps[1]))
        return;
    // Turns the arm round the normal by the bend. This short form suffices because the two are at
    // right angles. With the arm along x, the normal along z and a bend of 90 degrees, the result
    // is y.
    const auto getDirection = [=](const Values& values) {
        const XYZ arm = leaf.getDirection(values);
        const double angle = values[bend] * kDegree;
        return std::cos(angle) * arm + std::sin(angle) * vecCross(normal, arm);
    };
    // Here -1 means either that the coin chose a plane through two points or that the forearm is
    // aslant as drawn.
    const int axis = dice.flip() ? findAxisAcross(getDirection(drawn), leaf.w) : -1;  // its plane is drawn across it
    const double sense = axis < 0 ? 1 : getSenseAcross(getDirection(drawn), leaf.w, axis);
    Construction forearm;
    const int piece = getNextPiece();
    forearm.name = AString::format("forearm on leaf %d, %g outwards, turned by %s, %s long, plane %s", leaf.piece, out,
                                   parameters[bend].name.c_str(), parameters[size].name.c_str(),
                                   axis < 0 ? "through two points" : "by its axis")
                       .c_str();
    // The forearm depends on all that the leaf depends on, because its ends lie on the same
    // planes, and on the leaf itself, whose plane its angle is measured from.
    forearm.needs = constructions[leaf.piece].needs;
    forearm.needs.insert(leaf.piece);
    forearm.draw = [=, drawn = drawn](Sheet& sheet) {
        const XYZ joint = getJoint(drawn), way = drawn[size] * getDirection(drawn);
        const RefPlane* plane =
            axis < 0 ? sheet.draw(new RefPlane(sheet.paper, ElementId(), ElementId(), across, joint, joint + way))
                     : sheet.addPlane(axis, joint[axis]);
        // Starts at the leaf's direction and ends at the forearm's. The leaf must have been drawn
        // already, as its plane is looked up by name.
        labelAngle(sheet, {sheet.site.get<RefPlane>(leaf.getPlaneName()), plane}, joint, normal,
                   leaf.getDirection(drawn), bend);
        sheet.site.note(
            nameOf(piece),
            drawBoard(sheet, plane, {joint + leaf.start.at(drawn) * across, joint + leaf.end.at(drawn) * across}, way,
                      size, isLabelledBackwards, 0.1));
    };
    forearm.expect = [=](const Values& values) {
        const double from = leaf.start.at(values), to = leaf.end.at(values);
        const XYZ direction = getDirection(values);
        // The thickness is along the direction times `across`, not times `normal`, so the side of
        // the leaf has no part in it. That is how a plane through these points faces.
        return ExpectedShape{{makeBlock(getJoint(values) + from * across, (to - from) * across,
                                        values[size] * direction, 0.1 * sense * vecCross(direction, across))},
                             {}};
    };
    // The ends are those of the leaf, so the same values are ruled out.
    forearm.fits = constructions[leaf.piece].fits;
    add(forearm);
}

// On the plane of a leaf, with which it turns. Along the hinge, it stays where it is.
void RandomFamily::addPartOnLeaf() {
    if (m_leaves.empty())
        return;
    const Leaf leaf = dice.pick(m_leaves);
    // A plain number, taken from the start as drawn. Moving the start plane later doesn't move the
    // part, whereas moving the hinge or turning the leaf does.
    const double out = 1 + dice.roll(2), along = leaf.start.at(drawn) + 1;
    const auto getPlace = [=](const Values& values) {
        const XYZ x = leaf.getDirection(values), z = leaf.getNormal(values);
        // The part's x points along the leaf and its z out of the plane; z times x gives the y
        // that makes the axes right-handed. The origin is `out` from the hinge, so it travels on a
        // circle when the leaf turns.
        return Trf(x, vecCross(z, x), z, leaf.getHinge(values) + along * vecGetBasis(leaf.w) + out * x);
    };
    Construction part;
    part.name = AString::format("part on leaf %d, %g outwards", leaf.piece, out).c_str();
    part.needs = constructions[leaf.piece].needs;
    part.needs.insert(leaf.piece);
    part.draw = [=, point = getPlace(drawn).getOrigin()](Sheet& sheet) {
        const auto* form = sheet.site.get<ExtrusionElem>(nameOf(leaf.piece));
        // Only the point is handed over. The part gets its orientation from the sketch plane of
        // the leaf's form, and this ties it to the leaf.
        if (!form || !sheet.place(sheet.findPart("Plate"), point, form->getSketch()->getSketchPlane()))
            sheet.site.fail("no part on the leaf");
    };
    part.expect = [=](const Values& values) {
        ExpectedShape shape;
        shape.add(getPartShape(kPartSize), getPlace(values));
        return shape;
    };
    add(part);
}

// A nested part that turns about Y by itself.
void RandomFamily::addSlat() {
    const PlaneAt plane = pickPlane(0);
    const int turn = pickParameter(Parameter::Angle), length = pickParameter(Parameter::Length);
    const bool isLocked = dice.flip(), isLengthBound = dice.flip();
    const XYZ point(plane.at(drawn), dice.roll(4), dice.roll(4));
    const int piece = getNextPiece();
    Construction slat;
    slat.name = "slat at " + plane.name + (isLocked ? " (locked)" : "") + ", turned by " + parameters[turn].name +
                (isLengthBound ? ", as long as " + parameters[length].name : "");
    slat.needs = {plane.piece};
    slat.draw = [=](Sheet& sheet) {
        ElementType* type = sheet.findPart("Slat");
        auto* part = asKindOf<FamilyInstance>(sheet.place(type, point));
        if (!part)
            return sheet.site.fail("no slat");
        sheet.site.note(nameOf(piece), part);
        sheet.bind(part, sheet.findParameter(type, "Turn"), turn);
        if (isLengthBound)
            sheet.bind(part, sheet.findParameter(type, "Length"), length);
        // The point was chosen on the plane, so locking the part's low side along X moves nothing
        // now.
        if (isLocked)
            sheet.lock(0, Drawing::refTo(sheet.get(plane)), getSide(*part, 0, 0));
    };
    slat.expect = [=](const Values& values) {
        // Only a locked slat goes along with the plane. The others stay at the point where they
        // were placed, even though that was on the plane too.
        Trf place = Trf::translation({isLocked ? plane.at(values) : point.x, point.y, point.z});
        ExpectedShape shape;
        // An unbound slat keeps the length of 1, and its turn is measured in radians here.
        shape.add(getSlatShape(values[turn] * kDegree, isLengthBound ? values[length] : 1), place);
        return shape;
    };
    addRepeatable(slat);
}
