// Helpers for the operations of GeomPosUtil: changing the ends of a curve, and reporting warnings.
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

// Returns the error, so that an operation can warn and return in one statement.
Err warn(int line, const char* text, Err err = Err_Failure, const char* path = __builtin_FILE());

inline bool isNull(double value) { return std::fabs(value) <= kVecTolerance; }

GeomPositioningCell* getCellForWrite(FamilyInstance* member);  // null for members without one

double getLengthBetween(const GCurve& curve, double from, double to);  // raw parameters, which may be beyond its ends

// Lengthens a curve along its course, or shortens it if a length is negative. If it is shortened by more than its
// length, its ends swap places and `isReversed` (may be null) is set.
Err extendCurve(GCurve* curve, double atStart, double atEnd, bool* isReversed = nullptr);

// Whether the neighbours of a member leave it no length. A warning reports this once the change is complete.
bool isCutAway(const FamilyInstance& member);

// A curve is offset at its ends in three steps. First the ends are raised along the normal, and the whole curve
// follows. Then they are moved to the right of the raised curve. Finally GeomPosUtil::moveCurveByEnds makes the whole
// curve follow again.
Err raiseEnds(GCurve* curve, const XYZ& normal, const double (&upwards)[2], XYZ (&ends)[2], XYZ* up);
Err moveEndsAside(const GCurve& curve, const XYZ& up, const double (&toRight)[2], XYZ (&ends)[2]);

// Moves a curve from the line that the member is drawn with to the line of its type's origin.
void justifyCurve(const FamilyInstance* member, Owner<GCurve>& curve, bool fromFamilyZero);

// Whether the ends of `other` are measured from `member`, directly or through other members. In that case, each uses
// the other's curve as it was drawn.
bool isMeasuredFrom(const FamilyInstance& other, const FamilyInstance& member);

// The point where an end is attached to the curve of another member: at a distance from one of its ends, or at a
// fraction of its length. For ellipses the distance is a parameter.
XYZ findAttachedPoint(const GCurve& curve, const FamInstStructuralAttachment& attachment, int end, int fromEnd);

}  // namespace GeomPosTools
