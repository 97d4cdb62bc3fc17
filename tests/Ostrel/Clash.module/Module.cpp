// A module with a class whose name is already taken.
#include "Ostrel/ADDTable.h"
#include "Ostrel/DllStatics.h"

__attribute__((init_priority(101))) static DllStatics s_statics("Clash");
extern "C" int TarnholdModuleEntry(void* module, int reason) { return s_statics.DllMainFunc(module, reason); }

namespace {
class Impostor : public AObject {
    A_CLASS(Impostor)
};
A_CLASS_DEF(Impostor, AObject, A_CREATE, A_STORED_AS("AObject"))
A_FIELDS(Impostor, 1)
}  // namespace
