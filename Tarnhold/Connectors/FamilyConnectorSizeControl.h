// What a connector of a selected component carries, shown beside it: a label with all of it, or a text with one size.
#pragma once

#include "Connectors/FamilyConnectorControl.h"
#include "TovelDB/Parameters/ParamEnumerations.h"

class FamilyInstanceConnectorManager;
class MEPFamilyConnectorDataModifier;

// Which sizes can be changed at a connector: what is connected there must not be torn off.
struct SizeEditability {
    bool first = false;        // the diameter or the width
    bool second = false;       // the height
    bool isConnected = false;  // a connector that would change as well is connected
    bool isFixed = false;      // both sizes follow those of other connectors
};
SizeEditability getSizeEditability(const MEPFamilyConnectorDataModifier& data,
                                   const FamilyInstanceConnectorManager& manager);
// Whether the value that drives one of a connector belongs to the component, and not to its type.
bool isDrivenByInstanceParam(const MEPFamilyConnectorDataModifier& data, ElementId param, bool otherwise);

// A leader to a place outside the component, the icon of the connector's system, and a column of texts.
class FamilyConnectorLabelControl : public FamilyConnectorControl {
    A_CLASS(FamilyConnectorLabelControl)
public:
    FamilyConnectorLabelControl(const ControlledDocAccess& doc, ElementId famInst, CoreId::Enum command, int index)
        : FamilyConnectorControl(doc, famInst, command, index, BitmapType::None) {}

    static SystemClassification::Enum getSystemType(const Connector* connector);
    // Connectors of other systems have no icon, and controls for each value instead.
    static bool isValidForConnector(const Connector* connector);
    // Of the diameter or the width, and of the height. Err_Failure without a connector, Err_InvalidInput without a
    // component.
    Err getSizeInfo(bool& firstEditable, bool& secondEditable) const;
    GRep* generateGRep(const DBView* view, bool* visible) override;

protected:
    FamilyConnectorLabelControl() = default;
};

// The diameter of a connector, its width or its height. Two controls side by side read as one size.
class FamilyConnectorSizeControl : public ConnectorControlWithOffset {
    A_CLASS(FamilyConnectorSizeControl)
public:
    FamilyConnectorSizeControl(const ControlledDocAccess& doc, ElementId famInst, CoreId::Enum command, int index)
        : ConnectorControlWithOffset(doc), m_idFamInst(famInst), m_nIndex(index), m_nCommand(command) {}

    ElementId getFamInstId() const { return m_idFamInst; }
    void setFamInstId(ElementId id);
    int getIndex() const { return m_nIndex; }
    CoreId::Enum getCommandId() const { return m_nCommand; }
    bool isEditable() const { return m_bEditable; }
    void setIsEditable(bool editable) { m_bEditable = editable; }
    UnitType::Enum getUnitType(const FamilyInstance* instance) const;
    bool isWidthHeightSizeNeedSwap() const;

    // Element
    XYZ getConnectorOrigin() const override;
    void getParentConnectorIds(Arr<ConnectorId>& ids) const override;
    GRep* generateGRep(const DBView* view, bool* visible) override;
    Err move(const double*, Arr<Atom>*) override { return Err_Success; }
    Err movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) override;  // drags the component
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    FamilyConnectorSizeControl() = default;

private:
    FamilyInstance* getInstance() const;
    const Connector* getConnector() const;

    ElementId m_idFamInst;
    int m_nIndex = -1;
    CoreId::Enum m_nCommand = static_cast<CoreId::Enum>(-1);
    bool m_bEditable = true;
};
