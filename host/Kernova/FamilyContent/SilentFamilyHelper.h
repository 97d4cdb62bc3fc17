// For elements in a family that are not visible in its types. It also states that they have no "Visible" parameter,
// because the regeneration of types requires an answer.
#pragma once
#include "TovelDB/Helpers/FamilyHelper.h"

class SilentFamilyHelper : public FamilyHelper {
public:
    static SilentFamilyHelper* get();  // shared by all elements
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override;
};
