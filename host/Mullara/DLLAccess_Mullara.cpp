#include "Mullara/DLLAccess_Mullara.h"

DLLAccess_Mullara* DLLAccess_Mullara::s_pInstance = nullptr;

namespace {
DLLAccess_Mullara s_interface;
}
