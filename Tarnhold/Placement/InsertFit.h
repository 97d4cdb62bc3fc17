// Whether an insert fits where it stands. What it cuts may reach beyond the end of its wall, into one that goes on
// there.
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

// Adds the walls that the insert also goes through to the list. An insert that overlaps others gets a warning, unless
// `silent`: into the holder, or to the document when that is null. Always Err_Success.
Err testInsertFitsInHost(bool silent, ADocument* doc, ElementId instanceId, const Element* host, double tolerance,
                         Arr<ElementId>* extraHosts, const kvo::Closure1<const VWall&, bool>& acceptsInserts,
                         Owner<FailureMessage>* failure = nullptr);

// The same warning, when all has come to rest.
void warnOfOverlap(FamilyInstance* instance);

// Directions on the face or plane that the instance stands on: the horizontal one, up, and its own. False when there is
// no such face.
bool getInsertHostAndFamInstTrfInformation(const FamilyInstance* instance, XYZOut hostDirection, XYZOut upDirection,
                                           XYZOut refDirection);

}  // namespace placeAnInstanceUtils
