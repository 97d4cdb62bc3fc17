// Merges and splits faces.
#include "Formex/BadInput.h"
#include "Formex/CurveTools.h"
#include "Formex/Edge.h"
#include "Formex/EdgeNames.h"
#include "Formex/FaceBooleans.h"
#include "Formex/FaceTools.h"
#include "Formex/FaceUV.h"
#include "Formex/GeomEdit.h"
#include "Formex/Plane.h"
#include "Ostrel/VecOps.h"

#include <algorithm>

namespace {
// The loops of one region of a face.
Arr<EdgeLoop> loopsOf(const Face& face, const std::vector<int>& regions, int region) {
    // The loops keep their order. splitDisjointContoursIntoSeparateFaces() relies on this to pair
    // the edges of two faces.
    Arr<EdgeLoop> loops;
    for (int i = 0; i < face.getNumLoops(); ++i)
        if (regions[i] == region)
            loops.push_back(*face.getLoop(i));
    return loops;
}
int countRegions(const std::vector<int>& regions) {
    // Regions are numbered from 0 without gaps, so {0, 1, 0} gives 2.
    return regions.empty() ? 0 : 1 + *std::max_element(regions.begin(), regions.end());
}
void inherit(Face* piece, const Face& face) {
    piece->assignGInfo(face);
    piece->setRenderStyleId(face.getRenderStyleId());
    // A tag of -1 marks a face without a name.
    piece->setTag(-1);
}
}  // namespace

// ---- Merging ------------------------------------------------------------------------------------------------------

Err mergeFaces(Face* first, const Face& other) {
    if (!first || first == &other)
        return badInput("mergeFaces");
    if (first->getGeometry())
        return Err_InvalidInput;
    bool sameSense = false;
    // The normals must agree too, because replaceByBoolean() extrudes both faces along the normal
    // of the first.
    if (!first->isPlanar() || !facesAreCoincident(*first, other, &sameSense) || !sameSense)
        return Err_InvalidInput;
    return replaceByBoolean(first, other, BooleanOperation::Union);
}

// ---- Splitting ----------------------------------------------------------------------------------------------------

Err splitFacesWithMultipleOuterLoops(Geometry* geometry) {
    if (!geometry)
        return badInput("splitFacesWithMultipleOuterLoops");
    GeomEdit edit(*geometry);
    // Fixed before pieces are added, as these have just one region and need no further split.
    const int count = geometry->getNumFaces();
    for (int i = 0; i < count; ++i) {
        Face* face = geometry->getFace(i);
        const std::vector<int> regions = regionsOfLoops(*face);
        // The parts are copied out first, since the steps below replace the loops to which the
        // region numbers refer.
        std::vector<Arr<EdgeLoop>> parts;
        for (int region = 0; region < countRegions(regions); ++region)
            parts.push_back(loopsOf(*face, regions, region));
        if (parts.size() < 2)
            continue;
        // The first region stays in the existing face, which thus keeps its identity.
        GeomEdit::setLoops(face, std::move(parts[0]));
        GeomEdit::updateEnvelope(face);
        for (std::size_t part = 1; part < parts.size(); ++part) {
            Face* piece = edit.addFace(face->getSharedSurface(), face->isReversed());
            inherit(piece, *face);
            // The name of a piece derives from the old tag and the part number, which starts at 1
            // for the first new face. An unnamed face offers nothing to derive it from.
            if (geometry->getGenerator() && face->getTag() != -1)
                geometry->getGenerator()->updateForFace(
                    piece, FaceHist(FaceHistoryKind::SplitFace, face->getTag(), int(part)));
            GeomEdit::setLoops(piece, std::move(parts[part]));
            GeomEdit::updateEnvelope(piece);
        }
    }
    // Runs once, after the loops have reached their final faces.
    finishAndNameEdges(*geometry);
    return Err_Success;
}

Err splitDisjointContoursIntoSeparateFaces(const Face& face, Geometry*, bool* wasSplit, OwnerArr<Face>* pieces) {
    if (!pieces)
        return badInput("splitDisjointContoursIntoSeparateFaces");
    const std::vector<int> regions = regionsOfLoops(face);
    const int count = countRegions(regions);
    if (wasSplit)
        *wasSplit = count > 1;
    for (int region = 0; count > 1 && region < count; ++region) {
        // The copy has its loops in the same order, so the region numbers fit it too.
        Owner<Face> piece = face.standAloneCopy();
        GeomEdit::setLoops(piece.get(), loopsOf(*piece, regions, region));
        GeomEdit::updateEnvelope(piece.get());
        piece = piece->standAloneCopy();  // without the edges of other pieces
        piece->setTag(face.getTag());
        const Arr<EdgeLoop> loops = loopsOf(face, regions, region);
        for (int i = 0; i < loops.size(); ++i)
            for (int k = 0; k < loops[i].getNumEdges(); ++k) {
                Edge* edge = piece->getLoop(i)->getEdge(k);
                // The side of the copied edge that the piece does not use gets the neighbour of
                // the matching edge in the given face.
                edge->setFace(1 - edge->getSide(piece.get()), loops[i].getEdge(k)->getOtherFace(&face));
            }
        pieces->append(std::move(piece));
    }
    return Err_Success;
}

Err removeLoopFromFace(Face* face, int index) {
    if (!face || index < 0 || index >= face->getNumLoops())
        return badInput("removeLoopFromFace");
    Arr<EdgeLoop> kept;
    for (int i = 0; i < face->getNumLoops(); ++i)
        if (i != index)
            kept.push_back(*face->getLoop(i));
    GeomEdit::setLoops(face, std::move(kept));
    GeomEdit::updateEnvelope(face);
    if (face->getGeometry())
        GeomEdit(*face->getGeometry()).finish();
    else
        GeomEdit::storeLoops(face);
    return Err_Success;
}

Err removeLoopFromFace(const EdgeLoop* loop) {
    Face* face = loop ? loop->getFace() : nullptr;
    // The index comes from pointer arithmetic, so the loop must be the element stored in the face,
    // not a copy of it.
    return face ? removeLoopFromFace(face, int(loop - face->getFirstLoop())) : badInput("removeLoopFromFace");
}

// ---- Bands along the sides ----------------------------------------------------------------------------------------

Err OffsetBoundaryBySideFaceHelper::setFaceOffset(const Face* sideFace, double width) {
    if (!sideFace || !isFinite(width))
        return badInput("setFaceOffset");
    if (width < 0)
        return Err_InvalidInput;
    // A later width for the same face replaces the earlier one. With 0 the side stays in place.
    m_widths[sideFace] = width;
    return Err_Success;
}

// Offsets each side separately, then extends or trims adjacent sides to their intersection.
Owner<Face> OffsetBoundaryBySideFaceHelper::makeCore() const {
    if (!m_face->isPlanar())
        return nullptr;
    const XYZ normal = m_face->getNormal(XYZ());
    OwnerArr<CurveLoop> loops;
    for (int i = 0; i < m_face->getNumLoops(); ++i) {
        const EdgeLoop& loop = *m_face->getLoop(i);
        OwnerArr<GCurve> sides;
        for (const EdgeUse& use : loop.getUses()) {
            // Leads from the copied edge to its side face, and from there to the width. A side
            // without a width is kept as it is.
            const Face* const* beyond = kvo::find(m_sideFaces, use.edge);
            const double* width = beyond && *beyond ? kvo::find(m_widths, *beyond) : nullptr;
            Owner<GCurve> side = use.edge->convertToCrv(m_face.get());
            if (width && *width > 0)
                side = side->offset(-*width, normal);  // the face is on its left
            if (!side)
                return nullptr;
            sides.append(std::move(side));
        }
        const int count = sides.size();
        // A single closed curve has no corner to adjust.
        for (int k = 0; count > 1 && k < count; ++k) {
            GCurve &side = *sides[k], &next = *sides[(k + 1) % count];
            double end = 0, start = 0;
            XYZ corner = loop.getUses()[k].end();
            if (vecAlmostEqual(side.getEnd(1), next.getEnd(0), kVecTolerance))
                continue;
            // Finds the parameters of the new corner on both curves, searching near the old one.
            // The first ends this side, the second starts the next.
            if (!intersectCurvesNearPnt(side, next, corner, false, false, nullptr, &end, &start))
                return nullptr;
            side.setEndParam(1, end);
            next.setEndParam(0, start);
        }
        loops.append(new CurveLoop);
        // If both neighbours of a side 10 long move in by 6, it would have to run from 6 to 4. Its
        // range is then negative.
        for (int k = 0; k < count; ++k) {
            if (!(sides[k]->getEndParam(1) - sides[k]->getEndParam(0) > 1e-6))
                return nullptr;  // a side has disappeared
            sides[k]->setTag(loop.getUses()[k].edge->getTag());
            loops[i]->append(sides.release(k));
        }
        // Seen along the normal, outer loops have a positive area and holes a negative one. A loop
        // that its offsets have turned inside out changes sign.
        if ((loops[i]->getSignedArea(normal) > 0) != loop.isOuter())
            return nullptr;
    }
    const auto& plane = static_cast<const Plane&>(*m_face->getSurface());
    Geometry scratch;
    // The plane gets the normal of the face, which differs from that of its surface if the face is
    // reversed.
    Face* made = scratch.addFace(Plane(plane.getX(), plane.getY(), normal, plane.getOrigin()), loops);
    // If no side was offset, the area is not smaller, and this counts as no core too.
    if (!made || !(made->getArea() < m_face->getArea()))
        return nullptr;
    Owner<Face> core = made->standAloneCopy();
    inherit(core.get(), *m_face);
    return core;
}

Err splitFaceByOffsettingSideFaces(Owner<Face>* face, const OffsetBoundaryBySideFaceHelper& offsetter,
                                   Owner<Face>* band) {
    if (!face || !*face || !band)
        return badInput("splitFaceByOffsettingSideFaces");
    // The core is made from the helper's own copy, not from the remaining face, so the widths
    // count from the outermost boundary. For bands of 20 and 30, set 20 before the first cut and
    // 50 before the second.
    Owner<Face> core = offsetter.makeCore();
    if (!core)
        return Err_Failure;
    // The difference is made on a copy, and both results are assigned only at the end, so an error
    // leaves the caller's faces alone.
    Owner<Face> rest = (*face)->standAloneCopy();
    if (Err err = replaceByBoolean(rest.get(), *core, BooleanOperation::Difference))
        return err;
    *band = std::move(rest);
    *face = std::move(core);
    return Err_Success;
}
