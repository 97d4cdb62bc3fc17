// Small controls beside the connectors of a selected component: an icon that starts a command, or arrows that rotate a
// fitting. They are temporary, and their data about the connector's systems dates from their creation.
//
// A control refers to its connector by position in the component's manager.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/Arr.h"
#include "Ostrel/XYZ.h"
#include "Pictal/GBitmap.h"
#include "TovelDB/Connectors/Connector.h"
#include "TovelDB/Document/Element.h"

class ControlledDocAccess;
class FamilyInstance;

// The shown position is never stored: getOrigin adds the offset to whatever getConnectorOrigin
// returns at that moment, so a subclass must supply the connector's current position and the
// offset stays meaningful when the component moves.
class ConnectorControlWithOffset : public Element {
    A_CLASS(ConnectorControlWithOffset)
public:
    XYZ getOrigin() const { return getConnectorOrigin() + m_offset; }
    const XYZ& getOffset() const { return m_offset; }
    void setOffset(const XYZ& offset);
    virtual XYZ getConnectorOrigin() const = 0;
    // An implementation must leave the ids already in the array alone, since a caller may collect
    // those of several controls in one array.
    virtual void getParentConnectorIds(Arr<ConnectorId>& ids) const = 0;  // appends to `ids`

    // Element
    Err finishOrGetParents(Arr<Atom>* parents) override;
    bool isAtomic() const override { return true; }
    TrueFalseMaybe usePretouchAsStepDidNothingCriterionAtomic() const override { return TrueFalseMaybe::False; }

protected:
    explicit ConnectorControlWithOffset(const ControlledDocAccess& doc, const XYZ* offset = nullptr);
    ConnectorControlWithOffset() = default;

private:
    XYZ m_offset;
};

class FamilyConnectorControl : public ConnectorControlWithOffset {
    A_CLASS(FamilyConnectorControl)
public:
    FamilyConnectorControl(const ControlledDocAccess& doc, ElementId famInst, CoreId::Enum command, int index,
                           BitmapType::Enum bitmap);

    ElementId getFamInstId() const { return m_idFamInst; }
    void setFamInstId(ElementId id);
    int getIndex() const { return m_nIndex; }
    CoreId::Enum getCommandId() const { return m_nCommand; }
    void setCommandId(CoreId::Enum command) { m_nCommand = command; }
    BitmapType::Enum getBitmapType() const { return m_bitmapType; }
    const Connector* getConnector() const;  // null if it isn't a component's connector

    // ---- Systems of the connector -----------------------------------------------------------------------------------
    ConnectorDomainType::Enum getDomain() const { return m_domain; }
    ElementId getSystemID() const { return m_systemId; }
    SystemClassification::Enum getSystemType() const { return m_systemType; }
    ElementId getPowerCircuitId() const { return m_powerCircuitId; }
    ElementId getSwitchSystemId() const { return m_switchSystemId; }
    // These three and the two create functions below can't be answered from a single id, unlike
    // the inline ones for power and switch systems.
    bool canAddToSystemGroup() const;
    bool canRemoveFromSystemGroup() const;
    bool canCreateSystemGroup() const;
    // Add and remove exclude each other: the id is valid or it isn't, so exactly one of the two is
    // offered. The same holds for the switch system. The answer is as old as the id recorded in
    // this control.
    bool canAddToPowerCircuit() const { return !m_powerCircuitId.isValid(); }
    bool canRemoveFromPowerCircuit() const { return m_powerCircuitId.isValid(); }
    bool canAddToSwitchSystem() const { return !m_switchSystemId.isValid(); }
    bool canRemoveFromSwitchSystem() const { return m_switchSystemId.isValid(); }
    bool canCreateSwitchSystem() const;
    bool canCreatePowerCircuit() const;

    // ---- Other connectors at the same position; -1 without one -----------------------------------------------------
    enum Kind { Hvac, Piping, Electrical, CableTray, Conduit, SurfaceConnector, NumKinds };
    // The kind is used directly as an array index without a check, so NumKinds and values outside
    // the enumeration must not be passed.
    int getSameOriginIndex(Kind kind) const { return m_sameOrigin[kind]; }
    bool isConnectedToNetwork(Kind kind) const { return isConnected(m_sameOrigin[kind]); }
    void setSameOriginIndex(Kind kind, int index) { m_sameOrigin[kind] = index; }

    // ---- Rotating a fitting (FamilyConnectorControl_Fittings.cpp) --------------------------------------------------
    bool isFlipControl() const { return m_isFlipControl; }
    // `first` contains the two connectors that swap places, `second` those that stay.
    void setFlipControl(bool flip, const XYZ& axis, const XYZ& arrowDirection, const XYZ& centre, const Arr<int>& first,
                        const Arr<int>& second);
    // Needs the axis, centre and both lists from setFlipControl. While the lists are empty, as in
    // a new control, it returns Err_NotApplicable and changes nothing.
    Err flipFitting(ADocument* doc);
    // These four act on the fitting passed in, not on m_idFamInst. The two upgrades also hand over
    // this control's own connector position. On failure they post an error that shows the fitting.
    Err upgradeElbowToTee(ADocument* doc, FamilyInstance* fitting);
    Err upgradeTeeToCross(ADocument* doc, FamilyInstance* fitting);
    Err downgradeCrossToTee(ADocument* doc, FamilyInstance* fitting);
    Err downgradeTeeToElbow(ADocument* doc, FamilyInstance* fitting);

    // Element
    XYZ getConnectorOrigin() const override;
    void getParentConnectorIds(Arr<ConnectorId>& ids) const override;
    GRep* generateGRep(const DBView* view, bool* visible) override;
    // Accepts the move without changing anything, because the offset is relative to the connector
    // and needs no correction when the connector moves.
    Err move(const double*, Arr<Atom>*) override { return Err_Success; }
    Err movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) override;  // drags the component
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void getParentsAtomic(Arr<Atom>* parents) const override;

protected:
    FamilyConnectorControl() = default;
    FamilyInstance* getInstance() const;
    const Connector* getConnectorAt(int position) const;
    bool isConnected(int position) const;

private:
    void readSystems();
    bool isAnySystemOfType() const;

    ElementId m_idFamInst;
    // A position in the component's connector manager, not a ConnectorId; -1 means that no
    // connector has been chosen.
    int m_nIndex = -1;
    CoreId::Enum m_nCommand = static_cast<CoreId::Enum>(-1);
    BitmapType::Enum m_bitmapType = BitmapType::None;

    // Not stored
    ConnectorDomainType::Enum m_domain = ConnectorDomainType::Undefined;
    ElementId m_systemId;
    SystemClassification::Enum m_systemType = SystemClassification::Undefined;
    bool m_isInSystem = false;
    bool m_isHeldBySystem = false;  // it can't be removed, for instance as the source
    bool m_hasSystemOfType = true;  // that the connector could join
    ElementId m_powerCircuitId;
    ElementId m_switchSystemId;
    // One entry for each Kind, in the order of the enumeration. A new Kind needs a further -1
    // here: C++ fills missing entries with 0, which would pass for a real position.
    int m_sameOrigin[NumKinds] = {-1, -1, -1, -1, -1, -1};
    bool m_isFlipControl = false;
    XYZ m_arrowDirection;
    // flipFitting passes only this axis and m_rotationCentre to the rotation; the arrow direction
    // plays no part in it.
    XYZ m_flipAxis;
    XYZ m_rotationCentre;
    // Positions of the two run connectors. flipFitting looks them up afresh on each call, and it
    // refuses a list that doesn't yield exactly two connectors.
    Arr<int> m_first;
    // Positions of the branches. The list may be empty, as for a fitting that has only a run.
    Arr<int> m_second;
};

// Arrows between the two connectors of a run.
class FamilyFlipControl : public FamilyConnectorControl {
    A_CLASS(FamilyFlipControl)
public:
    FamilyFlipControl(const ControlledDocAccess& doc, ElementId famInst, CoreId::Enum command, int index,
                      BitmapType::Enum bitmap, int otherIndex)
        : FamilyConnectorControl(doc, famInst, command, index, bitmap), m_otherIndex(otherIndex) {}
    int getOtherConnIndex() const { return m_otherIndex; }
    // Overridden because this control belongs to two connectors, the one at getIndex and the one
    // at m_otherIndex, rather than to one.
    XYZ getConnectorOrigin() const override;

protected:
    FamilyFlipControl() = default;

private:
    int m_otherIndex = -1;
};
