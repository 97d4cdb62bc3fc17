// Data that a module stores with the connectors of its elements. Created by class name when a document is read.
#pragma once

#include "Ostrel/AObject.h"

class ConnectorHelper : public AObject {
    A_CLASS(ConnectorHelper)
protected:
    ConnectorHelper() = default;
};
