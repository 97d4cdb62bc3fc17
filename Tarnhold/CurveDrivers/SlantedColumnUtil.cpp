// Works out where the two ends of a slanted column are cut, and which stretch of its line the
// solid must fill. Each end starts from the origin of the driver's end plane. The cut is then
// moved along its normal by an extension if the end is free, or by an attachment offset, a
// justification and the hit on a beam if it is attached. The callers turn the two cuts into planes
// or into positions on the line. If the planes cannot be used, a failure is posted, in one case
// with a resolution that sets the offsets back to zero.
#define A_SOURCE "Elem\\SlantedColumnUtil"
#include "CurveDrivers/SlantedColumnUtil.h"

#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Formex/CurveTools.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/SolidQueries.h"
#include "Instances/FamilyInstance.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Wallix/CleanPairGStep.h"

#include <algorithm>
#include <cmath>
#include <tuple>

A_CLASS_DEF(ResetSlantedColumnOffsets, FailureResolution, A_ABSTRACT)
A_FIELDS(ResetSlantedColumnOffsets, 0)

using Justification = ColumnAttachmentJustification;

namespace {

struct EndParams {
    ElementId attachmentOffset, extension, justification;
};
// Indexed by end: 0 is the base, 1 the top.
constexpr EndParams kParams[] = {
    {COLUMN_BASE_ATTACHMENT_OFFSET_PARAM, SLANTED_COLUMN_BASE_EXTENSION, COLUMN_BASE_ATTACH_JUSTIFICATION_PARAM},
    {COLUMN_TOP_ATTACHMENT_OFFSET_PARAM, SLANTED_COLUMN_TOP_EXTENSION, COLUMN_TOP_ATTACH_JUSTIFICATION_PARAM}};

// Decides which parameter applies to an end. The cut and the resolution both ask here, so that
// they agree on it.
bool isAttached(const FamilyInstance& column, int end) {
    return end == 0 ? column.bottomIsAttachedAndActive(true) : column.topIsAttachedAndActive(true);
}

// A parameter that is absent or not a number counts as zero, which means no offset.
double readLength(const FamilyInstance& column, ElementId param) {
    const Owner<ParameterValue> value = column.getParameterValue(param);
    return value && value->isDouble() ? value->asDouble() : 0.0;
}

// The cut at an end: the plane through the end of the axis, with its normal pointing into the column, moved by
// `offset`.
struct EndCut {
    // The normal points into the column, so a positive offset shortens the column and a negative
    // one lengthens it.
    XYZ origin, normal;
    double offset = 0.0;
    bool isSquare = false;

    Plane getPlane() const { return Plane(normal, origin + offset * normal); }
};

// The straight line between the origins of the two end planes, which need not be the ends of the
// driver's own line. The direction runs from base to top, and reading fails if it has no length.
struct Axis {
    XYZ ends[2], direction;

    Err read(const FamilyInstance& column) {
        const StructColumnCurveDriver* driver = column.getStructColumnCurveDriver();
        if (!driver)
            return Err_Failure;
        if (const Err err = driver->getGeometryEnds(ends))
            return err;
        direction = ends[1] - ends[0];
        return vecUnit(&direction);
    }
    XYZ getMiddle() const { return 0.5 * (ends[0] + ends[1]); }
};

// The distance along the axis from a point to the end plane.
bool findDistance(const Axis& axis, int end, const XYZ& planeNormal, const XYZ& from, double* distance) {
    // An axis parallel to the plane never meets it, so there is no distance. Otherwise the
    // distance at right angles to the plane is divided by the slope: 3 with a slope of 0.5 gives 6
    // along the axis.
    const double slope = vecDot(axis.direction, planeNormal);
    if (std::fabs(slope) <= kVecTolerance)
        return false;
    *distance = std::fabs(vecDot(axis.ends[end] - from, planeNormal) / slope);
    return true;
}

// An attached end may reach its target with its nearest or farthest corner instead of its centre.
double getJustificationOffset(const FamilyInstance& column, int end, const Axis& axis, const XYZ& planeNormal,
                              const XYZ& cutNormal, bool isMaximum) {
    const FamilySymbol* type = column.getMasterFamilySymbol();
    XYZ low, high;
    double middle = 0.0;
    // Moves the section from the base to half the height, so that distances to either end are
    // measured from inside the column.
    const XYZ half = 0.5 * (axis.ends[1] - axis.ends[0]);
    if (!type || !type->getBBox(&low, &high) ||
        !findDistance(axis, end, planeNormal, column.getTrf().getOrigin() + half, &middle))
        return 0.0;
    // Mirroring turns the section over in y: a range from -1 to 3 becomes -3 to 1.
    if (column.isMirrored())
        std::tie(low.y, high.y) = std::pair(-high.y, -low.y);
    double best = middle;
    // Tries the corners, the middles of the sides and the centre of the section box, nine points
    // in all. A point replaces the best one only if it differs by more than the tolerance, so a
    // section parallel to the end plane gives no offset.
    for (const double x : {low.x, (low.x + high.x) / 2, high.x})
        for (const double y : {low.y, (low.y + high.y) / 2, high.y}) {
            double distance = 0.0;
            if (findDistance(axis, end, planeNormal, column.getTrf().mapPoint({x, y, 0}) + half, &distance) &&
                (isMaximum ? distance > best + kVecTolerance : distance < best - kVecTolerance))
                best = distance;
        }
    // The difference is measured along the axis and then projected onto the normal of the cut. For
    // a square cut with a middle distance of 5 and a farthest of 5.5, the offset is -0.5 and the
    // column gets longer by 0.5.
    return vecDot((middle - best) * (end == 0 ? axis.direction : -axis.direction), cutNormal);
}

// A column whose solid is joined with that of the beam ends where its axis meets the beam.
double getBeamHitOffset(const FamilyInstance& column, int end, const Axis& axis, const XYZ& cutNormal,
                        ElementId beamId) {
    const ADocument* doc = column.getDocument();
    const auto* beam = doc ? doc->getElementAs<FamilyInstance>(beamId) : nullptr;
    OwnerArr<ElemGeometry> solids;
    if (!beam || !CleanPairGStep::cleaningWith(&column, beamId) ||
        CleanPairGStep::getConstGeomForCleaning(beam, &solids))
        return 0.0;
    // The ray starts at the middle of the axis and runs towards the end in question.
    const XYZ from = axis.getMiddle(), towards = end == 0 ? -axis.direction : axis.direction;
    // Starts with the distance to the end itself, so only a hit before the end counts and the
    // column can only get shorter. With half a length of 10 and a hit at 9.5, a square cut is
    // moved inwards by 0.5.
    double nearest = vecDist(from, axis.ends[end]);
    for (const ElemGeometry* solid : solids) {
        TargetHitStruct hit;
        if (!rayHitsTarget(from, towards, *solid->makeModelGeometry(), TessEpsCntrl().getVertexEps(), &hit, nullptr,
                           true) &&
            hit.isHit && hit.param < nearest - kVecTolerance)
            nearest = hit.param;
    }
    return vecDot(from + nearest * towards - axis.ends[end], cutNormal);
}

Err findEndCut(const FamilyInstance* column, int end, EndCut* cut) {
    if (!column || (end != 0 && end != 1))
        return Err_InvalidInput;
    Axis axis;
    if (const Err err = axis.read(*column))
        return err;
    // Cannot be null here, since reading the axis has already failed without a driver.
    const StructColumnCurveDriver* driver = column->getStructColumnCurveDriver();
    XYZ planeNormal;
    if (const Err err = driver->getEndPlaneNorm(end, &planeNormal))
        return err;
    cut->origin = axis.ends[end];
    cut->isSquare = DLLAccess_Trussel::getInstance().isEndCutSquare(column, end);
    cut->normal = cut->isSquare ? axis.direction : planeNormal;
    // Turns the normal into the column, which means up at the base and down at the top. The signs
    // of all offsets below depend on this.
    if (vecDot(cut->normal, end == 0 ? axis.direction : -axis.direction) < kVecTolerance)
        cut->normal = -cut->normal;
    if (!isAttached(*column, end)) {
        // The sign is reversed because a positive extension must move the plane outwards, against
        // the normal.
        cut->offset = -readLength(*column, kParams[end].extension);
        return Err_Success;
    }
    cut->offset = readLength(*column, kParams[end].attachmentOffset);
    const Owner<ParameterValue> justification = column->getParameterValue(kParams[end].justification);
    if (!justification || !justification->isInteger())
        return A_WARNED(Err_Failure, "Unable to get justification parameter");
    const int kind = justification->asInteger();
    if (kind == Justification::Minimum || kind == Justification::Maximum)
        cut->offset +=
            getJustificationOffset(*column, end, axis, planeNormal, cut->normal, kind == Justification::Maximum);
    if (ElementId beam; driver->isDrivenByBeam(column, end, &beam))
        cut->offset += getBeamHitOffset(*column, end, axis, cut->normal, beam);
    return Err_Success;
}

void post(const FamilyInstance& column, const FailureDefinitionId& id, FailureResolutionType::Enum type,
          FailureResolution* resolution) {
    // Takes ownership before the document is checked, so the resolution is freed even if nothing
    // can be posted.
    Owner<FailureResolution> owner(resolution);
    ADocument* doc = column.getDocument();
    if (!doc)
        return;
    Owner<FailureMessage> failure(new FailureMessage(id));
    failure->setRefsToShow(column.getId());
    failure->addResolution(type, std::move(owner));
    doc->postError(std::move(failure));
}

// The additional length that the solid needs so that an inclined plane cuts it completely.
double getReserve(const FamilyInstance& column, const EndCut& cut, const XYZ& direction) {
    if (cut.isSquare)
        return 0.0;
    const FamilySymbol* type = column.getComputedSymbol();
    XYZ low, high;
    const double across = type && type->getBBox(&low, &high) ? vecDist2d(low, high) : 0.0;
    const double slope = std::fabs(vecDot(cut.normal, direction));
    constexpr double steepest = 100.0, longest = 10.0;
    // A cut at right angles to the axis needs no reserve. Otherwise the diagonal of the section is
    // multiplied by 1 / slope, up to 10 times: a slope of 0.5 and a diagonal of 2 give 4. Since
    // the factor stops growing at a slope of 0.1, the lower bound of 0.01 only prevents a division
    // by zero.
    return slope >= 1 - kVecTolerance * kVecTolerance ? 0.0
                                                      : std::min(1 / std::max(slope, 1 / steepest), longest) * across;
}

}  // namespace

Err SlantedColumnUtil::getOffsetEndCutPlane(const Element* element, int end, Owner<Plane>& plane) {
    const auto* column = asKindOf<const FamilyInstance>(element);
    if (!column || !column->isCurveDrivenColumn())
        return A_WARNED(Err_Failure, "Column is not a family instance");
    if (end != 0 && end != 1)
        return A_WARNED(Err_Failure, "Incorrect end supplied for column");
    EndCut cut;
    if (const Err err = findEndCut(column, end, &cut))
        return A_WARNED(err, "Inappropriate attachment");
    plane = Owner<Plane>(new Plane(cut.getPlane()));
    return Err_Success;
}

// Columns that are not driven by a curve are a normal case here and are answered without a
// warning.
Err DLLAccess_TarnholdImpl::getOffsetEndCutPlane(const Element* element, int end, Owner<Plane>& plane) {
    const auto* column = asKindOf<const FamilyInstance>(element);
    return column && column->isCurveDrivenColumn() ? SlantedColumnUtil::getOffsetEndCutPlane(column, end, plane)
                                                   : Err_NotApplicable;
}

Err SlantedColumnUtil::getColumnCurveAndEndParams(const FamilyInstance* column, Owner<GCurve>* curve, double* start,
                                                  double* end) {
    if (!column || !curve || !start || !end)
        return Err_InvalidInput;
    *start = *end = 0.0;
    // Both cuts must be known before any position is computed, because the line runs between their
    // origins.
    EndCut cuts[2];
    for (int i = 0; i < 2; ++i)
        if (const Err err = findEndCut(column, i, &cuts[i]))
            return err;
    const GLine line(cuts[0].origin, cuts[1].origin);
    *curve = line.GCurve::copy();
    double params[2];
    for (int i = 0; i < 2; ++i)
        if (intersectPlaneWithLine(cuts[i].getPlane(), line, false, false, nullptr, &params[i]) !=
            IntersectionResult::Points) {
            // The result is still a success: the posted failure informs the user, and both
            // positions stay 0.
            post(*column, FamilyFailures::SlantedColumnEndCutPlaneIsParallelToGeometry,
                 FailureResolutionType::DeleteElements, new DeleteElements(column->getId()));
            return Err_Success;
        }
    // The cuts have met or passed each other. On a line of length 10, a base cut moved in by 6 and
    // a top cut moved in by 5 give the positions 6 and 5, which leave nothing of the column.
    if (params[1] - kVecTolerance < params[0]) {
        post(*column, FamilyFailures::SlantedColumnEndPlanesHaveFlipped, FailureResolutionType::Custom,
             new ResetSlantedColumnOffsets(column->getId()));
        return Err_Success;
    }
    *start = params[0] - getReserve(*column, cuts[0], line.getDirection());
    *end = params[1] + getReserve(*column, cuts[1], line.getDirection());
    return Err_Success;
}

Err SlantedColumnUtil::getColumnGeometryEnds(const FamilyInstance* column, XYZ (&ends)[2]) {
    const StructColumnCurveDriver* driver = column ? column->getStructColumnCurveDriver() : nullptr;
    if (driver)
        return driver->getGeometryEnds(ends);
    A_WARN("column does not have curve driver");
    return Err_Failure;
}

bool SlantedColumnUtil::isColumnStyleAcceptable(const FamilyInstance* column, int style) {
    if (!column)
        return false;
    XYZ ends[2];
    // Accepted if the column has no curve, if its ends cannot be read, or if they lie above each
    // other in plan.
    if (style == SlantedOrVericalColumnType::CT_Vertical)
        return !column->isCurveDrivenColumn() || column->getCurveDriver()->getEnds(&ends[0], &ends[1]) ||
               vecAlmostEqual2d(ends[0], ends[1]);
    if (style != SlantedOrVericalColumnType::CT_AngleDriven)
        return true;
    // Stays negative if the call fails before it gives an answer, and the style is then refused.
    int answer = -1;
    if (DLLAccess_Trussel::getInstance().isColumnStyleAllowed(column, &answer))
        A_WARN("Something wrong while trying to find out if orientation is acceptable style for column");
    return answer >= 0;
}

// ---- Resolution for end planes that have crossed -------------------------------------------------------------------

ResetSlantedColumnOffsets::ResetSlantedColumnOffsets(ElementId column)
    : FailureResolution(FailureCallbackType::ResetSlantedColumnOffsets), m_columnIds{column} {}

// Clears just the parameter that is in effect for each end, the attachment offset or the
// extension. Columns that have been deleted or no longer have a curve are passed over, and the
// first error ends the run.
Err ResetSlantedColumnOffsets::execute(const ControlledDocAccess& doc) {
    const DoubleParameterValue none(0.0);
    for (const ElementId id : m_columnIds) {
        auto* column = doc->getElementAs<FamilyInstance>(id);
        for (int end = 0; column && column->isCurveDrivenColumn() && end < 2; ++end)
            if (const Err err = column->setParameterValue(
                    isAttached(*column, end) ? kParams[end].attachmentOffset : kParams[end].extension, &none))
                return err;
    }
    return Err_Success;
}

// The resolution is worth offering as long as one of its columns still exists.
bool ResetSlantedColumnOffsets::isCallbackStillNecessary(const ADocument* doc) const {
    return std::any_of(m_columnIds.begin(), m_columnIds.end(), [&](ElementId id) { return doc->getElement(id); });
}
