// Adds and removes the curtain grid of a host when its type changes.
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CDJoinInfo.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Mullara/CGDriver.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "Wallix/HostObj.h"
#include "Wallix/HostObjAttr.h"

#include <algorithm>

bool HostObj::shouldHaveCGDriver() const {
    const HostObjAttr* type = getHostObjAttr();
    return type && type->hasCurtainGrid();
}

const CGDriver* HostObj::getCGDriverByTag_(int gridTag) const {
    return gridTag == 0 ? getCells().getUniqueCell<CGDriver>() : nullptr;
}

CGDriver* HostObj::getCGDriverForWriteByTag_(int gridTag) {
    return gridTag == 0 && hasCurtainGridDriver_() ? getCellsForWrite().getUniqueCellFW<CGDriver>() : nullptr;
}

// Whether anything is attached to the host, such as signs on its faces or shelves placed against it.
static bool hasAttachedComponents(const HostObj& host) {
    const ADocument* doc = host.getDocument();
    const auto isCarried = [&](ElementId id) {
        const auto* instance = doc->getElementAs<InsertableInst>(id);
        return instance && instance->getHostId2Cut() == host.getId();
    };
    return std::ranges::any_of(ElemDepFunctions::getUsers(doc, host.getId()), [&](ElementId id) {
        return isCarried(id) || (doc->getElementAs<SketchPlane>(id) &&
                                 std::ranges::any_of(ElemDepFunctions::getUsers(doc, id), isCarried));
    });
}

// Updates the ends of joined beams: concrete beams end at a solid wall, but in front of glass.
static void rejoinBeams(const HostObj& host) {
    const CurveDriver* driver = host.getCurveDriver();
    Arr<ElementId> joined;
    for (int i = 0; driver && i < driver->getNumSideJoins(); ++i)
        for (const EndInfo& info : driver->getSideJoinInfo(i).getMembers())
            if (info.getElementId() != host.getId())
                joined.push_back(info.getElementId());
    if (!joined.empty())
        autoJoinLater(host.getDocument(), joined);
}

// Refuses a divided type if the host has inserts or carries elements: they would lose their hole or face. A new host
// has no faces yet; its creator must check the type.
Err HostObj::changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) {
    const auto* type = getDocument() ? getDocument()->getElementAs<HostObjAttr>(newTypeId) : nullptr;
    const bool isDivided = type && type->hasCurtainGrid();
    Trf frame;
    double spans[2][2];
    if (isDivided && getId().isValid() && !shouldHaveCGDriver() &&
        (!getGridFace(&frame, spans) || !findInserts().empty() || hasAttachedComponents(*this)))
        return Err_InvalidInput;
    if (const Err err = Element::changeTypeIdImpl(newTypeId, out, resetDoorFlip))
        return err;
    if (CGDriver* driver = isDivided ? nullptr : getCGDriverForWriteByTag_(0)) {
        driver->deleteAll();
        removeCell(driver);
        rejoinBeams(*this);
    } else if (isDivided && !hasCurtainGridDriver_()) {
        addCell(new CGDriver);
    }
    return Err_Success;
}
