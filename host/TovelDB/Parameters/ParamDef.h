// What a parameter is: its name, the kind of its values, how they are shown and read. Built-in parameters, with
// negative ids, have their definitions in one table (ParamTable); the others own theirs (ParamElem).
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

// The choices of a parameter, in the order in which they are offered.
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
    void sort(const ADocument* doc, const ParamDef* definition);  // by the texts of the choices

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
    // A built-in parameter without a name of its own is called after its constant.
    AString getName() const;
    void setName_(const AString& name) { m_name = name; }
    StorageTypeEnum::Enum getStorageType() const { return getStorageType_(); }
    bool isReadOnly() const { return m_isReadOnly; }
    void setReadOnly(bool readOnly) { m_isReadOnly = readOnly; }

    // False when the value cannot be shown, or the text read; then the value stays, and the error text says why.
    bool formatString(const ADocument* doc, const ParamStorage& value, AString* text,
                      const FormatOptions& options = FormatOptions(),
                      const FormatIntent& intent = FormatIntent()) const;
    bool scanString(ADocument* doc, const AString& text, ParamStorage* value, AString* error = nullptr,
                    const FormatOptions& options = FormatOptions()) const;
    // Whether the value is of the right kind and one of those that the parameter takes.
    bool isValidValue(const ADocument* doc, const ParamStorage& value) const;

    // Below, at or above 0; values of another kind come after those of the parameter's.
    int compareValues(const ADocument* doc, const ParamStorage& a, const ParamStorage& b) const {
        return compareValuesImpl(doc, a, b);
    }
    virtual bool isAcceptableInFormulas() const;

    // What the values are made of; false for a parameter that formulas cannot use.
    virtual bool getFormulaUnits(FormulaUnits*) const { return false; }
    // The four words; false when they cannot express the definition.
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

// A number with a unit.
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

// A text that is picked in a dialog or typed.
class ParamDefBrowseEdit : public ParamDefString {
    A_CLASS(ParamDefBrowseEdit)
public:
    explicit ParamDefBrowseEdit(ElementId id = ElementId()) : ParamDefString(id) {}
    bool getTypeSpec(ParamTypeSpec*) const override { return false; }
};

// A text of several lines.
class ParamDefTextBrowseEdit : public ParamDefBrowseEdit {
    A_CLASS(ParamDefTextBrowseEdit)
public:
    explicit ParamDefTextBrowseEdit(ElementId id = ElementId(), bool = false) : ParamDefBrowseEdit(id) {}
    bool getTypeSpec(ParamTypeSpec* type) const override;
};

// Opens something; the value behind the button is a number.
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
    // An element is shown by its name, where that says which one is meant; its id can be typed too.
    bool formatStringImpl(const ADocument* doc, const ParamStorage& value, AString* text, const FormatOptions& options,
                          const FormatIntent& intent) const override;
    bool scanStringImpl(ADocument* doc, const AString& text, ParamStorage* value, AString* error,
                        const FormatOptions& options) const override;
    StorageTypeEnum::Enum getStorageType_() const override { return StorageTypeEnum::STU_ELEMENTID; }
    // The elements that the text may name; false when there are too many to list.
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

// A level. Ids that name no level are refused, unless there is a choice for none.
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

// A type of any class, optionally of one category.
class ParamDefElemType : public ParamDefElementId {
    A_CLASS(ParamDefElemType)
public:
    explicit ParamDefElemType(ElementId id = ElementId(), ElementId categoryId = ElementId())
        : ParamDefElementId(id), m_categoryId(categoryId) {}
    ElementId getCategoryId() const { return m_categoryId; }
    AString getNameWithCategoryIfExists(const ADocument* doc) const;  // "Name<Category>", else the name

protected:
    bool listCandidates(const ADocument* doc, kvo::Set<ElementId>* ids) const override;

private:
    ElementId m_categoryId;
};

// A type of a loaded family of one category.
class ParamDefFamType : public ParamDefElementId {
    A_CLASS(ParamDefFamType)
public:
    explicit ParamDefFamType(ElementId id = ElementId(), ElementId categoryId = ElementId())
        : ParamDefElementId(id), m_categoryId(categoryId) {}
    ElementId getCategoryId() const { return m_categoryId; }
    bool getTypeSpec(ParamTypeSpec* type) const override;
    // "Family : Type"; false when the id names no type. The empty text for -1.
    bool getValueText(const ADocument* doc, ElementId typeId, AString* text) const;

    // The master types of the category that the document or the family's own one has; -1 too with the flag.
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

// One of several choices. Subclasses list them and name them, with integer or element id values.
class ParamDefCombo : public ParamDef {
    A_CLASS(ParamDefCombo)
public:
    explicit ParamDefCombo(ElementId id = ElementId()) : ParamDef(id) {}

    // The choices for the selected elements; the ids may be null.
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

// A fixed list of choices. Values outside it are refused.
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
    Arr<Choice> m_choices;  // built-in definitions only, so it is not stored
};

// The types of one category, those that a subclass accepts.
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

// The definition of a parameter; null when there is none.
const ParamDef* getParamDef(const ADocument* doc, ElementId id);
