// Panels that are placed by their corner points. Each is a flat plate on the side to which its corners run
// counter-clockwise.
#include "Subjects.h"

#include "Adaptive/AdaptiveComponentInstanceUtils.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Forms/PanelForm.h"
#include "Profiles.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/PEP.h"
#include "app/house/PanelFamilies.h"

namespace {

constexpr int kNumKinds = 4;  // triangles, then quadrangles

int countCorners(int kind) { return kind < kNumKinds / 2 ? 3 : 4; }

struct State;

struct Panel : Repeated {
    int kind = 0;
    Corners corners;
    bool isMirrored = false;

    Corners getSolid(const State& state) const;
    bool changeKind(const State&, int to) {
        const bool fits = countCorners(kind) == countCorners(to);
        kind = to;
        return fits;
    }
    bool transform(const Motion& motion) {
        corners = moved(corners, motion.getTransform());
        isMirrored ^= motion.kind == Motion::Mirrored;
        return true;
    }
};

struct State {
    double thicknesses[kNumKinds] = {0.1, 0.3, 0.1, 0.2};
    std::map<std::string, Panel> components;
};

Corners Panel::getSolid(const State& state) const {
    const XYZ normal = vecCross(corners[1] - corners[0], corners[2] - corners[0]).unit();
    const XYZ across = (isMirrored ? -1 : 1) * state.thicknesses[kind] * normal;
    Corners solid = corners;
    for (const XYZ& corner : corners)
        solid.push_back(corner + across);
    return solid;
}

void drawKind(Site& site, int kind, double thickness, double size, bool hasMore = false) {
    saveFamily(site, nameOfKind(kind), OST_GenericModel, [&](Drawing* author) {
        std::vector<XYZ> corners{{0, 0, 0}, {size, 0, 0}, {size, size, 0}, {0, size, 0}};
        corners.resize(countCorners(kind));
        PanelForm* panel = drawPanel(author->paper, corners, thickness);
        PEP::bindProp(panel, PanelForm::getThicknessParamId(), author->addParameter("Thickness", thickness));
        if (hasMore)
            author->addParameter("Price", 7);
    });
}

Err moveCorner(const Site& site, const std::string& name, int corner, const XYZ& to) {
    Arr<ElementId> points;
    AdaptiveComponentInstanceUtils::getInstancePlacementPointElementRefIds(site.get<FamilyInstance>(name), &points);
    if (corner >= points.size())
        return Err_Failure;
    site.doc->getElementAs<PointElement>(points[corner])->setPosition(to);
    return Err_Success;
}

// ---- Changes -------------------------------------------------------------------------------------------------------

using Change = Story<State>::Change;

// Moves a corner of a triangle anywhere, or one of a quadrangle along its edge, so that it stays flat.
Change rollCorner(Dice* dice, const std::string& name) {
    const int corner = dice->roll(4);
    const double part = 0.1 * (dice->roll(7) - 3);
    const XYZ way(0.3 * dice->roll(4), 0.3 * dice->roll(4), 0.4 * (dice->roll(5) - 2));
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
            const Panel& panel = before.components.at(name);
            return moveCorner(site, name, corner % static_cast<int>(panel.corners.size()), move(panel));
        });
}

Change rollThickness(Dice* dice) {
    const int kind = dice->roll(kNumKinds);
    const double thickness = 0.05 + 0.1 * dice->roll(5);
    return {
        AString::format("%s: %g thick", nameOfKind(kind).c_str(), thickness).c_str(),
        [=](State* state) {
            state->thicknesses[kind] = thickness;
            return true;
        },
        [=](Site& site, const State&) { return setNamedValue(site, findKind(site, kind), "Thickness", thickness); }};
}

Change rollVersion(Dice* dice) {
    const int kind = dice->roll(kNumKinds);
    const double size = 2 + dice->roll(3);
    const bool hasMore = dice->flip();
    return {AString::format("new version of %s, drawn %g wide", nameOfKind(kind).c_str(), size).c_str(),
            [](State*) { return true; },
            [=](Site& site, const State& before) {
                drawKind(site, kind, before.thicknesses[kind], size, hasMore);
                return Drawing(site.doc.get()).load(site.pathOf(nameOfKind(kind)));
            }};
}

Trf getFrame(const State&, const Panel&) { return {}; }

Change rollChange(Dice* dice, const std::string& name, const std::string& copy) {
    switch (dice->roll(9)) {
        case 0:
        case 1:
        case 2:
            return rollCorner(dice, name);
        case 3:
            return rollKind<State>(dice, name, kNumKinds);
        case 4:
            return rollThickness(dice);
        case 5:
            return rollVersion(dice);
        case 6:
            return rollRepetition<State>(dice, name, getFrame);
        default:
            return rollMotion<State>(dice, name, copy, getFrame);
    }
}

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

}  // namespace

Outcome tryPointPanels(int seed) {
    Dice dice(seed);
    Story<State> story;
    Names names;
    for (int i = 0; i < 2; ++i) {
        const std::string name = "panel " + std::to_string(i);
        const Panel panel = rollPanel(&dice);
        names.push_back(name);
        story.start.components[name] = panel;
        story.pieces.push_back(
            {name,
             [=](Site& site) {
                 site.note(name, Drawing(site.doc.get()).place(findKind(site, panel.kind), panel.corners[0]));
                 for (size_t corner = 0; corner < panel.corners.size(); ++corner)
                     moveCorner(site, name, static_cast<int>(corner), panel.corners[corner]);
             },
             [=](const State& state, Findings* expected) {
                 for (const auto& [of, one] : state.components)
                     if (of.starts_with(name))
                         expected->solids[of] = expectSolids(state, one, getFrame,
                                                             [&](const Panel& copy) { return copy.getSolid(state); });
             }});
    }
    for (int i = 0; i < 12; ++i) {
        const std::string name = dice.pick(names);
        story.changes.push_back(rollChange(&dice, name, name + " copy " + std::to_string(i)));
    }
    story.begin = [start = story.start](Site& site) {
        drawLevels(site, {0, 10});
        for (int i = 0; i < kNumKinds; ++i) {
            drawKind(site, i, start.thicknesses[i], 3);
            Drawing(site.doc.get()).load(site.pathOf(nameOfKind(i)));
        }
    };
    story.look = [](const Site& site) { return findComponents(site, "panel"); };
    return tryOut(story, seed);
}
