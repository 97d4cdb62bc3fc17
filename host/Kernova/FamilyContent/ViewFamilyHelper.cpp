// Views belong to families and show nothing in their types. The helper that says so is here, above the views.
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "TovelDB/Views/DBView.h"

FamilyHelper* DBView::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* DBView::getFamilyHelper() const { return SilentFamilyHelper::get(); }
