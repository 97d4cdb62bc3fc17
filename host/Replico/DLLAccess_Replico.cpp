#include "Replico/DLLAccess_Replico.h"

DLLAccess_Replico* DLLAccess_Replico::s_pInstance = nullptr;

namespace {
DLLAccess_Replico s_interface;
}
