#include "RandomFamily.h"

#include "NestedParts.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Views/StyleSettings.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double kDegree = std::numbers::pi / 180;

Owner<ParamDef> makeDefinition(Parameter::Kind kind) {
    switch (kind) {
        case Parameter::Length:
            return Owner<ParamDef>(new ParamDefValue);
        case Parameter::Angle:
            return Owner<ParamDef>(new ParamDefValue(ElementId(), UnitType::Angle));
        case Parameter::Number:
            return Owner<ParamDef>(new ParamDefInt);
        default:
            return Owner<ParamDef>(new ParamDefYesNo);
    }
}

}  // namespace

void Shape::add(const Shape& other, const Trf& place) {
    for (const Corners& solid : other.solids)
        solids.push_back(moved(solid, place));
    for (const Outlet& outlet : other.outlets)
        outlets.push_back({place.mapPoint(outlet.at), place.mapVector(outlet.facing)});
}

ParamStorage Parameter::store(double value) const {
    return kind == Length  ? ParamStorage(value)
           : kind == Angle ? ParamStorage(value * kDegree)
                           : ParamStorage(static_cast<int>(std::lround(value)));
}

// ---- Drawing --------------------------------------------------------------------------------------------------------
ElementType* Sheet::findPart(const std::string& name) {
    if (!findType(name.c_str(), name.c_str())) {
        drawNestedPart(site, name);
        site.expect(load(site.pathOf(name)), "load");
    }
    return findType(name.c_str(), name.c_str());
}
LinearConstraint* Sheet::measure(int axis, const Arr<GeomRef>& refs) {
    auto* dimension = LinearConstraint::create(paper, refs, vecGetBasis(axis), vecGetBasis((axis + 1) % 3));
    if (!dimension)
        site.fail("no dimension");
    return dimension;
}
void Sheet::lock(int axis, const GeomRef& first, const GeomRef& second) {
    if (LinearConstraint* dimension = measure(axis, {first, second}))
        dimension->setSegLocked(evaluator, 0, true);
}
void Sheet::label(LinearConstraint* dimension, int parameter) {
    if (dimension)
        site.expect(dimension->setSegParamId(evaluator, 0, getParameter(parameter)), "setSegParamId");
}
void Sheet::spaceEvenly(int axis, const Arr<GeomRef>& refs) {
    if (LinearConstraint* dimension = measure(axis, refs))
        dimension->setSegsEqual(true);
}
void Sheet::bind(Element* element, ElementId property, int parameter) {
    site.expect(PEP::bindProp(element, property, getParameter(parameter)), "bindProp");
}

// ---- Rolling --------------------------------------------------------------------------------------------------------
RandomFamily::RandomFamily(int seed) : dice(seed) {
    rollParameters();
    for (const int axis : {0, 1, 2})
        addFirstPlane(axis);
    for (const int axis : {0, 1, 2}) {
        addLabelledPlane(axis);
        addPlane(axis);
        addPlane(axis);
    }
    for (const int axis : {0, 1, 2})
        if (dice.roll(4) == 0)
            moveOrigin(axis);
    static constexpr void (RandomFamily::*kConstructions[])() = {
        &RandomFamily::addBox,  &RandomFamily::addBlend,      &RandomFamily::addSweep, &RandomFamily::addOutlet,
        &RandomFamily::addLeaf, &RandomFamily::addPartOnLeaf, &RandomFamily::addSlat,  &RandomFamily::addPart,
        &RandomFamily::addRow,  &RandomFamily::addRing,
    };
    for (int i = 0; i < 6; ++i)
        (this->*dice.pick(kConstructions))();
}

void RandomFamily::rollParameters() {
    constexpr double kAngles[] = {0, 30, 90, 60, 45, 120, 180, -30}, kSmallAngles[] = {20, 30, 90, 60, 45, 0};
    const auto add = [&](const char* name, Parameter::Kind kind, double value) {
        parameters.push_back({name, kind, value, dice.roll(3) == 0});
    };
    const auto compute = [&](const char* name, Parameter::Kind kind, const Formula& formula, std::set<int> sources) {
        const bool isOfInstance =
            std::ranges::any_of(sources, [&](int source) { return parameters[source].isOfInstance; });
        parameters.push_back({name, kind, 0, isOfInstance, formula});
    };
    for (const char* name : {"A", "B", "C", "D"})
        add(name, Parameter::Length, 2 + 0.5 * dice.roll(5));
    add("Tilt", Parameter::Angle, dice.pick(kAngles));
    add("Swing", Parameter::Angle, dice.pick(kSmallAngles));
    add("Number", Parameter::Number, 2 + dice.roll(3));
    add("Shown", Parameter::Switch, 1);
    const int a = dice.roll(4), b = dice.roll(4);
    const Formula sums[] = {valueOf(a) + valueOf(b), valueOf(a) / 2 + Formula::feet(1), valueOf(a) * 1.5};
    compute("Sum", Parameter::Length, dice.pick(sums), {a, b});
    compute("Between", Parameter::Angle, Formula("360°", [](const Values&) { return 360; }) / valueOf(Number),
            {Number});
    compute("Step", Parameter::Length, valueOf(0) / (valueOf(Number) - 1), {0, Number});
    for (Parameter& parameter : parameters)
        drawn.all.push_back(parameter.drawn);
    calculate(&drawn);
}

void RandomFamily::calculate(Values* values) const {
    for (size_t i = 0; i < parameters.size(); ++i)
        if (parameters[i].formula)
            values->all[i] = (*parameters[i].formula)(*values);
}

std::map<int, double> RandomFamily::rollValues() {
    constexpr double kFactors[] = {1 / 3.0, 0.5, 0.8, 1, 1.5, 2, 3}, kAngles[] = {0, 30, 90, 120, 180, -30, 45, 270, 5};
    std::map<int, double> values;
    for (size_t i = 0; i < parameters.size(); ++i) {
        const Parameter& parameter = parameters[i];
        if (parameter.formula || dice.roll(3))
            continue;
        values[static_cast<int>(i)] = parameter.kind == Parameter::Length   ? parameter.drawn * dice.pick(kFactors)
                                      : parameter.kind == Parameter::Angle  ? dice.pick(kAngles)
                                      : parameter.kind == Parameter::Number ? 2 + dice.roll(5)
                                                                            : dice.roll(2);
    }
    return values;
}

kvo::Map<ElementId, ParamStorage> RandomFamily::store(const Sheet& sheet, const std::map<int, double>& values) const {
    kvo::Map<ElementId, ParamStorage> stored;
    for (const auto& [parameter, value] : values)
        stored[sheet.getParameter(parameter)] = parameters[parameter].store(value);
    return stored;
}

Formula RandomFamily::valueOf(int parameter) const {
    return Formula(parameters[parameter].name, [=](const Values& values) { return values[parameter]; });
}

int RandomFamily::pickParameter(Parameter::Kind kind, bool mayBeComputed) {
    std::vector<int> fitting;
    for (size_t i = 0; i < parameters.size(); ++i)
        if (parameters[i].kind == kind && (mayBeComputed || !parameters[i].formula))
            fitting.push_back(static_cast<int>(i));
    return dice.pick(fitting);
}

std::optional<std::array<PlaneAt, 2>> RandomFamily::pickPlanes(int axis, double minDistance) {
    for (int i = 0; i < 30; ++i)
        if (const std::array planes{pickPlane(axis), pickPlane(axis)};
            planes[1].at(drawn) - planes[0].at(drawn) > minDistance)
            return planes;
    return {};
}

bool RandomFamily::isAlone(const PlaneAt& plane) const {
    return std::ranges::none_of(m_planes[plane.axis], [&](const PlaneAt& other) {
        return other.name != plane.name && std::fabs(other.at(drawn) - plane.at(drawn)) < 0.2;
    });
}

int RandomFamily::add(Construction construction) {
    construction.needs.insert(m_originPieces.begin(), m_originPieces.end());
    constructions.push_back(std::move(construction));
    return getNextPiece() - 1;
}

void RandomFamily::begin(Site& site) const {
    initStyleSettings(site.doc.get(), UnitSystem::Metric);
    DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(site.doc.get(), AString(), OST_MechanicalEquipment);
    Sheet sheet(site);
    FamilyBase* family = site.doc->getOwnerFamilyBase();
    for (size_t i = 0; i < parameters.size(); ++i) {
        const Parameter& parameter = parameters[i];
        const ElementId id = sheet.addParameter(parameter.name.c_str(), makeDefinition(parameter.kind),
                                                parameter.store(drawn[static_cast<int>(i)]));
        if (!id.isValid())
            site.fail("no parameter " + parameter.name);
        sheet.noteParameter(static_cast<int>(i), id);
    }
    for (size_t i = parameters.size(); i-- > 0;)  // computed ones first
        if (parameters[i].isOfInstance)
            site.expect(family->setInstanceParam(sheet.getParameter(static_cast<int>(i)), true), "setInstanceParam");
    for (size_t i = 0; i < parameters.size(); ++i)
        if (parameters[i].formula)
            site.expect(
                family->setFormula(sheet.getParameter(static_cast<int>(i)), parameters[i].formula->getText().c_str()),
                "setFormula");
}
