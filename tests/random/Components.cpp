/*
 * Carries out the steps that trials of different components share: drawing levels, changing a
 * named component or one of its numbers, and collecting solids. Components are found by name
 * through the site's ids, and copies are listed after their original. Plain geometry at the end
 * decides whether lines keep apart in plan.
 */
#include "Components.h"

#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/StyleSettings.h"

#include <algorithm>

void drawLevels(Site& site, const std::vector<double>& heights) {
    site.change([&] {
        initStyleSettings(site.doc.get(), UnitSystem::Metric);
        for (size_t i = 0; i < heights.size(); ++i)
            site.note("level " + std::to_string(i), Drawing(site.doc.get()).addLevel(heights[i]));
    });
}

Err raiseLevel(const Site& site, int level, double height) {
    site.get<Level>("level " + std::to_string(level))->setElevation_(height);
    return Err_Success;
}

std::vector<ElementId> listRepeated(const Site& site, const std::string& name) {
    std::vector<ElementId> ids = listCopies(site, name);
    ids.insert(ids.begin(), site.ids.at(name));
    return ids;
}

Findings findComponents(const Site& site, const std::string& beginning) {
    Findings found;
    for (const auto& [name, id] : site.ids) {
        // A beginning also matches longer names: "column 1" finds "column 1 copy 3" and "column
        // 10" too. Names whose element is gone are passed over.
        if (!name.starts_with(beginning) || !site.doc->getElement(id))
            continue;
        for (const ElementId one : listRepeated(site, name))
            for (const Corners& solid : findSolids(site.doc->getElement(one)))
                found.solids[name].push_back(solid);
    }
    return found;
}

Err edit(const Site& site, const std::string& name, const std::function<Err()>& work) {
    const Element* component = site.get(name);
    return component ? site.changeInGroup(component->getGroupId(), work) : Err_Success;  // not drawn in this trial
}

Err setNumber(Element* element, ElementId param, double value) {
    // The value that is there now decides the kind. An integer loses its fraction, so 2.9 becomes
    // 2, and a parameter without a value is set as a double.
    const Owner<ParameterValue> former = element->getParameterValue(param);
    if (former && former->isInteger()) {
        const IntegerParameterValue number(static_cast<int>(value));
        return element->setParameterValue(param, &number);
    }
    const DoubleParameterValue number(value);
    return element->setParameterValue(param, &number);
}

Err setNamedValue(const Site& site, Element* typeOrComponent, const char* param, double value) {
    const auto* type = asKindOf<ElementType>(typeOrComponent);
    if (!type)
        type = site.doc->getElementAs<ElementType>(typeOrComponent->getTypeId());
    // The parameter is looked up in the type, but the value goes to the element that was passed
    // in, be it a type or a component.
    return setNumber(typeOrComponent, Drawing(site.doc.get()).findParameter(type, param), value);
}

Err changeType(Element* component, const ElementType* type) { return Drawing::changeType(component, type->getId()); }

static double findDistance(const XYZ& point, const XYZ& from, const XYZ& to) {
    const XYZ way = to - from;
    // length is the squared length. For (5, 3) and a segment from (0, 0) to (2, 0), part is 10 / 4
    // = 2.5; clamped to 1 it gives the end (2, 0) and a distance of 4.24. A segment without length
    // counts as its first point.
    const double length = vecDot(way, way), part = length > 0 ? vecDot(point - from, way) / length : 0;
    return vecDist(point, from + std::clamp(part, 0.0, 1.0) * way);
}

bool areLinesApart(const std::vector<std::pair<XYZ, XYZ>>& lines) {
    constexpr double kDistance = 4;  // sections and offsets are smaller
    const auto inPlan = [](const XYZ& point) { return XYZ(point.x, point.y, 0); };
    for (size_t i = 0; i < lines.size(); ++i)
        for (size_t k = 0; k < i; ++k) {
            const XYZ a = inPlan(lines[i].first), b = inPlan(lines[i].second), c = inPlan(lines[k].first),
                      d = inPlan(lines[k].second);
            const auto side = [](const XYZ& from, const XYZ& to, const XYZ& point) {
                return vecCross(to - from, point - from).z;
            };
            // Each line must have the other's ends strictly on both sides. Lines that merely touch
            // give a zero here, but their distance of 0 rules them out below.
            const bool areCrossing = side(a, b, c) * side(a, b, d) < 0 && side(c, d, a) * side(c, d, b) < 0;
            const double distance =
                std::min({findDistance(a, c, d), findDistance(b, c, d), findDistance(c, a, b), findDistance(d, a, b)});
            if (areCrossing || distance < kDistance)
                return false;
        }
    return true;
}
