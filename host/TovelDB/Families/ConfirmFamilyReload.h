// Asked when a family is loaded that the document has already. Until somebody sets another answer, it is yes.
#pragma once

#include <optional>

class AString;
class LoadFamAuxData;

struct FamilyReloadAnswer {
    bool m_isReloaded = true;
    std::optional<bool> m_overwritesValues;  // those of the types that are there; empty leaves the caller's choice
    std::optional<bool> m_keepsNested;       // existing nested shared families survive
};
// For the loads of this thread.
void setFamilyReloadAnswer(const FamilyReloadAnswer& answer);

// The outer family's name, and the options, may be null.
bool confirmFamilyReloadAndHandleResponse(bool* overwritesValues, LoadFamAuxData* options, const AString& familyName,
                                          const AString* outerFamilyName);
