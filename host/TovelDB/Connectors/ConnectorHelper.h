// What a module keeps with the connectors of its own elements. It is made by its name when a document is read.
#pragma once

#include "Ostrel/AObject.h"

class ConnectorHelper : public AObject {
    A_CLASS(ConnectorHelper)
protected:
    ConnectorHelper() = default;
};
