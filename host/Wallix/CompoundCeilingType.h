// A ceiling type made of layers. Ceilings have no layers here: the class is only known by its kind.
#pragma once

#include "Wallix/SketchedHost.h"

class CompoundCeilingType : public CeilingType {
    A_CLASS(CompoundCeilingType)
protected:
    using CeilingType::CeilingType;
};
