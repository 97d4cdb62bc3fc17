// Panels on the tiles of a divided floor. Where an edge of the floor crosses a tile, its panel is fitted to the rest of
// the tile, trimmed, left out, or reaches beyond the edge.
#include "Subjects.h"

#include "Instances/FamilyInstance.h"
#include "Kernova/Sketches/TilePatternType.h"
#include "Panels.h"
#include "Volumo/DividedSurface.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kMargin = 1.0 / 6;  // by which trimmed panels reach beyond the edge

// Of the floor, or of one of its tiles.
struct Rectangle {
    // Index 0 or 1 is the low side on x or y, and adding 2 gives the high side of the same axis.
    // So edge % 2 is the axis of an edge, which rollEdge relies on.
    double edges[4];  // at low x and y, and at high x and y

    // Takes the overlap after growing `other` by the margin on all sides. A tile from 3 to 6 on a
    // floor that ends at 5 gives 3 to 5, or 3 to 5.167 with a margin of 1/6. The result never
    // exceeds this rectangle: with the floor ending at 5.9 it stops at 6. Without an overlap, a
    // low edge ends up above its high edge.
    Rectangle within(const Rectangle& other, double margin = 0) const {
        Rectangle shared;
        for (const int edge : {0, 1}) {
            shared.edges[edge] = std::max(edges[edge], other.edges[edge] - margin);
            shared.edges[edge + 2] = std::min(edges[edge + 2], other.edges[edge + 2] + margin);
        }
        return shared;
    }
    // A rectangle is within another if cutting it there changes nothing. The tolerance lets a tile
    // that ends exactly on the edge of the floor count as whole in spite of rounding.
    bool isWithin(const Rectangle& other) const {
        const Rectangle shared = within(other);
        return std::ranges::equal(edges, shared.edges, [](double a, double b) { return std::fabs(a - b) < 1e-6; });
    }
};

// The expected model. Each change edits it and makes the matching edit in the document;
// updatePanels then derives which tiles have panels.
struct State {
    Trf frame;  // of the floor
    // In the coordinates of the frame. The tiles are counted from the origin of the frame and not
    // from a corner of the floor, so moving a low edge cuts tiles instead of shifting the grid.
    Rectangle floor{{0, 0, 9, 6}};
    double tile = 3;
    BorderTileMode::Enum border = BorderTileMode::Partial;
    int kind = 0;
    double thicknesses[2] = {0.1, 0.3};
    // By the places of their tiles. Panels are trimmed if there was an edge on their tile when they were created.
    // Others are fitted when an edge comes there.
    std::map<std::pair<int, int>, bool> areTrimmed;

    Rectangle getTile(int column, int row) const {
        return {{column * tile, row * tile, (column + 1) * tile, (row + 1) * tile}};
    }
    // Decides again which tiles have panels, but a tile that keeps its panel also keeps its flag.
    // A tile that was whole and is then crossed by an edge stays untrimmed and is fitted exactly;
    // one that first appears under an edge in Partial mode is trimmed. A tile that loses its panel
    // is forgotten, so its flag is decided afresh if it returns.
    void updatePanels() {
        const auto former = std::exchange(areTrimmed, {});
        // Rounds down, so a low edge at -0.5 with tiles of 3 starts at tile -1, where a plain cast
        // would give 0. The small addition keeps a quotient of 0.9999999 from starting one tile
        // too early.
        const auto getFirst = [&](int axis) { return static_cast<int>(std::floor(floor.edges[axis] / tile + 1e-6)); };
        // Stops before a tile that would only touch the high edge: a floor up to 9 with tiles of 3
        // has the columns 0, 1 and 2.
        for (int column = getFirst(0); column * tile < floor.edges[2] - 1e-6; ++column)
            for (int row = getFirst(1); row * tile < floor.edges[3] - 1e-6; ++row) {
                const bool isWhole = getTile(column, row).isWithin(floor);
                const auto panel = former.find({column, row});
                if (isWhole || border != BorderTileMode::Empty)
                    areTrimmed[{column, row}] =
                        panel == former.end() ? !isWhole && border == BorderTileMode::Partial : panel->second;
            }
    }
};

// Only Partial mode cuts the boxes to the floor. In the other modes they keep the size of the
// tile; with Empty, updatePanels has already dropped the tiles that an edge crosses.
void addPanels(const State& state, Findings* expected) {
    for (const auto& [place, isTrimmed] : state.areTrimmed) {
        Rectangle panel = state.getTile(place.first, place.second);
        // For a tile from 6 to 9 on a floor that ends at 7, a fitted panel ends at 7 and a trimmed
        // one at 7.167.
        if (state.border == BorderTileMode::Partial && !panel.isWithin(state.floor))
            panel = panel.within(state.floor, isTrimmed ? kMargin : 0);
        const auto& [left, front, right, back] = panel.edges;
        expected->solids["panels"].push_back(
            moved(makeBox({left, front, 0}, {right, back, state.thicknesses[state.kind]}), state.frame));
    }
}

void drawFloor(Site& site, const State& state) {
    Drawing drawing(site.doc.get());
    const auto* layers = drawing.draw(new BasicWallType(site.doc.get(), 0.3, WallFunction::Exterior));
    std::vector<XYZ> corners;
    // Pairs of indices into the edges, which go around from the corner at low x and low y. The
    // first line is therefore the one at low y.
    for (const auto& [x, y] : {std::pair(0, 1), {2, 1}, {2, 3}, {0, 3}})
        corners.push_back(state.frame.mapPoint({state.floor.edges[x], state.floor.edges[y], 0}));
    VarSketch* outline = drawing.addSketch(drawing.addSketchPlane(site.get<Level>("level 0")), corners);
    Floor* floor = Floor::create(site.doc.get(), layers->getId(), outline);
    site.note("floor", floor);
    // Indexed by edge: low x is the last line of the outline, low y the first. This has to agree
    // with the order of the corners above, or rollEdge would move another side than the state
    // does.
    constexpr int kEdges[] = {3, 0, 1, 2};  // the lines of the outline
    for (int edge = 0; edge < 4; ++edge)
        site.note("edge " + std::to_string(edge), outline->getCurveElem(kEdges[edge]));
}

// Leaves the site without tiles if the floor or its top face can't be found. The pattern type has
// to exist by now; tryTiledPanels creates the types when the story begins.
void divide(Site& site, const State& state) {
    Arr<int> top;
    auto* floor = site.get<Floor>("floor");
    if (!floor || floor->getTopOrBottomFaces(true, &top) || top.empty())
        return;
    auto* tiles = DividedSurface::create(site.doc.get(), GeomRef(floor->getId(), top[0]),
                                         TilePatternType::find(site.doc.get(), 1)->getId(), state.tile);
    site.note("tiles", tiles);
    if (tiles)
        tiles->setPanelTypeId(findKind(site, state.kind)->getId());
}

// ---- Changes -------------------------------------------------------------------------------------------------------

using Change = RandomStory<State>::Change;

Change rollMotion(Dice* dice) {
    const Motion motion = Motion::roll(dice);
    // The motion is multiplied from the left, so it acts in the coordinates of the project, after
    // all that has moved the floor before.
    return makeSetting<State>(
        "floor " + motion.getName(), [=](State* state) { state->frame = motion.getTransform() * state->frame; },
        [=](Site& site) { return motion.apply(site.doc.get(), {site.ids["floor"]}); });
}

// Rolls a height from -1 to 1 in steps of 0.5.
Change rollLevel(Dice* dice) {
    const double height = 0.5 * (dice->roll(5) - 2);
    return makeSetting<State>(
        AString::format("level at %g", height).c_str(),
        [=](State* state) {
            // The height is absolute: it replaces the one in the frame, while x and y stay as
            // earlier motions left them.
            const XYZ origin = state->frame.getOrigin();
            state->frame.setOrigin({origin.x, origin.y, height});
        },
        [=](Site& site) { return raiseLevel(site, 0, height); });
}

// Moves one side by -2 to 2 in steps of 0.5, along its own axis.
Change rollEdge(Dice* dice) {
    const int edge = dice->roll(4);
    const double way = 0.5 * (dice->roll(9) - 4);
    return {AString::format("edge %d moved by %g", edge, way).c_str(),
            [=](State* state) {
                // The result tells whether the floor is still more than 2 wide and deep. A floor 3
                // deep whose low y edge moves by 1 is left with exactly 2, which gives false.
                state->floor.edges[edge] += way;
                return state->floor.edges[2] - state->floor.edges[0] > 2 &&
                       state->floor.edges[3] - state->floor.edges[1] > 2;
            },
            [=](Site& site, const State& before) {
                // The floor may have been turned, so the way follows the axis of its frame and not
                // that of the project.
                return Drawing::move(site.get("edge " + std::to_string(edge)), way * before.frame.getVec(edge % 2));
            }};
}

Change rollTile(Dice* dice) {
    const double size = 1.5 + 0.5 * dice->roll(4);
    return makeSetting<State>(
        AString::format("tiles of %g", size).c_str(), [=](State* state) { state->tile = size; },
        [=](Site& site) { return site.get<DividedSurface>("tiles")->setTileSize(size); });
}

Change rollBorder(Dice* dice) {
    // The value of the border mode is the index here, so the names have to stay in the order of
    // the enum.
    constexpr const char* kNames[] = {"no panels", "fitted panels", "whole panels"};
    const auto border = static_cast<BorderTileMode::Enum>(dice->roll(3));
    return makeSetting<State>(
        std::string(kNames[border]) + " at the border", [=](State* state) { state->border = border; },
        [=](Site& site) {
            site.get<DividedSurface>("tiles")->setBorderTileMode(border);
            return Err_Success;
        });
}

Change rollPanelKind(Dice* dice) {
    const int kind = dice->roll(2);
    return makeSetting<State>(
        "panels become " + nameOfKind(kind), [=](State* state) { state->kind = kind; },
        [=](Site& site) { return site.get<DividedSurface>("tiles")->setPanelTypeId(findKind(site, kind)->getId()); });
}

// Two of the nine results, 7 and 8, lead to a moved edge. Reordering the cases changes the story
// that a seed stands for.
Change rollChange(Dice* dice) {
    switch (dice->roll(9)) {
        case 0:
            return rollMotion(dice);
        case 1:
            return rollLevel(dice);
        case 2:
            return rollTile(dice);
        case 3:
            return rollBorder(dice);
        case 4:
            return rollPanelKind(dice);
        case 5:
            return rollThickness<State>(dice);
        case 6:
            // The same 4 that tryTiledPanels passes to drawPanelKind for the first versions.
            return rollPanelVersion<State>(dice, [](int) { return 4; });
        default:
            return rollEdge(dice);
    }
}

// Collects the solids under the key that addPanels uses for the expected ones. Without tiles it
// finds none.
Findings findPanels(const Site& site) {
    Findings found;
    if (const auto* tiles = site.get<DividedSurface>("tiles"))
        for (const auto& [tile, id] : tiles->getPanels())
            for (const Corners& solid : findSolids(site.doc->getElement(id)))
                found.solids["panels"].push_back(solid);
    return found;
}

}  // namespace

// All rolls come from one dice, so a seed repeats its story only as long as their order stays the
// same.
TrialOutcome tryTiledPanels(int seed) {
    Dice dice(seed);
    RandomStory<State> story;
    story.start.frame = Trf::translation(XYZ(dice.roll(5), dice.roll(5), 0));
    // The floor is 6 or 9 wide and 3 or 6 deep, whole multiples of the first tile size, so the
    // story starts without cut tiles.
    story.start.floor = {{0, 0, 3.0 * (2 + dice.roll(2)), 3.0 * (1 + dice.roll(2))}};
    story.settle = [](State* state) { state->updatePanels(); };
    // The functions below copy the start when they are made, so its frame and floor have to be set
    // before this.
    story.begin = [start = story.start](Site& site) {
        drawLevels(site, {0, 10});
        loadKinds(site, 2, [&](int kind) { drawPanelKind(site, kind, 4, start.thicknesses[kind]); });
        site.change([&] { TilePatternType::createHardcodedTilePatternTypes(site.doc.get()); });
        site.change([&] { drawFloor(site, start); });
    };
    story.pieces.push_back({"tiles", [start = story.start](Site& site) { divide(site, start); }, addPanels});
    for (int i = 0; i < 12; ++i)
        story.changes.push_back(rollChange(&dice));
    story.look = findPanels;
    return tryOut(story, seed);
}
