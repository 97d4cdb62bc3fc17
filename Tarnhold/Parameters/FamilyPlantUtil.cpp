// Scales the graphics of plants to the height set in their parameters, and adds three parameter
// definitions for plant families to the parameter table. The definitions are added through static
// ParamTableInit objects and play no part in the scaling. applyPlantHeightScale first asks
// isRenderablePlantFamily whether the family qualifies, then compares the wanted height with the
// type's own height. findHeight accepts only heights above kVecTolerance, and the bounding box has
// to pass the same limit, so the division never meets a zero.
#define A_SOURCE "Elem\\FamilyPlantUtil"
#include "Parameters/FamilyPlantUtil.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/VecOps.h"
#include "Parameters/FamSymParamDefs.h"
#include "Pictal/GInstance.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "Types/FamilySymbol.h"

#include <cmath>

namespace {
// While this mode is on, isRenderablePlantFamily returns false for every family, so plants keep
// the size of their unscaled graphics.
const DebugModes::DebugMode kDontKeepPlantSize("DontKeepPlantSize", DebugModeCategory::Behavior,
                                               "Don't Keep the size of the plant as before");

// ---- Parameter definitions of plant families --------------------------------------------------------------------

class ParamDefPlantName : public ParamDefBrowseEdit {
    A_CLASS(ParamDefPlantName)
public:
    ParamDefPlantName() : ParamDefBrowseEdit(RENDER_PLANT_NAME) {}
};
class ParamDefRpcFilename : public DialogButton {
    A_CLASS(ParamDefRpcFilename)
public:
    ParamDefRpcFilename() : DialogButton(RENDER_RPC_FILENAME) {}

protected:
    StorageTypeEnum::Enum getStorageType_() const override { return StorageTypeEnum::STU_STRING; }
};
class ParamDefRpcProperties : public DialogButton {
    A_CLASS(ParamDefRpcProperties)
public:
    ParamDefRpcProperties() : DialogButton(RENDER_RPC_PROPERTIES) {}

protected:
    StorageTypeEnum::Enum getStorageType_() const override { return StorageTypeEnum::STU_STRING; }
};

A_CLASS_DEF(ParamDefPlantName, ParamDefBrowseEdit, A_CREATE)
A_FIELDS(ParamDefPlantName, 0)
A_CLASS_DEF(ParamDefRpcFilename, ParamDefButton, A_CREATE)
A_FIELDS(ParamDefRpcFilename, 0)
A_CLASS_DEF(ParamDefRpcProperties, ParamDefButton, A_CREATE)
A_FIELDS(ParamDefRpcProperties, 0)

const ParamTableInit kPlantName([](ParamTable* table) { table->addParam(new ParamDefPlantName); });
const ParamTableInit kRenderFile([](ParamTable* table) {
    table->addParam(new ParamDefRpcFilename);
    table->addParam(new ParamDefRpcProperties);
});

// ---- Height -----------------------------------------------------------------------------------------------------

constexpr double kUnnoticed = 0.05;  // smaller differences are ignored

bool findHeight(const ControlledConstDocAccess& doc, const FamilyParams& params, double* height) {
    ParamStorage value;
    // Written as a negated `>` so that NaN is refused too. `height` is left untouched on failure.
    if (params.getParam(doc, RENDER_PLANT_HEIGHT, &value) != Err_Success || !(value.getDbl() > kVecTolerance))
        return false;
    *height = value.getDbl();
    return true;
}

}  // namespace

bool isRenderablePlantFamily(const FamilyBase* family) {
    if (!family)
        return A_WARNED(false, "Expect a valid pointer to FamilyBase.");
    return !kDontKeepPlantSize && family->getFamilyCategoryId() == OST_Planting &&
           family->getRenderModelType() != RenderModelType::RenderFile;
}

void applyPlantHeightScale(const ControlledConstDocAccess& doc, const FamilyParams& params, const FamilySymbol* type,
                           GInstance* node) {
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    if (!family || !isRenderablePlantFamily(family))
        return;
    double wanted = 0, own = 0;
    if (!findHeight(doc, params, &wanted))
        return;  // no height was set
    XYZ low, high;
    // The measured height of the graphics comes first. The type's own height parameter is used
    // only if there is no box or the box is flat.
    if (type->getBBox(&low, &high) && high.z - low.z > kVecTolerance)
        own = high.z - low.z;
    else if (!findHeight(doc, type->getParams(), &own))
        return;
    // If 12 is wanted and the type is 10 high, the scale is 1.2 and is applied. If 10.3 is wanted,
    // it is 1.03, which differs from 1 by less than kUnnoticed, so the node stays as it is.
    const double scale = wanted / own;
    if (std::abs(1 - scale) > kUnnoticed)
        node->setTrf(node->getTrf() * Trf({scale, 0, 0}, {0, scale, 0}, {0, 0, scale}, {}));  // keeps its position
}
