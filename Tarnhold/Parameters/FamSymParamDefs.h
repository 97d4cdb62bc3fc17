// Parameters whose values are chosen from a list that depends on the document.
#pragma once

#include "TovelDB/Parameters/ParamDef.h"

class SymbolPredicate;

// A type of a family along a line.
class ParamDefFamSym : public ParamDefFamilyTag {
    A_CLASS(ParamDefFamSym)
public:
    ParamDefFamSym() = default;
    ParamDefFamSym(ElementId id, ElementId categoryId, bool withNone, const ResourceId& noneText)
        : ParamDefFamilyTag(id, categoryId, withNone, noneText) {}
    bool canBeChoosen(ADocument* doc, ElementId typeId) const override;
};

// The type of the element that an analytical model stands for.
class ParamDefAnalyticalModelPhysicalType : public ParamDefCombo {
    A_CLASS(ParamDefAnalyticalModelPhysicalType)
public:
    explicit ParamDefAnalyticalModelPhysicalType(ElementId id = ElementId()) : ParamDefCombo(id) {}
    // Those that all selected models accept. None when they stand for elements of different categories.
    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
    bool getChoiceText(const ADocument* doc, ElementId typeId, AString* text) const override;
    using ParamDefCombo::getChoiceText;
    void getChoiceListForFilter(const ADocument* doc, ComboChoiceList* list) const override;

protected:
    StorageTypeEnum::Enum getStorageType_() const override { return StorageTypeEnum::STU_ELEMENTID; }

private:
    void addTypes(const ADocument* doc, const SymbolPredicate& accepts, ComboChoiceList* list) const;
};

// Opens a dialog. It shows no text, and takes none.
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
