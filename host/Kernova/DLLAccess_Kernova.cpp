#include "Kernova/DLLAccess_Kernova.h"

DLLAccess_Kernova* DLLAccess_Kernova::s_pInstance = nullptr;

namespace {
DLLAccess_Kernova s_interface;
}
