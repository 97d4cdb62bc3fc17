// Views belong to families but are not visible in their types. This is defined here because the helper isn't available
// in the views' own library.
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "TovelDB/Views/DBView.h"

FamilyHelper* DBView::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* DBView::getFamilyHelper() const { return SilentFamilyHelper::get(); }
