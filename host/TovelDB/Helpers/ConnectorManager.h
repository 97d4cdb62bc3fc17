// The cell that holds the connectors of an element: where ducts, pipes and wires meet it.
#pragma once

#include "TovelDB/Document/CellInterface.h"

class ConnectorManager : public CellInterface {
    A_CLASS(ConnectorManager)
public:
    ~ConnectorManager() override;

    // Makes the connectors that the element's type asks for; false when it asks for none.
    virtual bool createDefaultConnectors() { return false; }

protected:
    ConnectorManager() = default;
    explicit ConnectorManager(Element* element) { setElement_(element); }
};
