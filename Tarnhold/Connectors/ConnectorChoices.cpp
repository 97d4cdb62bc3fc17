// Connector values that are chosen from a list: system types, flow directions and flow configurations. Families offer
// system types that projects don't, because their fittings may work with any system.
#include "Connectors/ConnectorChoices.h"

#include "Ductory/ConnectorElem.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "TovelDB/Parameters/ParameterValue.h"

// Each class is registered with the same direct base as in the header. None of them has fields of
// its own to store.
A_CLASS_DEF(ParamDefComboSystemType, ParamDefCombo, A_CREATE)
A_FIELDS(ParamDefComboSystemType, 0)
A_CLASS_DEF(ParamDefComboDuctSystemType, ParamDefComboSystemType, A_CREATE)
A_FIELDS(ParamDefComboDuctSystemType, 0)
A_CLASS_DEF(ParamDefComboPipeSystemType, ParamDefComboSystemType, A_CREATE)
A_FIELDS(ParamDefComboPipeSystemType, 0)
A_CLASS_DEF(ParamDefComboElectricalSystemType, ParamDefComboSystemType, A_CREATE)
A_FIELDS(ParamDefComboElectricalSystemType, 0)
A_CLASS_DEF(ParamDefComboCtCSystemType, ParamDefComboSystemType, A_CREATE)
A_FIELDS(ParamDefComboCtCSystemType, 0)
A_CLASS_DEF(ParamDefComboConnectorElemType, ParamDefCombo, A_CREATE)
A_FIELDS(ParamDefComboConnectorElemType, 0)
A_CLASS_DEF(ParamDefComboDirection, ParamDefCombo, A_CREATE)
A_FIELDS(ParamDefComboDirection, 0)
A_CLASS_DEF(ParamDefComboDuctDirection, ParamDefComboDirection, A_CREATE)
A_FIELDS(ParamDefComboDuctDirection, 0)
A_CLASS_DEF(ParamDefComboPipeDirection, ParamDefComboDirection, A_CREATE)
A_FIELDS(ParamDefComboPipeDirection, 0)
A_CLASS_DEF(ParamDefComboLoadConfig, ParamDefCombo, A_CREATE)
A_FIELDS(ParamDefComboLoadConfig, 0)
A_CLASS_DEF(ParamDefComboDuctLoadConfig, ParamDefComboLoadConfig, A_CREATE)
A_FIELDS(ParamDefComboDuctLoadConfig, 0)
A_CLASS_DEF(ParamDefComboPipeLoadConfig, ParamDefComboLoadConfig, A_CREATE)
A_FIELDS(ParamDefComboPipeLoadConfig, 0)

namespace {

// ---- Texts ---------------------------------------------------------------------------------------------------------

struct ChoiceText {
    // The integer that stands for the choice. Rows are found by it and not by their position, so
    // the tables may have gaps.
    int value;
    // Name and number together identify the text resource.
    const char* name;
    int number;
};

// Covers all domains at once, since the system type classes share one text lookup. 27 has no row
// and so gets no text. 15, 18 and 21 have texts although no list below offers them, so a connector
// that has such a value can still show it.
constexpr ChoiceText kSystems[] = {
    {0, "IDS_HYL_UNDEFINED", 5391},
    {1, "IDS_HYL_SUPPLYAIR", 5388},
    {2, "IDS_HYL_RETURNAIR", 5384},
    {3, "IDS_HYL_EXHAUSTAIR", 5321},
    {4, "IDS_HYL_OTHERAIR", 5367},
    {5, "IDS_HYL_CIRCUIT_TYPE_DATA", 5626},
    {6, "IDS_HYL_CIRCUIT_TYPE_POWER", 5625},
    {7, "IDS_HYL_SUPPLY_HYDRONIC", 6114},
    {8, "IDS_HYL_RETURN_HYDRONIC", 6115},
    {9, "IDS_HYL_TELEPHONE", 6258},
    {10, "IDS_HYL_SECURITY", 6259},
    {11, "IDS_HYL_FIRE_ALARM", 6260},
    {12, "IDS_HYL_NURSE_CALL", 6261},
    {13, "IDS_HYL_CONTROLS", 6262},
    {14, "IDS_HYL_COMMUNICATION", 6263},
    {15, "IDS_HYL_SYSTEM_TYPE_CONDENSATE_DRAIN", 5910},
    {16, "IDS_HYL_SYSTEM_TYPE_SANITARY", 5911},
    {17, "IDS_HYL_SYSTEM_TYPE_VENT", 5991},
    {18, "IDS_HYL_SYSTEM_TYPE_STORM", 6218},
    {19, "IDS_HYL_SYSTEM_TYPE_DHW", 6268},
    {20, "IDS_HYL_SYSTEM_TYPE_CHW", 6269},
    {21, "IDS_HYL_SYSTEM_TYPE_RECIRCULATION", 6270},
    {22, "IDS_HYL_SYSTEM_TYPE_OTHER_PIPE", 5045},
    {23, "IDS_HYL_SPRINKLER_FP_PIPING_SYS_WET", 7248},
    {24, "IDS_HYL_SPRINKLER_FP_PIPING_SYS_DRY", 7249},
    {25, "IDS_HYL_SPRINKLER_FP_PIPING_SYS_PREACTION", 7250},
    {26, "IDS_HYL_SPRINKLER_FP_PIPING_SYS_OTHER", 7251},
    {28, "String_Family_HylFitting", 6034},
    {29, "String_Family_HylGlobal", 6035},
    {30, "String_Family_HylPowerBalanced", 6036},
    {31, "String_Family_HylPowerUnbalanced", 6037},
    {32, "String_Family_DomainCableTrayConduit", 6310},
};
// 0 is offered only under conditions, see offerDirections.
constexpr ChoiceText kDirections[] = {
    {0, "String_Family_HylFlowDirectionBidirectional", 6030},
    {1, "IDS_HYL_FLOW_DIRECTION_IN", 6118},
    {2, "IDS_HYL_FLOW_DIRECTION_OUT", 6119},
};
// 3 is offered only for pipes of certain systems, but its text is found for ducts too, because the
// lookup is shared.
constexpr ChoiceText kConfigurations[] = {
    {0, "String_Family_HylFlowConfigurationCalculated", 6031},
    {1, "IDS_HYL_FLOW_CONFIGURATION_PRESET", 6129},
    {2, "String_Family_HylFlowConfigurationSystem", 6032},
    {3, "IDS_HYL_FLOW_CONFIGURATION_DEMAND", 6380},
};
// Starts at 1, so 0 gets no text.
constexpr ChoiceText kElementTypes[] = {
    {1, "IDS_HYL_CABLETRAY_CONNECTOR_TYPE", 37302},
    {2, "IDS_HYL_CONDUIT_CONNECTOR_TYPE", 37303},
    {3, "IDS_HYL_CONDUIT_SURFACE_CONNECTOR_TYPE", 37308},
};

// The tables differ in length, hence the template. False if `text` is null, if no row has the
// value, as with 27 in kSystems, or if the resource can't be loaded.
template <class Texts>
bool findText(const Texts& texts, int value, AString* text) {
    if (text)
        for (const ChoiceText& row : texts)
            if (row.value == value)
                return text->loadString({row.name, row.number});
    return false;
}

// ---- Lists ---------------------------------------------------------------------------------------------------------

void offer(std::initializer_list<int> values, ComboChoiceList* list) {
    // Appends in the given order, so a list can be built in steps and the order of the calls is
    // the order of the choices.
    for (const int value : values)
        list->add(value);
}

// A document with an owner family is a family document; the pointer is only tested for null.
bool isFamily(const ADocument* doc) { return doc->getOwnerFamilyBase(); }

// 0 stands for a missing element, a missing value and a value that isn't an integer, as well as
// for a real 0. Callers can't tell these apart and treat them alike.
int getInteger(const Element* element, ElementId param) {
    const Owner<ParameterValue> value = element ? element->getParameterValue(param) : nullptr;
    return value && value->isInteger() ? value->asInteger() : 0;
}

// A connector with a preset flow needs a direction.
void offerDirections(const ADocument* doc, ElementId configuration, const Arr<ElementId>* selected,
                     ComboChoiceList* list) {
    // In and out are offered in any case and come before bidirectional.
    offer({1, 2}, list);
    // The configuration is looked up only if exactly one element is selected and it is a
    // ConnectorElem. Otherwise the pointer is null and the configuration counts as 0.
    const auto* only = selected && selected->size() == 1 ? doc->getElementAs<ConnectorElem>((*selected)[0]) : nullptr;
    // Configuration 0 gives the choices 1, 2, 0, while 1, 2 or 3 gives just 1, 2. A selection of
    // several connectors also gets 1, 2, 0, whatever their configurations are.
    if (!getInteger(only, configuration))
        offer({0}, list);
}

}  // namespace

// ---- Systems -------------------------------------------------------------------------------------------------------

bool ParamDefComboSystemType::getChoiceText(const ADocument*, int value, AString* text) const {
    // Used for all domains. It also finds texts for values that the list of the particular class
    // doesn't offer.
    return findText(kSystems, value, text);
}
// The common start of all system lists: undefined can be chosen in projects but not in families.
// The derived classes call this first, so that undefined comes at the top.
void ParamDefComboSystemType::getChoiceList(ADocument* doc, const Arr<ElementId>*, ComboChoiceList* list) const {
    if (!isFamily(doc))
        offer({0}, list);
}
// Gives 0, 1, 2, 3, 4 in a project and 1, 2, 3, 4, 28, 29 in a family.
void ParamDefComboDuctSystemType::getChoiceList(ADocument* doc, const Arr<ElementId>* selected,
                                                ComboChoiceList* list) const {
    ParamDefComboSystemType::getChoiceList(doc, selected, list);
    offer({1, 2, 3, 4}, list);
    if (isFamily(doc))
        offer({28, 29}, list);
}
// Built like the duct list: a project starts with 0, and a family ends with 28 and 29 instead.
void ParamDefComboPipeSystemType::getChoiceList(ADocument* doc, const Arr<ElementId>* selected,
                                                ComboChoiceList* list) const {
    ParamDefComboSystemType::getChoiceList(doc, selected, list);
    offer({7, 8, 16, 17, 19, 20, 22, 23, 24, 25, 26}, list);
    if (isFamily(doc))
        offer({28, 29}, list);
}
// Here families differ in the middle of the list: they offer balanced and unbalanced power, 30 and
// 31, in place of the single power type 6. The fitting and global types, 28 and 29, aren't
// offered. A project gets 0, 5, 6 and then 9 to 14; a family gets 5, 30, 31 and then 9 to 14.
void ParamDefComboElectricalSystemType::getChoiceList(ADocument* doc, const Arr<ElementId>* selected,
                                                      ComboChoiceList* list) const {
    ParamDefComboSystemType::getChoiceList(doc, selected, list);
    if (isFamily(doc))
        offer({5, 30, 31}, list);
    else
        offer({5, 6}, list);
    offer({9, 10, 11, 12, 13, 14}, list);
}
// There is only one real system type, so a project gets 0, 32 and a family 32, 28, 29.
void ParamDefComboCtCSystemType::getChoiceList(ADocument* doc, const Arr<ElementId>* selected,
                                               ComboChoiceList* list) const {
    ParamDefComboSystemType::getChoiceList(doc, selected, list);
    offer({32}, list);
    if (isFamily(doc))
        offer({28, 29}, list);
}

// ---- Other choices -------------------------------------------------------------------------------------------------

bool ParamDefComboConnectorElemType::getChoiceText(const ADocument*, int value, AString* text) const {
    return findText(kElementTypes, value, text);
}
// The same in projects and families and for every selection.
void ParamDefComboConnectorElemType::getChoiceList(ADocument*, const Arr<ElementId>*, ComboChoiceList* list) const {
    offer({1, 2, 3}, list);
}

bool ParamDefComboDirection::getChoiceText(const ADocument*, int value, AString* text) const {
    return findText(kDirections, value, text);
}
// The list without a configuration to look at. The duct and pipe classes replace it and don't call
// it.
void ParamDefComboDirection::getChoiceList(ADocument*, const Arr<ElementId>*, ComboChoiceList* list) const {
    offer({1, 2}, list);
}
// Differs from the pipe version only in the parameter that holds the configuration.
void ParamDefComboDuctDirection::getChoiceList(ADocument* doc, const Arr<ElementId>* selected,
                                               ComboChoiceList* list) const {
    offerDirections(doc, HYL_DUCT_FLOW_CONFIGURATION_PARAM, selected, list);
}
void ParamDefComboPipeDirection::getChoiceList(ADocument* doc, const Arr<ElementId>* selected,
                                               ComboChoiceList* list) const {
    offerDirections(doc, HYL_PIPE_FLOW_CONFIGURATION_PARAM, selected, list);
}

bool ParamDefComboLoadConfig::getChoiceText(const ADocument*, int value, AString* text) const {
    return findText(kConfigurations, value, text);
}
// Demand, 3, is left out here. Ducts inherit this list unchanged.
void ParamDefComboLoadConfig::getChoiceList(ADocument*, const Arr<ElementId>*, ComboChoiceList* list) const {
    offer({0, 1, 2}, list);
}
void ParamDefComboPipeLoadConfig::getChoiceList(ADocument* doc, const Arr<ElementId>* selected,
                                                ComboChoiceList* list) const {
    ParamDefComboLoadConfig::getChoiceList(doc, selected, list);
    // Only the first selected element decides, even if others have different systems. Without a
    // selection the system counts as 0, and demand isn't offered.
    const Element* first = selected && !selected->empty() ? doc->getElement((*selected)[0]) : nullptr;
    // For a sanitary connector the choices are 0, 1, 2, 3; for a vent they stay 0, 1, 2.
    if (isOneOf(getInteger(first, HYL_PIPE_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM),
                {SystemClassification::Sanitary, SystemClassification::DomesticWaterDhw,
                 SystemClassification::DomesticWaterChw}))
        offer({3}, list);
}

// ---- Registration --------------------------------------------------------------------------------------------------

static void addDefinitions(ParamTable* table) {
    // Kept in a variable, unlike the others, because it is made read-only before the table gets
    // it.
    auto* elementType = new ParamDefComboConnectorElemType(HYL_CABLETRAYCONDUIT_CONNECTORELEM_TYPE);
    elementType->setReadOnly(true);
    table->addParam(elementType);
    // Each parameter gets the class of its own domain, since the class alone decides which choices
    // appear. The objects are handed over to the table and aren't deleted here.
    table->addParam(new ParamDefComboDuctSystemType(HYL_DUCT_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM));
    table->addParam(new ParamDefComboPipeSystemType(HYL_PIPE_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM));
    table->addParam(new ParamDefComboCtCSystemType(HYL_CABLETRAYCONDUIT_SYSTEM_TYPE));
    table->addParam(new ParamDefComboElectricalSystemType(HYL_ELEC_CIRCUIT_TYPE));
    table->addParam(new ParamDefComboDuctDirection(HYL_DUCT_FLOW_DIRECTION_PARAM));
    table->addParam(new ParamDefComboPipeDirection(HYL_PIPE_FLOW_DIRECTION_PARAM));
    table->addParam(new ParamDefComboDuctLoadConfig(HYL_DUCT_FLOW_CONFIGURATION_PARAM));
    table->addParam(new ParamDefComboPipeLoadConfig(HYL_PIPE_FLOW_CONFIGURATION_PARAM));
}
// A static object, so the function is handed over during static initialization and no other code
// has to call it.
static const ParamTableInit kInit(addDefinitions, false);
