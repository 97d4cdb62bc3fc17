// Rows and rings of forms and parts.
#include "RandomFamily.h"

#include "Replico/BaseArray.h"
#include "TovelDB/Document/FormParamIds.h"

#include <numbers>

// `step` leads from each member to the next. A number or distance of -1 is fixed.
void RandomFamily::repeat(const std::string& name, int number, ElementId property, int distance,
                          const std::function<Trf(const Values&)>& step) {
    if (m_repeatable.empty())
        return;
    const size_t which = dice.roll(static_cast<int>(m_repeatable.size()));
    // A copy, because the entry is erased below while `first` is still in use.
    const std::set<int> first = m_repeatable[which];
    const Formula count = number < 0 ? 3 : valueOf(number);
    Construction row;
    row.name = name + " " + count.getText() + " members, of";
    std::vector<std::function<ExpectedShape(const Values&)>> shapes;
    for (const int piece : first) {
        row.name += " " + nameOf(piece);
        row.needs.insert(piece);
        // Takes over what the members need as well, so that the row names everything it rests on.
        row.needs.insert(constructions[piece].needs.begin(), constructions[piece].needs.end());
        shapes.push_back(constructions[piece].expect);
    }
    // Step and count are fixed here at their drawn values, whereas `expect` works them out anew
    // for each state.
    row.draw = [=, step = step(drawn), count = static_cast<int>(count(drawn))](Sheet& sheet) {
        Arr<ElementId> member;
        for (const int piece : first)
            member.push_back(sheet.site.ids[nameOf(piece)]);
        BaseArray* array = BaseArray::create(sheet.paper, member, step, count);
        if (!array)
            return sheet.site.fail("no row");
        if (number >= 0)
            array->setCountParam(sheet.getParameter(number));
        if (distance >= 0)
            sheet.bind(array, property, distance);
    };
    row.expect = [=](const Values& values) {
        ExpectedShape shape;
        Trf way;
        // Starts at 1 because the first member is already expected by its own pieces. Four members
        // 3 apart add shapes at 3, 6 and 9.
        for (int i = 1; i < static_cast<int>(count(values)); ++i) {
            way = step(values) * way;
            for (const auto& getShape : shapes)
                shape.add(getShape(values), way);
        }
        return shape;
    };
    add(row);
    // The members are withdrawn from all three lists, so that later constructions don't pick them
    // as single pieces.
    m_repeatable.erase(m_repeatable.begin() + which);
    std::erase_if(m_boxes, [&](const Box& box) { return first.contains(box.piece); });
    std::erase_if(m_parts, [&](const Part& part) { return first.contains(part.piece); });
}

void RandomFamily::addRow() {
    // In one of three cases the distance has no parameter and is fixed at 3.
    const int axis = dice.roll(3), distance = dice.roll(3) ? pickParameter(Parameter::Length) : -1;
    const Formula length = distance < 0 ? 3 : valueOf(distance);
    repeat(std::string("row along ") + "xyz"[axis] + ", " + length.getText() + " apart,", dice.roll(3) ? Number : -1,
           ARRAY_DISTANCE, distance,
           [=](const Values& values) { return Trf::translation(length(values) * vecGetBasis(axis)); });
}

void RandomFamily::addRing() {
    // The turn is about the z axis through the origin, by a full circle divided by the number: 90
    // degrees for 4 members.
    repeat("ring", Number, ARRAY_ANGLE, Between, [](const Values& values) {
        Trf turn;
        turn.setToRotationAtPoint({}, {0, 0, 1}, 2 * std::numbers::pi / values[Number]);
        return turn;
    });
}
