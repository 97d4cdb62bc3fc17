// Shows the data of a selected component's connector: either a label with everything, or a text with one size.
#pragma once

#include "Connectors/FamilyConnectorControl.h"
#include "TovelDB/Parameters/ParamEnumerations.h"

class FamilyInstanceConnectorManager;
class MEPFamilyConnectorDataModifier;

// Which sizes of a connector can be edited without disconnecting anything.
struct SizeEditability {
    bool first = false;        // diameter or width
    bool second = false;       // height
    bool isConnected = false;  // another connector that would change, too, is connected
    bool isFixed = false;      // both sizes are determined by other connectors
};
SizeEditability getSizeEditability(const MEPFamilyConnectorDataModifier& data,
                                   const FamilyInstanceConnectorManager& manager);
// Whether the value is driven by an instance parameter rather than a type parameter.
bool isDrivenByInstanceParam(const MEPFamilyConnectorDataModifier& data, ElementId param, bool otherwise);

// A leader that ends outside the component, the icon of the connector's system, and a column of texts.
class FamilyConnectorLabelControl : public FamilyConnectorControl {
    A_CLASS(FamilyConnectorLabelControl)
public:
    FamilyConnectorLabelControl(const ControlledDocAccess& doc, ElementId famInst, CoreId::Enum command, int index)
        : FamilyConnectorControl(doc, famInst, command, index, BitmapType::None) {}

    static SystemClassification::Enum getSystemType(const Connector* connector);
    // Connectors of other systems have no icon; they have separate controls for each value.
    static bool isValidForConnector(const Connector* connector);
    // `firstEditable` is for the diameter or width, `secondEditable` for the height. Err_Failure without a connector,
    // Err_InvalidInput without a component.
    Err getSizeInfo(bool& firstEditable, bool& secondEditable) const;
    GRep* generateGRep(const DBView* view, bool* visible) override;

protected:
    FamilyConnectorLabelControl() = default;
};

// The diameter, width or height of a connector. Two adjacent controls form one size, such as width x height.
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
