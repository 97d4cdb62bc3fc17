/*
 * Keeps the columns of a schedule, finds the parameters they show and parses formulas over them.
 * Columns come from given texts, parameters or formulas, and all go through append, which hands
 * out the permanent ids that formula expressions store. While a formula is parsed,
 * ScheduleFormulaParseHelper turns names into these ids and supplies units from the columns'
 * definitions. When parameters are deleted, updateForDeletion uses the same search as addField by
 * name to find a replacement before it gives up a column.
 */
#include "Annora/ScheduleSchema.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Search/ElemIter.h"

#include <algorithm>

namespace {
// Earlier documents stored headings alone. Each becomes a column of given texts, in the same
// order, so that three headings in an empty schema get the ids 0, 1 and 2.
struct OldScheduleSchema {
    Arr<AString> m_headings;
};
void takeHeadings(ScheduleSchema& schema, Arr<AString>& headings, const ClassUpgradeContext&) {
    for (const AString& heading : headings)
        schema.addTexts(heading);
}
}  // namespace

A_CLASS_DEF(ScheduleField, AObject, A_CREATE)
A_FIELDS(ScheduleField, 1, A_F(m_id), A_F(m_heading), A_F(m_paramId), A_F(m_formula), A_F(m_formulaDef),
         A_F(m_firstName))
A_CLASS_DEF(ScheduleSchema, AObject, A_CREATE)
A_FIELDS(ScheduleSchema, 2, A_F(m_title), A_RETIRED(OldScheduleSchema, m_headings, takeHeadings), A_F(m_titleBlockId),
         A_F(m_categoryId), A_F(m_noteFamilyId), A_F(m_fields), A_F(m_nextFieldId))

bool isOfSameKind(const ParamDef& one, const ParamDef& other) {
    // Two numeric definitions must agree in unit type, so a length and an area differ although
    // both are ParamDefValue. All other pairs are compared by class.
    const auto *number = asKindOf<const ParamDefValue>(&one), *otherNumber = asKindOf<const ParamDefValue>(&other);
    return number && otherNumber ? number->getUnitType() == otherNumber->getUnitType()
                                 : one.getRuntimeClass() == other.getRuntimeClass();
}

// ---- Columns --------------------------------------------------------------------------------------------------------

const ParamDef* ScheduleField::getParamDef_(const ADocument* doc) const {
    // A formula's definition belongs to the field and takes precedence; that of a parameter is
    // looked up in the document each time and may be null.
    return m_formulaDef ? m_formulaDef.get() : m_paramId.isValid() ? getParamDef(doc, m_paramId) : nullptr;
}

AString ScheduleField::getName(const ADocument* doc) const {
    // The definition of a formula is passed over because addFormula creates it from a unit type
    // without a parameter. The heading also stands in when a parameter's definition can't be
    // found.
    const ParamDef* definition = m_formulaDef ? nullptr : getParamDef_(doc);
    return definition ? definition->getName() : m_heading;
}

bool ScheduleField::acceptableInFormulas_(const ADocument* doc) const {
    // Columns of given texts have no definition and are thus excluded, while the result of a
    // formula can serve in later formulas.
    const ParamDef* definition = getParamDef_(doc);
    return definition && definition->isAcceptableInFormulas();
}

ScheduleSchema::ScheduleSchema(const AString& title, const Arr<AString>& headings) : m_title(title) {
    for (const AString& heading : headings)
        addTexts(heading);
}

// Ids come from a counter and not from the position, so they aren't reused: after removing field 1
// of 0, 1 and 2, the next one gets 3. The reference points into m_fields and must not be kept
// across further additions or removals.
ScheduleField& ScheduleSchema::append(const AString& heading, ElementId paramId) {
    m_fields.append(ScheduleField(m_nextFieldId++, heading, paramId));
    return m_fields.back();
}

// Null if the column has been removed, which formulas that still hold its id must expect. The
// pointer is valid only while m_fields isn't changed.
const ScheduleField* ScheduleSchema::findField(int fieldId) const {
    const auto found = std::find_if(m_fields.begin(), m_fields.end(),
                                    [fieldId](const ScheduleField& field) { return field.getFieldId() == fieldId; });
    return found == m_fields.end() ? nullptr : &*found;
}

Arr<AString> ScheduleSchema::getHeadings() const {
    Arr<AString> headings;
    for (const ScheduleField& field : m_fields)
        headings.append(field.getColumnHeading());
    return headings;
}

void ScheduleSchema::addField(const ADocument* doc, ElementId paramId, const AString& heading) {
    ScheduleField& field = append(heading, paramId);
    // The heading must be filled before the first name is taken, since getName falls back to it. A
    // parameter "Width" with heading "W" keeps "W" as heading and "Width" as first name.
    if (heading.isEmpty())
        field.setColumnHeading(field.getName(doc));
    field.m_firstName = field.getName(doc);
}

// A match in the note family, or without one in a family of the category, ends the search at once.
// Otherwise the first match elsewhere is returned, including parameters without a family, and an
// invalid id if there is none. Parameters without a definition are skipped first, so isMeant may
// dereference it.
ElementId ScheduleSchema::findParam(const ADocument* doc, const kvo::Closure1<const ParamElem&, bool>& isMeant) const {
    ElementId ofOthers;
    for (ElemIter it(*doc, ParamElem::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const auto& param = *static_cast<const ParamElem*>(it.getElement());
        if (!param.getParamDef() || !isMeant(param))
            continue;
        const auto* family = doc->getElementAs<FamilyBase>(param.getFamilyId());
        if (family && (m_noteFamilyId.isValid() ? family->getId() == m_noteFamilyId
                                                : family->getFamilyCategoryId() == m_categoryId))
            return param.getId();
        if (!ofOthers.isValid())
            ofOthers = param.getId();
    }
    return ofOthers;
}

bool ScheduleSchema::addField(const ADocument* doc, const char* name) {
    const ElementId id =
        findParam(doc, [&](const ParamElem& param) { return param.getParamDef()->getName() == AString(name); });
    if (id.isValid())
        addField(doc, id);
    return id.isValid();
}

bool ScheduleSchema::addFormula(const ADocument* doc, const AString& heading, const AString& text,
                                UnitType::Enum unitType, StdMessage* message) {
    Owner<Expression> formula;
    // Only the columns added so far can be found, so a formula can't refer to itself. Parsing
    // comes before append, so a failure leaves the schema unchanged.
    if (!parseExpression(ScheduleFormulaParseHelper(doc, *this), getAUnitsForFormula(doc), text,
                         getFormulaUnitsOfUnitType(unitType), &formula, message))
        return false;
    ScheduleField& field = append(heading);
    field.setExpression(std::move(formula));
    // Gives the column a definition with the unit of its result, by which later formulas can use
    // it and check their units.
    field.m_formulaDef.reset(new ParamDefValue(ElementId(), unitType));
    return true;
}

// ---- Deletion -------------------------------------------------------------------------------------------------------

void ScheduleSchema::addDeletionParents(kvo::Set<ElementId>* parents, kvo::Set<ElementId>* referenced) const {
    // Unset ids are -1 and are left out, like all negative ones. The title block, family and
    // category are parents, whereas the parameters of columns are only referenced: losing one
    // costs a column and not the schedule.
    for (ElementId id : {m_titleBlockId, m_noteFamilyId, m_categoryId})
        if (id.getInt() >= 0)
            parents->insert(id);
    for (const ScheduleField& field : m_fields)
        if (referenced && field.getParameterId().getInt() >= 0)
            referenced->insert(field.getParameterId());
}

bool ScheduleSchema::updateForDeletion(const ADocument* doc, const kvo::Closure1<ElementId, bool>& isDeleted) {
    bool hasChanged = false;
    // Goes backwards so that removing column i doesn't shift the ones still to be visited.
    for (int i = m_fields.size() - 1; i >= 0; --i) {
        const ElementId id = m_fields[i].getParameterId();
        if (id.getInt() < 0 || !isDeleted(id))
            continue;
        // The name and kind are read from the parameter being deleted, so this must run while its
        // definition can still be looked up. If it can't, nothing matches and the column is
        // removed.
        const ParamDef* gone = getParamDef(doc, id);
        const ElementId namesake = findParam(doc, [&](const ParamElem& param) {
            return gone && !isDeleted(param.getId()) && param.getParamDef()->getName() == gone->getName() &&
                   isOfSameKind(*param.getParamDef(), *gone);
        });
        // Only the parameter is exchanged. The column keeps its id and heading, so formulas that
        // refer to it remain valid.
        if (namesake.isValid())
            m_fields[i].setParameterId_(namesake);
        else
            removeField(i);
        hasChanged = true;
    }
    return hasChanged;
}

// ---- Formulas ------------------------------------------------------------------------------------------------------

bool ScheduleFormulaParseHelper::lookupVariable(const AString& name, Owner<Expression>* variable,
                                                StdMessage* message) const {
    Arr<const ScheduleField*> found;
    const auto find = [&](const auto& getText) {
        for (int i = 0; i < m_schema.getFieldCount(); ++i)
            if (const ScheduleField& field = m_schema.getField(i);
                field.acceptableInFormulas_(getDocAccess()) && getText(field) == name)
                found.append(&field);
    };
    // Headings are tried only if no name matches. If one column shows "Width" under the heading
    // "Depth" and another shows the parameter "Depth", then "Depth" means the second.
    find([this](const ScheduleField& field) { return field.getName(getDocAccess()); });
    if (found.empty())
        find([](const ScheduleField& field) { return field.getColumnHeading(); });
    // Two matches, such as the same parameter in two columns, are an error instead of a choice of
    // the first. The expression stores the id, so later renaming doesn't affect it.
    if (found.size() == 1)
        *variable = Owner<Expression>(new ScheduleFieldExpression(found[0]->getFieldId()));
    else if (message)
        *message = StdMessage(found.empty() ? ResourceId("IDS_SCHEDULE_FORMULA_BAD_VARIABLE", 11904)
                                            : ResourceId("IDS_SCHEDULE_FORMULA_AMBIGUOUS_VARIABLE", 11905),
                              name);
    return found.size() == 1;
}

// False for expressions that aren't columns, for removed columns and for those without a
// definition.
bool ScheduleFormulaParseHelper::getVariableUnits(const Expression* variable, FormulaUnits* units) const {
    const auto* named = asKindOf<const ScheduleFieldExpression>(variable);
    const ScheduleField* field = named ? m_schema.findField(named->getFieldId()) : nullptr;
    const ParamDef* definition = field ? field->getParamDef_(getDocAccess()) : nullptr;
    return definition && definition->getFormulaUnits(units);
}
