// What a connector is for in its duct, pipe or tray, and the shape of its opening. The base knows neither.
#pragma once

#include "TovelDB/Connectors/Connector.h"

class MEPConnectorDataModifier : public ConnectorModifier {
    A_CLASS(MEPConnectorDataModifier)
public:
    virtual double width() const { return 0.0; }
    virtual ConnectorProfileType::Enum profileType() const { return ConnectorProfileType::Unknown; }
    bool isPrimary() const { return isPrimary_(); }
    const Connector* getLinked() const { return getLinked_(); }  // where what enters here leaves; may be null

protected:
    virtual bool isPrimary_() const { return false; }
    virtual const Connector* getLinked_() const { return nullptr; }
};
