/*
 * Collects the closed solids in an element's graphics and makes copies of a host's solids to
 * combine with others. makeHostSolidsAt starts from the solids after the cuts and asks
 * mayBeOpeningAt whether an opening could matter to the other solids; if not, it takes those from
 * the step of the joined ends instead. shortenTo then trims the copies of straight walls. The
 * tests lean towards keeping openings, since an unneeded one only costs time, while a missing one
 * would change the result.
 */
#include "Wallix/HostSolids.h"

#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GInstance.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <array>
#include <vector>

// The pointers lead into the element's own graphics, obtained for writing, so changing these
// solids changes the element.
Arr<Geometry*> findSolids(Element* element) {
    Arr<GNode*> nodes;
    parseForGNodes_(
        element->getGRepForWrite(),
        [](const GNode* node) { return asKindOf<Geometry>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass; },
        &nodes);
    Arr<Geometry*> solids;
    for (GNode* node : nodes) {
        auto* solid = static_cast<Geometry*>(node);
        if (solid->hasFaces() && !solid->isGeometryOpen())
            solids.push_back(solid);
    }
    return solids;
}

Arr<const Geometry*> findSolids(const GRep& graphics) {
    Arr<const GNode*> nodes;
    parseForGNodes(
        &graphics,
        [](const GNode* node) {
            // Unlike the search above, this one skips instances, so solids drawn through a
            // GInstance aren't collected.
            return asKindOf<GInstance>(node)  ? GNodeSearchAnswer::Skip
                   : asKindOf<Geometry>(node) ? GNodeSearchAnswer::Take
                                              : GNodeSearchAnswer::Pass;
        },
        &nodes);
    Arr<const Geometry*> solids;
    for (const GNode* node : nodes)
        if (const auto* solid = static_cast<const Geometry*>(node); solid->hasFaces() && !solid->isGeometryOpen())
            solids.push_back(solid);
    return solids;
}

// Whether there is a gap between the solid and an opening with these faces. At the edge of the wall or beside other
// openings, an opening has no face, and may continue.
static bool isBeside(const Geometry& solid, const std::vector<const Face*>& opening) {
    // True if the solid ends, in this direction, before the nearest face of the opening begins.
    // Because of the tolerance, touching counts as well.
    const auto isBehind = [&](const XYZ& into) {
        const double end = solid.getReach(into).high - kVecTolerance;
        return std::ranges::all_of(opening, [&](const Face* face) { return face->getReach(into).low >= end; });
    };
    // Normals of the cut solid point into the opening. If it extends from x = 3 to x = 5, the face
    // at 3 has the normal (1, 0, 0), and a solid that reaches to 2.9 is beside it.
    return std::ranges::any_of(opening, [&](const Face* face) {
        if (face->isPlanar())
            return isBehind(face->getNormal({}));
        // A curved face has no single normal, so both ways along the three axes are tried instead.
        return std::ranges::any_of(std::array{XYZ(1.0, 0.0, 0.0), XYZ(0.0, 1.0, 0.0), XYZ(0.0, 0.0, 1.0)},
                                   [&](const XYZ& way) { return isBehind(way) || isBehind(-way); });
    });
}

static bool mayBeOpeningAt(const Element& host, const OwnerArr<ElemGeometry>& cutSolids,
                           const Arr<const Geometry*>& others) {
    // Faces are gathered across all solids, since an opening that splits the wall leaves its faces
    // on several of them.
    kvo::Map<int, std::vector<const Face*>> openings;  // by step
    for (const ElemGeometry* solid : cutSolids)
        for (int i = 0; i < solid->getGeometry()->getNumFaces(); ++i) {
            const Face* face = solid->getGeometry()->getFace(i);
            const int step = host.getGeomGeneratorIdFromId(face->getTag());
            if (host.getGeomSteps().findGStepType(step) == GStepType::Cut)
                openings[step].push_back(face);
        }
    return std::ranges::any_of(openings, [&](const auto& opening) {
        return std::ranges::any_of(others, [&](const Geometry* solid) { return !isBeside(*solid, opening.second); });
    });
}

static bool isClosed(const Geometry& solid) { return solid.hasFaces() && !solid.isGeometryOpen(); }

// Cuts off both ends of a straight wall beyond the other solids.
static void shortenTo(const Arr<const Geometry*>& others, const Element& host, Geometry* solid) {
    constexpr double margin = 0.1;
    const auto* wall = asKindOf<VWall>(&host);
    const auto* line = wall ? asKindOf<GLine>(wall->getCurve()) : nullptr;
    if (!line)
        return;
    solid->setGenerator(nullptr);
    for (const XYZ& way : {line->getDirection(), -line->getDirection()}) {
        Reach reach;
        for (const Geometry* other : others)
            reach.add(other->getReach(way));
        // For others between x = 2 and x = 6, the planes are at 6.1 and, as the reach along (-1,
        // 0, 0) is -2, at 1.9. The margin keeps them off the others' faces.
        trimByPlane(solid, Plane(way, (reach.high + margin) * way));
    }
}

OwnerArr<Geometry> makeHostSolidsAt(const Element& host, const Arr<const Geometry*>& others) {
    OwnerArr<ElemGeometry> solids;
    ElemGeometry::makeElemGeometries(&host, &solids, GStepType::Cut);
    const auto isAnyLeft = [&] {
        return std::ranges::any_of(solids, [](const ElemGeometry* solid) { return isClosed(*solid->getGeometry()); });
    };
    // If the cuts leave no closed solid, that result stands; the other step would bring back
    // material that has been removed.
    if (isAnyLeft() && !mayBeOpeningAt(host, solids, others)) {
        solids.clear();
        ElemGeometry::makeElemGeometries(&host, &solids, GStepType::JoinedEnds);
    }
    OwnerArr<Geometry> copies;
    for (const ElemGeometry* solid : solids)
        if (isClosed(*solid->getGeometry()))
            if (Owner<Geometry> copy = solid->makeModelGeometry()) {
                shortenTo(others, host, copy.get());
                // Nothing may be left after trimming, and such an empty copy is dropped.
                if (copy->hasFaces())
                    copies.append(std::move(copy));
            }
    return copies;
}
