// A module that logs the lifetime of its frame, one of its classes and its singletons.
#include "Kernova/Instances/SubInstDescriptorInterface.h"
#include "Log.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DllStatics.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Pasting/CuttingEnvironment.h"
#include "TovelDB/Search/SymbolPredicate.h"

// The priority puts this ahead of ordinary static objects, so it is destroyed after them. The
// singletons tied to it therefore log after "module" and "access".
__attribute__((init_priority(101))) static DllStatics s_statics("Life");
extern "C" int TarnholdModuleEntry(void* module, int reason) { return s_statics.DllMainFunc(module, reason); }

namespace {
class ClassOfLife : public AObject {
    A_CLASS(ClassOfLife)
};
A_CLASS_DEF(ClassOfLife, AObject, A_CREATE)
A_FIELDS(ClassOfLife, 1)

template <class Result>
Result neutral() {
    // Gives 0, false or null for simple types, and compiles for void too.
    return Result();
}

#pragma GCC diagnostic ignored "-Wunused-parameter"
// Overrides each operation listed in All.inc with one that returns a neutral value.
struct Access final : DLLAccess_Tarnhold {
#define A_OP_USES(...)
#define A_OP(result, name, arguments) \
    result name arguments override { return neutral<result>(); }
#include "TovelDB/TarnholdOps/All.inc"
    ~Access() override { logLife("access"); }
} s_access;

struct S1 : Logged {
    S1() : Logged("S1") {}
};
struct S2 : Logged {
    S2() : Logged("S2") {}
};
}  // namespace
A_SINGLETON(S1, s_statics)
A_SINGLETON(S2, s_statics)

namespace {
// The comma operator makes S1 before S2, so they are destroyed as S2, S1.
const bool kMade = (getS1(), getS2(), true);
const Logged kHere("module");
}  // namespace
