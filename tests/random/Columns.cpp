// Columns between two levels, upright or leaning, with offsets from their levels.
#include "Subjects.h"

#include "CurveDrivers/CurveDriverEnumerations.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Profiles.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"

#include <cmath>

namespace {

constexpr int kNumKinds = 4;  // structural columns, then architectural ones
constexpr double kLevels[] = {0, 10, 20};

bool isStructural(int kind) { return kind < kNumKinds / 2; }

struct State;

struct Column : Repeated {
    int kind = 0;
    double ownHeight = 0;  // of its section
    XYZ ends[2];           // in plan
    double offsets[2] = {};
    int levels[2] = {0, 1};
    Trf section;  // the direction of its section in plan

    bool changeKind(const State& state, int to);
    Corners getCorners(const State& state) const;
    bool transform(const Motion& motion) {
        const Trf way = motion.getTransform();
        for (XYZ& end : ends)
            end = way.mapPoint(end);
        section = way * section;
        section.setOrigin({0, 0, 0});
        return true;
    }
    bool isLeaning() const { return vecDist(ends[0], ends[1]) > 1e-6; }
};

struct State {
    std::vector<double> levels{std::begin(kLevels), std::end(kLevels)};
    Profile kinds[kNumKinds];
    std::map<std::string, Column> components;
};

bool Column::changeKind(const State& state, int to) {
    if (isStructural(kind) != isStructural(to))
        return false;
    if (!state.kinds[kind].hasOwnHeight)
        ownHeight = state.kinds[to].height;
    kind = to;
    return true;
}

// The ends are cut off level.
Corners Column::getCorners(const State& state) const {
    XYZ tips[2];
    for (const int end : {0, 1})
        tips[end] = ends[end] + XYZ(0, 0, state.levels[levels[end]] + offsets[end]);
    const XYZ along = (tips[1] - tips[0]).unit();
    Trf lean;
    if (isLeaning())
        lean.setToMinimalTransform({0, 0, 1}, along, {0, 0, 0}, {0, 0, 0});
    Corners corners;
    for (const XYZ& point : state.kinds[kind].getOutline(ownHeight)) {
        const XYZ beside = lean.mapPoint(section.mapPoint(point));
        for (const XYZ& tip : tips)
            corners.push_back(tip + beside - beside.z / along.z * along);
    }
    return corners;
}

void drawKind(Site& site, int kind, const Profile& profile, bool hasMore = false) {
    saveFamily(site, nameOfKind(kind), isStructural(kind) ? OST_StructuralColumns : OST_Columns, [&](Drawing* author) {
        profile.drawPlanes(author, 0, 1);
        if (hasMore)
            author->addParameter("Price", 7);
        std::map<double, Level*> levels;
        for (const ElementId id : author->paper->getElementTable().getIds(Level::s_GetARunTimeClass()))
            if (auto* level = author->paper->getElementAs<Level>(id))
                levels[level->getElevation()] = level;
        const auto [height, upper] = *levels.rbegin();
        ExtrusionElem* shaft = ExtrusionElem::create(
            author->paper,
            author->addSketch(author->addSketchPlane(levels.begin()->second), profile.getOutline(profile.height)), 0,
            height);
        const GeomRef end(shaft->getId(), shaft->getEndFaceId(1));
        LinearConstraint::create(author->paper, {Drawing::refTo(upper), end}, {0, 0, 1}, {0, 1, 0})
            ->setSegLocked(author->evaluator, 0, true);
    });
}

// ---- Changes -------------------------------------------------------------------------------------------------------

using Change = Story<State>::Change;

Change rollOffset(Dice* dice, const std::string& name) {
    const int end = dice->roll(2);
    const double offset = 0.5 * (dice->roll(7) - 3);
    return changeComponent<State>(
        name, AString::format("%s offset %g", end ? "top" : "base", offset).c_str(),
        [=](const State&, Column* column) {
            column->offsets[end] = offset;
            return true;
        },
        [=](Site& site, const State&) {
            return setNumber(site.get(name), end ? FAMILY_TOP_LEVEL_OFFSET_PARAM : FAMILY_BASE_LEVEL_OFFSET_PARAM,
                             offset);
        });
}

Change rollLean(Dice* dice, const std::string& name) {
    const XYZ way(dice->roll(7) - 3, dice->roll(7) - 3, 0);
    return changeComponent<State>(
        name, AString::format("top moved by (%g %g)", way.x, way.y).c_str(),
        [=](const State&, Column* column) {
            column->ends[1] += way;
            return isStructural(column->kind) && vecDist(column->ends[0], column->ends[1]) < 6;
        },
        [=](Site& site, const State& before) {
            auto* column = site.get<FamilyInstance>(name);
            const Column& former = before.components.at(name);
            if (!column->getCurveDriver())
                if (const Err err =
                        setNumber(column, SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven))
                    return err;
            return column->getCurveDriverForWrite()->setLineEnd(
                column, 1, former.ends[1] + way + XYZ(0, 0, before.levels[former.levels[1]] + former.offsets[1]));
        });
}

Change rollLevel(Dice* dice) {
    const int level = dice->roll(3);
    const double height = kLevels[level] + 0.5 * (dice->roll(7) - 3);
    return {AString::format("level %d to %g", level, height).c_str(),
            [=](State* state) {
                state->levels[level] = height;
                return true;
            },
            [=](Site& site, const State&) { return raiseLevel(site, level, height); }};
}

Trf getFrame(const State&, const Column&) { return {}; }

Change rollChange(Dice* dice, const std::string& name, const std::string& copy) {
    switch (dice->roll(12)) {
        case 0:
            return rollOffset(dice, name);
        case 1:
        case 2:
            return rollLean(dice, name);
        case 3:
        case 4:
            return rollLevel(dice);
        case 5:
            return rollKind<State>(dice, name, kNumKinds);
        case 6:
            return rollTypeSize<State>(dice, kNumKinds);
        case 7:
            return rollOwnHeight<State>(dice, name);
        case 8:
            return rollVersion<State>(dice, kNumKinds, drawKind);
        case 9:
            return rollRepetition<State>(dice, name, getFrame);
        default:
            return rollMotion<State>(dice, name, copy, getFrame);
    }
}

Story<State>::Piece makePiece(const std::string& name, const Column& column) {
    return {name,
            [=](Site& site) {
                auto* placed = asKindOf<FamilyInstance>(
                    Drawing(site.doc.get()).place(findKind(site, column.kind), column.ends[0]));
                site.note(name, placed);
                if (placed)
                    placed->setRefIds({site.ids["level " + std::to_string(column.levels[0])],
                                       site.ids["level " + std::to_string(column.levels[1])]});
            },
            [=](const State& state, Findings* expected) {
                for (const auto& [of, one] : state.components)
                    if (of.starts_with(name))
                        expected->solids[of] = expectSolids(state, one, getFrame,
                                                            [&](const Column& copy) { return copy.getCorners(state); });
            },
            {},
            areMembersApart<State>};
}

}  // namespace

Outcome tryColumns(int seed) {
    Dice dice(seed);
    Story<State> story;
    for (Profile& kind : story.start.kinds)
        kind = Profile::roll(&dice);
    Names names;
    for (int i = 0; i < 3; ++i) {
        names.push_back("column " + std::to_string(i));
        Column column;
        column.kind = dice.roll(kNumKinds);
        column.ownHeight = story.start.kinds[column.kind].height;
        column.ends[0] = column.ends[1] = XYZ(3.1 * dice.roll(9), 30 * i + 1.7 * dice.roll(9), 0);
        column.levels[1] = 1 + dice.roll(2);
        story.start.components[names[i]] = column;
        story.pieces.push_back(makePiece(names[i], column));
    }
    for (int i = 0; i < 12; ++i) {
        const std::string name = dice.pick(names);
        story.changes.push_back(rollChange(&dice, name, name + " copy " + std::to_string(i)));
    }
    story.begin = [start = story.start](Site& site) {
        drawLevels(site, start.levels);
        for (int i = 0; i < kNumKinds; ++i) {
            drawKind(site, i, start.kinds[i]);
            Drawing(site.doc.get()).load(site.pathOf(nameOfKind(i)));
        }
    };
    story.look = [](const Site& site) { return findComponents(site, "column"); };
    return tryOut(story, seed);
}
