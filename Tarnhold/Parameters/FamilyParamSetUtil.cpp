// Builds the keys under which default values for new instances are kept, and uses them to look up,
// compare and copy those values. Types that can share defaults get a key made of their category
// and a number for structural use and material; other types get one of their own, made from the
// master type. Equal keys therefore mean shared defaults. A change of type takes the material from
// the set under the new key, and a new material starts with a copy of the set for undefined
// material. The sets themselves are held by SymbolIdMgr.
#define A_SOURCE "Elem\\FamilyParamSetUtil"
#include "Parameters/FamilyParamSetUtil.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/EnumNames.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"

#include <iterator>

namespace {

// While this mode is on, getParamSetKeyOther() ignores the material, and uses other than Beam get
// kNone.
DebugModes::DebugMode s_oneSetForAllMaterials(
    "DisableFixFor212909", 5,
    "Disable the fix that keeps defaults apart for concrete beams, steel beams, concrete columns, steel columns etc.");

// The 9 takes the same place in a key as the numbers in kOthers and doesn't occur among them, so
// the slanted column tool has a set of its own. A number added to the table must differ from it
// and from those already there, or two sets would become one.
constexpr int kFamilyTypes = 5, kSlantedColumnTool = 9, kNone = -1;

// These keys are stored in documents. One row per structural type, one column per material.
constexpr int kOthers[][8] = {{kNone, kNone, kNone, kNone, kNone, kNone, kNone, kNone},
                              {8, 14, 13, 21, 22, 23, 24, 25},
                              {18, 20, 19, 26, 27, 28, 29, 30},
                              {10, 12, 11, 31, 32, 33, 34, 35},
                              {15, 17, 16, 36, 37, 38, 39, 40},
                              {kNone, kNone, kNone, kNone, kNone, kNone, kNone, kNone}};

}  // namespace

// Looks up the row for the use and the column for the material: row 1, column 2 gives 13. The
// first and last rows hold only kNone, so the material makes no difference there.
int getParamSetKeyOther(StructuralType::Enum use, StructuralMaterialType::Enum material) {
    if (s_oneSetForAllMaterials)
        return use == StructuralType::Beam ? kOthers[StructuralType::Beam][0] : kNone;
    if (use < 0 || use >= int(std::size(kOthers))) {
        A_WARN(AString::format("unexpected :  structType:%d", int(use)));
        return kNone;
    }
    // Unlike an unknown use, an unknown material still gives a usable key, that of undefined
    // material in the same row.
    if (material < 0 || material >= int(std::size(kOthers[0]))) {
        A_WARN(AString::format("unexpected :  structMatType:%d", int(material)));
        material = StructuralMaterialType::Undefined;
    }
    return kOthers[use][material];
}

ParamSetKey getFamInstParamSetKey(const FamilySymbol* type, const FamilyInstance* instance) {
    if (!A_ASSERT(type))
        return ParamSetKey();
    // Two types of the same category, use and material get equal keys here, whichever family they
    // belong to.
    if (FreeInstCreator::canShareInstParamsBetweenTypes(type))
        return ParamSetKey(
            kFamilyTypes, type->getCategoryId(),
            getParamSetKeyOther(FamilyInstance::getStructTypeFromSymbol(type, instance), type->structMaterial()));
    A_ASSERT(type->getMasterSymbolId().isValid());
    return ParamSetKey::getUniqueParamSetKeyForType(type->getMasterSymbolId());
}

// An instance without a computed type gives an empty key, after an assertion in
// getFamInstParamSetKey().
ParamSetKey getParamSetKeyForFamInst(const FamilyInstance* instance) {
    return A_ASSERT(instance) ? getFamInstParamSetKey(instance->getComputedSymbol(), instance) : ParamSetKey();
}

ParamSetKey getParamSetKeyForDefSettingOfSlantedColumnCreation(const FamilyInstance* instance) {
    const FamilySymbol* type = A_ASSERT(instance) ? instance->getComputedSymbol() : nullptr;
    return type ? ParamSetKey(kFamilyTypes, type->getCategoryId(), kSlantedColumnTool) : ParamSetKey();
}

// The first key is built from the instance's current type, not from `from`, so the two types are
// only compared while the instance still has the old one. Two null types count as equal, one null
// type doesn't.
bool canShareInstParamsBetween2Types(const FamilyInstance* instance, const FamilySymbol* from, const FamilySymbol* to) {
    return from == to || (from && to && from->getCategoryId() == to->getCategoryId() &&
                          getParamSetKeyForFamInst(instance) == getFamInstParamSetKey(to, instance));
}

void updateStructMaterialForTypeChange(FamilyInstance* instance, const FamilySymbol* from, const FamilySymbol* to) {
    const auto hasValue = [](const Owner<ParameterValue>& value) { return !getErrFromParameterValue(value); };
    // Nothing is changed if the instance has no material value, or if both types use the same
    // defaults, as its material then suits the new type too.
    if (!hasValue(instance->getParameterValue(STRUCTURAL_MATERIAL_PARAM)) ||
        canShareInstParamsBetween2Types(instance, from, to))
        return;
    const ADocument* doc = instance->getDocument();
    const SymbolIdMgr* defaults = getSymbolIdMgr(doc);
    const ParamSet* values = defaults ? defaults->getParamSet(getFamInstParamSetKey(to, instance)) : nullptr;
    const Owner<ParameterValue> material = values ? values->getParameterValue(STRUCTURAL_MATERIAL_PARAM) : nullptr;
    // If the new set gives no usable material or it can't be set, the parameter is deleted, so
    // that the material of the old type doesn't stay behind.
    if (!hasValue(material) || instance->setParameterValue(STRUCTURAL_MATERIAL_PARAM, material.get()) != Err_Success)
        instance->getInstanceParamsForWrite()->deleteParam(STRUCTURAL_MATERIAL_PARAM);
}

void copyParamSetsForNewMaterials(const ADocument* doc, SymbolIdMgr* defaults, ElementId categoryId,
                                  StructuralType::Enum use, const Arr<StructuralMaterialType::Enum>& materials) {
    const ParamSetKey baseKey(kFamilyTypes, categoryId, getParamSetKeyOther(use, StructuralMaterialType::Undefined));
    const ParamSet* base = defaults->getParamSet(baseKey);
    // Without a base set the loop doesn't run. A material whose key already has a set is reported
    // and skipped, so existing defaults survive. With one set for all materials, each key equals
    // `baseKey` and ends up in that branch.
    for (int i = 0; base && i < materials.size(); ++i) {
        const ParamSetKey key(kFamilyTypes, categoryId, getParamSetKeyOther(use, materials[i]));
        if (defaults->getParamSet(key))
            A_WARN(
                AString::format("copyParamSetsForNewMaterials shouldn't override existing params!! :  categoryId:%d "
                                "structuralType:%s newMaterialTypes[ii]:%s key.m_other:%d\n",
                                categoryId.getInt(), Enum::getNameAsConstChar(use),
                                Enum::getNameAsConstChar(materials[i]), key.m_other));
        else
            copyParams(doc, base, defaults->getParamSetForWrite(key));
    }
}
