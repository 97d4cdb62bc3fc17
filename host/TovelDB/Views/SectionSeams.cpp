/*
 * Determines how far behind the section plane the element being drawn is cut. A Scope computes
 * this setback and leaves it in a variable of the thread, where getSetback reads it, until the
 * Scope ends. It is nonzero only if the element ends at the plane from behind and one of the same
 * category carries on in front. Finding those in front takes a pass over all elements of the
 * document, so the list is reused while a Keeper exists.
 */
#include "TovelDB/Views/SectionSeams.h"

#include "Formex/Geometry.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Reach.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "TovelDB/Views/DBView.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace {

constexpr double kSetback = 2e-3, kTolerance = 1e-6;

// The extent of an element relative to the section, whose plane is at 0.
struct Place {
    ElementId categoryId;
    Reach across, upwards, towardsEye;

    double getArea() const { return (across.high - across.low) * (upwards.high - upwards.low); }
    double getCommonArea(const Place& other) const {
        const auto getCommon = [](const Reach& a, const Reach& b) {
            // Without the lower limit of 0, gaps in both directions would multiply to a positive
            // area.
            return std::max(0.0, std::min(a.high, b.high) - std::max(a.low, b.low));
        };
        return getCommon(across, other.across) * getCommon(upwards, other.upwards);
    }
};

// False for elements that are never cut in sections.
bool findPlace(const DBView& view, const Element& element, Place* place) {
    // Also false without a bounding box. Otherwise the place holds distances from the view's
    // origin along its three axes.
    Outline box;
    const CategoryInfo* category = getCategoryInfo(element.getDocument(), element.getCategoryId());
    if (!category || !category->m_isCuttable || !element.getBBox(&box))
        return false;
    XYZ origin, right, up, eye;
    view.getProjectionPlane(&origin, &right, &up, &eye);
    place->categoryId = category->m_id;
    const std::pair<Reach*, XYZ> axes[] = {{&place->across, right}, {&place->upwards, up}, {&place->towardsEye, eye}};
    for (const auto& [reach, direction] : axes)
        for (int i = 0; i < 8; ++i)
            reach->add(vecDot(box.getCorner(i) - origin, direction));
    const Geometry* solid = element.getGeometry();
    // A box that stays clear of the plane can't belong to a solid that ends there. Both callers
    // reject such a place, so the exact extent isn't needed.
    if (!solid || place->towardsEye.low > kTolerance || place->towardsEye.high < -kTolerance)
        return true;
    for (const auto& [reach, direction] : axes) {  // the bounding box of a rotated solid is too large
        const Reach exact = solid->getReach(direction);
        // The solid's reach doesn't start at the view's origin: 7 to 9 with the origin at 7
        // becomes 0 to 2.
        const double start = vecDot(origin, direction);
        *reach = {exact.low - start, exact.high - start};
    }
    return true;
}

std::vector<Place> findElementsEndingAt(const DBView& section) {
    std::vector<Place> places;
    for (const ElementId id : section.getDocument()->getAllElementIds()) {
        Place place;
        const Element* element = section.getDocument()->getElement(id);
        // The nearer end must lie in the plane and the rest in front of it. Visibility is asked
        // last, only for the few elements that pass.
        if (element && findPlace(section, *element, &place) && std::fabs(place.towardsEye.low) <= kTolerance &&
            place.towardsEye.high > kTolerance && section.isElementVisible(element))
            places.push_back(place);
    }
    return places;
}

struct Kept {
    const DBView* section = nullptr;  // null until first use
    std::vector<Place> places;
};
// While this is above 0, the list stays valid for its view, and changes to elements go unnoticed.
thread_local int s_numKeepers = 0;
thread_local Kept s_kept;
thread_local double s_setback = 0.0;

bool continuesElementInFront(const DBView& view, const Element& element) {
    const auto* section = asKindOf<DBViewSection>(&view);
    Place place;
    // Mirrors the test for elements in front: here the end towards the viewer lies in the plane.
    // Elements thinner than the setback are left out, because a plane moved that far back would
    // miss them.
    if (!section || section->getSectionViewType_() != DBViewSection::SectionOrElevation::Section ||
        !findPlace(view, element, &place) || std::fabs(place.towardsEye.high) > kTolerance ||
        place.towardsEye.low > -kSetback)
        return false;
    if (!s_numKeepers || s_kept.section != &view)
        s_kept = {&view, findElementsEndingAt(view)};
    return std::any_of(s_kept.places.begin(), s_kept.places.end(), [&](const Place& before) {
        // One element alone must cover half of the area. For a wall of 10 by 3, that is 15; two
        // that cover 10 each suffice, two that cover 8 and 7 of it don't.
        return before.categoryId == place.categoryId && before.getCommonArea(place) >= 0.5 * place.getArea();
    });
}

}  // namespace

SectionSeams::Scope::Scope(const DBView& view, const Element& element) : m_outer(s_setback) {
    s_setback = continuesElementInFront(view, element) ? kSetback : 0.0;
}
// Restores the value of the enclosing scope, so scopes can be nested but must end in reverse
// order.
SectionSeams::Scope::~Scope() { s_setback = m_outer; }
double SectionSeams::getSetback() { return s_setback; }

// Only the outermost keeper clears the list, which may be left over from a call without a keeper.
SectionSeams::Keeper::Keeper() {
    if (!s_numKeepers++)
        s_kept = Kept();
}
// Dropping the view's pointer as well keeps a later view at the same address from matching an old
// list.
SectionSeams::Keeper::~Keeper() {
    if (!--s_numKeepers)
        s_kept = Kept();
}
