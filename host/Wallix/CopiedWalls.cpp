// Joins copies of joined walls to whatever they meet at their new position, whether they were copied alone or with a
// storey, row or group.
#include "Kernova/Curves/CopiedJoins.h"
#include "Kernova/Curves/CurveDriver.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "Wallix/VWall.h"

namespace {

bool isJoined(const VWall& wall, int end) { return wall.getCurveDriver()->isJoinedAtEnd(end); }

// New copies are already joined to walls copied with them. There may be other walls at the new position, for instance
// on another storey. A recreated copy is only joined to new neighbours if its original has been.
void joinLikeOriginal(const Element* before, const Element& original, Element* copy) {
    const auto *former = asKindOf<VWall>(before), *wall = asKindOf<VWall>(&original), *other = asKindOf<VWall>(copy);
    if (!wall || !other || other->isHostPanel_())
        return;
    for (const int end : {0, 1})
        if (isJoined(*wall, end) && (!former || !(isJoined(*former, end) || isJoined(*other, end))))
            return joinCopyLater(*other);
}
const RegisterCopyRepair kJoinLikeOriginal(nullptr, nullptr, nullptr, nullptr, joinLikeOriginal);

}  // namespace
