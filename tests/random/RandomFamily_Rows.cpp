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
    const int first = dice.pick(std::vector<int>(m_repeatable.begin(), m_repeatable.end()));
    const Formula count = number < 0 ? 3 : valueOf(number);
    Construction row;
    row.name = name + " of piece " + std::to_string(first) + ", " + count.getText() + " members";
    row.needs = constructions[first].needs;
    row.needs.insert(first);
    row.draw = [=, step = step(drawn), count = static_cast<int>(count(drawn))](Sheet& sheet) {
        const Element* member = sheet.site.get(nameOf(first));
        BaseArray* array = member ? BaseArray::create(sheet.paper, {member->getId()}, step, count) : nullptr;
        if (!array)
            return sheet.site.fail("no row");
        if (number >= 0)
            array->setCountParam(sheet.getParameter(number));
        if (distance >= 0)
            sheet.bind(array, property, distance);
    };
    row.expect = [=, expect = constructions[first].expect](const Values& values) {
        Shape shape;
        Trf way;
        for (int i = 1; i < static_cast<int>(count(values)); ++i) {
            way = step(values) * way;
            shape.add(expect(values), way);
        }
        return shape;
    };
    add(row);
    m_repeatable.erase(first);
    std::erase_if(m_boxes, [&](const Box& box) { return box.piece == first; });
    std::erase_if(m_parts, [&](const Part& part) { return part.piece == first; });
}

void RandomFamily::addRow() {
    const int axis = dice.roll(3), distance = dice.roll(3) ? pickParameter(Parameter::Length) : -1;
    const Formula length = distance < 0 ? 3 : valueOf(distance);
    repeat(std::string("row along ") + "xyz"[axis] + ", " + length.getText() + " apart,", dice.roll(3) ? Number : -1,
           ARRAY_DISTANCE, distance,
           [=](const Values& values) { return Trf::translation(length(values) * vecGetBasis(axis)); });
}

void RandomFamily::addRing() {
    repeat("ring", Number, ARRAY_ANGLE, Between, [](const Values& values) {
        Trf turn;
        turn.setToRotationAtPoint({}, {0, 0, 1}, 2 * std::numbers::pi / values[Number]);
        return turn;
    });
}
