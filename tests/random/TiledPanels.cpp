// Panels on the tiles of a divided floor. Where an edge of the floor crosses a tile, its panel ends there, is left out
// or reaches beyond the edge.
#include "Subjects.h"

#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/PanelForm.h"
#include "Kernova/Sketches/TilePatternType.h"
#include "Profiles.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/PEP.h"
#include "Volumo/DividedSurface.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "app/house/PanelFamilies.h"

#include <algorithm>
#include <cmath>

namespace {

struct State {
    Trf frame;                       // of the floor
    double edges[4] = {0, 0, 9, 6};  // at low x and y, and at high x and y
    double tile = 3;
    BorderTileMode::Enum border = BorderTileMode::Partial;
    int kind = 0;
    double thicknesses[2] = {0.1, 0.3};
};

// Fitted panels are only counted. Trimmed ones reach slightly beyond the edge; which ones are trimmed depends on the
// order of the changes.
constexpr const char* kNumFitted = "number of fitted panels";

void addPanels(const State& state, Findings* expected) {
    const double *edges = state.edges, size = state.tile;
    const auto first = [&](int axis) { return size * std::floor(edges[axis] / size + 1e-6); };
    expected->figures[kNumFitted] = 0;
    for (double x = first(0); x < edges[2] - 1e-6; x += size)
        for (double y = first(1); y < edges[3] - 1e-6; y += size) {
            const bool isWhole =
                x > edges[0] - 1e-6 && y > edges[1] - 1e-6 && x + size < edges[2] + 1e-6 && y + size < edges[3] + 1e-6;
            if (isWhole || state.border == BorderTileMode::Overhang)
                expected->solids["panels"].push_back(
                    moved(makeBox({x, y, 0}, {x + size, y + size, state.thicknesses[state.kind]}), state.frame));
            else if (state.border == BorderTileMode::Partial)
                ++expected->figures[kNumFitted];
        }
}

void drawKind(Site& site, int kind, double thickness, double size = 3) {
    saveFamily(site, nameOfKind(kind), OST_GenericModel, [&](Drawing* author) {
        PanelForm* panel =
            drawPanel(author->paper, {{0, 0, 0}, {size, 0, 0}, {size, size, 0}, {0, size, 0}}, thickness);
        PEP::bindProp(panel, PanelForm::getThicknessParamId(), author->addParameter("Thickness", thickness));
    });
}

void drawFloor(Site& site, const State& state) {
    Drawing drawing(site.doc.get());
    const auto* layers = drawing.draw(new BasicWallType(site.doc.get(), 0.3, WallFunction::Exterior));
    std::vector<XYZ> corners;
    for (const auto& [x, y] : {std::pair(0, 1), {2, 1}, {2, 3}, {0, 3}})
        corners.push_back(state.frame.mapPoint({state.edges[x], state.edges[y], 0}));
    VarSketch* outline = drawing.addSketch(drawing.addSketchPlane(site.get<Level>("level 0")), corners);
    Floor* floor = Floor::create(site.doc.get(), layers->getId(), outline);
    site.note("floor", floor);
    constexpr int kEdges[] = {3, 0, 1, 2};  // the lines of the outline
    for (int edge = 0; edge < 4; ++edge)
        site.note("edge " + std::to_string(edge), outline->getCurveElem(kEdges[edge]));
}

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

using Change = Story<State>::Change;

Change rollMotion(Dice* dice) {
    const Motion motion = Motion::roll(dice);
    return {"floor " + motion.getName(),
            [=](State* state) {
                state->frame = motion.getTransform() * state->frame;
                return true;
            },
            [=](Site& site, const State&) { return motion.apply(site.doc.get(), {site.ids["floor"]}); }};
}

Change rollEdge(Dice* dice) {
    const int edge = dice->roll(4);
    const double way = 0.5 * (dice->roll(9) - 4);
    return {AString::format("edge %d moved by %g", edge, way).c_str(),
            [=](State* state) {
                state->edges[edge] += way;
                return state->edges[2] - state->edges[0] > 2 && state->edges[3] - state->edges[1] > 2;
            },
            [=](Site& site, const State& before) {
                return Drawing::move(site.get("edge " + std::to_string(edge)), way * before.frame.getVec(edge % 2));
            }};
}

Change rollTile(Dice* dice) {
    const double size = 1.5 + 0.5 * dice->roll(4);
    return {AString::format("tiles of %g", size).c_str(),
            [=](State* state) {
                state->tile = size;
                return true;
            },
            [=](Site& site, const State&) { return site.get<DividedSurface>("tiles")->setTileSize(size); }};
}

Change rollBorder(Dice* dice) {
    constexpr const char* kNames[] = {"no panels", "fitted panels", "whole panels"};
    const auto border = static_cast<BorderTileMode::Enum>(dice->roll(3));
    return {std::string(kNames[border]) + " at the border",
            [=](State* state) {
                state->border = border;
                return true;
            },
            [=](Site& site, const State&) {
                site.get<DividedSurface>("tiles")->setBorderTileMode(border);
                return Err_Success;
            }};
}

Change rollPanelKind(Dice* dice) {
    const int kind = dice->roll(2);
    return {"panels become " + nameOfKind(kind),
            [=](State* state) {
                state->kind = kind;
                return true;
            },
            [=](Site& site, const State&) {
                return site.get<DividedSurface>("tiles")->setPanelTypeId(findKind(site, kind)->getId());
            }};
}

Change rollThickness(Dice* dice) {
    const int kind = dice->roll(2);
    const double thickness = 0.05 + 0.1 * dice->roll(5);
    return {
        AString::format("%s: %g thick", nameOfKind(kind).c_str(), thickness).c_str(),
        [=](State* state) {
            state->thicknesses[kind] = thickness;
            return true;
        },
        [=](Site& site, const State&) { return setNamedValue(site, findKind(site, kind), "Thickness", thickness); }};
}

Change rollLevel(Dice* dice) {
    const double height = 0.5 * (dice->roll(5) - 2);
    return {AString::format("level at %g", height).c_str(),
            [=](State* state) {
                const XYZ origin = state->frame.getOrigin();
                state->frame.setOrigin({origin.x, origin.y, height});
                return true;
            },
            [=](Site& site, const State&) { return raiseLevel(site, 0, height); }};
}

Change rollVersion(Dice* dice) {
    const int kind = dice->roll(2);
    const double size = 2 + dice->roll(3);
    return {AString::format("new version of %s, drawn %g wide", nameOfKind(kind).c_str(), size).c_str(),
            [](State*) { return true; },
            [=](Site& site, const State& before) {
                drawKind(site, kind, before.thicknesses[kind], size);
                return Drawing(site.doc.get()).load(site.pathOf(nameOfKind(kind)));
            }};
}

Change rollChange(Dice* dice) {
    constexpr Change (*kRolls[])(Dice*) = {rollMotion,    rollEdge,      rollEdge,  rollTile,   rollBorder,
                                           rollPanelKind, rollThickness, rollLevel, rollVersion};
    return dice->pick(kRolls)(dice);
}

Findings findPanels(const Site& site) {
    Findings found;
    const auto* tiles = site.get<DividedSurface>("tiles");
    const DividedSurfaceCellGStep* cells = tiles ? DividedSurfaceCellGStep::getCellGStep(tiles, nullptr) : nullptr;
    if (!cells)
        return found;
    found.figures[kNumFitted] = 0;
    for (const auto& [tile, id] : tiles->getPanels()) {
        const std::vector<Corners> solids = findSolids(site.doc->getElement(id));
        if (tiles->getBorderTileMode() == BorderTileMode::Partial && cells->isPartialBorderTile(tile, nullptr))
            found.figures[kNumFitted] += static_cast<double>(solids.size());
        else
            for (const Corners& solid : solids)
                found.solids["panels"].push_back(solid);
    }
    return found;
}

}  // namespace

Outcome tryTiledPanels(int seed) {
    Dice dice(seed);
    Story<State> story;
    story.start.frame = Trf::translation(XYZ(dice.roll(5), dice.roll(5), 0));
    story.start.edges[2] = 3 * (2 + dice.roll(2));
    story.start.edges[3] = 3 * (1 + dice.roll(2));
    story.begin = [start = story.start](Site& site) {
        drawLevels(site, {0, 10});
        for (const int kind : {0, 1}) {
            drawKind(site, kind, start.thicknesses[kind]);
            Drawing(site.doc.get()).load(site.pathOf(nameOfKind(kind)));
        }
        site.change([&] { TilePatternType::createHardcodedTilePatternTypes(site.doc.get()); });
        site.change([&] { drawFloor(site, start); });
    };
    story.pieces.push_back({"tiles", [start = story.start](Site& site) { divide(site, start); }, addPanels});
    for (int i = 0; i < 12; ++i)
        story.changes.push_back(rollChange(&dice));
    story.look = findPanels;
    return tryOut(story, seed);
}
