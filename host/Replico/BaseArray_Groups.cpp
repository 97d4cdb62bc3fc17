// Rows of groups. Everything in a group belongs to it, so the row only places new groups and moves existing ones.
#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/Storeys.h"
#include "Ostrel/VecOps.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/CallLater.h"

#include <algorithm>
#include <utility>
#include <vector>

bool BaseArray::isOfGroups() const {
    return !isInAFamily() && !m_first.empty() && getDocument()->getElementAs<ElementGroup>(m_first[0]);
}

// Places the groups that the copy lacks.
Err BaseArray::addGroups(int index) {
    std::vector<ElementGroup*> missing;
    for (const ElementId id : m_first)
        if (const ArrayCopy& copy = m_copies[index - 1]; !copy.m_twins.count(id) && !copy.m_leftOut.count(id))
            missing.push_back(getDocument()->getElementAs<ElementGroup>(id));
    const auto carried = std::ranges::stable_partition(
        missing, [](const ElementGroup* group) { return group->listCarriers({group->getId()}).empty(); });
    auto* around = getDocument()->getElementAs<ElementGroup>(getGroupId());
    for (ElementGroup* first : missing) {
        if (!carried.empty() && first == carried.front())
            getDocument()->regenerate(RegenerateOptions("BaseArray::addGroups"));  // their walls may be new
        ElementGroup* group = first->place(getWayTo(index));
        if (!group)
            return Err_Failure;
        preTouch();
        m_copies[index - 1].m_twins[first->getId()] = group->getId();
        if (around)
            around->addCreatedMember(group->getId());
        copySettings(index, *first, group);
    }
    return Err_Success;
}

// All except those that users gave to the group alone.
void BaseArray::copySettings(int index, const ElementGroup& first, ElementGroup* group) const {
    SettingNames names = findDifferences(index, first.getId(), group->getId());
    if (const SettingNames* own = kvo::find(m_copies[index - 1].m_own, group->getId()))
        std::erase_if(names, [own](ElementId name) { return own->count(name) != 0; });
    RegisterSettings::copy(first, group, &names);
}

// Where the row puts the twin. On another storey, it stays above its level, whatever the height of that is now, unless
// the first group or the row has changed levels.
Trf BaseArray::getPlaceOf(const ElementGroup& twin, const ElementGroup& first, int index,
                          const FormerElements::Map& former) const {
    const Trf way = getWayTo(index);
    Trf place = way * first.getPlace();
    const auto before = former.find(first.getId());
    const bool isOnOtherLevel = before != former.end() && before->second &&
                                static_cast<const ElementGroup*>(before->second)->getLevelId() != first.getLevelId();
    if (way.getOrigin().z == 0.0 || !vecAlmostEqual(way.getZ(), {0.0, 0.0, 1.0}) || isOnOtherLevel ||
        hasNewRise(former))
        return place;
    if (const double rise = getRise(*getDocument(), first.getLevelId(), twin.getLevelId()); rise != 0.0)
        place.setOrigin({place.getOrigin().x, place.getOrigin().y, first.getPlace().getOrigin().z + rise});
    return place;
}

Err BaseArray::updateGroups(const FormerElements::Map& former) {
    ADocument* doc = getDocument();
    kvo::Set<ElementId> gone;
    for (const ArrayCopy& copy : m_copies)
        for (const auto& [original, twin] : copy.m_twins)
            if (!m_first.contains(original))
                gone.insert(twin);
    if (!gone.empty())
        deleteTwins(std::move(gone));  // notifies the row, which removes them
    for (int i = 1; i < getCount(); ++i)
        if (const Err err = addGroups(i))
            return err;
    for (const bool areCarried : {false, true}) {
        if (areCarried && m_first.size() > 1)  // by others, whose faces are only known then
            doc->regenerate(RegenerateOptions("BaseArray::updateGroups"));
        for (const ElementId id : m_first) {
            const auto* first = doc->getElementAs<ElementGroup>(id);
            std::vector<std::pair<ElementGroup*, Trf>> places;
            for (int i = 1; i < getCount() && first->listCarriers({id}).empty() != areCarried; ++i)
                if (const ElementId* twin = kvo::find(m_copies[i - 1].m_twins, id)) {
                    auto* group = doc->getElementAs<ElementGroup>(*twin);
                    copySettings(i, *first, group);
                    places.emplace_back(group, getPlaceOf(*group, *first, i, former));
                }
            if (const Err err = first->putOthers(places))
                return err;
        }
    }
    return Err_Success;
}

// Rows of walls and other hosts are updated in the first round. Rows of groups, and rows that are carried by other
// elements, follow in the next one.
void BaseArray::updateAfterOthers() { callBeforeNextCall<&BaseArray::updateCopies>(*this); }
