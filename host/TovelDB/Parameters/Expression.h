// A formula as a tree. Parameters are stored by id, so renaming one doesn't affect formulas. Text is only used for
// editing and display (FormulaHelper.h contains the parser and the writer).
//
// Trees are immutable: changing a formula creates a new tree, and copies of a parameter set share theirs.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Parameters/ParamEnumerations.h"
#include "TovelDB/Parameters/ParamStorage.h"

class FormulaModifier;

// The dimension of a value: exponents of the base units. Angles count as plain numbers.
struct FormulaUnits {
    enum Kind : int { Number, YesNo, Text };
    enum Base : int { Length, Mass, Time, Current, Temperature, NumBases };

    Kind m_kind = Number;
    signed char m_exponents[NumBases] = {};
    bool m_isAngle = false;  // displayed in degrees

    static FormulaUnits number() { return {}; }
    static FormulaUnits length(int exponent = 1);
    static FormulaUnits angle();
    static FormulaUnits text();
    static FormulaUnits yesNo();
    bool isDimensionless() const;
    bool isSameDimension(const FormulaUnits& other) const;  // and the same kind
};

// Provides the values for an evaluation.
class FormulaEvaluateHelper {
public:
    virtual ~FormulaEvaluateHelper() = default;
    virtual bool getValue(ElementId paramId, ParamStorage* value) const = 0;
    // Err_LookupTableFailed if the table doesn't exist. If no row matches the keys, the result is the default value.
    virtual Err lookUpSizeTable(const AString& table, const AString& column, const ParamStorage& defaultValue,
                                const Arr<double>& keys, double* result) const;
};

class Expression : public AObject {
    A_CLASS(Expression)
public:
    ~Expression() override;

    // Err_LookupTableFailed for a missing table; Err_Failure if there is no result, for instance after a division by
    // zero.
    virtual Err evaluate(const FormulaEvaluateHelper& values, ParamStorage* result) const = 0;
    // Compares the trees; numbers within kVecTolerance are equal.
    bool isEqual(const Expression& other) const;
    int compare(const Expression& other) const;  // total order without tolerance

    virtual int getNumSubexpressions() const { return 0; }
    virtual const Expression* getSubexpression(int) const { return nullptr; }

    // Copies the tree. A modifier can replace nodes.
    Owner<Expression> clone(const FormulaModifier* modifier = nullptr) const;
    void collectParams(kvo::Set<ElementId>* ids) const;
    bool usesParam(ElementId id) const;

protected:
    friend class FormulaModifier;
    virtual int getOrder() const = 0;                            // of this node class among all classes
    virtual int compareNode(const Expression& other) const = 0;  // of the same class; ignores subexpressions
    virtual Owner<Expression> cloneNode(const FormulaModifier* modifier) const = 0;
};

class NumberConstantExpression : public Expression {
    A_CLASS(NumberConstantExpression)
public:
    // The value is in stored units. The unit type is the one entered with the constant: 0 for lengths, 4 for plain
    // numbers.
    explicit NumberConstantExpression(int unitType = UnitType::Number, double value = 0.0)
        : m_unitType(unitType), m_value(value) {}
    int getUnitType() const { return m_unitType; }
    double getValue() const { return m_value; }
    Err evaluate(const FormulaEvaluateHelper& values, ParamStorage* result) const override;

protected:
    int getOrder() const override { return 1; }
    int compareNode(const Expression& other) const override;
    Owner<Expression> cloneNode(const FormulaModifier* modifier) const override;

private:
    int m_unitType;
    double m_value;
};

class StringConstantExpression : public Expression {
    A_CLASS(StringConstantExpression)
public:
    explicit StringConstantExpression(const AString& value = AString()) : m_value(value) {}
    const AString& getValue() const { return m_value; }
    Err evaluate(const FormulaEvaluateHelper& values, ParamStorage* result) const override;

protected:
    int getOrder() const override { return 2; }
    int compareNode(const Expression& other) const override;
    Owner<Expression> cloneNode(const FormulaModifier* modifier) const override;

private:
    AString m_value;
};

class ParameterExpression : public Expression {
    A_CLASS(ParameterExpression)
public:
    explicit ParameterExpression(ElementId paramId = ElementId()) : m_paramId(paramId) {}
    ElementId getParamId() const { return m_paramId; }
    Err evaluate(const FormulaEvaluateHelper& values, ParamStorage* result) const override;

protected:
    int getOrder() const override { return 3; }
    int compareNode(const Expression& other) const override;
    Owner<Expression> cloneNode(const FormulaModifier* modifier) const override;

private:
    ElementId m_paramId;
};

// A schedule column, by field id. Only has a value while the schedule is being filled.
class ScheduleFieldExpression : public Expression {
    A_CLASS(ScheduleFieldExpression)
public:
    explicit ScheduleFieldExpression(int fieldId = -1) : m_fieldId(fieldId) {}
    int getFieldId() const { return m_fieldId; }
    Err evaluate(const FormulaEvaluateHelper& values, ParamStorage* result) const override;

protected:
    int getOrder() const override { return 4; }
    int compareNode(const Expression& other) const override;
    Owner<Expression> cloneNode(const FormulaModifier* modifier) const override;

private:
    int m_fieldId;
};

class UnaryOperatorExpression : public Expression {
    A_CLASS(UnaryOperatorExpression)
public:
    UnaryOperatorExpression() = default;  // minus is the only unary operator
    explicit UnaryOperatorExpression(Owner<Expression> operand);
    ~UnaryOperatorExpression() override;
    Err evaluate(const FormulaEvaluateHelper& values, ParamStorage* result) const override;
    int getNumSubexpressions() const override { return 1; }
    const Expression* getSubexpression(int) const override { return m_operand.get(); }

protected:
    int getOrder() const override { return 5; }
    int compareNode(const Expression&) const override { return 0; }
    Owner<Expression> cloneNode(const FormulaModifier* modifier) const override;

private:
    Owner<Expression> m_operand;
};

struct FormulaOperator {
    enum Enum : int {
        Add,
        Subtract,
        Multiply,
        Divide,
        Power,
        Equal,
        NotEqual,
        Less,
        LessOrEqual,
        Greater,
        GreaterOrEqual
    };
};

class BinaryOperatorExpression : public Expression {
    A_CLASS(BinaryOperatorExpression)
public:
    BinaryOperatorExpression() = default;
    BinaryOperatorExpression(FormulaOperator::Enum op, Owner<Expression> left, Owner<Expression> right);
    ~BinaryOperatorExpression() override;
    FormulaOperator::Enum getOperator() const { return m_operator; }
    const Expression* getLeft() const { return m_left.get(); }
    const Expression* getRight() const { return m_right.get(); }
    Err evaluate(const FormulaEvaluateHelper& values, ParamStorage* result) const override;
    int getNumSubexpressions() const override { return 2; }
    const Expression* getSubexpression(int index) const override { return index == 0 ? m_left.get() : m_right.get(); }

protected:
    int getOrder() const override { return 6; }
    int compareNode(const Expression& other) const override;
    Owner<Expression> cloneNode(const FormulaModifier* modifier) const override;

private:
    FormulaOperator::Enum m_operator = FormulaOperator::Add;
    Owner<Expression> m_left;
    Owner<Expression> m_right;
};

struct FormulaFunction {
    enum Enum : int {
        If,
        And,
        Or,
        Not,
        Abs,
        Sqrt,
        Exp,
        Ln,
        Log,
        Round,
        RoundUp,
        RoundDown,
        Sin,
        Cos,
        Tan,
        Asin,
        Acos,
        Atan,
        Pi,
        SizeLookup,  // table name, column, default value, keys
    };
};

class FunctionExpression : public Expression {
    A_CLASS(FunctionExpression)
public:
    FunctionExpression() = default;
    FunctionExpression(FormulaFunction::Enum function, OwnerArr<Expression>& arguments);  // takes ownership
    ~FunctionExpression() override;
    FormulaFunction::Enum getFunction() const { return m_function; }
    Err evaluate(const FormulaEvaluateHelper& values, ParamStorage* result) const override;
    int getNumSubexpressions() const override { return m_arguments.size(); }
    const Expression* getSubexpression(int index) const override { return m_arguments[index]; }

protected:
    int getOrder() const override { return 7; }
    int compareNode(const Expression& other) const override;
    Owner<Expression> cloneNode(const FormulaModifier* modifier) const override;

private:
    FormulaFunction::Enum m_function = FormulaFunction::If;
    OwnerArr<Expression> m_arguments;
};
