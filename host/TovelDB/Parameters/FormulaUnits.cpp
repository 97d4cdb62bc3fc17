// Determines the dimension of a formula, and reports parts whose units don't match.
#include "Ostrel/StdMessage.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/FormulaSyntax.h"

#include <cmath>

namespace {

// Determines the units of both operands first, the left one before the right, so if both are wrong
// the message is about the left. Then comparisons, sums and products, and powers are handled in
// turn, each with its own rule.
bool computeBinaryUnits(const FormulaParseHelper& helper, const BinaryOperatorExpression& binary, FormulaUnits* units,
                        StdMessage* message) {
    FormulaUnits left;
    FormulaUnits right;
    if (!computeFormulaUnits(helper, *binary.getLeft(), &left, message) ||
        !computeFormulaUnits(helper, *binary.getRight(), &right, message))
        return false;
    const FormulaOperator::Enum op = binary.getOperator();
    // Relies on the order of the enumerators: the comparisons must be numbered from Equal upwards,
    // after the arithmetic operators.
    if (op >= FormulaOperator::Equal) {
        *units = FormulaUnits::yesNo();
        return left.isSameDimension(right) || failInconsistent(message);
    }
    // Arithmetic is for numbers only; a text or a yes/no value on either side is rejected, even if
    // both sides are of the same kind.
    if (left.m_kind != FormulaUnits::Number || right.m_kind != FormulaUnits::Number)
        return failInconsistent(message);
    *units = left;
    switch (op) {
        case FormulaOperator::Add:
        case FormulaOperator::Subtract:
            // The angle mark is separate from the exponents, so a sum with one marked operand is
            // marked too.
            units->m_isAngle = left.m_isAngle || right.m_isAngle;
            return left.isSameDimension(right) || failInconsistent(message);
        case FormulaOperator::Multiply:
        case FormulaOperator::Divide:
            // An angle times or divided by a plain number stays an angle, but the product or
            // quotient of two angles loses the mark.
            units->m_isAngle = left.m_isAngle != right.m_isAngle;
            // Exponents add up in a product and are subtracted in a quotient: a base with
            // exponents 1 and 2 gets 3 for left * right and -1 for left / right.
            for (int i = 0; i < FormulaUnits::NumBases; ++i)
                units->m_exponents[i] += op == FormulaOperator::Multiply ? right.m_exponents[i] : -right.m_exponents[i];
            return true;
        default:
            break;
    }
    // Only Power gets here. The exponent itself must have no dimension.
    if (!right.isDimensionless())
        return failInconsistent(message);
    // A base without dimension stays so whatever the exponent is, so here the exponent may be a
    // variable or a whole expression.
    if (left.isDimensionless())
        return true;
    // The dimension of a power is only known if the exponent is constant.
    auto* exponent = asKindOf<const NumberConstantExpression>(binary.getRight());
    // Only a single number constant counts; 1 + 1 is rejected although its value is fixed. The
    // limit of 12 also keeps the products below small enough for a signed char: a base exponent of
    // 10 gives at most 120.
    if (!exponent || std::fabs(exponent->getValue()) > 12.0)
        return failInconsistent(message);
    for (int i = 0; i < FormulaUnits::NumBases; ++i) {
        // The resulting exponents must be whole. An exponent of 2 raised to 0.5 gives 1 and is
        // accepted, while 1 raised to 0.5 gives 0.5 and is rejected.
        const double power = left.m_exponents[i] * exponent->getValue();
        if (std::fabs(power - std::round(power)) > kVecTolerance)
            return failInconsistent(message);
        units->m_exponents[i] = static_cast<signed char>(std::lround(power));
    }
    return true;
}

// The function must have at least the minimum number of arguments given in kFunctions, because the
// cases below index the arguments without checking their number. All arguments are examined before
// the function's own rule, so an error inside an argument is reported first.
bool computeFunctionUnits(const FormulaParseHelper& helper, const FunctionExpression& function, FormulaUnits* units,
                          StdMessage* message) {
    Arr<FormulaUnits> arguments;
    for (int i = 0; i < function.getNumSubexpressions(); ++i) {
        FormulaUnits argument;
        if (!computeFormulaUnits(helper, *function.getSubexpression(i), &argument, message))
            return false;
        arguments.append(argument);
    }
    const FormulaUnits plain;
    // Succeeds if there are no arguments, which is what pi needs.
    auto all = [&](const FormulaUnits& wanted) {
        for (int i = 0; i < arguments.size(); ++i)
            if (!arguments[i].isSameDimension(wanted))
                return failInconsistent(message);
        return true;
    };
    switch (function.getFunction()) {
        // The condition must be yes/no, and both branches must agree, because the result has the
        // units of whichever branch is taken.
        case FormulaFunction::If:
            *units = arguments[1];
            return (arguments[0].m_kind == FormulaUnits::YesNo && arguments[1].isSameDimension(arguments[2])) ||
                   failInconsistent(message);
        case FormulaFunction::And:
        case FormulaFunction::Or:
        case FormulaFunction::Not:
            *units = FormulaUnits::yesNo();
            return all(*units);
        case FormulaFunction::Abs:
            *units = arguments[0];
            return units->m_kind == FormulaUnits::Number || failInconsistent(message);
        case FormulaFunction::Sqrt:
            *units = arguments[0];
            // A root halves each exponent, so 4 becomes 2 and 3 fails. The remainder of a negative
            // odd number is -1, which is also nonzero, so -3 fails as well.
            for (signed char& exponent : units->m_exponents) {
                if (exponent % 2)
                    return failInconsistent(message);
                exponent /= 2;
            }
            return units->m_kind == FormulaUnits::Number || failInconsistent(message);
        case FormulaFunction::Asin:
        case FormulaFunction::Acos:
        case FormulaFunction::Atan:
            *units = FormulaUnits::angle();
            return all(plain);
        // The first two arguments are texts, and those from the third on are numbers. The third
        // determines the units of the result; the later ones may have other dimensions.
        case FormulaFunction::SizeLookup:
            *units = arguments[2];
            for (int i = 2; i < arguments.size(); ++i)
                if (arguments[i].m_kind != FormulaUnits::Number)
                    return failInconsistent(message);
            return (arguments[0].m_kind == FormulaUnits::Text && arguments[1].m_kind == FormulaUnits::Text) ||
                   failInconsistent(message);
        // Covers exp, ln, log, the rounding functions, sin, cos, tan and pi, whose result is a
        // plain number.
        default:
            *units = plain;
            return all(plain);
    }
}

}  // namespace

// Walks the tree recursively, from the operands up to the whole formula. A caller that gets false
// from a subexpression passes it on without calling failInconsistent again, so the message
// describes the innermost part that failed. `units` may already have been changed when the result
// is false, so it is only meaningful after success.
bool computeFormulaUnits(const FormulaParseHelper& helper, const Expression& expression, FormulaUnits* units,
                         StdMessage* message) {
    if (auto* number = asKindOf<const NumberConstantExpression>(&expression)) {
        *units = getFormulaUnitsOfUnitType(number->getUnitType());
        return true;
    }
    if (asKindOf<const StringConstantExpression>(&expression)) {
        *units = FormulaUnits::text();
        return true;
    }
    if (auto* unary = asKindOf<const UnaryOperatorExpression>(&expression)) {
        if (!computeFormulaUnits(helper, *unary->getSubexpression(0), units, message))
            return false;
        // A sign keeps the units of its operand, but only a number can have one.
        return units->m_kind == FormulaUnits::Number || failInconsistent(message);
    }
    if (auto* binary = asKindOf<const BinaryOperatorExpression>(&expression))
        return computeBinaryUnits(helper, *binary, units, message);
    if (auto* function = asKindOf<const FunctionExpression>(&expression))
        return computeFunctionUnits(helper, *function, units, message);
    // What is none of the kinds above is taken for a variable, whose units only the helper can
    // tell.
    return helper.getVariableUnits(&expression, units) || failInconsistent(message);
}
