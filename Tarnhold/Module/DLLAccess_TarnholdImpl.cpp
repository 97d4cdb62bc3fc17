// The module's interface object, and its operations on whole documents.

#include "Module/DLLAccess_TarnholdImpl.h"

namespace {
DLLAccess_TarnholdImpl s_access;
}

DLLAccess_TarnholdImpl::~DLLAccess_TarnholdImpl() = default;
