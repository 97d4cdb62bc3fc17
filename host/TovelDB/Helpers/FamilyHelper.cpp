/*
 * Holds the defaults whose return types the header only declares, and two static helpers that work
 * on any element.
 */
#include "TovelDB/Helpers/FamilyHelper.h"

#include "Pictal/FamElemVisibility.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/FamSymDepObj.h"
#include "TovelDB/Families/FamSymRegenData.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParamValues.h"

FamElemVisibility FamilyHelper::getFamElemVisibility() const { return FamElemVisibility(); }
void FamilyHelper::addFamSymGStepParentAtoms(const FamilyParams*, Arr<Atom>*) const {}
Owner<FamSymRegenData> FamilyHelper::createFamSymRegenData(FamSymRegenArgs*) const { return Owner<FamSymRegenData>(); }
OwnerArr<FamSymDepObj> FamilyHelper::getFamSymDepObjs() const { return OwnerArr<FamSymDepObj>(); }
// A null element gives false.
bool FamilyHelper::isNonBendableViewSpecific(const Element* element) {
    return element && element->isElementViewSpecific();
}

// Nothing to do if the type is bound to a parameter, too, because the next type may have the properties again.
void FamilyHelper::onPossibleListParamChange(Element* element, bool) {
    // Unbinding here would lose the link for good, even if a later type brought the property back.
    if (PEP::isBoundSymbol(element))
        return;
    // Only Err_NotFound clears a binding, by binding the property to an invalid id. Any other
    // result, including other errors, leaves it as it is.
    for (ElementId propId : PEP::listParametrizedPropIds(element))
        if (ParamStorage value; getParamValue(element, propId, &value) == Err_NotFound)
            PEP::bindProp(element, propId, ElementId());
}
