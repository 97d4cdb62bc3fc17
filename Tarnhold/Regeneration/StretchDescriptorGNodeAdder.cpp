// Walks a tree of graphics nodes with a table of handlers, one for each kind of node, and turns
// faces and curves into offsets along and across the line. A handler returns zero to continue;
// anything else ends the walk as a failure. Nested visitors copy the filter conditions and the
// imposed end, but share the context and therefore the descriptor and the state of the current
// reference group. Solids are stricter than loose faces and curves: their end sections are
// collected in EndSlots and must agree.
#define A_SOURCE "Elem\\StretchDescriptorGNodeAdder"
#include "Regeneration/StretchDescriptorGNodeAdder.h"

#include "Formex/Edge.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Pictal/GFilter.h"
#include "Pictal/GLine.h"

#include <utility>

namespace {
// Returns a failure in every case, so that callers can return its result directly. The message is
// only written in verbose mode.
Err refuse(const char* format, int tag = 0) {
    if (DebugModes::FamSymStretchingVerbose)
        FYI::fyiComment("FamSymStretching: " + AString::format(format, tag));
    return Err_Failure;
}

// For kinds of nodes that can't be stretched. Also writes to the debug output.
Err refuseKind(const char* format, const GNode& node) {
    if (DebugModes::FamSymStretchingVerbose)
        dbgOut().printf("---FamSymStretching: %s\n", AString::format(format, node.getTag()).c_str());
    return refuse(format, node.getTag());
}
}  // namespace

// ---- The walk ------------------------------------------------------------------------------------------------------

const GVisitorActionMap StretchDescriptorGNodeAdder::kActions([](GVisitorActionMap& map) {
    using Self = StretchDescriptorGNodeAdder;
    map.set(GNodeType::GBRep,
            [](GVisitor& self, const GNode* node) -> int { return static_cast<Self&>(self).addSolid(*node); });
    // Skipped without an offset; such nodes don't prevent stretching.
    map.set(GNodeType::Kind8, [](GVisitor&, const GNode*) -> int { return Err_Success; });
    // A loose curve has no end slots, so its position along the line isn't compared with others.
    map.set(GNodeType::GCurve, [](GVisitor& self, const GNode* node) -> int {
        return static_cast<Self&>(self).addCurve(*asKindOf<GCurve>(node), node->getTag(), nullptr);
    });
    map.set(GNodeType::Face, [](GVisitor& self, const GNode* node) -> int {
        const Face* face = asKindOf<Face>(node);
        return face ? static_cast<Self&>(self).addFace(*face) : refuse("unsupported face %d", node->getTag());
    });
    map.set(GNodeType::GFilter, [](GVisitor& visitor, const GNode* node) -> int {
        auto& self = static_cast<Self&>(visitor);
        const GFilter& filter = *asKindOf<GFilter>(node);
        // Set before the content is visited, because the curves below take these flags into their
        // keys.
        self.m_filterConditions = FamSymStretchDescriptor::getFilterConditionFlags(filter);
        self.descriptor().addFilterConditionOffsets(self.line(), filter);
        return self.addGroup(filter);
    });
    map.set(GNodeType::GGroup,
            [](GVisitor& self, const GNode* node) -> int { return static_cast<Self&>(self).addGroup(*node); });
    map.set(GNodeType::GCurveDisplayOffset,
            [](GVisitor& self, const GNode* node) -> int { return node->traverseSubnodes(self); });
    map.set(GNodeType::GInstance,
            [](GVisitor&, const GNode* node) -> int { return refuseKind("GInstances not supported", *node); });
    map.set(GNodeType::GImposter,
            [](GVisitor&, const GNode* node) -> int { return refuseKind("GImposters not supported", *node); });
    // Texts and other nodes that can't be stretched.
    map.set(GNodeType::Kind27, [](GVisitor&, const GNode* node) -> int {
        A_WARN("FamSymStretching: unsupported GNode");
        return refuseKind("unsupported GNode %d", *node);
    });
});

Err StretchDescriptorGNodeAdder::exec(const GNode* node) {
    if (!node)
        return A_WARNED(Err_Failure, "bad call to StretchDescriptorGNodeAdder::exec");
    return visitNested(node) ? Err_Failure : Err_Success;
}

// The filter conditions that a handler sets on the nested visitor end with it, so they don't reach
// the siblings of the node.
int StretchDescriptorGNodeAdder::visitNested(const GNode* node) {
    StretchDescriptorGNodeAdder nested(*this, node);
    return kActions.run(nested, node);
}

int StretchDescriptorGNodeAdder::visitNode(const GNode* node) { return kActions.run(*this, node); }

Err StretchDescriptorGNodeAdder::addGroup(const GNode& group) {
    // While a reference group is visited, its untagged curves are recorded under the tag of the
    // group.
    const bool isReference = m_context->m_refFaceTags && m_context->m_refFaceTags->contains(group.getTag());
    if (isReference)
        m_context->m_refGroupTag = group.getTag();
    const Err result = group.traverseSubnodes(*this) ? Err_Failure : Err_Success;
    // Reset after a failure too, so that later curves aren't attributed to this group.
    if (isReference) {
        m_context->m_refGroupTag = -1;
        m_context->m_refGroupCount = 0;
    }
    return result;
}

// ---- Surfaces ------------------------------------------------------------------------------------------------------

int StretchDescriptorGNodeAdder::getRefGNodeEndIdx(const GLine& line, const GNode& node) {
    const Face* face = asKindOf<Face>(&node);
    const Plane* plane = face ? asKindOf<Plane>(face->getSurface()) : nullptr;
    // No end is imposed here, so the result is the index of the nearer end.
    if (plane && vecsAreParallel(plane->getNorm(), line.getDirection()))
        return StretchOffset::measure(line, plane->getOrigin()).m_endIdx;
    A_WARN(plane ? "pRefGNode not perpendicular to stretch line" : "strange pRefGNode");
    return StretchOffset::Unset;
}

// Judges the face by its normal. For a line along (1,0,0), the normal (0,0,1) means Parallel,
// (1,0,0) means Square and (1,1,0) means Oblique.
StretchDescriptorGNodeAdder::Standing StretchDescriptorGNodeAdder::getStanding(const Plane& plane) const {
    if (vecsAreOrthogonalExact(plane.getNorm(), line().getDirection()))
        return Parallel;
    return vecsAreParallelExact(plane.getNorm(), line().getDirection()) ? Square : Oblique;
}

// For a plane, the perpendicular distance from the line, because the origin of the plane is arbitrary.
Err StretchDescriptorGNodeAdder::getOffsetAcross(const Surface& surface, XYZ* offset) const {
    // The vector leads from the line to the plane. With the line starting at the origin and the
    // plane z = 3 with normal (0,0,1), the signed distance is -3 and the offset (0,0,3). A flipped
    // normal gives the same result, because both signs change.
    if (const Plane* plane = asKindOf<Plane>(&surface)) {
        *offset = -plane->signedDistance(line().getEnd(0)) * plane->getNorm();
        return Err_Success;
    }
    // Other surfaces are represented by the center of their envelope, of which only the part
    // perpendicular to the line is kept.
    XYZ point;
    if (surface.evaluateAtCenterOfEnvelope(&point))
        return A_WARNED(Err_Failure, "Can't evaluate surface");
    return vecDecompose(point - line().getEnd(0), line().getDirection(), nullptr, offset);
}

Err StretchDescriptorGNodeAdder::addFace(const Face& face) {
    const int tag = face.getTag();
    const Plane* plane = asKindOf<Plane>(face.getSurface());
    if (!plane)
        return refuse("unsupported face %d", tag);
    const Standing standing = getStanding(*plane);
    if (standing == Oblique)
        return refuse("can't classify face %d", tag);
    // All points of a square face have the same position along the line, so the origin will do and
    // no offset across is needed.
    if (standing == Square)
        return descriptor().addOffsetAlong({tag, StretchRefKey::Whole}, measure(plane->getOrigin()))
                   ? refuse("can't add offset for face %d", tag)
                   : Err_Success;
    XYZ across;
    // Can't fail for a plane.
    getOffsetAcross(*plane, &across);
    if (descriptor().addOffsetAcross({tag, StretchRefKey::Whole}, across))
        return refuse("can't add offset for face %d", tag);
    // Without an envelope, the extent along the line is unknown and the offset across is all that
    // is recorded.
    Envelope envelope;
    if (plane->getEnvelope(&envelope))
        return Err_Success;
    for (int corner : {0, 1})
        if (descriptor().addOffsetAlong({tag, corner}, measure(plane->toPoint(envelope[corner]))))
            return refuse("can't add offset for face %d", tag);
    return Err_Success;
}

// ---- Curves --------------------------------------------------------------------------------------------------------

Err StretchDescriptorGNodeAdder::addCurve(const GCurve& curve, int tag, EndSlots* ends) {
    // The dimension of the smallest point, line, plane or space that contains the curve; `first`
    // and `second` are its directions.
    int dimension = 0;
    XYZ point, first, second;
    if (curve.findAffineSpan(&dimension, &point, &first, &second))
        return A_WARNED(Err_Failure, "Bad GCurve");
    StretchRefKey key(tag, StretchRefKey::Whole, m_filterConditions);
    // For example, two untagged curves in reference group 12 get the tag 12 with the indices 1 and
    // 2, which keeps their keys distinct.
    if (tag < 0 && m_context->m_refGroupTag >= 0) {
        key.m_tag = m_context->m_refGroupTag;
        key.m_refIdx = ++m_context->m_refGroupCount;
    }
    const XYZ& along = line().getDirection();
    // True if the whole curve lies at one position along the line, such as a point, a
    // perpendicular segment or an arc in a perpendicular plane. One offset is then enough.
    const bool isInSection = dimension == 0 || (dimension <= 2 && vecsAreOrthogonalExact(first, along) &&
                                                (dimension == 1 || vecsAreOrthogonalExact(second, along)));
    // Returns true on success, unlike the functions it calls. The end is checked first, so that a
    // conflicting offset isn't recorded.
    const auto add = [&](StretchRefKey::RefType type, const XYZ& at) {
        const StretchOffset offset = measure(at);
        return !takeEnd(offset, ends) && !descriptor().addOffsetAlong(key.with(type), offset);
    };
    if (isInSection)
        return add(StretchRefKey::Whole, point) ? Err_Success : refuse("can't add offset for curve %d", tag);
    // What remains must be a straight piece along the line, which can be stretched by moving its
    // ends. An arc in a plane that contains the line is refused, for example.
    if (dimension != 1 || !vecsAreParallelExact(first, along))
        return refuse(dimension > 2 ? "unsupported 3D curve %d" : "unsupported curve %d", tag);
    XYZ across;
    // Any point of the curve gives the same result, because the curve is parallel to the line.
    vecDecompose(point - line().getEnd(0), along, nullptr, &across);
    // In sections, each curve has two nodes, one for each side it is visible from.
    const bool isAdded = add(StretchRefKey::StartPoint, curve.getEnd(0)) &&
                         !descriptor().addOffsetAcross(key, across, m_context->m_isRepresentation) &&
                         add(StretchRefKey::EndPoint, curve.getEnd(1));
    return isAdded ? Err_Success : refuse("can't add offset for curve %d", tag);
}

// ---- Solids --------------------------------------------------------------------------------------------------------

Err StretchDescriptorGNodeAdder::takeEnd(const StretchOffset& offset, EndSlots* ends) {
    if (!ends)
        return Err_Success;
    // Keeps one offset for each end of the line. A second face at the same offset from end 0 is
    // accepted, but one at 0 and another at 5 from that end are refused, since it would be unclear
    // which is the end section.
    for (const StretchOffset& known : ends->m_offsets)
        if (known.m_endIdx == offset.m_endIdx)
            return known.isEqual(offset) ? Err_Success : refuse("multiple end offsets in geometry");
    ends->m_offsets.push_back(offset);
    return Err_Success;
}

Err StretchDescriptorGNodeAdder::addSolid(const GNode& node) {
    const Geometry* solid = asKindOf<Geometry>(&node);
    if (!solid)
        return refuse("unsupported GNode %d", node.getTag());
    EndSlots ends;
    for (int i = 0; i < solid->getNumFaces(); ++i)
        if (Err err = addSolidFace(*solid->getFace(i), &ends))
            return err;
    const int numEnds = ends.m_offsets.size();
    // Zero means that nothing in the solid fixed an end. With one, the opposite section is
    // missing.
    return numEnds == 0 || numEnds == 2 ? Err_Success : refuse("multiple or undefined end offsets in geometry");
}

Err StretchDescriptorGNodeAdder::addSolidFace(const Face& face, EndSlots* ends) {
    const int tag = face.getTag();
    const StretchRefKey key(tag, StretchRefKey::Whole);
    // A face that doesn't run along the line has to be an end section, so it must be planar and
    // exactly perpendicular.
    if (!face.isParallelToVec(line().getDirection())) {
        const Plane* plane = asKindOf<Plane>(face.getSurface());
        if (!plane || getStanding(*plane) != Square)
            return refuse(plane ? "can't classify surface %d" : "unsupported surface %d", tag);
        const StretchOffset offset = measure(plane->getOrigin());
        if (Err err = takeEnd(offset, ends))
            return err;
        return descriptor().addOffsetAlong(key, offset) ? refuse("can't add offset for surface %d", tag) : Err_Success;
    }
    XYZ across;
    // Faces along the line may be curved, for instance the side of a cylinder.
    if (getOffsetAcross(*face.getSurface(), &across))
        return refuse("bad parallel surface %d", tag);
    if (descriptor().addOffsetAcross(key, across))
        return refuse("can't add offset for surface %d", tag);
    // Edges only matter on faces that serve as references; for others, the offset across is
    // enough.
    if (!face.hasFlag(NodeFlag::ReferenceFace))
        return Err_Success;
    Arr<Edge*> edges;
    face.getEdges(&edges);
    for (const Edge* edge : edges) {
        const Owner<GCurve> curve = edge->convertToCrv();
        if (!curve)
            return refuse("can't convert edge %d to curve", edge->getTag());
        // An untagged edge is recorded under the tag of its face. The slots are passed on, so the
        // ends of the edges must match the end sections of the solid as well.
        if (Err err = addCurve(*curve, edge->getTag() >= 0 ? edge->getTag() : tag, ends))
            return err;
    }
    return Err_Success;
}
