#include "Terrane/DLLAccess_Terrane.h"

DLLAccess_Terrane* DLLAccess_Terrane::s_pInstance = nullptr;

namespace {
DLLAccess_Terrane s_interface;
}
