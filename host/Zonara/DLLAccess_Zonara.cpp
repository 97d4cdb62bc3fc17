#include "Zonara/DLLAccess_Zonara.h"

DLLAccess_Zonara* DLLAccess_Zonara::s_pInstance = nullptr;

namespace {
DLLAccess_Zonara s_interface;
}
