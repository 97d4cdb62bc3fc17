#define A_SOURCE "Family\\FamilyHelper"
#include "TovelDB/Helpers/FamilyHelper.h"

#include "Pictal/FamElemVisibility.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/FamSymDepObj.h"
#include "TovelDB/Families/FamSymRegenData.h"

FamElemVisibility FamilyHelper::getFamElemVisibility() const { return FamElemVisibility(); }
void FamilyHelper::addFamSymGStepParentAtoms(const FamilyParams*, Arr<Atom>*) const {}
Owner<FamSymRegenData> FamilyHelper::createFamSymRegenData(FamSymRegenArgs*) const { return Owner<FamSymRegenData>(); }
OwnerArr<FamSymDepObj> FamilyHelper::getFamSymDepObjs() const { return OwnerArr<FamSymDepObj>(); }
bool FamilyHelper::isNonBendableViewSpecific(const Element* element) {
    return element && element->isElementViewSpecific();
}
