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

bool isStructural(int kind) { return kind < kNumKinds / 2; }

struct State;

// What a column should look like in the building. In ends, offsets and levels, index 0 is the base
// and 1 the top; levels holds indices into State::levels. An upright column has both ends at the
// same point.
struct Column : Repeated {
    int kind = 0;
    double ownHeight = 0;  // of its section
    XYZ ends[2];           // in plan
    double offsets[2] = {};
    int levels[2] = {0, 1};
    Trf section;  // the direction of its section in plan

    bool canBecome(int other) const { return isStructural(kind) == isStructural(other); }
    Corners getCorners(const State& state) const;
    bool transform(const Motion& motion) {
        const Trf way = motion.getTransform();
        for (XYZ& end : ends)
            end = way.mapPoint(end);
        section = way * section;
        // The motion's shift is already in the ends. Left in the section too, it would be added a
        // second time in getCorners.
        section.setOrigin({0, 0, 0});
        return true;
    }
    bool isLeaning() const { return vecDist(ends[0], ends[1]) > 1e-6; }
};

struct State {
    std::vector<double> levels{0, 10, 20};
    Profile kinds[kNumKinds];
    std::map<std::string, Column> components;
};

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
        // In a leaning column beside is square to the axis, so it rises or falls. Sliding it along
        // the axis until its z is 0 gives the level cut. With a top 3 aside and 10 up, a point 1
        // from the axis on that side ends up about 1.04 away. along.z must not be zero, and the
        // rolled heights see to that: the highest base is 1.5 + 1.5 = 3, the lowest top 8.5 - 1.5
        // = 7.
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
        // The map sorts the levels by height, so its first is the base and its last the top of the
        // shaft.
        std::map<double, Level*> levels;
        for (const ElementId id : author->paper->getElementTable().getIds(Level::s_GetARunTimeClass()))
            if (auto* level = author->paper->getElementAs<Level>(id))
                levels[level->getElevation()] = level;
        const auto [height, upper] = *levels.rbegin();
        ExtrusionElem* shaft = ExtrusionElem::create(
            author->paper,
            author->addSketch(author->addSketchPlane(levels.begin()->second), profile.getOutline(profile.height)), 0,
            height);
        // The lock ties the end face to the upper level. Without it the shaft would keep the
        // length drawn here when a column gets other levels or offsets.
        const GeomRef end(shaft->getId(), shaft->getEndFaceId(1));
        LinearConstraint::create(author->paper, {Drawing::refTo(upper), end}, {0, 0, 1}, {0, 1, 0})
            ->setSegLocked(author->evaluator, 0, true);
    });
}

// ---- Changes -------------------------------------------------------------------------------------------------------

using Change = RandomStory<State>::Change;

Change rollOffset(Dice* dice, const std::string& name) {
    const int end = dice->roll(2);
    // From -1.5 to 1.5 in steps of 0.5. It replaces the former offset instead of adding to it.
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
            // The top stays less than 6 from the base in plan. From upright, (3 3) gives 4.24 and
            // passes; the same again gives 8.49, and the change is left out.
            return isStructural(column->kind) && vecDist(column->ends[0], column->ends[1]) < 6;
        },
        [=](Site& site, const State& before) {
            auto* column = site.get<FamilyInstance>(name);
            const Column& former = before.components.at(name);
            // An upright column may have no curve driver yet. Making it driven by its end points
            // has to come before an end can be set.
            if (!column->getCurveDriver())
                if (const Err err =
                        setNumber(column, SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven))
                    return err;
            // The state before this change doesn't contain way, so it is added here as well. The
            // height is put together from the level and the offset of the top.
            return column->getCurveDriverForWrite()->setLineEnd(
                column, 1, former.ends[1] + way + XYZ(0, 0, before.levels[former.levels[1]] + former.offsets[1]));
        });
}

Change rollChange(Dice* dice, const std::string& name, const std::string& copy) {
    switch (dice->roll(12)) {
        case 0:
            return rollOffset(dice, name);
        case 1:
        case 2:
            return rollLean(dice, name);
        case 3:
        case 4:
            return rollLevel<State>(dice, 3);
        case 5:
            return rollKind<State>(dice, name, kNumKinds);
        case 6:
            return rollTypeSize<State>(dice, kNumKinds);
        case 7:
            return rollOwnHeight<State>(dice, name);
        case 8:
            return rollVersion<State>(dice, kNumKinds, drawKind);
        case 9:
            return rollRepetition<State>(dice, name, kNoFace);
        default:
            return rollMotion<State>(dice, name, copy, kNoFace);
    }
}

Column rollColumn(Dice* dice, const State& state, int row) {
    Column column;
    column.kind = dice->roll(kNumKinds);
    column.ownHeight = state.kinds[column.kind].height;
    // Both ends are the same, so columns start upright. Within a row y varies by up to 13.6, which
    // leaves at least 16.4 between rows that are 30 apart.
    column.ends[0] = column.ends[1] = XYZ(3.1 * dice->roll(9), 30 * row + 1.7 * dice->roll(9), 0);
    column.levels[1] = 1 + dice->roll(2);
    return column;
}

// Only the levels are set after placing, because rollColumn leaves the offsets at zero and the
// column upright.
Element* draw(Site& site, const Column& column) {
    auto* placed = asKindOf<FamilyInstance>(Drawing(site.doc.get()).place(findKind(site, column.kind), column.ends[0]));
    const auto level = [&](int end) { return site.ids["level " + std::to_string(column.levels[end])]; };
    if (placed)
        placed->setRefIds({level(0), level(1)});
    return placed;
}

}  // namespace

// The choices are rolled with dice made from the seed, so that a trial can be repeated by its
// seed.
TrialOutcome tryColumns(int seed) {
    Dice dice(seed);
    return tryOut(tellOfMembers<State>(&dice, "column", rollColumn, draw, rollChange, drawKind), seed);
}
