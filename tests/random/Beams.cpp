// Beams, flat arches and braces with any section. Each is described by its line and a few values, and its corners
// follow from these.
#include "Subjects.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GArc.h"
#include "Profiles.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "app/house/FrameFamilies.h"

#include <cmath>
#include <numbers>

namespace {

constexpr int kNumKinds = 2;

// Member and State need each other: getCorners looks up the profile in the state, which holds the
// members.
struct State;

// The expected geometry of one beam, arch or brace. Changes alter these values in parallel with
// the drawn element, and getCorners works out from them where its corners must be.
struct Member : Repeated {
    int kind = 0;
    // The height of this member's own section. It starts as that of the type, and arches are still
    // justified by the latter.
    double ownHeight = 0;
    bool isBrace = false;
    XYZ ends[2];
    double bend = 0;  // of an arch: the angle between its chord and its start, to the left
    bool isMirrored = false;
    int yJustification = YJustification::Origin, zJustification = ZJustification::Top;
    double left = 0, up = 0, turn = 0;  // the offset of the section, and its rotation about the line
    // At the start and at the end of the line; negative values shorten the member.
    double extensions[2] = {};

    // X along the line, Y to its left. Arches are extended along the circle through the origin of their section, which
    // is `beside` the line.
    Trf getFrame(int end, double beyond, double beside) const;
    Corners getCorners(const State& state) const;
    bool canBecome(int) const { return true; }
    // The ends are simply mapped. A mirroring also reverses what is measured towards the left,
    // which the mapped ends can't express.
    bool transform(const Motion& motion) {
        for (XYZ& end : ends)
            end = motion.getTransform().mapPoint(end);
        if (motion.kind == Motion::Mirrored)
            mirror();
        return true;
    }
    // Left and right change places, up and down don't, so `up` and zJustification are kept.
    void mirror() {
        isMirrored = !isMirrored;
        bend = -bend;
        left = -left;
        turn = -turn;
        // The sum minus one of the two gives the other. Origin and Center are the same on both
        // sides.
        if (yJustification == YJustification::Left || yJustification == YJustification::Right)
            yJustification = YJustification::Left + YJustification::Right - yJustification;
    }
};

// The whole expected building: heights of levels, sections of the types, and members by name.
struct State {
    std::vector<double> levels{0, 10, 20};
    Profile kinds[kNumKinds];
    std::map<std::string, Member> components;
};

// Brings the justified line of the section to zero.
double justify(int justification, double low, double high, int atHigh, int atLow, int centre) {
    // The result is added to the coordinates. A section from 0 to 2 is moved by -2 if justified at
    // its high side, by 0 at its low side and by -1 at its centre; with any other value it stays
    // where it is.
    return justification == atHigh   ? -high
           : justification == atLow  ? -low
           : justification == centre ? -(low + high) / 2
                                     : 0;
}

Trf Member::getFrame(int end, double beyond, double beside) const {
    // `left` is horizontal even if the line slopes. It has no direction for a vertical line, so
    // the ends must differ in plan; rollEnd sees to that.
    const XYZ chord = ends[1] - ends[0], along = chord.unit(), left = XYZ(-along.y, along.x, 0).unit(),
              up = vecCross(along, left);
    if (!bend)
        return Trf(along, left, up, ends[end] + (end ? beyond : -beyond) * along);
    // Half the chord is radius * sin(bend), so a chord of 10 with a bend of 0.5 has a radius of
    // about 10.43. A negative bend makes the radius negative, which puts the centre on the other
    // side without a special case. The extension is a length on the circle through the section's
    // origin, hence the division by radius + beside. Angles are measured from `left`, positive
    // towards the start.
    const double radius = vecLength(chord) / (2 * std::sin(bend)),
                 angle = (end ? -1 : 1) * (bend + beyond / (radius + beside));
    // With no extension, centre + radius * side is exactly ends[0] at the start and ends[1] at the
    // end.
    const XYZ centre = ends[0] - radius * (std::cos(bend) * left - std::sin(bend) * along),
              side = std::cos(angle) * left - std::sin(angle) * along;
    return Trf(vecCross(side, up), side, up, centre + radius * side);
}

// Gives two corners for each point of the outline, one at the start and one at the end. The
// section is mirrored, justified and offset, then turned about the line, and last placed by
// getFrame; another order would give other corners.
Corners Member::getCorners(const State& state) const {
    const Profile& profile = state.kinds[kind];
    std::vector<XYZ> outline = profile.getOutline(ownHeight);
    // Arches are justified by the height of their type.
    std::vector<XYZ> justified = bend ? profile.getOutline(profile.height) : outline;
    // Must come before the extent is measured, because mirror() has already swapped left and right
    // in the justification.
    if (isMirrored)
        for (std::vector<XYZ>* points : {&outline, &justified})
            for (XYZ& point : *points)
                point.x = -point.x;
    // Starts inside out, so that the first point replaces both limits.
    XYZ low(1e9, 1e9, 0), high = -1 * low;
    for (const XYZ& point : justified) {
        low = {std::min(low.x, point.x), std::min(low.y, point.y), 0};
        high = {std::max(high.x, point.x), std::max(high.y, point.y), 0};
    }
    // The x of the profile points to the left, so Left is its high side, and Top is the high side
    // of y.
    const double toLeft = left + justify(yJustification, low.x, high.x, YJustification::Left, YJustification::Right,
                                         YJustification::Center),
                 upwards = up + justify(zJustification, low.y, high.y, ZJustification::Top, ZJustification::Bottom,
                                        ZJustification::Center);
    // Where the origin of the section ends up to the left of the line: the formula for the corners
    // below, with the point (0, 0).
    const double beside = toLeft * std::cos(turn) + upwards * std::sin(turn);
    Corners corners;
    // The offsets are added before the rotation and therefore turn with the section. With a turn
    // of 90 degrees, a point 1 above the line comes to lie 1 to its left, and one 1 to the left
    // goes 1 below.
    for (const XYZ& point : outline) {
        const double y = point.x + toLeft, z = point.y + upwards;
        for (const int end : {0, 1})
            corners.push_back(
                getFrame(end, extensions[end], beside)
                    .mapPoint({0, y * std::cos(turn) + z * std::sin(turn), z * std::cos(turn) - y * std::sin(turn)}));
    }
    return corners;
}

// Draws the family with the outline at the height of its type. `hasMore` adds a parameter that the
// outline doesn't use. The signature has to suit rollVersion and tellOfMembers, which get this
// function as an argument.
void drawKind(Site& site, int kind, const Profile& profile, bool hasMore = false) {
    saveFamily(site, nameOfKind(kind), OST_StructuralFraming, [&](Drawing* author) {
        if (hasMore)
            author->addParameter("Price", 7);
        profile.drawPlanes(author, 1, 2);
        drawBeam(author->paper, profile.getOutline(profile.height));
    });
}

// ---- Changes -------------------------------------------------------------------------------------------------------

using Change = RandomStory<State>::Change;

// A value that every beam and brace has.
Change rollPosition(Dice* dice, const std::string& name) {
    constexpr double kAngles[] = {0, 30, 90, 180, 237};
    // Each row pairs a parameter with the field of Member that mirrors it. All values are rolled
    // although one row is used, so each call takes the same rolls up to the pick.
    const struct {
        const char* name;
        ElementId param;
        double value;
        std::function<void(Member*, double)> apply;
    } rows[] = {
        {"y justification", Y_JUSTIFICATION, 1.0 * dice->roll(4), [](Member* m, double v) { m->yJustification = v; }},
        {"z justification", Z_JUSTIFICATION, 1.0 * dice->roll(4), [](Member* m, double v) { m->zJustification = v; }},
        {"y offset", Y_OFFSET_VALUE, 0.3 * dice->roll(5) - 0.6, [](Member* m, double v) { m->left = v; }},
        {"z offset", Z_OFFSET_VALUE, 0.3 * dice->roll(5) - 0.6, [](Member* m, double v) { m->up = v; }},
        {"start extension", START_EXTENSION, 0.4 * dice->roll(5) - 0.8,
         [](Member* m, double v) { m->extensions[0] = v; }},
        {"end extension", END_EXTENSION, 0.4 * dice->roll(5) - 0.8, [](Member* m, double v) { m->extensions[1] = v; }},
        {"rotation", STRUCTURAL_BEND_DIR_ANGLE, dice->pick(kAngles) * std::numbers::pi / 180,
         [](Member* m, double v) { m->turn = v; }},
    };
    const auto row = dice->pick(rows);
    // The same value goes to the model and to the element, and the two have to stay in step.
    return changeComponent<State>(
        name, AString::format("%s %g", row.name, row.value).c_str(),
        [=](const State&, Member* member) {
            row.apply(member, row.value);
            return true;
        },
        [=](Site& site, const State&) { return setNumber(site.get(name), row.param, row.value); });
}

Change rollEnd(Dice* dice, const std::string& name) {
    const int end = dice->roll(2);
    // The odd amounts keep the end from staying at the same x or y: a roll of 3 gives -0.1 and
    // 0.1.
    const XYZ way(dice->roll(7) - 3.1, dice->roll(7) - 2.9, dice->flip() ? 0 : 0.5 * dice->roll(3));
    return changeComponent<State>(
        name, AString::format("end %d moved by (%g %g %g)", end, way.x, way.y, way.z).c_str(),
        [=](const State&, Member* member) {
            // The bend is kept, so the radius of an arch follows from its new chord.
            member->ends[end] += way;
            const XYZ line = member->ends[1] - member->ends[0];
            // Refuses lines that are 3 or shorter in plan, and beams that rise or fall by 6 or
            // more; braces may be steep.
            return std::hypot(line.x, line.y) > 3 && (member->isBrace || std::fabs(line.z) < 6);
        },
        [=](Site& site, const State& before) {
            auto* member = site.get<FamilyInstance>(name);
            // The target is reckoned from the state before the change, since the model's end may
            // not be moved twice.
            return member->getFamInstCurveDriverForWrite()->setCurveEnd(
                member, end, before.components.at(name).ends[end] + way, true);
        });
}

// Beams follow the level at their height, braces those at their ends.
Change rollLevel(Dice* dice) {
    const int level = dice->roll(2);
    // Within 1 of the original height: level 1 gets 9 for a roll of 0 and 11 for a roll of 4.
    const double height = 10 * level + 0.5 * (dice->roll(5) - 2);
    return makeSetting<State>(
        AString::format("level %d to %g", level, height).c_str(),
        [=](State* state) {
            // exchange stores the new height and returns the old one, so going from 10 to 9.5
            // gives -0.5.
            const double way = height - std::exchange(state->levels[level], height);
            for (auto& [name, member] : state->components)
                for (const int end : {0, 1})
                    if (level == (member.isBrace ? end : 1))
                        member.ends[end].z += way;
        },
        [=](Site& site) { return raiseLevel(site, level, height); });
}

Change rollChange(Dice* dice, const std::string& name, const std::string& copy) {
    // The repeated cases are weights: motions come up 3 times in 13, as do the values of
    // rollPosition, which get 10 to 12 by default.
    switch (dice->roll(13)) {
        case 0:
        case 1:
        case 2:
            return rollMotion<State>(dice, name, copy, kNoFace);
        case 3:
            return rollEnd(dice, name);
        case 4:
            return rollKind<State>(dice, name, kNumKinds);
        case 5:
            return rollTypeSize<State>(dice, kNumKinds);
        case 6:
            return rollOwnHeight<State>(dice, name);
        case 7:
            return rollVersion<State>(dice, kNumKinds, drawKind);
        case 8:
            return rollLevel(dice);
        case 9:
            return rollRepetition<State>(dice, name, kNoFace);
        default:
            return rollPosition(dice, name);
    }
}

// Justification, offsets and extensions are left at values a newly drawn element must have,
// because draw doesn't set them.
Member rollMember(Dice* dice, const State& state, int row) {
    Member member;
    member.kind = dice->roll(kNumKinds);
    member.ownHeight = state.kinds[member.kind].height;
    // Rows are 30 apart, more than a member spreads in y, so new members don't meet.
    member.ends[0] = XYZ(3.1 * dice->roll(9), 30 * row + 1.7 * dice->roll(9), 10 + 0.5 * dice->roll(3));
    member.ends[1] =
        member.ends[0] + XYZ(5 + dice->roll(5), dice->roll(9) - 4.2, dice->flip() ? 0 : 0.5 * dice->roll(6));
    if (dice->roll(4) == 0) {
        member.isBrace = true;
        member.zJustification = ZJustification::Origin;
        member.ends[0].z = 0;
        member.ends[1].z = 10;  // each end follows its level
    } else if (dice->roll(4) == 0) {
        // Between 0.25 and 1 radian to either side. The ends are then put at one height, so that
        // the arch lies flat.
        member.bend = 0.25 * (1 + dice->roll(4)) * (dice->flip() ? 1 : -1);
        member.ends[1].z = member.ends[0].z;
    }
    return member;
}

Element* draw(const Site& site, const Member& member) {
    Drawing drawing(site.doc.get());
    const ElementType* type = findKind(site, member.kind);
    if (member.isBrace)
        return DLLAccess_Tarnhold::getInstance()->createFraming(drawing.paper, member.ends[0], member.ends[1],
                                                                type->getId(), true);
    if (!member.bend)
        return drawing.placeAlong(type, member.ends[0], member.ends[1]);
    // Y of this frame lies on the radius through the start, X along the tangent there.
    const Trf start = member.getFrame(0, 0, 0);
    const double radius = vecDist(member.ends[0], member.ends[1]) / (2 * std::sin(member.bend));
    // The arc begins at ends[0] and sweeps twice the bend. GArc gets a positive radius, so for a
    // negative one the first axis is reversed to point from the centre to the start. With a chord
    // of 10 and a bend of -0.5, the centre is about 10.43 to the left of the start and the arc
    // sweeps 1 radian.
    return drawing.draw(
        FamilyInstance::create(drawing.paper,
                               new GArc(start.mapPoint({0, -radius, 0}), (radius < 0 ? -1 : 1) * start.getY(),
                                        start.getX(), std::fabs(radius), 0, 2 * std::fabs(member.bend)),
                               type->getId(), StructuralType::Beam));
}

}  // namespace

// All rolls come from this one Dice, so a seed stands for the same story each time.
TrialOutcome tryBeams(int seed) {
    Dice dice(seed);
    RandomStory<State> story = tellOfMembers<State>(&dice, "member", rollMember, draw, rollChange, drawKind);
    story.look = [](const Site& site) {
        while (claimReport("Bending wrong ref plane"))  // expected: planes along an arch are no longer flat
            continue;
        return findComponents(site, "member");
    };
    return tryOut(story, seed);
}
