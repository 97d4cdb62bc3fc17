// What all trials of panels have in common: types with a thickness, which the State has in `thicknesses`.
#pragma once

#include "Profiles.h"

// A family of flat panels with 3 or 4 corners. The size is only that of the drawing.
void drawPanelKind(Site& site, int kind, int numCorners, double thickness, double size = 3, bool hasMore = false);

template <class State>
typename RandomStory<State>::Change rollThickness(Dice* dice) {
    const int kind = dice->roll(static_cast<int>(std::size(State().thicknesses)));
    const double thickness = 0.05 + 0.1 * dice->roll(5);
    return makeSetting<State>(
        AString::format("%s: %g thick", nameOfKind(kind).c_str(), thickness).c_str(),
        [=](State* state) { state->thicknesses[kind] = thickness; },
        [=](Site& site) { return setNamedValue(site, findKind(site, kind), "Thickness", thickness); });
}

// A new version of a family, which is drawn in another size and may have one more parameter. The panels stay the same.
template <class State, class CountCorners>
typename RandomStory<State>::Change rollPanelVersion(Dice* dice, CountCorners countCorners) {
    const int kind = dice->roll(static_cast<int>(std::size(State().thicknesses)));
    const double size = 2 + dice->roll(3);
    const bool hasMore = dice->flip();
    return {AString::format("new version of %s, drawn %g wide%s", nameOfKind(kind).c_str(), size,
                            hasMore ? ", with one more parameter" : "")
                .c_str(),
            [](State*) { return true; },
            [=](Site& site, const State& before) {
                drawPanelKind(site, kind, countCorners(kind), before.thicknesses[kind], size, hasMore);
                return Drawing(site.doc.get()).load(site.pathOf(nameOfKind(kind)));
            }};
}
