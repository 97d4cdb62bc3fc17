// Derives from the sample walls of a family the outlines along which the core of a wall turns
// round an opening in plan. Each straight wall with layers is drawn without end caps and cut, the
// caps at its openings are resolved, and the faces of its core are merged into one. Runs of
// untagged edges on that face become lists of corners in m_layerClosures. Edges are told apart by
// their tags alone, so the wall ends must be tagged after the openings are resolved and before the
// outlines are collected.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Regeneration/HostLayerClosures.h"

#include "Family/Family.h"
#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/FaceTools.h"
#include "Formex/Geometry.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Regeneration/FamSymProxy.h"
#include "Regeneration/FamSymRegenServices.h"
#include "Selvo/CutFaceTags.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Views/DBView.h"
#include "Wallix/AuxClosureInfo.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr int kNoTag = -1;
// Differs from kNoTag, so an edge marked with it ends a run of untagged edges in
// addCoreOutlines().
constexpr int kWallEndTag = -0x100000;

// Calls `work` for each sample wall that has layers.
template <class Work>
void forEachLayeredWall(const Family& family, Work work) {
    const ADocument* doc = family.getDocument();
    for (int i = 0; i < family.getNumDummyRefs(); ++i) {
        auto* wall = doc->getElementAs<VWall>(family.getDummyRefId(i));
        if (wall && wall->getCompoundStructure_())
            work(*wall);
    }
}

// ---- The wall as cut in plan ---------------------------------------------------------------------------------------

AuxClosureInfo makeClosureInfo(const FamSymProxy& proxy, const FamSymRegenArgs& args) {
    AuxClosureInfo info;
    info.m_closureByHost = proxy.m_closureByHost;
    info.m_exteriorClosure = proxy.m_exteriorClosure;
    info.m_interiorClosure = proxy.m_interiorClosure;
    for (const Plane* plane : args.m_closurePlanes)
        info.m_planes.append(*plane);
    // With no closure planes in the arguments, one default plane is put in, so the list is never
    // empty on return.
    if (info.m_planes.empty())
        getClosurePlaneOrDefault(nullptr, &info.m_planes.emplace_back());
    return info;
}

// Removes the end caps from all walls of a type for the lifetime of this object.
class UncappedWalls {
public:
    // The type is shared by its walls, so its structure is copied before the caps are removed and
    // put back as a whole by the destructor.
    explicit UncappedWalls(HostObjAttr* type) : m_type(type), m_before(type->getCompoundStructure()) {
        CompoundStructure uncapped = m_before;
        uncapped.setEndCapNone();
        type->setCompoundStructure(uncapped);
    }
    ~UncappedWalls() { m_type->setCompoundStructure(m_before); }
    // A copy would put the old structure back a second time, perhaps over a later change.
    UncappedWalls(const UncappedWalls&) = delete;
    UncappedWalls& operator=(const UncappedWalls&) = delete;

private:
    HostObjAttr* m_type;
    const CompoundStructure m_before;
};

Owner<GRep> drawWall(VWall& wall, const DBView* plan, const AuxClosureInfo& closures) {
    // Must stay alive until the graphics have been generated; the type gets its caps back on
    // return. A wall that isn't visible in the plan gives null, even if graphics were produced.
    const UncappedWalls uncapped(wall.getDocument()->getElementAs<HostObjAttr>(wall.getTypeId()));
    bool isVisible = false;
    Owner<GRep> graphics = wall.generateGRepExt_(plan, &closures, &isVisible);
    return isVisible ? std::move(graphics) : nullptr;
}

// The faces of the cut that belong to layers of the wall's core.
Arr<Face*> getCoreFaces(Geometry& cut, const CompoundStructure& structure) {
    Arr<Face*> faces;
    for (int i = 0; i < cut.getNumFaces(); ++i) {
        const int tag = cut.getFace(i)->getTag();
        // The layer index is looked up in the structure passed in, so this must be the one
        // simplified for the same cut. Faces whose tag isn't that of a cut face get -1 and are
        // left out.
        const int layer = CutFaceTags::contains(tag) ? structure.getLayerIdxFromTag_(tag) : -1;
        if (layer >= 0 && structure.isCoreLayer(layer))
            faces.append(cut.getFace(i));
    }
    return faces;
}

// Works on a copy of the first face, so the cut itself stays as it is. The result is null if there
// are no core faces. A failed merge only warns, and the remaining faces are still tried.
Owner<Face> mergeCore(const Arr<Face*>& faces) {
    Owner<Face> core;
    for (const Face* face : faces) {
        if (!core)
            core = face->standAloneCopy();
        else if (mergeFaces(core.get(), *face))
            A_WARN("mergeFaces() failed");
    }
    return core;
}

// ---- Outlines ------------------------------------------------------------------------------------------------------

bool liesAtEnd(const Edge& edge, const Face& face, const GCurve& wallCurve) {
    // One end of the edge at parameter 0 or 1 of the wall is enough. An edge along the wall from
    // 0.3 to 1 therefore counts as well, whereas one straight across at 0.3 doesn't and can belong
    // to an outline.
    for (const double end : {0.0, 1.0}) {
        XYZ point, foot;
        double param = 0.0;
        if (edge.evalxyz(end, point.data(), nullptr, &face))
            A_WARN("evalxyz() failed");
        else if (wallCurve.projectPoint(point, foot.data(), &param, true))
            A_WARN("projectPoint() failed");
        else if (std::fabs(param) <= kVecTolerance || almostEqual(param, 1.0))
            return true;
    }
    return false;
}

// The corners of a run of edges. There is none where an edge continues in the same direction.
Arr<XYZ> getCorners(const Arr<const Edge*>& run, const Face& face) {
    // The run must have at least one edge. Three edges with directions x, x and y give three
    // corners: the start, the end of the second edge and the end of the third.
    Arr<XYZ> corners;
    corners.emplace_back();
    run[0]->evalxyz(0.0, corners[0].data(), nullptr, &face);
    for (int i = 0; i < run.size(); ++i) {
        XYZ corner, direction, nextStart, nextDirection;
        run[i]->evalxyz(1.0, corner.data(), direction.data(), &face);
        if (i + 1 < run.size())
            run[i + 1]->evalxyz(0.0, nextStart.data(), nextDirection.data(), &face);
        if (i + 1 == run.size() || !vecsAreParallel(direction, nextDirection))
            corners.append(corner);
    }
    return corners;
}

// Orders the corners by the direction of the wall, not of the face, because they are numbered.
void putInOrder(Arr<XYZ>* corners, const XYZ& along, const XYZ& across, bool isFlipped) {
    // The direction from first to last corner is judged across the wall, or along it if that part
    // is zero. With across = y, a way of (0, -3) is reversed; in a flipped wall the sign changes
    // and the order stays. If the corners end where they began, the order is kept.
    const XYZ way = corners->back() - (*corners)[0];
    const double sign = isFlipped ? -1.0 : 1.0, sideways = sign * vecDot(way, across),
                 lengthways = sign * vecDot(way, along);
    const bool isLevel = almostEqual(sideways, 0.0);
    if ((isLevel && !almostEqual(lengthways, 0.0) && lengthways < 0) || (!isLevel && sideways < 0))
        std::reverse(corners->begin(), corners->end());
}

// Avoids different outlines because of rounding errors.
double roundOff(double coordinate) { return std::round(coordinate * 1e6) / 1e6 + 0.0; }

}  // namespace

void flipDummyHosts(Family* family) {
    forEachLayeredWall(*family, [](VWall& wall) { wall.flip_(wall.getDocument(), nullptr, true, false, true); });
}

void computeHostLayerClosures(const Family& family, const FamSymProxy& proxy, FamSymRegenArgs* args) {
    const bool closesSides = proxy.m_exteriorClosure || proxy.m_interiorClosure;
    // The plan view supplies both the height of the cut and the drawing. Without it, no outlines
    // are added.
    if (!family.supportsRefsToStructLayerWrapping(args->m_hostBased) || !args->m_planView)
        return;
    const AuxClosureInfo closures = makeClosureInfo(proxy, *args);
    forEachLayeredWall(family, [&](VWall& wall) {
        const auto* line = asKindOf<const GLine>(wall.getCurve_());
        if (!line) {
            A_WARN("ArcWalls not supported - skipping");
            return;
        }
        CompoundStructure structure;
        if (wall.getSimpleCompoundStructure_(args->m_planView->getCutPlaneElev_(), &structure)) {
            A_WARN("getSimpleCompoundStructure() failed");
            return;
        }
        // A closure on the exterior or interior side is passed on only while m_closureByHost is
        // off.
        if (!hostLayersNeedClosure(structure, args->m_hostBased, closesSides && !proxy.m_closureByHost))
            return;
        const Owner<GRep> graphics = drawWall(wall, args->m_planView, closures);
        // Belongs to the graphics, which must therefore outlive every use of the faces below.
        Geometry* cut = graphics ? graphics->getGeometry() : nullptr;
        if (!cut)
            return;
        resolveOpeningsCaps({args->m_planView}, &wall, graphics.get(), closures);
        for (Face* face : getCoreFaces(*cut, structure))  // edges have new names by now
            tagWallEnds(face, *line);
        if (const Owner<Face> core = mergeCore(getCoreFaces(*cut, structure)))
            addCoreOutlines(*core, *line, wall.isFlipped_(), args);
    });
}

// Changes the edges of the cut itself, so the tags must be set before the faces are merged. An
// edge that already has a tag keeps it.
void tagWallEnds(Face* layer, const GCurve& wallCurve) {
    Arr<Edge*> edges;
    layer->getEdges(&edges);
    for (Edge* edge : edges)
        if (edge->getTag() == kNoTag && liesAtEnd(*edge, *layer, wallCurve))
            edge->setTag(kWallEndTag);
}

void addCoreOutlines(const Face& core, const GCurve& wallCurve, bool isFlipped, FamSymRegenArgs* args) {
    XYZ origin, normal;
    core.getSurface()->evaluate({0, 0}, origin.data(), normal.data());
    // The wall is straight, so the tangent at its start holds for its whole length. With a normal
    // along z and a wall along x, across is y.
    const XYZ along = wallCurve.getTangent(0), across = vecCross(normal, along);
    for (const EdgeLoop* loop = core.getFirstLoop(); loop; loop = loop->nextLoop()) {
        const int count = loop->getNumEdges();
        const auto tagOf = [&](int i) { return loop->getEdge(i % count)->getTag(); };
        int firstTag = kNoTag;
        for (int i = 0; i < count; ++i) {
            if (firstTag == kNoTag)
                firstTag = tagOf(i);
            // A run starts at an untagged edge that follows a tagged one. Adding count - 1 steps
            // back by one edge without a negative index. A loop with no tagged edge has no such
            // start and gives no outline.
            if (tagOf(i) != kNoTag || tagOf(i + count - 1) == kNoTag)
                continue;
            Arr<const Edge*> run;
            int end = i;
            // The index may pass the end of the loop and wrap round. With tags A, -, -, B, -, -
            // the second run starts at 4, takes edges 4 and 5 and stops at 6, which is edge 0 with
            // tag A.
            for (; end < i + count && tagOf(end) == kNoTag; ++end)
                run.append(loop->getEdge(end % count));
            Arr<XYZ> corners = getCorners(run, core);
            putInOrder(&corners, along, across, isFlipped);
            // The first corner is the key, so the corners must be in order by now. 2.00000004 and
            // 1.99999998 both round to 2, and a later outline with the same key replaces the
            // earlier one. The stored corners aren't rounded.
            args->m_layerClosures[{roundOff(corners[0].x), roundOff(corners[0].y)}] = corners;
            if (firstTag == kNoTag || tagOf(end) == firstTag)
                break;  // the outline is closed
            // The edge at this index has a tag and can't start a run, so the loop may step past
            // it.
            i = end;
        }
    }
}
