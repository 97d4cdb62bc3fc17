// Furniture placed on a floor moves up and down with it. Furniture placed on the level doesn't, nor do doors and
// lockers in or at walls. When a floor is raised, moved or made smaller, a warning lists the components that now sink
// into it or have no floor below them.
#include "Adaptive/TilePatternTileFamRef.h"
#include "Formex/SolidQueries.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

#include <algorithm>

namespace {

constexpr double kNear = 0.01;  // maximum distance from the floor to count as placed on it
constexpr FailureDefinitionId kLeftByFloor{"5E0B7A94-D21C-4F68-B3A7-916C08D4E2F5"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kLeftByFloor, FailureSeverity::Warning, {"String_Family_LeftByFloor", 60646});

// Points at the foot of the instance, in plan. For a door they extend beyond the wall, because floors may end at the
// wall's face. `box` and `origin` may be those of its former state, which has lost its relations.
std::vector<XYZ> findFeet(const FamilyInstance& instance, const Outline& box, const XYZ& origin) {
    const auto* wall = asKindOf<VWall>(instance.getHost());
    const double margin = wall ? wall->getWidth() : -kNear, height = box.getMin().z;
    const XYZ low = box.getMin() - XYZ(margin, margin, 0), high = box.getMax() + XYZ(margin, margin, 0);
    std::vector<XYZ> feet{{0.5 * (low.x + high.x), 0.5 * (low.y + high.y), height},
                          {low.x, low.y, height},
                          {high.x, low.y, height},
                          {low.x, high.y, height},
                          {high.x, high.y, height}};
    // On a ramp, the corners may be above or below its surface. Lamps hang from theirs.
    if (instance.getFreeFamilyHostId().isValid() && instance.getTrf().getZ().z > 0)
        feet.push_back(origin);
    return feet;
}

bool isOnTop(const Element& floor, const std::vector<XYZ>& feet) {
    Outline box;
    const Geometry* solid = floor.getBBox(&box) ? floor.getGeometry() : nullptr;
    return solid && std::ranges::any_of(feet, [&](const XYZ& foot) {
               const XYZ below = foot - XYZ(0, 0, kNear), above = foot + XYZ(0, 0, kNear);
               return box.contains_(below, 0.0) && classifyPointInSolid(*solid, below) == 1 &&
                      classifyPointInSolid(*solid, above) == 0;
           });
}

bool mayBeLeft(const FamilyInstance& instance) {
    return !instance.isInAFamily() && !instance.isElementViewSpecific() && !instance.isPlaceholder() &&
           !instance.getCurveDriver() && instance.getCategoryId() != OST_Truss &&
           !instance.getSuperInstanceId().isValid() && !isColumn(&instance) &&
           !asKindOf<SketchedHost>(instance.getHost()) &&            // drains and hatches always move with their floor
           !isTilePatternFamRef(instance.getFamilyRef(0), nullptr);  // panels follow its tiles
}

// The floor before the change, how far it has been moved since (0 if its shape has changed), and how its house has
// been moved or rotated.
struct FormerFloor {
    const Element* floor;
    XYZ way;
    Trf houseMotion;
};
XYZ getFloorMove(const Element& before, const Element& now) {
    Outline was, is;
    if (!before.getBBox(&was) || !now.getBBox(&is) ||
        !vecAlmostEqual(is.getMax() - was.getMax(), is.getMin() - was.getMin()))
        return {};
    return is.getMin() - was.getMin();
}

// Floors in groups are recreated whenever a member of their group has changed.
bool isUnchanged(const Element& before, const Element& now) {
    bool differ = true;
    return before.getGeometry() && now.getGeometry() &&
           compareGeometries(*before.getGeometry(), *now.getGeometry(), kVecTolerance, &differ) == Err_Success &&
           !differ;
}

class LeftByFloors {
public:
    explicit LeftByFloors(const ADocument& doc) : m_doc(doc), m_former(CommitRounds::getFormerElements(doc)) {
        for (const auto& [id, before] : m_former)
            if (const auto* floor = doc.getElementAs<Floor>(id);
                floor && before && !floor->isInAFamily() && !isUnchanged(*before, *floor))
                m_changed.push_back({before, getFloorMove(*before, *floor), getHouseMotion(*floor)});
    }
    kvo::Set<ElementId> find() const {
        kvo::Set<ElementId> left;
        if (m_changed.empty())
            return left;
        for (const ElementId id : m_doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
            const auto* instance = m_doc.getElementAs<FamilyInstance>(id);
            if (mayBeLeft(*instance) && hasLostFloor(*instance))
                left.insert(id);
        }
        return left;
    }

private:
    // How the floor has been moved together with a wall.
    Trf getHouseMotion(const Floor& floor) const {
        const Sketch* sketch = floor.getSketch();
        const auto* before = findFormer<Sketch>(m_former, m_doc, floor.getSketchId());
        if (!sketch || !before)
            return {};
        const Trf motion = sketch->getPlaceFrame() * before->getPlaceFrame().invert();
        const bool isHouseMoved = std::ranges::any_of(m_former, [&](const auto& entry) {
            const auto* wall = m_doc.getElementAs<VWall>(entry.first);
            const auto* formerWall = asKindOf<const VWall>(entry.second);
            return wall && formerWall &&
                   vecAlmostEqual(motion.mapPoint(formerWall->getCurve()->getEnd(0)), wall->getCurve()->getEnd(0));
        });
        return isHouseMoved ? motion : Trf();
    }

    bool hasLostFloor(const FamilyInstance& instance) const {
        const auto* before = findFormer<FamilyInstance>(m_former, m_doc, instance.getId());
        Outline box, formerBox;
        if (!before || !before->getBBox(&formerBox) || !instance.getBBox(&box))
            return false;
        const XYZ origin = instance.getTrf().getOrigin(), formerOrigin = before->getTrf().getOrigin(),
                  way = origin - formerOrigin;
        const std::vector<XYZ> feet = findFeet(instance, box, origin),
                               formerFeet = findFeet(instance, formerBox, formerOrigin);
        const bool isMoved = !vecIsNull(XYZ(way.x, way.y, 0));
        // Where the feet would be if the house hadn't been moved with them.
        const auto moveBack = [&](const Trf& houseMotion) {
            const Trf back = isMoved ? houseMotion.invert() : Trf();
            std::vector<XYZ> places;
            for (const XYZ& foot : feet) {
                const XYZ place = back.mapPoint(foot);
                places.push_back({place.x, place.y, foot.z - way.z});
            }
            return places;
        };
        return std::ranges::any_of(m_changed,
                                   [&](const FormerFloor& former) {
                                       const bool hasMovedWithFloor =
                                           !vecIsNull(way) && vecAlmostEqual(former.way, way);
                                       return !hasMovedWithFloor && isOnTop(*former.floor, formerFeet) &&
                                              isOnTop(*former.floor,
                                                      moveBack(former.houseMotion));  // else it was moved off
                                   }) &&
               std::ranges::none_of(m_doc.getElementTable().getIds(Floor::s_GetARunTimeClass()), [&](ElementId id) {
                   const Element* floor = m_doc.getElement(id);
                   // If there still is a floor at its former place, the instance was moved off it.
                   return elemsCoexist(&instance, floor) && (isOnTop(*floor, feet) || isOnTop(*floor, formerFeet));
               });
    }

    const ADocument& m_doc;
    const FormerElements m_former;
    std::vector<FormerFloor> m_changed;
};

void warnAboutLostFloors(ADocument* doc) {
    if (const kvo::Set<ElementId> left = LeftByFloors(*doc).find(); !left.empty())
        doc->postFailure(Owner<FailureMessage>(new FailureMessage(kLeftByFloor, left)));
}
const RegisterSettledCheck kWarnWhenSettled(warnAboutLostFloors, RegisterSettledCheck::Changes::Nothing,
                                            RegisterSettledCheck::Turn::Last);

}  // namespace
