// Upgrades formulas from old files. They are read as tokens, wrapped in a FormulaUpgradeHackExpression. Document
// upgrades convert them to trees when parameters can be looked up by name.
#pragma once

#include "TovelDB/Document/HelperFactory.h"
#include "TovelDB/Parameters/Expression.h"

#include <map>

class ADocument;
class Element;
class FamilyParams;
class ParamDef;

// A token of an old formula.
class FormulaToken : public AObject {
    A_CLASS(FormulaToken)
public:
    explicit FormulaToken(const AString& text = AString()) : m_text(text) {}
    ~FormulaToken() override;
    const AString& getText() const { return m_text; }

private:
    AString m_text;
};

// Refers to a parameter by id.
class FormulaTokenParam : public FormulaToken {
    A_CLASS(FormulaTokenParam)
public:
    explicit FormulaTokenParam(ElementId paramId = ElementId()) : m_paramId(paramId) {}
    ElementId getParamId() const { return m_paramId; }

private:
    ElementId m_paramId;
};

// Refers to a schedule column.
class FormulaTokenScheduleField : public FormulaToken {
    A_CLASS(FormulaTokenScheduleField)
public:
    explicit FormulaTokenScheduleField(int fieldId = -1) : m_fieldId(fieldId) {}
    int getFieldId() const { return m_fieldId; }

private:
    int m_fieldId;
};

// Converts between names and tokens that aren't plain text.
class FormulaHelper {
public:
    virtual ~FormulaHelper() = default;
    virtual void getTokenString(const FormulaToken& token, AString* text) const = 0;
    virtual FormulaToken* makeVariableToken(const AString& name) const = 0;
};

class FormulaHelperFamily : public FormulaHelper {
public:
    explicit FormulaHelperFamily(const ADocument* doc) : m_doc(doc) {}
    void getTokenString(const FormulaToken& token, AString* text) const override;
    FormulaToken* makeVariableToken(const AString& name) const override;

private:
    const ADocument* m_doc;
};

class Formula : public AObject {
    A_CLASS(Formula)
public:
    Formula() = default;
    ~Formula() override;
    void append(FormulaToken* token);  // takes ownership
    AString getString(const FormulaHelper& helper) const;
    const OwnerArr<FormulaToken>& getTokens() const { return m_tokens; }

private:
    OwnerArr<FormulaToken> m_tokens;
};

// Preserves an old formula, or a text that can't be parsed. It has no value.
class FormulaUpgradeHackExpression : public Expression {
    A_CLASS(FormulaUpgradeHackExpression)
public:
    FormulaUpgradeHackExpression() = default;
    explicit FormulaUpgradeHackExpression(Owner<Formula> formula);
    explicit FormulaUpgradeHackExpression(const AString& text) : m_text(text) {}
    ~FormulaUpgradeHackExpression() override;
    const Formula* getFormula() const { return m_formula.get(); }
    const AString& getText() const { return m_text; }
    Err evaluate(const FormulaEvaluateHelper& values, ParamStorage* result) const override;

protected:
    int getOrder() const override { return 8; }
    int compareNode(const Expression& other) const override;
    Owner<Expression> cloneNode(const FormulaModifier* modifier) const override;

private:
    Owner<Formula> m_formula;
    AString m_text;
};

// Old formulas were stored apart from the parameters and referred to them by name. They are recorded when an element is
// read, and added to its parameter set once all parameters exist. Stored in the upgrade notes of the document.
class FamilyFormulaUpgrade {
public:
    void collectCurrentFormulas(const Element* element);
    bool hasFormulas(ElementId elementId) const { return m_recorded.count(elementId) != 0; }
    void recordFormula(ElementId elementId, ElementId paramId, const AString& text);
    void updateFamilyParams(ElementId elementId, ADocument* doc, FamilyParams* params) const;

private:
    std::map<ElementId, std::map<ElementId, AString>> m_recorded;  // by element and parameter
};

// Converts a formula of an old element that has no parameter set.
Owner<Expression> upgradeExpInExpression(const Expression& expression);

// Upgrades a formula; null leaves it unchanged.
class ExpressionUpgrader {
public:
    virtual ~ExpressionUpgrader() = default;
    virtual Owner<Expression> upgrade(const ADocument* doc, const ParamDef* definition,
                                      const Expression& expression) const = 0;
};

// Upgrades the formulas stored in an element. Element classes with formulas register a factory.
class ExpressionUpgradeHelper : public ElementHelper {
public:
    using FactorySlot = HelperFactorySlot<ExpressionUpgradeHelper>;
    using ElementHelper::ElementHelper;
    virtual void upgradeExpressions(ADocument* doc, const ExpressionUpgrader& upgrader) = 0;
};

// Upgrades all formulas in the document.
void upgradeAllExpressions(ADocument* doc, const ExpressionUpgrader& upgrader);
