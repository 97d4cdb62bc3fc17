/*
 * Marks visibility as processed but adds no geometry to the family symbol.
 */
#include "Kernova/SilentFamilyHelper.h"

#include "Kernova/FamSymRegenArgs.h"

Err SilentFamilyHelper::generateModelGNodes4FamSym(FamSymRegenArgs* args) {
    args->m_visProcessed = true;
    return Err_NotApplicable;
}
