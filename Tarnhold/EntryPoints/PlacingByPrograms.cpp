// Placing a component for a program that says what and where, and leaves the rest to the module.
#define A_SOURCE "Elem\\FamInst"
#include "Family/Family.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

namespace {

constexpr FailureDefinitionId kNotPlaced{"6D1B9E47-3C52-4FA8-9B0E-72A5C8D4E613"};
const RegisterFailureDefinition kFailure =
    FailureDefinition::createFailureDefinition(kNotPlaced, FailureSeverity::Warning, {"String_Family_NotPlacedBecause"},
                                               A_SOURCE, __LINE__)
        .addExtraString({"IDS_SYMBOL", 8368})
        .addExtraString({"IDS_DESCRIPTION", 10873});

// What keeps the component from standing there; none when it can.
ResourceId findObstacle(const ADocument& doc, const FamilySymbol& type, const Element* host) {
    if (type.getCategoryId() == OST_CurtainWallMullions || isSymbolCurtainWallPanel(&type))
        return "IDS_PLACED_BY_GRID";
    if (FreeInstCreator::getFamilyPlacementType(&type) == FamilyPlacementType::ViewBased && !doc.getOwnerFamilyBase())
        return "IDS_PLACED_IN_VIEW";
    const auto kind = FamHost::FamilyHosts(type.getFamilyHostType(0));
    const auto* wall = asKindOf<VWall>(host);
    if (!type.isStandAlone() && (!host || (kind == FamHost::Wall && !wall)))
        return "IDS_PLACED_IN_WALL";
    if (!type.isStandAlone() && wall && wall->hasCurtainWallType_())
        return "IDS_CURTAIN_WALL_HAS_PANELS";
    const bool hangs = kind == FamHost::Ceiling || kind == FamHost::Roof;
    if (hangs && !type.isInplaceFamSym() &&
        (!host || !FamInstUtil::canPlaceInHostElem(&doc, nullptr, kind, true, false, host->getId(), nullptr, nullptr,
                                                   nullptr, nullptr)))
        return kind == FamHost::Ceiling ? "IDS_PLACED_IN_CEILING" : "IDS_PLACED_IN_ROOF";
    return {};
}

// A column as high as its family, with its foot at the height.
void standOnLevel(FamilyInstance* column, const Level& level, double height) {
    FreeInstCreator::setLevelDataInColumn(column->getDocument(), column, level.getId(), ElementId(), false, 0.0);
    for (const ElementId end : {FAMILY_TOP_LEVEL_OFFSET_PARAM, FAMILY_BASE_LEVEL_OFFSET_PARAM})  // never upside down
        if (const Owner<ParameterValue> value = column->getParameterValue(end); value && value->isDouble()) {
            const DoubleParameterValue raised(value->asDouble() + height - level.getElevation());
            column->setParameterValue(end, &raised);
        }
}

}  // namespace

Instance* DLLAccess_TarnholdImpl::placeInstance(ADocument* doc, ElementId typeId, const XYZ& point,
                                                const Element* host) {
    const auto* type = doc->getElementAs<FamilySymbol>(typeId);
    if (!type)
        return nullptr;
    if (const ResourceId obstacle = findObstacle(*doc, *type, host); obstacle.isValid()) {
        Owner<FailureMessage> failure(new FailureMessage(kNotPlaced));
        failure->setMessageStrings(type->getFullName(), AString::loadStr(obstacle));
        doc->postFailure(std::move(failure));
        return nullptr;
    }
    ElementId levelId = host ? host->getAssocLevelId() : ElementId();
    bool isFound = false;
    if (!levelId.isValid())
        findLevelNear(doc, point.z, 0.0, kVecTolerance, false, &levelId, &isFound, ElementId(), ElementId());
    XYZ at = point + XYZ(0.0, 0.0, type->getDefaultElevation());
    FamilyInstance* instance =
        FamilyInstance::create(doc, at.data(), typeId, nullptr, host ? host->getId() : ElementId(), levelId);
    if (!instance)
        return nullptr;
    doc->addElement(instance);
    const auto* level = doc->getElementAs<Level>(levelId);
    if (level && FreeInstCreator::getFamilyPlacementType(type) == FamilyPlacementType::TwoLevelsBased)
        standOnLevel(instance, *level, point.z);
    instance->setInstanceOrigin(at, false);  // what stands on a level or a floor counts its height from there
    return instance;
}
