// Frames of posts on a grid and beams between them. Beams end at the faces of their posts, also after posts have moved
// or have become thicker. Copies of the frame follow it.
#include "Subjects.h"

#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Profiles.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "app/house/FrameFamilies.h"

namespace {

// The sides of the square posts, by type. The families and the expected solids both use them.
constexpr double kPosts[] = {0.5, 1.0};
constexpr double kGap = 1.0 / 24;                         // between steel beams and their posts
constexpr double kBeams[][2] = {{0.3, 0.8}, {0.4, 1.2}};  // width and height

using Place = std::pair<int, int>;  // the indices of a post's lines

// Positions are relative to the frame, and `frame` maps them into the document. Posts refer to
// their lines by index, so moving a line moves its posts and the ends of their beams without
// touching the maps.
struct State : Repeated {
    std::vector<double> lines[2];  // across X and Y
    double levels[2] = {0, 10};
    Trf frame;
    std::map<Place, int> posts;                    // their types
    std::map<std::pair<Place, Place>, int> beams;  // the same, by the posts that they connect

    XYZ getFoot(const Place& place) const { return {lines[0][place.first], lines[1][place.second], levels[0]}; }
    // The original comes first. The motion of a copy applies after `frame`, so copies take part in
    // whatever happens to the original.
    std::vector<Trf> getFrames() const {  // with those of the copies
        std::vector<Trf> frames{frame};
        for (const Motion& way : copies)
            frames.push_back(way.getTransform() * frame);
        return frames;
    }
    // Beams would end at the posts of another frame.
    bool areFramesApart() const {
        // The first and last lines are the outermost: lines start at least 10 apart, and rollLine
        // keeps each within 3 of its start, so they can't change places.
        const XYZ low(lines[0].front(), lines[1].front(), 0), high(lines[0].back(), lines[1].back(), 0);
        const std::vector<Trf> frames = getFrames();
        // Each frame is treated as a circle around its middle, so turning doesn't matter. A frame
        // of 20 by 20 has a diagonal of 28.3, and its copies need 32.3 between their middles.
        // Heights are ignored, so a copy straight above is refused too.
        for (size_t i = 0; i < frames.size(); ++i)
            for (size_t k = 0; k < i; ++k)
                if (vecDist2d(frames[i].mapPoint(0.5 * (low + high)), frames[k].mapPoint(0.5 * (low + high))) <
                    vecDist(low, high) + 4)
                    return false;
        return true;
    }
};

// These names are also the keys in `site.ids`. One digit per index is enough, as there are at most
// three lines each way.
std::string nameOf(const Place& post) { return "post " + std::to_string(post.first) + std::to_string(post.second); }
std::string nameOf(const std::pair<Place, Place>& beam) {
    return "beam from " + nameOf(beam.first) + " to " + nameOf(beam.second);
}
std::string nameOfType(bool isPost, int type) { return (isPost ? "Post " : "Beam ") + std::to_string(type); }

// Everything is filed under "posts" or "beams", without names of single members, because the
// story's `look` sorts by category alone.
void addSolids(const State& state, const Trf& frame, Findings* expected) {
    const XYZ up(0, 0, state.levels[1] - state.levels[0]);
    for (const auto& [place, type] : state.posts) {
        const XYZ half(kPosts[type] / 2, kPosts[type] / 2, 0), foot = state.getFoot(place);
        expected->solids["posts"].push_back(moved(makeBox(foot - half, foot + half + up), frame));
    }
    for (const auto& [posts, type] : state.beams) {
        // Both ends are at the same height and the posts are neighbours on one line, so `along` is
        // a horizontal axis of the frame and `side` is the other one.
        const XYZ from = state.getFoot(posts.first) + up, to = state.getFoot(posts.second) + up,
                  along = (to - from).unit(), side(-along.y, along.x, 0);
        const auto& [width, height] = kBeams[type];
        // Half of the post and the gap are taken off at each end. Between posts of 0.5 and 1.0
        // that are 20 apart, 20 - 0.25 - 0.5 - 2/24 = 19.167 remain.
        const XYZ start = from + (kPosts[state.posts.at(posts.first)] / 2 + kGap) * along,
                  end = to - (kPosts[state.posts.at(posts.second)] / 2 + kGap) * along;
        // The top of the beam lies at the upper level, and its height extends downwards.
        expected->solids["beams"].push_back(
            moved(makeBlock(start - width / 2 * side, end - start, width * side, {0, 0, -height}), frame));
    }
}

ElementType* findType(const Site& site, bool isPost, int type) {
    const AString name = nameOfType(isPost, type).c_str();
    return Drawing(site.doc.get()).findType(name, name);
}

// Both families of a type are saved before the inner loop loads them from their paths.
void loadTypes(Site& site) {
    for (const int type : {0, 1}) {
        saveFamily(site, nameOfType(true, type), OST_StructuralColumns,
                   [&](Drawing* author) { drawPost(author->paper, kPosts[type]); });
        saveFamily(site, nameOfType(false, type), OST_StructuralFraming,
                   [&](Drawing* author) { drawBeam(author->paper, kBeams[type][0], kBeams[type][1], 0.2); });
        for (const bool isPost : {true, false})
            Drawing(site.doc.get()).load(site.pathOf(nameOfType(isPost, type)));
    }
}

// Draws without `frame`, which the start state leaves at its default. The noted names are how
// later changes find the members again.
void draw(Site& site, const State& state) {
    Drawing drawing(site.doc.get());
    for (const auto& [place, type] : state.posts) {
        auto* post = asKindOf<FamilyInstance>(drawing.place(findType(site, true, type), state.getFoot(place)));
        site.note(nameOf(place), post);
        if (post)
            post->setRefIds({site.ids["level 0"], site.ids["level 1"]});
    }
    // The height of the upper level is added to the foot, which already includes the lower one.
    // This gives the right height because the lower level starts at 0.
    const XYZ up(0, 0, state.levels[1]);
    for (const auto& [posts, type] : state.beams)
        site.note(nameOf(posts), drawing.placeAlong(findType(site, false, type), state.getFoot(posts.first) + up,
                                                    state.getFoot(posts.second) + up));
    autoJoin(site.doc.get(), true, {});
}

// ---- Changes -------------------------------------------------------------------------------------------------------

using Change = RandomStory<State>::Change;

// Lists the members by the names in `state`, all of which draw must have noted before.
std::vector<ElementId> listMembers(Site& site, const State& state) {
    std::vector<ElementId> ids;
    for (const auto& [place, type] : state.posts)
        ids.push_back(site.ids[nameOf(place)]);
    for (const auto& [posts, type] : state.beams)
        ids.push_back(site.ids[nameOf(posts)]);
    return ids;
}

// In a group, the frame is changed in all copies.
Change changeFrame(const std::string& name, const std::function<bool(State*)>& advance,
                   const std::function<Err(Site&, const State&)>& apply) {
    // The first post stands for the whole frame, and its group tells where the change takes place.
    // There is always a first one, since rollFrame puts a post on each crossing and changes don't
    // remove posts from the state.
    return {name, advance, [=](Site& site, const State& before) {
                const Element* post = site.get(nameOf(before.posts.begin()->first));
                return post ? site.changeInGroup(post->getGroupId(), [&] { return apply(site, before); })
                            : Err_NotFound;
            }};
}

// Moves all posts on a line across it, so far that their beams follow: a beam may be off-centre on its posts.
Change rollLine(Dice* dice, const State& start) {
    // The target is measured from the start, not from where the line is by then, so repeated
    // changes don't add up. A line that starts at 14 goes to 11, 12.5, 14, 15.5 or 17.
    const int axis = dice->roll(2), line = dice->roll(static_cast<int>(start.lines[axis].size()));
    const double at = start.lines[axis][line] + 1.5 * (dice->roll(5) - 2);
    return changeFrame(
        AString::format("posts on line %d of axis %d at %g", line, axis, at).c_str(),
        [=](State* state) {
            state->lines[axis][line] = at;
            return true;
        },
        [=](Site& site, const State& before) {
            // Lines of axis 0 are the first index of a place, those of axis 1 the second. Beams
            // aren't passed on: they have to follow by themselves.
            std::vector<ElementId> posts;
            for (const auto& [place, type] : before.posts)
                if ((axis ? place.second : place.first) == line)
                    posts.push_back(site.ids[nameOf(place)]);
            Motion way;
            // The distance comes from the state before this change: from 15.5 to 11 it is -4.5. It
            // is applied along the axis of the frame, which may have been turned.
            way.point = (at - before.lines[axis][line]) * before.frame.getVec(axis);
            return way.apply(site.doc.get(), posts);
        });
}

// Moves the whole frame.
Change rollMotion(Dice* dice) {
    const Motion motion = Motion::roll(dice);
    return changeFrame(
        "frame " + motion.getName(),
        [=](State* state) {
            // Multiplied from the left, as the motion happens in the document, after everything
            // that has placed the frame so far.
            state->frame = motion.getTransform() * state->frame;
            // Once the frame is repeated in a row, just plain moves are accepted.
            return !state->isRow || motion.kind == Motion::Moved;
        },
        [=](Site& site, const State& before) { return motion.apply(site.doc.get(), listMembers(site, before)); });
}

// Repeats it in a row or as a group.
Change rollRepetition(Dice* dice) {
    const Repetition repetition = Repetition::roll(dice, 80, 2);
    return {"frame " + repetition.getName(), [=](State* state) { return state->repeat(repetition); },
            [=](Site& site, const State& before) {
                // An empty result means that nothing was repeated, and is reported as an error.
                return repetition.apply(site, "frame", listMembers(site, before)).empty() ? Err_NotApplicable
                                                                                          : Err_Success;
            }};
}

template <class Key>
Change rollType(Dice* dice, std::map<Key, int> State::*members, const State& start) {
    // A key from the start state stays valid, since changes replace types but don't add or remove
    // members. The map mustn't be empty.
    const Key key = std::next((start.*members).begin(), dice->roll(static_cast<int>((start.*members).size())))->first;
    const int type = dice->roll(2);
    constexpr bool isPost = std::is_same_v<Key, Place>;
    return changeFrame(
        nameOf(key) + " becomes " + nameOfType(isPost, type),
        [=](State* state) {
            (state->*members)[key] = type;
            return true;
        },
        [=](Site& site, const State&) { return changeType(site.get(nameOf(key)), findType(site, isPost, type)); });
}

// Of eight rolls, two each go to types of posts and to moved lines, and one to each other change.
// Without beams there is no key to pick, so that roll becomes a motion.
Change rollChange(Dice* dice, const State& start) {
    switch (dice->roll(8)) {
        case 0:
            return rollMotion(dice);
        case 5:
            return rollRepetition(dice);
        case 1:
        case 2:
            return rollType(dice, &State::posts, start);
        case 3:
            return start.beams.empty() ? rollMotion(dice) : rollType(dice, &State::beams, start);
        case 4:
            return rollLevel<State>(dice, 2);
        default:
            return rollLine(dice, start);
    }
}

State rollFrame(Dice* dice) {
    State state;
    // The limit is rolled again at each step: the third line needs a 1, and a fourth can't pass,
    // so there are two or three. The first is at 13 to 17, the others 10 to 14 further on.
    for (std::vector<double>& lines : state.lines)
        for (int i = 0; i < 2 + dice->roll(2); ++i)
            lines.push_back((lines.empty() ? 3 : lines.back()) + 10 + 0.5 * dice->roll(9));
    const int size[] = {static_cast<int>(state.lines[0].size()), static_cast<int>(state.lines[1].size())};
    for (int x = 0; x < size[0]; ++x)
        for (int y = 0; y < size[1]; ++y) {
            // Beams lead to the next post in X or Y, so no pair occurs twice. Three of four
            // possible beams are drawn.
            state.posts[{x, y}] = dice->roll(2);
            for (const Place& next : {Place(x + 1, y), Place(x, y + 1)})
                if (next.first < size[0] && next.second < size[1] && dice->roll(4))
                    state.beams[{{x, y}, next}] = dice->roll(2);
        }
    return state;
}

}  // namespace

// Everything random comes from one Dice with this seed. The levels and types have to exist before
// the piece is drawn, because draw looks them up.
TrialOutcome tryFrames(int seed) {
    Dice dice(seed);
    RandomStory<State> story;
    story.start = rollFrame(&dice);
    story.begin = [](Site& site) {
        drawLevels(site, {0, 10, 20});
        loadTypes(site);
    };
    story.pieces.push_back({.name = "frame",
                            .draw = [start = story.start](Site& site) { draw(site, start); },
                            .expect =
                                [](const State& state, Findings* expected) {
                                    for (const Trf& frame : state.getFrames())
                                        addSolids(state, frame, expected);
                                },
                            .fits = [](const State& state) { return state.areFramesApart(); }});
    // All changes are rolled from the start state, although they follow each other. That is why
    // they name absolute targets and take distances from the state before them.
    for (int i = 0; i < 10; ++i)
        story.changes.push_back(rollChange(&dice, story.start));
    // Looks at all family instances in the document instead of the noted ones, so surplus members
    // are found as well. Whatever isn't a column counts as a beam.
    story.look = [](const Site& site) {
        Findings found;
        for (const ElementId id : site.doc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
            if (const auto* member = site.doc->getElementAs<FamilyInstance>(id); !member->isInAFamily())
                for (const Corners& solid : findSolids(member))
                    found.solids[member->getCategoryId() == OST_StructuralColumns ? "posts" : "beams"].push_back(solid);
        return found;
    };
    return tryOut(story, seed);
}
