// Parses formulas, with one function per level of the grammar.
//
//   comparison  sum [ = <> < <= > >= sum ]
//   sum         product { + - product }
//   product     signed { * / signed }
//   signed      [-] power
//   power       primary [ ^ signed ]
//   primary     number with unit | "text" | function(...) | name | [name] | ( comparison )
#include "Ostrel/StdMessage.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/FormulaSyntax.h"
#include "TovelDB/Parameters/ParamDef.h"

#include <cstring>

namespace {

constexpr int kMaxDepth = 200;
constexpr int kMaxOperators = 1000;

class Parser {
public:
    Parser(const FormulaParseHelper& helper, const AUnits& units, const AString& text, StdMessage* message)
        : m_helper(helper), m_units(units), m_p(text.c_str()), m_message(message) {}

    bool parse(Owner<Expression>* result) {
        if (!parseComparison(result))
            return false;
        skipBlanks();
        return !*m_p || syntaxError();
    }

private:
    void skipBlanks() {
        while (*m_p == ' ' || *m_p == '\t' || *m_p == '\n' || *m_p == '\r')
            ++m_p;
    }
    // The start of the remaining text, to show the user where the error is.
    AString getPlace() const {
        constexpr size_t longest = 40;
        std::string_view rest(m_p);
        if (rest.size() <= longest)
            return AString(m_p);
        size_t length = longest;
        while (length > 0 && (rest[length] & 0xc0) == 0x80)  // in the middle of a character
            --length;
        return AString(std::string(rest.substr(0, length))) + "...";
    }
    bool syntaxError() {
        skipBlanks();
        return *m_p ? fail(m_message, "IDS_FORMULA_SYNTAX", 60201, getPlace())
                    : fail(m_message, "IDS_FORMULA_ENDS_EARLY", 60217);
    }
    bool expect(char c) {
        skipBlanks();
        if (*m_p != c)
            return syntaxError();
        ++m_p;
        return true;
    }
    bool takeOperator(int level, FormulaOperator::Enum* op) {
        skipBlanks();
        for (const OperatorRow& row : kOperators) {
            if (std::strncmp(m_p, row.m_text, std::strlen(row.m_text)) != 0)
                continue;
            if (row.m_level != level)
                return false;
            m_p += std::strlen(row.m_text);
            *op = row.m_operator;
            return ++m_numOperators <= kMaxOperators;
        }
        return false;
    }
    static void combine(FormulaOperator::Enum op, Owner<Expression>* left, Owner<Expression>& right) {
        *left = Owner<Expression>(new BinaryOperatorExpression(op, std::move(*left), std::move(right)));
    }

    bool parseComparison(Owner<Expression>* result) {
        struct DepthScope {
            int& m_depth;
            explicit DepthScope(int& depth) : m_depth(++depth) {}
            ~DepthScope() { --m_depth; }
        } scope(m_depth);
        if (m_depth > kMaxDepth)
            return syntaxError();
        if (!parseSum(result))
            return false;
        FormulaOperator::Enum op;
        Owner<Expression> right;
        if (takeOperator(1, &op)) {
            if (!parseSum(&right))
                return false;
            combine(op, result, right);
        }
        return true;
    }

    bool parseSum(Owner<Expression>* result) {
        if (!parseProduct(result))
            return false;
        FormulaOperator::Enum op;
        while (takeOperator(2, &op)) {
            Owner<Expression> right;
            if (!parseProduct(&right))
                return false;
            combine(op, result, right);
        }
        return true;
    }

    bool parseProduct(Owner<Expression>* result) {
        if (!parseSigned(result))
            return false;
        FormulaOperator::Enum op;
        while (takeOperator(3, &op)) {
            Owner<Expression> right;
            if (!parseSigned(&right))
                return false;
            combine(op, result, right);
        }
        return true;
    }

    bool parseSigned(Owner<Expression>* result) {
        skipBlanks();
        bool isNegative = false;
        while (*m_p == '-' || *m_p == '+') {
            isNegative ^= *m_p++ == '-';
            skipBlanks();
        }
        if (!parsePower(result))
            return false;
        if (!isNegative)
            return true;
        if (auto* number = asKindOf<const NumberConstantExpression>(result->get()))
            *result = Owner<Expression>(new NumberConstantExpression(number->getUnitType(), -number->getValue()));
        else
            *result = Owner<Expression>(new UnaryOperatorExpression(std::move(*result)));
        return true;
    }

    bool parsePower(Owner<Expression>* result) {
        if (!parsePrimary(result))
            return false;
        FormulaOperator::Enum op;
        if (!takeOperator(4, &op))
            return true;
        if (++m_depth > kMaxDepth)
            return syntaxError();
        Owner<Expression> right;
        const bool isParsed = parseSigned(&right);
        --m_depth;
        if (isParsed)
            combine(op, result, right);
        return isParsed;
    }

    bool parsePrimary(Owner<Expression>* result) {
        skipBlanks();
        if ((*m_p >= '0' && *m_p <= '9') || *m_p == '.' || (*m_p == m_units.getDecimalSymbol() && *m_p != ','))
            return parseNumber(result);
        if (*m_p == '"')
            return parseText(result);
        if (*m_p == '(') {
            ++m_p;
            return parseComparison(result) && expect(')');
        }
        AString name;
        if (*m_p == '[')
            return parseBracketedName(&name) && lookUp(name, result);
        const char* end = m_p + std::strcspn(m_p, kNameEnders);
        std::string word(m_p, end);
        while (!word.empty() &&
               (word.back() == ' ' || word.back() == '\t' || word.back() == '\n' || word.back() == '\r'))
            word.pop_back();
        if (word.empty())
            return syntaxError();
        name = AString(word.c_str());
        const FunctionRow* function = findFunction(name);
        if (function && (*end == '(' || function->m_maxArguments == 0)) {
            m_p = end;
            return parseFunction(*function, result);
        }
        if (*end == '(')
            return fail(m_message, "IDS_FORMULA_NO_FUNCTION", 60218, name);
        if (!lookUp(name, result))
            return false;
        m_p = end;
        return true;
    }

    bool parseNumber(Owner<Expression>* result) {
        double value = 0.0;
        int unitType = -1;
        // Within function arguments, a comma is always a separator.
        const char decimalSymbol = m_numCalls > 0 || m_units.getDecimalSymbol() != ',' ? '.' : ',';
        if (!scanNumberWithUnit(&m_p, decimalSymbol, &value, &unitType))
            return syntaxError();
        *result = Owner<Expression>(new NumberConstantExpression(unitType < 0 ? UnitType::Number : unitType, value));
        return true;
    }

    bool parseText(Owner<Expression>* result) {
        std::string text;
        for (++m_p; *m_p; ++m_p) {
            if (*m_p == '"' && *++m_p != '"') {  // a doubled quote stands for one
                *result = Owner<Expression>(new StringConstantExpression(AString(text.c_str())));
                return true;
            }
            text += *m_p;
        }
        return syntaxError();
    }

    bool parseBracketedName(AString* name) {
        std::string text;
        for (++m_p; *m_p; ++m_p) {
            if (*m_p == ']' && *++m_p != ']') {
                *name = AString(text.c_str());
                return true;
            }
            text += *m_p;
        }
        return syntaxError();
    }

    bool parseFunction(const FunctionRow& function, Owner<Expression>* result) {
        OwnerArr<Expression> arguments;
        skipBlanks();
        if (*m_p == '(') {
            ++m_p;
            ++m_numCalls;
            skipBlanks();
            while (*m_p != ')') {
                Owner<Expression> argument;
                if (arguments.size() > 0 && !expect(','))
                    return false;
                if (!parseComparison(&argument))
                    return false;
                arguments.append(std::move(argument));
                skipBlanks();
            }
            ++m_p;
            --m_numCalls;
        }
        if (arguments.size() < function.m_minArguments || arguments.size() > function.m_maxArguments)
            return fail(m_message, "IDS_FORMULA_ARGUMENTS", 60203, AString(function.m_name));
        *result = Owner<Expression>(new FunctionExpression(function.m_function, arguments));
        return true;
    }

    bool lookUp(const AString& name, Owner<Expression>* result) {
        return m_helper.lookupVariable(name, result, m_message);
    }

    const FormulaParseHelper& m_helper;
    const AUnits& m_units;
    const char* m_p;
    StdMessage* m_message;
    int m_depth = 0;
    int m_numCalls = 0;
    int m_numOperators = 0;
};

// A bare number used as a length or angle is in the document's unit, as in any input field.
bool isBareNumber(const Expression* expression) {
    auto* number = asKindOf<const NumberConstantExpression>(expression);
    return number && number->getUnitType() == UnitType::Number;
}

// Assigns units to such numbers, based on the other operand and on the expected result.
class UnitGiver {
public:
    UnitGiver(const FormulaParseHelper& helper, const AUnits& units) : m_helper(helper), m_units(units) {}

    Owner<Expression> give(const Expression* node, const FormulaUnits* expected) const {
        if (auto* number = asKindOf<const NumberConstantExpression>(node))
            return giveToNumber(*number, expected);
        if (auto* unary = asKindOf<const UnaryOperatorExpression>(node))
            return Owner<Expression>(new UnaryOperatorExpression(give(unary->getSubexpression(0), expected)));
        if (auto* binary = asKindOf<const BinaryOperatorExpression>(node))
            return giveToBinary(*binary, expected);
        if (auto* function = asKindOf<const FunctionExpression>(node))
            return giveToFunction(*function, expected);
        return node->clone();
    }

private:
    // Whether the expression contains nothing that determines its unit.
    static bool isOpen(const Expression* node) {
        if (asKindOf<const NumberConstantExpression>(node))
            return isBareNumber(node);
        if (auto* unary = asKindOf<const UnaryOperatorExpression>(node))
            return isOpen(unary->getSubexpression(0));
        if (auto* binary = asKindOf<const BinaryOperatorExpression>(node))
            return binary->getOperator() < FormulaOperator::Power && isOpen(binary->getLeft()) &&
                   isOpen(binary->getRight());
        auto* function = asKindOf<const FunctionExpression>(node);
        if (!function)
            return false;
        switch (function->getFunction()) {
            case FormulaFunction::Abs:
                return isOpen(function->getSubexpression(0));
            case FormulaFunction::If:
                return isOpen(function->getSubexpression(1)) && isOpen(function->getSubexpression(2));
            case FormulaFunction::SizeLookup:
                return isOpen(function->getSubexpression(2));
            default:
                return false;
        }
    }

    Owner<Expression> giveToNumber(const NumberConstantExpression& number, const FormulaUnits* expected) const {
        if (isBareNumber(&number) && expected) {
            for (int unitType : {UnitType::Length, UnitType::Area, UnitType::Volume, UnitType::Angle,
                                 UnitType::ElectricalCurrent, UnitType::ElectricalPotential, UnitType::ElectricalPower,
                                 UnitType::PipeFlow, UnitType::PipeFriction, UnitType::PipeVelocity}) {
                const FormulaUnits candidate = getFormulaUnitsOfUnitType(unitType);
                if (candidate.isSameDimension(*expected) && candidate.m_isAngle == expected->m_isAngle)
                    return Owner<Expression>(
                        new NumberConstantExpression(unitType, number.getValue() * m_units.getDisplayFactor(unitType)));
            }
        }
        return number.clone();
    }

    // Both operands must have the same unit, so one with a known unit determines the other.
    void giveToPair(const Expression* first, const Expression* second, const FormulaUnits* expected,
                    Owner<Expression>* newFirst, Owner<Expression>* newSecond) const {
        FormulaUnits units;
        if (!isOpen(first)) {
            *newFirst = give(first, expected);
            *newSecond = give(second, computeFormulaUnits(m_helper, **newFirst, &units) ? &units : expected);
        } else {
            *newSecond = give(second, expected);
            const bool isKnown = !isOpen(second) && computeFormulaUnits(m_helper, **newSecond, &units);
            *newFirst = give(first, isKnown ? &units : expected);
        }
    }

    Owner<Expression> giveToBinary(const BinaryOperatorExpression& binary, const FormulaUnits* expected) const {
        const FormulaOperator::Enum op = binary.getOperator();
        Owner<Expression> left, right;
        if (op == FormulaOperator::Multiply || op == FormulaOperator::Divide || op == FormulaOperator::Power) {
            left = give(binary.getLeft(), isOpen(&binary) ? expected : nullptr);  // 100 * 2 is twice a length of 100
            right = give(binary.getRight(), nullptr);
        } else {
            giveToPair(binary.getLeft(), binary.getRight(), op < FormulaOperator::Equal ? expected : nullptr, &left,
                       &right);
        }
        return Owner<Expression>(new BinaryOperatorExpression(op, std::move(left), std::move(right)));
    }

    Owner<Expression> giveToFunction(const FunctionExpression& function, const FormulaUnits* expected) const {
        const FormulaUnits angle = FormulaUnits::angle();
        OwnerArr<Expression> arguments;
        for (int i = 0; i < function.getNumSubexpressions(); ++i) {
            const FormulaUnits* expectedHere = nullptr;
            switch (function.getFunction()) {
                case FormulaFunction::Abs:
                    expectedHere = expected;
                    break;
                case FormulaFunction::SizeLookup:
                    expectedHere = i == 2 ? expected : nullptr;
                    break;
                case FormulaFunction::Sin:
                case FormulaFunction::Cos:
                case FormulaFunction::Tan:
                    expectedHere = &angle;
                    break;
                default:
                    break;
            }
            if (function.getFunction() == FormulaFunction::If && i == 1) {
                Owner<Expression> yes, no;
                giveToPair(function.getSubexpression(1), function.getSubexpression(2), expected, &yes, &no);
                arguments.append(std::move(yes));
                arguments.append(std::move(no));
                break;
            }
            arguments.append(give(function.getSubexpression(i), expectedHere));
        }
        return Owner<Expression>(new FunctionExpression(function.getFunction(), arguments));
    }

    const FormulaParseHelper& m_helper;
    const AUnits& m_units;
};

}  // namespace

bool FamilyFormulaParseHelper::lookupVariable(const AString& name, Owner<Expression>* variable,
                                              StdMessage* message) const {
    ElementId id;
    if (!m_params.lookup(getDocAccess(), name, &id) || id == ElementId())
        return fail(message, "IDS_FAMILY_FORMULA_BAD_VARIABLE", 11906, name);
    *variable = Owner<Expression>(new ParameterExpression(id));
    return true;
}

bool FamilyFormulaParseHelper::getVariableUnits(const Expression* variable, FormulaUnits* units) const {
    auto* parameter = asKindOf<const ParameterExpression>(variable);
    const ParamDef* definition = parameter ? getParamDef(getDocAccess(), parameter->getParamId()) : nullptr;
    return definition && definition->getFormulaUnits(units);
}

bool parseExpression(const FormulaParseHelper& helper, const AUnits* units, const AString& text,
                     const FormulaUnits& expected, Owner<Expression>* expression, StdMessage* message,
                     const FormatOptions&) {
    const AUnits& used = units ? *units : *getAUnits(helper.getDocAccess());
    Owner<Expression> parsed;
    if (!Parser(helper, used, text, message).parse(&parsed))
        return false;
    Owner<Expression> withUnits = UnitGiver(helper, used).give(parsed.get(), &expected);
    FormulaUnits result;
    if (!computeFormulaUnits(helper, *withUnits, &result, message))
        return false;
    if (!result.isSameDimension(expected))
        return failInconsistent(message);
    *expression = std::move(withUnits);
    return true;
}
