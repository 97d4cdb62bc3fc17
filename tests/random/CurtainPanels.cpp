// Panels and mullions in the grid of a curtain wall. The grid lines say where each of them begins and ends.
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Mullara/CurtainGridLine.h"
#include "Mullara/CurtainHostAttr.h"
#include "Mullara/CurtainIds.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Panels.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "Subjects.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "TovelDB/Parameters/PEP.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

namespace {

// A line keeps its index for the whole trial. Rolling an index that the wall already has moves or
// deletes that line instead of drawing another, so this also limits how many lines there can be.
constexpr int kNumLines = 4;     // of each direction that a trial may draw
// drawPane builds the cube in this size and addPanes expects it in the same one.
constexpr double kHandle = 0.3;  // of a pane: a cube near its lower left corner

// The section of a mullion.
struct Bar {
    // Z is 0 in both, since drawBar and addBars supply the length.
    XYZ low, high;  // across its line and in depth
};

// What the trial expects of one wall. Lines are measured along X from the original start or
// upwards from the base, so moving an end changes neither the frame nor the lines.
struct Wall : Repeated {
    Trf frame;  // X along the wall from its original start, Y to its outside
    double start = 0, end = 12, height = 8;
    // From the index of a line to its distance. Lines that end up outside when the wall gets
    // shorter stay here, and getStops lists them again once the wall is large enough.
    std::map<int, double> lines[2];  // by direction
    // Of panes that don't follow the wall's type, by the lines on their left and below. -1 is the edge.
    std::map<std::pair<int, int>, int> ownKinds;

    // The last line up to there, which may be beyond the edge. -1 if there is none.
    int findLine(int direction, double distance) const {
        int last = -1;
        // The tolerance is for lines exactly at the distance, which is common because the callers
        // pass stops from getStops.
        for (const auto& [index, at] : lines[direction])
            if (at < distance + 1e-6 && (last < 0 || at > lines[direction].at(last)))
                last = index;
        return last;
    }
    // The edges and all lines within them.
    std::vector<double> getStops(int direction) const {
        // The left edge moves with the start of the wall, while the bottom stays at 0.
        const double from = direction ? 0 : start, to = direction ? height : end;
        std::vector<double> stops{from};
        // Lines on an edge or beyond it are left out. Otherwise an edge could come twice, or the
        // first and last stops would no longer be the edges, which getReach, getRoom and rollLine
        // rely on.
        for (const auto& [index, distance] : lines[direction])
            if (distance > from + 1e-6 && distance < to - 1e-6)
                stops.push_back(distance);
        stops.push_back(to);
        // The lines were added in the order of their indices, but two stops in a row have to
        // enclose a cell.
        std::ranges::sort(stops);
        return stops;
    }
    // The motion is given in the coordinates of the model, so it is applied after the frame and
    // stands on its left.
    bool transform(const Motion& motion) {
        frame = motion.getTransform() * frame;
        return true;
    }
};

// All that decides which solids are expected. The changes below come with one function that
// updates this state and another that does the same to the site. addPanes and addBars then work
// out from the state alone what findMembers should find.
struct State {
    std::map<std::string, Wall> components;
    double thicknesses[2] = {0.1, 0.25};  // of panes, which are behind the face of the wall
    double margins[2] = {0.2, 0.3};       // between their edges and their handle
    Bar bar;
    // An index into thicknesses and margins, like the values in ownKinds.
    int kind = 0;          // of the panes in the cells
    bool hasBars[2] = {};  // on the border, and on the lines
    // addBars compares this with a direction of 0 or 1, so Upright has to be 0 and Level 1.
    GridDirection::Enum through = GridDirection::Upright;

    // The extent of a bar across its line. On the border, it is inside the edge.
    std::pair<double, double> getReach(const std::vector<double>& stops, size_t stop) const {
        const double width = bar.high.x - bar.low.x;
        const bool isBorder = stop == 0 || stop + 1 == stops.size();
        // The index is 0 on the border and 1 on a line. An empty reach makes addBars draw nothing
        // and getRoom keep nothing clear.
        if (!hasBars[!isBorder])
            return {0, 0};
        // With a section from -0.1 to 0.2, the bar covers 0 to 0.3 from the first edge, -0.3 to 0
        // from the last one and -0.1 to 0.2 from a line in between.
        return stop == 0 ? std::pair(0.0, width) : isBorder ? std::pair(-width, 0.0) : std::pair(bar.low.x, bar.high.x);
    }
    // From one line to the next. Bars on the border cover lines that are within their width.
    std::pair<double, double> getRoom(const std::vector<double>& stops, size_t cell) const {
        // With an edge at 0.75, a line at 1 and bars of 0.3 on the border, the first cell goes
        // from 1.05 to 1 and has no room. The second begins at 1.05 instead of 1. Bars on the
        // inner lines take nothing away, so panes reach the line itself.
        return {std::max(stops[cell], stops.front() + getReach(stops, 0).second),
                std::min(stops[cell + 1], stops.back() + getReach(stops, stops.size() - 1).first)};
    }
};

// Each cell with room gives two solids, the pane behind the face and its handle in front. Both are
// laid out in the frame of the wall and then moved into the model.
void addPanes(const State& state, const Wall& wall, Findings* expected) {
    const std::vector<double> across = wall.getStops(0), upwards = wall.getStops(1);
    for (size_t column = 0; column + 1 < across.size(); ++column)
        for (size_t row = 0; row + 1 < upwards.size(); ++row) {
            const auto [left, right] = state.getRoom(across, column);
            const auto [bottom, top] = state.getRoom(upwards, row);
            // Bars on the border cover this cell entirely. findMembers skips its hidden pane to
            // match.
            if (right < left + 1e-6 || top < bottom + 1e-6)
                continue;
            const auto own = wall.ownKinds.find({wall.findLine(0, across[column]), wall.findLine(1, upwards[row])});
            const int kind = own == wall.ownKinds.end() ? state.kind : own->second;
            const double margin = state.margins[kind];
            // The margin counts from the room and not from the edge. Behind a bar of 0.3 on the
            // border, a margin of 0.2 puts the handle 0.5 from the edge.
            const XYZ corner(left + margin, 0, bottom + margin);
            for (const Corners& solid : {makeBox({left, -state.thicknesses[kind], bottom}, {right, 0, top}),
                                         makeBox(corner, corner + XYZ(kHandle, kHandle, kHandle))})
                expected->solids["panes"].push_back(moved(solid, wall.frame));
        }
}

// Bars of the continuous direction run from edge to edge in one piece. The others are cut at every
// crossing stop, even if no bar crosses there, so they give one solid per cell.
void addBars(const State& state, const Wall& wall, Findings* expected) {
    for (const int direction : {0, 1}) {
        const std::vector<double> stops = wall.getStops(direction), crossing = wall.getStops(1 - direction);
        const auto add = [&](size_t line, double start, double end) {
            const auto [low, high] = state.getReach(stops, line);
            // X is across the line, Y is the depth and Z runs along the line. That fits upright
            // bars. For level ones, X and Z are swapped below.
            const XYZ a(stops[line] + low, state.bar.low.y, start), b(stops[line] + high, state.bar.high.y, end);
            if (low < high && start < end - 1e-6)
                expected->solids["bars"].push_back(
                    moved(direction ? makeBox({a.z, a.y, a.x}, {b.z, b.y, b.x}) : makeBox(a, b), wall.frame));
        };
        for (size_t line = 0; line < stops.size(); ++line) {
            if (direction == state.through)
                add(line, crossing.front(), crossing.back());
            for (size_t from = 0; from + 1 < crossing.size() && direction != state.through; ++from) {
                // A piece ends where the crossing bars begin. With crossing stops at 0, 5 and 12,
                // bars of 0.3 on the border and a reach of -0.1 to 0.2 on the line, the pieces go
                // from 0.3 to 4.9 and from 5.2 to 11.7.
                const auto [start, end] = state.getRoom(crossing, from);
                add(line, std::max(start, crossing[from] + state.getReach(crossing, from).second),
                    std::min(end, crossing[from + 1] + state.getReach(crossing, from + 1).first));
            }
        }
    }
}

// ---- Families ------------------------------------------------------------------------------------------------------

// A block whose edges follow planes, drawn in front view.
ExtrusionElem* drawBlock(Drawing* author, const XYZ& low, const XYZ& high) {
    const std::vector<XYZ> outline{{low.x, 0, low.z}, {high.x, 0, low.z}, {high.x, 0, high.z}, {low.x, 0, high.z}};
    // The offsets count against Y, hence the signs. A block from -0.1 to 0 in Y is extruded from 0
    // to 0.1, so its end offset is the depth of its back. drawPane needs that for the thickness.
    return ExtrusionElem::create(
        author->paper, author->addSketch(author->addSketchPlane(author->addPlane(1, 0)), outline), -high.y, -low.y);
}

// This draws the first version of a family as well as later ones. The parameter added by hasMore
// isn't tied to any geometry, so it must not change the solids.
void drawPane(Site& site, int kind, double thickness, double margin, bool hasMore = false) {
    saveFamily(site, nameOfKind(kind), OST_GenericModel, [&](Drawing* author) {
        // These are only the sizes in the drawing, 4 by 3. In a wall, the pane is expected to fill
        // its cell by way of the four planes passed to makePanel.
        const XYZ low(-2, 0, 0), high(2, 0, 3), corner = low + XYZ(margin, 0, margin);
        const RefPlane *left = author->addPlane(0, low.x), *right = author->addPlane(0, high.x),
                       *bottom = author->addPlane(2, low.z), *top = author->addPlane(2, high.z);
        author->makePanel(left, right, bottom, top);
        if (hasMore)
            author->addParameter("Price", 7);
        // Each axis gets two planes for the handle. With a margin of 0.2 they are at -1.8 and -1.5
        // in X and at 0.2 and 0.5 in Z. The dimensions tie them to the left and bottom, so the
        // handle keeps its margin and size in cells of other sizes.
        for (const auto& [edge, axis] : {std::pair(left, 0), {bottom, 2}})
            for (const double distance : {0.0, kHandle})
                author->addDimension(edge, author->addPlane(axis, corner[axis] + distance), vecGetBasis(axis), nullptr,
                                     true);
        // The front is at the start offset of 0, so a new thickness moves only the back.
        PEP::bindProp(drawBlock(author, {low.x, -thickness, low.z}, high), FORM_END_OFFSET,
                      author->addParameter("Thickness", thickness));
        drawBlock(author, corner, corner + XYZ(kHandle, kHandle, kHandle));
    });
}

// The section is the one that State::bar holds. The length of 2 is just that of the drawing,
// between the two planes passed to makeMullion.
void drawBar(Site& site, const Bar& bar) {
    saveFamily(site, "Bar", OST_GenericModel, [&](Drawing* author) {
        const RefPlane *bottom = author->addPlane(2, 0), *top = author->addPlane(2, 2);
        author->makeMullion(bottom, top);
        drawBlock(author, bar.low, bar.high + XYZ(0, 0, 2));
    });
}

// ---- Changes -------------------------------------------------------------------------------------------------------

using Change = RandomStory<State>::Change;

// A null type is passed on as a default ElementId, which is how rollBars takes bars away.
Err setMemberType(const Site& site, ElementId param, const ElementType* type) {
    return site.get<CurtainHostAttr>("type")->setMemberTypeId(param, type ? type->getId() : ElementId());
}

CurtainGridLine* findLine(const Site& site, const std::string& wall, int direction, double distance) {
    for (const ElementId id : site.doc->getElementTable().getIds(CurtainGridLine::s_GetARunTimeClass()))
        if (auto* line = site.doc->getElementAs<CurtainGridLine>(id);
            line->getHostId() == site.ids.at(wall) && (line->getDirection() == GridDirection::Level) == direction &&
            std::fabs(line->getDistance() - distance) < 1e-6)
            return line;
    return nullptr;
}

// Draws a grid line, moves it or deletes it.
Change rollLine(Dice* dice, const std::string& name) {
    const int direction = dice->roll(2), index = dice->roll(kNumLines);
    // Upright lines go from 0.5 to 15.25 and level ones from 0.5 to 10.25. Some are therefore
    // outside the wall, which the check of the edges below turns down.
    const double distance = 0.5 + 0.25 * dice->roll(direction ? 40 : 60);
    const bool isDeleted = dice->roll(4) == 0;
    return changeComponent<State>(
        name,
        (direction ? "level line " : "upright line ") + std::to_string(index) +
            (isDeleted ? " deleted" : AString::format(" at %g", distance).c_str()),
        [=](const State&, Wall* wall) {
            std::map<int, double>& lines = wall->lines[direction];
            if (isDeleted) {
                // Panes are known by the line on their left or below, so those that begin at this
                // line lose their entry with it. The pane on its other side grows into the space
                // and keeps its own.
                std::erase_if(wall->ownKinds, [&](const auto& pane) {
                    return (direction ? pane.first.second : pane.first.first) == index;
                });
                return lines.erase(index) > 0;
            }
            // The former distance goes first, so that a line which moves by a little isn't
            // compared with itself.
            lines.erase(index);
            const bool hasRoom =
                std::ranges::all_of(lines, [&](const auto& line) { return std::fabs(line.second - distance) > 0.1; });
            lines[index] = distance;
            const std::vector<double> stops = wall->getStops(direction);
            // The first and last stops are the edges even if the new line is beyond them, since
            // getStops leaves such lines out.
            return hasRoom && distance > stops.front() + 0.1 && distance < stops.back() - 0.1;
        },
        [=](Site& site, const State& before) {
            const std::map<int, double>& lines = before.components.at(name).lines[direction];
            const auto former = lines.find(index);
            // Only a new line is meant to get here, because the function above returns false for
            // deleting one that doesn't exist.
            if (former == lines.end())
                return CurtainGridLine::create(site.get<VWall>(name),
                                               direction ? GridDirection::Level : GridDirection::Upright, distance)
                           ? Err_Success
                           : Err_NotApplicable;
            // The element still is where it was before the change, so it has to be looked up by
            // the former distance.
            CurtainGridLine* line = findLine(site, name, direction, former->second);
            return !line       ? Err_NotFound
                   : isDeleted ? deletePicks(site.doc.get(), {Pick(line->getId())})
                               : line->setDistance(distance);
        });
}

Change rollEnd(Dice* dice, const std::string& name) {
    const int end = dice->roll(2);
    // The start goes from -3 to 3 and the end from 9 to 15, so the wall is at least 6 long and
    // can't turn around.
    const double at = 12 * end + 0.75 * (dice->roll(9) - 4);
    return changeComponent<State>(
        name, AString::format("end %d at %g", end, at).c_str(),
        [=](const State&, Wall* wall) {
            (end ? wall->end : wall->start) = at;
            return true;
        },
        [=](Site& site, const State& before) {
            auto* wall = site.get<VWall>(name);
            // The origin of the frame is the original start, so the same coordinate serves for
            // either end, however often they have moved.
            return wall->getCurveDriverForWrite()->setLineEnd(wall, end,
                                                              before.components.at(name).frame.mapPoint({at, 0, 0}));
        });
}

Change rollHeight(Dice* dice, const std::string& name) {
    const double height = 4 + dice->roll(7);
    return changeComponent<State>(
        name, AString::format("%g high", height).c_str(),
        [=](const State&, Wall* wall) {
            wall->height = height;
            return true;
        },
        [=](Site& site, const State&) { return site.get<VWall>(name)->setHeight(height); });
}

Change rollLevel(Dice* dice) {
    const double height = 0.5 * (dice->roll(5) - 2);
    return makeSetting<State>(
        AString::format("level at %g", height).c_str(),
        [=](State* state) {
            // The walls stand on this level, so their base is set to its height outright instead
            // of being shifted by a difference.
            for (auto& [name, wall] : state->components) {
                const XYZ origin = wall.frame.getOrigin();
                wall.frame.setOrigin({origin.x, origin.y, height});
            }
        },
        [=](Site& site) { return raiseLevel(site, 0, height); });
}

Change rollPanes(Dice* dice) {
    const int kind = dice->roll(2);
    // Panes in ownKinds are left alone, as they don't follow the type.
    return makeSetting<State>(
        "panels become " + nameOfKind(kind), [=](State* state) { state->kind = kind; },
        [=](Site& site) { return setMemberType(site, AUTO_PANEL_WALL, findKind(site, kind)); });
}

// An edge is given as a default ElementId. Bars in the grid have to be ruled out with isCell. The
// result is a default ElementId if no pane fits, which the caller finds out when it gets no
// element.
ElementId findPane(const Site& site, const std::string& wall, ElementId left, ElementId below) {
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    for (const ElementId id : site.doc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
        if (const GridPlace* place = DLLAccess_Tarnhold::getInstance()->getGridPlace(site.doc->getElement(id));
            place && place->isCell() && place->hostId == site.ids.at(wall) &&
            grids.getLineId(*place, site.doc.get(), 0) == left && grids.getLineId(*place, site.doc.get(), 1) == below)
            return id;
    return ElementId();
}

// Gives a single pane another type, or the one of the wall again.
Change rollPane(Dice* dice, const std::string& name) {
    const size_t column = dice->roll(3), row = dice->roll(2);
    const int kind = dice->roll(2);
    const bool isOwn = dice->roll(3);
    // A position is turned into lines only when the change is made, since earlier changes may have
    // added or moved some. Column and row must be within the stops, so the function on the state
    // checks them first.
    const auto getCell = [=](const Wall& wall) {
        return std::pair(wall.findLine(0, wall.getStops(0)[column]), wall.findLine(1, wall.getStops(1)[row]));
    };
    return changeComponent<State>(
        name,
        AString::format("pane %d %d ", static_cast<int>(column), static_cast<int>(row)).c_str() +
            (isOwn ? "becomes " + nameOfKind(kind) : "follows the wall's type"),
        [=](const State&, Wall* wall) {
            // There is one cell less than there are stops. With stops at 0, 5 and 12, columns 0
            // and 1 exist and column 2 doesn't.
            if (column + 1 >= wall->getStops(0).size() || row + 1 >= wall->getStops(1).size())
                return false;
            if (!isOwn)
                return wall->ownKinds.erase(getCell(*wall)) > 0;
            // The entry is needed even if the kind is that of the wall now, because the pane must
            // keep it when the wall gets another.
            wall->ownKinds[getCell(*wall)] = kind;
            return true;
        },
        [=](Site& site, const State& before) {
            const Wall& wall = before.components.at(name);
            const auto getLine = [&](int direction, int index) {
                const auto* line =
                    index < 0 ? nullptr : findLine(site, name, direction, wall.lines[direction].at(index));
                return line ? line->getId() : ElementId();
            };
            const auto [left, below] = getCell(wall);
            Element* pane = site.doc->getElement(findPane(site, name, getLine(0, left), getLine(1, below)));
            if (!pane)
                return Err_NotFound;
            // A locked pane follows the wall's type, so locking it is all that is needed to go
            // back. To get a type of its own, it has to be unlocked before changeType.
            lockElement(site.doc.get(), pane->getId(), !isOwn);
            return isOwn ? changeType(pane, findKind(site, kind)) : Err_Success;
        });
}

Change rollBars(Dice* dice) {
    // This is also the index into hasBars: 0 for the border and 1 for the lines.
    const int place = dice->roll(2);
    const bool hasBars = dice->flip();
    return makeSetting<State>(
        std::string(hasBars ? "bars" : "no bars") + (place ? " on the lines" : " on the border"),
        [=](State* state) { state->hasBars[place] = hasBars; },
        [=](Site& site) {
            return setMemberType(site, place ? AUTO_MULLION_LINE : AUTO_MULLION_BORDER,
                                 hasBars ? Drawing(site.doc.get()).findType("Bar", "Bar") : nullptr);
        });
}

Change rollThrough(Dice* dice) {
    const auto through = dice->flip() ? GridDirection::Upright : GridDirection::Level;
    return makeSetting<State>(
        through == GridDirection::Upright ? "upright bars are continuous" : "level bars are continuous",
        [=](State* state) { state->through = through; },
        [=](Site& site) {
            site.get<CurtainHostAttr>("type")->setThroughDirection(through);
            return Err_Success;
        });
}

Change rollVersion(Dice* dice) {
    const int kind = dice->roll(2);
    const double margin = 0.1 + 0.1 * dice->roll(4);
    const bool hasMore = dice->flip();
    return {AString::format("new version of %s with a margin of %g", nameOfKind(kind).c_str(), margin).c_str(),
            [=](State* state) {
                state->margins[kind] = margin;
                return true;
            },
            [=](Site& site, const State& before) {
                // The thickness comes from the state, so the new version differs from the loaded
                // one only in its margin and perhaps the additional parameter.
                drawPane(site, kind, before.thicknesses[kind], margin, hasMore);
                return Drawing(site.doc.get()).load(site.pathOf(nameOfKind(kind)));
            }};
}

// Lines get 4 of the 18 numbers, since most of the layout depends on them. Bars and single panes
// get 2 each and the other changes 1.
Change rollChange(Dice* dice, Names* walls) {
    const std::string wall = dice->pick(*walls);
    switch (dice->roll(18)) {
        case 0:
            return moveComponent<State>(wall, wall, Motion::roll(dice), kNoFace);
        case 1:
            // The name is added while the story is still being rolled, so later changes can pick
            // the copy. The name of the original was copied above, as adding to the list may move
            // its strings.
            walls->push_back("wall " + std::to_string(walls->size()));
            return moveComponent<State>(wall, walls->back(), Motion::roll(dice), kNoFace);
        case 2:
            return rollLevel(dice);
        case 3:
            return rollEnd(dice, wall);
        case 4:
            return rollHeight(dice, wall);
        case 5:
            return rollPanes(dice);
        case 6:
        case 7:
            return rollBars(dice);
        case 8:
            return rollThrough(dice);
        case 9:
            return rollVersion(dice);
        case 10:
            return rollThickness<State>(dice);
        case 11:
            return rollRepetition<State>(dice, wall, kNoFace);
        case 12:
        case 13:
            return rollPane(dice, wall);
        default:
            return rollLine(dice, wall);
    }
}

// Walls would be joined where they meet.
bool areWallsApart(const State& state) {
    // Repetitions count as walls of their own here. Only the lines from start to end at the base
    // are compared, not the heights.
    std::vector<std::pair<XYZ, XYZ>> lines;
    for (const auto& [name, wall] : state.components)
        for (const Wall& each : listRepeated(state, wall, kNoFace))
            lines.emplace_back(each.frame.mapPoint({wall.start, 0, 0}), each.frame.mapPoint({wall.end, 0, 0}));
    return areLinesApart(lines);
}

Findings findMembers(const Site& site) {
    Findings found;
    for (const ElementId id : site.doc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
        const auto* member = site.doc->getElementAs<FamilyInstance>(id);
        if (member->getGRep() && member->getGRep()->getDisplayCode() == DisplayCode::Hidden)
            continue;  // its cell has no room
        // The two names must be the same as in addPanes and addBars. Whatever isn't a mullion
        // counts as a pane.
        for (const Corners& solid : findSolids(member))
            found.solids[member->getCategoryId() == OST_CurtainWallMullions ? "bars" : "panes"].push_back(solid);
    }
    return found;
}

}  // namespace

// The seed decides the start and all changes, and these are rolled before anything is drawn. The
// story then holds what tryOut needs: how to begin and draw the wall, the changes, the solids
// expected from a state and the way to find those of the site. An additional roll anywhere shifts
// all that come after it.
TrialOutcome tryCurtainPanels(int seed) {
    Dice dice(seed);
    RandomStory<State> story;
    State& start = story.start;
    Wall& first = start.components["wall"];
    first.frame = Trf::translation(XYZ(3 + dice.roll(5), 2 + dice.roll(5), 0));
    // The width is between 0.1 and 0.4, so no section is empty. In depth, a bar may begin at the
    // face or behind it.
    start.bar = {{-0.1 * dice.roll(3), -0.1 * dice.roll(3), 0},
                 {0.1 + 0.1 * dice.roll(2), 0.1 + 0.1 * dice.roll(3), 0}};
    story.begin = [start](Site& site) {
        drawLevels(site, {0, 20});
        loadKinds(site, 2, [&](int kind) { drawPane(site, kind, start.thicknesses[kind], start.margins[kind]); });
        drawBar(site, start.bar);
        Drawing drawing(site.doc.get());
        drawing.load(site.pathOf("Bar"));
        site.change([&] {
            // A new type must agree with the defaults in State, which are panes of kind 0 and no
            // bars.
            site.note("type", drawing.draw(new CurtainHostAttr(site.doc.get(), OST_Walls)));
            setMemberType(site, AUTO_PANEL_WALL, findKind(site, 0));
        });
    };
    story.pieces.push_back(
        {.name = "wall",
         .draw =
             [wall = first](Site& site) {
                 const GLine line(wall.frame.mapPoint({wall.start, 0, 0}), wall.frame.mapPoint({wall.end, 0, 0}));
                 site.note("wall", makeNewWall(WallClass::Basic, site.doc.get(), line, site.ids["type"],
                                               site.ids["level 0"], wall.height));
             },
         .expect =
             [](const State& state, Findings* expected) {
                 // This one piece accounts for all walls, as those copied by a change have no
                 // piece of their own.
                 for (const auto& [name, wall] : state.components)
                     for (const Wall& each : listRepeated(state, wall, kNoFace)) {
                         addPanes(state, each, expected);
                         addBars(state, each, expected);
                     }
             },
         .fits = areWallsApart});
    Names walls{"wall"};
    for (int i = 0; i < 14; ++i)
        story.changes.push_back(rollChange(&dice, &walls));
    story.look = findMembers;
    return tryOut(story, seed);
}
