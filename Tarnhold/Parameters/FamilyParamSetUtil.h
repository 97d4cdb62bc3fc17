// Which new instances start with the same values: those of types that may share them, else those of one type.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"
#include "TovelDB/Project/SymbolIdMgr.h"

class ADocument;
class FamilyInstance;
class FamilySymbol;

int getParamSetKeyOther(StructuralType::Enum use, StructuralMaterialType::Enum material);
ParamSetKey getFamInstParamSetKey(const FamilySymbol* type,
                                  const FamilyInstance* instance);  // the instance may be null
ParamSetKey getParamSetKeyForFamInst(const FamilyInstance* instance);
// For the settings of the tool that places slanted columns.
ParamSetKey getParamSetKeyForDefSettingOfSlantedColumnCreation(const FamilyInstance* instance);
bool canShareInstParamsBetween2Types(const FamilyInstance* instance, const FamilySymbol* from, const FamilySymbol* to);
// The instance changes its type: it takes the material that others of the new type have, or none.
void updateStructMaterialForTypeChange(FamilyInstance* instance, const FamilySymbol* from, const FamilySymbol* to);
// The values for instances of undefined material become those of each of the given materials that has none yet.
void copyParamSetsForNewMaterials(const ADocument* doc, SymbolIdMgr* defaults, ElementId categoryId,
                                  StructuralType::Enum use, const Arr<StructuralMaterialType::Enum>& materials);
