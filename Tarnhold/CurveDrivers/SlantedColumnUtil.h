// The geometry of columns that follow a line: where each end is cut off, and what of the line the family fills.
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
    // The plane that cuts an end off, moved by the extension of the end. Its normal points into the column.
    static Err getOffsetEndCutPlane(const Element* column, int end, Owner<Plane>& plane);
    // The line of the column between its end planes, and the part of it that the family's geometry fills, as positions
    // along the line: enough for the planes to cut off what is too long. Both 0 when a failure was posted instead.
    static Err getColumnCurveAndEndParams(const FamilyInstance* column, Owner<GCurve>* curve, double* start,
                                          double* end);
    // Where an end meets the beam that drives it, and the upward normal of the beam's face there. That is the column's
    // own direction instead where the column leaves the beam at its side.
    static Err getTopOrBottomPntForAttachColumnToBeam(const FamilyInstance* column, int end, const Element* beam,
                                                      XYZ* point, XYZ* normal, bool* usedColumnDirection);
    static Err getColumnGeometryEnds(const FamilyInstance* column, XYZ (&ends)[2]);
    // Whether the column may stand upright (0) or keep its angle (1); any may have free ends (2).
    static bool isColumnStyleAcceptable(const FamilyInstance* column, int style);
};

// The ends are cut at their end planes again.
class ResetSlantedColumnOffsets : public FailureResolution {
    A_CLASS(ResetSlantedColumnOffsets)
public:
    explicit ResetSlantedColumnOffsets(ElementId column);
    Err execute(const ControlledDocAccess& doc) override;
    bool isCallbackStillNecessary(const ADocument* doc) const override;

private:
    kvo::Set<ElementId> m_columnIds;
};
