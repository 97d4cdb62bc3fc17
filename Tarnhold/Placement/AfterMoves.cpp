/*
 * Clears the stored offsets at once but leaves the measuring to a queued callback, so that it
 * doesn't read half-moved neighbours.
 */
#include "Placement/AfterMoves.h"

#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/CallLater.h"

namespace {

void measureDistances(FamilyInstance* instance) { instance->updateOffsetPos(instance->getDocument(), false, nullptr); }

}  // namespace

void measureAfterMoves(FamilyInstance* instance) {
    instance->clearOffsetPos();
    callBeforeNextCall<measureDistances>(*instance);
}
