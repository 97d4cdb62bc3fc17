// Formulas of old files. They arrive as tokens, wrapped in a FormulaUpgradeHackExpression, and the document upgrades
// turn them into trees once the parameters can be found by name.
#pragma once

#include "TovelDB/Document/HelperFactory.h"
#include "TovelDB/Parameters/Expression.h"

#include <map>

class ADocument;
class Element;
class FamilyParams;
class ParamDef;

// One word of an old formula.
class FormulaToken : public AObject {
    A_CLASS(FormulaToken)
public:
    explicit FormulaToken(const AString& text = AString()) : m_text(text) {}
    ~FormulaToken() override;
    const AString& getText() const { return m_text; }

private:
    AString m_text;
};

// A word that names a parameter by id.
class FormulaTokenParam : public FormulaToken {
    A_CLASS(FormulaTokenParam)
public:
    explicit FormulaTokenParam(ElementId paramId = ElementId()) : m_paramId(paramId) {}
    ElementId getParamId() const { return m_paramId; }

private:
    ElementId m_paramId;
};

// A word that names a column of a schedule.
class FormulaTokenScheduleField : public FormulaToken {
    A_CLASS(FormulaTokenScheduleField)
public:
    explicit FormulaTokenScheduleField(int fieldId = -1) : m_fieldId(fieldId) {}
    int getFieldId() const { return m_fieldId; }

private:
    int m_fieldId;
};

// Names the tokens that are not plain text.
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
    void append(FormulaToken* token);  // takes over
    AString getString(const FormulaHelper& helper) const;
    const OwnerArr<FormulaToken>& getTokens() const { return m_tokens; }

private:
    OwnerArr<FormulaToken> m_tokens;
};

// Keeps an old formula, or a text that does not parse, word for word. It has no value.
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

// Old formulas stood beside the parameters and named each other by text. They are recorded when an element is read, and
// put into its parameter set once all parameters are there. They are among the upgrade notes of the document.
class FamilyFormulaUpgrade {
public:
    void collectCurrentFormulas(const Element* element);
    bool hasFormulas(ElementId elementId) const { return m_recorded.count(elementId) != 0; }
    void recordFormula(ElementId elementId, ElementId paramId, const AString& text);
    void updateFamilyParams(ElementId elementId, ADocument* doc, FamilyParams* params) const;

private:
    std::map<ElementId, std::map<ElementId, AString>> m_recorded;  // by element, by parameter
};

// A named formula of an old element that has no parameter set of its own.
Owner<Expression> upgradeExpInExpression(const Expression& expression);

// Brings one formula up to date; null leaves it.
class ExpressionUpgrader {
public:
    virtual ~ExpressionUpgrader() = default;
    virtual Owner<Expression> upgrade(const ADocument* doc, const ParamDef* definition,
                                      const Expression& expression) const = 0;
};

// Brings the formulas that an element keeps up to date. An element class that keeps some registers a factory.
class ExpressionUpgradeHelper : public ElementHelper {
public:
    using FactorySlot = HelperFactorySlot<ExpressionUpgradeHelper>;
    using ElementHelper::ElementHelper;
    virtual void upgradeExpressions(ADocument* doc, const ExpressionUpgrader& upgrader) = 0;
};

// Every formula of the document that a helper knows.
void upgradeAllExpressions(ADocument* doc, const ExpressionUpgrader& upgrader);
