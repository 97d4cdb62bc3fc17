// Builds the solid that trims a border panel to the face under its divided surface. CutterMaker
// reads the tile's corners, lays a plane below panel and tile, intersects a copy of the face with
// a box standing on that plane, projects the remaining outline onto the plane and thickens it.
// Finally it may push out the sides that stem from the face's own border. Each step leaves its
// results in members that later steps read, so their order is fixed. getPanelGeometries collects
// the solids to be cut, and reportTrimmingProblem takes the messages.
#define A_SOURCE "Elem\\CutBorderTileGStep"
#include "Adaptive/CutBorderTileCutter.h"

#include "Adaptive/TilePatternTileFamRef.h"
#include "Formex/CurveTools.h"
#include "Formex/FaceTools.h"
#include "Formex/Geometry.h"
#include "Formex/GeometryOwner.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Journal.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/GOutliner.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "Types/FamilySymbol.h"
#include "Volumo/DividedSurface.h"
#include "Wallix/CleanPairGStep.h"

#include <algorithm>
#include <vector>

namespace {

DebugModes::DebugMode s_keepBorder(
    "DoNotOffsetBorderFacesOfCutter", 5,
    "Suppresses offsetting of border faces of the cutter used to trim panels on a divided surface to the host face's "
    "boundary. Such trimming is done in order to avoid inaccuracies that lead to Boolean failures. Note that the debug "
    "mode OffsetBorderFacesOfCutterForOldModels takes precedence over this debug mode.");
DebugModes::DebugMode s_moveOldBorder(
    "OffsetBorderFacesOfCutterForOldModels", 5,
    "Enables offsetting of border faces of the cutter used to trim panels on a divided surface to the host face's "
    "boundary, even if the model is old. Such trimming is done in order to avoid inaccuracies that lead to Boolean "
    "failures. This debug mode takes precedence over DoNotOffsetBorderFacesOfCutter.");
// Without this mode, problems not flagged as warnings go to the journal only.
DebugModes::DebugMode s_warnOfAll("FormElemDbgWarnOnPanelTrimmingProblems", 5,
                                  "Will DBG_WARN for all messages created by CutBorderTileGStep");
// Alternative ways to build the cutter, to try when a panel can't be trimmed.
DebugModes::DebugMode s_tessellate("FormElemTesselatePartialPanelCutter", 5,
                                   "Replaces curves of the cutter by short lines");
DebugModes::DebugMode s_useBestFit("FormElemUseBestFitPlaneForTrimming", 5,
                                   "Places the bottom of the cutter on the plane that fits the tile best");

constexpr double kBorderOffset = 1.0 / 6;  // keeps panel and cutter from sharing faces

// Meant for one call of make: the boundary points and their box are only ever added to, so a
// second call would mix two tiles.
class CutterMaker {
public:
    // The ids of faces and edges made in m_work are recorded in m_workIds, where getBorderFaces
    // later looks up their history.
    CutterMaker(const GeomStep& step, const TessEpsCntrl& eps) : m_step(step), m_work(eps), m_eps(eps) {
        m_work.setGenerator(&m_workIds);
    }

    // A null solid alone means failure; with isTileGone set it means that there is nothing left to
    // trim to.
    BorderTileCutter make(const Outline& panel) {
        BorderTileCutter result;
        const auto* instance = asKindOf<FamilyInstance>(m_step.getElement());
        const auto* ref = instance ? asKindOf<const TilePatternTileInstFamRef>(instance->getFamilyRef(0)) : nullptr;
        const auto* surface =
            ref ? asKindOf<DividedSurface>(m_step.getOtherElement(ref->getDividedSurfaceId())) : nullptr;
        const Face* face = surface ? surface->getFace() : nullptr;
        if (!face) {
            // A missing surface is reported as a warning, a surface without a face just goes to
            // the journal. Either way the tile counts as gone.
            report("Failed to get RefFace for panel trimming", !surface);  // the surface is deleted with its face
            result.isTileGone = true;
            return result;
        }
        // findBoundary has to come first, since findBottom averages the corners and uses their
        // box.
        if (!findBoundary(*instance, *ref, *surface) || !findBottom(*instance, panel)) {
            report("Failed to construct bottom plane for panel cutter", true);
            return result;
        }
        Owner<Face> trimmed = trimToTile(*face, &result.isTileGone);
        if (trimmed)
            result.solid = makeCutter(*trimmed);
        return result;
    }

private:
    void report(const char* text, bool isWarning = false) const { reportTrimmingProblem(m_step, text, isWarning); }
    // Reports and returns the empty value of the caller's type: false, a null owner or an empty
    // array.
    template <class T>
    T fail(const char* text) const {
        report(text);
        return T();
    }

    // ---- The tile
    bool findBoundary(const FamilyInstance& instance, const TilePatternTileInstFamRef& ref,
                      const DividedSurface& surface) {
        // Succeeds only for a partial border tile that is cropped. Just the first loop is read,
        // and from each curve its start point: a closed loop of four curves gives four corners.
        const auto* type = asKindOf<FamilySymbol>(instance.getSymbol());
        const Family* family = type ? type->getSymbolFamily() : nullptr;
        Arr<Arr<int>> loops;
        if (!family)
            A_WARN("Not expected");
        if (!family || !ref.isPartialBorderTileOverhangAndCropped(family, &loops) || loops.empty())
            return false;
        for (int id : loops[0])
            if (const auto* curve = asKindOf<GCurve>(surface.getGeometryFromId(id))) {
                m_boundary.push_back(curve->getEnd(0));
                m_boundaryBox.addPoint(curve->getEnd(0));
            }
        // At least one corner is needed, or findBottom would have no middle to place its frame at.
        return !m_boundary.empty();
    }

    // A plane below panel and tile, 10% larger than the panel.
    bool findBottom(const FamilyInstance& instance, const Outline& panel) {
        Trf frame = instance.getTrf();
        XYZ middle;
        for (const XYZ& point : m_boundary)
            middle += (1.0 / m_boundary.size()) * point;
        // The instance's axes are kept, but the origin moves to the mean of the corners.
        frame.setOrigin(middle);
        if (Plane fitted; s_useBestFit) {
            if (computeBestFitPlane(m_boundary, &fitted, true) != Err_Success)
                return fail<bool>("Failed to find best plane for tile boundary");
            frame = fitted.getFrame();
        }
        // Start values beyond any real height, so that the first corner replaces both.
        double low = 1e30, high = -1e30;
        Envelope extent;
        // Heights cover panel and tile, but the width covers the panel alone: the face beyond the
        // panel has nothing to cut.
        for (const Outline* box : {&panel, static_cast<const Outline*>(&m_boundaryBox)})
            for (int i = 0; i < 8; ++i) {
                const XYZ way = box->getCorner(i) - frame.getOrigin();
                const double height = vecDot(way, frame.getZ());
                low = std::min(low, height);
                high = std::max(high, height);
                if (box == &panel)
                    extent.updateEnvelopeForPnt({vecDot(way, frame.getX()), vecDot(way, frame.getY())});
            }
        if (extent.isEmpty())
            return fail<bool>("Failed to set projected envelope");
        // The fixed 0.1 gives even a flat panel some height. Heights from 0 to 1 become -0.1 to
        // 1.1, the margin is 0.12 and m_height 1.44, so the box reaches from -0.22 to 1.22.
        low -= 0.1;
        high += 0.1;
        const double margin = 0.1 * (high - low);
        m_height = high - low + 2 * margin;
        // Adds 5% at each end: a width of 10 gets 0.5 on both sides and becomes 11.
        const double spareU = 0.05 * (extent.getMax().u - extent.getMin().u);
        const double spareV = 0.05 * (extent.getMax().v - extent.getMin().v);
        m_extent = Envelope({extent.getMin().u - spareU, extent.getMin().v - spareV},
                            {extent.getMax().u + spareU, extent.getMax().v + spareV});
        // The origin moves only along z, so the u and v of m_extent, measured in the old frame,
        // still hold on this plane.
        m_bottom = Plane(frame.getX(), frame.getY(), frame.getZ(), frame.getOrigin() + (low - margin) * frame.getZ());
        return true;
    }

    // ---- The overlap of face and tile
    Owner<Face> trimToTile(const Face& face, bool* isTileGone) {
        // m_work takes over the copy, so the Boolean changes the copy and not the face of the
        // surface.
        const Face* trimmed = m_work.acquireFace(face.standAloneCopy(&m_work));
        Geometry box(m_eps);
        // Box and face draw their ids from the same generator, so ids stay distinct when the
        // Boolean brings them together.
        box.setGenerator(&m_workIds);
        const EdgeHist sides[4] = {{EdgeHistoryKind::EnvelopeEdge, 0},
                                   {EdgeHistoryKind::EnvelopeEdge, 1},
                                   {EdgeHistoryKind::EnvelopeEdge, 2},
                                   {EdgeHistoryKind::EnvelopeEdge, 3}};
        if (!trimmed)
            return fail<Owner<Face>>("Failed to copy Face");
        if (!makeFaceForEnvelope(&box, m_bottom, m_extent, FaceHist(FaceHistoryKind::EnvelopeFace, -1), sides))
            return fail<Owner<Face>>("Failed to make bottom face of box cutter");
        if (extrudeOpenShell(&box, m_bottom.getNorm(), m_height) != Err_Success)
            return fail<Owner<Face>>("Failed to make box cutter");
        if (booleanSolidsCopySecondOperand(&m_work, box, BooleanOperation::Intersection) != Err_Success)
            return fail<Owner<Face>>("Boolean failed to trim refFace");
        // The Boolean may have removed the face, which leaves the pointer dangling. It must not be
        // dereferenced before this test.
        if (!m_work.hasFace(trimmed)) {
            *isTileGone = true;
            return fail<Owner<Face>>("Ref face was trimmed away by bbox");
        }
        // makeCutter gets just a copy of the face and uses this tag as the history of the cutter's
        // bottom.
        m_trimmedTag = trimmed->getTag();
        m_hasNarrowGap = hasPartsTooClose(*trimmed);
        return trimmed->standAloneCopy();
    }

    // Such parts would overlap once their borders are offset.
    bool hasPartsTooClose(const Face& face) {
        OwnerArr<Face> parts;
        std::vector<Outline> boxes;
        if (splitDisjointContoursIntoSeparateFaces(face, &m_work, nullptr, &parts) != Err_Success)
            return fail<bool>("Failed to split trimmed face to components");
        for (const Face* part : parts) {
            Outline box;
            part->addToBBox(&box);
            // Both borders move by 1/6, so parts need a gap of 1/3: 0.3 is too narrow, 0.4 is
            // enough. Boxes can come closer than the parts inside them, but then the borders
            // merely stay where they are.
            for (const Outline& other : boxes)
                if (box.intersects(other, 2 * kBorderOffset))
                    return true;
            boxes.push_back(box);
        }
        return false;
    }

    // ---- The cutter
    void addCurve(CurveLoop* loop, Owner<GCurve> curve) {
        Arr<XYZ> points;
        const int type = curve->curveType();
        // Lines and arcs stay whole even in this mode. A curve that can't be tessellated is used
        // as it is, so the loop gets no gap.
        if (!s_tessellate || type == CurveType::Line || type == CurveType::Arc ||
            tessellateCurve(*curve, TessellationTols(m_eps), &points) != Err_Success) {
            loop->append(std::move(curve));
            return;
        }
        // Four points give three lines, numbered 1 to 3. The number is part of the history, which
        // tells apart the lines made from one curve.
        for (int k = 1; k < points.size(); ++k) {
            Owner<GCurve> line(new GLine(points[k - 1], points[k]));
            m_workIds.updateForCurve(line.get(), CurveHist(CurveHistoryKind::BorderTileCurve, curve->getTag(), k));
            loop->append(std::move(line));
        }
    }

    // An empty result means failure, which has already been reported; one bad edge discards all
    // loops.
    OwnerArr<CurveLoop> getBottomLoops(const Face& face) {
        OwnerArr<CurveLoop> loops;
        for (int i = 0; i < face.getNumLoops(); ++i) {  // a clipped tile can consist of several parts, and have holes
            Owner<CurveLoop> loop(new CurveLoop);
            for (const EdgeUse& use : face.getLoop(i)->getUses()) {
                const Owner<GCurve> curve = use.edge->convertToCrv(&face);
                Owner<GCurve> atBottom = curve ? projectCurveOnToPlane(*curve, m_bottom) : Owner<GCurve>();
                if (!atBottom)
                    return fail<OwnerArr<CurveLoop>>("Failed to convert edge to curve");
                addCurve(loop.get(), std::move(atBottom));
            }
            // Projected curves can run against the loop, so they are turned until each starts
            // where the one before ends.
            if (!loop->flipCurvesToMakeContinuous())
                return fail<OwnerArr<CurveLoop>>("Failed to convert trimmed face EdgeLoop to CurveLoop");
            loops.append(std::move(loop));
        }
        // So far each loop is continuous only in itself. This sets the direction of the outlines
        // and holes with respect to the plane's normal.
        if (checkAndFlipCurveLoops(&loops, m_bottom.getNorm()) != Err_Success)
            return fail<OwnerArr<CurveLoop>>("Failed to convert trimmed face EdgeLoop to CurveLoop");
        return loops;
    }

    Owner<Geometry> makeCutter(const Face& face) {
        const OwnerArr<CurveLoop> loops = getBottomLoops(face);
        if (loops.empty())
            return nullptr;
        const FaceHist history(FaceHistoryKind::FaceOnLoops, m_trimmedTag);
        // The bottom is made in m_work so that m_workIds records which edge of the trimmed face
        // each of its edges comes from.
        const Face* bottom = m_work.addFace(m_bottom, loops, &history);
        if (!bottom)
            return fail<Owner<Geometry>>("Failed to make bottom face of box cutter");
        // The cutter has a generator of its own, so its ids mean nothing in m_workIds.
        // getBorderFaces has to cross from one to the other.
        GeometryOwner cutter(Owner<Geometry>(new Geometry(m_eps)), Owner<GeomGenerator>(new LocalGeomGenerator));
        if (thickenFace(cutter.get(), *bottom, 0, m_height, FaceHistoryKind::CopiedFace, FaceHistoryKind::CapFace) !=
            Err_Success)
            return fail<Owner<Geometry>>("Failed to make box cutter");
        if (!cutter->validate())
            return fail<Owner<Geometry>>("Invalid cutter geometry created.");
        // A narrow gap rules out the offset whatever the modes say. Otherwise a step of version 1
        // gets it unless s_keepBorder is on, and one of version 0 only if s_moveOldBorder is on.
        if (!m_hasNarrowGap && (s_moveOldBorder || (!s_keepBorder && m_step.getVersion() != 0)))
            moveBorder(cutter.get());
        return cutter.release();
    }

    // Sides extruded from edges that belonged to the face before it was trimmed to the tile.
    Err getBorderFaces(const Geometry& cutter, Arr<Face*>* border) const {
        const auto refuse = [](const char* text) {
            A_WARN_SEVERITY(5, text);
            return Err_Failure;
        };
        // Follows each side face back: to its foot edge in the cutter, from there to the edge of
        // the bottom in m_work, and on to the edge of the trimmed face. One unreadable link fails
        // the whole search, so that the border is not moved in part.
        for (int i = 0; i < cutter.getNumFaces(); ++i) {
            Face* face = cutter.getFace(i);
            FaceHist side;
            if (face->getTag() == -1)
                return refuse("Cutter face has an unset id.");
            if (!cutter.getGenerator()->getFaceHistForId(face->getTag(), &side))
                return refuse("Cannot determine history of cutter face.");
            // The bottom and the cap stay in place; only sides can belong to the border.
            if (side.getType() != FaceHistoryKind::SideFace)
                continue;
            EdgeHist foot, outline, edge;
            if (!cutter.getGenerator()->getEdgeHistForId(side[1], &foot) || foot.getType() != EdgeHistoryKind::BaseEdge)
                return refuse("Cannot determine history of edge of copied bottom face.");
            if (!m_workIds.getEdgeHistForId(foot[1], &outline) || outline.getType() != EdgeHistoryKind::EdgeOnCurve)
                return refuse("Cannot determine history of edge of trimmed reference face.");
            // FaceMeeting marks an edge that arose where the box cut the face, and its side stays.
            // An edge with another history, or none in m_workIds, was there before the cut and
            // belongs to the border.
            if (!m_workIds.getEdgeHistForId(outline[1], &edge) || edge.getType() != EdgeHistoryKind::FaceMeeting)
                border->push_back(face);
        }
        return Err_Success;
    }

    // The offset only improves the cutter, so a failure is a warning and the cutter is used all
    // the same.
    void moveBorder(Geometry* cutter) const {
        Arr<Face*> border;
        if (getBorderFaces(*cutter, &border) != Err_Success)
            A_WARN_SEVERITY(5, "getBorderFacesOfCutter failed; proceeding without modifying cutter.");
        else if (!border.empty() && offsetFaces(cutter, border, kBorderOffset) != Err_Success)
            A_WARN_SEVERITY(5, "Cannot offset faces of cutter to avoid inaccuracies; proceeding with existing cutter.");
    }

    const GeomStep& m_step;
    // Declared before m_work, which refers to it, so that it is destroyed after it.
    LocalGeomGenerator m_workIds;
    Geometry m_work;
    const TessEpsCntrl m_eps;
    Arr<XYZ> m_boundary;
    Outline m_boundaryBox;
    Plane m_bottom;
    Envelope m_extent;
    // Height of the box and of the cutter, both of which start at m_bottom.
    double m_height = 0.0;
    int m_trimmedTag = -1;
    bool m_hasNarrowGap = false;
};

}  // namespace

BorderTileCutter makeBorderTileCutter(const GeomStep& step, const Outline& panel, const TessEpsCntrl& eps) {
    return CutterMaker(step, eps).make(panel);
}

// The pointers still belong to the element. The box is extended and not reset, so calls for
// several parts can share one.
Arr<Geometry*> getPanelGeometries(const GeomStep& step, Element* element, Outline* box) {
    Arr<Geometry*> all, result;
    if (CleanPairGStep::getNonConstGeomForCleaning(element, &all) != Err_Success) {
        reportTrimmingProblem(step, "Failed to get geometry from panel");
        return result;
    }
    std::vector<std::pair<int, Geometry*>> sorted;
    for (Geometry* geometry : all) {
        // Tags below 0 are unset and don't count: 7, 3 and -1 give 3. A geometry without any valid
        // tag keeps the maximum and is left out.
        int lowest = std::numeric_limits<int>::max();
        for (int i = 0; i < geometry->getNumFaces(); ++i)
            if (const int tag = geometry->getFace(i)->getTag(); tag >= 0)
                lowest = std::min(lowest, tag);
        if (lowest != std::numeric_limits<int>::max())
            sorted.push_back({lowest, geometry});
    }
    // Sorting by tag makes the order independent of how the element lists its geometry; equal tags
    // keep their listed order.
    std::stable_sort(sorted.begin(), sorted.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (const auto& [lowest, geometry] : sorted) {
        Outline own;
        // A geometry without an outline is dropped from the result too, so the box covers all that
        // is returned.
        if (GOutliner::computeOutline(geometry, &own) != Err_Success)
            continue;
        if (box)
            box->addOutline(own);
        result.push_back(geometry);
    }
    return result;
}

// The step must have an element, since its id goes into the message.
void reportTrimmingProblem(const GeomStep& step, const char* text, bool isWarning) {
    const AString report =
        AString::format("CutBorderTileGStep [Panel %d] - %s", step.getElement()->getId().getInt(), text);
    if (isWarning || s_warnOfAll)
        A_WARN(report);
    else
        FYI::fyiComment(report, false, false, 2);
}
