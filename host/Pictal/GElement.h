// Graphics generated for a single drawing of an element, as opposed to its stored graphics.
#pragma once

#include "Pictal/GRep.h"

class GElement : public GRep {
    A_CLASS(GElement)
public:
    // GNode
    int getNodeType() const override { return GNodeType::Kind13; }

protected:
    GNode* deepCopy_() const override { return new GElement(*this); }
};
