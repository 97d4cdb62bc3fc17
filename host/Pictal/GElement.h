// Graphics made for one drawing of an element, not the ones that are stored with it.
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
