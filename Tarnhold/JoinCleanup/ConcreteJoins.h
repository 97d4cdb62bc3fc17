// How the joint of an end is cleaned up: by ConcreteJoinGSteps, or by AdjustEndGSteps where these cannot.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/Err.h"

class ADocument;
class Element;

// The joint in which the element has this end. With 2 or 3 it is that of an end on its side: the other one says which,
// and the end becomes the side on which that is; without another one it is the first or second. Also tells where the
// element stands in the joint.
Err getElemsAtJoinOfEnd(const Element* element, int& end, const EndInfo& other, CDJoinInfo* join,
                        int* ownIndex = nullptr);
// The joints of both ends and all along the sides.
Arr<CDJoinInfo> getJoints(const Element* element);
// The joint of an end, or else what rests on the same column. False: there is neither.
bool getJoinInfoForEnd(const ADocument* doc, const Element* element, int end, CDJoinInfo* join);

// Those whose ends are cleaned up in a joint: concrete framing.
Arr<EndInfo> getCleanedMembers(const ADocument* doc, const CDJoinInfo& join);

struct JoinCleanupKind {
    bool isAllLegacy = false;       // everybody has an AdjustEndGStep
    bool switchToConcrete = false;  // these may give way to ConcreteJoinGSteps
    bool isUnsupported = false;     // somebody has none, though the joint needs them

    bool isConcrete() const;
    bool isLegacy() const { return isAllLegacy && !switchToConcrete; }
};
JoinCleanupKind classifyJoinCleanup(const ADocument* doc, const CDJoinInfo& join);
// Whether the user has said who goes through.
bool isUserDefinedJoin(const ADocument* doc, const CDJoinInfo& join);
