// Formulas as text: parsing what the user typed, writing what is shown; and walking and changing the trees.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/Expression.h"

class ADocument;
class FamilyParams;
class StdMessage;

// What the parser asks: which parameter a name means, and what its values are made of.
class FormulaParseHelper {
public:
    explicit FormulaParseHelper(const ADocument* doc) : m_doc(doc) {}
    virtual ~FormulaParseHelper() = default;
    virtual bool lookupVariable(const AString& name, Owner<Expression>* variable, StdMessage* message) const = 0;
    virtual bool getVariableUnits(const Expression* variable, FormulaUnits* units) const = 0;
    const ADocument* getDocAccess() const { return m_doc; }

private:
    const ADocument* m_doc;
};

// Names are the parameters of a set; the first of a name counts.
class FamilyFormulaParseHelper : public FormulaParseHelper {
public:
    FamilyFormulaParseHelper(const ADocument* doc, const FamilyParams& params)
        : FormulaParseHelper(doc), m_params(params) {}
    bool lookupVariable(const AString& name, Owner<Expression>* variable, StdMessage* message) const override;
    bool getVariableUnits(const Expression* variable, FormulaUnits* units) const override;

private:
    const FamilyParams& m_params;
};

// Grammar: numbers with units, texts in quotes, names, in square brackets where they contain operators, + - * / ^,
// comparisons, if and or not, abs sqrt exp ln log round roundup rounddown sin cos tan asin acos atan pi, and
// size_lookup(table, column, default, keys...).
// False, with the reason, when the text is no formula or its dimension is not the expected one.
bool parseExpression(const FormulaParseHelper& helper, const AUnits* units, const AString& text,
                     const FormulaUnits& expected, Owner<Expression>* expression, StdMessage* message = nullptr,
                     const FormatOptions& options = FormatOptions());

// The dimension of a tree; false, with the reason, when its parts do not fit.
bool computeFormulaUnits(const FormulaParseHelper& helper, const Expression& expression, FormulaUnits* units,
                         StdMessage* message = nullptr);

// What the writer asks: the name of a parameter.
class FormulaToStringHelper {
public:
    virtual ~FormulaToStringHelper() = default;
    virtual bool getVariableName(const Expression& variable, AString* name) const = 0;
    // Parses back to the same tree.
    bool toString(const Expression& expression, const AUnits& units, AString* text) const;
};

class FamilyFormulaToStringHelper : public FormulaToStringHelper {
public:
    FamilyFormulaToStringHelper(const ADocument* doc, const FamilyParams&) : m_doc(doc) {}
    bool getVariableName(const Expression& variable, AString* name) const override;

private:
    const ADocument* m_doc;
};

// Puts other nodes in the place of some while a tree is copied.
class FormulaModifier {
public:
    virtual ~FormulaModifier() = default;
    // Null leaves the node as it is.
    virtual Owner<Expression> modify(const Expression* node) const = 0;
};

class FormulaVariableRemapper : public FormulaModifier {
public:
    Owner<Expression> modify(const Expression* node) const override;
    virtual Owner<Expression> remapVariable(const Expression* variable) const = 0;
};

// Lists the size-table lookups of a formula.
class FormulaSizeLookupTableVisitor {
public:
    void visit(const Expression& expression);
    const Arr<const FunctionExpression*>& getLookups() const { return m_lookups; }

private:
    Arr<const FunctionExpression*> m_lookups;
};
