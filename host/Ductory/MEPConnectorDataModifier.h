// The role of a connector in its duct, pipe or tray, and its profile and size. The base class reads the size from the
// connector's parameters.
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
    // For round profiles, both values are the radius; otherwise width and height.
    virtual Err getSize(double& /*first*/, double& /*second*/) const { return Err_NotApplicable; }
    virtual Err setSize(const double& /*first*/, const double& /*second*/) { return Err_NotApplicable; }
    bool isPrimary() const { return isPrimary_(); }
    Connector* getLinked() { return getLinked_(); }  // outlet for what enters here; may be null
    const Connector* getLinked() const { return getLinked_(); }

    // ---- Delayed writes: values that can't be set on the component itself. After the owner was regenerated, it
    // searches for a type that has these values.
    bool supportsDelayedWriteParams() const { return supportsDelayedWriteParams_(); }
    bool isSupportedDelayedWriteParam_(ElementId param) const;
    // Err_NotApplicable if the parameter doesn't support delayed writes.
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
