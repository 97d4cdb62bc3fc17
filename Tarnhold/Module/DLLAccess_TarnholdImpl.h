// The module's interface object. Each operation is implemented in the source file for its subject.
#pragma once

#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Pasting/CuttingEnvironment.h"

class DLLAccess_TarnholdImpl final : public DLLAccess_Tarnhold {
public:
    ~DLLAccess_TarnholdImpl() override;

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"
#define A_OP_USES(...)
#define A_OP(result, name, arguments) result name arguments override;
#include "TovelDB/TarnholdOps/All.inc"
#undef A_OP_USES
#undef A_OP
#pragma GCC diagnostic pop

    bool canAttachElements(const Element* first, const Element* second, bool ignoreDummyState) override;
    bool canAttachElementsAtEnds(const Element* first, int firstPosition, const Element* second,
                                 int secondPosition) override;
};
