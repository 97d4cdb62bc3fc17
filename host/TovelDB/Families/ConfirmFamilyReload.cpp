#include "TovelDB/Families/ConfirmFamilyReload.h"

#include "Ostrel/AString.h"
#include "TovelDB/Families/IFamilyLoadOptions.h"
#include "TovelDB/Families/LoadFamAuxData.h"

static thread_local FamilyReloadAnswer s_answer;

void setFamilyReloadAnswer(const FamilyReloadAnswer& answer) { s_answer = answer; }

bool confirmFamilyReloadAndHandleResponse(bool* overwritesValues, LoadFamAuxData* options, const AString& familyName,
                                          const AString* outerFamilyName) {
    if (IFamilyLoadOptions* asked = options ? options->getFamilyLoadOptions() : nullptr) {
        bool overwrites = overwritesValues && *overwritesValues;
        const bool isInUse = options->existingFamilyInUse.isValid();
        const bool isReloaded =
            outerFamilyName ? asked->onSharedFamilyFound(familyName, isInUse, &options->reloadAnswer, &overwrites)
                            : asked->onFamilyFound(familyName, isInUse, &overwrites);
        if (overwritesValues && isReloaded)
            *overwritesValues = overwrites;
        return isReloaded;
    }
    if (overwritesValues && s_answer.m_overwritesValues)
        *overwritesValues = *s_answer.m_overwritesValues;
    if (options && s_answer.m_keepsNested)
        options->reloadAnswer = *s_answer.m_keepsNested;
    return s_answer.m_isReloaded;
}
