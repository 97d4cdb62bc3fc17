// Nested parts: on the level or on an upright plane, mirrored or not, and held by planes along each axis.
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "NestedParts.h"
#include "Pictal/GLine.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/PEP.h"

#include <cmath>
#include <numbers>

// How a part is held along one axis of the family. With the anchor at 3, a length of 2 and a share
// of 0.5, it reaches from 2 to 4; with a share of 1, from 1 to 3. Without `fix` nothing is locked,
// and without `fits` the hold allows all values.
struct RandomFamily::Hold {
    Formula anchor;
    double share = 0;  // of its length, below the anchor
    Formula length;
    std::string name;
    std::set<int> needs = {};
    std::function<void(Sheet&, const std::array<GeomRef, 3>& sides)> fix = {};  // low, middle, high
    std::function<bool(const Values&)> fits = {};
};

// `length` is that of the part, which may follow a parameter. Parts that may stretch can also be held at both ends.
RandomFamily::Hold RandomFamily::rollHold(int axis, const Formula& length, bool hasMiddle, bool mayStretch) {
    const auto ends = pickPlanes(axis);
    const PlaneAt plane = pickPlane(axis);
    const std::string way = std::string(" ") + "xyz"[axis];
    if (mayStretch && ends && dice.flip()) {
        const auto [from, to] = *ends;
        // What is left before the second plane when the part has its own length as drawn. It may
        // be negative. With planes at 0 and 5 and a length of 1, it is 4; if the second plane
        // moves to 6, the part is expected to stretch to 2.
        const double rest = to.at(drawn) - from.at(drawn) - length(drawn);
        return {from.at,
                0,
                to.at - rest - from.at,
                way + " from " + from.name + " to " + AString::format("%g before ", rest).c_str() + to.name,
                {from.piece, to.piece},
                [=](Sheet& sheet, const auto& sides) {
                    // The part is placed at `from`, so its low side is on that plane, whereas its
                    // high side is locked at the distance `rest` from the other.
                    sheet.lock(axis, Drawing::refTo(sheet.get(from)), sides[0]);
                    sheet.lock(axis, Drawing::refTo(sheet.get(to)), sides[2]);
                },
                [=](const Values& values) { return to.at(values) - rest - from.at(values) > 0.3; }};
    }
    // 0 is a fixed point without locks, and 1 centres the part if that is possible. All else,
    // including a 1 without a middle or without two planes, goes on to a side on one plane.
    const int how = dice.roll(4);
    if (how == 0) {
        const double point = dice.roll(4);
        return {point, hasMiddle ? 0.5 : 0, length, way + AString::format(" at %g", point).c_str()};
    }
    if (how == 1 && hasMiddle && ends) {
        const auto [from, to] = *ends;
        return {(from.at + to.at) / 2,
                0.5,
                length,
                way + " centred between " + from.name + " and " + to.name,
                {from.piece, to.piece},
                [=](Sheet& sheet, const auto& sides) {
                    sheet.spaceEvenly(axis, {Drawing::refTo(sheet.get(from)), sides[1], Drawing::refTo(sheet.get(to))});
                },
                [=](const Values& values) { return to.at(values) - from.at(values) > 0.2; }};
    }
    // 0, 1 or 2 for low, middle or high, which is both the index into the sides and twice the
    // share below the anchor. Without a middle only 0 and 2 can come up.
    const int side = hasMiddle ? dice.roll(3) : 2 * dice.roll(2);
    return {plane.at,
            side / 2.0,
            length,
            way + std::array{" low side", " middle", " high side"}[side] + " at " + plane.name,
            {plane.piece},
            [=](Sheet& sheet, const auto& sides) { sheet.lock(axis, Drawing::refTo(sheet.get(plane)), sides[side]); }};
}

void RandomFamily::addPart() {
    enum Where { OnLevel, AcrossX, AcrossY } const where = static_cast<Where>(dice.roll(3));
    // For each case, the axes of the family along which the part's own x, y and z point. On a
    // plane across Y, x times z is -Y, hence the sense of -1 for the third.
    constexpr int kAxes[3][3] = {{0, 1, 2}, {1, 2, 0}, {0, 2, 1}};
    std::array axes{kAxes[where][0], kAxes[where][1], kAxes[where][2]};  // its own, in the family
    std::array<double, 3> senses{1, 1, where == AcrossY ? -1.0 : 1.0};
    const XYZ normal = senses[2] * vecGetBasis(axes[2]);
    const int numQuarterTurns = dice.roll(3) == 0 ? 1 + dice.roll(3) : 0;
    // A quarter turn round the normal takes the part's x to where its y was, and its y to the
    // opposite of where its x was. After two turns both senses are reversed and the axes are back.
    for (int i = 0; i < numQuarterTurns; ++i) {
        std::swap(axes[0], axes[1]);
        senses = {senses[1], -senses[0], senses[2]};
    }
    // 0 or 1 is the part's own x or y, after the turns; the drawing must therefore turn first and
    // mirror afterwards.
    const int mirrored = dice.roll(3) == 0 ? dice.roll(2) : -1;
    if (mirrored >= 0)
        senses[mirrored] = -senses[mirrored];
    const bool mayStretch = dice.flip();
    const PlaneAt base = pickPlane(axes[2]);
    const std::string family = where == OnLevel ? dice.pick(kPartNames) : "Plate";

    Construction part;
    const int piece = getNextPiece();
    std::array<int, 3> sizes{-1, -1, -1};
    std::array<Hold, 3> holds;
    part.name = family + std::array{"", " across x", " across y"}[where] +
                (numQuarterTurns ? ", turned by " + std::to_string(90 * numQuarterTurns) + "°" : "") +
                (mirrored < 0 ? "" : std::string(", mirrored across ") + "xyz"[axes[mirrored]]) + ":";
    for (const int i : {0, 1, 2}) {
        // A part that may stretch gets no bound size, because locks at both ends and a parameter
        // would both decide its length.
        sizes[i] = !mayStretch && dice.flip() ? pickParameter(Parameter::Length) : -1;
        const Formula length = sizes[i] < 0 ? Formula(kPartSize[i]) : valueOf(sizes[i]);
        // The base plane, on which the part is placed, already holds it along this axis, so there
        // is no `fix`. With a negative sense the part lies wholly below the plane.
        if (i == 2 && where != OnLevel)
            holds[i] = {base.at, senses[i] > 0 ? 0.0 : 1.0, length, " on " + base.name, {base.piece}};
        else
            holds[i] = rollHold(axes[i], length, i < 2, mayStretch);
        part.name += holds[i].name + (sizes[i] < 0 ? "" : " (" + parameters[sizes[i]].name + ")");
        part.needs.insert(holds[i].needs.begin(), holds[i].needs.end());
    }
    const auto getSize = [=](const Values& values) {
        return std::array{holds[0].length(values), holds[1].length(values), holds[2].length(values)};
    };
    const auto getPlace = [=](const Values& values, const std::array<double, 3>& size) {
        Trf place;
        XYZ origin;
        for (const int i : {0, 1, 2}) {
            // The origin of a part is in the middle of its x and y but at the foot of its z, which
            // is the high end if z points down. Held by its high side at 3 with a size of 2, the
            // part has its origin at 3 + (0.5 - 1) * 2 = 2 along x.
            const double originShare = i < 2 ? 0.5 : senses[i] > 0 ? 0 : 1;
            origin[axes[i]] = holds[i].anchor(values) + (originShare - holds[i].share) * size[i];
            place.setVec(i, senses[i] * vecGetBasis(axes[i]));
        }
        place.setOrigin(origin);
        return place;
    };
    const XYZ point = getPlace(drawn, kPartSize).getOrigin();  // it is resized after it has been placed and locked
    part.draw = [=](Sheet& sheet) {
        ElementType* type = sheet.findPart(family);
        Element* placed = sheet.place(type, point, where == OnLevel ? nullptr : sheet.addSketchPlane(sheet.get(base)));
        if (!placed)
            return sheet.site.fail("no part");
        const ElementId id = placed->getId();
        if (numQuarterTurns)
            sheet.site.expect(
                rotateElements(sheet.paper, {id}, GLine(point, point + normal), numQuarterTurns * std::numbers::pi / 2),
                "rotate");
        if (mirrored >= 0)
            sheet.site.expect(mirrorElements(sheet.paper, {id}, Plane(vecGetBasis(axes[mirrored]), point)), "mirror");
        // Looked up again by its id after turning and mirroring, instead of relying on the earlier
        // pointer.
        auto* component = sheet.paper->getElementAs<FamilyInstance>(id);
        sheet.site.note(nameOf(piece), component);
        for (const int i : {0, 1, 2}) {
            // A reversed axis has the part's own high side at the low end in the family. The sides
            // are handed over as the family sees them, which is the order that `fix` expects.
            const int low = senses[i] > 0 ? 0 : 2;
            if (holds[i].fix)
                holds[i].fix(sheet,
                             {getSide(*component, i, low), getSide(*component, i, 1), getSide(*component, i, 2 - low)});
            // After the locks of this axis, so that the new size grows away from the side that is
            // held.
            if (sizes[i] >= 0)
                sheet.bind(component, sheet.findParameter(type, kSizeNames[i]), sizes[i]);
        }
    };
    part.expect = [=](const Values& values) {
        const auto size = getSize(values);
        ExpectedShape shape;
        shape.add(getPartShape(size), getPlace(values, size));
        return shape;
    };
    part.fits = [=](const Values& values) {
        return std::ranges::all_of(holds, [&](const Hold& hold) { return !hold.fits || hold.fits(values); });
    };
    addRepeatable(part);
    // addOutletOnPart needs these to follow the part with its connector. Parts of the shared
    // families are marked, as they can't be repeated with one.
    m_parts.push_back({piece, family.starts_with("Shared"),
                       [=](const Values& values) { return getPlace(values, getSize(values)); }, getSize});
}

// A nested part whose type is chosen by a parameter. It may be turned by any angle.
void RandomFamily::addChosenCube() {
    constexpr int kAngles[] = {0, 0, 90, 30, 217};
    const XYZ point(dice.roll(4), dice.roll(4), dice.roll(4));
    const int piece = getNextPiece(), degrees = dice.pick(kAngles);
    const double angle = degrees * std::numbers::pi / 180;
    Construction cube;
    cube.name = AString::format("chosen cube at %g %g %g, turned by %d°", point.x, point.y, point.z, degrees).c_str();
    cube.draw = [=](Sheet& sheet) {
        Element* part = sheet.place(sheet.findPart("Cube"), point);
        if (!part)
            return sheet.site.fail("no cube");
        // The type is bound before the part is turned, and the part is noted only at the end,
        // looked up anew by its id.
        sheet.site.expect(PEP::bindSymbol(part, sheet.getParameter(Choice)), "bindSymbol");
        const ElementId id = part->getId();
        if (degrees)
            sheet.site.expect(rotateElements(sheet.paper, {id}, GLine(point, point + XYZ(0, 0, 1)), angle), "rotate");
        sheet.site.note(nameOf(piece), sheet.paper->getElement(id));
    };
    cube.expect = [=](const Values& values) {
        const double size = kCubeSizes[static_cast<int>(values[Choice])];
        const XYZ x(std::cos(angle), std::sin(angle), 0), up(0, 0, 1);
        // The point is a corner of the cube, not its middle, so another type grows away from it.
        // Turned by 90 degrees, the edges run along +y, -x and up.
        return ExpectedShape{{makeBlock(point, size * x, size * vecCross(up, x), size * up)}, {}};
    };
    addRepeatable(cube);
}
