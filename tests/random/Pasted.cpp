// Parts of a building that are copied to other places, storeys and projects: moved, turned, mirrored or in groups.
#include "Pasted.h"

#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/Level.h"
#include "Repetition.h"
#include "Subjects.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Pasting/PasteClipboard.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr const char* kFirst = "house";
// A part has up to four fragments, whose origins are therefore at most 135 apart along its own X
// axis.
constexpr double kSlot = 45, kReach = 160;  // between fragments, and between parts

// An original or a copy of everything that is drawn.
struct Part {
    int storey = 0;
    Trf place;                                        // in plan
    std::string group;                                // parts with the same name change together; may be empty
    std::map<std::string, std::vector<int>> changes;  // of its fragments, by name

    // The middle of the row of four slots, at 1.5 * 45 + 9 = 76.5 along X. It ignores the storey,
    // so parts above each other count as overlapping.
    XYZ getMiddle() const { return place.mapPoint({1.5 * kSlot + 9, 7, 0}); }
};
struct State {
    std::vector<double> levels;
    std::map<std::string, Part> parts;

    double getHeight(int storey) const { return levels[storey + 1] - levels[storey]; }
    // Read from the right: the slot shifts the fragment along the part's own X axis, the place
    // puts it in plan, and the level lifts it. In a part turned by 90°, slot 2 thus lies 90 along
    // Y.
    Trf locate(const Part& part, int slot) const {
        return Trf::translation({0, 0, levels[part.storey]}) * part.place * Trf::translation({kSlot * slot, 0, 0});
    }
    // Limits what a story may reach: storeys between 8.5 and 12.5 high, middles of parts at least
    // 160 apart, and a further level above the storey of each part, which getHeight reads.
    bool isPossible() const {
        for (size_t i = 1; i < levels.size(); ++i)
            if (levels[i] - levels[i - 1] < 8.5 || levels[i] - levels[i - 1] > 12.5)
                return false;
        for (auto one = parts.begin(); one != parts.end(); ++one)
            for (auto other = std::next(one); other != parts.end(); ++other)
                if (vecDist(one->second.getMiddle(), other->second.getMiddle()) < kReach)
                    return false;
        return std::ranges::all_of(parts,
                                   [&](const auto& part) { return part.second.storey + 1 < int(levels.size()); });
    }
};
using Change = RandomStory<State>::Change;

// ---- What is copied ------------------------------------------------------------------------------------------------

ElementId findGroup(const Site& site, const std::string& part) {
    // Names are sorted, so this is the first element of the part, whose names all begin with its
    // own and a slash. The part must have at least one noted element.
    const auto member = site.ids.lower_bound(part + "/");
    ElementId group;
    // Climbs from group to enclosing group and ends with the outermost, or with an invalid id if
    // the element is in none.
    for (const Element* element = site.doc->getElement(member->second); element && element->getGroupId().isValid();
         element = site.doc->getElement(group))
        group = element->getGroupId();
    return group;
}
std::vector<ElementId> findElements(const Site& site, const std::string& part) {
    // A grouped part is handled as a whole, by the id of its group alone. Otherwise these are its
    // noted elements that still exist.
    if (const ElementId group = findGroup(site, part); group.isValid())
        return {group};
    std::vector<ElementId> ids;
    for (const auto& [name, id] : site.ids)
        if (name.starts_with(part + "/") && site.doc->getElement(id))
            ids.push_back(id);
    return ids;
}

// Columns would otherwise end at another level than the next one.
bool isSimilar(double height, double other) { return std::fabs(height - other) <= 2; }

bool copyPart(State* state, const std::string& from, const std::string& to, int storey, const Trf& way) {
    const auto original = state->parts.find(from);
    // The storey is checked before getHeight, which would read past the last level otherwise.
    if (original == state->parts.end() || storey + 1 >= int(state->levels.size()) ||
        !isSimilar(state->getHeight(storey), state->getHeight(original->second.storey)))
        return false;
    // The copy inherits the changes made so far and the name of the group, so later changes to a
    // grouped original are expected in the copy as well.
    Part copy = original->second;
    copy.storey = storey;
    copy.place = way * copy.place;
    state->parts[to] = copy;
    return true;
}

Change copyInPlace(const std::string& part, const std::string& copy, const Motion& motion) {
    return {part + " copied as " + copy + ", " + motion.getName(),
            [=](State* state) {
                const auto found = state->parts.find(part);
                return found != state->parts.end() &&
                       copyPart(state, part, copy, found->second.storey, motion.getTransform());
            },
            [=](Site& site, const State&) {
                // Takes the steps of Motion::applyToCopies itself, because noteCopies needs the
                // map from originals to copies.
                const std::vector<ElementId> ids = findElements(site, part);
                kvo::Map<ElementId, ElementId> copies;
                if (const Err err =
                        copyElementsInPlace(site.doc.get(), nullptr, Arr<ElementId>(ids.begin(), ids.end()), &copies))
                    return err;
                std::vector<ElementId> moved;
                for (const ElementId id : ids)
                    moved.push_back(copies[id]);
                site.noteCopies(part, copy, [&](ElementId id) { return copies[id]; });
                // Until now the copies lie exactly on their originals.
                return motion.apply(site.doc.get(), moved);
            }};
}

Change pasteOnStorey(const std::string& part, const std::string& copy, int storey, const Motion& motion) {
    return {part + " pasted on storey " + std::to_string(storey) + " as " + copy + ", " + motion.getName(),
            [=](State* state) { return copyPart(state, part, copy, storey, motion.getTransform()); },
            [=](Site& site, const State&) {
                std::map<ElementId, ElementId> copies;
                PasteOptions options;
                // Pasting moves the elements and assigns the level in one step, so no motion is
                // applied afterwards.
                options.trf = motion.getTransform();
                options.levelId = site.ids.at("level " + std::to_string(storey));
                const Err err = paste(site.doc.get(), site.doc.get(), findElements(site, part), options, &copies);
                if (!err)
                    site.noteCopies(part, copy, [&](ElementId id) { return copies[id]; });
                return err;
            }};
}

Change repeatGroup(const std::string& part, const std::string& copy, const Motion& motion) {
    return {part + " grouped and repeated as " + copy + ", " + motion.getName(),
            [=](State* state) {
                const auto found = state->parts.find(part);
                if (found == state->parts.end())
                    return false;
                // Set before copyPart, so that the copy gets the same name: if "house" is repeated
                // as "copy 2", both belong to group "copy 2". A part that already has a group
                // keeps its name, and further copies join it.
                if (found->second.group.empty())
                    found->second.group = copy;
                return copyPart(state, part, copy, found->second.storey, motion.getTransform());
            },
            [=](Site& site, const State&) {
                const ElementId known = findGroup(site, part);
                // A part that is in a group already is repeated with that group instead of being
                // grouped again.
                auto* first = known.isValid() ? site.doc->getElementAs<ElementGroup>(known)
                                              : makeGroup(site, "group of " + part, findElements(site, part));
                const ElementGroup* second = first ? first->place(motion.getTransform()) : nullptr;
                if (!second)
                    return Err_Failure;
                // Finds for each element of the first group its counterpart in the second, which
                // then gets the name of the copy.
                site.noteCopies(part, copy, [&](ElementId id) { return findTwin(*first, *second, id); });
                return Err_Success;
            }};
}

// Everything, or only one part, whose level is chosen.
Change enterProject(const std::vector<double>& levels, const std::string& part, int storey, const Motion& motion) {
    return {
        .name = (part.empty() ? "everything" : part + " on storey " + std::to_string(storey)) +
                " pasted into another project, " + motion.getName(),
        .advance =
            [=](State* state) {
                // The old levels are still needed for comparison after the new ones have replaced
                // them.
                const State before = *state;
                state->levels = levels;
                const auto isFar = [&](int level) { return std::fabs(levels[level] - before.levels[level]) > 2; };
                // Without a chosen level, parts go to the levels of the new project as they are.
                // The lowest must therefore be equal, and those below and above each part at most
                // 2 away: from 22.5 to 20 is too far.
                for (auto& [name, copy] : state->parts)
                    if (part.empty() && (levels[0] != before.levels[0] || isFar(copy.storey) || isFar(copy.storey + 1)))
                        return false;
                if (!part.empty()) {
                    // A single part may land on any storey of similar height. The comparison is
                    // between its old storey in the old project and the chosen one in the new.
                    if (!before.parts.contains(part) ||
                        !isSimilar(before.getHeight(before.parts.at(part).storey), state->getHeight(storey)))
                        return false;
                    // The other parts stay behind in the old project, so nothing more is expected
                    // of them.
                    state->parts = {{part, before.parts.at(part)}};
                    state->parts[part].storey = storey;
                }
                for (auto& [name, copy] : state->parts)
                    copy.place = motion.getTransform() * copy.place;
                return true;
            },
        .apply =
            [=](Site& site, const State& before) {
                Site other;
                openProject(&other, levels);
                // A set, so that an id found for several parts is pasted just once.
                std::set<ElementId> ids;
                for (const auto& [name, copied] : before.parts)
                    if (part.empty() || name == part)
                        for (const ElementId id : findElements(site, name))
                            ids.insert(id);
                PasteOptions options;
                options.trf = motion.getTransform();
                if (!part.empty())
                    options.levelId = other.ids.at("level " + std::to_string(storey));
                std::map<ElementId, ElementId> copies;
                site.change(
                    [&] {
                        return paste(site.doc.get(), other.doc.get(), {ids.begin(), ids.end()}, options, &copies);
                    },
                    other.doc.get());
                // Names pass from the originals to their pasted copies. Elements that were not
                // pasted lose theirs, while the levels keep the ones they got in the new project.
                for (const auto& [name, id] : site.ids)
                    if (const auto copy = copies.find(id); copy != copies.end())
                        other.ids[name] = copy->second;
                // The new document takes the place of the old one, so later changes go on in it.
                // Nothing may use the old ids after this.
                site.doc = std::move(other.doc);
                site.ids = other.ids;
                // Having pasted nothing counts as failure.
                return copies.empty() ? Err_Failure : Err_Success;
            },
        .opensProject = true};
}

// ---- What changes --------------------------------------------------------------------------------------------------

Change movePart(const std::string& part, const Motion& motion) {
    return {part + " " + motion.getName(),
            [=](State* state) {
                const auto found = state->parts.find(part);
                if (found == state->parts.end())
                    return false;
                // Multiplied from the left, since the motion refers to the axes of the building
                // and not to those of the part.
                found->second.place = motion.getTransform() * found->second.place;
                return true;
            },
            [=](Site& site, const State&) { return motion.apply(site.doc.get(), findElements(site, part)); }};
}

Change raiseLevel(int level, double rise) {
    return {AString::format("level %d raised by %g", level, rise).c_str(),
            [=](State* state) {
                state->levels[level] += rise;
                return true;
            },
            [=](Site& site, const State& before) {
                // Sets an absolute elevation, computed from the state before this change. The
                // state it leads to would already include the rise.
                return site.get<Level>("level " + std::to_string(level))->setElevation_(before.levels[level] + rise);
            }};
}

Change changeFragment(const std::string& part, const Fragment& fragment, int slot, int index) {
    return {part + ": " + fragment.name + " " + fragment.changes[index].name,
            [=, &fragment](State* state) {
                const auto found = state->parts.find(part);
                if (found == state->parts.end())
                    return false;
                // A change reaches all parts of the same group, so it is recorded for each of
                // them. It is refused if one of them already has it, as each can be made only
                // once.
                for (auto& [name, other] : state->parts)
                    if (name == part || (!other.group.empty() && other.group == found->second.group)) {
                        std::vector<int>& made = other.changes[fragment.name];
                        if (std::ranges::find(made, index) != made.end())
                            return false;
                        made.push_back(index);
                    }
                return true;
            },
            [=, &fragment](Site& site, const State& before) {
                const Part& changed = before.parts.at(part);
                const Plot plot{site, part + "/" + fragment.name, changed.storey, before.locate(changed, slot)};
                // Only the chosen part is edited, at the place it had before the change. If it is
                // grouped, the edit runs within its group, and the other parts of that group are
                // expected to follow.
                return site.changeInGroup(findGroup(site, part), [&] { return fragment.changes[index].apply(plot); });
            }};
}

// ---- The story -----------------------------------------------------------------------------------------------------

struct PastedStory : RandomStory<State> {
    Dice dice;
    State now;  // after all changes so far
    std::vector<const Fragment*> drawn;

    explicit PastedStory(int seed) : dice(seed) {
        start.levels = rollLevels();
        // Must come before the fragments, whose lambdas keep a copy of the start to find their
        // place in it.
        start.parts[kFirst] = {};
        // Either one of them, or several with a floor, so that each part has something on its own level.
        if (dice.roll(4) == 0)
            addFragment(pickOnOwnLevel());
        else
            for (const int i : {0, 1, 2, 3})
                addFragment(i ? dice.pick(getFragments()) : getFragments()[0]);
        now = start;
        begin = [levels = start.levels](Site& site) { openProject(&site, levels); };
        look = lookAtFragments;
        // Refused changes add nothing, so this goes on rolling until seven have been accepted.
        while (changes.size() < 7)
            addChange();
    }

    std::vector<double> rollLevels() {
        std::vector<double> levels{0};
        // Levels are about 10 apart, each up to 1 off in steps of 0.5: the second lies between 9
        // and 11.
        for (const int i : {1, 2, 3, 4})
            levels.push_back(10 * i + 0.5 * dice.roll(5) - 1);
        return levels;
    }
    const Fragment& pickOnOwnLevel() {
        const Fragment& picked = dice.pick(getFragments());
        // Rolls again until a fragment fits, so at least one of them has to stay on its own level.
        return picked.isOnNextLevel ? pickOnOwnLevel() : picked;
    }
    void addFragment(const Fragment& fragment) {
        // A fragment rolled twice is drawn once, so a story with several can end up with fewer
        // than four. The slot is its position among those drawn.
        if (std::ranges::find(drawn, &fragment) != drawn.end())
            return;
        const int slot = static_cast<int>(drawn.size());
        drawn.push_back(&fragment);
        pieces.push_back(
            {fragment.name,
             [=, &fragment, state = start](Site& site) {
                 fragment.draw(
                     {site, std::string(kFirst) + "/" + fragment.name, 0, state.locate(state.parts.at(kFirst), slot)});
             },
             [=, &fragment](const State& state, Findings* expected) {
                 // Each part shows every fragment, shaped by the height of its storey and the
                 // changes recorded for it, then moved to its slot. A fragment without changes is
                 // looked up with an empty list.
                 for (const auto& [name, part] : state.parts) {
                     const auto changes = part.changes.find(fragment.name);
                     const Findings& due =
                         findExpected(fragment, state.getHeight(part.storey),
                                      changes == part.changes.end() ? std::vector<int>() : changes->second);
                     for (const auto& [element, solids] : due.solids)
                         for (const Corners& solid : solids)
                             expected->solids[name + "/" + element].push_back(moved(solid, state.locate(part, slot)));
                 }
             }});
        // All later fragments depend on the first, which is the floor if there are several.
        if (slot)
            pieces.back().needs = {0};
    }
    void addChange() {
        // Numbered by the accepted changes, so a refused one leaves its name to the next and no
        // two copies share one.
        Change change = rollChange("copy " + std::to_string(changes.size()));
        // The check becomes part of the change itself, so it also applies whenever the change is
        // advanced again later.
        change.advance = [advance = change.advance](State* state) { return advance(state) && state->isPossible(); };
        // Tried on a copy, because a change may alter the state before it turns out to be
        // impossible.
        if (State next = now; change.advance(&next)) {
            now = next;
            changes.push_back(std::move(change));
        }
    }
    Motion rollMotion() {
        Motion motion = Motion::roll(&dice, 200);
        // Stretches a move to exactly 160, the distance that isPossible asks for between a part
        // and its copy: the direction (3 4) becomes (96 128).
        if (motion.kind == Motion::Moved)
            motion.point = kReach * motion.point.unit();
        return motion;
    }
    Change rollChange(const std::string& copy) {
        const std::string part = std::next(now.parts.begin(), dice.roll(int(now.parts.size())))->first;
        // One less than the number of levels, as the top one has no storey above it: five levels
        // give storeys 0 to 3.
        const int storey = dice.roll(int(now.levels.size()) - 1), slot = dice.roll(int(drawn.size()));
        const Motion motion = rollMotion();
        // Of eleven outcomes, copying, pasting, raising a level and changing a fragment get two
        // each, the others one.
        switch (dice.roll(11)) {
            case 0:
                return movePart(part, motion);
            case 1:
            case 2:
                return copyInPlace(part, copy, motion);
            case 3:
            case 4:
                return pasteOnStorey(part, copy, storey, motion);
            case 5:
                return repeatGroup(part, copy, motion);
            case 6:
                return enterProject(rollLevels(), dice.flip() ? part : "", storey, motion);
            case 7:
            case 8:
                // From -1.5 to 1.5 in steps of 0.5, so a level can also be lowered or stay where
                // it is.
                return raiseLevel(storey, 0.5 * dice.roll(7) - 1.5);
            default:
                return changeFragment(part, *drawn[slot], slot, dice.roll(int(drawn[slot]->changes.size())));
        }
    }
};

}  // namespace

TrialOutcome tryPasted(int seed) {
    const PastedStory story(seed);
    for (const Fragment* fragment : story.drawn)  // once for all trials
        findExpected(*fragment, story.start.getHeight(0), {});
    return tryOut(story, seed);
}
