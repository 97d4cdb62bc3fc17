// Panels that are placed by their corner points. Each is a flat plate on the side to which its corners run
// counter-clockwise.
#include "Subjects.h"

#include "Adaptive/AdaptiveComponentInstanceUtils.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/PointElement.h"
#include "Panels.h"

namespace {

// The first half of the kinds have three corners and the second half four, so 0 and 1 are
// triangles, 2 and 3 quadrangles.
constexpr int kNumKinds = 4;  // triangles, then quadrangles

int countCorners(int kind) { return kind < kNumKinds / 2 ? 3 : 4; }

// Panel needs the name for its signature, while State holds Panels by value and must come after
// it. That is also why `getCorners` is defined below State.
struct State;

// The expected state of one panel. Its corners keep the order in which the points were placed,
// since that order decides on which side the plate lies.
struct Panel : Repeated {
    int kind = 0;
    Corners corners;
    bool isMirrored = false;

    Corners getCorners(const State& state) const;
    // A type with another number of corners would not match the points that the panel has.
    bool canBecome(int other) const { return countCorners(kind) == countCorners(other); }
    bool transform(const Motion& motion) {
        corners = moved(corners, motion.getTransform());
        // Mirroring the corners reverses their sense of rotation, and with it the normal computed
        // from them, though the plate itself is mirrored with its corners. The flag undoes that,
        // and a second mirroring cancels the first.
        isMirrored ^= motion.kind == Motion::Mirrored;
        return true;
    }
};

struct State {
    double thicknesses[kNumKinds] = {0.1, 0.3, 0.1, 0.2};
    std::map<std::string, Panel> components;
};

// Returns the placed corners followed by the same ones shifted by the thickness, so a triangle
// gives 6 points. The first three corners set the normal and must not lie on one line. Corners
// that run counter-clockwise seen from above put the plate on top of them, or below if mirrored.
Corners Panel::getCorners(const State& state) const {
    const XYZ normal = vecCross(corners[1] - corners[0], corners[2] - corners[0]).unit();
    const XYZ across = (isMirrored ? -1 : 1) * state.thicknesses[kind] * normal;
    Corners solid = corners;
    for (const XYZ& corner : corners)
        solid.push_back(corner + across);
    return solid;
}

Err moveCorner(FamilyInstance* panel, int corner, const XYZ& to) {
    Arr<ElementId> points;
    AdaptiveComponentInstanceUtils::getInstancePlacementPointElementRefIds(panel, &points);
    if (corner >= points.size())
        return Err_Failure;
    panel->getDocument()->getElementAs<PointElement>(points[corner])->setPosition(to);
    return Err_Success;
}

// ---- Changes -------------------------------------------------------------------------------------------------------

using Change = RandomStory<State>::Change;

// Moves a corner of a triangle anywhere, or one of a quadrangle along its edge, so that it stays flat.
Change rollCorner(Dice* dice, const std::string& name) {
    // Rolled before the shape is known, so it is wrapped later: corner 3 of a triangle is its
    // corner 0.
    const int corner = dice->roll(4);
    // From -0.3 to 0.3 of the edge to the next corner. A move along that edge stays in the plane
    // of the quadrangle, whereas three points are flat wherever they go.
    const double part = 0.1 * (dice->roll(7) - 3);
    const XYZ way(0.3 * dice->roll(4), 0.3 * dice->roll(4), 0.4 * (dice->roll(5) - 2));
    // Both the expected panel and the drawn one get their target from here, so they cannot drift
    // apart.
    const auto move = [=](const Panel& panel) {
        const int count = static_cast<int>(panel.corners.size());
        const XYZ from = panel.corners[corner % count];
        return count == 3 ? from + way : from + part * (panel.corners[(corner + 1) % count] - from);
    };
    return changeComponent<State>(
        name, AString::format("corner %d moved", corner).c_str(),
        [=](const State&, Panel* panel) {
            panel->corners[corner % panel->corners.size()] = move(*panel);
            return true;
        },
        [=](Site& site, const State& before) {
            // The target is computed from the corners before the change. Those after it would
            // already include the move.
            const Panel& panel = before.components.at(name);
            return moveCorner(site.get<FamilyInstance>(name), corner % static_cast<int>(panel.corners.size()),
                              move(panel));
        });
}

// Of nine rolls, three move a corner, two move the panel, and the other four changes get one each.
Change rollChange(Dice* dice, const std::string& name, const std::string& copy) {
    switch (dice->roll(9)) {
        case 0:
        case 1:
        case 2:
            return rollCorner(dice, name);
        case 3:
            return rollKind<State>(dice, name, kNumKinds);
        case 4:
            return rollThickness<State>(dice);
        case 5:
            return rollPanelVersion<State>(dice, countCorners);
        case 6:
            return rollRepetition<State>(dice, name, kNoFace);
        default:
            return rollMotion<State>(dice, name, copy, kNoFace);
    }
}

// The sides lean too little to become parallel: x.x * y.y is at least 4 and x.y * y.x at most 0.5,
// so the corners run counter-clockwise seen from above. Four corners form a parallelogram, which
// is flat, and a triangle drops the last one.
Panel rollPanel(Dice* dice) {
    const XYZ at(2.5 * dice->roll(8), 2.5 * dice->roll(8), 0.5 * dice->roll(8));
    const XYZ x(2 + 0.5 * dice->roll(4), 0.5 * dice->roll(3), 0.5 * (dice->roll(5) - 2)),
        y(0.5 * (dice->roll(3) - 1), 2 + 0.5 * dice->roll(4), 0.5 * (dice->roll(5) - 2));
    Panel panel;
    panel.kind = dice->roll(kNumKinds);
    panel.corners = {at, at + x, at + x + y, at + y};
    panel.corners.resize(countCorners(panel.kind));
    return panel;
}

// Places the panel at its first corner, then moves every point, including the first, to where it
// belongs. If placing fails, the loop is skipped and null returned.
Element* draw(const Site& site, const Panel& panel) {
    auto* placed =
        asKindOf<FamilyInstance>(Drawing(site.doc.get()).place(findKind(site, panel.kind), panel.corners[0]));
    for (size_t corner = 0; placed && corner < panel.corners.size(); ++corner)
        moveCorner(placed, static_cast<int>(corner), panel.corners[corner]);
    return placed;
}

}  // namespace

TrialOutcome tryPointPanels(int seed) {
    Dice dice(seed);
    RandomStory<State> story;
    addComponents(
        &story, &dice, "panel", 2, [&](int) { return rollPanel(&dice); }, draw, rollChange);
    // Keeps its own copy of the starting state, so the families are drawn with the initial
    // thicknesses.
    story.begin = [start = story.start](Site& site) {
        drawLevels(site, {0, 10});
        loadKinds(site, kNumKinds,
                  [&](int kind) { drawPanelKind(site, kind, countCorners(kind), start.thicknesses[kind]); });
    };
    return tryOut(story, seed);
}
