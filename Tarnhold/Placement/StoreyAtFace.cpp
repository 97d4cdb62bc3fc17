#include "Placement/StoreyAtFace.h"

#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Storeys.h"
#include "TovelDB/Document/ADocument.h"

ElementId findLevelBelow(const ADocument* doc, double height) {
    ElementId levelId;
    bool isFound = false;
    findLevelNear(doc, height, 0.0, kVecTolerance, false, &levelId, &isFound, ElementId(), ElementId());
    return levelId;
}

ElementId findStoreyAtFace(const ADocument* doc, const Element* carrier, const XYZ& foot, const XYZ& outward) {
    constexpr double kBelow = 0.01;
    const auto* own = carrier ? doc->getElementAs<Level>(getStoreyId(*carrier)) : nullptr;
    const bool isAbove = own && own->getElevation() > foot.z - kBelow && outward.z < -kBelow;
    return own && !isAbove ? own->getId() : findLevelBelow(doc, foot.z - kBelow);
}
