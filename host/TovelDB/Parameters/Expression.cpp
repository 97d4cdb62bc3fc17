// Evaluation, comparison and copying of formula trees. Numbers are doubles in stored units. Infinite and NaN results
// are errors, so formulas can never write such values.
#include "TovelDB/Parameters/Expression.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Parameters/FormulaHelper.h"

#include <cmath>

A_CLASS_DEF(Expression, AObject, A_ABSTRACT)
A_FIELDS(Expression, 0)
A_CLASS_DEF(NumberConstantExpression, Expression, A_CREATE)
A_FIELDS(NumberConstantExpression, 0, A_F(m_unitType), A_F(m_value))
A_CLASS_DEF(StringConstantExpression, Expression, A_CREATE)
A_FIELDS(StringConstantExpression, 0, A_F(m_value))
A_CLASS_DEF(ParameterExpression, Expression, A_CREATE)
A_FIELDS(ParameterExpression, 0, A_F(m_paramId))
A_CLASS_DEF(ScheduleFieldExpression, Expression, A_CREATE)
A_FIELDS(ScheduleFieldExpression, 0, A_F(m_fieldId))
A_CLASS_DEF(UnaryOperatorExpression, Expression, A_CREATE)
A_FIELDS(UnaryOperatorExpression, 0, A_F(m_operand))
A_CLASS_DEF(BinaryOperatorExpression, Expression, A_CREATE)
A_FIELDS(BinaryOperatorExpression, 0, A_F(m_operator), A_F(m_left), A_F(m_right))
A_CLASS_DEF(FunctionExpression, Expression, A_CREATE)
A_FIELDS(FunctionExpression, 0, A_F(m_function), A_F_OPT(m_arguments, 1, 0, 0))

// ---- Units -----------------------------------------------------------------------------------------------------

FormulaUnits FormulaUnits::length(int exponent) {
    // length(2) describes an area and length(3) a volume; the other base units keep exponent 0.
    // The exponent has to fit into a signed char.
    FormulaUnits units;
    units.m_exponents[Length] = static_cast<signed char>(exponent);
    return units;
}

FormulaUnits FormulaUnits::angle() {
    // The exponents stay 0, so an angle passes isDimensionless and can be mixed with plain
    // numbers; m_isAngle is the sole difference.
    FormulaUnits units;
    units.m_isAngle = true;
    return units;
}

FormulaUnits FormulaUnits::text() {
    FormulaUnits units;
    units.m_kind = Text;
    return units;
}

FormulaUnits FormulaUnits::yesNo() {
    FormulaUnits units;
    units.m_kind = YesNo;
    return units;
}

// A default object is a number with zero exponents. Text and yes/no values have zero exponents
// too, but fail because of their kind.
bool FormulaUnits::isDimensionless() const { return isSameDimension(FormulaUnits()); }

bool FormulaUnits::isSameDimension(const FormulaUnits& other) const {
    // m_isAngle is left out on purpose of the comparison's result: an angle and a plain number
    // have the same dimension.
    return m_kind == other.m_kind && std::equal(m_exponents, m_exponents + NumBases, other.m_exponents);
}

Err FormulaEvaluateHelper::lookUpSizeTable(const AString&, const AString&, const ParamStorage&, const Arr<double>&,
                                           double*) const {
    // Helpers that don't override this behave as if no table existed.
    return Err_LookupTableFailed;
}

namespace {

// Evaluates a part that has to be a number. Integers are accepted and widened, so the 0 or 1 of a
// comparison can be used in arithmetic. Text, ids and a missing part are errors, and then *result
// isn't changed.
Err evaluateNumber(const Expression* expression, const FormulaEvaluateHelper& values, double* result) {
    ParamStorage value;
    if (!expression)
        return Err_Failure;
    if (Err err = expression->evaluate(values, &value); err != Err_Success)
        return err;
    if (value.getStorageType() == StorageTypeEnum::STU_INT)
        *result = value.getInt();
    else if (value.getStorageType() == StorageTypeEnum::STU_DOUBLE)
        *result = value.getDbl();
    else
        return Err_Failure;
    return Err_Success;
}

// Counterpart of evaluateNumber for text. Numbers aren't converted, so comparing a text with a
// number is an error instead of a mismatch.
Err evaluateText(const Expression* expression, const FormulaEvaluateHelper& values, AString* result) {
    ParamStorage value;
    if (!expression)
        return Err_Failure;
    if (Err err = expression->evaluate(values, &value); err != Err_Success)
        return err;
    if (value.getStorageType() != StorageTypeEnum::STU_STRING)
        return Err_Failure;
    *result = value.getStr();
    return Err_Success;
}

// Computed numbers pass through here on their way into a result, which is what keeps infinities
// and NaN out. The arithmetic can therefore run unchecked: the square root of -1 gives NaN and the
// logarithm of 0 gives minus infinity, and both end as Err_Failure.
Err storeNumber(double value, ParamStorage* result) {
    if (!std::isfinite(value))
        return Err_Failure;
    *result = ParamStorage(value);
    return Err_Success;
}

// The caller decides what counts as equal: within a tolerance for numbers, exact for text. Less
// and Greater respect that decision, so exactly one of Less, Equal and Greater holds for two
// ordinary values. If a is smaller than b by half the tolerance, Less gives false and LessOrEqual
// true.
template <class T>
bool compareWith(FormulaOperator::Enum op, const T& a, const T& b, bool equal) {
    switch (op) {
        case FormulaOperator::Equal:
            return equal;
        case FormulaOperator::NotEqual:
            return !equal;
        case FormulaOperator::Less:
            return !equal && a < b;
        case FormulaOperator::LessOrEqual:
            return equal || a < b;
        case FormulaOperator::Greater:
            return !equal && b < a;
        // GreaterOrEqual. Arithmetic operators would end up here as well, so callers must sort
        // them out first.
        default:
            return equal || b < a;
    }
}

template <class T>
int compareValues(const T& a, const T& b) {
    return a < b ? -1 : b < a ? 1 : 0;
}

}  // namespace

// ---- All nodes -------------------------------------------------------------------------------------------------

Expression::~Expression() = default;

// Compares the class first, then the node's own data, the number of subexpressions and finally the
// subexpressions from left to right; the first difference decides. For 2 + 9 and 3 * 1, both nodes
// have order 6, and Add comes before Multiply, so the result is -1 without a look at the operands.
int Expression::compare(const Expression& other) const {
    // This has to come before compareNode, which casts the other node to its own class without a
    // check. It works because each node class returns a different order.
    if (getOrder() != other.getOrder())
        return getOrder() < other.getOrder() ? -1 : 1;
    if (int result = compareNode(other))
        return result;
    // Matters for functions, whose number of arguments varies. It also keeps the loop below within
    // the range of both nodes.
    if (getNumSubexpressions() != other.getNumSubexpressions())
        return getNumSubexpressions() < other.getNumSubexpressions() ? -1 : 1;
    for (int i = 0; i < getNumSubexpressions(); ++i) {
        const Expression* a = getSubexpression(i);
        const Expression* b = other.getSubexpression(i);
        // A missing part comes before an existing one; two missing parts are equal.
        if (!a || !b) {
            if (a != b)
                return a ? 1 : -1;
        } else if (int result = a->compare(*b)) {
            return result;
        }
    }
    return 0;
}

bool Expression::isEqual(const Expression& other) const {
    if (getOrder() != other.getOrder() || getNumSubexpressions() != other.getNumSubexpressions())
        return false;
    // Constants are handled before compareNode, which would compare their values exactly. The unit
    // types must match, so a length of 1 differs from a plain 1.
    if (auto* number = asKindOf<const NumberConstantExpression>(this)) {
        auto* otherNumber = static_cast<const NumberConstantExpression*>(&other);
        return number->getUnitType() == otherNumber->getUnitType() &&
               std::fabs(number->getValue() - otherNumber->getValue()) <= kVecTolerance;
    }
    if (compareNode(other) != 0)
        return false;
    for (int i = 0; i < getNumSubexpressions(); ++i) {
        const Expression* a = getSubexpression(i);
        const Expression* b = other.getSubexpression(i);
        // If either part is missing, the two are equal only if both are.
        if (!a || !b ? a != b : !a->isEqual(*b))
            return false;
    }
    return true;
}

// The modifier is asked about a node before its subexpressions. What it returns is used as it is,
// without visiting the parts of the replacement. If it returns null, the node is copied and the
// modifier goes on to the subexpressions, so a replacement deep in the tree still ends up in a
// complete new tree.
Owner<Expression> Expression::clone(const FormulaModifier* modifier) const {
    if (modifier)
        if (Owner<Expression> other = modifier->modify(this))
            return other;
    return cloneNode(modifier);
}

// Adds to the set without clearing it, so the parameters of several formulas can be gathered in
// one. Schedule fields aren't included, although they are evaluated through the same helper
// method.
void Expression::collectParams(kvo::Set<ElementId>* ids) const {
    if (auto* parameter = asKindOf<const ParameterExpression>(this))
        ids->insert(parameter->getParamId());
    for (int i = 0; i < getNumSubexpressions(); ++i)
        if (const Expression* part = getSubexpression(i))
            part->collectParams(ids);
}

bool Expression::usesParam(ElementId id) const {
    // A parameter node has no subexpressions, so its own id settles the answer.
    if (auto* parameter = asKindOf<const ParameterExpression>(this))
        return parameter->getParamId() == id;
    for (int i = 0; i < getNumSubexpressions(); ++i) {
        const Expression* part = getSubexpression(i);
        if (part && part->usesParam(id))
            return true;
    }
    return false;
}

// ---- Constants and variables -----------------------------------------------------------------------------------

Err NumberConstantExpression::evaluate(const FormulaEvaluateHelper&, ParamStorage* result) const {
    // The constructor accepts any double, so constants are checked as well.
    return storeNumber(m_value, result);
}

int NumberConstantExpression::compareNode(const Expression& other) const {
    auto& number = static_cast<const NumberConstantExpression&>(other);
    // Comparing the unit type first keeps constants of the same type together in the order,
    // whatever their values are.
    if (m_unitType != number.m_unitType)
        return m_unitType < number.m_unitType ? -1 : 1;
    return compareValues(m_value, number.m_value);
}

// Leaves such as this one ignore the modifier: clone has already asked it about the node, and
// there are no subexpressions to pass it on to.
Owner<Expression> NumberConstantExpression::cloneNode(const FormulaModifier*) const {
    return Owner<Expression>(new NumberConstantExpression(m_unitType, m_value));
}

Err StringConstantExpression::evaluate(const FormulaEvaluateHelper&, ParamStorage* result) const {
    *result = ParamStorage(m_value);
    return Err_Success;
}

int StringConstantExpression::compareNode(const Expression& other) const {
    return m_value.compare(static_cast<const StringConstantExpression&>(other).m_value);
}

Owner<Expression> StringConstantExpression::cloneNode(const FormulaModifier*) const {
    return Owner<Expression>(new StringConstantExpression(m_value));
}

Err ParameterExpression::evaluate(const FormulaEvaluateHelper& values, ParamStorage* result) const {
    // The value keeps the storage type the helper gives it; the node above decides whether it can
    // use it. A parameter without a value makes the formula fail, unless If, And or Or skips this
    // part.
    return values.getValue(m_paramId, result) ? Err_Success : Err_Failure;
}

int ParameterExpression::compareNode(const Expression& other) const {
    return compareValues(m_paramId, static_cast<const ParameterExpression&>(other).m_paramId);
}

Owner<Expression> ParameterExpression::cloneNode(const FormulaModifier*) const {
    return Owner<Expression>(new ParameterExpression(m_paramId));
}

// Code that fills a schedule provides the ids of its columns.
Err ScheduleFieldExpression::evaluate(const FormulaEvaluateHelper& values, ParamStorage* result) const {
    // The helper gets the field id in the same form as a parameter id and can't tell from the call
    // which of the two it is.
    return values.getValue(ElementId(m_fieldId), result) ? Err_Success : Err_Failure;
}

int ScheduleFieldExpression::compareNode(const Expression& other) const {
    return compareValues(m_fieldId, static_cast<const ScheduleFieldExpression&>(other).m_fieldId);
}

Owner<Expression> ScheduleFieldExpression::cloneNode(const FormulaModifier*) const {
    return Owner<Expression>(new ScheduleFieldExpression(m_fieldId));
}

// ---- Operators -------------------------------------------------------------------------------------------------

UnaryOperatorExpression::UnaryOperatorExpression(Owner<Expression> operand) : m_operand(std::move(operand)) {}
UnaryOperatorExpression::~UnaryOperatorExpression() = default;

Err UnaryOperatorExpression::evaluate(const FormulaEvaluateHelper& values, ParamStorage* result) const {
    double value = 0.0;
    if (Err err = evaluateNumber(m_operand.get(), values, &value); err != Err_Success)
        return err;
    // The result is a double even for an integer operand.
    return storeNumber(-value, result);
}

Owner<Expression> UnaryOperatorExpression::cloneNode(const FormulaModifier* modifier) const {
    return Owner<Expression>(new UnaryOperatorExpression(m_operand->clone(modifier)));
}

BinaryOperatorExpression::BinaryOperatorExpression(FormulaOperator::Enum op, Owner<Expression> left,
                                                   Owner<Expression> right)
    : m_operator(op), m_left(std::move(left)), m_right(std::move(right)) {}
BinaryOperatorExpression::~BinaryOperatorExpression() = default;

// The type of the left operand decides how the right one is read: after text it must be text,
// otherwise a number. Both operands are evaluated for every operator; skipping parts is left to
// the functions If, And and Or.
Err BinaryOperatorExpression::evaluate(const FormulaEvaluateHelper& values, ParamStorage* result) const {
    ParamStorage left;
    if (!m_left || !m_right)
        return Err_Failure;
    if (Err err = m_left->evaluate(values, &left); err != Err_Success)
        return err;
    if (left.getStorageType() == StorageTypeEnum::STU_STRING) {
        AString right;
        if (Err err = evaluateText(m_right.get(), values, &right); err != Err_Success)
            return err;
        // Relies on the enum listing the arithmetic operators before Equal. A new arithmetic
        // operator has to be inserted there, too, or text would reach compareWith with it. Add
        // doesn't join texts.
        if (m_operator < FormulaOperator::Equal)
            return Err_Failure;
        *result = ParamStorage(int(compareWith(m_operator, left.getStr(), right, left.getStr() == right)));
        return Err_Success;
    }
    double a = 0.0;
    double b = 0.0;
    // An id is neither text nor a number. On the right side, evaluateNumber rejects it.
    if (left.getStorageType() == StorageTypeEnum::STU_ELEMENTID)
        return Err_Failure;
    // Integers become doubles before the calculation, so 7 / 2 gives 3.5 and not 3.
    a = left.getStorageType() == StorageTypeEnum::STU_INT ? left.getInt() : left.getDbl();
    if (Err err = evaluateNumber(m_right.get(), values, &b); err != Err_Success)
        return err;
    switch (m_operator) {
        case FormulaOperator::Add:
            return storeNumber(a + b, result);
        case FormulaOperator::Subtract:
            return storeNumber(a - b, result);
        case FormulaOperator::Multiply:
            return storeNumber(a * b, result);
        case FormulaOperator::Divide:
            // storeNumber alone would let tiny divisors pass: 1 / 1e-13 is finite, but such a
            // divisor is treated as zero here.
            return std::fabs(b) < 1e-12 ? Err_Failure : storeNumber(a / b, result);
        case FormulaOperator::Power:
            // A negative base with a fractional exponent gives NaN, and 0 with a negative exponent
            // gives infinity; storeNumber turns both into errors.
            return storeNumber(std::pow(a, b), result);
        // The comparisons. Their result is the integer 0 or 1, as for text, which If, And, Or and
        // Not take as a condition.
        default:
            *result = ParamStorage(int(compareWith(m_operator, a, b, std::fabs(a - b) <= kVecTolerance)));
    }
    return Err_Success;
}

int BinaryOperatorExpression::compareNode(const Expression& other) const {
    // Follows the order of the enum, so moving its values changes how formulas are sorted.
    return compareValues(m_operator, static_cast<const BinaryOperatorExpression&>(other).m_operator);
}

Owner<Expression> BinaryOperatorExpression::cloneNode(const FormulaModifier* modifier) const {
    return Owner<Expression>(
        new BinaryOperatorExpression(m_operator, m_left->clone(modifier), m_right->clone(modifier)));
}

// ---- Functions -------------------------------------------------------------------------------------------------

FunctionExpression::FunctionExpression(FormulaFunction::Enum function, OwnerArr<Expression>& arguments)
    : m_function(function) {
    m_arguments.takeOver(arguments);
}
FunctionExpression::~FunctionExpression() = default;

namespace {

// Arguments 0 to 2 are the table name, the column and the default value; any others are keys. The
// caller must have checked that there are at least three. With exactly three, the helper gets an
// empty array of keys.
Err evaluateSizeLookup(const FunctionExpression& function, const FormulaEvaluateHelper& values, ParamStorage* result) {
    AString table;
    AString column;
    ParamStorage defaultValue;
    if (Err err = evaluateText(function.getSubexpression(0), values, &table); err != Err_Success)
        return err;
    if (Err err = evaluateText(function.getSubexpression(1), values, &column); err != Err_Success)
        return err;
    // Evaluated before the lookup, so a default value that fails makes the whole lookup fail, even
    // if a row would match. Its storage type isn't checked here; the helper gets it unchanged.
    if (Err err = function.getSubexpression(2)->evaluate(values, &defaultValue); err != Err_Success)
        return err;
    Arr<double> keys;
    for (int i = 3; i < function.getNumSubexpressions(); ++i) {
        double key = 0.0;
        if (Err err = evaluateNumber(function.getSubexpression(i), values, &key); err != Err_Success)
            return err;
        // The keys keep the order of the arguments.
        keys.append(key);
    }
    double value = 0.0;
    // The error is passed on as it is, so that callers can tell a missing table from other
    // failures.
    if (Err err = values.lookUpSizeTable(table, column, defaultValue, keys, &value); err != Err_Success)
        return err;
    return storeNumber(value, result);
}

// Does no range checks: arguments such as -1 for Sqrt or 2 for Asin give NaN, which the caller's
// storeNumber rejects. Angles are in radians, as the standard functions expect.
double computeFunction(FormulaFunction::Enum function, double x) {
    switch (function) {
        case FormulaFunction::Abs:
            return std::fabs(x);
        case FormulaFunction::Sqrt:
            return std::sqrt(x);
        case FormulaFunction::Exp:
            return std::exp(x);
        case FormulaFunction::Ln:
            return std::log(x);
        case FormulaFunction::Log:
            return std::log10(x);
        // Rounding noise must not push a value past a whole number.
        case FormulaFunction::Round:
            // Halves go up, also below zero: 2.5 gives 3 and -2.5 gives -2.
            return std::floor(x + 0.5 + kVecTolerance);
        case FormulaFunction::RoundUp:
            // 3.2 gives 4, but a 3 that is too large by less than the tolerance stays 3.
            return std::ceil(x - kVecTolerance);
        case FormulaFunction::RoundDown:
            // The reverse case: a 3 that is too small by less than the tolerance gives 3, not 2.
            return std::floor(x + kVecTolerance);
        case FormulaFunction::Sin:
            return std::sin(x);
        case FormulaFunction::Cos:
            return std::cos(x);
        case FormulaFunction::Tan:
            return std::tan(x);
        case FormulaFunction::Asin:
            return std::asin(x);
        case FormulaFunction::Acos:
            return std::acos(x);
        case FormulaFunction::Atan:
            return std::atan(x);
        default:
            // Functions that can't be computed from a single number become an error through
            // storeNumber.
            return std::nan("");
    }
}

}  // namespace

// Functions with their own rules for arguments return from the switch. The others go on below,
// where they share the evaluation of their single argument.
Err FunctionExpression::evaluate(const FormulaEvaluateHelper& values, ParamStorage* result) const {
    static constexpr double kPi = 3.14159265358979323846;
    const int numArguments = m_arguments.size();
    double x = 0.0;
    switch (m_function) {
        case FormulaFunction::Pi:
            return storeNumber(kPi, result);
        case FormulaFunction::SizeLookup:
            return numArguments < 3 ? Err_Failure : evaluateSizeLookup(*this, values, result);
        case FormulaFunction::If:  // don't evaluate the other branch, which may have no value
            if (numArguments != 3)
                return Err_Failure;
            if (Err err = evaluateNumber(m_arguments[0], values, &x); err != Err_Success)
                return err;
            // The branch writes the result itself, so If can return text or an integer as well as
            // a double. Any condition other than exactly 0 counts as true.
            return m_arguments[x != 0.0 ? 1 : 2]->evaluate(values, result);
        case FormulaFunction::And:
        case FormulaFunction::Or: {
            // The truth value that settles the result at once: true for Or, false for And. Later
            // arguments aren't evaluated then, so their errors don't matter: And(0, 1 / 0) gives
            // 0, while And(1 / 0, 0) fails.
            const bool decisive = m_function == FormulaFunction::Or;
            // Without a decisive argument the result is the opposite value. That also covers an
            // empty list: And gives 1 and Or gives 0.
            for (int i = 0; i < numArguments; ++i) {
                if (Err err = evaluateNumber(m_arguments[i], values, &x); err != Err_Success)
                    return err;
                if ((x != 0.0) == decisive) {
                    *result = ParamStorage(int(decisive));
                    return Err_Success;
                }
            }
            *result = ParamStorage(int(!decisive));
            return Err_Success;
        }
        default:
            break;
    }
    if (numArguments != 1)
        return Err_Failure;
    if (Err err = evaluateNumber(m_arguments[0], values, &x); err != Err_Success)
        return err;
    // Handled apart from computeFunction because the result is an integer, like that of a
    // comparison. Not(0.5) gives 0.
    if (m_function == FormulaFunction::Not) {
        *result = ParamStorage(int(x == 0.0));
        return Err_Success;
    }
    return storeNumber(computeFunction(m_function, x), result);
}

int FunctionExpression::compareNode(const Expression& other) const {
    // The arguments don't count here; compare and isEqual look at them separately.
    return compareValues(m_function, static_cast<const FunctionExpression&>(other).m_function);
}

Owner<Expression> FunctionExpression::cloneNode(const FormulaModifier* modifier) const {
    // The constructor takes over a whole array, so the copied arguments are gathered first, in
    // their original order.
    OwnerArr<Expression> arguments;
    for (int i = 0; i < m_arguments.size(); ++i)
        arguments.append(m_arguments[i]->clone(modifier));
    return Owner<Expression>(new FunctionExpression(m_function, arguments));
}
