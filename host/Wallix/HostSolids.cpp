#include "Wallix/HostSolids.h"

#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Ostrel/Outline.h"
#include "Pictal/GInstance.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Regeneration/GeomStepList.h"

#include <algorithm>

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

// A gap as high as the wall only has faces at its sides, and none at the end of the wall or beside another gap. So with
// a single flat face, it is unknown how far it reaches.
static bool mayBeOpeningAt(const Element& host, const OwnerArr<ElemGeometry>& cutSolids, const Outline& place) {
    struct Opening {
        Outline box;
        int numSides = 0;
    };
    kvo::Map<int, Opening> openings;  // by step
    for (const ElemGeometry* solid : cutSolids)
        for (int i = 0; i < solid->getGeometry()->getNumFaces(); ++i) {
            const Face* face = solid->getGeometry()->getFace(i);
            const int step = host.getGeomGeneratorIdFromId(face->getTag());
            if (host.getGeomSteps().findGStepType(step) != GStepType::Cut)
                continue;
            face->addToBBox(&openings[step].box);
            openings[step].numSides += face->isPlanar() ? 1 : 2;
        }
    return std::ranges::any_of(openings, [&](const auto& opening) {
        return opening.second.numSides < 2 || opening.second.box.intersects(place);
    });
}

static bool isClosed(const Geometry& solid) { return solid.hasFaces() && !solid.isGeometryOpen(); }

OwnerArr<Geometry> makeHostSolidsAt(const Element& host, const Outline& place) {
    OwnerArr<ElemGeometry> solids;
    ElemGeometry::makeElemGeometries(&host, &solids, GStepType::Cut);
    const auto isAnyLeft = [&] {
        return std::ranges::any_of(solids, [](const ElemGeometry* solid) { return isClosed(*solid->getGeometry()); });
    };
    if (isAnyLeft() && !mayBeOpeningAt(host, solids, place)) {
        solids.clear();
        ElemGeometry::makeElemGeometries(&host, &solids, GStepType::JoinedEnds);
    }
    OwnerArr<Geometry> copies;
    for (const ElemGeometry* solid : solids)
        if (isClosed(*solid->getGeometry()))
            if (Owner<Geometry> copy = solid->makeModelGeometry())
                copies.append(std::move(copy));
    return copies;
}
