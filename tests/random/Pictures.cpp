// Pictures of things that may be anywhere, even within each other. A line of sight through their exact bodies finds out
// what is in front; the shape that is drawn last there must belong to it.
#include "Pictures.h"

#include "Components.h"
#include "Inkwell/ViewPicture.h"
#include "Ostrel/Reach.h"
#include "Subjects.h"
#include "TovelDB/Views/DBView.h"
#include "Wallix/BasicWallType.h"
#include "tests/support/SeenElement.h"

#include <algorithm>
#include <cmath>
#include <memory>

namespace {

constexpr double kNear = 0.03;  // points are left out if they are nearer to an edge, or things to each other
// Stands for no limit: a cut this far in front cuts nothing, and a distance of -kFar means that
// the line meets nothing.
constexpr double kFar = 1e6;

using Things = std::vector<DrawnThing>;

// ---- What the bodies say -------------------------------------------------------------------------------------------

// Nothing in front of `cut` is visible, except things that are never cut and reach behind it.
struct Seen {
    const DrawnThing* thing = nullptr;
    double distance = -kFar;  // towards the viewer
    bool isClear = true;      // there is nothing else as near
    Reach around{};           // the distances around the point
};

// Finds the nearest thing on the line and the next one after it. Distances grow towards the
// viewer, and the last span that counts sets the distance of a thing, so spans must come with the
// farthest first. With a cut at 0, the spans (-5, -4) and (-1, 2) give kFar, as the second is cut;
// a span (1, 2) is wholly in front and doesn't count.
Seen findNearest(const Things& things, const LineOfSight& line, double cut) {
    Seen first, second;
    for (const DrawnThing& thing : things) {
        Seen seen{&thing};
        for (const Span& span : thing.body.findSpans(line))
            if (!thing.isCut)
                seen.distance = span.second;
            else if (span.first < cut)
                seen.distance = span.second < cut + 1e-6 ? span.second : kFar;  // cuts cover everything else
        // After the swap, `seen` holds the thing that was first until now, which may still be the
        // second. Distances of 3, 5 and 4 thus end as 5 and 4. Things that the line misses stay at
        // -kFar and never get in, as the comparisons are strict.
        if (seen.distance > first.distance)
            std::swap(seen, first);
        if (seen.distance > second.distance)
            second = seen;
    }
    // Two things that are cut at the same point both have kFar, so their difference is 0 and the
    // point is unclear. If nothing is there, that is clear too.
    first.isClear = !first.thing || first.distance - second.distance > kNear;
    return first;
}

// Also looks around the point. Unclear if that isn't the same everywhere.
Seen findClearly(const Things& things, const LineOfSight& line, double cut, const XYZ& right, const XYZ& up) {
    // The point itself and eight more on a circle of radius kNear must all show the same thing.
    // The distances may differ, as on a slope or a step within one body; they are collected in
    // `around` for whoever has to compare with them.
    Seen seen = findNearest(things, line, cut);
    seen.around.add(seen.distance);
    for (int i = 0; i < 8 && seen.isClear; ++i) {
        const double angle = i * std::numbers::pi / 4;
        const Seen beside = findNearest(
            things, {line.at + kNear * (std::cos(angle) * right + std::sin(angle) * up), line.towardsEye}, cut);
        seen.isClear = beside.isClear && beside.thing == seen.thing;
        seen.around.add(beside.distance);
    }
    return seen;
}

// ---- What the pictures show ----------------------------------------------------------------------------------------

struct Sight {
    XYZ origin, right, up, towardsEye;
    double cut = kFar;
    bool isPlan = false;

    explicit Sight(const DBView& view) {
        // Distances in this struct are measured from the plane through this origin. The cut and
        // the lines of sight must use the same zero.
        view.getProjectionPlane(&origin, &right, &up, &towardsEye);
        const auto* plan = asKindOf<const DBViewPlan>(&view);
        isPlan = plan;
        // A plan is seen from above, so just the height of this point matters and its x and y may
        // be 0. A section is cut at its own plane, where the distance is 0. Other views keep kFar
        // and cut nothing.
        if (plan)
            cut = vecDot(XYZ(0, 0, plan->getCutPlaneElev_()) - origin, towardsEye);
        else if (const auto* section = asKindOf<const DBViewSection>(&view);
                 section && section->getSectionViewType_() == DBViewSection::SectionOrElevation::Section)
            cut = 0;
    }
    UV project(const XYZ& point) const { return {vecDot(point - origin, right), vecDot(point - origin, up)}; }
    double getDistance(const XYZ& point) const { return vecDot(point - origin, towardsEye); }
    // Leaves out what is completely in front of the cut, except some components that plans show up to their top.
    std::vector<DrawnThing> choose(std::vector<DrawnThing> things) const {
        constexpr double kTop = 3.5;  // above the cut
        std::erase_if(things, [&](DrawnThing& thing) {
            // This is the distance of the point of the body that is farthest from the viewer. For
            // a body from 5 to 6 in a plan with its origin at 0, it is 5. If the cut is at 4, the
            // body is left out, unless it is shown above: 5 is within 4 + 3.5, so it stays and
            // counts as uncut, with its top at 6.
            const double farthest = getDistance({}) - thing.body.getReach(-towardsEye);
            const bool isAbove = isPlan && thing.isShownAbove && farthest >= cut && farthest <= cut + kTop;
            thing.isCut = thing.isCut && !isAbove;
            return farthest > cut - 1e-6 && !isAbove;
        });
        return things;
    }
};

// Compares some points of a picture, within the box of a random thing each. Notes the first few that are wrong.
void compare(const Site& site, const std::string& viewName, const Things& solids, const Things& pipes, Dice* dice,
             Findings* found) {
    constexpr int kPoints = 120, kMost = 3;
    const auto* view = site.get<DBView>(viewName);
    const Sight sight(*view);
    const ViewPicture picture(view);
    const Things inView = sight.choose(solids);
    int numWrong = 0;
    // Ids without a name become "nothing", which is also what is expected where the line meets no
    // body. So an empty spot in the picture and a miss agree.
    const auto getName = [&](ElementId id) -> std::string {
        const auto same = std::ranges::find(site.ids, id, &std::pair<const std::string, ElementId>::second);
        return same == site.ids.end() ? "nothing" : same->first;
    };
    // All differences are counted, but only the first three become findings, with 1, 2 and 3 as
    // their figures.
    const auto note = [&](const UV& at, const std::string& shown, const std::string& expected) {
        if (numWrong++ < kMost)
            found->figures[AString::format("%s at (%.2f, %.2f), with %s in front of %s", viewName.c_str(), at.u, at.v,
                                           shown.c_str(), expected.c_str())
                               .c_str()] = numWrong;
    };
    for (int i = 0; i < kPoints && !inView.empty(); ++i) {
        const std::vector<XYZ> corners = dice->pick(inView).body.getCorners();
        XYZ point;
        double sum = 0;
        for (const XYZ& corner : corners) {
            // The point is a weighted mean of the corners, and all weights are positive, so it
            // stays within the box. The product of two rolls makes the weights very uneven: many
            // points get near a corner or an edge, where pictures are more likely to be wrong than
            // in the middle.
            const double weight = 1 + dice->roll(100) * dice->roll(100);
            point += weight * corner;
            sum += weight;
        }
        // Moves the point along the line of sight into the plane of the view. It looks the same
        // from there, and the distances on the line then have the same zero as the cut.
        const LineOfSight line{point / sum - sight.getDistance(point / sum) * sight.towardsEye, sight.towardsEye};
        const Seen seen = findClearly(inView, line, sight.cut, sight.right, sight.up);
        if (!seen.isClear)
            continue;
        const UV at = sight.project(line.at);
        const std::string expected = seen.thing ? seen.thing->name : "nothing";
        // The second try is little more than 0.001 away, far within the circle of 0.03 that
        // findClearly has looked at, so the same thing is expected there.
        const auto findShown = [&](const UV& point) { return getName(findSeenElement(picture, point)); };
        // A point exactly on the line between two shapes is in neither of them.
        if (findShown(at) != expected && findShown(at + UV(0.001, 0.0007)) != expected)
            note(at, findShown(at), expected);
    }
    // Pipes are drawn as lines, so they are compared with the solids and not among the things that
    // hide others. The odd 0.137 keeps the points off the ends and off even fractions of the pipe,
    // where edges of other things are likely.
    for (const DrawnThing& pipe : pipes)
        for (int i = 1; i < 20; ++i) {
            XYZ point = pipe.ends[0] + (i + 0.137) / 20 * (pipe.ends[1] - pipe.ends[0]);
            // The length of this product is how long the pipe looks in the view. If it is almost
            // nothing, the pipe is seen from its end, and its points all fall on one spot. Then
            // what counts is whether the end nearest to the viewer is hidden.
            if (vecLength(vecCross(pipe.ends[1] - pipe.ends[0], sight.towardsEye)) < kNear)
                point = std::ranges::max(pipe.ends, {}, [&](const XYZ& end) { return sight.getDistance(end); });
            const double distance = sight.getDistance(point);
            const LineOfSight line{point - distance * sight.towardsEye, sight.towardsEye};
            const Seen seen = findClearly(inView, line, sight.cut, sight.right, sight.up);
            // `around` has the lowest and highest distance near the point, widened here by 0.09. A
            // pipe within that range may be in front of one part of the surface and behind
            // another, so nothing certain can be said.
            const bool isAtSurface =  // or at an edge, such as on the sill of an opening
                distance > seen.around.low - 3 * kNear && distance < seen.around.high + 3 * kNear;
            if (!seen.isClear || isAtSurface || distance > sight.cut - kNear)
                continue;
            const UV at = sight.project(point);
            const bool isVisible = isLineVisible(picture, site.ids.at(pipe.name), at);
            const std::string other = seen.thing ? seen.thing->name : "nothing";
            // A pipe that shows must have nothing in front of it, and one that is nearer than
            // everything must show. A solid that is cut here has the distance kFar, so it must
            // hide the pipe. Where there is nothing, the distance is -kFar and the pipe must be
            // seen.
            if (isVisible && distance < seen.distance)
                note(at, pipe.name, other);
            if (!isVisible && distance > seen.distance)
                note(at, other, pipe.name);
        }
}

// The dice are a copy, so the views are the same each time the story is told.
void drawViews(Site& site, Dice dice) {
    site.takeMessages();  // about things within each other
    site.change([&] {
        Drawing drawing(site.doc.get());
        ADocument* doc = site.doc.get();
        const auto note = [&](const char* name, DBView* view) {
            site.note(name, view);
            return view;
        };
        // Turns a view about the vertical through (10, 10). With a rise of 0, `up` is vertical.
        // Otherwise it leans away from the viewer, who then looks from above: with a rise of 1, at
        // 45 degrees. `up` stays at a right angle to `right` for any rise, because `back` is at a
        // right angle to it.
        const auto rotate = [&](DBView* view, double rise) {
            const double angle = 0.1 + dice.roll(63) / 10.0;
            const XYZ origin(10, 10, 0), right(std::cos(angle), std::sin(angle), 0), back(right.y, -right.x, 0),
                up = (XYZ(0, 0, 1) - rise * back).unit();
            view->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
        };
        const auto addSection = [&](DBViewSection::SectionOrElevation::Enum kind) {
            return drawing.draw(new DBViewSection(ElementId(), doc, ElementId(), kind));
        };
        note("plan", drawing.draw(new DBViewPlan(doc, ElementId(), site.ids["level 0"])));
        note("elevation", addSection(DBViewSection::SectionOrElevation::Elevation));
        rotate(note("rotated elevation", addSection(DBViewSection::SectionOrElevation::Elevation)), 0);
        rotate(note("section", addSection(DBViewSection::SectionOrElevation::Section)), 0);
        note("3D view", drawing.draw(new DBView3d(doc, ElementId())));
        // The rise is at least a quarter, so this view always looks down at a slant.
        rotate(note("rotated 3D view", drawing.draw(new DBView3d(doc, ElementId()))), (1 + dice.roll(8)) / 4.0);
    });
}

struct Nothing {};

}  // namespace

TrialOutcome tryPictures(int seed) {
    Dice dice(seed);
    RandomStory<Nothing> story;
    // The vector is shared, so the copies of the story's functions all look at the same things.
    const auto things = std::make_shared<std::vector<DrawnThing>>();
    const int numThings = 2 + dice.roll(7);
    for (int i = 0; i < numThings; ++i) {
        things->push_back(rollThing(&dice, std::to_string(i)));
        const DrawnThing& thing = things->back();
        // [=] copies the thing itself, though `thing` is a reference. A reference into the vector
        // would break as soon as it grows.
        story.pieces.push_back({thing.name, [=](Site& site) { site.note(thing.name, thing.draw(site)); }});
    }
    // The level and the layers must be there before the pieces, which are drawn with them. The
    // views come last, in finish.
    story.begin = [](Site& site) {
        drawLevels(site, {0});
        site.change([&] {
            site.note("layers",
                      Drawing(site.doc.get()).draw(new BasicWallType(site.doc.get(), 0.75, WallFunction::Exterior)));
        });
    };
    story.finish = [dice](Site& site) { drawViews(site, dice); };
    story.look = [=](const Site& site) {
        Findings found;
        Things solids, pipes;
        // A piece may not be on the site, and what isn't there must not be expected in the
        // pictures.
        for (const DrawnThing& thing : *things)
            if (site.get(thing.name))
                (thing.isPipe() ? pipes : solids).push_back(thing);
        for (const char* view : {"plan", "elevation", "rotated elevation", "section", "3D view", "rotated 3D view"}) {
            // New dice with the same seed for each view: its points depend neither on the views
            // before it nor on how often the story is looked at.
            Dice points(seed);
            compare(site, view, solids, pipes, &points, &found);
        }
        return found;
    };
    return tryOut(story, seed);
}
