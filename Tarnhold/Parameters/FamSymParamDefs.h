// Parameters with a list of choices that depends on the document.
#pragma once

#include "TovelDB/Parameters/ParamDef.h"

class SymbolPredicate;

// Selects a type of a line-based family.
class ParamDefFamSym : public ParamDefFamilyTag {
    A_CLASS(ParamDefFamSym)
public:
    ParamDefFamSym() = default;
    ParamDefFamSym(ElementId id, ElementId categoryId, bool withNone, const ResourceId& noneText)
        : ParamDefFamilyTag(id, categoryId, withNone, noneText) {}
    bool canBeChoosen(ADocument* doc, ElementId typeId) const override;
};

// Selects the type of the element that an analytical model represents.
class ParamDefAnalyticalModelPhysicalType : public ParamDefCombo {
    A_CLASS(ParamDefAnalyticalModelPhysicalType)
public:
    explicit ParamDefAnalyticalModelPhysicalType(ElementId id = ElementId()) : ParamDefCombo(id) {}
    // Lists the types that all selected models accept. Empty if their elements have different categories.
    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
    bool getChoiceText(const ADocument* doc, ElementId typeId, AString* text) const override;
    using ParamDefCombo::getChoiceText;
    void getChoiceListForFilter(const ADocument* doc, ComboChoiceList* list) const override;

protected:
    StorageTypeEnum::Enum getStorageType_() const override { return StorageTypeEnum::STU_ELEMENTID; }

private:
    void addTypes(const ADocument* doc, const SymbolPredicate& accepts, ComboChoiceList* list) const;
};

// Opens a dialog. Neither shows nor accepts text.
class DialogButton : public ParamDefButton {
protected:
    using ParamDefButton::ParamDefButton;
    bool formatStringImpl(const ADocument*, const ParamStorage&, AString*, const FormatOptions&,
                          const FormatIntent&) const override {
        return true;
    }
    bool scanStringImpl(ADocument*, const AString&, ParamStorage*, AString*, const FormatOptions&) const override {
        return true;
    }
};
