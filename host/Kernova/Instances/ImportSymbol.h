// The type of an imported drawing. Importing is not supported; the class exists only so that such types can be
// recognised.
#pragma once

#include "TovelDB/Document/ElementType.h"

class ImportSymbol : public ElementType {
    A_CLASS(ImportSymbol)
public:
    bool getModifiable() const { return false; }  // whether its content can be edited

protected:
    using ElementType::ElementType;
};
