// Parameters of columns whose choices depend on the columns that are selected.
#pragma once

#include "TovelDB/Parameters/ParamDef.h"

// How an attached end meets its target. Only a column that follows a line can meet it tangentially.
class ParamDefColumnAttJust : public ParamDefCombo {
    A_CLASS(ParamDefColumnAttJust)
public:
    using ParamDefCombo::ParamDefCombo;

    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
    bool getChoiceText(const ADocument* doc, int value, AString* text) const override;
    using ParamDefCombo::getChoiceText;
    bool canFilter() const override { return true; }
};

// Whether a column stands, keeps its angle, or has free ends. What the selected columns cannot be is not offered.
class ParamDefColumnType : public ParamDefCombo {
    A_CLASS(ParamDefColumnType)
public:
    using ParamDefCombo::ParamDefCombo;

    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
    bool getChoiceText(const ADocument* doc, int value, AString* text) const override;
    using ParamDefCombo::getChoiceText;
    bool canFilter() const override { return true; }
};
