// A placed picture. They are not built here: the class is only known by its kind.
#pragma once

#include "Kernova/Instances/Instance.h"

class ImageInstance : public Instance {
    A_CLASS(ImageInstance)
protected:
    using Instance::Instance;
};
