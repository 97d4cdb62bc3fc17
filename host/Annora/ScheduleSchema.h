// Defines the contents of a schedule: the elements of a category, or the annotations of a family, with one column per
// parameter. Without either, it displays given rows.
//
//     ScheduleSchema tables("Tables");
//     tables.setCategoryId(OST_Furniture);
//     tables.addField(&doc, FURNITURE_WIDTH);
//     tables.addField(&doc, depth);
//     tables.addFormula(&doc, "Area", "Width * Depth", UnitType::Area);
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/SharedConst.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/ParamDef.h"

class ADocument;
class ParamElem;
class StdMessage;

// Whether a single column can display values of both.
bool isOfSameKind(const ParamDef& one, const ParamDef& other);

// A column. Formulas refer to other columns by their permanent ids.
class ScheduleField : public AObject {
    A_CLASS(ScheduleField)
public:
    ScheduleField() = default;
    ScheduleField(int id, const AString& heading, ElementId paramId = ElementId())
        : m_id(id), m_heading(heading), m_paramId(paramId) {}

    int getFieldId() const { return m_id; }
    const AString& getColumnHeading() const { return m_heading; }
    void setColumnHeading(const AString& heading) { m_heading = heading; }
    ElementId getParameterId() const { return m_paramId; }  // -1 for formulas and given texts
    void setParameterId_(ElementId id) { m_paramId = id; }
    // The parameter's name when the column was added. It may have been renamed in its family since, but not in others.
    const AString& getFirstName() const { return m_firstName; }
    const Expression* getExpression_() const { return m_formula.get(); }
    void setExpression(Owner<Expression> formula) { m_formula.reset(formula.release()); }
    // The name used in formulas: that of the parameter, otherwise the heading.
    AString getName(const ADocument* doc) const;
    const ParamDef* getParamDef_(const ADocument* doc) const;  // definition of the values; null for given texts
    bool acceptableInFormulas_(const ADocument* doc) const;

private:
    friend class ScheduleSchema;
    int m_id = -1;
    AString m_heading;
    ElementId m_paramId;
    AString m_firstName;
    SharedConst<Expression> m_formula;
    SharedConst<ParamDef> m_formulaDef;  // type of the formula's result
};

class ScheduleSchema : public AObject {
    A_CLASS(ScheduleSchema)
public:
    explicit ScheduleSchema(const AString& title = AString(), const Arr<AString>& headings = {});
    const AString& getAltScheduleTitle_() const { return m_title; }
    void setAltScheduleTitle_(const AString& title) { m_title = title; }
    ElementId getTitleBlockId_() const { return m_titleBlockId; }  // valid if the schedule belongs to a title block
    void setTitleBlockId_(ElementId id) { m_titleBlockId = id; }

    ElementId getCategoryId() const { return m_categoryId; }
    void setCategoryId(ElementId id) { m_categoryId = id; }
    ElementId getNoteFamilyId() const { return m_noteFamilyId; }
    void setNoteFamilyId(ElementId id) { m_noteFamilyId = id; }
    bool isFilled() const { return m_categoryId.isValid() || m_noteFamilyId.isValid(); }  // filled from the document

    // ---- Columns --------------------------------------------------------------------------------------------------
    int getFieldCount() const { return m_fields.size(); }
    const ScheduleField& getField(int index) const { return m_fields[index]; }
    ScheduleField& getField(int index) { return m_fields[index]; }
    int getFieldId(int index) const { return index < 0 ? -1 : m_fields[index].getFieldId(); }
    const ScheduleField* findField(int fieldId) const;
    void removeField(int index) { m_fields.removeAt(index); }
    Arr<AString> getHeadings() const;
    void addTexts(const AString& heading) { append(heading); }  // adds a column of given texts
    // Without a heading, the parameter's name is used.
    void addField(const ADocument* doc, ElementId paramId, const AString& heading = AString());
    // Adds the parameter with this name, preferring families of the schedule's category. False if no family has one.
    bool addField(const ADocument* doc, const char* name);
    // Adds a formula based on the previous columns. False, with the reason, if it can't be parsed or has the wrong type
    // of result.
    bool addFormula(const ADocument* doc, const AString& heading, const AString& formula, UnitType::Enum unitType,
                    StdMessage* message = nullptr);

    void addDeletionParents(kvo::Set<ElementId>* parents, kvo::Set<ElementId>* referenced) const;
    // Whether columns were removed, or now use a parameter of the same name from another family.
    bool updateForDeletion(const ADocument* doc, const kvo::Closure1<ElementId, bool>& isDeleted);

private:
    ElementId findParam(const ADocument* doc, const kvo::Closure1<const ParamElem&, bool>& isMeant) const;
    ScheduleField& append(const AString& heading, ElementId paramId = ElementId());

    AString m_title;
    ElementId m_titleBlockId;
    ElementId m_categoryId;
    ElementId m_noteFamilyId;
    Arr<ScheduleField> m_fields;
    int m_nextFieldId = 0;
};

// Resolves names in a schedule's formulas to its columns.
class ScheduleFormulaParseHelper : public FormulaParseHelper {
public:
    ScheduleFormulaParseHelper(const ADocument* doc, const ScheduleSchema& schema)
        : FormulaParseHelper(doc), m_schema(schema) {}
    bool lookupVariable(const AString& name, Owner<Expression>* variable, StdMessage* message) const override;
    bool getVariableUnits(const Expression* variable, FormulaUnits* units) const override;

private:
    const ScheduleSchema& m_schema;
};
