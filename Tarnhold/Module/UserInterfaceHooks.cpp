// One function pointer per hook, set when the user interface starts and read when a family operation needs it.
#include "Module/UserInterfaceHooks.h"

#define A_HOOK_DEFINITIONS(name, result, arguments, answer)                         \
    namespace {                                                                     \
    result(*s_##name) arguments = nullptr;                                          \
    result default_##name arguments { return answer; }                              \
    }                                                                               \
    void setUIIFunInst_##name(result(*function) arguments) { s_##name = function; } \
    auto getUIIFunInst_##name(bool useDefault)->result(*) arguments {               \
        return useDefault || !s_##name ? default_##name : s_##name;                 \
    }
A_USER_INTERFACE_HOOKS(A_HOOK_DEFINITIONS)
