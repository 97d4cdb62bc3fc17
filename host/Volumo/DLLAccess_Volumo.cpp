#include "Volumo/DLLAccess_Volumo.h"

DLLAccess_Volumo* DLLAccess_Volumo::s_pInstance = nullptr;

namespace {
DLLAccess_Volumo s_interface;
}
