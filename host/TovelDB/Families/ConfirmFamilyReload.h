// Decides whether to reload a family that the document already contains. The answer is yes unless another one is set.
#pragma once

#include <optional>

class AString;
class LoadFamAuxData;

struct FamilyReloadAnswer {
    bool m_isReloaded = true;
    std::optional<bool> m_overwritesValues{};  // values of existing types; empty: as the caller chose
    std::optional<bool> m_keepsNested{};       // keeps existing nested shared families
};
// Applies to loads on the current thread.
void setFamilyReloadAnswer(const FamilyReloadAnswer& answer);

// `options` and `outerFamilyName` may be null.
bool confirmFamilyReloadAndHandleResponse(bool* overwritesValues, LoadFamAuxData* options, const AString& familyName,
                                          const AString* outerFamilyName);
