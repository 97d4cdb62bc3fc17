// A parameter that a project has added to categories. They are not built here: the class is only known by its kind.
#pragma once

#include "TovelDB/Parameters/ParamElem.h"

class ParamElemProject : public ParamElem {
    A_CLASS(ParamElemProject)
protected:
    using ParamElem::ParamElem;
};
