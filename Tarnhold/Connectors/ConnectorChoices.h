// Connector values that are chosen from a list.
#pragma once

#include "TovelDB/Parameters/ParamDef.h"

// The system type of a connector. The base class provides all texts.
class ParamDefComboSystemType : public ParamDefCombo {
    // Belongs together with the A_CLASS_DEF and A_FIELDS lines in the source file; a new class
    // needs all of them.
    A_CLASS(ParamDefComboSystemType)
public:
    using ParamDefCombo::ParamDefCombo;
    // Makes an object without a parameter id. The entries of the parameter table are made with the
    // inherited constructor, which takes the id.
    ParamDefComboSystemType() = default;
    // Adds only the undefined type, and that only in projects. Overrides in derived classes call
    // it before adding their own types.
    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
    // Declaring this name hides the overloads of the base class, so the using declaration below
    // brings them back.
    bool getChoiceText(const ADocument* doc, int value, AString* text) const override;
    using ParamDefCombo::getChoiceText;
    // Holds for the system types of all domains by inheritance. The other choices in this header
    // don't override it.
    bool canFilter() const override { return true; }
};

// Offers the air systems, and in families also the fitting and global types.
class ParamDefComboDuctSystemType : public ParamDefComboSystemType {
    A_CLASS(ParamDefComboDuctSystemType)
public:
    using ParamDefComboSystemType::ParamDefComboSystemType;
    ParamDefComboDuctSystemType() = default;
    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
};

// Offers the hydronic, sanitary, vent, domestic water, fire protection and other pipe systems, and
// in families also the fitting and global types.
class ParamDefComboPipeSystemType : public ParamDefComboSystemType {
    A_CLASS(ParamDefComboPipeSystemType)
public:
    using ParamDefComboSystemType::ParamDefComboSystemType;
    ParamDefComboPipeSystemType() = default;
    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
};

// Offers data, power and low-voltage systems. In families, power is split into balanced and
// unbalanced.
class ParamDefComboElectricalSystemType : public ParamDefComboSystemType {
    A_CLASS(ParamDefComboElectricalSystemType)
public:
    using ParamDefComboSystemType::ParamDefComboSystemType;
    ParamDefComboElectricalSystemType() = default;
    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
};

// Offers the one type for cable trays and conduits, and in families also the fitting and global
// types.
class ParamDefComboCtCSystemType : public ParamDefComboSystemType {
    A_CLASS(ParamDefComboCtCSystemType)
public:
    using ParamDefComboSystemType::ParamDefComboSystemType;
    ParamDefComboCtCSystemType() = default;
    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
};

// Tells cable tray, conduit and conduit surface connectors apart. The parameter is registered as
// read-only.
class ParamDefComboConnectorElemType : public ParamDefCombo {
    A_CLASS(ParamDefComboConnectorElemType)
public:
    using ParamDefCombo::ParamDefCombo;
    ParamDefComboConnectorElemType() = default;
    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
    bool getChoiceText(const ADocument* doc, int value, AString* text) const override;
    using ParamDefCombo::getChoiceText;
};

// The flow direction.
class ParamDefComboDirection : public ParamDefCombo {
    A_CLASS(ParamDefComboDirection)
public:
    using ParamDefCombo::ParamDefCombo;
    ParamDefComboDirection() = default;
    // Offers in and out only. The derived classes add bidirectional where the flow configuration
    // allows it.
    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
    bool getChoiceText(const ADocument* doc, int value, AString* text) const override;
    using ParamDefCombo::getChoiceText;
};

// Reads the duct flow configuration of the selected connector to decide whether bidirectional is
// offered.
class ParamDefComboDuctDirection : public ParamDefComboDirection {
    A_CLASS(ParamDefComboDuctDirection)
public:
    using ParamDefComboDirection::ParamDefComboDirection;
    ParamDefComboDuctDirection() = default;
    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
};

// The same rule as for ducts, but with the pipe flow configuration.
class ParamDefComboPipeDirection : public ParamDefComboDirection {
    A_CLASS(ParamDefComboPipeDirection)
public:
    using ParamDefComboDirection::ParamDefComboDirection;
    ParamDefComboPipeDirection() = default;
    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
};

// How the flow is determined.
class ParamDefComboLoadConfig : public ParamDefCombo {
    A_CLASS(ParamDefComboLoadConfig)
public:
    using ParamDefCombo::ParamDefCombo;
    ParamDefComboLoadConfig() = default;
    // Offers calculated, preset and system, whatever is selected.
    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
    bool getChoiceText(const ADocument* doc, int value, AString* text) const override;
    using ParamDefCombo::getChoiceText;
};

// Adds nothing to the base class, but gives the duct parameter a registered class of its own.
class ParamDefComboDuctLoadConfig : public ParamDefComboLoadConfig {
    A_CLASS(ParamDefComboDuctLoadConfig)
public:
    using ParamDefComboLoadConfig::ParamDefComboLoadConfig;
    ParamDefComboDuctLoadConfig() = default;
};

// Adds the demand configuration if the first selected connector is of a sanitary or a domestic hot
// or cold water system.
class ParamDefComboPipeLoadConfig : public ParamDefComboLoadConfig {
    A_CLASS(ParamDefComboPipeLoadConfig)
public:
    using ParamDefComboLoadConfig::ParamDefComboLoadConfig;
    ParamDefComboPipeLoadConfig() = default;
    void getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const override;
};
