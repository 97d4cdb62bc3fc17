// Carries old formulas along until they can become expression trees. A Formula is a list of tokens
// that becomes text with the help of a FormulaHelper, and FormulaUpgradeHackExpression wraps
// either such a list or a plain text so that it can stand in for a real expression, although
// evaluating it fails. FamilyFormulaUpgrade works in two steps: collectCurrentFormulas or
// recordFormula first notes the texts by element and parameter, and updateFamilyParams later
// parses them into a FamilyParams set, which must already contain the parameters.
#define A_SOURCE "Family\\FamilyFormulaUpgrade"
#include "TovelDB/Parameters/FamilyFormulaUpgrade.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamValueSet.h"

A_CLASS_DEF(FormulaToken, AObject, A_CREATE)
A_FIELDS(FormulaToken, 0, A_F(m_text))
A_CLASS_DEF(FormulaTokenParam, FormulaToken, A_CREATE)
A_FIELDS(FormulaTokenParam, 0, A_F(m_paramId))
A_CLASS_DEF(FormulaTokenScheduleField, FormulaToken, A_CREATE)
A_FIELDS(FormulaTokenScheduleField, 0, A_F(m_fieldId))
A_CLASS_DEF(Formula, AObject, A_CREATE)
A_FIELDS(Formula, 0, A_F(m_tokens))
A_CLASS_DEF(FormulaUpgradeHackExpression, Expression, A_CREATE)
A_FIELDS(FormulaUpgradeHackExpression, 0, A_F(m_formula), A_F(m_text))

// ---- Token formulas --------------------------------------------------------------------------------------------

FormulaToken::~FormulaToken() = default;
Formula::~Formula() = default;

void Formula::append(FormulaToken* token) { m_tokens.append(Owner<FormulaToken>(token)); }

AString Formula::getString(const FormulaHelper& helper) const {
    AString text;
    for (int i = 0; i < m_tokens.size(); ++i) {
        AString word = m_tokens[i]->getText();
        // Plain tokens supply their own text; only these two kinds need the helper to turn an id
        // into a word.
        if (asKindOf<const FormulaTokenParam>(m_tokens[i]) || asKindOf<const FormulaTokenScheduleField>(m_tokens[i]))
            helper.getTokenString(*m_tokens[i], &word);
        // Words are joined by single spaces: with FormulaHelperFamily, a parameter named Width
        // followed by the tokens * and 2 gives "[Width] * 2".
        text = text.isEmpty() ? word : text + " " + word;
    }
    return text;
}

// Looks the name up at the time of the call, so a renamed parameter appears under its new name.
// Without a definition `text` stays as the caller set it, which in Formula::getString is the
// token's own text.
void FormulaHelperFamily::getTokenString(const FormulaToken& token, AString* text) const {
    auto* param = asKindOf<const FormulaTokenParam>(&token);
    const ParamDef* definition = param ? getParamDef(m_doc, param->getParamId()) : nullptr;
    if (definition)
        *text = "[" + definition->getName() + "]";
    else
        A_WARN("An old formula refers to a missing parameter");
}

// The caller owns the new token and can hand it on to Formula::append.
FormulaToken* FormulaHelperFamily::makeVariableToken(const AString& name) const { return new FormulaToken(name); }

// ---- Formulas that can't be converted yet ----------------------------------------------------------------------

FormulaUpgradeHackExpression::FormulaUpgradeHackExpression(Owner<Formula> formula) : m_formula(std::move(formula)) {}
FormulaUpgradeHackExpression::~FormulaUpgradeHackExpression() = default;

// Fails without writing the result, so callers must not read it.
Err FormulaUpgradeHackExpression::evaluate(const FormulaEvaluateHelper&, ParamStorage*) const { return Err_Failure; }

namespace {

// A representation for comparing formulas that doesn't depend on names.
class TokenNumbers : public FormulaHelper {
public:
    void getTokenString(const FormulaToken& token, AString* text) const override {
        if (auto* param = asKindOf<const FormulaTokenParam>(&token))
            *text = AString::format("#%d", param->getParamId().getInt());
        else if (auto* field = asKindOf<const FormulaTokenScheduleField>(&token))
            *text = AString::format("@%d", field->getFieldId());
    }
    FormulaToken* makeVariableToken(const AString& name) const override { return new FormulaToken(name); }
};

}  // namespace

// Compares texts. A token list is written with ids, so parameter 12 plus one becomes "#12 + 1"
// whatever the parameter is called. The cast is unchecked: `other` must be of this class.
int FormulaUpgradeHackExpression::compareNode(const Expression& other) const {
    auto describe = [](const FormulaUpgradeHackExpression& expression) {
        return expression.m_formula ? expression.m_formula->getString(TokenNumbers()) : expression.m_text;
    };
    return describe(*this).compare(describe(static_cast<const FormulaUpgradeHackExpression&>(other)));
}

Owner<Expression> FormulaUpgradeHackExpression::cloneNode(const FormulaModifier*) const {
    if (!m_formula)
        return Owner<Expression>(new FormulaUpgradeHackExpression(m_text));
    // The formula owns its tokens, so the copy needs new ones. Ids are taken over unchanged,
    // whatever modifier is passed.
    Owner<Formula> copy(new Formula);
    for (int i = 0; i < m_formula->getTokens().size(); ++i) {
        const FormulaToken* token = m_formula->getTokens()[i];
        // The derived kinds must be tested first: each is also a FormulaToken, and copying it as
        // plain text would lose its id.
        if (auto* param = asKindOf<const FormulaTokenParam>(token))
            copy->append(new FormulaTokenParam(param->getParamId()));
        else if (auto* field = asKindOf<const FormulaTokenScheduleField>(token))
            copy->append(new FormulaTokenScheduleField(field->getFieldId()));
        else
            copy->append(new FormulaToken(token->getText()));
    }
    return Owner<Expression>(new FormulaUpgradeHackExpression(std::move(copy)));
}

// ---- Formulas stored separately from the parameters ------------------------------------------------------------

void FamilyFormulaUpgrade::recordFormula(ElementId elementId, ElementId paramId, const AString& text) {
    // Creates the element's entry on first use, which is what hasFormulas looks for. A later text
    // for the same parameter replaces the earlier one.
    m_recorded[elementId][paramId] = text;
}

// Old elements stored formulas as texts in their own parameters, starting with an equals sign.
void FamilyFormulaUpgrade::collectCurrentFormulas(const Element* element) {
    Arr<ElementId> ids;
    element->getAStringParams().listParams(&ids);
    for (int i = 0; i < ids.size(); ++i) {
        const AString text = *element->getAStringParams().getParam(ids[i]);
        // The equals sign is dropped: "=Width / 2" is recorded as "Width / 2".
        if (!text.isEmpty() && text.c_str()[0] == '=')
            recordFormula(element->getId(), ids[i], AString(text.c_str() + 1));
    }
}

void FamilyFormulaUpgrade::updateFamilyParams(ElementId elementId, ADocument* doc, FamilyParams* params) const {
    auto recorded = m_recorded.find(elementId);
    if (recorded == m_recorded.end())
        return;
    const FamilyFormulaParseHelper helper(doc, *params);
    for (const auto& [paramId, text] : recorded->second) {
        const ParamDef* definition = getParamDef(doc, paramId);
        FormulaUnits units;
        Owner<Expression> expression;
        // Parameters outside the set are skipped, and a formula that is already there takes
        // precedence over the recorded text.
        if (!params->lookup(paramId) || params->getExpression(paramId))
            continue;
        // Each step needs the one before it: the definition yields the units, the parser uses
        // them, and setExpression can still refuse the parsed tree, for example because of a
        // cycle.
        const bool isTaken = definition && definition->getFormulaUnits(&units) &&
                             parseExpression(helper, getAUnitsForFormula(doc), text, units, &expression) &&
                             params->setExpression(paramId, expression.get(), doc) == Err_Success;
        // Whichever step failed, the text itself is then offered as the formula, so that it isn't
        // lost.
        const FormulaUpgradeHackExpression kept(text);
        if (!isTaken && params->setExpression(paramId, &kept, doc) != Err_Success)
            A_WARN("The old formula '" + text + "' can't be kept");
    }
}

Owner<Expression> upgradeExpInExpression(const Expression& expression) { return expression.clone(); }
