// What a schedule lists: the elements of a category, or the notes of a family, and a column for each thing to say of
// them. Without either it shows the rows that it was given.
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

// Whether a column can show values of both.
bool isOfSameKind(const ParamDef& one, const ParamDef& other);

// A column. Formulas name others by their ids, which stay.
class ScheduleField : public AObject {
    A_CLASS(ScheduleField)
public:
    ScheduleField() = default;
    ScheduleField(int id, const AString& heading, ElementId paramId = ElementId())
        : m_id(id), m_heading(heading), m_paramId(paramId) {}

    int getFieldId() const { return m_id; }
    const AString& getColumnHeading() const { return m_heading; }
    void setColumnHeading(const AString& heading) { m_heading = heading; }
    ElementId getParameterId() const { return m_paramId; }  // -1 for a formula, and for texts that were given
    void setParameterId_(ElementId id) { m_paramId = id; }
    // Of the parameter when the column was added. Its family may call it otherwise now, and others still so.
    const AString& getFirstName() const { return m_firstName; }
    const Expression* getExpression_() const { return m_formula.get(); }
    void setExpression(Owner<Expression> formula) { m_formula.reset(formula.release()); }
    // By which formulas name the column: that of its parameter, or else its heading.
    AString getName(const ADocument* doc) const;
    const ParamDef* getParamDef_(const ADocument* doc) const;  // of its values; null for given texts
    bool acceptableInFormulas_(const ADocument* doc) const;

private:
    friend class ScheduleSchema;
    int m_id = -1;
    AString m_heading;
    ElementId m_paramId;
    AString m_firstName;
    SharedConst<Expression> m_formula;
    SharedConst<ParamDef> m_formulaDef;  // what the formula results in
};

class ScheduleSchema : public AObject {
    A_CLASS(ScheduleSchema)
public:
    explicit ScheduleSchema(const AString& title = AString(), const Arr<AString>& headings = {});
    const AString& getAltScheduleTitle_() const { return m_title; }
    void setAltScheduleTitle_(const AString& title) { m_title = title; }
    ElementId getTitleBlockId_() const { return m_titleBlockId; }  // valid for those that belong to a title block
    void setTitleBlockId_(ElementId id) { m_titleBlockId = id; }

    ElementId getCategoryId() const { return m_categoryId; }
    void setCategoryId(ElementId id) { m_categoryId = id; }
    ElementId getNoteFamilyId() const { return m_noteFamilyId; }
    void setNoteFamilyId(ElementId id) { m_noteFamilyId = id; }
    bool isFilled() const { return m_categoryId.isValid() || m_noteFamilyId.isValid(); }  // from the document

    // ---- Columns --------------------------------------------------------------------------------------------------
    int getFieldCount() const { return m_fields.size(); }
    const ScheduleField& getField(int index) const { return m_fields[index]; }
    ScheduleField& getField(int index) { return m_fields[index]; }
    int getFieldId(int index) const { return index < 0 ? -1 : m_fields[index].getFieldId(); }
    const ScheduleField* findField(int fieldId) const;
    void removeField(int index) { m_fields.removeAt(index); }
    Arr<AString> getHeadings() const;
    void addTexts(const AString& heading) { append(heading); }  // that are given with the rows
    // The heading is the parameter's name unless another one is given.
    void addField(const ADocument* doc, ElementId paramId, const AString& heading = AString());
    // What the families in the document call so, those of the category before others. False when none has such a
    // parameter.
    bool addField(const ADocument* doc, const char* name);
    // Of the columns before it. False, with the reason, when it can't be read or results in something else.
    bool addFormula(const ADocument* doc, const AString& heading, const AString& formula, UnitType::Enum unitType,
                    StdMessage* message = nullptr);

    void addDeletionParents(kvo::Set<ElementId>* parents, kvo::Set<ElementId>* referenced) const;
    // Whether columns have gone, or show what other families call so.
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

// Names in the formulas of a schedule are those of its columns.
class ScheduleFormulaParseHelper : public FormulaParseHelper {
public:
    ScheduleFormulaParseHelper(const ADocument* doc, const ScheduleSchema& schema)
        : FormulaParseHelper(doc), m_schema(schema) {}
    bool lookupVariable(const AString& name, Owner<Expression>* variable, StdMessage* message) const override;
    bool getVariableUnits(const Expression* variable, FormulaUnits* units) const override;

private:
    const ScheduleSchema& m_schema;
};
