/*
 * Chooses the level for an element standing on a face. Walls with a level of their own are settled
 * by their vertical span, other carriers by their own level unless the face is an underside.
 */
#include "Placement/StoreyAtFace.h"

#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Storeys.h"
#include "TovelDB/Document/ADocument.h"
#include "Wallix/VWall.h"

ElementId findLevelBelow(const ADocument* doc, double height) {
    ElementId levelId;
    bool isFound = false;
    findLevelNear(doc, height, 0.0, kVecTolerance, false, &levelId, &isFound, ElementId(), ElementId());
    return levelId;
}

ElementId findStoreyInWall(const VWall& wall, double height) {
    constexpr double kLowest = 6.0, kSlab = 1.0;  // ignores landings, and storeys that the wall barely reaches
    const ADocument* doc = wall.getDocument();
    const Level *own = wall.getLevel_(), *there = doc->getElementAs<Level>(findLevelBelow(doc, height));
    double span[2];
    // With the wall on level 0 and a level at 10, its top must be above 11. A level at 5 is
    // ignored as a landing.
    const bool passes = own && there && there->getElevation() > own->getElevation() + kLowest && !wall.getZSpan(span) &&
                        span[1] > there->getElevation() + kSlab;
    return passes ? there->getId() : wall.getAssocLevelId();
}

ElementId findStoreyAtFace(const ADocument* doc, const Element* carrier, const XYZ& foot, const XYZ& outward) {
    constexpr double kBelow = 0.01;
    if (const auto* wall = asKindOf<VWall>(carrier); wall && wall->getLevel_())
        return findStoreyInWall(*wall, foot.z);
    const auto* own = carrier ? doc->getElementAs<Level>(getStoreyId(*carrier)) : nullptr;
    // On an underside at 9 of a floor whose level is at 10, the search starts at 8.99 instead.
    const bool isAbove = own && own->getElevation() > foot.z - kBelow && outward.z < -kBelow;
    return own && !isAbove ? own->getId() : findLevelBelow(doc, foot.z - kBelow);
}
