// Where a column ends that stands on a beam or under it: above the beam, at its middle, under it, or at its line, as
// the user chose.
#define A_SOURCE "Elem\\SlantedColumnUtil"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/SlantedColumnUtil.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Formex/CurveTools.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/TaggedSweep.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "Pictal/GPolyCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"

#include <algorithm>
#include <cmath>

using Alignment = SCEndGeometryAlignment;

namespace {

// The frame of a beam, turned to where its line begins.
Trf getStartFrame(const FamilyInstance& beam, const GCurve& line) {
    Trf frame = beam.getTrf();
    if (Trf ofLine; !beam.getFamInstCurveDriver()->computeTrfFromLine(&beam, &ofLine, nullptr))
        frame = ofLine;
    XYZ start, direction;
    line.evaluate(0, true, &start, nullptr, &direction);
    Trf turn;
    turn.setToMinimalTransform(frame.getX(), direction, frame.getOrigin(), start);
    return Trf(turn.mapVector(frame.getY()), turn.mapVector(frame.getZ()), direction, start);
}

// The beam without its cuts, and much longer: columns are held beside its ends too.
bool createBeamSweepGeometry(const FamilyInstance& beam, Geometry* solid) {
    Owner<GCurve> line;
    Owner<GPolyCurve> profile;
    if (!beam.getDrivingCurveAndProfilePolycurve(line, profile, nullptr, ViewDetailLevel::Middle, false, true, true,
                                                 ProfilePosOnCurveDriver::None))
        return false;
    const Trf frame = getStartFrame(beam, *line);
    Arr<const GCurve*> outline;
    for (int i = 0; i < profile->getNumCurves(); ++i)
        outline.append(profile->getCurve(i));
    OwnerArr<CurveLoop> loops;
    if (getCurveLoopsFromCurvesOLD(outline, &loops) || loops.size() != 1 || loops[0]->transform(frame))
        return false;

    const double flattestLean = 0.0872664625997165, reach = 2 * line->approxLength() / std::sin(flattestLean);
    XYZ ends[2], directions[2];
    for (const int end : {0, 1})
        line->evaluate(end, true, &ends[end], nullptr, &directions[end]);
    const double start = line->getEndParam(0);
    CurveLoop path;
    path.append(Owner<GCurve>(new GLine(ends[0] - reach * directions[0], ends[0])));
    path.append(std::move(line));
    path.append(Owner<GCurve>(new GLine(ends[1], ends[1] + reach * directions[1])));
    path.updateOpenStatus();
    int counter = 0;
    return !createSweptSolidWithTaggedCurves(solid, &path, 1, start, &loops, &counter);
}

Arr<const Edge*> getSectionEdges(const OwnerArr<Face>& sections) {
    Arr<const Edge*> found;
    for (const Face* section : sections) {
        Arr<const EdgeLoop*> outlines;
        section->getOuterLoops(&outlines);
        for (const EdgeLoop* outline : outlines)
            for (int i = 0; i < outline->getNumEdges(); ++i)
                found.append(outline->getEdge(i));
    }
    return found;
}

// How far a section of the beam reaches up and down, and to both sides of the column.
struct Extent {
    double low = 1e30, high = -1e30, left = 1e30, right = -1e30;

    bool measure(const Geometry& solid, const Plane& plane, const XYZ& sideways) {
        OwnerArr<Face> sections;
        solid.cutWithPlane(plane, &sections);
        for (const Edge* edge : getSectionEdges(sections))
            for (int i = 0; i < edge->getNumInnerPnts() + 2; ++i) {
                const XYZ point = edge->getEdgePntXyz(i);
                const double aside = vecDot(point - plane.getOrigin(), sideways);
                low = std::min(low, point.z);
                high = std::max(high, point.z);
                left = std::min(left, aside);
                right = std::max(right, aside);
            }
        return low <= high;
    }
};

// The direction of the beam's upper or lower face, where the column meets it.
bool findFaceDirection(const Geometry& solid, const XYZ& at, const XYZ& sideways, XYZ* direction) {
    OwnerArr<Face> sections;
    solid.cutWithPlane(Plane(sideways, at), &sections);
    for (const Edge* edge : getSectionEdges(sections)) {
        const Owner<GCurve> curve = edge->convertToCrv();
        XYZ nearest;
        double param = 0.0;
        if (!curve || curve->closestPoint(at, &nearest, &param) || vecDist(nearest, at) > TessEpsCntrl().getVertexEps())
            continue;
        curve->evaluate(param, false, nullptr, nullptr, direction);
        return true;
    }
    return false;
}

// Square to a direction, and as upright as can be.
Err findUprightNormal(const XYZ& direction, XYZ* normal) {
    XYZ aside, upright;
    if (vecCrossUnit(direction, {0, 0, 1}, &aside) || vecCrossUnit(aside, direction, &upright))
        return Err_Failure;
    *normal = upright;
    return Err_Success;
}

}  // namespace

Err SlantedColumnUtil::getTopOrBottomPntForAttachColumnToBeam(const FamilyInstance* column, int end,
                                                              const Element* element, XYZ* point, XYZ* normal,
                                                              bool* usedColumnDirection) {
    const auto* beam = asKindOf<const FamilyInstance>(element);
    if (!column || !beam || (end != 0 && end != 1) || !column->isCurveDrivenColumn() ||
        beam->getCategoryId() != OST_StructuralFraming)
        return Err_Failure;
    if (usedColumnDirection)
        *usedColumnDirection = false;
    if (!(end == 0 ? column->bottomIsAttached(true) : column->topIsAttached(true)))
        return A_WARN("Unappropriate attachment's type"), Err_Failure;
    const StructColumnCurveDriver* driver = column->getStructColumnCurveDriver();
    const auto* axis = asKindOf<const GLine>(driver->getCurve());
    const FamInstCurveDriver* beamDriver = beam->getFamInstCurveDriver();
    const GCurve* line = beamDriver ? beamDriver->getCurve() : nullptr;
    if (!axis || !line || beam->getStructType() != StructuralType::Beam)
        return A_WARN("Unappropriate CurveDrivers"), Err_Failure;
    ElementId driving;
    if (!driver->isDrivenByBeam(column, end, &driving) || driving != beam->getId()) {
        if (normal)
            *normal = XYZ();
        return A_WARN("Beam passed into getTopOrBottomPntForAttachColumnToBeam does not match column join"),
               Err_Failure;
    }

    *point = axis->getEnd(end);
    XYZ foot, along;
    double param = 0.0, distance = 0.0;
    bool isBesideLine = false;
    if (!line->projectPoint(*point, &foot, &param, false, &isBesideLine, &distance))
        line->evaluate(param, false, nullptr, nullptr, &along);
    else if (along = line->getEnd(1) - line->getEnd(0); vecUnit(&along))
        return A_WARN("Beam too short"), Err_Failure;
    if (normal && findUprightNormal(along, normal))
        return A_WARN("Unappropriate attachement"), Err_Failure;
    if (!isBesideLine && distance > TessEpsCntrl().getVertexEps()) {
        A_WARN_SEVERITY(5, "Unappropriate attachement");
        return Err_Success;
    }

    // A column that stops at the near face meets the beam across its line. One that goes deeper meets it along its
    // axis.
    const Alignment::Enum alignment =
        driver->attachmentDataPtr()->getEndGeometryAlignment(static_cast<FamInstBaseOrTop::Enum>(end));
    const bool stopsAtNearFace = alignment == (end == 0 ? Alignment::Top : Alignment::Bottom);
    XYZ sideways(-along.y, along.x, 0), across(along.x, along.y, 0);
    const XYZ up = axis->getDirection();
    if (vecUnit(&sideways) || (stopsAtNearFace ? vecUnit(&across) : vecCrossUnit(up, sideways, &across)))
        return Err_Failure;
    Geometry solid;
    Extent extent;
    if (!createBeamSweepGeometry(*beam, &solid) || !extent.measure(solid, Plane(across, foot), sideways))
        return A_WARN("Unappropriate attachement"), Err_Failure;
    const double heights[] = {extent.high, (extent.low + extent.high) / 2, extent.low, foot.z};
    if (alignment < Alignment::Top || alignment > Alignment::LocationLine)
        return A_WARN("Unexpected end geometry alignment"), Err_Failure;
    *point = XYZ(foot.x, foot.y, heights[alignment]);
    if (!normal)
        return Err_Success;

    const double faceHeight = end == 0 ? extent.high : extent.low;
    XYZ onFace(foot.x, foot.y, faceHeight);
    if (!stopsAtNearFace) {
        // One that leans so much that it leaves the beam at its side is cut square.
        const double width = extent.right - extent.left, height = extent.high - extent.low;
        const double aside = (faceHeight - foot.z) / up.z * vecDot(up, sideways);
        if (std::fabs(vecDot(up, sideways)) >= width / std::hypot(width, height) || aside < extent.left ||
            aside > extent.right) {
            *normal = up;
            if (usedColumnDirection)
                *usedColumnDirection = true;
            return Err_Success;
        }
        onFace = foot + ((faceHeight - foot.z) / up.z) * up;
    }
    // Where the axis runs along the side of the beam it meets no face: then the faces lie as the line does.
    XYZ faceDirection;
    if (!findFaceDirection(solid, onFace, sideways, &faceDirection) || !findUprightNormal(faceDirection, normal))
        return Err_Success;
    A_WARN("Unable to find appropriate Normal");
    return Err_Failure;
}

Err DLLAccess_TarnholdImpl::getColumnEndOnBeam(const Element* element, int end, XYZ* point, XYZ* normal) {
    const auto* column = asKindOf<const FamilyInstance>(element);
    const StructColumnCurveDriver* driver = column ? column->getStructColumnCurveDriver() : nullptr;
    ElementId beam;
    if (!driver || !driver->isDrivenByBeam(column, end, &beam))
        return Err_NotApplicable;
    return SlantedColumnUtil::getTopOrBottomPntForAttachColumnToBeam(
        column, end, element->getDocument()->getElement(beam), point, normal, nullptr);
}
