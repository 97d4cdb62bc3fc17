// The values of a component's connector: size, angle, flow, voltage. The connector has none of its own. Its family
// keeps a cell for it, which names the family parameter that drives a value, or holds the value itself.
//
// Results of typed reads and writes: Err_Failure for a value of another kind, Err_NotFound without a value.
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
    int getDataIndex() const;    // of the family's connector; what sits on a surface has that of the surface
    int getMasterIndex() const;  // the same for every index above 1000

    // ---- Values ---------------------------------------------------------------------------------------------------
    // -1 when no parameter of the family drives the value.
    ElementId getDrivingFamilyParam(const ElementId& param) const;
    ElementId getAssociateFamilyParameterId(ElementId param) const;
    Owner<ParameterValue> getConnectorParameterValue(ElementId param);
    // Through the driving parameter. With the flag, a value that none drives is that of the family's cell.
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
    // After the transaction's regeneration, which has computed the value.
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
    bool isSecondary() const;  // linked to the primary one

    // ---- Size (ConnectorSizes.cpp) --------------------------------------------------------------------------------
    ConnectorProfileType::Enum profileType() const override;
    Err getSize(double& first, double& second) const override;
    Err setSize(const double& first, const double& second) override;
    Err getSizeFormatted(AString& text) const;

    // One of the two sizes; a round connector has the first only.
    struct SizeState {
        bool isFixed = false;    // this connector cannot have a size of its own
        bool isWritable = true;  // the component can have a value for the parameter that drives it
        Arr<int> correlated;     // connector indices of the family that the same parameter drives; -1 without one
    };
    // With the flag, the primary connector leads where flows do not tell which one does.
    Err getFixedSizeState(SizeState& first, SizeState& second, bool forceLead = false) const;
    bool isFromFixedSize(const ConnectorProfileType::Enum& profile, const double& first, const double& second) const;
    bool isFromFixedSize(bool forceLead) const;
    bool isWidthFromFixedSize(bool forceLead) const;
    bool isHeightFromFixedSize(bool forceLead) const;
    Err isParamFixed(const ElementId& param, bool& isFixed) const;
    Err isMappedToTypeParam(const ElementId& param, bool& isTypeParam) const;
    bool isGlobalInstanceParam(ElementId familyParam) const;
    // Gives the component the type of its family that has the values which wait for it, if there is one.
    void commitDelayedWriteParams() override;

protected:
    const ConnectorDataCell* connectorDataCell() const;  // null, with a warning, when the family has none for it
    ConnectorDataCell* connectorDataCell();
    Owner<ParameterValue> getConnectorDataParamValue(const ElementId& param) const;
    Err setConnectorDataParamValue(const ElementId& param, const ParameterValue* value);

    // Of the plain class, which older documents hold: that of the calculation beside it.
    virtual ConnectorDomainType::Enum getDomainType_() const;
    ConnectorDomainType::Enum getDomain_() const override { return getDomainType_(); }
    bool specifiesDomain_() const override { return true; }
    virtual void getAllParams_(Arr<ElementId>& /*ids*/, OwnerArr<ParameterValue>& /*values*/) const {}
    TrueFalseMaybe isParameterModifiable_(ElementId param) const override;
    bool isPrimary_() const override;
    Connector* getLinked_() override;
    const Connector* getLinked_() const override;
};
