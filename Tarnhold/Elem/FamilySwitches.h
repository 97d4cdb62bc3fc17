// The debug switches of the family element's sources.
#pragma once

#include "Ostrel/DebugMode.h"

namespace DebugModes {
extern DebugMode FamDimConstrDebug;        // traces of the dimension constraints, also in a family's dump
extern DebugMode FamReferenceIdxMgrDebug;  // the reference indices in a family's dump
extern DebugMode OldFamilyGroupPropagation;
extern DebugMode Family__getSymbolParentAtoms_Verbose;
}  // namespace DebugModes
