// Writes an expression tree as text that the parser turns into the same tree again.
#include "TovelDB/Parameters/FamilyFormulaUpgrade.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/FormulaSyntax.h"
#include "TovelDB/Parameters/ParamDef.h"

#include <cmath>
#include <cstring>

namespace {

// Doubles each closing character within the text, so that the end can be told from the content:
// the name a]b becomes [a]]b]. An opening bracket inside is left single.
AString quote(const AString& text, char open, char close) {
    std::string result(1, open);
    for (const char* p = text.c_str(); *p; ++p) {
        result += *p;
        if (*p == close)
            result += close;
    }
    return AString((result + close).c_str());
}

// A bare name must not look like anything else in a formula. strcspn stops at the terminating zero
// if no name ender occurs, which makes that test false. A leading digit or point would look like a
// number, outer spaces would get lost, and a parameter called "Sin" would look like the function.
// Spaces inside a name are fine, so Wall Height stays bare.
bool needsBrackets(const AString& name) {
    const char* text = name.c_str();
    const size_t length = std::strlen(text);
    return length == 0 || text[std::strcspn(text, kNameEnders)] || (*text >= '0' && *text <= '9') || *text == '.' ||
           *text == ' ' || text[length - 1] == ' ' || std::strpbrk(text, "\t\r\n") || findFunction(name);
}

// Appends the text to m_text while walking the tree from left to right. After a failure m_text
// holds an incomplete formula, so a writer is used for one formula and its text is taken only if
// write succeeded.
class Writer {
public:
    Writer(const FormulaToStringHelper& helper, const AUnits& units) : m_helper(helper), m_units(units) {}

    // `level` is that of the surrounding operator; weaker operators are put in parentheses.
    bool write(const Expression* expression, int level) {
        // A missing operand makes the whole formula fail.
        if (!expression)
            return false;
        if (auto* number = asKindOf<const NumberConstantExpression>(expression))
            return writeNumber(*number, level);
        if (auto* text = asKindOf<const StringConstantExpression>(expression)) {
            m_text = m_text + quote(text->getValue(), '"', '"');
            return true;
        }
        // The sign binds like a product and its operand is written at level 4. So the negated
        // power is -a ^ 2, a negated base becomes (-a) ^ 2, and a negated product -(a * b).
        if (auto* unary = asKindOf<const UnaryOperatorExpression>(expression))
            return inParentheses(level > 3, [&] {
                m_text = m_text + "-";
                return write(unary->getSubexpression(0), 4);
            });
        if (auto* binary = asKindOf<const BinaryOperatorExpression>(expression))
            return writeBinary(*binary, level);
        if (auto* function = asKindOf<const FunctionExpression>(expression))
            return writeFunction(*function);
        // An expression that has only a text and no formula is written as it is, without quotes or
        // parentheses.
        if (auto* kept = asKindOf<const FormulaUpgradeHackExpression>(expression); kept && !kept->getFormula()) {
            m_text = m_text + kept->getText();
            return true;
        }
        AString name;
        if (!m_helper.getVariableName(*expression, &name))
            return false;
        m_text = m_text + (needsBrackets(name) ? quote(name, '[', ']') : name);
        return true;
    }

    const AString& getText() const { return m_text; }

private:
    template <class F>
    bool inParentheses(bool needed, F write) {
        if (needed)
            m_text = m_text + "(";
        if (!write())
            return false;
        if (needed)
            m_text = m_text + ")";
        return true;
    }

    bool writeNumber(const NumberConstantExpression& number, int level) {
        // Commas separate the arguments of a function, so within a call the decimal symbol is a
        // point even if the units ask for a comma: 1,5 alone, but abs(1.5).
        const char decimalSymbol = m_numCalls > 0 || m_units.getDecimalSymbol() != ',' ? '.' : ',';
        // signbit also detects negative zero, whose sign a comparison with 0 would lose. The sign
        // is written separately, so that a negative number gets parentheses under the same
        // condition as a negated expression, as in (-2) ^ 2.
        const bool isNegative = std::signbit(number.getValue());
        const AString text = formatNumberWithUnit(std::fabs(number.getValue()), number.getUnitType(),
                                                  m_units.getDisplaySymbol(number.getUnitType()), decimalSymbol);
        return inParentheses(isNegative && level > 3, [&] {
            m_text = m_text + (isNegative ? "-" : "") + text;
            return true;
        });
    }

    // An operand gets parentheses if its operator is weaker than the level passed for its side. In
    // a - (b - c) the right side is written at level 3, above the 2 of a difference, so the
    // parentheses appear; (a - b) - c is written at level 2 on the left and needs none.
    bool writeBinary(const BinaryOperatorExpression& binary, int level) {
        const OperatorRow& row = getOperatorRow(binary.getOperator());
        // Sums and products are left-associative, powers right-associative; comparisons can't be chained.
        const int left = row.m_level == 4 || row.m_level == 1 ? row.m_level + 1 : row.m_level;
        // Level 3 lets both a ^ b ^ c and a ^ -b through without parentheses.
        const int right = row.m_level == 4 ? 3 : row.m_level + 1;
        return inParentheses(level > row.m_level, [&] {
            if (!write(binary.getLeft(), left))
                return false;
            m_text = m_text + " " + row.m_text + " ";
            // After ^, a sign is allowed, but a product needs parentheses.
            const bool isProduct = row.m_level == 4 && isProductNode(binary.getRight());
            // A product has level 3 itself, so the level alone wouldn't enclose it here. It is
            // written at level 0 inside, since the parentheses already separate it.
            return inParentheses(isProduct, [&] { return write(binary.getRight(), isProduct ? 0 : right); });
        });
    }

    static bool isProductNode(const Expression* expression) {
        auto* binary = asKindOf<const BinaryOperatorExpression>(expression);
        return binary && getOperatorRow(binary->getOperator()).m_level == 3;
    }

    // Commas and parentheses delimit the arguments, so each starts again at level 0.
    bool writeFunction(const FunctionExpression& function) {
        m_text = m_text + getFunctionRow(function.getFunction()).m_name + "(";
        // A count and not a flag, because calls can be nested: in if(a, abs(b), 1.5) the count is
        // still 1 after abs, so the number keeps its point.
        ++m_numCalls;
        for (int i = 0; i < function.getNumSubexpressions(); ++i) {
            if (i > 0)
                m_text = m_text + ", ";
            if (!write(function.getSubexpression(i), 0))
                return false;
        }
        --m_numCalls;
        m_text = m_text + ")";
        return true;
    }

    const FormulaToStringHelper& m_helper;
    const AUnits& m_units;
    AString m_text;
    int m_numCalls = 0;
};

}  // namespace

// `text` is left unchanged if some part of the expression can't be written.
bool FormulaToStringHelper::toString(const Expression& expression, const AUnits& units, AString* text) const {
    Writer writer(*this, units);
    if (!writer.write(&expression, 0))
        return false;
    *text = writer.getText();
    return true;
}

// Fails for an expression that is not a parameter, and for a parameter without a definition in the
// document. The name is returned bare; the writer adds brackets where needed.
bool FamilyFormulaToStringHelper::getVariableName(const Expression& variable, AString* name) const {
    auto* parameter = asKindOf<const ParameterExpression>(&variable);
    const ParamDef* definition = parameter ? getParamDef(m_doc, parameter->getParamId()) : nullptr;
    if (!definition)
        return false;
    *name = definition->getName();
    return true;
}
