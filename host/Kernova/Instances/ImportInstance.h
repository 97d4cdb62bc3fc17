// A drawing that was imported from another program. Imports are not built here; families only know the class.
#pragma once
#include "Kernova/Instances/Instance.h"

class ImportInstance : public Instance {
    A_CLASS(ImportInstance)
protected:
    using Instance::Instance;
};
