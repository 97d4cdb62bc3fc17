/*
 * Works on a flattened deep copy, so the source stays untouched, and walks that copy recursively,
 * bending nodes in place or swapping them for new ones. The owner is passed by reference: a step
 * may replace the node or reset it to null, and the caller then leaves it out of its group. The
 * first error ends the walk and the half-bent copy is discarded, so no step has to undo its
 * changes.
 */
#include "Pictal/GBendVisitor.h"

#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/GeometryBender.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCopyTrfVisitor.h"
#include "Pictal/GCurveDisplayOffset.h"
#include "Pictal/GFilter.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GPolyCurve.h"
#include "Pictal/GPolyLine.h"
#include "Pictal/GPolyMesh.h"

Owner<GNode> GBendVisitor::bend(const GNode* node, Err* err) const {
    Owner<GNode> copy = GCopyTrfVisitor(Trf(), true).copy(node);
    const Err result = copy ? bendInPlace(copy) : Err_InvalidInput;
    if (err)
        *err = result;
    // Null together with Err_Success means that nothing was left to draw, for example when the
    // node itself is a control. Callers must look at the error to tell this from a failure.
    return result ? nullptr : std::move(copy);
}

// The motion of the section at the centre of the node.
Err GBendVisitor::getTrfOf(const GNode& node, Trf* trf) const {
    Outline box;
    GOutliner::computeOutline(&node, &box);
    // An empty outline has no centre, so the section at the origin is used.
    return m_bender.getSectionTrfAtPnt(box.isEmpty() ? XYZ() : 0.5 * (box.getMin() + box.getMax()), trf);
}

// The lines may become arcs.
Err GBendVisitor::bendPolyLine(Owner<GNode>& node) const {
    const Arr<XYZ>& points = static_cast<const GPolyLine&>(*node).getPoints();
    Owner<GPolyCurve> bent(new GPolyCurve);
    for (int i = 0; i + 1 < points.size(); ++i) {
        Owner<GCurve> line;
        // Coinciding points give a line no direction, so such segments are left out; if none
        // remains, the node becomes null.
        if (vecAlmostEqual(points[i], points[i + 1]))
            continue;
        if (Err err = m_bender.bendCurve(GLine(points[i], points[i + 1]), &line))
            return err;
        bent->append(std::move(line));
    }
    bent->assignGInfo(*node);
    if (bent->getNumCurves())
        node = std::move(bent);
    else
        node.reset();
    return Err_Success;
}

// The triangles remain flat.
Err GBendVisitor::bendPolyMesh(Owner<GNode>& node) const {
    const auto& mesh = static_cast<const GPolyMesh&>(*node);
    Arr<XYZ> points = mesh.getPoints();
    // The argument is a copy because the same point is also the output.
    for (XYZ& point : points)
        if (Err err = m_bender.mapPoint(XYZ(point), &point))
            return err;
    Owner<GNode> bent(new GPolyMesh(points, mesh.getTriangles()));
    bent->assignGInfo(mesh);
    node = std::move(bent);
    return Err_Success;
}

// Leaves null where nothing has to be drawn.
Err GBendVisitor::bendInPlace(Owner<GNode>& node) const {
    Trf trf;
    // Must precede the children, because the motion is found from the outline of the content
    // before it is bent. A filter is also a group, so control goes on to the next branch.
    if (auto* filter = asKindOf<GFilter>(node.get())) {  // the viewing directions must rotate with the beam
        if (Err err = getTrfOf(*filter, &trf))
            return err;
        filter->transformConditions(trf);
    }
    if (auto* group = asKindOf<GGroup>(node.get())) {
        for (int i = 0; i < group->numSubNodes(); ++i) {
            Owner<GNode> child = group->detachSubNode(i);
            if (Err err = bendInPlace(child))
                return err;
            // Taking out a child moves its successors up. If the second of three is dropped, i
            // goes from 1 to 0 and back to 1, where the third now stands.
            if (child)
                group->attachSubNode(std::move(child), i);
            else
                --i;
        }
        return Err_Success;
    }
    if (node->getNodeType() == GNodeType::Kind8) {
        node.reset();
        return Err_Success;
    }
    if (auto* solid = asKindOf<Geometry>(node.get())) {
        const GNodeAttributeSurfacePatternBender patterns(m_patterns);
        return m_bender.bendGeometry(solid, nullptr, &patterns);
    }
    if (const auto* curve = asKindOf<GCurve>(node.get())) {
        Owner<GCurve> bent;
        if (Err err = m_bender.bendCurve(*curve, &bent))
            return err;
        node = std::move(bent);
        return Err_Success;
    }
    if (auto* face = asKindOf<Face>(node.get()))
        return m_bender.bendFace(face);
    if (auto* shown = asKindOf<GCurveDisplayOffset>(node.get()); shown && shown->getCurve()) {
        Owner<GCurve> bent;
        if (Err err = m_bender.bendCurve(*shown->getCurve(), &bent))
            return err;
        shown->setCurve(std::move(bent));
        return Err_Success;
    }
    if (asKindOf<GPolyLine>(node.get()))
        return bendPolyLine(node);
    if (asKindOf<GPolyMesh>(node.get()))
        return bendPolyMesh(node);
    // Texts, points and similar nodes aren't bent; they move with the section at their position.
    if (Err err = getTrfOf(*node, &trf))
        return err;
    return node->transform(trf);
}
