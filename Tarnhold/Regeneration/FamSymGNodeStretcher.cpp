// Copies a tree of graphics node by node while fitting it to a line of another length. stretch()
// picks the rule for a node's kind, and groups call it again for their children. A solid, curve or
// face looks up its tag in the prototype's descriptor: a curve or face at one end of the line is
// moved by getDisplacement(), and a piece between two ends is bent from the old guideline to the
// new one. Null from a child passes up and gives up the whole tree. The reference group and the
// filter offset are kept in members, so the order of visits matters.
#define A_SOURCE "Elem\\FamSymGNodeStretcher"
#include "Regeneration/FamSymGNodeStretcher.h"

#include "Formex/Geometry.h"
#include "Formex/GeometryBender.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/AngleTolerance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Pictal/GCurveDisplayOffset.h"
#include "Pictal/GFilter.h"
#include "Pictal/GRep.h"

namespace {

// The two ends of a piece that runs along the line.
bool findEnds(const FamSymStretchDescriptor& descriptor, const StretchRefKey& key, StretchOffset* start,
              StretchOffset* end) {
    // Both points must be found and have an offset along the line. After false, start may already
    // have been overwritten, so callers don't go on with it.
    bool isAlong = false;
    return descriptor.getOffset(key.with(StretchRefKey::StartPoint), &isAlong, start) && isAlong &&
           descriptor.getOffset(key.with(StretchRefKey::EndPoint), &isAlong, end) && isAlong;
}

// Tells why a piece is refused, but just in verbose mode, as a line that is too short for its
// offsets is an ordinary outcome.
void comment(const char* text) {
    if (DebugModes::FamSymStretchingVerbose)
        FYI::fyiComment(AString("FamSymStretching: ") + text);
}
}  // namespace

// Starts outside any filter, hence the 0. The filter offset isn't reset here: it runs on from one
// tree to the next.
Owner<GNode> FamSymGNodeStretcher::stretchNode(const GNode& source) { return stretch(source, 0); }

Owner<GNode> FamSymGNodeStretcher::stretch(const GNode& source, int filterConditions) {
    if (const auto* group = asKindOf<GGroup>(&source))
        return stretchGroup(*group, filterConditions);
    if (const auto* solid = asKindOf<Geometry>(&source))
        return stretchSolid(*solid);
    if (const auto* face = asKindOf<Face>(&source))
        return stretchFace(*face);
    if (const auto* curve = asKindOf<GCurve>(&source))
        return stretchCurve(*curve, filterConditions);
    if (const auto* shown = asKindOf<GCurveDisplayOffset>(&source); shown && shown->getCurve()) {
        Owner<GNode> curve = stretchCurve(*shown->getCurve(), filterConditions);
        if (!curve)
            return nullptr;
        Owner<GCurveDisplayOffset> copy = shown->copy();
        // The cast holds because each non-null result of stretchCurve() is a GCurve. Ownership
        // goes from the node to the copied wrapper.
        copy->setCurve(Owner<GCurve>(static_cast<GCurve*>(curve.release())));
        return copy;
    }
    // A kind of node without a rule fails the whole tree instead of being silently left out.
    return nullptr;
}

// ---- Groups --------------------------------------------------------------------------------------------------------

Owner<GNode> FamSymGNodeStretcher::stretchGroup(const GGroup& source, int filterConditions) {
    Owner<GGroup> group;
    if (const auto* filter = asKindOf<GFilter>(&source)) {
        Owner<GFilter> copy(new GFilter);
        copy->assignGConditions(*filter);
        // A nonzero result is a failure. The offset is passed by address and kept between calls,
        // so that each filter continues where the one before it stopped.
        if (m_context.m_descriptor.updateFilterConditions(m_context.m_line, copy.get(), &m_nextFilterOffset))
            return nullptr;
        // Taken from the source filter, not from the updated copy, because the curves below are
        // looked up in the prototype's descriptor. The flags of an inner filter replace those of
        // an outer one.
        filterConditions = FamSymStretchDescriptor::getFilterConditionFlags(*filter);
        group = std::move(copy);
    } else if (const auto* grep = asKindOf<GRep>(&source)) {
        group = grep->copy();
    } else {
        group.reset(new GGroup);
    }
    group->assignGInfo(source);

    // Curves without a tag of their own can't be looked up, so inside a reference face's group
    // they borrow its tag and are told apart by a running count. Both are reset after the group,
    // so that the next one counts from 1 again.
    const bool isReference = m_context.m_refFaceTags->contains(source.getTag());
    if (isReference)
        m_refGroupTag = source.getTag();
    for (int i = 0; i < source.numSubNodes(); ++i) {
        // Nodes of this kind are left out of the copy, and unlike a null result they don't fail
        // the group.
        if (source.getSubNode(i)->getNodeType() == GNodeType::Kind8)
            continue;
        Owner<GNode> node = stretch(*source.getSubNode(i), filterConditions);
        if (!node)
            return nullptr;
        group->attachSubNode(std::move(node));
    }
    if (isReference) {
        m_refGroupTag = -1;
        m_refGroupCount = 0;
    }
    return group;
}

// ---- Between two ends ----------------------------------------------------------------------------------------------

XYZ FamSymGNodeStretcher::getDisplacement(int endIdx) const {
    // The same end is evaluated on both lines and the old point subtracted from the new. An end
    // that the lines share gives a zero vector.
    StretchOffset end;
    end.m_endIdx = endIdx;
    return end.getPoint(m_context.m_line) - end.getPoint(m_context.m_prototypeLine);
}

// The offsets keep their distance from their ends while the line between them changes. Take
// offsets of 3 inward from both ends: on a line of 10 the guideline runs from 3 to 7, on one of 6
// it shrinks to a point, and on one of 5 it would run backwards from 3 to 2. The last two are
// refused with null.
Owner<GeometryBender> FamSymGNodeStretcher::getStretchingBender(const StretchOffset& first,
                                                                const StretchOffset& second) const {
    const GLine source(first.getPoint(m_context.m_prototypeLine), second.getPoint(m_context.m_prototypeLine));
    const GLine target(first.getPoint(m_context.m_line), second.getPoint(m_context.m_line));
    const double eps = m_context.m_eps.getVertexEps();
    if (source.isTooShort(eps) || target.isTooShort(eps)) {
        comment("degenerate guideline");
        return nullptr;
    }
    if (vecsAreParallel(source.getDirection(), target.getDirection()) != 1) {
        comment("offsetting ends flips the line");
        return nullptr;
    }
    Owner<GeometryBender> bender(new GeometryBender(source, target, Trf(), m_context.m_eps));
    if (!bender->isValid())
        return A_WARNED(nullptr, "failed to create bender");
    return bender;
}

// ---- Solids, curves and faces --------------------------------------------------------------------------------------

Owner<GNode> FamSymGNodeStretcher::stretchSolid(const Geometry& source) const {
    // Without faces there are no tags to look up, so the geometry is copied as it is.
    if (!source.hasFaces())
        return Owner<Geometry>(new Geometry(source));
    Arr<StretchOffset> ends;  // one for each end face
    for (int i = 0; i < source.getNumFaces() && ends.size() < 2; ++i) {
        StretchOffset end;
        bool isAlong = false;
        // Faces that run along the line give no offset of their own, and a face with the same
        // offset as the first adds nothing. The search stops at two different offsets, which
        // become the ends of the guideline.
        if (m_context.m_descriptor.getOffset({source.getFace(i)->getTag(), StretchRefKey::Whole}, &isAlong, &end) &&
            isAlong && (ends.empty() || !ends[0].isEqual(end)))
            ends.push_back(end);
    }
    if (ends.size() < 2) {
        comment("not enough offsets for a geometry");
        return nullptr;
    }
    const Owner<GeometryBender> bender = getStretchingBender(ends[0], ends[1]);
    if (!bender)
        return nullptr;
    Owner<Geometry> solid;
    if (bender->bendGeometry(source, &solid))
        return A_WARNED(nullptr, "can't bend geometry");
    // The bent solid still has the prototype's ids, and the stretched type's generator knows them
    // all.
    solid->setGenerator(m_context.m_generator);
    hideEdgesBetweenTangentFaces(solid.get(), kTenthOfDegree);
    return solid;
}

Owner<GNode> FamSymGNodeStretcher::stretchCurve(const GCurve& source, int filterConditions) {
    StretchRefKey key(source.getTag(), StretchRefKey::Whole, filterConditions);
    // The count is raised before use, so the first curve without a tag in a reference group gets
    // index 1, the next 2. They must be met in the order in which the descriptor numbered them.
    if (key.m_tag < 0 && m_refGroupTag >= 0) {
        key.m_tag = m_refGroupTag;
        key.m_refIdx = ++m_refGroupCount;
    }
    StretchOffset start, end;
    bool isAlong = false;
    if (!m_context.m_descriptor.getOffset(key, &isAlong, &start))
        return A_WARNED(nullptr, "Face not found");
    Owner<GCurve> curve;
    // The curve as a whole belongs to one end, so it keeps its shape and just follows that end.
    // Otherwise its start and end points are looked up separately and it is bent between them.
    if (isAlong) {
        curve = source.copy();
        curve->move(getDisplacement(start.m_endIdx));
        return curve;
    }
    if (!findEnds(m_context.m_descriptor, key, &start, &end))
        return A_WARNED(nullptr, "missing GCurve offsets");
    const Owner<GeometryBender> bender = getStretchingBender(start, end);
    if (!bender)
        return nullptr;
    if (bender->bendCurve(source, &curve))
        return A_WARNED(nullptr, "can't bend curve");
    return curve;
}

// Reference planes that aren't used by others may differ between types, and aren't part of the descriptor.
Owner<GNode> FamSymGNodeStretcher::stretchFace(const Face& source) const {
    const StretchRefKey key(source.getTag(), StretchRefKey::Whole);
    Owner<Face> face = source.copy();
    StretchOffset start, end;
    bool isAlong = false;
    FamSymStretchDescriptor ownDescriptor;
    const bool isKnown = m_context.m_descriptor.getOffset(key, &isAlong, &start);
    // A face that the prototype's descriptor doesn't know is described on its own, against the
    // prototype's line. If that gives nothing either, the copy is returned unchanged, not null, so
    // that it doesn't fail the tree.
    if (!isKnown && (ownDescriptor.addGNodes(m_context.m_prototypeLine, &source, false) ||
                     !ownDescriptor.getOffset(key, &isAlong, &start)))
        return face;
    const FamSymStretchDescriptor& descriptor = isKnown ? m_context.m_descriptor : ownDescriptor;
    if (isAlong) {
        if (!face->transformIsolatedFace(Trf::translation(getDisplacement(start.m_endIdx))))
            return face;
        A_WARN("cannot transform a face");
        return nullptr;
    }
    // Without two different ends there is nothing to stretch between, and the face stays where it
    // is.
    if (!findEnds(descriptor, key, &start, &end) || start.isEqual(end))
        return face;
    const Owner<GeometryBender> bender = getStretchingBender(start, end);
    if (!bender)
        return nullptr;
    if (face->getNumLoops())
        return bender->bendFace(face.get()) ? nullptr : std::move(face);
    // A face without loops has no edges to bend, so its extent is refitted instead: the four
    // corners of the old envelope are mapped by the bender, projected onto the copied surface, and
    // the envelope is updated for each of them.
    Owner<Surface> surface = source.getSurface()->copy(false);  // a plane parallel to the line keeps its position
    for (int corner = 0; corner < 4; ++corner) {
        XYZ point = source.getSurface()->getPoint(source.getSurface()->getEnvelope().getCorner(corner));
        UV uv;
        if (bender->mapPoint(point, &point) || surface->projectPntToSurf(point, &uv))
            return nullptr;
        surface->updateEnvelopeForPnt(uv);
    }
    face->replaceSurface(SharedConst<Surface>(surface.release()));
    return face;
}
