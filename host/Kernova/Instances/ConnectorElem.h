// A connector as it is drawn in a family. They are not built here, so families have none.
#pragma once

#include "Ostrel/Err.h"
#include "TovelDB/Document/Element.h"

class FamilyBase;

class ConnectorElem : public Element {
    A_CLASS(ConnectorElem)
public:
    // Keeps with the family what its types tell of their connectors.
    static Err computeAndSetFamilyData(const FamilyBase* /*content*/, FamilyBase* /*family*/, const void* = nullptr) {
        return Err_Success;
    }

protected:
    using Element::Element;
};
