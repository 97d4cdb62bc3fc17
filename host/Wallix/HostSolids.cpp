#include "Wallix/HostSolids.h"

#include "Formex/Geometry.h"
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
