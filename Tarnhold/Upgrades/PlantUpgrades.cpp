// Upgrades plants and figures: updates the file names used by the renderer, and their height parameter.
#include "Family/Family.h"
#include "Kernova/FamilyContent/ImposterContent.h"
#include "Parameters/ParamReplacement.h"
#include "Pictal/RenderFileNames.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"
#include "Upgrades/FamilyValues.h"

namespace {

// upgradePlant takes these out of a family only once its model type is PlantHeight, while the
// later pass over the types deletes them from every plant or entourage type that has them.
constexpr ElementId kSuperfluous[] = {RENDER_PLANT_NAME, RENDER_PLANT_TRIM_HEIGHT};

bool isOfPlants(ElementId categoryId) { return categoryId == OST_Planting || categoryId == OST_Entourage; }

// Converts the file name; false if the renderer doesn't know the file.
bool convertFileName(FamilyParams& params) {
    // A failed read, an empty name and a file unknown to the renderer all leave converted empty,
    // so the old name stays in place and the result is false.
    ParamStorage name;
    AString converted;
    if (params.getParam_(RENDER_RPC_FILENAME, &name) == Err_Success && !name.getStr().isEmpty())
        converted = RenderFileNames::convert(name.getStr());
    if (!converted.isEmpty())
        params.setParam(RENDER_RPC_FILENAME, ParamStorage(converted));
    // The properties are overwritten in each case, even where the file name could not be
    // converted.
    params.setParam(RENDER_RPC_PROPERTIES, ParamStorage(AString()));
    return !converted.isEmpty();
}

// Replaces a user-defined height with the common parameter of all plants.
void addHeight(FamilyBase& family, ReplacedParams* replaced) {
    const ADocument* doc = family.getDocument();
    if (family.getDefaultParams()->lookup(RENDER_PLANT_HEIGHT))
        return;
    ElementId own;
    // The user's parameter is found by the display name of the built-in one, and only an id of
    // zero or more qualifies. The replacement is noted for the caller only after replaceParam has
    // succeeded; if any condition fails, the parameter is added with the value 0.0 instead.
    if (family.getDefaultParams()->lookup(doc, getParamDef(doc, RENDER_PLANT_HEIGHT)->getName(), &own) &&
        own.getInt() >= 0 && family.replaceParam(own, RENDER_PLANT_HEIGHT) == Err_Success) {
        replaced->newIds[own] = RENDER_PLANT_HEIGHT;
        replaced->superfluous.append(own);
    } else {
        family.addUserParam(RENDER_PLANT_HEIGHT, ParamStorage(0.0));
    }
}

void upgradePlant(FamilyBase& family, ReplacedParams* replaced) {
    if (family.getRenderModelType() == RenderModelType::FileWithProperties) {
        bool isKnown = false;
        // One set of values with a known file is enough to make the family a RenderFile. The |=
        // still calls convertFileName when isKnown is already true, which a short-circuiting ||
        // would skip, leaving later values unconverted.
        changeValues(family, [&](FamilyParams& params) { isKnown |= convertFileName(params); });
        family.setRenderModelType(isKnown ? RenderModelType::RenderFile : RenderModelType::Unconverted);
    } else if (family.getRenderModelType() == RenderModelType::PlantByName ||
               family.getRenderModelType() == RenderModelType::Unconverted) {
        family.setRenderModelType(RenderModelType::PlantHeight);
    }
    // Runs for every model type. The type is read again afterwards because the branches above may
    // just have changed it; a family that has only now become Unconverted keeps its superfluous
    // parameters.
    addHeight(family, replaced);
    if (family.getRenderModelType() == RenderModelType::PlantHeight)
        removeParams(family, kSuperfluous);
}

const Upgrade kRenderModels("setRenderModelType2", 2048, [](ADocument& doc) {
    changeFamilyParams(&doc, [](FamilyBase& family, ReplacedParams* replaced) {
        if (isOfPlants(family.getFamilyCategoryId()))
            upgradePlant(family, replaced);
    });
    for (FamilySymbol* type : getAll<FamilySymbol>(doc)) {
        if (!isOfPlants(type->getCategoryId()))
            continue;
        FamilyParams& params = *type->getParamsForWrite();
        for (const ElementId id : kSuperfluous)
            if (params.lookup(id))
                params.deleteParam(id);
        convertFileName(params);
    }
});

// Builds on the height that addHeight provides, hence the higher number, 2122 after 2048. Only the
// first ImposterContent found gets the value and the binding, as the loop returns there.
const Upgrade kHeights("bindPlantHeightToImposterContent", 2122, [](FamilyBase& family) {
    ParamStorage height;
    if (!isOfPlants(family.getFamilyCategoryId()) || !family.getDefaultParams() ||
        family.getDefaultParams()->getParam_(RENDER_PLANT_HEIGHT, &height) != Err_Success)
        return;
    for (const auto& [id, index] : family.getContents())
        if (auto* content = family.getDocument()->getElementAs<ImposterContent>(id)) {
            addParamValue(content, RENDER_PLANT_HEIGHT, height);
            PEP::bindProp(content, RENDER_PLANT_HEIGHT, RENDER_PLANT_HEIGHT);
            return;
        }
});

}  // namespace
