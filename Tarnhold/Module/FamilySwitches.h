// Debug modes for families, types and instances, and for loading and saving them.
#pragma once

#include "Ostrel/DebugMode.h"

namespace DebugModes {
// These are declarations without storage. Each switch needs exactly one definition in a source
// file, inside the same namespace, or code that uses it will not link. All files that include this
// header then share that one object, so a change to a switch is seen everywhere.
extern DebugMode FamDimConstrDebug;        // traces the dimension constraints, also in family dumps
extern DebugMode FamReferenceIdxMgrDebug;  // includes the reference indices in family dumps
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
// The spelling is part of the name: the definition and each use must repeat it letter for letter.
extern DebugMode DisableRemoveRedudantSharedSymbolRegen;
extern DebugMode FamilyWithoutNecessaryParent;

extern DebugMode ElemDepsForceRedo4SeparatedFams;
extern DebugMode FamSymRegenIncrementalOff;
extern DebugMode FamSymRegenMultiProcess;
extern DebugMode FamSymRegenUseTransientAccessor;
extern DebugMode NestedFamErrorPostProcessingOff;
extern DebugMode DumpFailingFamilies;
extern DebugMode FamSymStretchingOff;
extern DebugMode FamSymStretchingVerbose;

extern DebugMode Beams_AddFamilyOriginAsVerticalOffset;
extern DebugMode CeilingInsertsNotUseGrid;
extern DebugMode CurtainPanelsHaveEditableLevelParameter;
extern DebugMode ExtraHostsAreTDPs;
extern DebugMode FamilyInstanceTracing;
extern DebugMode GoodSymbolStepDidNothingOFF;

extern DebugMode DisableReloadWithChangedNumberOfPointRefs;
extern DebugMode EnableVerboseMemUsageForVQTS;
extern DebugMode FamSepTimersOn;
extern DebugMode FamilyLoadActiveCheck;
extern DebugMode FamilySaveCorrupt;
extern DebugMode FamilySaveRegenAll;
extern DebugMode MakeFamilyFaceHostBased;
extern DebugMode SafeFamilySaveOFF;
extern DebugMode UseFindCorrespondingFamSymIds;

// C++ does not fix the order in which static objects of different source files are constructed, so
// the constructor of another static object should not count on a switch being ready.
extern DebugMode InPlaceAndTemplateTrusses;
}  // namespace DebugModes
