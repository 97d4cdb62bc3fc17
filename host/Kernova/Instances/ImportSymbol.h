// The type of an imported drawing. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Document/ElementType.h"

class ImportSymbol : public ElementType {
    A_CLASS(ImportSymbol)
public:
    bool getModifiable() const { return false; }  // its content may be changed

protected:
    using ElementType::ElementType;
};
