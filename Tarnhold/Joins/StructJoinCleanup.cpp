/*
 * Decides by kind, category and material whether an element takes part in the cleanup. Walls are
 * judged by their curve and type, instances by category and material, and wood counts as concrete
 * while its debug mode is on.
 */
#include "Joins/StructJoinCleanup.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/DebugMode.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Wallix/VWall.h"

namespace {
DebugModes::DebugMode s_woodToo("WoodJoinCleanup", 5, "Enable cleaning of structural wood joins like concrete");
}

bool StructJoinCleanup::cleansLikeConcrete(StructuralMaterialType::Enum material) {
    return material == StructuralMaterialType::Concrete || (material == StructuralMaterialType::Wood && s_woodToo);
}

bool StructJoinCleanup::shouldHaveJoinGeometryCleaned(const Element* element) {
    if (const auto* wall = asKindOf<VWall>(element))
        return wall->getCurveDriver() && !wall->hasCurtainWallType_();
    const auto* instance = asKindOf<FamilyInstance>(element);
    // Without an instance the id stays the default one, which matches no category below, so the
    // null pointer is not used.
    const ElementId category = instance ? instance->getCategoryId() : ElementId();
    return (category == OST_StructuralColumns || category == OST_StructuralFraming ||
            category == OST_StructuralFoundation) &&
           cleansLikeConcrete(instance->structMaterial());
}
