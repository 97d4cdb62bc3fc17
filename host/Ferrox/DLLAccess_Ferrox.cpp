#include "Ferrox/DLLAccess_Ferrox.h"

DLLAccess_Ferrox* DLLAccess_Ferrox::s_pInstance = nullptr;

namespace {
DLLAccess_Ferrox s_interface;
}
