#include "TovelDB/DLLAccess_Tarnhold.h"

DLLAccess_Tarnhold* DLLAccess_Tarnhold::s_pInstance = nullptr;

DLLAccess_Tarnhold::~DLLAccess_Tarnhold() {
    if (s_pInstance == this)
        s_pInstance = m_previous;
}
