/*
 * Defines the shared instance pointer, null before s_interface is constructed.
 */
#include "Keymark/DLLAccess_Keymark.h"

DLLAccess_Keymark* DLLAccess_Keymark::s_pInstance = nullptr;

namespace {
DLLAccess_Keymark s_interface;
}
