#include "Stepwell/DLLAccess_Stepwell.h"

DLLAccess_Stepwell* DLLAccess_Stepwell::s_pInstance = nullptr;

namespace {
DLLAccess_Stepwell s_interface;
}
