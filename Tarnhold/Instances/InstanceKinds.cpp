#define A_SOURCE "Elem\\FamilyUtil"
#include "Instances/InstanceKinds.h"

#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Types/FamilySymbol.h"

namespace {
// The family of the computed type; reports what is missing.
const Family* getFamilyOrWarn(const FamilyInstance* instance) {
    const FamilySymbol* type = instance->getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        A_WARN(type ? "No family" : "No symbol");
    return family;
}
}  // namespace

bool isSymbolCurtainWallPanel(const FamilySymbol* type) {
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    return family && family->isCurtainPanel();
}

bool isCurtainPanel(const FamilyInstance* instance) {
    return instance && isSymbolCurtainWallPanel(instance->getMasterFamilySymbol());
}

bool isMullion(const FamilyInstance* instance) {
    return instance && instance->getCategoryId() == OST_CurtainWallMullions;
}

bool isInPlace(const FamilyInstance* instance) {
    const Family* family = instance ? instance->getFamInstFamily() : nullptr;
    return family && family->isInPlace();
}

bool isFreeFamilySymbolElement(const Element* element) {
    const FamilySymbol* type = asKindOf<FamilySymbol>(element);
    const FamilySymbol* master = type ? type->getMasterSymbol() : nullptr;
    const Family* family = master ? master->getSymbolFamily() : nullptr;
    if (!family || family->isCurtainPanel())
        return false;
    const ElementId category = family->getFamilyCategoryId();
    if (category == OST_CurtainWallMullions || (category == OST_StructuralFraming && family->isCrvDriven()))
        return false;
    const FamHost::FamilyHosts host = family->getHostType(0);
    return host == FamHost::None || host == FamHost::WorkPlane;
}

bool mayHaveFreeHost(const FamilyInstance* instance) {
    const Family* family = getFamilyOrWarn(instance);
    return family &&
           (family->mayHaveFreeHost() || (family->is2d() && family->isModel() && instance->isWorkPlaneBasedInst()));
}

bool isVerticalInstance(const FamilyInstance* instance) {
    const Family* family = getFamilyOrWarn(instance);
    return family && family->isVertical();
}

bool hasLevelRefs(const FamilyInstance* instance, bool curveDrivenColumnsToo) {
    const Family* family = instance ? instance->getFamInstFamily() : nullptr;
    return family && hasLevelRefs(family) && (curveDrivenColumnsToo || !instance->isCurveDrivenColumn());
}

bool useOffsetPosForSymbol(const FamilySymbol* type) {
    return type->isColumn() || type->getCategoryId() == OST_StructuralFoundation;
}

void getRefPntTrf(const FamilyInstance* instance, Trf* trf) {
    XYZ origin;
    instance->getInsertionPointInSym(&origin);
    *trf = instance->getTrf() * Trf::translation(origin);
}
