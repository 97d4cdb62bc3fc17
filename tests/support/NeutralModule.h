// Replaces the family module by one whose operations do nothing and return neutral results. Tests override the
// operations they check. The destructor restores the real module.
#pragma once

#include "Kernova/Instances/SubInstDescriptorInterface.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Pasting/CuttingEnvironment.h"
#include "TovelDB/Search/SymbolPredicate.h"

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"
class NeutralModule : public DLLAccess_Tarnhold {
    template <class Result>
    static Result neutral() {
        return Result();
    }

public:
#define A_OP_USES(...)
#define A_OP(result, name, arguments) \
    result name arguments override { return neutral<result>(); }
#include "TovelDB/TarnholdOps/All.inc"
#undef A_OP_USES
#undef A_OP
};
#pragma GCC diagnostic pop
