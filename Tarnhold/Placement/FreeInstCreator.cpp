#include "Placement/FreeInstCreator.h"

#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Types/FamilySymbol.h"

FamilyPlacementType::Enum FreeInstCreator::getFamilyPlacementType(const Family* family) {
    using Type = FamilyPlacementType;
    if (!family)
        return Type::Invalid;
    if (!isOwnerFamilyBase(family) && family->isAdaptiveComponent(nullptr))
        return Type::Adaptive;
    if (family->isCrvDriven())
        return Type::CurveDrivenStructural;
    if (family->isCurveBased())
        return family->is2d() ? Type::CurveBasedDetail : Type::CurveBased;
    if (family->isWorkPlaneBased())
        return Type::WorkPlaneBased;
    if (family->is2d())
        return Type::ViewBased;
    if (hasLevelRefs(family))
        return Type::TwoLevelsBased;
    return family->getHostType(0) >= FamHost::Wall ? Type::OneLevelBasedHosted : Type::OneLevelBased;
}

bool FreeInstCreator::canShareInstParamsBetweenTypes(const FamilySymbol* type) {
    switch (getFamilyPlacementType(type ? type->getSymbolFamily() : nullptr)) {
        case FamilyPlacementType::OneLevelBased:
        case FamilyPlacementType::OneLevelBasedHosted: return type->getCategoryId() == OST_StructuralFoundation;
        case FamilyPlacementType::TwoLevelsBased:
        case FamilyPlacementType::ViewBased:
        case FamilyPlacementType::CurveDrivenStructural: return true;
        default: return false;
    }
}
