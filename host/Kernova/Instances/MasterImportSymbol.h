// An imported drawing that others are made from. They are not built here: the class is only known by its kind.
#pragma once

#include "Kernova/Instances/ImportSymbol.h"

class MasterImportSymbol : public ImportSymbol {
    A_CLASS(MasterImportSymbol)
protected:
    using ImportSymbol::ImportSymbol;
};
