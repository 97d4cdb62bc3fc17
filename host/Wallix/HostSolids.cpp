#include "Wallix/HostSolids.h"

#include "Formex/Geometry.h"
#include "Pictal/GInstance.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/Element.h"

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
