// Determines which new instances start with the same default values: those of types that can share them, or of the same
// type.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"
#include "TovelDB/Project/SymbolIdMgr.h"

class ADocument;
class FamilyInstance;
class FamilySymbol;

int getParamSetKeyOther(StructuralType::Enum use, StructuralMaterialType::Enum material);
ParamSetKey getFamInstParamSetKey(const FamilySymbol* type,
                                  const FamilyInstance* instance);  // `instance` may be null
ParamSetKey getParamSetKeyForFamInst(const FamilyInstance* instance);
// The key for the settings of the slanted column tool.
ParamSetKey getParamSetKeyForDefSettingOfSlantedColumnCreation(const FamilyInstance* instance);
bool canShareInstParamsBetween2Types(const FamilyInstance* instance, const FamilySymbol* from, const FamilySymbol* to);
// When an instance changes its type, gives it the material used by other instances of the new type, or none.
void updateStructMaterialForTypeChange(FamilyInstance* instance, const FamilySymbol* from, const FamilySymbol* to);
// Copies the default values of instances with undefined material to each given material that has none yet.
void copyParamSetsForNewMaterials(const ADocument* doc, SymbolIdMgr* defaults, ElementId categoryId,
                                  StructuralType::Enum use, const Arr<StructuralMaterialType::Enum>& materials);
