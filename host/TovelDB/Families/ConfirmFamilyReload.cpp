#include "TovelDB/Families/ConfirmFamilyReload.h"

#include "TovelDB/Families/LoadFamAuxData.h"

static FamilyReloadAnswer s_answer;

void setFamilyReloadAnswer(const FamilyReloadAnswer& answer) { s_answer = answer; }

bool confirmFamilyReloadAndHandleResponse(bool* overwritesValues, LoadFamAuxData* options, const AString&,
                                          const AString*) {
    if (overwritesValues && s_answer.m_overwritesValues)
        *overwritesValues = *s_answer.m_overwritesValues;
    if (options && s_answer.m_keepsNested)
        options->reloadAnswer = *s_answer.m_keepsNested;
    return s_answer.m_isReloaded;
}
