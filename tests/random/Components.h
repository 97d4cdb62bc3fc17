// Changes that are the same for all components. The State of a trial describes them by name, in a map `components`.
//
// Each is a struct derived from Repeated, with a function `bool transform(const Motion&)` that returns whether it can
// be there. `getFrame` is the frame that its motions refer to, such as that of its face.
#pragma once

#include "RandomStory.h"
#include "Repetition.h"

class Element;
class ElementType;

using Names = std::vector<std::string>;

// A component that was repeated in a row or as a group. All copies follow it.
struct Repeated {
    std::vector<Motion> copies;  // from the component to each of them
    bool isRow = false;

    bool repeat(const Repetition& repetition) {  // false if it already has copies
        if (!copies.empty())
            return false;
        copies = repetition.getWays();
        isRow = repetition.isRow;
        return true;
    }
};

// The levels are called "level 0" and so on.
void drawLevels(Site& site, const std::vector<double>& heights);
Err raiseLevel(const Site& site, int level, double height);

std::vector<ElementId> listRepeated(const Site& site, const std::string& name);  // the component and its copies
// The solids of all components whose names begin like this, with their copies.
Findings findComponents(const Site& site, const std::string& beginning);
// Changes a component. If it is in a group, the group is modified.
Err edit(const Site& site, const std::string& name, const std::function<Err()>& work);

// A number or an integer, whichever the parameter holds.
Err setNumber(Element* element, ElementId param, double value);
// A parameter of the family.
Err setNamedValue(const Site& site, Element* typeOrComponent, const char* param, double value);
Err changeType(Element* component, const ElementType* type);

// Changes one component. It is left out if the component doesn't exist, or if `advance` returns false.
template <class State, class Advance, class Apply>
typename RandomStory<State>::Change changeComponent(const std::string& name, const std::string& what, Advance advance,
                                                    Apply apply) {
    return {name + ": " + what,
            [=](State* state) {
                const auto component = state->components.find(name);
                return component != state->components.end() && advance(*state, &component->second);
            },
            [=](Site& site, const State& before) { return edit(site, name, [&] { return apply(site, before); }); }};
}

// Moves, turns or mirrors a component, or a copy of it if `moved` is another name.
template <class State, class GetFrame>
typename RandomStory<State>::Change moveComponent(const std::string& name, const std::string& moved,
                                                  const Motion& motion, GetFrame getFrame) {
    const auto find = [=](const State& state) { return motion.within(getFrame(state, state.components.at(name))); };
    return changeComponent<State>(
        name, (moved == name ? "" : "copy ") + motion.getName(),
        [=](State& state, auto* original) {
            auto component = *original;
            if (!component.copies.empty() && (moved != name || (component.isRow && motion.kind != Motion::Moved)))
                return false;
            const bool isPossible = component.transform(find(state));
            state.components[moved] = component;
            return isPossible;
        },
        [=](Site& site, const State& before) {
            if (moved == name)
                return find(before).apply(site.doc.get(), {site.ids[name]});
            const auto copies = find(before).applyToCopies(site.doc.get(), {site.ids[name]});
            if (copies.empty())
                return Err_NotApplicable;
            site.ids[moved] = copies[0];
            return Err_Success;
        });
}
template <class State, class GetFrame>
typename RandomStory<State>::Change rollMotion(Dice* dice, const std::string& name, const std::string& copy,
                                               GetFrame getFrame, double reach = 20) {
    const Motion motion = Motion::roll(dice, reach);
    return moveComponent<State>(name, dice->flip() ? name : copy, motion, getFrame);
}

// Repeats a component in a row, or places it again as a group.
template <class State, class GetFrame>
typename RandomStory<State>::Change rollRepetition(Dice* dice, const std::string& name, GetFrame getFrame,
                                                   double reach = 10) {
    const Repetition repetition = Repetition::roll(dice, reach, 3);
    return changeComponent<State>(
        name, repetition.getName(),
        [=](State& state, auto* component) {
            return component->repeat(repetition) && std::ranges::all_of(component->copies, [&](const Motion& way) {
                       auto copy = *component;
                       return copy.transform(way.within(getFrame(state, copy)));
                   });
        },
        [=](Site& site, const State& before) {
            Repetition onFace = repetition;
            onFace.step = repetition.step.within(getFrame(before, before.components.at(name)));
            return onFace.apply(site, name, {site.ids[name]}).empty() ? Err_NotApplicable : Err_Success;
        });
}

// A component and the copies that follow it.
template <class State, class Component, class GetFrame>
std::vector<Component> listRepeated(const State& state, const Component& component, GetFrame getFrame) {
    std::vector<Component> all{component};
    for (const Motion& way : component.copies)
        all.emplace_back(component).transform(way.within(getFrame(state, component)));
    return all;
}

// The frame of components that aren't on a face.
inline constexpr auto kNoFace = [](const auto&, const auto&) { return Trf(); };

// The solids of all components whose names begin like this, with their copies. Components describe their solid with
// `Corners getCorners(const State&)`.
template <class State, class GetFrame>
void expectComponents(const State& state, const std::string& beginning, GetFrame getFrame, Findings* expected) {
    for (const auto& [name, component] : state.components)
        if (name.starts_with(beginning))
            for (const auto& each : listRepeated(state, component, getFrame))
                expected->solids[name].push_back(each.getCorners(state));
}

// Adds components to a story, each as a piece, and changes of these. `draw(Site&, const Component&)` returns the new
// element.
template <class State, class Roll, class Draw, class RollChange>
void addComponents(RandomStory<State>* story, Dice* dice, const std::string& what, int count, Roll roll, Draw draw,
                   RollChange rollChange) {
    Names names;
    for (int i = 0; i < count; ++i) {
        const std::string name = names.emplace_back(what + " " + std::to_string(i));
        const auto component = story->start.components[name] = roll(i);
        story->pieces.push_back(
            {name, [=](Site& site) { site.note(name, draw(site, component)); },
             [=](const State& state, Findings* expected) { expectComponents(state, name, kNoFace, expected); }});
    }
    for (int i = 0; i < 12; ++i) {
        const std::string name = dice->pick(names);
        story->changes.push_back(rollChange(dice, name, name + " copy " + std::to_string(i)));
    }
    story->look = [=](const Site& site) { return findComponents(site, what); };
}

// Moves a level, whose height is in `levels`. They are 10 feet apart at first.
template <class State>
typename RandomStory<State>::Change rollLevel(Dice* dice, int numLevels) {
    const int level = dice->roll(numLevels);
    const double height = 10 * level + 0.5 * (dice->roll(7) - 3);
    return makeSetting<State>(
        AString::format("level %d to %g", level, height).c_str(), [=](State* state) { state->levels[level] = height; },
        [=](Site& site) { return raiseLevel(site, level, height); });
}

// Whether members neither join nor overlap, because their lines keep their distance in plan. Members have `ends`.
bool areLinesApart(const std::vector<std::pair<XYZ, XYZ>>& lines);
template <class State>
bool areMembersApart(const State& state) {
    std::vector<std::pair<XYZ, XYZ>> lines;
    for (const auto& [name, member] : state.components) {
        lines.emplace_back(member.ends[0], member.ends[1]);
        for (const Motion& way : member.copies) {
            const Trf trf = way.within(Trf()).getTransform();
            lines.emplace_back(trf.mapPoint(member.ends[0]), trf.mapPoint(member.ends[1]));
        }
    }
    return areLinesApart(lines);
}
