// Planes at lengths, at fixed distances, in pairs, and evenly spaced.
#include "RandomFamily.h"

#include "TovelDB/Document/ElementTable.h"

#include <cmath>

namespace {

// A plane across the axis that was drawn by the new family itself.
template <class Condition>
RefPlane* findPlane(ADocument& doc, int axis, const Condition& isWanted) {
    for (const ElementId id : doc.getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
        if (auto* plane = doc.getElementAs<RefPlane>(id);
            std::fabs(plane->getNrmVec()[axis]) > 0.99 && isWanted(*plane))
            return plane;
    return nullptr;
}

}  // namespace

PlaneAt RandomFamily::notePlane(int axis, const Formula& at) {
    const std::string name = "xyz"[axis] + std::to_string(m_planes[axis].size());
    return m_planes[axis].emplace_back(PlaneAt{axis, at, name, getNextPiece()});
}

// Through the origin: either one that the new family already has, or another one.
void RandomFamily::addFirstPlane(int axis) {
    const PlaneAt plane = notePlane(axis, 0);
    const bool isExisting = dice.flip();
    const auto isFirst = [=](const RefPlane& plane) { return std::fabs(plane.getOrigin()[axis]) < 1e-6; };
    add({plane.name + " = 0" + (isExisting ? " (existing)" : ""), {}, [=](Sheet& sheet) {
             const RefPlane* first = isExisting ? findPlane(*sheet.paper, axis, isFirst) : nullptr;
             sheet.site.note(plane.name, first ? first : sheet.addPlane(axis, 0));
         }});
}

void RandomFamily::addPlane(int axis) {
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

void RandomFamily::addLabelledPlane(int axis) {
    const PlaneAt from = pickPlane(axis);
    const int size = pickParameter(Parameter::Length);
    const bool isReversed = dice.roll(4) == 0;
    const PlaneAt plane = notePlane(axis, dice.roll(4) ? from.at + valueOf(size) : from.at - valueOf(size));
    const double position = plane.at(drawn);
    add({plane.name + " = " + plane.at.getText() + (isReversed ? " (reversed)" : ""), {from.piece}, [=](Sheet& sheet) {
             sheet.site.note(plane.name, sheet.addPlane(axis, position));
             const GeomRef refs[] = {Drawing::refTo(sheet.get(from)), Drawing::refTo(sheet.get(plane))};
             sheet.label(sheet.measure(axis, {refs[isReversed], refs[!isReversed]}), size);
         }});
}

void RandomFamily::addLockedPlane(int axis) {
    const PlaneAt from = pickPlane(axis);
    const double distance = (dice.roll(4) ? 0.25 : -0.25) * (1 + dice.roll(3));
    const PlaneAt plane = notePlane(axis, from.at + distance);
    const double position = plane.at(drawn);
    add({plane.name + " = " + plane.at.getText() + " locked", {from.piece}, [=](Sheet& sheet) {
             sheet.site.note(plane.name, sheet.addPlane(axis, position));
             sheet.lock(axis, Drawing::refTo(sheet.get(from)), Drawing::refTo(sheet.get(plane)));
         }});
}

void RandomFamily::addPairOfPlanes(int axis) {
    const PlaneAt middle = pickPlane(axis);
    const int size = pickParameter(Parameter::Length);
    const std::array planes{notePlane(axis, middle.at - valueOf(size) / 2),
                            notePlane(axis, middle.at + valueOf(size) / 2)};
    const std::array positions{planes[0].at(drawn), planes[1].at(drawn)};
    add({planes[0].name + " and " + planes[1].name + " about " + middle.name + ", " + parameters[size].name + " apart",
         {middle.piece},
         [=](Sheet& sheet) {
             for (const int i : {0, 1})
                 sheet.site.note(planes[i].name, sheet.addPlane(axis, positions[i]));
             const GeomRef low = Drawing::refTo(sheet.get(planes[0])), high = Drawing::refTo(sheet.get(planes[1]));
             sheet.spaceEvenly(axis, {low, Drawing::refTo(sheet.get(middle)), high});
             sheet.label(sheet.measure(axis, {low, high}), size);
         }});
}

void RandomFamily::addEvenPlanes(int axis) {
    const auto ends = pickPlanes(axis);
    if (!ends)
        return;
    const auto [low, high] = *ends;
    const int number = 1 + dice.roll(3);
    std::vector<PlaneAt> planes;
    std::vector<double> positions;
    for (int i = 1; i <= number; ++i) {
        planes.push_back(notePlane(axis, low.at + (high.at - low.at) * i / (number + 1)));
        positions.push_back(planes.back().at(drawn));
    }
    add({planes[0].name + " and so on: " + std::to_string(number) + " evenly between " + low.name + " and " + high.name,
         {low.piece, high.piece},
         [=](Sheet& sheet) {
             Arr<GeomRef> refs{Drawing::refTo(sheet.get(low))};
             for (size_t i = 0; i < planes.size(); ++i) {
                 sheet.site.note(planes[i].name, sheet.addPlane(axis, positions[i]));
                 refs.push_back(Drawing::refTo(sheet.get(planes[i])));
             }
             refs.push_back(Drawing::refTo(sheet.get(high)));
             sheet.spaceEvenly(axis, refs);
         },
         [](const Values&) { return Shape(); },
         [=](const Values& values) { return high.at(values) - low.at(values) > 0.2; }});
}

// Keeps another plane in place. All others then move relative to it.
void RandomFamily::moveOrigin(int axis) {
    const PlaneAt plane = pickPlane(axis);
    const double position = plane.at(drawn);
    const auto definesOrigin = [](const RefPlane& plane) { return plane.definesOrigin(); };
    m_originPieces.insert(add({plane.name + " defines the origin", {plane.piece}, [=](Sheet& sheet) {
                                   if (RefPlane* former = findPlane(*sheet.paper, axis, definesOrigin))
                                       former->setDefinesOrigin(false);
                                   sheet.get(plane)->setDefinesOrigin(true);
                               }}));
    if (axis != 2)  // heights are measured from the level
        origin[axis] = position;
    for (PlaneAt& other : m_planes[axis])
        other.at = other.at - plane.at + position;
}
