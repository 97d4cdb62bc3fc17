// What a connector is for in its duct, pipe or tray, and the shape and size of its opening. The base reads its sizes as
// parameters of the connector.
#pragma once

#include "TovelDB/Connectors/Connector.h"
#include "TovelDB/Parameters/ParamStorage.h"

class MEPConnectorDataModifier : public ConnectorModifier {
    A_CLASS(MEPConnectorDataModifier)
public:
    virtual double width() const;
    double height() const;
    double radius() const;
    double diameter() const;
    virtual ConnectorProfileType::Enum profileType() const { return ConnectorProfileType::Unknown; }
    // Of a round opening the radius, twice; else width and height.
    virtual Err getSize(double& /*first*/, double& /*second*/) const { return Err_NotApplicable; }
    virtual Err setSize(const double& /*first*/, const double& /*second*/) { return Err_NotApplicable; }
    bool isPrimary() const { return isPrimary_(); }
    Connector* getLinked() { return getLinked_(); }  // where what enters here leaves; may be null
    const Connector* getLinked() const { return getLinked_(); }

    // ---- Late writes: values that no component can have for itself. They wait until the owner has regenerated, and
    // then the owner looks for a type that has them.
    bool supportsDelayedWriteParams() const { return supportsDelayedWriteParams_(); }
    bool isSupportedDelayedWriteParam_(ElementId param) const;
    // Err_NotApplicable for a parameter that is not written late.
    Err setDelayedWriteParam(ElementId param, const ParameterValue* value);
    const kvo::Map<ElementId, ParamStorage>& getDelayedWriteParams() const { return m_delayedWrites; }
    void clearDelayedWriteParams();
    virtual void commitDelayedWriteParams() {}

protected:
    double getLength(ElementId param) const;  // 0 without a value
    virtual bool isPrimary_() const { return false; }
    virtual Connector* getLinked_() { return nullptr; }
    virtual const Connector* getLinked_() const { return nullptr; }
    virtual bool supportsDelayedWriteParams_() const { return false; }
    virtual void getSupportedDelayedWriteParams_(kvo::Set<ElementId>* /*params*/) const {}

private:
    kvo::Map<ElementId, ParamStorage> m_delayedWrites;  // by connector parameter
};
