// The parameters of a random family: values that can be set, and others with formulas and a table of sizes.
#include "NestedParts.h"

#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilySizeTableManager.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Views/StyleSettings.h"

#include <cmath>
#include <fstream>
#include <numbers>

namespace {

constexpr double kDegree = std::numbers::pi / 180;

constexpr double kThicknesses[] = {0.5, 1, 0.75};  // in the table, for a Number from 2 on

void importSizeTable(Site& site) {
    {
        // The block closes the stream, so that the table is completely written before it is
        // imported below.
        std::ofstream table(site.pathOf("Sizes.csv").c_str());
        table << ",Number,Thickness [length mm]\n";
        // The first column names the row and the second is the Number to look up, from 2 to 4.
        // Thicknesses are in feet here and in millimetres in the table: 0.5 becomes 152.4.
        for (size_t row = 0; row < std::size(kThicknesses); ++row)
            table << "Row," << row + 2 << "," << kThicknesses[row] * 304.8 << "\n";
    }
    const ElementId familyId = site.doc->getOwnerFamilyId();
    // The family needs a manager before one can be asked for to write to.
    FamilySizeTableManager::createFamilySizeTableManager(site.doc.get(), familyId);
    FamilySizeTableErrorInfo error;
    // An import that reports success may still have bad cells, so both are checked.
    if (!FamilySizeTableManager::getFamilySizeTableManagerForWrite(site.doc.get(), familyId)
             ->importSizeTable(site.doc.get(), site.pathOf("Sizes.csv"), &error) ||
        error.m_numBadCells)
        site.fail(error.m_message.c_str());
}

Owner<ParamDef> makeDefinition(Parameter::Kind kind) {
    switch (kind) {
        case Parameter::Length:
            return Owner<ParamDef>(new ParamDefValue);
        case Parameter::Angle:
            return Owner<ParamDef>(new ParamDefValue(ElementId(), UnitType::Angle));
        case Parameter::Number:
            return Owner<ParamDef>(new ParamDefInt);
        case Parameter::Choice:
            return Owner<ParamDef>(new ParamDefFamType(ElementId(), kCubeCategory));
        default:
            return Owner<ParamDef>(new ParamDefYesNo);
    }
}

}  // namespace

// Turns a value as the tests count it into one as the document keeps it: degrees become radians, a
// choice becomes the id of a cube type in this document, and numbers and switches become integers.
ParamStorage Parameter::store(double value, const ADocument& doc, const FamilyBase* family) const {
    if (kind == Choice)
        return ParamStorage(findCubeType(doc, family, static_cast<int>(value)));
    return kind == Length  ? ParamStorage(value)
           : kind == Angle ? ParamStorage(value * kDegree)
                           : ParamStorage(static_cast<int>(std::lround(value)));
}

void RandomFamily::rollParameters() {
    constexpr double kAngles[] = {0, 30, 90, 60, 45, 120, 180, -30}, kSmallAngles[] = {20, 30, 90, 60, 45, 0};
    const auto add = [&](const char* name, Parameter::Kind kind, double value) {
        parameters.push_back({name, kind, value, dice.roll(3) == 0});
    };
    // The value stays 0 until calculate() fills it in. The sources must have been added already,
    // because a parameter computed from one of an instance has to be one of the instance too.
    const auto compute = [&](const char* name, Parameter::Kind kind, const Formula& formula) {
        const bool isOfInstance =
            std::ranges::any_of(formula.getParameters(), [&](int source) { return parameters[source].isOfInstance; });
        parameters.push_back({name, kind, 0, isOfInstance, formula});
    };
    // The order of all that is added is fixed: these four must have the indexes 0 to 3, which are
    // rolled below, and the others must match constants such as Swing and Number, which are used
    // as indexes.
    for (const char* name : {"A", "B", "C", "D"})
        add(name, Parameter::Length, 2 + 0.5 * dice.roll(5));
    add("Tilt", Parameter::Angle, dice.pick(kAngles));
    add("Swing", Parameter::Angle, dice.pick(kSmallAngles));
    add("Number", Parameter::Number, 2 + dice.roll(3));
    add("Shown", Parameter::Switch, 1);
    add("Choice", Parameter::Choice, 0);

    // Both may be the same parameter. Then a - b is 0, and the foot that is added to it keeps the
    // length above zero.
    const Formula a = valueOf(dice.roll(4)), b = valueOf(dice.roll(4)), foot = Formula::feet(1);
    const Formula swing = valueOf(Swing), number = valueOf(Number);
    // As an example for the last one, a = 4 gives 4 / 1.7 = 2.35, rounded up to 3, and so 4 / 3 +
    // 1 = 2.33 feet.
    const Formula lengths[] = {a + b,
                               a / 2 + foot,
                               a * 1.5,
                               larger(a, b),
                               absolute(a - b) + foot,
                               squareRoot(a * a + b * b),
                               absolute(a * cosine(swing)) + foot,
                               a / roundedUp(a / Formula::feet(1.7)) + foot};
    const Formula angles[] = {swing / 2, arcTangent(a / b), larger(swing, Formula::degrees(40))};
    compute("Length", Parameter::Length, dice.pick(lengths));
    compute("Between", Parameter::Angle, Formula::degrees(360) / number);
    // Number is rolled from 2 on, here and in rollValues, so the divisor is at least 1. With A = 3
    // and Number = 4, the step is 1.
    compute("Step", Parameter::Length, valueOf(0) / (number - 1));
    // The text is what the family gets, and the function is what the test expects of it, so the
    // two must say the same. The list names the parameters that are read.
    compute("Thickness", Parameter::Length,
            Formula(R"(size_lookup("Sizes", "Thickness", 0.4 ft, Number))",
                    [](const Values& values) {
                        // A Number of 4 is row 2 and gives 0.75; 5 is past the table and gives the
                        // default of 0.4. Below 2, the difference wraps round to a huge row and
                        // ends at the default too.
                        const size_t row = std::lround(values[Number]) - 2;
                        return row < std::size(kThicknesses) ? kThicknesses[row] : 0.4;
                    },
                    {Number}));
    compute("Slope", Parameter::Angle, dice.pick(angles));
    // Computed ones enter as 0 and are overwritten at once. Their `drawn` field stays 0, so their
    // values have to be read from the member `drawn`, as begin() does.
    for (Parameter& parameter : parameters)
        drawn.all.push_back(parameter.drawn);
    calculate(&drawn);
}

void RandomFamily::calculate(Values* values) const {
    // A single pass in order is enough, since formulas only read parameters that were added before
    // them.
    for (size_t i = 0; i < parameters.size(); ++i)
        if (parameters[i].formula)
            values->all[i] = (*parameters[i].formula)(*values);
    // The shift that brings the chosen plane on each axis to its origin: a plane at 2 with an
    // origin of 0 gives -2. On an axis without planes it stays 0, as when this is called before
    // there are any.
    values->first = XYZ();
    for (const int axis : {0, 1, 2})
        if (!m_planes[axis].empty())
            values->first[axis] = values->origin[axis] - m_planes[axis][values->originPlanes[axis]].at(*values);
}

std::map<int, double> RandomFamily::rollValues(const std::function<bool(const Parameter&)>& mayChange) {
    constexpr double kFactors[] = {1 / 3.0, 0.5, 0.8, 1, 1.5, 2, 3}, kAngles[] = {0, 30, 90, 120, 180, -30, 45, 270, 5};
    std::vector<int> changeable;
    for (size_t i = 0; i < parameters.size(); ++i)
        if (!parameters[i].formula && mayChange(parameters[i]))
            changeable.push_back(static_cast<int>(i));
    std::map<int, double> values;
    // One parameter is certain to be rolled, if there are any. Each of the others joins it with a
    // chance of one in three or, in a third of the cases, always, because roll(1) can only give 0.
    const int certain = changeable.empty() ? -1 : dice.pick(changeable), share = dice.roll(3) ? 3 : 1;
    for (const int i : changeable)
        if (const Parameter& parameter = parameters[i]; i == certain || dice.roll(share) == 0)
            values[i] = parameter.kind == Parameter::Length   ? parameter.drawn * dice.pick(kFactors)
                        : parameter.kind == Parameter::Angle  ? dice.pick(kAngles)
                        : parameter.kind == Parameter::Number ? 2 + dice.roll(5)
                                                              : dice.roll(2);
    return values;
}

// The ids are those that this sheet has noted, so the result only suits its document.
kvo::Map<ElementId, ParamStorage> RandomFamily::store(const Sheet& sheet, const std::map<int, double>& values) const {
    kvo::Map<ElementId, ParamStorage> stored;
    for (const auto& [parameter, value] : values)
        stored[sheet.getParameter(parameter)] =
            parameters[parameter].store(value, *sheet.paper, sheet.paper->getOwnerFamilyBase());
    return stored;
}

Formula RandomFamily::valueOf(int parameter) const {
    return Formula::ofParameter(parameter, parameters[parameter].name);
}

// Something has to fit, or there is nothing to pick from. rollParameters sees to this by adding at
// least one parameter without a formula for each kind.
int RandomFamily::pickParameter(Parameter::Kind kind, bool mayBeComputed) {
    std::vector<int> fitting;
    for (size_t i = 0; i < parameters.size(); ++i)
        if (parameters[i].kind == kind && (mayBeComputed || !parameters[i].formula))
            fitting.push_back(static_cast<int>(i));
    return dice.pick(fitting);
}

void RandomFamily::begin(Site& site) const {
    initStyleSettings(site.doc.get(), UnitSystem::Metric);
    DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(site.doc.get(), AString(), OST_MechanicalEquipment);
    importSizeTable(site);
    Sheet sheet(site);
    FamilyBase* family = site.doc->getOwnerFamilyBase();
    // The result isn't needed, but Choice, which is stored below, looks for a type of the cube in
    // this family.
    sheet.findPart("Cube");
    for (size_t i = 0; i < parameters.size(); ++i) {
        const Parameter& parameter = parameters[i];
        const ElementId id = sheet.addParameter(parameter.name.c_str(), makeDefinition(parameter.kind),
                                                parameter.store(drawn[static_cast<int>(i)], *sheet.paper, family));
        if (!id.isValid())
            site.fail("no parameter " + parameter.name);
        // From here on, getParameter can turn the index into the id, which the two loops below
        // rely on.
        sheet.noteParameter(static_cast<int>(i), id);
    }
    // Counting down is what puts the computed ones first, as they have higher indexes than their
    // sources.
    for (size_t i = parameters.size(); i-- > 0;)  // computed ones first
        if (parameters[i].isOfInstance)
            site.expect(family->setInstanceParam(sheet.getParameter(static_cast<int>(i)), true), "setInstanceParam");
    // Comes last, because the texts refer to other parameters by name, and these must exist by
    // then.
    for (size_t i = 0; i < parameters.size(); ++i)
        if (parameters[i].formula)
            site.expect(
                family->setFormula(sheet.getParameter(static_cast<int>(i)), parameters[i].formula->getText().c_str()),
                "setFormula");
}
