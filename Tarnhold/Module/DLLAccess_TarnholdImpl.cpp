// The frame of the module: its interface object, and the operations that concern documents as a whole.

#include "Module/DLLAccess_TarnholdImpl.h"

namespace {
DLLAccess_TarnholdImpl s_access;
}

DLLAccess_TarnholdImpl::~DLLAccess_TarnholdImpl() = default;
