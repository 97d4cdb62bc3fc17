#include "Kitwise/DLLAccess_Kitwise.h"

DLLAccess_Kitwise* DLLAccess_Kitwise::s_pInstance = nullptr;

namespace {
DLLAccess_Kitwise s_interface;
}
