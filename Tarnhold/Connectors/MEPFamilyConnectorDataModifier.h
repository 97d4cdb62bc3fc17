// The values of a component's connector, such as size, angle, flow and voltage. They aren't stored in the connector:
// the family has a cell for each connector, with either the family parameter that drives a value, or the value itself.
//
// Typed reads and writes return Err_Failure for a value of another type, and Err_NotFound without a value.
#pragma once

#include "Ductory/MEPConnectorDataModifier.h"
#include "Ostrel/AString.h"
#include "TovelDB/Document/BuiltInIds.h"

class ConnectorDataCell;

class MEPFamilyConnectorDataModifier : public MEPConnectorDataModifier {
    A_CLASS(MEPFamilyConnectorDataModifier)
public:
    MEPFamilyConnectorDataModifier() = default;

    ConnectorDomainType::Enum getDomainType() const { return getDomainType_(); }
    int getDataIndex() const;    // index of the family's connector; slaves have that of their surface
    int getMasterIndex() const;  // the same, for any index above 1000

    // ---- Values ---------------------------------------------------------------------------------------------------
    // -1 if the value isn't driven by a family parameter.
    ElementId getDrivingFamilyParam(const ElementId& param) const;
    ElementId getAssociateFamilyParameterId(ElementId param) const;
    Owner<ParameterValue> getConnectorParameterValue(ElementId param);
    // Uses the driving parameter. With `useConnectorData`, a value that isn't driven is taken from the family's cell.
    Owner<ParameterValue> getDrivingFamilyParamValue(const ElementId& param, bool useConnectorData) const;
    Err setDrivingFamilyParamValue(const ElementId& param, const ParameterValue* value, bool useConnectorData);
    void getAllParams(Arr<ElementId>& ids, OwnerArr<ParameterValue>& values) const { getAllParams_(ids, values); }

    Err getParam(const ElementId& param, int& value) const;
    Err getParam(const ElementId& param, double& value) const;
    Err getParam(const ElementId& param, ElementId& value) const;
    Err getParam(const ElementId& param, AString& value) const;
    Err setParam(const ElementId& param, int value);
    Err setParam(const ElementId& param, const double& value);
    Err setParam(const ElementId& param, const ElementId& value);
    Err setParam(const ElementId& param, const AString& value);
    // Writes the value after the regeneration of the current transaction, which computes it.
    Err setParamDelayed(const ElementId& param, const double& value);

    double angle() const { return getLength(CONNECTOR_ANGLE); }
    Err setAngle(const double& angle) { return setParam(CONNECTOR_ANGLE, angle); }
    double getAngleOfDeflection() const;
    double getEngagementLength() const;
    ConnectorGenderType::Enum genderType() const;
    ConnectorJointType::Enum jointType() const;
    bool isAnAdjustableConnector() const;
    bool isUtility() const;
    AString getDescription() const;
    bool isSecondary() const;  // linked to the primary connector

    // ---- Size (ConnectorSizes.cpp) --------------------------------------------------------------------------------
    ConnectorProfileType::Enum profileType() const override;
    Err getSize(double& first, double& second) const override;
    Err setSize(const double& first, const double& second) override;
    Err getSizeFormatted(AString& text) const;

    // The state of one of the two sizes; round connectors only have the first.
    struct SizeState {
        bool isFixed = false;    // this connector can't have an independent size
        bool isWritable = true;  // the component can have its own value for the driving parameter
        Arr<int> correlated;     // family connector indices driven by the same parameter; -1 without one
    };
    // With `forceLead`, the primary connector leads if the flow doesn't determine the leader.
    Err getFixedSizeState(SizeState& first, SizeState& second, bool forceLead = false) const;
    bool isFromFixedSize(const ConnectorProfileType::Enum& profile, const double& first, const double& second) const;
    bool isFromFixedSize(bool forceLead) const;
    bool isWidthFromFixedSize(bool forceLead) const;
    bool isHeightFromFixedSize(bool forceLead) const;
    Err isParamFixed(const ElementId& param, bool& isFixed) const;
    Err isMappedToTypeParam(const ElementId& param, bool& isTypeParam) const;
    bool isGlobalInstanceParam(ElementId familyParam) const;
    // Switches the component to the type of its family that has the delayed values, if there is one.
    void commitDelayedWriteParams() override;

protected:
    const ConnectorDataCell* connectorDataCell() const;  // null, with a warning, if the family has no cell for it
    ConnectorDataCell* connectorDataCell();
    Owner<ParameterValue> getConnectorDataParamValue(const ElementId& param) const;
    Err setConnectorDataParamValue(const ElementId& param, const ParameterValue* value);

    // For the plain class, which older documents contain, this is the domain of the calculation modifier.
    virtual ConnectorDomainType::Enum getDomainType_() const;
    ConnectorDomainType::Enum getDomain_() const override { return getDomainType_(); }
    bool specifiesDomain_() const override { return true; }
    virtual void getAllParams_(Arr<ElementId>& /*ids*/, OwnerArr<ParameterValue>& /*values*/) const {}
    TrueFalseMaybe isParameterModifiable_(ElementId param) const override;
    bool isPrimary_() const override;
    Connector* getLinked_() override;
    const Connector* getLinked_() const override;
};
