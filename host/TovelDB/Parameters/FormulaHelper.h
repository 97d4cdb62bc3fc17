// Formulas as text: parses user input, formats formulas for display, and visits or modifies formula trees.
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

// Lets the parser look up parameters and their units.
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

// Looks up names in a parameter set; the first match is used.
class FamilyFormulaParseHelper : public FormulaParseHelper {
public:
    FamilyFormulaParseHelper(const ADocument* doc, const FamilyParams& params)
        : FormulaParseHelper(doc), m_params(params) {}
    bool lookupVariable(const AString& name, Owner<Expression>* variable, StdMessage* message) const override;
    bool getVariableUnits(const Expression* variable, FormulaUnits* units) const override;

private:
    const FamilyParams& m_params;
};

// Grammar: numbers with units; quoted texts; names, in square brackets if they contain operators; + - * / ^;
// comparisons; the functions in FormulaSyntax.h, such as size_lookup(table, column, default, keys...).
// False, with the reason, if the text is invalid or the units of the result aren't the expected ones.
bool parseExpression(const FormulaParseHelper& helper, const AUnits* units, const AString& text,
                     const FormulaUnits& expected, Owner<Expression>* expression, StdMessage* message = nullptr,
                     const FormatOptions& options = FormatOptions());

// The units of a formula's result; false, with the reason, if the units of its parts are inconsistent.
bool computeFormulaUnits(const FormulaParseHelper& helper, const Expression& expression, FormulaUnits* units,
                         StdMessage* message = nullptr);

// Provides the names of parameters for the writer.
class FormulaToStringHelper {
public:
    virtual ~FormulaToStringHelper() = default;
    virtual bool getVariableName(const Expression& variable, AString* name) const = 0;
    // The text parses back to the same tree.
    bool toString(const Expression& expression, const AUnits& units, AString* text) const;
};

class FamilyFormulaToStringHelper : public FormulaToStringHelper {
public:
    FamilyFormulaToStringHelper(const ADocument* doc, const FamilyParams&) : m_doc(doc) {}
    bool getVariableName(const Expression& variable, AString* name) const override;

private:
    const ADocument* m_doc;
};

// Replaces nodes while a tree is being copied.
class FormulaModifier {
public:
    virtual ~FormulaModifier() = default;
    // Null leaves the node unchanged.
    virtual Owner<Expression> modify(const Expression* node) const = 0;
};

class FormulaVariableRemapper : public FormulaModifier {
public:
    Owner<Expression> modify(const Expression* node) const override;
    virtual Owner<Expression> remapVariable(const Expression* variable) const = 0;
};

// Collects the size table look-ups in a formula.
class FormulaSizeLookupTableVisitor {
public:
    void visit(const Expression& expression);
    const Arr<const FunctionExpression*>& getLookups() const { return m_lookups; }

private:
    Arr<const FunctionExpression*> m_lookups;
};
