// In older documents, formulas are stored separately from the parameters, or as lists of tokens. Converts them to
// expression trees, also in schedules. If a formula can't be read, the parameter keeps its current value, with a
// warning.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstDataDicts"
#include "Annora/DBViewSchedule.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyFormulaUpgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "Types/FamilySymbol.h"

namespace {

// Calls `work` for each parameter set of a family, type or instance that needs it.
template <class Test, class Work>
void forNeededParams(Element& element, const Test& needsWork, const Work& work) {
    // The const getter does the test, and the ForWrite getter is called just for a set that
    // passes, so sets with nothing to convert aren't opened for writing. An element of another
    // class matches no branch and is left alone.
    if (auto* family = asKindOf<FamilyBase>(&element)) {
        if (needsWork(*family->getDefaultParams()))
            work(family->getDefaultParamsForWrite());
        // Rows are tested and changed one by one, so a family may have some types converted and
        // others untouched. `work` gets a pointer into the row found by its index, so it must not
        // add, remove or reorder rows.
        for (int row = 0; row < family->getFamilyTypeTable()->size(); ++row)
            if (needsWork((*family->getFamilyTypeTable())[row].m_params))
                work(&(*family->getFamilyTypeTableForWrite())[row].m_params);
    } else if (auto* type = asKindOf<FamilySymbol>(&element)) {
        if (needsWork(type->getParams()))
            work(type->getParamsForWrite());
    } else if (auto* instance = asKindOf<FamilyInstance>(&element)) {
        if (needsWork(instance->getInstanceParams()))
            work(instance->getInstanceParamsForWrite());
    }
}

// The cast is the test for an unconverted formula: an expression of another class gives null, and
// the callers then skip the parameter.
const FormulaUpgradeHackExpression* getOldFormula(const FamilyParams& params, ElementId id) {
    return asKindOf<const FormulaUpgradeHackExpression>(params.getExpression(id));
}

bool hasOldFormula(const FamilyParams& params) {
    // One hit is enough, as the answer only decides whether the whole set is opened for writing.
    // Which parameters get converted is tested again for each id in `kConvert`.
    for (int i = 0; i < params.getNumNamedParams(); ++i)
        if (getOldFormula(params, params.getNamedParam(i)))
            return true;
    return false;
}

// Null if it can't be read. The text is empty if there was no formula.
Owner<Expression> readFormula(const FormulaUpgradeHackExpression& old, const FormulaHelper& words,
                              const FormulaParseHelper& names, const ParamDef* definition, AString* text) {
    *text = old.getFormula() ? old.getFormula()->getString(words) : old.getText();
    // The parser gets two kinds of units: those of the document here, and in `units` those that
    // the definition of the parameter or column asks for.
    const AUnits* documentUnits = getAUnitsForFormula(names.getDocAccess());
    FormulaUnits units;
    Owner<Expression> formula;
    // The order of the checks matters: the definition must exist before it is asked for units, and
    // the units must be filled in before parsing. `text` is set ahead of all of them, so the
    // caller can quote it when the result is null.
    if (text->isEmpty()) {
        // Without tokens, an empty text just means that there was no formula. With tokens it means
        // that they gave no text, which deserves a warning.
        if (old.getFormula())
            A_WARN("Formula could not be converted to string in upgrade");
    } else if (!definition) {
        A_WARN("Missing ParamDef in formula upgrade");
    } else if (!definition->getFormulaUnits(&units)) {
        A_WARN("ParamDef not acceptable in formulas in formula upgrade");
    } else if (!parseExpression(names, documentUnits, *text, units, &formula)) {
        A_WARN_SEVERITY(5, AString::format("Error parsing formula in upgrade: %s", text->c_str()));
    } else {
        // The parsed tree goes through one more conversion, and the callers get the result of
        // that, not the tree as parsed.
        return upgradeExpInExpression(*formula);
    }
    return nullptr;
}

void reportUnreadableFormula(const ADocument* doc, const AString& whose, const AString& text) {
    // `text` follows "any more" directly, so callers bring their own punctuation. A parameter
    // Width with the text "; its value is unchanged: a + b" gives "The formula of Width can't be
    // read any more; its value is unchanged: a + b".
    getUpgradeNotes<UpgradeRemarks>(doc).texts.insert("The formula of " + whose + " can't be read any more" + text);
}

void convertFormula(const ADocument* doc, FamilyParams* params, ElementId id, const FormulaUpgradeHackExpression& old) {
    const ParamDef* definition = getParamDef(doc, id);
    AString text;
    const Owner<Expression> formula =
        readFormula(old, FormulaHelperFamily(doc), FamilyFormulaParseHelper(doc, *params), definition, &text);
    // A readable formula can still be refused by the parameter set, and then it is handled below
    // like an unreadable one.
    if (formula && params->setExpression(id, formula, doc) == Err_Success)
        return;
    // `readFormula` has already warned about its own failures, so this warning is just for a tree
    // that was read but refused.
    if (formula)
        A_WARN("Error setting family expression in upgrade");
    // Takes the old expression away, so the parameter is left without a formula and
    // `hasOldFormula` doesn't find it again. Don't use `old` after this; the message below needs
    // only the copy in `text`.
    params->setExpression(id, nullptr);
    if (!text.isEmpty())
        reportUnreadableFormula(doc, definition ? definition->getName() : AString("a parameter"),
                                "; its value is unchanged: " + text);
}

// ---- Schedules ------------------------------------------------------------------------------------------------------

// Converts tokens that refer to columns.
class FormulaHelperSchedule : public FormulaHelper {
public:
    FormulaHelperSchedule(const ADocument* doc, const ScheduleSchema& schema) : m_doc(doc), m_schema(schema) {}
    // A field token whose column isn't in the schema leaves `text` as it was, without a warning.
    // Only a token of another class is reported.
    void getTokenString(const FormulaToken& token, AString* text) const override {
        const auto* named = asKindOf<const FormulaTokenScheduleField>(&token);
        if (const ScheduleField* field = named ? m_schema.findField(named->getFieldId()) : nullptr)
            *text = field->getName(m_doc);
        else if (!named)
            A_WARN("Unexpected token type");
    }
    // The way back from `getTokenString`: looks the name up among the columns. A name that doesn't
    // lead to a column gives a token with the field id -1, not null.
    FormulaToken* makeVariableToken(const AString& name) const override {
        Owner<Expression> variable;
        ScheduleFormulaParseHelper(m_doc, m_schema).lookupVariable(name, &variable, nullptr);
        const auto* named = asKindOf<const ScheduleFieldExpression>(variable.get());
        return new FormulaTokenScheduleField(named ? named->getFieldId() : -1);
    }

private:
    const ADocument* m_doc;
    // Held by reference, so a helper must not outlive the schema. `convertFormulas` creates one
    // for the length of a single call.
    const ScheduleSchema& m_schema;
};

// If a formula can't be read, its column is empty.
void convertFormulas(DBViewSchedule* schedule) {
    const ADocument* doc = schedule->getDocument();
    // Changes are made in this copy and stored at the end. The helpers below look names up in the
    // schedule's own schema, so columns converted earlier in the loop don't affect later ones.
    ScheduleSchema schema = schedule->getSchema_();
    bool isAnyOld = false;
    for (int i = 0; i < schema.getFieldCount(); ++i) {
        ScheduleField& field = schema.getField(i);
        const auto* old = asKindOf<const FormulaUpgradeHackExpression>(field.getExpression_());
        if (!old)
            continue;
        // Set even if the formula turns out to be unreadable, because the column then loses its
        // old expression and the schema has to be stored as well.
        isAnyOld = true;
        AString text;
        Owner<Expression> formula =
            readFormula(*old, FormulaHelperSchedule(doc, schedule->getSchema_()),
                        ScheduleFormulaParseHelper(doc, schedule->getSchema_()), field.getParamDef_(doc), &text);
        if (!formula && !text.isEmpty())
            reportUnreadableFormula(doc, "column " + field.getColumnHeading(), ": " + text);
        field.setExpression(std::move(formula));
    }
    if (isAnyOld)
        schedule->setSchema(schema);
}

}  // namespace

static const Upgrade kTakeTexts("ReplaceFormulasInFamilies", 495, [](Element& element) {
    ADocument* doc = element.getDocument();
    FamilyFormulaUpgrade& old = getUpgradeNotes<FamilyFormulaUpgrade>(doc);
    // Must come before the test below, which asks `old` whether it has formulas for this element.
    if (asKindOf<FamilyBase>(&element))  // formulas of types and components were recorded while reading
        old.collectCurrentFormulas(&element);
    // The test ignores the set and goes by the element's id, so either all parameter sets of an
    // element are updated or none.
    forNeededParams(
        element, [&](const FamilyParams&) { return old.hasFormulas(element.getId()); },
        [&](FamilyParams* params) { old.updateFamilyParams(element.getId(), doc, params); });
});

static const Upgrade kConvert("upgradeFormulasToExpressions", 1007, [](Element& element) {
    const ADocument* doc = element.getDocument();
    if (auto* schedule = asKindOf<DBViewSchedule>(&element))
        convertFormulas(schedule);
    forNeededParams(element, hasOldFormula, [doc](FamilyParams* params) {
        for (ElementId id : params->listFamParams(true, true))
            if (const FormulaUpgradeHackExpression* old = getOldFormula(*params, id))
                convertFormula(doc, params, id, *old);
    });
});
