#include "Graphics/HostLayersOnCuts.h"

#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/Element.h"
#include "Wallix/ShellInfo.h"

Err finishCutFaceWithHostLayers(const Element* element, const DBView*, Geometry*, Face* face, ElementId) {
    if (element->getCategoryId() != OST_Columns)
        return Err_NotApplicable;
    kvo::Map<int, ShellInfo> shells;
    if (getShellInfo(element, &shells) != Err_Success)
        return Err_Failure;
    Arr<Edge*> edges;
    face->getEdges(&edges);
    for (const Edge* edge : edges) {
        const Face* side = edge->getOtherFace(face);
        if (shells.count(side ? side->getTag() : edge->getTag()))
            return notBuilt<Err>("finishCutFaceWithHostLayers");
    }
    return Err_NotApplicable;
}
