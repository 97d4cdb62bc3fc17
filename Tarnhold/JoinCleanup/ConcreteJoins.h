// Determines how the joint of an end is cleaned up: by ConcreteJoinGSteps if they support it, otherwise by
// AdjustEndGSteps.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/Err.h"

class ADocument;
class Element;

// The joint that contains this end of the element. If `end` is 2 or 3, the joint is on the element's side: `other`
// identifies it, and `end` is set to the side that `other` is on. If `other` is invalid, it is the first or second side
// joint. `ownIndex` is the element's position in the joint.
Err getElemsAtJoinOfEnd(const Element* element, int& end, const EndInfo& other, CDJoinInfo* join,
                        int* ownIndex = nullptr);
// The joints at both ends and along the sides.
Arr<CDJoinInfo> getJoints(const Element* element);
// The joint of an end, otherwise the members on the same column. False if there are neither.
bool getJoinInfoForEnd(const ADocument* doc, const Element* element, int end, CDJoinInfo* join);

// The concrete framing members whose ends are cleaned up in a joint.
Arr<EndInfo> getCleanedMembers(const ADocument* doc, const CDJoinInfo& join);

struct JoinCleanupKind {
    bool isAllLegacy = false;       // all members have an AdjustEndGStep
    bool switchToConcrete = false;  // replace them by ConcreteJoinGSteps
    bool isUnsupported = false;     // some members have no AdjustEndGStep, but the joint needs them

    bool isConcrete() const;
    bool isLegacy() const { return isAllLegacy && !switchToConcrete; }
};
JoinCleanupKind classifyJoinCleanup(const ADocument* doc, const CDJoinInfo& join);
// Whether the user has decided which member runs through.
bool isUserDefinedJoin(const ADocument* doc, const CDJoinInfo& join);
