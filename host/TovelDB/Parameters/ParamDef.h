// The definition of a parameter: its name, the type of its values, and how they are displayed and parsed. Built-in
// parameters, which have negative ids, are defined in a common table (ParamTable); others own their definition
// (ParamElem).
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/ResourceId.h"
#include "Ostrel/WeakPointer.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/ParamEnumerations.h"
#include "TovelDB/Parameters/ParamStorage.h"

#include <climits>

class ADocument;
class FamilyBase;
class GText;
class ParamDef;
struct FormulaUnits;
struct ParamTypeSpec;

// The choices of a parameter in display order.
class ComboChoiceList {
public:
    void clear() { m_choices.clear(); }
    void setStorageType(StorageTypeEnum::Enum type) { m_type = type; }
    StorageTypeEnum::Enum getStorageType() const { return m_type; }
    void add(int value) { m_choices.append(ParamStorage(value)); }
    void add(ElementId value) { m_choices.append(ParamStorage(value)); }
    int size() const { return m_choices.size(); }
    const ParamStorage& operator[](int index) const { return m_choices[index]; }
    bool contains(const ParamStorage& value) const;
    void sort(const ADocument* doc, const ParamDef* definition);  // by their texts

private:
    StorageTypeEnum::Enum m_type = StorageTypeEnum::STU_INT;
    Arr<ParamStorage> m_choices;
};

class ParamDef : public AObject, public ReferenceableClass {
    A_CLASS(ParamDef)
public:
    explicit ParamDef(ElementId id = ElementId()) : m_id(id) {}
    ~ParamDef() override;

    ElementId getParamId() const { return m_id; }
    void setId_(ElementId id) { m_id = id; }
    // The name of a built-in parameter without an explicit one is derived from its constant.
    AString getName() const;
    void setName_(const AString& name) { m_name = name; }
    StorageTypeEnum::Enum getStorageType() const { return getStorageType_(); }
    bool isReadOnly() const { return m_isReadOnly; }
    void setReadOnly(bool readOnly) { m_isReadOnly = readOnly; }

    // False if the value can't be formatted or parsed; it then stays unchanged and `error` gives the reason.
    bool formatString(const ADocument* doc, const ParamStorage& value, AString* text,
                      const FormatOptions& options = FormatOptions(),
                      const FormatIntent& intent = FormatIntent()) const;
    bool scanString(ADocument* doc, const AString& text, ParamStorage* value, AString* error = nullptr,
                    const FormatOptions& options = FormatOptions()) const;
    // Whether the value has the right type and is allowed.
    bool isValidValue(const ADocument* doc, const ParamStorage& value) const;

    // Negative, 0 or positive; values of other types come last.
    int compareValues(const ADocument* doc, const ParamStorage& a, const ParamStorage& b) const {
        return compareValuesImpl(doc, a, b);
    }
    virtual bool isAcceptableInFormulas() const;

    // The units of the values; false if the parameter can't be used in formulas.
    virtual bool getFormulaUnits(FormulaUnits*) const { return false; }
    // The type and unit; false if it can't describe this definition.
    virtual bool getTypeSpec(ParamTypeSpec*) const { return false; }

protected:
    virtual bool formatStringImpl(const ADocument* doc, const ParamStorage& value, AString* text,
                                  const FormatOptions& options, const FormatIntent& intent) const;
    virtual bool scanStringImpl(ADocument* doc, const AString& text, ParamStorage* value, AString* error,
                                const FormatOptions& options) const;
    virtual StorageTypeEnum::Enum getStorageType_() const = 0;
    virtual bool isValidValueImpl(const ADocument*, const ParamStorage&) const { return true; }
    virtual int compareValuesImpl(const ADocument* doc, const ParamStorage& a, const ParamStorage& b) const;

private:
    ElementId m_id;
    AString m_name;
    bool m_isReadOnly = false;
    bool m_requireUnique = false;
};

class ParamDefValue : public ParamDef {
    A_CLASS(ParamDefValue)
public:
    explicit ParamDefValue(ElementId id = ElementId(), UnitType::Enum unitType = UnitType::Length,
                           AllowedValues::Enum allowed = AllowedValues::Offset, bool flag = false)
        : ParamDef(id), m_unitType(unitType), m_allowed(allowed), m_flag(flag) {}
    UnitType::Enum getUnitType() const { return m_unitType; }
    bool getFormulaUnits(FormulaUnits* units) const override;
    bool getTypeSpec(ParamTypeSpec* type) const override;

protected:
    bool formatStringImpl(const ADocument* doc, const ParamStorage& value, AString* text, const FormatOptions& options,
                          const FormatIntent& intent) const override;
    bool scanStringImpl(ADocument* doc, const AString& text, ParamStorage* value, AString* error,
                        const FormatOptions& options) const override;
    StorageTypeEnum::Enum getStorageType_() const override { return StorageTypeEnum::STU_DOUBLE; }
    bool isValidValueImpl(const ADocument* doc, const ParamStorage& value) const override;

private:
    UnitType::Enum m_unitType;
    AllowedValues::Enum m_allowed;
    bool m_flag;
};

class ParamDefInt : public ParamDef {
    A_CLASS(ParamDefInt)
public:
    explicit ParamDefInt(ElementId id = ElementId(), int lowest = INT_MIN, int highest = INT_MAX)
        : ParamDef(id), m_lowest(lowest), m_highest(highest) {}
    int getLowest() const { return m_lowest; }
    bool getFormulaUnits(FormulaUnits* units) const override;
    bool getTypeSpec(ParamTypeSpec* type) const override;

protected:
    StorageTypeEnum::Enum getStorageType_() const override { return StorageTypeEnum::STU_INT; }
    bool isValidValueImpl(const ADocument* doc, const ParamStorage& value) const override;

private:
    int m_lowest;
    int m_highest;
};

class ParamDefYesNo : public ParamDef {
    A_CLASS(ParamDefYesNo)
public:
    explicit ParamDefYesNo(ElementId id = ElementId(), ElementId = ElementId(), bool = false) : ParamDef(id) {}
    bool getFormulaUnits(FormulaUnits* units) const override;
    bool getTypeSpec(ParamTypeSpec* type) const override;

protected:
    bool formatStringImpl(const ADocument* doc, const ParamStorage& value, AString* text, const FormatOptions& options,
                          const FormatIntent& intent) const override;
    bool scanStringImpl(ADocument* doc, const AString& text, ParamStorage* value, AString* error,
                        const FormatOptions& options) const override;
    StorageTypeEnum::Enum getStorageType_() const override { return StorageTypeEnum::STU_INT; }
    bool isValidValueImpl(const ADocument* doc, const ParamStorage& value) const override;
};

class ParamDefString : public ParamDef {
    A_CLASS(ParamDefString)
public:
    explicit ParamDefString(ElementId id = ElementId(), bool = true) : ParamDef(id) {}
    bool getFormulaUnits(FormulaUnits* units) const override;
    bool getTypeSpec(ParamTypeSpec* type) const override;

protected:
    StorageTypeEnum::Enum getStorageType_() const override { return StorageTypeEnum::STU_STRING; }
};

// A text that is typed or selected in a dialog.
class ParamDefBrowseEdit : public ParamDefString {
    A_CLASS(ParamDefBrowseEdit)
public:
    explicit ParamDefBrowseEdit(ElementId id = ElementId()) : ParamDefString(id) {}
    bool getTypeSpec(ParamTypeSpec*) const override { return false; }
};

class ParamDefTextBrowseEdit : public ParamDefBrowseEdit {
    A_CLASS(ParamDefTextBrowseEdit)
public:
    explicit ParamDefTextBrowseEdit(ElementId id = ElementId(), bool = false) : ParamDefBrowseEdit(id) {}
    bool getTypeSpec(ParamTypeSpec* type) const override;
};

// A button that opens something; its value is a number.
class ParamDefButton : public ParamDef {
    A_CLASS(ParamDefButton)
public:
    explicit ParamDefButton(ElementId id = ElementId()) : ParamDef(id) {}

protected:
    StorageTypeEnum::Enum getStorageType_() const override { return StorageTypeEnum::STU_INT; }
};

class ParamDefFixtureUnit : public ParamDef {
    A_CLASS(ParamDefFixtureUnit)
public:
    explicit ParamDefFixtureUnit(ElementId id = ElementId()) : ParamDef(id) {}
    bool getFormulaUnits(FormulaUnits* units) const override;

protected:
    StorageTypeEnum::Enum getStorageType_() const override { return StorageTypeEnum::STU_DOUBLE; }
};

class ParamDefElementId : public ParamDef {
    A_CLASS(ParamDefElementId)
public:
    explicit ParamDefElementId(ElementId id = ElementId()) : ParamDef(id) {}

protected:
    // Elements are displayed by name, with their id if the name is ambiguous. Ids can also be typed.
    bool formatStringImpl(const ADocument* doc, const ParamStorage& value, AString* text, const FormatOptions& options,
                          const FormatIntent& intent) const override;
    bool scanStringImpl(ADocument* doc, const AString& text, ParamStorage* value, AString* error,
                        const FormatOptions& options) const override;
    StorageTypeEnum::Enum getStorageType_() const override { return StorageTypeEnum::STU_ELEMENTID; }
    // The elements that a text can refer to; false if there are too many to list.
    virtual bool listCandidates(const ADocument*, kvo::Set<ElementId>*) const { return false; }
};

class ParamDefMaterialBrowse : public ParamDefElementId {
    A_CLASS(ParamDefMaterialBrowse)
public:
    explicit ParamDefMaterialBrowse(ElementId id = ElementId(), int = 0, int = -1) : ParamDefElementId(id) {}
    bool getTypeSpec(ParamTypeSpec* type) const override;

protected:
    bool listCandidates(const ADocument* doc, kvo::Set<ElementId>* ids) const override;
    bool isValidValueImpl(const ADocument* doc, const ParamStorage& value) const override;
};

class ParamDefImageSymbolBrowseEdit : public ParamDefElementId {
    A_CLASS(ParamDefImageSymbolBrowseEdit)
public:
    explicit ParamDefImageSymbolBrowseEdit(ElementId id = ElementId()) : ParamDefElementId(id) {}
    bool getTypeSpec(ParamTypeSpec* type) const override;
};

// A level. Other ids are refused, except -1 if there is a choice for none.
class ParamDefLevel : public ParamDefElementId {
    A_CLASS(ParamDefLevel)
public:
    explicit ParamDefLevel(ElementId id = ElementId()) : ParamDefElementId(id) {}
    void setNoneChoice(bool offered, const AString& text);
    void setNoneChoice(bool offered, const ResourceId& text);

protected:
    bool formatStringImpl(const ADocument* doc, const ParamStorage& value, AString* text, const FormatOptions& options,
                          const FormatIntent& intent) const override;
    bool scanStringImpl(ADocument* doc, const AString& text, ParamStorage* value, AString* error,
                        const FormatOptions& options) const override;
    bool listCandidates(const ADocument* doc, kvo::Set<ElementId>* ids) const override;
    bool isValidValueImpl(const ADocument* doc, const ParamStorage& value) const override;

private:
    bool m_hasNoneChoice = false;
    AString m_noneText;
};

class ParamDefLevelsAndNamedRefPlanes : public ParamDefElementId {
    A_CLASS(ParamDefLevelsAndNamedRefPlanes)
public:
    explicit ParamDefLevelsAndNamedRefPlanes(ElementId id = ElementId()) : ParamDefElementId(id) {}

protected:
    bool listCandidates(const ADocument* doc, kvo::Set<ElementId>* ids) const override;
};

// A type of any class, optionally limited to one category.
class ParamDefElemType : public ParamDefElementId {
    A_CLASS(ParamDefElemType)
public:
    explicit ParamDefElemType(ElementId id = ElementId(), ElementId categoryId = ElementId())
        : ParamDefElementId(id), m_categoryId(categoryId) {}
    ElementId getCategoryId() const { return m_categoryId; }
    AString getNameWithCategoryIfExists(const ADocument* doc) const;  // "Name<Category>", if it has a category

protected:
    bool listCandidates(const ADocument* doc, kvo::Set<ElementId>* ids) const override;

private:
    ElementId m_categoryId;
};

// A type of a loaded family in a given category.
class ParamDefFamType : public ParamDefElementId {
    A_CLASS(ParamDefFamType)
public:
    explicit ParamDefFamType(ElementId id = ElementId(), ElementId categoryId = ElementId())
        : ParamDefElementId(id), m_categoryId(categoryId) {}
    ElementId getCategoryId() const { return m_categoryId; }
    bool getTypeSpec(ParamTypeSpec* type) const override;
    // "Family : Type"; false if the id isn't a type. The text is empty for -1.
    bool getValueText(const ADocument* doc, ElementId typeId, AString* text) const;

    // The master types of the category in the document and in the family's content document, plus -1 if `withNone` is
    // set.
    static void addPossibleValues(const ADocument* doc, const FamilyBase* family, ElementId categoryId,
                                  kvo::Set<ElementId>* values, bool withNone);

protected:
    bool formatStringImpl(const ADocument* doc, const ParamStorage& value, AString* text, const FormatOptions& options,
                          const FormatIntent& intent) const override;
    bool scanStringImpl(ADocument* doc, const AString& text, ParamStorage* value, AString* error,
                        const FormatOptions& options) const override;
    bool isValidValueImpl(const ADocument* doc, const ParamStorage& value) const override;

private:
    ElementId m_categoryId;
};

// One of several choices. Subclasses provide the list and the texts; values are integers or element ids.
class ParamDefCombo : public ParamDef {
    A_CLASS(ParamDefCombo)
public:
    explicit ParamDefCombo(ElementId id = ElementId()) : ParamDef(id) {}

    // The choices for the selected elements, which may be null.
    virtual void getChoiceList(ADocument*, const Arr<ElementId>* /*selected*/, ComboChoiceList* list) const {
        list->clear();
    }
    virtual bool getChoiceText(const ADocument*, ElementId, AString*) const { return false; }
    virtual bool getChoiceText(const ADocument*, int, AString*) const { return false; }
    virtual bool canFilter() const { return false; }
    virtual void getChoiceListForFilter(const ADocument* doc, ComboChoiceList* list) const;

protected:
    bool formatStringImpl(const ADocument* doc, const ParamStorage& value, AString* text, const FormatOptions& options,
                          const FormatIntent& intent) const override;
    bool scanStringImpl(ADocument* doc, const AString& text, ParamStorage* value, AString* error,
                        const FormatOptions& options) const override;
    StorageTypeEnum::Enum getStorageType_() const override { return StorageTypeEnum::STU_INT; }
    bool isValidValueImpl(const ADocument* doc, const ParamStorage& value) const override;
};

// A fixed list of choices. Other values are refused.
class ParamDefComboStatic : public ParamDefCombo {
    A_CLASS(ParamDefComboStatic)
public:
    explicit ParamDefComboStatic(ElementId id = ElementId()) : ParamDefCombo(id) {}
    void add(int value, const AString& text);
    void add(int value, const ResourceId& text);

    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
    bool getChoiceText(const ADocument* doc, int value, AString* text) const override;
    using ParamDefCombo::getChoiceText;

private:
    struct Choice {
        int m_value = 0;
        AString m_text;
    };
    Arr<Choice> m_choices;  // not stored, because only built-in definitions use it
};

// The types of a category that the subclass accepts.
class ParamDefFamilyTag : public ParamDefCombo {
    A_CLASS(ParamDefFamilyTag)
public:
    ParamDefFamilyTag() = default;
    ParamDefFamilyTag(ElementId id, ElementId categoryId, bool withNone, const ResourceId& noneText);
    virtual bool canBeChoosen(ADocument* doc, ElementId typeId) const;

    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
    bool getChoiceText(const ADocument* doc, ElementId typeId, AString* text) const override;
    using ParamDefCombo::getChoiceText;

protected:
    StorageTypeEnum::Enum getStorageType_() const override { return StorageTypeEnum::STU_ELEMENTID; }

private:
    ElementId m_categoryId;
    bool m_withNone = false;
    AString m_noneText;
};

// The definition of a parameter, or null.
const ParamDef* getParamDef(const ADocument* doc, ElementId id);
