// Checks whether an insert fits at its position. Its cut may extend beyond the end of its wall into an adjoining one.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/VecOps.h"

class ADocument;
class Element;
class FailureMessage;
class FamilyInstance;
class VWall;

namespace placeAnInstanceUtils {

// Adds other walls that the insert also cuts to `extraHosts`. Unless `silent` is set, warns if the insert overlaps
// others: in `failure`, or in the document if that is null. Always returns Err_Success.
Err testInsertFitsInHost(bool silent, ADocument* doc, ElementId instanceId, const Element* host, double tolerance,
                         Arr<ElementId>* extraHosts, const kvo::Closure1<const VWall&, bool>& acceptsInserts,
                         Owner<FailureMessage>* failure = nullptr);

// Posts the same warning; call this when all elements have reached their final positions.
void warnOfOverlap(FamilyInstance* instance);

// Returns the horizontal and the upward direction of the face or plane that the instance is placed on, and the
// instance's own direction. Returns false if there is no such face.
bool getInsertHostAndFamInstTrfInformation(const FamilyInstance* instance, XYZOut hostDirection, XYZOut upDirection,
                                           XYZOut refDirection);

}  // namespace placeAnInstanceUtils
