// Questions of the host about a family type.
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Views/RejectedViewRules.h"
#include "Types/FamilySymbol.h"

double FamilySymbol::getWPBDefaultElevation() const { return notBuilt<double>("FamilySymbol::getWPBDefaultElevation"); }

bool FamilySymbol::dbgIsEquivalent(const FamilySymbol*) const {
    return notBuilt<bool>("FamilySymbol::dbgIsEquivalent");
}

int FamilySymbol::getCreateInstanceCommand(ADocument* doc, const Element* element, const CSExtraData* extra,
                                           Owner<SIMPrep>* preparation) const {
    A_NOT_BUILT("FamilySymbol::getCreateInstanceCommand");
    return InsertableObj::getCreateInstanceCommand(doc, element, extra, preparation);
}

bool FamilySymbol::canCreateInstanceOfSymbolInFamily(const FamilyBase* family) const {
    A_NOT_BUILT("FamilySymbol::canCreateInstanceOfSymbolInFamily");
    return InsertableObj::canCreateInstanceOfSymbolInFamily(family);
}

double FamilySymbol::getDefaultElevation() const {
    A_NOT_BUILT("FamilySymbol::getDefaultElevation");
    return InsertableObj::getDefaultElevation();
}

bool FamilySymbol::isDefaultElevationForced() const {
    A_NOT_BUILT("FamilySymbol::isDefaultElevationForced");
    return InsertableObj::isDefaultElevationForced();
}

double FamilySymbol::getMinDepth() const {
    A_NOT_BUILT("FamilySymbol::getMinDepth");
    return InsertableObj::getMinDepth();
}

double FamilySymbol::getMinWidth() const {
    A_NOT_BUILT("FamilySymbol::getMinWidth");
    return InsertableObj::getMinWidth();
}

double FamilySymbol::getMinHeight() const {
    A_NOT_BUILT("FamilySymbol::getMinHeight");
    return InsertableObj::getMinHeight();
}

RejectedViewRules FamilySymbol::getRejectedViewRules(const ElemRecAccess* record) const {
    A_NOT_BUILT("FamilySymbol::getRejectedViewRules");
    return InsertableObj::getRejectedViewRules(record);
}

bool FamilySymbol::canRefViolateDesignOptionRules(const Element* referring) const {
    A_NOT_BUILT("FamilySymbol::canRefViolateDesignOptionRules");
    return InsertableObj::canRefViolateDesignOptionRules(referring);
}

bool FamilySymbol::isValidDefaultFamilyType_(ElementId categoryId) const {
    A_NOT_BUILT("FamilySymbol::isValidDefaultFamilyType_");
    return InsertableObj::isValidDefaultFamilyType_(categoryId);
}

bool FamilySymbol::existingElemIsValidInDocumentProtectedVirtual() const {
    A_NOT_BUILT("FamilySymbol::existingElemIsValidInDocumentProtectedVirtual");
    return InsertableObj::existingElemIsValidInDocumentProtectedVirtual();
}

void FamilySymbol::dumpElem(ADumpContext& out, bool full) const {
    A_NOT_BUILT("FamilySymbol::dumpElem");
    InsertableObj::dumpElem(out, full);
}
