// Forms between planes, with holes, and raised lettering.
#include "RandomFamily.h"

#include "Formex/CurveLoop.h"
#include "Formex/Plane.h"
#include "Kernova/Forms/BlendElem.h"
#include "Kernova/Forms/BlockLetters.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Forms/SweepElem.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Pictal/GLine.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/MoveHelper.h"

namespace {

constexpr double kMargin = 0.25;  // between a hole and the edges around it

// Forms on planes across Y grow towards -Y.
double getGrowth(int axis) { return axis == 1 ? -1 : 1; }

}  // namespace

// Sides drawn by the same piece give one index, so the set can have fewer than four.
std::set<int> RandomFamily::Rectangle::getNeeds() const {
    return {sides[0].piece, sides[1].piece, sides[2].piece, sides[3].piece};
}
std::string RandomFamily::Rectangle::getName() const {
    return sides[0].name + ".." + sides[1].name + ", " + sides[2].name + ".." + sides[3].name;
}
// With sides at 1 and 4 along u and a margin of 0.25, the corners get 1.25 and 3.75. Both corners
// have the same height, so the caller raises one of them to get a solid.
std::array<XYZ, 2> RandomFamily::Rectangle::getCorners(const Values& values, double height, double margin) const {
    std::array<XYZ, 2> corners;
    for (const int end : {0, 1}) {
        const double inwards = end ? -margin : margin;
        corners[end][axis] = height;
        corners[end][u] = sides[end].at(values) + inwards;
        corners[end][v] = sides[2 + end].at(values) + inwards;
    }
    return corners;
}
bool RandomFamily::Rectangle::hasRoom(const Values& values, double margin) const {
    // With a margin of 0.25, the sides must be more than 0.75 apart, which leaves a hole more than
    // 0.25 wide. Without a margin, 0.2 is the limit.
    const double smallest = std::max(0.2, 3 * margin);
    return sides[1].at(values) - sides[0].at(values) > smallest && sides[3].at(values) - sides[2].at(values) > smallest;
}

// Goes around from the low corner, first along u, then along v. `lock` relies on this order to
// find the line of each side. `moved` is applied to the corners only, not to the sketch plane.
// Returns null after reporting a failure.
VarSketch* RandomFamily::Rectangle::draw(Sheet& sheet, const PlaneAt& base, const Values& drawn, double margin,
                                         const Trf& moved) const {
    const auto [low, high] = getCorners(drawn, base.at(drawn), margin);
    XYZ right = low, left = low;
    right[u] = high[u];
    left[v] = high[v];
    std::vector<XYZ> corners{low, right, high, left};
    for (XYZ& corner : corners)
        corner = moved.mapPoint(corner);
    VarSketch* sketch = sheet.addSketch(sheet.addSketchPlane(sheet.get(base)), corners);
    if (!sketch)
        sheet.site.fail("no sketch");
    return sketch;
}
void RandomFamily::Rectangle::lock(Sheet& sheet, const VarSketch* sketch) const {
    constexpr int kLines[] = {3, 1, 0, 2};
    // A null sketch is skipped, as `draw` has reported it. For a sketch drawn with a margin, the
    // dimension holds the edge at that distance from its plane.
    for (int side = 0; sketch && side < 4; ++side)
        if (!sheet.addDimension(sheet.get(sides[side]), sketch->getCurveElem(kLines[side]),
                                vecGetBasis(side < 2 ? u : v), sketch, true))
            sheet.site.fail("no lock");
}

std::optional<RandomFamily::Rectangle> RandomFamily::rollRectangle(int axis) {
    // The two other axes in ascending order: Y and Z across X, X and Z across Y, X and Y across Z.
    const int u = axis == 0 ? 1 : 0, v = axis == 2 ? 1 : 2;
    const auto along = pickPlanes(u), up = pickPlanes(v);
    if (!along || !up)
        return {};
    return Rectangle{axis, u, v, {(*along)[0], (*along)[1], (*up)[0], (*up)[1]}};
}

// Its edges are locked to planes, or follow the nearest ones. Its end is fixed, or follows a parameter or a plane.
void RandomFamily::addBox() {
    const int axis = dice.roll(3);
    const auto outline = rollRectangle(axis);
    const auto ends = pickPlanes(axis);
    if (!outline || !ends)
        return;
    enum End { Fixed, Bound, Locked, Labelled } const end = static_cast<End>(dice.roll(4));
    // A loose edge finds its plane by nearness, so it would be ambiguous if another plane were
    // close to any of the four. Then the box is locked whatever the dice say.
    const bool isLocked =
        dice.flip() || !std::ranges::all_of(outline->sides, [&](const PlaneAt& plane) { return isAlone(plane); });
    const bool hasHole = isLocked && dice.flip() && outline->hasRoom(drawn, kMargin);
    const bool isHoleBound = dice.flip() && end == Bound;
    const bool canBeHidden = !hasHole && dice.roll(5) == 0;
    const int size = pickParameter(Parameter::Length);
    const auto [base, top] = *ends;
    Trf mirror;
    // Only a locked box is drawn on the wrong side first, since its outline is tied to the planes
    // after it has been mirrored back.
    const bool isMirrored = isLocked && dice.roll(4) == 0;
    if (isMirrored)
        mirror.setMirrorTrf({}, vecGetBasis(outline->u));
    const double growth = getGrowth(axis);
    // In the order of `End`. A bound depth follows the growth of the form, while a labelled
    // dimension is laid out towards the positive axis. Across Y, with the base at 2 and a
    // parameter of 1.5, a bound head is at 0.5 and a labelled one at 3.5.
    const Formula heads[] = {base.at + growth * 0.5, base.at + growth * valueOf(size), top.at, base.at + valueOf(size)};
    const Formula head = heads[end];
    // Back to the form's own direction. For the labelled head at 3.5 over a base at 2 across Y,
    // this is -1.5, so the form is drawn towards +Y.
    const double depth = growth * (head(drawn) - base.at(drawn));

    Construction box;
    // The index that `addRepeatable` will give to this box, as long as nothing else is added in
    // between.
    const int piece = getNextPiece();
    constexpr const char* kEnds[] = {"0.5 deep", "bound to ", "locked to ", "labelled "};
    box.name =
        std::string(isLocked ? "box " : "loose box ") + outline->getName() + " from " + base.name + ", " + kEnds[end] +
        (end == Locked  ? top.name
         : end == Fixed ? ""
                        : parameters[size].name) +
        (hasHole ? isHoleBound ? ", with a hole as deep" : ", with a hole" : "") + (canBeHidden ? ", if Shown" : "");
    box.needs = outline->getNeeds();
    box.needs.insert({base.piece, top.piece});
    // `drawn` and the outline are copied into the function, so it draws with the values of this
    // moment even if the member changes later.
    box.draw = [=, drawn = drawn, outline = *outline](Sheet& sheet) {
        VarSketch* sketch = outline.draw(sheet, base, drawn, 0, mirror);
        auto* form = sketch ? ExtrusionElem::create(sheet.paper, sketch, 0, depth) : nullptr;
        if (!form)
            return sheet.site.fail("no form");
        // Must come before the locks: until then, the edges lie at the negated positions along u,
        // away from their planes.
        if (isMirrored)  // to where it belongs
            sheet.site.expect(mirrorElements(sheet.paper, {form->getId()}, Plane(vecGetBasis(outline.u), {})),
                              "mirror");
        if (isLocked)
            outline.lock(sheet, sketch);
        sheet.site.note(nameOf(piece), form);
        const GeomRef face(form->getId(), form->getEndFaceId(1));
        if (end == Bound)
            sheet.bind(form, form->getEndParamId(1), size);
        if (end == Locked)
            sheet.lock(axis, Drawing::refTo(sheet.get(top)), face);
        // The dimension runs from the base plane to the end face, and the parameter that labels it
        // sets the depth.
        if (end == Labelled)
            sheet.label(sheet.measure(axis, {Drawing::refTo(sheet.get(base)), face}), size);
        if (canBeHidden)
            sheet.bind(form, IS_VISIBLE_PARAM, Shown);
        if (!hasHole)
            return;
        // Drawn straight in its place, unlike the outer outline. Its locks keep the margin when
        // the planes move.
        VarSketch* inner = outline.draw(sheet, base, drawn, kMargin);
        outline.lock(sheet, inner);
        // An unbound hole reaches 50 to both sides of the base, to go through the box at any
        // depth. A bound one starts at the base and ends with the box, through the same parameter.
        auto* hole = ExtrusionElem::create(sheet.paper, inner, isHoleBound ? 0 : -50, isHoleBound ? depth : 50, true);
        if (isHoleBound)
            sheet.bind(hole, hole->getEndParamId(1), size);
        const auto* whole = GeomCombination::create(sheet.paper, {form->getId(), hole->getId()});
        if (!whole)
            return sheet.site.fail("not combined");
        sheet.site.note(nameOf(piece), whole);
    };
    // Shown hides the box only once the family is loaded; in the family's own document the solid
    // is still expected. A hole adds its own corners to those of the box, over the same height
    // because it goes all the way through.
    box.expect = [=, outline = *outline](const Values& values) {
        if (canBeHidden && values.isLoaded && !values[Shown])
            return ExpectedShape();
        Corners corners;
        for (const double margin : {0.0, kMargin})
            if (margin == 0 || hasHole) {
                auto [low, high] = outline.getCorners(values, base.at(values), margin);
                high[axis] = head(values);
                for (const XYZ& corner : makeBox(low, high))
                    corners.push_back(corner);
            }
        return ExpectedShape{{corners}, {}};
    };
    // A locked end also needs its plane to stay above the base by more than 0.2, because the
    // planes can approach or pass each other with other values.
    box.fits = [=, outline = *outline](const Values& values) {
        return outline.hasRoom(values, hasHole ? kMargin : 0) &&
               (end != Locked || top.at(values) - base.at(values) > 0.2);
    };
    addRepeatable(box);
    // Only a plain box that is always visible is offered to constructions that build on boxes.
    if (!hasHole && !canBeHidden)
        m_boxes.push_back({piece, *outline, base.at, head});
}

// A row of small holes, which a parameter can close.
void RandomFamily::addPerforatedBoard() {
    constexpr double kHole = 0.2, kStep = 0.3;
    const int axis = dice.roll(3);
    const auto outline = rollRectangle(axis);
    if (!outline)
        return;
    const PlaneAt base = pickPlane(axis);
    const bool canBeClosed = dice.flip();
    const int u = outline->u, v = outline->v;
    const XYZ across = kHole * vecGetBasis(u), up = kHole * vecGetBasis(v), way = kStep * vecGetBasis(u);
    const XYZ depth = 0.5 * getGrowth(axis) * vecGetBasis(axis);
    const auto getCorners = [=, outline = *outline](const Values& values) {
        return outline.getCorners(values, base.at(values));
    };
    Construction board;
    board.name =
        "perforated board " + outline->getName() + " from " + base.name + (canBeClosed ? ", open if Shown" : "");
    board.needs = outline->getNeeds();
    board.needs.insert(base.piece);
    board.fits = [=, outline = *outline](const Values& values) {
        const auto [low, high] = outline.getCorners(values);
        // Five holes need more than 0.25 + 5 * 0.3 = 1.75 along u. The last one ends at 0.25 + 4 *
        // 0.3 + 0.2 = 1.65, so more than 0.1 of the board remains beyond it. Along v, the limit is
        // 0.55.
        return high[u] - low[u] > kMargin + values[Number] * kStep && high[v] - low[v] > kMargin + kHole + 0.1;
    };
    // Unlike the distance of the planes, the number of holes isn't considered when the outline is
    // rolled, so the board may not fit even as drawn.
    if (!board.fits(drawn))
        return;
    board.draw = [=, drawn = drawn, outline = *outline](Sheet& sheet) {
        VarSketch* edge = outline.draw(sheet, base, drawn);
        outline.lock(sheet, edge);
        const XYZ corner = getCorners(drawn)[0] + kMargin * (vecGetBasis(u) + vecGetBasis(v));
        VarSketch* inner = sheet.addSketch(sheet.addSketchPlane(sheet.get(base)),
                                           {corner, corner + across, corner + across + up, corner + up});
        for (int line = 0; line < 4; ++line)
            sheet.addDimension(sheet.get(outline.sides[line % 2 ? 0 : 2]), inner->getCurveElem(line),
                               vecGetBasis(line % 2 ? u : v), inner, true);
        auto* form = ExtrusionElem::create(sheet.paper, edge, 0, 0.5);
        auto* hole = ExtrusionElem::create(sheet.paper, inner, -50, 50, true);
        if (!GeomCombination::create(sheet.paper, {form->getId(), hole->getId()}))
            return sheet.site.fail("not combined");
        // The hole itself is the first member, and the others follow at steps of 0.3 along u.
        // Number then controls the count.
        BaseArray* row =
            BaseArray::create(sheet.paper, {hole->getId()}, Trf::translation(way), static_cast<int>(drawn[Number]));
        if (!row)
            return sheet.site.fail("no row");
        row->setCountParam(sheet.getParameter(Number));
        if (canBeClosed)
            sheet.bind(hole, IS_VISIBLE_PARAM, Shown);
    };
    board.expect = [=](const Values& values) {
        const auto [low, high] = getCorners(values);
        // Both corners lie on the base plane, so adding `depth` to one of them gives the board its
        // thickness.
        Corners corners = makeBox(low, high + depth);
        const XYZ first = low + kMargin * (vecGetBasis(u) + vecGetBasis(v));
        const bool isClosed = canBeClosed && !values[Shown];  // also in the family itself
        for (int i = 0; i < (isClosed ? 0 : values[Number]); ++i)
            for (const XYZ& corner : makeBlock(first + i * way, across, up, depth))
                corners.push_back(corner);
        return ExpectedShape{{corners}, {}};
    };
    add(board);
}

void RandomFamily::addBlend() {
    const int axis = dice.roll(3);
    const auto from = rollRectangle(axis), to = rollRectangle(axis);
    if (!from || !to)
        return;
    const PlaneAt base = pickPlane(axis);
    const int size = pickParameter(Parameter::Length);
    const bool isBound = dice.flip();
    const Formula depth = isBound ? valueOf(size) : 1;

    Construction blend;
    const int piece = getNextPiece();
    blend.name =
        "blend " + from->getName() + " to " + to->getName() + " from " + base.name + ", " + depth.getText() + " deep";
    // The two outlines are rolled independently and may share planes; the set keeps each index
    // once.
    blend.needs = from->getNeeds();
    blend.needs.merge(to->getNeeds());
    blend.needs.insert(base.piece);
    blend.draw = [=, drawn = drawn, from = *from, to = *to](Sheet& sheet) {
        VarSketch *first = from.draw(sheet, base, drawn), *second = to.draw(sheet, base, drawn);
        // Locking tolerates a null sketch, so a failed outline gets as far as the check of the
        // form below.
        from.lock(sheet, first);
        to.lock(sheet, second);
        auto* form = first && second ? BlendElem::create(sheet.paper, first, second, 0, depth(drawn)) : nullptr;
        if (!form)
            return sheet.site.fail("no blend");
        if (isBound)
            sheet.bind(form, form->getEndParamId(1), size);
        sheet.site.note(nameOf(piece), form);
    };
    blend.expect = [=, from = *from, to = *to](const Values& values) {
        Corners corners;
        for (const Rectangle* outline : {&from, &to}) {
            // The second outline lies at the far end. With the base at 2 and a depth of 1, that is
            // 3, or 1 across Y.
            const double height = base.at(values) + (outline == &to ? getGrowth(axis) * depth(values) : 0);
            const auto [low, high] = outline->getCorners(values, height);
            for (const XYZ& corner : makeBox(low, high))  // flat: each corner counts twice
                corners.push_back(corner);
        }
        return ExpectedShape{{corners}, {}};
    };
    blend.fits = [from = *from, to = *to](const Values& values) { return from.hasRoom(values) && to.hasRoom(values); };
    addRepeatable(blend);
}

// A square bar along one or two sides of a rectangle.
void RandomFamily::addSweep() {
    // The drawn planes are more than 1 apart, far more than the bar is thick, so that the corner
    // has room.
    const auto along = pickPlanes(0, 1), across = pickPlanes(1, 1);
    if (!along || !across)
        return;
    const auto [x0, x1] = *along;
    const auto [y0, y1] = *across;
    const PlaneAt z = pickPlane(2);
    const bool hasCorner = dice.flip();
    // The path isn't locked to anything, so every plane must be the only one near its place. This
    // includes y1 even if the bar has no corner.
    for (const PlaneAt* plane : {&x0, &x1, &y0, &y1, &z})
        if (!isAlone(*plane))
            return;
    constexpr double kHalf = 0.0625;
    // Start, corner and end of the full path. Without a corner, the bar stops at the second point
    // and the third is ignored.
    const auto getPath = [=](const Values& values) {
        const double height = z.at(values);
        return std::array{XYZ(x0.at(values), y0.at(values), height), XYZ(x1.at(values), y0.at(values), height),
                          XYZ(x1.at(values), y1.at(values), height)};
    };
    Construction sweep;
    const int piece = getNextPiece();
    sweep.name = "sweep at " + z.name + " from " + x0.name + ", " + y0.name + " to " + x1.name +
                 (hasCorner ? ", then to " + y1.name : "");
    sweep.needs = {x0.piece, x1.piece, y0.piece, y1.piece, z.piece};
    sweep.draw = [=, path = getPath(drawn)](Sheet& sheet) {
        auto* line = sheet.draw(new VarSketch(sheet.paper, sheet.addSketchPlane(sheet.get(z))->getId()));
        line->addCurve(Owner<GCurve>(new GLine(path[0], path[1])));
        if (hasCorner)
            line->addCurve(Owner<GCurve>(new GLine(path[1], path[2])));
        // The profile is a square of 0.125 around the start of the path. It stands on the plane
        // x0, across the first line.
        const XYZ y(0, kHalf, 0), up(0, 0, kHalf);
        VarSketch* profile = sheet.addSketch(sheet.addSketchPlane(sheet.get(x0)),
                                             {path[0] - y - up, path[0] + y - up, path[0] + y + up, path[0] - y + up});
        auto* form = profile ? SweepElem::create(sheet.paper, line, profile) : nullptr;
        if (!form)
            return sheet.site.fail("no sweep");
        sheet.site.note(nameOf(piece), form);
    };
    sweep.expect = [=](const Values& values) {
        const auto [start, corner, end] = getPath(values);
        Corners corners;
        for (const double side : {-kHalf, kHalf})
            for (const double height : {-kHalf, kHalf}) {
                // The path turns from +X to +Y, so the edge on the inner side ends early and the
                // outer one late. The edge at side 0.0625 turns at x1 - 0.0625, the one at -0.0625
                // at x1 + 0.0625. Without a corner, the end is cut square.
                const XYZ shift(0, side, height), mitre(hasCorner ? -side : 0, side, height);
                corners.push_back(start + shift);
                corners.push_back(corner + mitre);
                if (hasCorner)
                    corners.push_back(end + XYZ(-side, 0, height));
            }
        return ExpectedShape{{corners}, {}};
    };
    sweep.fits = [=](const Values& values) {
        const auto [start, corner, end] = getPath(values);
        // The limit is lower than the distance asked for when rolling, so other values may shorten
        // the bar to 0.3, but no further.
        return corner.x - start.x > 0.3 && (!hasCorner || end.y - corner.y > 0.3);
    };
    addRepeatable(sweep);
}

// Raised lettering. Within its plane, it stays where it is.
void RandomFamily::addText() {
    constexpr XYZ kLines[] = {{0, 1, 0}, {1, 0, 0}, {1, 0, 0}};  // the direction of texts on a plane across each axis
    constexpr double kHeight = 0.5;
    const int axis = dice.roll(3), size = pickParameter(Parameter::Length);
    const PlaneAt plane = pickPlane(axis);
    const bool isBound = dice.flip();
    const Formula depth = isBound ? valueOf(size) : 0.1;
    const XYZ point(dice.roll(4), dice.roll(4), dice.roll(4));
    const auto getPlace = [=](const Values& values) {
        // Text runs along x and is raised along z, the direction of growth. Their cross product
        // points up the letters: +Z on planes across X and Y, +Y on planes across Z.
        const XYZ x = kLines[axis], z = getGrowth(axis) * vecGetBasis(axis);
        Trf place(x, vecCross(z, x), z, point);
        // Replaces only the coordinate across the plane. With the point (3, 1, 2) and a plane
        // across Z at 5, the origin becomes (3, 1, 5).
        place.setOrigin(point + (plane.at(values) - point[axis]) * vecGetBasis(axis));
        return place;
    };
    Construction text;
    text.name = "text on " + plane.name + ", " + depth.getText() + " deep";
    text.needs = {plane.piece};
    const int piece = getNextPiece();
    // Inside, `point` and `depth` are the drawn origin and number, not the rolled point and the
    // formula of the same names outside.
    text.draw = [=, point = getPlace(drawn).getOrigin(), depth = depth(drawn)](Sheet& sheet) {
        auto* letters =
            Text3dElem::create(sheet.paper, sheet.addSketchPlane(sheet.get(plane)), point, "L", kHeight, depth);
        if (!letters)
            return sheet.site.fail("no text");
        if (isBound)
            sheet.bind(letters, FORM_END_OFFSET, size);
        sheet.site.note(nameOf(piece), letters);
    };
    text.expect = [=](const Values& values) {
        Corners corners;
        double width = 0;
        // Each line gives its starting point, once on the plane and once at the raised face. The
        // greatest x is the width of the letter.
        for (const CurveLoop* outline : makeLetterOutlines("L", kHeight))
            for (const GCurve* line : *outline)
                for (const double height : {0.0, depth(values)}) {
                    corners.push_back(line->getEnd(0) + XYZ(0, 0, height));
                    width = std::max(width, corners.back().x);
                }
        // Has to wait for the full width. Reversing within it swaps x = 0 with x = width, so the
        // letter still covers the same strip of the plane.
        if (values.isMirrored)
            for (XYZ& corner : corners)
                corner.x = width - corner.x;
        return ExpectedShape{{moved(corners, getPlace(values))}, {}};
    };
    addRepeatable(text);
}
