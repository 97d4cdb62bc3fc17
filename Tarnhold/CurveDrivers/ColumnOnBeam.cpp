// Computes where a column above or below a beam ends: at the beam's top, centre, bottom or location line, as chosen by
// the user.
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

// The frame of a beam at the start of its line.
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

// The beam without cuts and much longer, because a column may also be attached beyond its ends.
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

// The vertical extent of a beam section, and its extent to both sides of the column.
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

// The direction of the beam's top or bottom face at the column.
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

// The normal perpendicular to a direction that is as close to vertical as possible.
Err findUprightNormal(const XYZ& direction, XYZ* normal) {
    XYZ aside, upright;
    if (vecCrossUnit(direction, {0, 0, 1}, &aside) || vecCrossUnit(aside, direction, &upright))
        return Err_Failure;
    *normal = upright;
    return Err_Success;
}

// The end of a column and the beam that holds it. The steps below depend on each other, in this order.
class EndOnBeam {
public:
    EndOnBeam(const FamilyInstance& column, int end, const FamilyInstance& beam)
        : m_column(column), m_end(end), m_beam(beam) {}

    // ---- Step 1: the axis of the column and the line of the beam, which must be joined
    Err findCurves() {
        if (!(m_end == 0 ? m_column.bottomIsAttached(true) : m_column.topIsAttached(true)))
            return A_WARN("Inappropriate attachment type"), Err_Failure;
        m_driver = m_column.getStructColumnCurveDriver();
        m_axis = asKindOf<const GLine>(m_driver->getCurve());
        const FamInstCurveDriver* beamDriver = m_beam.getFamInstCurveDriver();
        m_line = beamDriver ? beamDriver->getCurve() : nullptr;
        if (!m_axis || !m_line || m_beam.getStructType() != StructuralType::Beam)
            return A_WARN("Inappropriate CurveDrivers"), Err_Failure;
        return Err_Success;
    }
    bool isJoined() const {
        ElementId driving;
        return m_driver->isDrivenByBeam(&m_column, m_end, &driving) && driving == m_beam.getId();
    }
    XYZ getEnd() const { return m_axis->getEnd(m_end); }

    // ---- Step 2: the point on the line closest to the end
    Err findFoot() {
        double param = 0.0, distance = 0.0;
        bool isBesideLine = false;
        if (!m_line->projectPoint(getEnd(), &m_foot, &param, false, &isBesideLine, &distance))
            m_line->evaluate(param, false, nullptr, nullptr, &m_along);
        else if (m_along = m_line->getEnd(1) - m_line->getEnd(0); vecUnit(&m_along))
            return A_WARN("Beam too short"), Err_Failure;
        m_isApart = !isBesideLine && distance > TessEpsCntrl().getVertexEps();
        return Err_Success;
    }
    Err findNormalOfLine(XYZ* normal) const { return findUprightNormal(m_along, normal); }
    bool isApart() const { return m_isApart; }

    // ---- Step 3: the section of the beam there. It is perpendicular to the beam's line if the column stops at the
    // near face, otherwise along the column's axis.
    Err measureBeam() {
        m_alignment = m_driver->attachmentDataPtr()->getEndGeometryAlignment(FamInstBaseOrTop::Enum(m_end));
        m_stopsAtNearFace = m_alignment == (m_end == 0 ? Alignment::Top : Alignment::Bottom);
        m_sideways = XYZ(-m_along.y, m_along.x, 0);
        XYZ across(m_along.x, m_along.y, 0);
        if (vecUnit(&m_sideways) ||
            (m_stopsAtNearFace ? vecUnit(&across) : vecCrossUnit(m_axis->getDirection(), m_sideways, &across)))
            return Err_Failure;
        if (!createBeamSweepGeometry(m_beam, &m_solid) || !m_extent.measure(m_solid, Plane(across, m_foot), m_sideways))
            return A_WARN("Inappropriate attachment"), Err_Failure;
        return Err_Success;
    }

    // ---- Step 4: the chosen end point
    Err placeEnd(XYZ* point) const {
        const double heights[] = {m_extent.high, (m_extent.low + m_extent.high) / 2, m_extent.low, m_foot.z};
        if (m_alignment < Alignment::Top || m_alignment > Alignment::LocationLine)
            return A_WARN("Unexpected end geometry alignment"), Err_Failure;
        *point = XYZ(m_foot.x, m_foot.y, heights[m_alignment]);
        return Err_Success;
    }

    // ---- Step 5: the cut at the end: parallel to the near face, or perpendicular to the axis
    bool isCutSquare() const {
        if (m_stopsAtNearFace)
            return false;
        const XYZ up = m_axis->getDirection();
        const double width = m_extent.right - m_extent.left, height = m_extent.high - m_extent.low;
        const double lean = vecDot(up, m_sideways), aside = (getFaceHeight() - m_foot.z) / up.z * lean;
        // It is slanted so much that it leaves the beam at its side.
        return std::fabs(lean) >= width / std::hypot(width, height) || aside < m_extent.left || aside > m_extent.right;
    }
    XYZ getDirection() const { return m_axis->getDirection(); }
    // If the axis runs along the side of the beam without meeting a face, the faces are assumed to be parallel to the
    // line.
    Err findNormalOfFace(XYZ* normal) const {
        XYZ onFace(m_foot.x, m_foot.y, getFaceHeight()), faceDirection;
        if (const XYZ up = getDirection(); !m_stopsAtNearFace)
            onFace = m_foot + ((getFaceHeight() - m_foot.z) / up.z) * up;
        if (!findFaceDirection(m_solid, onFace, m_sideways, &faceDirection) ||
            !findUprightNormal(faceDirection, normal))
            return Err_Success;
        A_WARN("Unable to find appropriate Normal");
        return Err_Failure;
    }

private:
    double getFaceHeight() const { return m_end == 0 ? m_extent.high : m_extent.low; }

    const FamilyInstance& m_column;
    const int m_end;
    const FamilyInstance& m_beam;
    const StructColumnCurveDriver* m_driver = nullptr;
    const GLine* m_axis = nullptr;
    const GCurve* m_line = nullptr;
    XYZ m_foot, m_along, m_sideways;
    bool m_isApart = false, m_stopsAtNearFace = false;
    Alignment::Enum m_alignment = Alignment::Top;
    Geometry m_solid;
    Extent m_extent;
};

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
    EndOnBeam held(*column, end, *beam);
    if (const Err err = held.findCurves())
        return err;
    if (!held.isJoined()) {
        if (normal)
            *normal = XYZ();
        return A_WARN("Beam passed into getTopOrBottomPntForAttachColumnToBeam does not match column join"),
               Err_Failure;
    }
    *point = held.getEnd();
    if (const Err err = held.findFoot())
        return err;
    if (normal && held.findNormalOfLine(normal))
        return A_WARN("Inappropriate attachment"), Err_Failure;
    if (held.isApart()) {
        A_WARN_SEVERITY(5, "Inappropriate attachment");
        return Err_Success;
    }
    if (const Err err = held.measureBeam())
        return err;
    if (const Err err = held.placeEnd(point); err || !normal)
        return err;
    if (!held.isCutSquare())
        return held.findNormalOfFace(normal);
    *normal = held.getDirection();
    if (usedColumnDirection)
        *usedColumnDirection = true;
    return Err_Success;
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
