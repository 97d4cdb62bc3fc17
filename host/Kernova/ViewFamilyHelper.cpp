// Views belong to families and show nothing in their types. The helper that says so stands here, above the views.
#include "Kernova/SilentFamilyHelper.h"
#include "TovelDB/DBView.h"

FamilyHelper* DBView::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* DBView::getFamilyHelper() const { return SilentFamilyHelper::get(); }
