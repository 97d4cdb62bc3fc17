/*
 * Works out what has to follow when elements move or lose their host. One search starts from the
 * given carriers and treats each attached element it finds as a further carrier, until none is
 * left. Moving groups uses the same dependencies, but climbs from the dependent elements to their
 * groups and passes these the transform. The search for deleted hosts instead compares the former
 * elements of the commit rounds with the present document.
 */
#include "TovelDB/Helpers/CarriedElements.h"

#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/Instance.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CommitRounds.h"

#include <algorithm>

namespace {

class CarriedSearch {
public:
    CarriedSearch(ADocument* doc, const kvo::Set<ElementId>& carriers, MembersOfGroups members)
        : m_doc(doc), m_members(members), m_moved(carriers), m_carriers(carriers.begin(), carriers.end()) {}

    std::vector<Element*> execute() {
        while (!m_carriers.empty()) {
            const ElementId carrier = m_carriers.back();
            m_carriers.pop_back();
            // With a desk on a slab and a lamp on the desk, the slab yields the desk, which
            // becomes a carrier and then yields the lamp.
            for (const ElementId child : findChildren(carrier)) {  // an element, or a sketch plane with elements
                ask(child);
                // Asked even if the child was refused, since a sketch plane isn't itself a
                // component to be found.
                for (const ElementId onPlane : findChildren(child))
                    ask(onPlane);
            }
        }
        return m_found;
    }

private:
    // An element may be in both lists; ask() still accepts it once, because it is then in m_moved.
    std::vector<ElementId> findChildren(ElementId parent) const {
        std::vector<ElementId> all = m_dependencies.getTotalChildren(parent);
        const std::vector<ElementId> partial = m_dependencies.getPartialChildren(parent);
        all.insert(all.end(), partial.begin(), partial.end());
        return all;
    }
    // A refused element isn't recorded, so it can be asked again through another carrier, when
    // m_moved may have grown.
    void ask(ElementId id) {
        Element* element = m_doc->getElement(id);
        if (!element || m_moved.count(id) || !isForFaces(*element) || isHeld(*element) ||
            DLLAccess_Replico::getInstance().getArrayOfCopy(element).isValid() || !followsFace(*element))
            return;
        m_found.push_back(element);
        m_carriers.push_back(id);
        // Ends the search where elements depend on each other in a circle, and lets the checks of
        // later elements count this one as moving.
        m_moved.insert(id);
    }
    // With Stay, being held by a group is enough to be skipped. With GoAlong, the element is
    // skipped only if its group also moves it.
    bool isHeld(const Element& element) const {
        return isHeldByGroup(element) && (m_members == MembersOfGroups::Stay || isMovedByGroup(element, m_moved));
    }
    // Elements without a type or family are refused.
    bool isForFaces(const Element& element) const {
        const auto* type = m_doc->getElementAs<ElementType>(element.getTypeId());
        const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
        return family && (family->isWorkPlaneBased() || family->isCurveBased());
    }
    // Face-based components move with their face, but aren't mirrored with it. Parts of other components do both.
    bool followsFace(Element& element) const {
        const PickIsMemberOfElementIdSet moved(m_moved);
        SuppressGenTrfArgs plain, mirror;
        mirror.isMirror = true;
        const MoveHelper* helper = element.getMoveHelper();
        // Suppressing both transforms marks a part of another component, suppressing neither an
        // element that doesn't follow; both give false.
        return helper->shouldSuppressGenTrf(nullptr, moved, &plain) &&
               !helper->shouldSuppressGenTrf(nullptr, moved, &mirror);
    }

    ADocument* m_doc;
    const MembersOfGroups m_members;
    // Initialized from m_doc, so it must stay declared after it.
    const ElementDependencies& m_dependencies = ElemDepFunctions::updateAndGetElementDependencies(m_doc);
    kvo::Set<ElementId> m_moved;
    std::vector<ElementId> m_carriers;
    std::vector<Element*> m_found;
};

}  // namespace

std::vector<Element*> findAttachedElements(ADocument* doc, const kvo::Set<ElementId>& carriers,
                                           MembersOfGroups members) {
    return CarriedSearch(doc, carriers, members).execute();
}

void moveDependentGroups(ADocument* doc, const kvo::Set<ElementId>& moved, const Trf& trf) {
    const ElementDependencies& dependencies = ElemDepFunctions::updateAndGetElementDependencies(doc);
    const auto getGroup = [doc](const Element* element) {
        return element ? doc->getElement(element->getGroupId()) : nullptr;
    };
    // `around` gets the groups that contain moved elements, at every level of nesting; `groups`
    // gets those that must follow.
    kvo::Set<ElementId> around, groups;
    for (const ElementId id : moved)
        for (const Element* group = getGroup(doc->getElement(id)); group; group = getGroup(group)) {
            // The groups further out were entered when this one was first met.
            if (!around.insert(group->getId()).second)
                break;
            if (group->getGroupHelper()->isBeingModified())
                groups.insert(group->getId());
        }
    // Climbs from a dependent element through its nested groups. If group 5 is inside group 6 and
    // 6 also contains a moved element, 5 is added and the climb ends at 6. The result is false so
    // that the walk over the children goes on.
    const auto ask = [&](ElementId id) {
        const Element* element = doc->getElement(id);
        if (element && !moved.count(id) && !isMovedByGroup(*element, moved))
            for (const Element* group = getGroup(element); group; group = getGroup(group))
                if (around.count(group->getId()))
                    break;  // it stays with its other members
                else
                    groups.insert(group->getId());
        return false;
    };
    for (const ElementId carrier : moved)
        dependencies.isAnyChild(carrier, [&](ElementId child) {
            ask(child);
            return doc->getElementAs<SketchPlane>(child) && dependencies.isAnyChild(child, ask);
        });
    for (const ElementId id : groups)
        if (GroupHelper* group = doc->getElement(id)->getGroupHelperForWrite())
            group->followCarriers(moved, trf);
}

kvo::Map<ElementId, ElementId> findElementsOfDeletedHosts(const ADocument& doc) {
    const FormerElements former = CommitRounds::getFormerElements(doc);
    kvo::Map<ElementId, ElementId> lost;
    for (const auto& [id, before] : former) {
        // `was` is the plane before the changes, `plane` the one in the document now. A plane that
        // is gone or still has a reference has lost nothing.
        const auto *was = asKindOf<SketchPlane>(before), *plane = doc.getElementAs<SketchPlane>(id);
        if (!plane || plane->getRefElemId_().isValid())
            continue;
        // Without an earlier version of the plane, the reference it recorded as deleted is used.
        const auto carrier = former.find(was ? was->getRefElemId_() : plane->getDeletedRefElemId());
        // The host must be among the former elements and no longer exist. Datum planes don't count
        // as hosts.
        if (carrier == former.end() || doc.getElement(carrier->first) || asKindOf<DatumPlane>(carrier->second))
            continue;
        // If wall 10 is deleted and plane 20 was on it, lamp 30 on that plane gives the entry 30
        // to 10.
        for (const ElementId child : ElemDepFunctions::getChildren(&doc, id))
            lost[child] = carrier->first;
    }
    return lost;
}
