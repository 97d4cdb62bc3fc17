// The type of a railing. Railings are not built here; the followers of family types only know the class.
#pragma once
#include "TovelDB/Document/ElementType.h"

class BaseRailingSym : public ElementType {
    A_CLASS(BaseRailingSym)
protected:
    using ElementType::ElementType;
};
