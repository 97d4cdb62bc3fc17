/*
 * Answers for elements without graphics through one stateless helper, which settles visibility
 * before declining to generate nodes.
 */
#include "Kernova/FamilyContent/SilentFamilyHelper.h"

#include "Kernova/FamilyContent/FamSymRegenArgs.h"

SilentFamilyHelper* SilentFamilyHelper::get() {
    static SilentFamilyHelper s_helper;
    return &s_helper;
}

Err SilentFamilyHelper::generateModelGNodes4FamSym(FamSymRegenArgs* args) {
    args->m_visProcessed = true;
    return Err_NotApplicable;
}
