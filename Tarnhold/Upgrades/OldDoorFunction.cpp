// Sets whether older doors are interior or exterior ones, based on the names of their families.
#include "Family/Family.h"
#include "Ostrel/FileUtil.h"
#include "Parameters/ParamValueEnumerations.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ProjectRef.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

namespace {

// Metric families have the same names with the prefix "M_".
bool isExteriorDoorName(const AString& name) {
    // The whole name has to match, in upper or lower case: "m_patio door" counts, but "Patio Door
    // 2" doesn't.
    constexpr const char* kNames[] = {"Exterior Door",
                                      "Exterior Double Door",
                                      "Entrance Door",
                                      "Entrance Door with Sidelights",
                                      "Front Door",
                                      "Storefront Door",
                                      "Storefront Double Door",
                                      "Patio Door",
                                      "Sliding Glass Door",
                                      "Garage Door",
                                      "Overhead Door",
                                      "Revolving Door",
                                      "Curtain Wall Door",
                                      "Curtain Wall Double Door"};
    return std::any_of(std::begin(kNames), std::end(kNames), [&](const char* exterior) {
        return name.compareNoCase(exterior) == 0 || name.compareNoCase(AString("M_") + exterior) == 0;
    });
}

Family* getOwnDoorFamily(const ADocument& doc) {
    // Projects, families of other kinds and families of other categories all give null, so callers
    // need only test the pointer.
    auto* family = doc.isFamilyOwned() ? asKindOf<Family>(doc.getOwnerFamilyBase()) : nullptr;
    return family && family->getFamilyCategoryId() == OST_Doors ? family : nullptr;
}

// Types inside family documents are left out, because there the upgrades that take the document
// set the value on the family itself.
bool isDoorOfProject(const FamilySymbol& type) {
    return !type.getDocument()->isFamilyOwned() && type.getCategoryId() == OST_Doors;
}

void setFunction(FamilySymbol& type, int function) {
    const IntegerParameterValue value(function);
    type.setParameterValue(FUNCTION_PARAM, &value);
}

}  // namespace

static const Upgrade kFamilyDefaults("setDefaultFunctionValue", {2195, 1}, [](ADocument& doc) {
    Family* family = getOwnDoorFamily(doc);
    // An existing integer is kept. If the value is missing or has another storage type, the
    // parameter is added with Interior.
    const Owner<ParameterValue> value = family ? family->getParameterValue(FUNCTION_PARAM) : nullptr;
    if (family && !(value && value->isInteger()))
        family->addUserParam(FUNCTION_PARAM, ParamStorage(FunctionParamValue::Interior));
});

// Sets Interior without looking at the current value. Types whose family has an exterior name get
// Exterior from the upgrade with number 2219.
static const Upgrade kTypeDefaults("setDefaultFunctionValue", {2195, 2}, [](FamilySymbol& type) {
    if (isDoorOfProject(type))
        setFunction(type, FunctionParamValue::Interior);
});

static const Upgrade kExteriorFamilies("setExteriorDoorFunctionValue", {2219, 1}, [](ADocument& doc) {
    Family* family = getOwnDoorFamily(doc);
    // In its own document, the family is judged by the name part of the document's path; in
    // projects, kExteriorTypes uses the name of the loaded family instead.
    if (!family || !isExteriorDoorName(FileUtil::Split(DocumentStorage(&doc).getDescriptiveModelPath()).name))
        return;
    const ParamStorage exterior(FunctionParamValue::Exterior);
    // The defaults and the rows of the type table hold separate values. Both are changed, as
    // otherwise the types in the table would keep their old function. With an empty table, only
    // the defaults change.
    family->getDefaultParamsForWrite()->setParam(FUNCTION_PARAM, exterior);
    FamilyTypeTable* types = family->getFamilyTypeTableForWrite();
    for (int row = 0; row < types->size(); ++row)
        (*types)[row].m_params.setParam(FUNCTION_PARAM, exterior);
});

static const Upgrade kExteriorTypes("setExteriorDoorFunctionValue", {2219, 2}, [](FamilySymbol& type) {
    // The family is tested before its name is read. A type without a family keeps the value it
    // has.
    if (isDoorOfProject(type) && type.getSymbolFamily() && isExteriorDoorName(type.getSymbolFamily()->getName()))
        setFunction(type, FunctionParamValue::Exterior);
});
