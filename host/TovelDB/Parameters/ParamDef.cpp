// Formats, parses and validates values for each kind of parameter. Parsing never accepts invalid values.
#include "TovelDB/Parameters/ParamDef.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/NestedFamilyTypeReference.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "TovelDB/Parameters/ParamTypeSpec.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "TovelDB/Views/MaterialElem.h"

#include <algorithm>
#include <cmath>

// Two branches carry most of the logic below. Classes derived from ParamDefElementId inherit its
// conversion between names and ids and supply the candidates through listCandidates. Those derived
// from ParamDefCombo supply a choice list and the text of a choice, from which the base class
// derives formatting, parsing and validation.
A_CLASS_DEF(ParamDef, AObject, A_ABSTRACT)
A_FIELDS(ParamDef, 0, A_F(m_id), A_F(m_name), A_F(m_isReadOnly), A_F(m_requireUnique))
A_CLASS_DEF(ParamDefValue, ParamDef, A_CREATE)
A_FIELDS(ParamDefValue, 0, A_F(m_unitType), A_F(m_allowed), A_F(m_flag))
A_CLASS_DEF(ParamDefInt, ParamDef, A_CREATE)
A_FIELDS(ParamDefInt, 0, A_F(m_lowest), A_F(m_highest))
A_CLASS_DEF(ParamDefYesNo, ParamDef, A_CREATE)
A_FIELDS(ParamDefYesNo, 0)
A_CLASS_DEF(ParamDefString, ParamDef, A_CREATE)
A_FIELDS(ParamDefString, 0)
A_CLASS_DEF(ParamDefBrowseEdit, ParamDefString, A_CREATE)
A_FIELDS(ParamDefBrowseEdit, 0)
A_CLASS_DEF(ParamDefTextBrowseEdit, ParamDefBrowseEdit, A_CREATE)
A_FIELDS(ParamDefTextBrowseEdit, 0)
A_CLASS_DEF(ParamDefButton, ParamDef, A_CREATE)
A_FIELDS(ParamDefButton, 0)
A_CLASS_DEF(ParamDefFixtureUnit, ParamDef, A_CREATE)
A_FIELDS(ParamDefFixtureUnit, 0)
A_CLASS_DEF(ParamDefElementId, ParamDef, A_CREATE)
A_FIELDS(ParamDefElementId, 0)
A_CLASS_DEF(ParamDefMaterialBrowse, ParamDefElementId, A_CREATE)
A_FIELDS(ParamDefMaterialBrowse, 0)
A_CLASS_DEF(ParamDefImageSymbolBrowseEdit, ParamDefElementId, A_CREATE)
A_FIELDS(ParamDefImageSymbolBrowseEdit, 0)
A_CLASS_DEF(ParamDefLevel, ParamDefElementId, A_CREATE)
A_FIELDS(ParamDefLevel, 0, A_F(m_hasNoneChoice), A_F(m_noneText))
A_CLASS_DEF(ParamDefLevelsAndNamedRefPlanes, ParamDefElementId, A_CREATE)
A_FIELDS(ParamDefLevelsAndNamedRefPlanes, 0)
A_CLASS_DEF(ParamDefElemType, ParamDefElementId, A_CREATE)
A_FIELDS(ParamDefElemType, 0, A_F(m_categoryId))
A_CLASS_DEF(ParamDefFamType, ParamDefElementId, A_CREATE)
A_FIELDS(ParamDefFamType, 0, A_F(m_categoryId))
A_CLASS_DEF(ParamDefCombo, ParamDef, A_CREATE)
A_FIELDS(ParamDefCombo, 0)
A_CLASS_DEF(ParamDefComboStatic, ParamDefCombo, A_CREATE)
A_FIELDS(ParamDefComboStatic, 0)
A_CLASS_DEF(ParamDefFamilyTag, ParamDefCombo, A_CREATE)
A_FIELDS(ParamDefFamilyTag, 0, A_F(m_categoryId), A_F(m_withNone), A_F(m_noneText))

const ParamDef* getParamDef(const ADocument* doc, ElementId id) {
    // Negative ids are built in and come from the table, so they need no document. Other ids must
    // belong to a ParamElem in `doc`; without a document, or for another kind of element, the
    // result is null.
    if (id.getInt() < 0)
        return ParamTable::get().getParamDef(id);
    const ParamElem* element = doc ? asKindOf<const ParamElem>(doc->getElement(id)) : nullptr;
    return element ? element->getParamDef() : nullptr;
}

// ---- All kinds -------------------------------------------------------------------------------------------------

ParamDef::~ParamDef() = default;

// A name of its own takes precedence over the built-in name for the id.
AString ParamDef::getName() const { return m_name.isEmpty() ? getBuiltInParamName(m_id) : m_name; }

bool ParamDef::formatString(const ADocument* doc, const ParamStorage& value, AString* text,
                            const FormatOptions& options, const FormatIntent& intent) const {
    // Comparing the storage types first lets the implementations read the value with the matching
    // getter unchecked. On a mismatch, `text` is left alone.
    return value.getStorageType() == getStorageType() && formatStringImpl(doc, value, text, options, intent);
}

// The implementations only convert the text. Ranges and the existence of elements are checked
// afterwards by isValidValue, so a new kind of parameter needs its limits in isValidValueImpl
// alone.
bool ParamDef::scanString(ADocument* doc, const AString& text, ParamStorage* value, AString* error,
                          const FormatOptions& options) const {
    // Works on a local value, so `value` keeps its content if the text is refused.
    ParamStorage scanned(getStorageType());
    if (scanStringImpl(doc, text, &scanned, error, options) && isValidValue(doc, scanned)) {
        *value = scanned;
        return true;
    }
    // The general message only fills in if the implementation gave none. It is also skipped if the
    // caller's string wasn't empty to begin with.
    if (error && error->isEmpty())
        *error = AString::formatRes(ResourceId("IDS_PARAM_BAD_VALUE", 60209), text);
    return false;
}

// The order matters: isValidValueImpl may rely on the right storage type and on a finite number.
// Infinity and NaN are refused here for all kinds.
bool ParamDef::isValidValue(const ADocument* doc, const ParamStorage& value) const {
    return value.getStorageType() == getStorageType() && value.isFinite() && isValidValueImpl(doc, value);
}

bool ParamDef::formatStringImpl(const ADocument*, const ParamStorage& value, AString* text, const FormatOptions&,
                                const FormatIntent&) const {
    switch (value.getStorageType()) {
        case StorageTypeEnum::STU_INT:
            *text = AString::format("%d", value.getInt());
            return true;
        case StorageTypeEnum::STU_DOUBLE:
            *text = AUnits().format(UnitType::Number, value.getDbl());
            return true;
        case StorageTypeEnum::STU_STRING:
            *text = value.getStr();
            return true;
        // Element ids and empty values have no general text form. Kinds that store ids have to
        // override this function and scanStringImpl.
        default:
            return false;
    }
}

bool ParamDef::scanStringImpl(ADocument* doc, const AString& text, ParamStorage* value, AString*,
                              const FormatOptions&) const {
    double number = 0.0;
    switch (getStorageType()) {
        // Text is taken as it is, including the empty string.
        case StorageTypeEnum::STU_STRING:
            *value = ParamStorage(text);
            return true;
        case StorageTypeEnum::STU_DOUBLE:
            if (!getAUnits(doc)->scan(UnitType::Number, text, &number))
                return false;
            *value = ParamStorage(number);
            return true;
        case StorageTypeEnum::STU_INT:
            // The number is read as a double, then has to be whole and within the range of int:
            // 2.5 fails because its floor is 2, and 3000000000 because it exceeds 2147483647. The
            // test must precede the cast, which is undefined for values out of range. NaN fails
            // too, as it differs from itself.
            if (!getAUnits(doc)->scan(UnitType::Number, text, &number) || number != std::floor(number) ||
                number < INT_MIN || number > INT_MAX)
                return false;
            *value = ParamStorage(static_cast<int>(number));
            return true;
        default:
            return false;
    }
}

// ---- Numbers ---------------------------------------------------------------------------------------------------

bool ParamDefValue::getFormulaUnits(FormulaUnits* units) const {
    *units = getFormulaUnitsOfUnitType(m_unitType);
    return true;
}

// Uses the document's units for this unit type, and passes on the caller's options and intent.
bool ParamDefValue::formatStringImpl(const ADocument* doc, const ParamStorage& value, AString* text,
                                     const FormatOptions& options, const FormatIntent& intent) const {
    *text = getAUnits(doc)->format(m_unitType, value.getDbl(), options, intent);
    return true;
}

// Reads the text in the same document units that formatStringImpl writes. The length limit isn't
// checked here but in isValidValueImpl.
bool ParamDefValue::scanStringImpl(ADocument* doc, const AString& text, ParamStorage* value, AString*,
                                   const FormatOptions&) const {
    double number = 0.0;
    if (!getAUnits(doc)->scan(m_unitType, text, &number))
        return false;
    *value = ParamStorage(number);
    return true;
}

bool ParamDefValue::isValidValueImpl(const ADocument*, const ParamStorage& value) const {
    constexpr double kLongest = 30000.0;
    // Only lengths are limited, in both directions and including the limit itself: 30000 and
    // -30000 pass, 30000.5 doesn't. The comparison is made on the stored value, not on the number
    // in display units.
    return m_unitType != UnitType::Length || std::fabs(value.getDbl()) <= kLongest;
}

// Whole numbers enter formulas without a unit. Returning true is what makes isAcceptableInFormulas
// accept this kind.
bool ParamDefInt::getFormulaUnits(FormulaUnits* units) const {
    *units = FormulaUnits::number();
    return true;
}

bool ParamDefInt::isValidValueImpl(const ADocument*, const ParamStorage& value) const {
    // Both bounds are allowed values. With 1 and 5 as the bounds, 1 and 5 pass while 0 and 6 are
    // refused.
    return value.getInt() >= m_lowest && value.getInt() <= m_highest;
}

bool ParamDefFixtureUnit::getFormulaUnits(FormulaUnits* units) const {
    *units = FormulaUnits::number();
    return true;
}

// ---- Yes or no, and texts --------------------------------------------------------------------------------------

namespace {

// Formatting and parsing share these two texts, so whatever is shown can be read back in the same
// language.
const ResourceId kYes("IDS_YES", 10184);
const ResourceId kNo("IDS_NO", 10185);

}  // namespace

bool ParamDefYesNo::getFormulaUnits(FormulaUnits* units) const {
    *units = FormulaUnits::yesNo();
    return true;
}

// Any value other than 0 reads as yes, although isValidValueImpl admits only 0 and 1.
bool ParamDefYesNo::formatStringImpl(const ADocument*, const ParamStorage& value, AString* text, const FormatOptions&,
                                     const FormatIntent&) const {
    *text = AString::loadStr(value.getInt() ? kYes : kNo);
    return true;
}

bool ParamDefYesNo::scanStringImpl(ADocument*, const AString& text, ParamStorage* value, AString*,
                                   const FormatOptions&) const {
    // Upper and lower case don't matter for the words. The digits 1 and 0 are understood whatever
    // the language of the words.
    const bool isYes = text.compareNoCase(AString::loadStr(kYes)) == 0 || text == "1";
    // At this point the text is either yes, no or unusable. A text such as "2" matches neither
    // word nor digit and is refused, rather than being taken for no.
    if (!isYes && text.compareNoCase(AString::loadStr(kNo)) != 0 && !(text == "0"))
        return false;
    *value = ParamStorage(int(isYes));
    return true;
}

bool ParamDefYesNo::isValidValueImpl(const ADocument*, const ParamStorage& value) const {
    return value.getInt() == 0 || value.getInt() == 1;
}

// Formatting and parsing are left to ParamDef, which passes the text through unchanged.
bool ParamDefString::getFormulaUnits(FormulaUnits* units) const {
    *units = FormulaUnits::text();
    return true;
}

// ---- Elements --------------------------------------------------------------------------------------------------

namespace {

// Gives an empty name if there is no document or no such element, which the callers treat like an
// unnamed element.
AString getElementName(const ADocument* doc, ElementId id) {
    const Element* element = doc ? doc->getElement(id) : nullptr;
    AString name;
    return element ? element->getName(&name) : name;
}

// The set is in ascending order, so the lowest id wins among elements of the same name. Formatting
// and parsing both depend on this choice; if they used different rules, a plain name could be read
// back as another element.
ElementId findFirstNamed(const ADocument* doc, const kvo::Set<ElementId>& candidates, const AString& name) {
    for (ElementId id : candidates)
        if (getElementName(doc, id) == name)
            return id;
    return ElementId();
}

}  // namespace

// If the name is ambiguous, the id is appended: "Oak [123]".
bool ParamDefElementId::formatStringImpl(const ADocument* doc, const ParamStorage& value, AString* text,
                                         const FormatOptions&, const FormatIntent&) const {
    // Only the first element of a name is shown without its id. If 57 and 123 are both called
    // "Oak", 57 becomes "Oak" and 123 becomes "Oak [123]". The id is also appended if the element
    // isn't among the candidates, or if no candidates can be listed. A missing or unnamed element
    // is shown as the bare number.
    const ElementId id = value.getElemId();
    const AString name = getElementName(doc, id);
    kvo::Set<ElementId> candidates;
    if (id == ElementId())
        *text = AString();
    else if (name.isEmpty())
        *text = AString::format("%d", id.getInt());
    else if (listCandidates(doc, &candidates) && findFirstNamed(doc, candidates, name) == id)
        *text = name;
    else
        *text = name + AString::format(" [%d]", id.getInt());
    return true;
}

// Reverses formatStringImpl: first a plain name, then "name [id]" or a bare id. Empty text gives
// -1 and succeeds; whether -1 is allowed is for isValidValueImpl to decide.
bool ParamDefElementId::scanStringImpl(ADocument* doc, const AString& text, ParamStorage* value, AString*,
                                       const FormatOptions&) const {
    kvo::Set<ElementId> candidates;
    ElementId id;
    // Names come before numbers, so a candidate that is itself called "123" is found by that text,
    // not the element with the id 123.
    if (!text.isEmpty() && listCandidates(doc, &candidates))
        id = findFirstNamed(doc, candidates, text);
    if (!text.isEmpty() && id == ElementId()) {
        const std::string shown = text.c_str();
        // The last bracket counts, because the name may contain brackets too, as in "Oak [old]
        // [123]".
        const size_t open = shown.rfind('[');
        const bool hasName = open != std::string::npos && shown.back() == ']';
        int number = 0;
        // In "Oak [123]" the bracket is at 4 and the length is 9, so the 9 - 4 - 2 = 3 characters
        // from position 5 are read: "123". The length can't go negative, because the text ends in
        // "]" and the "[" therefore stands before it. Without brackets, the whole text must be a
        // number.
        if (!AString(hasName ? shown.substr(open + 1, shown.size() - open - 2) : shown).toInt(&number))
            return false;
        id = ElementId(number);
        // The part before the bracket, with its space, must match the current name of that
        // element: "Oak " against "Oak" plus a space. A text with an outdated name or a mistyped
        // id is thus refused instead of selecting a different element.
        if (hasName && shown.substr(0, open) != (getElementName(doc, id) + " ").c_str())
            return false;
    }
    *value = ParamStorage(id);
    return true;
}

namespace {

// Adds to `ids` without clearing it, so that several classes can be combined. False means that
// nothing could be listed, which is different from an empty list: ParamDefElementId then works
// with ids instead of names.
bool listElements(const ADocument* doc, const ARuntimeClass* elementClass, kvo::Set<ElementId>* ids) {
    if (!doc || !elementClass)
        return false;
    for (ElemIter it(*doc, elementClass); !it.isDone(); it.increment())
        ids->insert(it.elementId());
    return true;
}

// Levels and planes belong to a higher library, so they are looked up by class name.
const ARuntimeClass* findDatumClass(const char* name) { return ARuntimeClass::findClassByPersistentName(name); }

}  // namespace

bool ParamDefMaterialBrowse::listCandidates(const ADocument* doc, kvo::Set<ElementId>* ids) const {
    return listElements(doc, MaterialElem::s_GetARunTimeClass(), ids);
}

bool ParamDefMaterialBrowse::isValidValueImpl(const ADocument* doc, const ParamStorage& value) const {
    // No material (-1) is allowed. Without a document the id can't be checked and is accepted.
    return value.getElemId() == ElementId() || !doc || asKindOf<const MaterialElem>(doc->getElement(value.getElemId()));
}

// ---- Levels ----------------------------------------------------------------------------------------------------

namespace {

bool isLevel(const Element* element) {
    // Looked up once, at the first call, and kept. The class must be registered by then, or no
    // element will be recognised as a level afterwards.
    static const ARuntimeClass* const kLevelClass = findDatumClass("Level");
    return element && kLevelClass && element->isKindOf(kLevelClass);
}

}  // namespace

// The text serves both to display -1 and to recognise it when parsing. Whether -1 is valid depends
// on `offered` alone.
void ParamDefLevel::setNoneChoice(bool offered, const AString& text) {
    m_hasNoneChoice = offered;
    m_noneText = text;
}

void ParamDefLevel::setNoneChoice(bool offered, const ResourceId& text) {
    setNoneChoice(offered, AString::loadStr(text));
}

bool ParamDefLevel::formatStringImpl(const ADocument* doc, const ParamStorage& value, AString* text,
                                     const FormatOptions& options, const FormatIntent& intent) const {
    // Displays the text for -1 even if that choice isn't offered. The base class would show an
    // empty string.
    if (value.getElemId() == ElementId()) {
        *text = m_noneText;
        return true;
    }
    return ParamDefElementId::formatStringImpl(doc, value, text, options, intent);
}

bool ParamDefLevel::scanStringImpl(ADocument* doc, const AString& text, ParamStorage* value, AString* error,
                                   const FormatOptions& options) const {
    // Checked before the names, so this text means no level even if a level has the same name. If
    // the choice isn't offered, empty text still becomes -1 in the base class, and
    // isValidValueImpl then refuses it.
    if (m_hasNoneChoice && text == m_noneText) {
        *value = ParamStorage(ElementId());
        return true;
    }
    return ParamDefElementId::scanStringImpl(doc, text, value, error, options);
}

bool ParamDefLevel::listCandidates(const ADocument* doc, kvo::Set<ElementId>* ids) const {
    return listElements(doc, findDatumClass("Level"), ids);
}

// Both classes must be known, otherwise the result is false. Unnamed planes are included as well,
// but text can't select them by name, since empty text is never looked up; they are shown as
// numbers.
bool ParamDefLevelsAndNamedRefPlanes::listCandidates(const ADocument* doc, kvo::Set<ElementId>* ids) const {
    return listElements(doc, findDatumClass("Level"), ids) && listElements(doc, findDatumClass("RefPlaneBase"), ids);
}

// Stricter than the check for materials: without a document, every id except -1 is refused, and -1
// itself needs the choice to be offered.
bool ParamDefLevel::isValidValueImpl(const ADocument* doc, const ParamStorage& value) const {
    if (value.getElemId() == ElementId())
        return m_hasNoneChoice;
    return doc && isLevel(doc->getElement(value.getElemId()));
}

// ---- Types -----------------------------------------------------------------------------------------------------

bool ParamDefElemType::listCandidates(const ADocument* doc, kvo::Set<ElementId>* ids) const {
    if (!listElements(doc, ElementType::s_GetARunTimeClass(), ids))
        return false;
    // Without a valid category, types of all categories remain. The elements needn't be checked
    // for null, as their ids were just listed from this document.
    if (m_categoryId.isValid())
        std::erase_if(*ids, [&](ElementId id) { return doc->getElement(id)->getCategoryId() != m_categoryId; });
    return true;
}

// ---- Family types ----------------------------------------------------------------------------------------------

void ParamDefFamType::addPossibleValues(const ADocument* doc, const FamilyBase* family, ElementId categoryId,
                                        kvo::Set<ElementId>* values, bool withNone) {
    // Comes before the document check, so that the empty choice is available even without a
    // document. Existing entries of `values` are kept.
    if (withNone)
        values->insert(ElementId());
    if (!doc)
        return;
    for (ElemIter it(*doc, ElementType::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const ElementType* type = asKindOf<const ElementType>(doc->getElement(it.elementId()));
        // Only types that stand on their own and have the wanted category are offered.
        if (!type || type->isASlave() || !(type->getCategoryId() == categoryId))
            continue;
        // Types that don't come from a family are left out. If `family` is null, the comparison
        // excludes nothing further.
        const FamilyBase* typeFamily = type->getSymbolFamilyBase();
        if (typeFamily && typeFamily != family)  // a family can't contain itself
            values->insert(type->getId());
    }
    // The second source of values is considered only for a family that has a family document:
    // references to nested types, which are elements of their own.
    if (!family || !family->getFamilyDocument())
        return;
    for (ElemIter it(*doc, NestedFamilyTypeReference::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        // The cast needs no check because the iterator is restricted to this class.
        const auto* nested = static_cast<const NestedFamilyTypeReference*>(it.getElement());
        // References of other families in the document are skipped, as are those of another
        // category.
        if (nested->getFamilyId() == family->getId() && nested->getCatId() == categoryId)
            values->insert(nested->getId());
    }
}

// The text is "family : type", such as "Door : Wide", for nested references as well as for
// ordinary types. A type without a family shows its name alone, and -1 is an empty text. False
// means that the type doesn't exist, so formatString fails too.
bool ParamDefFamType::getValueText(const ADocument* doc, ElementId typeId, AString* text) const {
    if (typeId == ElementId()) {
        *text = AString();
        return true;
    }
    if (const auto* nested = doc ? doc->getElementAs<NestedFamilyTypeReference>(typeId) : nullptr) {
        *text = nested->getFamName() + " : " + nested->getSymName();
        return true;
    }
    const ElementType* type = doc ? asKindOf<const ElementType>(doc->getElement(typeId)) : nullptr;
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    if (!type)
        return false;
    AString name;
    type->getName(&name);
    *text = family ? family->getName() + " : " + name : name;
    return true;
}

bool ParamDefFamType::formatStringImpl(const ADocument* doc, const ParamStorage& value, AString* text,
                                       const FormatOptions&, const FormatIntent&) const {
    return getValueText(doc, value.getElemId(), text);
}

bool ParamDefFamType::scanStringImpl(ADocument* doc, const AString& text, ParamStorage* value, AString*,
                                     const FormatOptions&) const {
    kvo::Set<ElementId> candidates;
    // The values are those offered for the family that owns the document, so a type of that family
    // can't be entered by its name. Empty text finds -1, which is included here.
    addPossibleValues(doc, doc ? doc->getOwnerFamilyBase() : nullptr, m_categoryId, &candidates, true);
    for (ElementId id : candidates) {
        AString candidate;
        // The full text has to match, including the family name. If two values have the same text,
        // the one with the lower id is taken, as the set is in ascending order.
        if (getValueText(doc, id, &candidate) && candidate == text) {
            *value = ParamStorage(id);
            return true;
        }
    }
    return false;
}

bool ParamDefFamType::isValidValueImpl(const ADocument* doc, const ParamStorage& value) const {
    if (value.getElemId().getInt() < 0 || !doc)  // including markers for types in other documents
        return true;
    const Element* element = doc->getElement(value.getElemId());
    // Nested references and ordinary types are both possible, and each must have the category of
    // this parameter. An id without an element, or of some other kind of element, is refused.
    if (const auto* nested = asKindOf<const NestedFamilyTypeReference>(element))
        return nested->getCatId() == m_categoryId;
    const auto* type = asKindOf<const ElementType>(element);
    return type && type->getCategoryId() == m_categoryId;
}

// ---- Choices ---------------------------------------------------------------------------------------------------

bool ComboChoiceList::contains(const ParamStorage& value) const {
    for (int i = 0; i < m_choices.size(); ++i)
        if (m_choices[i] == value)
            return true;
    return false;
}

// Sorts by displayed text regardless of case, so "beam" comes after "Arch". The definition must be
// the one the values belong to, as it supplies the texts.
void ComboChoiceList::sort(const ADocument* doc, const ParamDef* definition) {
    std::vector<std::pair<AString, ParamStorage>> choices;
    for (int i = 0; i < m_choices.size(); ++i) {
        AString text;
        // Each text is produced once, before sorting, instead of at every comparison. If a value
        // can't be formatted, its text stays empty and it moves to the front.
        definition->formatString(doc, m_choices[i], &text);
        choices.emplace_back(text, m_choices[i]);
    }
    // The stable sort keeps choices whose texts differ only in case, or not at all, in their
    // previous order.
    std::stable_sort(choices.begin(), choices.end(),
                     [](const auto& a, const auto& b) { return a.first.compareNoCase(b.first) < 0; });
    for (int i = 0; i < m_choices.size(); ++i)
        m_choices[i] = choices[i].second;
}

void ParamDefCombo::getChoiceListForFilter(const ADocument* doc, ComboChoiceList* list) const {
    // The cast is needed because getChoiceList takes a modifiable document. The lists built below
    // only read from it.
    getChoiceList(const_cast<ADocument*>(doc), nullptr, list);
}

bool ParamDefCombo::formatStringImpl(const ADocument* doc, const ParamStorage& value, AString* text,
                                     const FormatOptions&, const FormatIntent&) const {
    // There is one getChoiceText for ids and one for numbers. A derived class has to provide the
    // one that fits the storage type of its choices.
    return value.getStorageType() == StorageTypeEnum::STU_ELEMENTID ? getChoiceText(doc, value.getElemId(), text)
                                                                    : getChoiceText(doc, value.getInt(), text);
}

// Accepts only the exact text of a current choice, and uses the same formatting to compare. If two
// choices share a text, the first in the list is taken.
bool ParamDefCombo::scanStringImpl(ADocument* doc, const AString& text, ParamStorage* value, AString*,
                                   const FormatOptions& options) const {
    ComboChoiceList choices;
    getChoiceList(doc, nullptr, &choices);
    for (int i = 0; i < choices.size(); ++i) {
        AString choice;
        if (formatStringImpl(doc, choices[i], &choice, options, FormatIntent()) && choice == text) {
            *value = choices[i];
            return true;
        }
    }
    return false;
}

// The list is built anew for each check, so validity follows the current state of the document.
// For ParamDefFamilyTag, this means a pass over all types per call.
bool ParamDefCombo::isValidValueImpl(const ADocument* doc, const ParamStorage& value) const {
    ComboChoiceList choices;
    getChoiceList(const_cast<ADocument*>(doc), nullptr, &choices);
    return choices.contains(value);
}

// Choices are offered in the order of these calls. Values should be distinct: after adding 1 as
// "A" and 1 as "B", getChoiceText finds "A" for both, and "B" can neither be shown nor parsed.
void ParamDefComboStatic::add(int value, const AString& text) {
    Choice choice;
    choice.m_value = value;
    choice.m_text = text;
    m_choices.append(choice);
}

void ParamDefComboStatic::add(int value, const ResourceId& text) { add(value, AString::loadStr(text)); }

void ParamDefComboStatic::getChoiceList(ADocument*, const Arr<ElementId>*, ComboChoiceList* list) const {
    list->clear();
    for (int i = 0; i < m_choices.size(); ++i)
        list->add(m_choices[i].m_value);
}

// Fails for a number that isn't among the choices, so formatString fails as well instead of
// showing the bare number.
bool ParamDefComboStatic::getChoiceText(const ADocument*, int value, AString* text) const {
    for (int i = 0; i < m_choices.size(); ++i) {
        if (m_choices[i].m_value != value)
            continue;
        *text = m_choices[i].m_text;
        return true;
    }
    return false;
}

ParamDefFamilyTag::ParamDefFamilyTag(ElementId id, ElementId categoryId, bool withNone, const ResourceId& noneText)
    : ParamDefCombo(id), m_categoryId(categoryId), m_withNone(withNone) {
    // The text is loaded only if the empty choice exists; otherwise `noneText` is ignored.
    if (withNone)
        m_noneText = AString::loadStr(noneText);
}

// Whether a type may be offered at all. The category is checked separately by getChoiceList.
// Without a document, or if the id isn't a type, the answer is no.
bool ParamDefFamilyTag::canBeChoosen(ADocument* doc, ElementId typeId) const {
    const ElementType* type = doc ? asKindOf<const ElementType>(doc->getElement(typeId)) : nullptr;
    return type && !type->isASlave();
}

void ParamDefFamilyTag::getChoiceList(ADocument* doc, const Arr<ElementId>*, ComboChoiceList* list) const {
    list->clear();
    // Set before anything is added, because ParamDefCombo and formatString go by the storage type
    // to handle the values as ids.
    list->setStorageType(StorageTypeEnum::STU_ELEMENTID);
    if (doc)
        for (ElemIter it(*doc, ElementType::s_GetARunTimeClass()); !it.isDone(); it.increment())
            if (doc->getElement(it.elementId())->getCategoryId() == m_categoryId && canBeChoosen(doc, it.elementId()))
                list->add(it.elementId());
    // Sorting comes before the empty choice is added, so that this stays at the end whatever its
    // text is. Without a document it is the only possible entry.
    list->sort(doc, this);
    if (m_withNone)
        list->add(ElementId());
}

// Doesn't check the category or canBeChoosen, so a type that is no longer offered can still be
// shown, though isValidValue refuses it.
bool ParamDefFamilyTag::getChoiceText(const ADocument* doc, ElementId typeId, AString* text) const {
    if (m_withNone && typeId == ElementId()) {
        *text = m_noneText;
        return true;
    }
    const ElementType* type = doc ? asKindOf<const ElementType>(doc->getElement(typeId)) : nullptr;
    if (!type)
        return false;
    *text = type->getFullName();
    return true;
}

// ---- Properties for lists and formulas -----------------------------------------------------------------------------

bool ParamDef::isAcceptableInFormulas() const {
    // The units themselves aren't needed; the question is only whether this kind of parameter has
    // any.
    FormulaUnits units;
    return getFormulaUnits(&units);
}

// Compares the stored values, not the displayed texts, and so doesn't need the document.
int ParamDef::compareValuesImpl(const ADocument*, const ParamStorage& a, const ParamStorage& b) const {
    return a.compare(b);
}

AString ParamDefElemType::getNameWithCategoryIfExists(const ADocument* doc) const {
    const CategoryInfo* category = getCategoryInfo(doc, m_categoryId);
    // The category follows in angle brackets without a space: "Tag" in the category "Doors"
    // becomes "Tag<Doors>". If the category can't be found, the name stands alone.
    return category ? getName() + "<" + category->m_name + ">" : getName();
}
