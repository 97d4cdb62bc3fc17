/*
 * Decides whether a family element shows in a view and whether it needs graphics other than its
 * stored ones.
 */
#include "Kernova/FamilyContent/FamGeomCommon.h"

#include "Pictal/FamElemVisibility.h"
#include "Pictal/GFilter.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ViewGraphics.h"

Err FamGeomCommon::generateGRep(const Element* element, const DBView* view, const FamElemVisibility& visibility, bool,
                                Owner<GRep>* grep, bool* visible) {
    if (!element || !view)
        return Err_InvalidInput;
    // An empty grep together with success means that the stored graphics apply, so anything the
    // caller left in it must go.
    grep->reset();
    *visible = visibility.isUndefined() ||
               visibility.createProjGFilterForGeom(false)->isGoodView(view->initGFilterTestData(element));
    return Err_Success;
}

GRep* FamGeomCommon::generateSolidGRep(const Element* element, const DBView* view, bool* visible) {
    const auto* family = element->getDocument()->getElementAs<FamilyBase>(element->getFamilyId());
    // Without a family, or with one that isn't cuttable, visibility depends only on whether stored
    // graphics exist.
    if (family && family->isCuttable())
        return makeGraphicsCutByView(element, view, visible).release();
    *visible = element->getGRep() != nullptr;
    return nullptr;
}
