/*
 * Keeps the current instance and reinstates its predecessor when it is destroyed.
 */
#include "TovelDB/DLLAccess_FamilySaveUtil.h"

DLLAccess_FamilySaveUtil* DLLAccess_FamilySaveUtil::s_pInstance = nullptr;

DLLAccess_FamilySaveUtil::~DLLAccess_FamilySaveUtil() {
    if (s_pInstance == this)
        s_pInstance = m_previous;
}
