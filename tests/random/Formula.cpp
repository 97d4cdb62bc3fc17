/*
 * Builds the text of a formula and the function that calculates it side by side, so that both
 * express the same operation. Operators go through join and named functions through call, which
 * wrap the functions of their operands and pass on the parameters that these use. Operands are
 * captured by value, so a formula doesn't depend on the lifetime of its parts.
 */
#include "Formula.h"

#include "Ostrel/AString.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

std::set<int> joinParameters(const Formula& a, const Formula& b) {
    std::set<int> parameters = a.getParameters();
    parameters.insert(b.getParameters().begin(), b.getParameters().end());
    return parameters;
}

// Ten significant digits are written, while the calculation keeps the full number.
std::string say(double number) { return AString::format("%.10g", number).c_str(); }

// Each result gets brackets, so no rules of precedence are needed: a sum times c becomes "((a + b)
// * c)".
template <class Operation>
Formula join(const Formula& a, const char* sign, const Formula& b, Operation operation) {
    return Formula(
        "(" + a.getText() + sign + b.getText() + ")",
        [=](const Values& values) { return operation(a(values), b(values)); }, joinParameters(a, b));
}
template <class Function>
Formula call(const char* name, const Formula& argument, Function function) {
    return Formula(
        name + ("(" + argument.getText() + ")"), [=](const Values& values) { return function(argument(values)); },
        argument.getParameters());
}

// Formulas have their angles in degrees, but the standard functions use radians: the arctangent of
// 1 is returned as 45.
constexpr double kDegree = std::numbers::pi / 180;

}  // namespace

Formula::Formula(double constant) : Formula(say(constant), [=](const Values&) { return constant; }) {}
Formula Formula::feet(double constant) {
    return Formula(say(constant) + " ft", [=](const Values&) { return constant; });
}
Formula Formula::degrees(double constant) {
    return Formula(say(constant) + "°", [=](const Values&) { return constant; });
}
Formula Formula::ofParameter(int parameter, const std::string& name) {
    // The index is looked up at each call, so one formula serves different sets of values. It has
    // to be within `Values::all`.
    return Formula(name, [=](const Values& values) { return values[parameter]; }, {parameter});
}

Formula operator+(const Formula& a, const Formula& b) { return join(a, " + ", b, std::plus()); }
Formula operator-(const Formula& a, const Formula& b) { return join(a, " - ", b, std::minus()); }
Formula operator*(const Formula& a, const Formula& b) { return join(a, " * ", b, std::multiplies()); }
Formula operator/(const Formula& a, const Formula& b) { return join(a, " / ", b, std::divides()); }

Formula squareRoot(const Formula& a) {
    return call("sqrt", a, [](double value) { return std::sqrt(value); });
}
Formula absolute(const Formula& a) {
    return call("abs", a, [](double value) { return std::fabs(value); });
}
Formula roundedUp(const Formula& a) {
    // Rounds towards positive infinity: 2.1 becomes 3, and -2.1 becomes -2.
    return call("roundup", a, [](double value) { return std::ceil(value); });
}
Formula cosine(const Formula& degrees) {
    return call("cos", degrees, [](double value) { return std::cos(value * kDegree); });
}
Formula arcTangent(const Formula& a) {
    return call("atan", a, [](double value) { return std::atan(value) / kDegree; });
}
Formula larger(const Formula& a, const Formula& b) {
    // Each operand appears twice in the text, so nesting this makes the text grow quickly.
    return Formula(
        "if(" + a.getText() + " > " + b.getText() + ", " + a.getText() + ", " + b.getText() + ")",
        [=](const Values& values) { return std::max(a(values), b(values)); }, joinParameters(a, b));
}
