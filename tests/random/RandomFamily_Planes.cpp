// Planes at lengths, at fixed distances, in pairs, and evenly spaced.
#include "RandomFamily.h"

#include "TovelDB/Document/ElementTable.h"

#include <cmath>

namespace {

// Gives the first match in the order of the table's ids, so a condition should fit one plane only.
// Returns null if none fits.
template <class Condition>
RefPlane* findPlane(const ADocument& doc, const Condition& isWanted) {
    for (const ElementId id : doc.getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
        if (auto* plane = doc.getElementAs<RefPlane>(id); isWanted(*plane))
            return plane;
    return nullptr;
}
// Takes either direction of the normal. For a normal of length 1, 0.99 allows a tilt of about 8
// degrees.
bool isAcross(const RefPlane& plane, int axis) { return std::fabs(plane.getNrmVec()[axis]) > 0.99; }

}  // namespace

// Looks the plane up by name in whichever document is passed, and gives null if no plane there has
// that name.
RefPlane* PlaneAt::find(const ADocument& doc) const {
    return findPlane(doc, [&](const RefPlane& plane) { return plane.getName() == name.c_str(); });
}

// Shifts the first plane by 1 in a copy of the values and checks that this one follows by the full
// 1, less rounding. A plane halfway between one that follows and one that doesn't moves by 0.5 and
// doesn't count.
bool PlaneAt::isTiedToFirst(const Values& values) const {
    Values moved = values;
    moved.first[axis] += 1;
    return at(moved) - at(values) > 0.999;
}

void PlaneAt::makeOrigin(const ADocument& doc) const {
    const auto definesOrigin = [&](const RefPlane& plane) { return isAcross(plane, axis) && plane.definesOrigin(); };
    // Cleared before the new one is set, so that it also works if both are the same plane.
    if (RefPlane* former = findPlane(doc, definesOrigin))
        former->setDefinesOrigin(false);
    // The plane must already be drawn, since the result of the search isn't checked here.
    find(doc)->setDefinesOrigin(true);
}

// Names count up along each axis: x0, x1, and so on, so the number is also the index in
// `m_planes`. Call this before `add`, as the plane takes the number of the piece that comes next.
// The result is a copy, which stays valid when the vector grows.
PlaneAt RandomFamily::notePlane(int axis, const Formula& at) {
    const std::string name = "xyz"[axis] + std::to_string(m_planes[axis].size());
    return m_planes[axis].emplace_back(PlaneAt{axis, at, name, getNextPiece()});
}

// Through the origin: either one that the new family already has, or another one.
void RandomFamily::addFirstPlane(int axis) {
    // The text says 0, but the value follows `first`, so the formulas built on this plane move
    // with it.
    const PlaneAt plane = notePlane(axis, Formula("0", [=](const Values& values) { return values.first[axis]; }));
    const bool isExisting = dice.flip();
    const auto isAtZero = [=](const RefPlane& plane) {
        return isAcross(plane, axis) && std::fabs(plane.getOrigin()[axis]) < 1e-6;
    };
    add({plane.name + " = 0" + (isExisting ? " (existing)" : ""), {}, [=](Sheet& sheet) {
             RefPlane* first = isExisting ? findPlane(*sheet.paper, isAtZero) : nullptr;
             // Without a plane at zero across this axis, a new one is drawn after all.
             if (!first)
                 return sheet.addPlane(plane, 0);
             // Renamed because `PlaneAt::find` searches by name.
             first->setDatumName(plane.name.c_str());
             sheet.site.note(plane.name, first);
         }});
}

void RandomFamily::addPlane(int axis) {
    // Out of six rolls, two give a labelled plane, one a locked one, one a pair, and two evenly
    // spaced ones.
    switch (dice.roll(6)) {
        case 0:
        case 1:
            return addLabelledPlane(axis);
        case 2:
            return addLockedPlane(axis);
        case 3:
            return addPairOfPlanes(axis);
        default:
            return addEvenPlanes(axis);
    }
}

void RandomFamily::addLabelledPlane(int axis, PlaneAt from) {
    const int size = pickParameter(Parameter::Length);
    // Reversal only swaps the ends of the dimension. The side on which the plane lies depends on
    // `isAhead`, which is true three times out of four.
    const bool isReversed = dice.roll(4) == 0;
    const bool isAhead = dice.roll(4);
    const PlaneAt plane = notePlane(axis, isAhead ? from.at + valueOf(size) : from.at - valueOf(size));
    // Worked out now, because the function below runs later and `moveOrigin` may have changed
    // `drawn` by then.
    const double position = plane.at(drawn);
    // The sign tells how the parameter reacts to a drag. With a size of 2 behind `from`, moving
    // the plane by -0.5 makes it 2.5, as -1 * -0.5 is added.
    m_spans[axis].push_back({indexOf(from), indexOf(plane), size, isAhead ? 1.0 : -1.0});
    add({plane.name + " = " + plane.at.getText() + (isReversed ? " (reversed)" : ""), {from.piece}, [=](Sheet& sheet) {
             sheet.addPlane(plane, position);
             const GeomRef refs[] = {Drawing::refTo(sheet.get(from)), Drawing::refTo(sheet.get(plane))};
             sheet.label(sheet.measure(axis, {refs[isReversed], refs[!isReversed]}), size);
         }});
}

void RandomFamily::addLockedPlane(int axis) {
    const PlaneAt from = pickPlane(axis);
    // One of 0.25, 0.5 and 0.75, and negative once in four times.
    const double distance = (dice.roll(4) ? 0.25 : -0.25) * (1 + dice.roll(3));
    const PlaneAt plane = notePlane(axis, from.at + distance);
    const double position = plane.at(drawn);
    // Names no parameter, since the lock fixes the distance.
    m_spans[axis].push_back({indexOf(from), indexOf(plane)});
    add({plane.name + " = " + plane.at.getText() + " locked", {from.piece}, [=](Sheet& sheet) {
             sheet.addPlane(plane, position);
             sheet.lock(axis, Drawing::refTo(sheet.get(from)), Drawing::refTo(sheet.get(plane)));
         }});
}

void RandomFamily::addPairOfPlanes(int axis) {
    const PlaneAt middle = pickPlane(axis);
    const int size = pickParameter(Parameter::Length);
    // Both planes belong to the same piece, as nothing is added between the two calls. Around a
    // middle at 1 with a size of 3, they are at -0.5 and 2.5.
    const std::array planes{notePlane(axis, middle.at - valueOf(size) / 2),
                            notePlane(axis, middle.at + valueOf(size) / 2)};
    const std::array positions{planes[0].at(drawn), planes[1].at(drawn)};
    m_evens[axis].push_back({{indexOf(middle), indexOf(planes[0]), indexOf(planes[1])}, size});
    add({planes[0].name + " and " + planes[1].name + " about " + middle.name + ", " + parameters[size].name + " apart",
         {middle.piece},
         [=](Sheet& sheet) {
             // Both must exist before the references to them are taken.
             for (const int i : {0, 1})
                 sheet.addPlane(planes[i], positions[i]);
             const GeomRef low = Drawing::refTo(sheet.get(planes[0])), high = Drawing::refTo(sheet.get(planes[1]));
             // Equal spacing puts the middle plane halfway, so one label across the whole pair is
             // enough to place both.
             sheet.spaceEvenly(axis, {low, Drawing::refTo(sheet.get(middle)), high});
             sheet.label(sheet.measure(axis, {low, high}), size);
         }});
}

void RandomFamily::addEvenPlanes(int axis) {
    const auto ends = pickPlanes(axis);
    // Leaves before any plane is noted, so that no name or index is used up for a piece that isn't
    // added.
    if (!ends)
        return;
    const auto [low, high] = *ends;
    const int number = 1 + dice.roll(3);
    std::vector<PlaneAt> planes;
    std::vector<double> positions;
    Even even{{indexOf(low), indexOf(high)}};
    for (int i = 1; i <= number; ++i) {
        // Multiplies before it divides, so no fraction is cut off to an integer. Three planes
        // between 0 and 2 come to 0.5, 1 and 1.5.
        planes.push_back(notePlane(axis, low.at + (high.at - low.at) * i / (number + 1)));
        positions.push_back(planes.back().at(drawn));
        even.planes.insert(indexOf(planes.back()));
    }
    m_evens[axis].push_back(even);
    // The planes add no shape of their own. The last condition holds only while `high` is more
    // than 0.2 beyond `low`, so ends that meet or change places don't pass.
    add({planes[0].name + " and so on: " + std::to_string(number) + " evenly between " + low.name + " and " + high.name,
         {low.piece, high.piece},
         [=](Sheet& sheet) {
             // References are collected from low to high, in the order in which the planes follow
             // each other.
             Arr<GeomRef> refs{Drawing::refTo(sheet.get(low))};
             for (size_t i = 0; i < planes.size(); ++i) {
                 sheet.addPlane(planes[i], positions[i]);
                 refs.push_back(Drawing::refTo(sheet.get(planes[i])));
             }
             refs.push_back(Drawing::refTo(sheet.get(high)));
             sheet.spaceEvenly(axis, refs);
         },
         [](const Values&) { return ExpectedShape(); },
         [=](const Values& values) { return high.at(values) - low.at(values) > 0.2; }});
}

// Moves only when a new version of the family is loaded in which it was moved.
void RandomFamily::addFreePlane(int axis) {
    // From 0.25 to 3.75 in steps of 0.5.
    const double position = 0.25 + 0.5 * dice.roll(8);
    // The text shows only the fixed position, while the value also adds what `follow` in
    // `addDraggablePlanes` has put into `wayOfFree`.
    PlaneAt plane = notePlane(axis, Formula(Formula(position).getText(),
                                            [=](const Values& values) { return position + values.wayOfFree[axis]; }));
    // Set on the stored plane, because `plane` is a copy and `addDraggablePlanes` reads
    // `m_planes`.
    m_planes[axis].back().isFree = true;
    add({plane.name + " = " + plane.at.getText() + " (free)", {}, [=](Sheet& sheet) {
             sheet.addPlane(plane, position);
         }});
}

// Keeps another plane in place. All others then move relative to it.
void RandomFamily::moveOrigin(int axis) {
    const int index = dice.roll(static_cast<int>(m_planes[axis].size()));
    const PlaneAt plane = m_planes[axis][index];
    // Needs the piece of the plane, because `makeOrigin` has to find it in the document.
    m_originPieces.insert(add(
        {plane.name + " defines the origin", {plane.piece}, [=](Sheet& sheet) { plane.makeOrigin(*sheet.paper); }}));
    setOrigin(axis, index, &drawn);
}

// Keeps the index along with the position, so that a drag can tell whether the origin is carried
// along.
void RandomFamily::setOrigin(int axis, int plane, Values* values) const {
    values->origin[axis] = m_planes[axis][plane].at(*values);
    values->originPlanes[axis] = plane;
}

// The parameters that label a plane change when it is dragged. Everything that it is connected with in other ways moves
// with it. Leaves out planes for which this would have several solutions.
void RandomFamily::addDraggablePlanes(int axis) {
    for (const PlaneAt& plane : m_planes[axis]) {
        const int dragged = indexOf(plane);
        std::vector<Span> changed;
        std::vector<std::set<int>> rigid;
        // Labelled spans that end at the dragged plane give way, and all others hold their ends
        // together. If x1 is labelled from x0 and x2 is locked to x1, dragging x1 changes the
        // label and takes x2 along.
        for (const Span& span : m_spans[axis])
            if (span.parameter >= 0 && (span.from == dragged || span.to == dragged))
                changed.push_back(span);
            else
                rigid.push_back({span.from, span.to});
        for (const Even& even : m_evens[axis])
            rigid.push_back(even.planes);
        std::set<int> body{dragged};
        // Repeats until the body stops growing, since a set that was passed over may touch a plane
        // that joined later.
        for (size_t size = 0; size != body.size();) {
            size = body.size();
            for (const std::set<int>& planes : rigid)
                if (std::ranges::any_of(planes, [&](int index) { return body.contains(index); }))
                    body.insert(planes.begin(), planes.end());
        }
        // A label can absorb the drag only if its parameter has no formula, exactly one of its
        // ends moves, and nothing else on this axis depends on that parameter, directly or through
        // a formula. The count of 1 is the span itself.
        const auto isClear = [&](const Span& span) {
            const auto isAffected = [&](int parameter) {
                return parameter == span.parameter ||
                       (parameter >= 0 && parameters[parameter].formula &&
                        parameters[parameter].formula->getParameters().contains(span.parameter));
            };
            return !parameters[span.parameter].formula && body.contains(span.from) != body.contains(span.to) &&
                   std::ranges::count_if(m_spans[axis],
                                         [&](const Span& other) { return isAffected(other.parameter); }) == 1 &&
                   std::ranges::none_of(m_evens[axis], [&](const Even& even) { return isAffected(even.parameter); });
        };
        const auto isOfDragged = [&](const Even& even) { return even.planes.contains(dragged); };
        // A plane without labels passes the first test, as `changed` is empty, and then simply
        // moves with its body.
        if (!std::ranges::all_of(changed, isClear) || std::ranges::any_of(m_evens[axis], isOfDragged))
            continue;
        const bool isFree = std::ranges::any_of(body, [&](int index) { return m_planes[axis][index].isFree; });
        // Copies the body and the changed spans but reads `m_planes` through `this`, so the family
        // must outlive it. When it returns false, `values` may already be partly changed.
        const auto follow = [=, this](const XYZ& way, const std::set<int>& pieces, bool isCurrent, Values* values) {
            if (body.contains(values->originPlanes[axis]))
                values->origin[axis] += way[axis];
            if (isFree)
                values->wayOfFree[axis] += way[axis];
            return std::ranges::all_of(changed, [&](const Span& span) {
                double& value = values->all[span.parameter];
                // Dragging the far end of a span ahead by 0.5 turns 2 into 2.5, and dragging its
                // near end turns 2 into 1.5. Labels whose piece isn't among `pieces` are left
                // alone.
                if (isCurrent && pieces.contains(m_planes[axis][span.to].piece))
                    value += (dragged == span.to ? 1 : -1) * span.sign * way[axis];
                return value > 0.2;
            });
        };
        draggables.push_back({plane.name, plane.piece, {axis}, follow});
    }
}
