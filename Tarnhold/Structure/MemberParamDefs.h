// Parameters of columns, beams and braces. They only offer choices that are valid for all selected members.
#pragma once

#include "TovelDB/Parameters/ParamDef.h"

#include <span>

class FamilyInstance;

class ParamDefOfMembers : public ParamDefCombo {
    A_CLASS(ParamDefOfMembers)
public:
    struct Choice {
        int value;
        ResourceId text;
    };
    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
    bool getChoiceText(const ADocument* doc, int value, AString* text) const override;
    using ParamDefCombo::getChoiceText;
    bool canFilter() const override { return true; }

protected:
    using Test = bool (*)(const FamilyInstance* member, int value);  // `member` is null if it isn't a component
    ParamDefOfMembers(ElementId id, std::span<const Choice> choices, Test canTake)
        : ParamDefCombo(id), m_choices(choices), m_canTake(canTake) {}

private:
    std::span<const Choice> m_choices;
    Test m_canTake;
};

// How an attached end meets its target. Only columns that follow a line can be tangent to it.
class ParamDefColumnAttJust : public ParamDefOfMembers {
    A_CLASS(ParamDefColumnAttJust)
public:
    explicit ParamDefColumnAttJust(ElementId id = ElementId());
};

// Whether a column is vertical, keeps its angle, or has independent ends.
class ParamDefColumnType : public ParamDefOfMembers {
    A_CLASS(ParamDefColumnType)
public:
    explicit ParamDefColumnType(ElementId id = ElementId());
};

class ParamDefFramingUsage : public ParamDefOfMembers {
    A_CLASS(ParamDefFramingUsage)
public:
    explicit ParamDefFramingUsage(ElementId id = ElementId());
};
