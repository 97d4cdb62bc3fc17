#include "Placement/AfterMoves.h"

#include "Instances/FamilyInstance.h"
#include "TovelDB/Transactions/CallLater.h"

static void measure(FamilyInstance* moved) { moved->updateOffsetPos(moved->getDocument(), false, nullptr); }

void measureAfterMoves(FamilyInstance* instance) {
    instance->clearOffsetPos();
    callLater<measure>(*instance);
}
