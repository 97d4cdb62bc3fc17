// The geometry of slanted columns: where their ends are cut, and which part of the line contains their geometry.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Transactions/FailureResolution.h"

class Element;
class FamilyInstance;
class GCurve;
class Plane;

struct SlantedColumnUtil {
    // The plane that cuts off an end, moved by the extension of the end. Its normal points into the column.
    static Err getOffsetEndCutPlane(const Element* column, int end, Owner<Plane>& plane);
    // The column's line between its end planes, and the part of it filled by the family's geometry, as positions along
    // the line. That part is long enough to be cut by the planes. Both positions are 0 if a failure was posted instead.
    static Err getColumnCurveAndEndParams(const FamilyInstance* column, Owner<GCurve>* curve, double* start,
                                          double* end);
    // The point where an end meets the beam that drives it, and the upward normal of the beam's face there. If the
    // column leaves the beam at its side, the normal is the column's direction.
    static Err getTopOrBottomPntForAttachColumnToBeam(const FamilyInstance* column, int end, const Element* beam,
                                                      XYZ* point, XYZ* normal, bool* usedColumnDirection);
    static Err getColumnGeometryEnds(const FamilyInstance* column, XYZ (&ends)[2]);
    // Whether the column can be vertical (0) or keep its angle (1). Free ends (2) are always possible.
    static bool isColumnStyleAcceptable(const FamilyInstance* column, int style);
};

// Resets the offsets, so that the ends are cut at their end planes again.
class ResetSlantedColumnOffsets : public FailureResolution {
    A_CLASS(ResetSlantedColumnOffsets)
public:
    explicit ResetSlantedColumnOffsets(ElementId column);
    Err execute(const ControlledDocAccess& doc) override;
    bool isCallbackStillNecessary(const ADocument* doc) const override;

private:
    kvo::Set<ElementId> m_columnIds;
};
