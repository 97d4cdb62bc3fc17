#include "TovelDB/DLLAccess_SeparateAllLoadedFamilies.h"

DLLAccess_SeparateAllLoadedFamilies* DLLAccess_SeparateAllLoadedFamilies::s_pInstance = nullptr;

DLLAccess_SeparateAllLoadedFamilies::~DLLAccess_SeparateAllLoadedFamilies() {
    if (s_pInstance == this)
        s_pInstance = m_previous;
}
