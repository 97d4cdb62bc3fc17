// The functions and operators of formulas, shared by the parser and the writer.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Parameters/FormulaHelper.h"

// One row of kFunctions: the spelling of a function in formulas and the smallest and largest
// number of arguments it takes, both inclusive.
struct FunctionRow {
    FormulaFunction::Enum m_function;
    const char* m_name;
    int m_minArguments;
    int m_maxArguments;
};

// The first row doubles as the fallback of getFunctionRow. A function with a fixed number of
// arguments has equal limits, so pi with 0 and 0 takes none.
constexpr FunctionRow kFunctions[] = {
    {FormulaFunction::If, "if", 3, 3},           {FormulaFunction::And, "and", 2, 100},
    {FormulaFunction::Or, "or", 2, 100},         {FormulaFunction::Not, "not", 1, 1},
    {FormulaFunction::Abs, "abs", 1, 1},         {FormulaFunction::Sqrt, "sqrt", 1, 1},
    {FormulaFunction::Exp, "exp", 1, 1},         {FormulaFunction::Ln, "ln", 1, 1},
    {FormulaFunction::Log, "log", 1, 1},         {FormulaFunction::Round, "round", 1, 1},
    {FormulaFunction::RoundUp, "roundup", 1, 1}, {FormulaFunction::RoundDown, "rounddown", 1, 1},
    {FormulaFunction::Sin, "sin", 1, 1},         {FormulaFunction::Cos, "cos", 1, 1},
    {FormulaFunction::Tan, "tan", 1, 1},         {FormulaFunction::Asin, "asin", 1, 1},
    {FormulaFunction::Acos, "acos", 1, 1},       {FormulaFunction::Atan, "atan", 1, 1},
    {FormulaFunction::Pi, "pi", 0, 0},           {FormulaFunction::SizeLookup, "size_lookup", 3, 100},
};

// A higher m_level binds more tightly, and the writer compares levels to decide where parentheses
// go.
struct OperatorRow {
    FormulaOperator::Enum m_operator;
    const char* m_text;
    int m_level;  // 1 comparison, 2 sum, 3 product, 4 power
};

// Two-character operators must come before their first characters.
constexpr OperatorRow kOperators[] = {
    {FormulaOperator::NotEqual, "<>", 1},
    {FormulaOperator::LessOrEqual, "<=", 1},
    {FormulaOperator::GreaterOrEqual, ">=", 1},
    {FormulaOperator::Equal, "=", 1},
    {FormulaOperator::Less, "<", 1},
    {FormulaOperator::Greater, ">", 1},
    {FormulaOperator::Add, "+", 2},
    {FormulaOperator::Subtract, "-", 2},
    {FormulaOperator::Multiply, "*", 3},
    {FormulaOperator::Divide, "/", 3},
    {FormulaOperator::Power, "^", 4},
};

// A name that contains one of these characters can't stand bare in a formula, so the writer puts
// it in brackets.
constexpr const char* kNameEnders = "+-*/^()<>=,\"[]";

// Ignores case, so "IF" and "if" give the same row. The result points into the constant table, or
// is null for an unknown name.
inline const FunctionRow* findFunction(const AString& name) {
    for (const FunctionRow& row : kFunctions)
        if (name.compareNoCase(row.m_name) == 0)
            return &row;
    return nullptr;
}

// The reverse of findFunction. An enumerator without a row gets the row of "if", so a new function
// needs its own row to be written under its own name.
inline const FunctionRow& getFunctionRow(FormulaFunction::Enum function) {
    for (const FunctionRow& row : kFunctions)
        if (row.m_function == function)
            return row;
    return kFunctions[0];
}

// Falls back to the first row, "<>", for an operator that isn't in the table.
inline const OperatorRow& getOperatorRow(FormulaOperator::Enum op) {
    for (const OperatorRow& row : kOperators)
        if (row.m_operator == op)
            return row;
    return kOperators[0];
}

// Writes the reason into the message, if there is one, and returns false.
inline bool fail(StdMessage* message, const char* resource, int number, const AString& argument = AString()) {
    if (message)
        *message = StdMessage(ResourceId(resource, number), argument);
    return false;
}

// The result is false in each case, so callers can write `return condition ||
// failInconsistent(message)`.
inline bool failInconsistent(StdMessage* message) { return fail(message, "IDS_FORMULA_INCONSISTENT_UNITS", 60202); }
