/*
 * Creates a default interface object, which accepts no element and registers itself.
 */
#include "Chiselo/DLLAccess_Chiselo.h"

DLLAccess_Chiselo* DLLAccess_Chiselo::s_pInstance = nullptr;

namespace {
DLLAccess_Chiselo s_interface;
}
