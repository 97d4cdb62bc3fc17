#define A_SOURCE "Elem\\FamilyPlantUtil"
#include "Parameters/FamilyPlantUtil.h"

#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"

namespace {
const DebugModes::DebugMode s_dontKeepPlantSize("DontKeepPlantSize", DebugModeCategory::Behavior,
                                                "Don't Keep the size of the plant as before");
}

bool isRenderablePlantFamily(const FamilyBase* family) {
    if (!family) {
        A_WARN("Expect a valid pointer to FamilyBase.");
        return false;
    }
    return !s_dontKeepPlantSize && family->getFamilyCategoryId() == OST_Planting &&
           family->getRenderModelType() != RenderModelType::RenderFile;
}
