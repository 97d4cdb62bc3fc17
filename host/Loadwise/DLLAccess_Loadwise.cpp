#include "Loadwise/DLLAccess_Loadwise.h"

DLLAccess_Loadwise* DLLAccess_Loadwise::s_pInstance = nullptr;

namespace {
DLLAccess_Loadwise s_interface;
}
