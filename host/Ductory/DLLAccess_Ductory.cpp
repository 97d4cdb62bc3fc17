#include "Ductory/DLLAccess_Ductory.h"

DLLAccess_Ductory* DLLAccess_Ductory::s_pInstance = nullptr;

namespace {
DLLAccess_Ductory s_interface;
}
