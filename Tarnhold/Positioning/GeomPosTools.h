// What the operations of GeomPosUtil are made of: changes to the ends of a curve, and their way to warn.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/VecOps.h"

#include <cmath>

class FamInstStructuralAttachment;
class FamilyInstance;
class GCurve;
class GeomPositioningCell;

namespace GeomPosTools {

// Returns the error, so that an operation can warn and leave at once.
Err warn(int line, const char* text, Err err = Err_Failure, const char* path = __builtin_FILE());

inline bool isNull(double value) { return std::fabs(value) <= kVecTolerance; }

GeomPositioningCell* getCellForWrite(FamilyInstance* member);  // null for members without one

double getLengthBetween(const GCurve& curve, double from, double to);  // raw parameters, also beyond its ends

// Lengthens a curve along its course, or shortens it where a length is negative. Shortened by more than there is, its
// ends change places; `isReversed` is set then. It may be null.
Err extendCurve(GCurve* curve, double atStart, double atEnd, bool* isReversed = nullptr);

// Whether neighbours leave no length to a member. A warning says so when the change is complete.
bool isCutAway(const FamilyInstance& member);

// The ends of a curve go beside it in three steps: they are raised along the normal, and the whole follows; then they
// are moved to the side that is right of the raised curve; then GeomPosUtil::moveCurveByEnds lets the whole follow
// again.
Err raiseEnds(GCurve* curve, const XYZ& normal, const double (&upwards)[2], XYZ (&ends)[2], XYZ* up);
Err moveEndsAside(const GCurve& curve, const XYZ& up, const double (&toRight)[2], XYZ (&ends)[2]);

// Brings a curve from the line on which a member is drawn to where its type has its origin.
void justifyCurve(const FamilyInstance* member, Owner<GCurve>& curve, bool fromFamilyZero);

// Whether the ends of the other member are measured from this one in turn, or from others that are. Then each takes the
// other as it was drawn.
bool isMeasuredFrom(const FamilyInstance& other, const FamilyInstance& member);

// Where an end is attached along the curve of another member: at a distance from one end of it, or at a part of its
// length. On ellipses the distance is a parameter.
XYZ findAttachedPoint(const GCurve& curve, const FamInstStructuralAttachment& attachment, int end, int fromEnd);

}  // namespace GeomPosTools
