#include "Kernova/FamilyContent/FamGeomCommon.h"

#include "Pictal/FamElemVisibility.h"
#include "Pictal/GFilter.h"
#include "Pictal/GRep.h"
#include "TovelDB/Views/DBView.h"

Err FamGeomCommon::generateGRep(const Element* element, const DBView* view, const FamElemVisibility& visibility, bool,
                                Owner<GRep>* grep, bool* visible) {
    if (!element || !view)
        return Err_InvalidInput;
    grep->reset();
    *visible = visibility.isUndefined() ||
               visibility.createProjGFilterForGeom(false)->isGoodView(view->initGFilterTestData(element));
    return Err_Success;
}
