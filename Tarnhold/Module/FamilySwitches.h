// The debug switches of the sources of families, their types and their instances.
#pragma once

#include "Ostrel/DebugMode.h"

namespace DebugModes {
extern DebugMode FamDimConstrDebug;        // traces of the dimension constraints, also in a family's dump
extern DebugMode FamReferenceIdxMgrDebug;  // the reference indices in a family's dump
extern DebugMode OldFamilyGroupPropagation;
extern DebugMode Family__getSymbolParentAtoms_Verbose;

extern DebugMode DumpFamSymSlaves;
extern DebugMode FailFamSymRegen;
extern DebugMode FamSymAddParentAtomsTiming;
extern DebugMode FamSymDontDeactivateUnusedMasters;
extern DebugMode FamSymDumpDeactivatedMasters;
extern DebugMode FamSymRegenParallel;
extern DebugMode FamSymRegenTiming;
extern DebugMode FamilySlaveTrackersOn;
extern DebugMode FamilySlaveTrackerCheck;
extern DebugMode FamilySlaveTrackerDump;
extern DebugMode DisableRemoveRedudantSharedSymbolRegen;
extern DebugMode FamilyWithoutNecessaryParent;

extern DebugMode ElemDepsForceRedo4SeparatedFams;
extern DebugMode FamSymRegenIncrementalOff;
extern DebugMode FamSymRegenMultiProcess;
extern DebugMode FamSymRegenUseTransientAccessor;
extern DebugMode NestedFamErrorPostProcessingOff;
extern DebugMode DumpFailingFamilies;
extern DebugMode FamSymStretchingOff;

extern DebugMode CeilingInsertsNotUseGrid;
extern DebugMode ExtraHostsAreTDPs;
extern DebugMode FamilyInstanceTracing;
extern DebugMode GoodSymbolStepDidNothingOFF;
}  // namespace DebugModes
