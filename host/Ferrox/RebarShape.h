// The shape of reinforcing bars, as a type. Bars are not built here; families and their followers only know the class.
#pragma once
#include "TovelDB/Document/ElementType.h"

class RebarShape : public ElementType {
    A_CLASS(RebarShape)
protected:
    using ElementType::ElementType;
};
