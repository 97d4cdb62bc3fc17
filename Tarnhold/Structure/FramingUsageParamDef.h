// What a structural member is used for. Only what all selected members can be is offered.
#pragma once

#include "TovelDB/Parameters/ParamDef.h"

class ParamDefFramingUsage : public ParamDefCombo {
    A_CLASS(ParamDefFramingUsage)
public:
    using ParamDefCombo::ParamDefCombo;

    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
    bool getChoiceText(const ADocument* doc, int value, AString* text) const override;
    using ParamDefCombo::getChoiceText;
    bool canFilter() const override { return true; }
};
