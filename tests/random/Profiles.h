// Families whose components have an L-shaped section, and the changes of their types and values. The section looks
// different from every side, so a component that is turned or mirrored wrongly is noticed.
//
// The State of the trial has them in `kinds`, whose structs begin with a Profile. Its `components` have a `kind`, an
// index, and an `ownHeight`. `canBecome(int kind)` returns whether a component can get that type.
#pragma once

#include "Components.h"
#include "TovelDB/Document/ElementType.h"

struct Profile {
    static constexpr double kThickness = 0.25;  // of both legs
    double width = 1, height = 1;
    XYZ corner;                 // relative to the family's origin, in x and y
    bool hasOwnHeight = false;  // the height can differ from component to component

    static Profile roll(Dice* dice);
    static double rollSize(Dice* dice) { return 0.5 + 0.2 * dice->roll(8); }
    std::vector<XYZ> getOutline(double ownHeight) const;  // in x and y
    // For a family: planes across two axes, which the outline follows, and the parameters "Width" and "Height".
    void drawPlanes(Drawing* drawing, int widthAxis, int heightAxis) const;
};

std::string nameOfKind(int kind);
ElementType* findKind(const Site& site, int kind);
// Draws a new family and saves it. `draw` is called in its transaction.
void saveFamily(Site& site, const std::string& name, ElementId category, const std::function<void(Drawing*)>& draw);
// Draws and loads the families with which a trial starts.
void loadKinds(Site& site, int numKinds, const std::function<void(int)>& draw);

// A value of the type.
template <class State>
typename RandomStory<State>::Change rollTypeSize(Dice* dice, int numKinds) {
    const int kind = dice->roll(numKinds);
    const char* param = dice->flip() ? "Width" : "Height";
    const bool isWidth = *param == 'W';
    const double size = Profile::rollSize(dice);
    return {AString::format("%s of %s: %g", param, nameOfKind(kind).c_str(), size).c_str(),
            [=](State* state) {
                (isWidth ? state->kinds[kind].width : state->kinds[kind].height) = size;
                return isWidth || !state->kinds[kind].hasOwnHeight;
            },
            [=](Site& site, const State&) { return setNamedValue(site, findKind(site, kind), param, size); }};
}

// A value of one component.
template <class State>
typename RandomStory<State>::Change rollOwnHeight(Dice* dice, const std::string& name) {
    const double height = Profile::rollSize(dice);
    return changeComponent<State>(
        name, AString::format("height %g", height).c_str(),
        [=](const State& state, auto* component) {
            component->ownHeight = height;
            return state.kinds[component->kind].hasOwnHeight;
        },
        [=](Site& site, const State&) { return setNamedValue(site, site.get(name), "Height", height); });
}

// Another type.
template <class State>
typename RandomStory<State>::Change rollKind(Dice* dice, const std::string& name, int numKinds) {
    const int kind = dice->roll(numKinds);
    return changeComponent<State>(
        name, "becomes " + nameOfKind(kind),
        [=](const State& state, auto* component) {
            if (!component->canBecome(kind))
                return false;
            if constexpr (requires { component->ownHeight; })
                if (!state.kinds[component->kind].hasOwnHeight)
                    component->ownHeight = state.kinds[kind].height;
            component->kind = kind;
            return true;
        },
        [=](Site& site, const State&) { return changeType(site.get(name), findKind(site, kind)); });
}

// A new version of a family, which is drawn in another place and may have one more parameter.
template <class State, class Draw>
typename RandomStory<State>::Change rollVersion(Dice* dice, int numKinds, Draw draw) {
    const int kind = dice->roll(numKinds);
    const XYZ corner = Profile::roll(dice).corner;
    const bool hasMore = dice->flip();
    return {AString::format("new version of %s with its corner at (%g %g)%s", nameOfKind(kind).c_str(), corner.x,
                            corner.y, hasMore ? " and one more parameter" : "")
                .c_str(),
            [=](State* state) {
                state->kinds[kind].corner = corner;
                return true;
            },
            [=](Site& site, const State& before) {
                auto next = before.kinds[kind];
                next.corner = corner;
                draw(site, kind, next, hasMore);
                return Drawing(site.doc.get()).load(site.pathOf(nameOfKind(kind)));
            }};
}

// A story of three members, such as beams, whose lines stay apart. They are rolled by `roll(Dice*, const State&, int
// row)` and drawn like other components.
template <class State, class Roll, class Draw, class RollChange, class DrawKind>
RandomStory<State> tellOfMembers(Dice* dice, const std::string& what, Roll roll, Draw draw, RollChange rollChange,
                                 DrawKind drawKind) {
    RandomStory<State> story;
    for (Profile& kind : story.start.kinds)
        kind = Profile::roll(dice);
    addComponents(
        &story, dice, what, 3, [&](int row) { return roll(dice, story.start, row); }, draw, rollChange);
    for (auto& piece : story.pieces)
        piece.fits = areMembersApart<State>;
    story.begin = [start = story.start, drawKind](Site& site) {
        drawLevels(site, start.levels);
        loadKinds(site, int(std::size(start.kinds)), [&](int kind) { drawKind(site, kind, start.kinds[kind], false); });
    };
    return story;
}
