// Of elements that belong to a family and show nothing in its types. They have no "Visible" either, which is said here,
// for the regeneration of types insists on an answer.
#pragma once
#include "TovelDB/Helpers/FamilyHelper.h"

class SilentFamilyHelper : public FamilyHelper {
public:
    static SilentFamilyHelper* get();  // one for all
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override;
};
