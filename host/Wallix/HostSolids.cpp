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

static bool isOpeningAt(const Element& host, const OwnerArr<ElemGeometry>& cutSolids, const Outline& place) {
    kvo::Map<int, Outline> openings;  // by step
    for (const ElemGeometry* solid : cutSolids)
        for (int i = 0; i < solid->getGeometry()->getNumFaces(); ++i) {
            const Face* face = solid->getGeometry()->getFace(i);
            const int step = host.getGeomGeneratorIdFromId(face->getTag());
            if (host.getGeomSteps().findGStepType(step) == GStepType::Cut)
                face->addToBBox(&openings[step]);
        }
    return std::ranges::any_of(openings, [&](const auto& opening) { return opening.second.intersects(place); });
}

static bool isClosed(const Geometry& solid) { return solid.hasFaces() && !solid.isGeometryOpen(); }

// An opening at the end of a wall, and as high as the wall, has only one face. But it makes the wall shorter.
static bool areAsLarge(const OwnerArr<ElemGeometry>& solids, const OwnerArr<ElemGeometry>& others) {
    const auto getBox = [](const OwnerArr<ElemGeometry>& all) {
        Outline box;
        for (const ElemGeometry* solid : all)
            if (isClosed(*solid->getGeometry()))
                solid->getGeometry()->addToBBox(&box);
        return box;
    };
    const Outline box = getBox(solids), other = getBox(others);
    return box.contains(other, kVecTolerance) && other.contains(box, kVecTolerance);
}

OwnerArr<Geometry> makeHostSolidsAt(const Element& host, const Outline& place) {
    OwnerArr<ElemGeometry> solids;
    ElemGeometry::makeElemGeometries(&host, &solids, GStepType::Cut);
    if (!isOpeningAt(host, solids, place)) {
        OwnerArr<ElemGeometry> uncut;
        ElemGeometry::makeElemGeometries(&host, &uncut, GStepType::JoinedEnds);
        if (areAsLarge(solids, uncut))
            solids = std::move(uncut);
    }
    OwnerArr<Geometry> copies;
    for (const ElemGeometry* solid : solids)
        if (isClosed(*solid->getGeometry()))
            if (Owner<Geometry> copy = solid->makeModelGeometry())
                copies.append(std::move(copy));
    return copies;
}
