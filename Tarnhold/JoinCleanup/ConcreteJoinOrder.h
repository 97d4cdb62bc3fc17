// Decides which member runs through where concrete members meet: the one that extends furthest down, then furthest up,
// then the widest. It cuts the others.
#pragma once

#include "JoinCleanup/ConcreteJoinGStep.h"

class CDJoinInfo;

// Gives each member a ConcreteJoinGStep, sorts the joint unless the user has defined the order, and lets each member be
// cut by those before it. `switchToConcrete`: also replaces AdjustEndGSteps. `isOnColumn`: the members meet on a column
// without their curves being joined. Members in `changedIds` are cut even if they don't touch the others yet. `changed`
// is set, never cleared.
void applyConcreteJoinCleanup(ADocument* doc, const CDJoinInfo& join, bool switchToConcrete, bool isOnColumn,
                              bool* changed, const kvo::Set<ElementId>& changedIds = {});
// Replaces the ConcreteJoinGStep of each member by an AdjustEndGStep.
void revertJoinMembersToLegacySteps(ADocument* doc, const CDJoinInfo& join, bool allowAutomaticUpgrade, bool* changed);

// `ranked` contains the ends of the members in the order of the joint.
ConcreteJoinGStep::BeamJoinType classifyBeamJoinType(const ADocument* doc, const Arr<EndInfo>& ranked);
