// Ways of working with family content that are switched off for everybody.
#pragma once

inline bool enableCurveBasedAdaptiveComponents() { return false; }
inline bool enableAdditionalDrivingPointUIInFormElemAndAdaptiveFamInst() { return false; }
inline bool enableMoveInPlaceFamContentsInGroups() { return false; }
inline bool allowLongHiPriorityReferences() { return false; }
