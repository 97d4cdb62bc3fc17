// Ways of working with family content that are switched on or off for everybody.
#pragma once

inline bool enableCurveBasedAdaptiveComponents() { return false; }
inline bool enableAdditionalDrivingPointUIInFormElemAndAdaptiveFamInst() { return true; }
inline bool enableMoveInPlaceFamContentsInGroups() { return false; }
inline bool allowLongHiPriorityReferences() { return false; }
