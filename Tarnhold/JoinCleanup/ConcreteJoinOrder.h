// Which one goes through where concrete members meet: the one that hangs lowest, then the highest, then the widest. The
// others are cut by it.
#pragma once

#include "JoinCleanup/ConcreteJoinGStep.h"

class CDJoinInfo;

// Gives each member a ConcreteJoinGStep, puts the joint in order unless the user has done so, and lets each be cut by
// those before it. `switchToConcrete`: in place of an AdjustEndGStep too. `isOnColumn`: no curve joins them. What is
// named in `changedIds` is cut also where it does not yet touch the others. `changed` is set, never cleared.
void applyConcreteJoinCleanup(ADocument* doc, const CDJoinInfo& join, bool switchToConcrete, bool isOnColumn,
                              bool* changed, const kvo::Set<ElementId>& changedIds = {});
// Gives each member an AdjustEndGStep in place of its ConcreteJoinGStep.
void revertJoinMembersToLegacySteps(ADocument* doc, const CDJoinInfo& join, bool allowAutomaticUpgrade, bool* changed);

// Of the ends of members, the first ones of a joint first.
ConcreteJoinGStep::BeamJoinType classifyBeamJoinType(const ADocument* doc, const Arr<EndInfo>& ranked);
