#include "Placement/FreeInstCreator.h"

#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "TovelDB/Document/BuiltInIds.h"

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
