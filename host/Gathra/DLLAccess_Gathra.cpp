#include "Gathra/DLLAccess_Gathra.h"

DLLAccess_Gathra* DLLAccess_Gathra::s_pInstance = nullptr;

namespace {
DLLAccess_Gathra s_interface;
}
