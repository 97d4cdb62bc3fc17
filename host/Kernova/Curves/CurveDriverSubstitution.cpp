/*
 * After a neighbour is replaced, rewrites the joins at both ends of the element's curve so that
 * they name the new elements. Each join is copied, its members are mapped one by one, and the
 * result goes to setJoin only if a member changed. An element without a driving curve is left
 * alone and counts as success.
 */
#include "Kernova/Curves/CurveDriverSubstitution.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/Joins.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

#include <limits>

namespace {

// Of all the elements' ends, the one nearest to the point.
EndInfo findNearestEnd(const ADocument* doc, const Arr<ElementId>& ids, const XYZ& point) {
    EndInfo nearest;
    double distance = std::numeric_limits<double>::max();
    for (const ElementId id : ids) {
        const Element* element = doc->getElement(id);
        const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
        for (int end = 0; driver && driver->getCurve() && end < 2; ++end) {
            const double away = vecDist(driver->getCurve()->getEnd(end), point);
            // On a tie the earlier end stays. With ends 4, 0 and 0 away, the second one is
            // returned.
            if (away >= distance)
                continue;
            distance = away;
            nearest = EndInfo(id, end);
        }
    }
    return nearest;
}

}  // namespace

Err updateCurveDriverForSubstitution(ADocument* doc, Element* element, ElementId oldId, const Arr<ElementId>& newIds,
                                     const void*, Arr<Substitution>* substitutions) {
    const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
    if (!driver || !driver->getCurve())
        return Err_Success;
    for (int end = 0; end < 2; ++end) {
        CDJoinInfo join;
        if (driver->getControlJoinInfo(end, &join) != Err_Success)
            continue;
        Arr<EndInfo> members;
        bool isChanged = false;
        for (const EndInfo& member : join.getMembers()) {
            // Only members that join by an end of the old element are replaced; one that joins at
            // its side is kept as it is.
            const EndInfo now = member.getElementId() != oldId || member.isSide()
                                    ? member
                                    : findNearestEnd(doc, newIds, driver->getCurve()->getEnd(end));
            isChanged = isChanged || !(now == member);
            // If no new element has a curve, the nearest end has no valid id, and the old member
            // drops out of the join.
            if (now.getElementId().isValid())
                members.push_back(now);
            if (!(now == member) && now.getElementId().isValid() && substitutions)
                substitutions->push_back(
                    {element->getId(), end, oldId, member.getEnd(), now.getElementId(), now.getEnd()});
        }
        // An error at end 1 leaves the new join at end 0 in place.
        if (isChanged)
            if (const Err err = setJoin(doc, members))
                return err;
    }
    return Err_Success;
}
