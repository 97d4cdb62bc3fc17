// The curtain grid of a host comes and goes with its type.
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

// Signs on its faces, and shelves that stand against it.
static bool carriesAnything(const HostObj& host) {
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

// Those of concrete end at a solid wall, and before glass.
static void joinBeamsAnew(const HostObj& host) {
    const CurveDriver* driver = host.getCurveDriver();
    Arr<ElementId> joined;
    for (int i = 0; driver && i < driver->getNumSideJoins(); ++i)
        for (const EndInfo& info : driver->getSideJoinInfo(i).getMembers())
            if (info.getElementId() != host.getId())
                joined.push_back(info.getElementId());
    if (!joined.empty())
        autoJoinLater(host.getDocument(), joined);
}

// What stands in a hole of the solid would lose it, and what stands on a face would hang in the air. A new host has no
// face yet: whoever makes it looks at the type.
Err HostObj::changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) {
    const auto* type = getDocument() ? getDocument()->getElementAs<HostObjAttr>(newTypeId) : nullptr;
    const bool isDivided = type && type->hasCurtainGrid();
    Trf frame;
    double spans[2][2];
    if (isDivided && getId().isValid() && !shouldHaveCGDriver() &&
        (!getGridFace(&frame, spans) || !findInserts().empty() || carriesAnything(*this)))
        return Err_InvalidInput;
    if (const Err err = Element::changeTypeIdImpl(newTypeId, out, resetDoorFlip))
        return err;
    if (CGDriver* driver = isDivided ? nullptr : getCGDriverForWriteByTag_(0)) {
        driver->deleteAll();
        removeCell(driver);
        joinBeamsAnew(*this);
    } else if (isDivided && !hasCurtainGridDriver_()) {
        addCell(new CGDriver);
    }
    return Err_Success;
}
