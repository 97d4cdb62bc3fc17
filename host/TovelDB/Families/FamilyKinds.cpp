/*
 * Tests the kind of a family or of a document's owner family; a null family counts as no, and
 * isNew2010FamilyElem then sets its given outputs to false.
 */
#include "TovelDB/Families/FamilyKinds.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"

bool is2dFamilyDoc(const ADocument* doc) {
    const FamilyBase* family = doc->getOwnerFamilyBase();
    return family && family->is2d();
}

bool isNew2010FamilyElem(const FamilyBase* family, bool* first, bool* isCurtainPanel) {
    if (first)
        *first = false;
    if (isCurtainPanel)
        *isCurtainPanel = family && family->isNew2010() && family->getFamilyCategoryId() == OST_CurtainWallPanels;
    return family && family->isNew2010();
}
