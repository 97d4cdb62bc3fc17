// Brings one copy of a row in line with the first member.
#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Instances/TwinUpdate.h"
#include "Ostrel/VecOps.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/HeightHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Transactions/CallLater.h"

#include <algorithm>

class CopyUpdate : public TwinUpdate {
public:
    // `originals` are the elements of the first member, and `groups` those that only have to be moved. `former`
    // contains those that have changed, and the row itself, as they were at the last update.
    CopyUpdate(BaseArray* row, int index, const kvo::Set<ElementId>& originals, const kvo::Set<ElementId>& groups,
               const FormerElements& former);
    Err moveGroups();

protected:
    Err takeOver() override;
    TwinIds listPlaced() const override;
    void noteSettings() override;
    void restoreSettings() override;

private:
    ArrayCopy& getCopy() const { return m_row->m_copies[m_index - 1]; }
    bool isInGroup(ElementId twin) const;

    BaseArray* const m_row;
    const int m_index;
    bool m_isNewRise = false;                   // the copy moves to another storey
    kvo::Map<ElementId, Owner<Element>> m_own;  // former states of twins with settings of their own
    TwinIds m_groups;                           // to be moved
    kvo::Set<ElementId> m_onCopies;             // originals in groups that are hosted by a copy
};

// Levels correspond as long as the originals stay on them, even if their heights have changed since. In a horizontal
// row, only single columns and lines are on other ones: the level of all other elements is a setting.
static LevelPartners findLastingPartners(const ADocument& doc, TwinIds twins, bool isHorizontal,
                                         const kvo::Map<ElementId, const Element*>& former) {
    if (isHorizontal)
        std::erase_if(twins, [&](const auto& pair) {
            Element* twin = doc.getElement(pair.second);
            const Owner<HeightHelper> heights = twin ? HeightHelper::createHelper(twin) : nullptr;
            return !heights || heights->getHeights().empty();
        });
    LevelPartners partners = findLevelPartners(doc, twins, former);
    const LevelPartners now = findLevelPartners(doc, twins, {});
    std::erase_if(partners, [&](const auto& pair) {
        const ElementId* same = kvo::find(now, pair.first);
        return !same || *same != pair.second;
    });
    return partners;
}

CopyUpdate::CopyUpdate(BaseArray* row, int index, const kvo::Set<ElementId>& originals,
                       const kvo::Set<ElementId>& groups, const FormerElements& former)
    : TwinUpdate(row->getDocument(), former), m_row(row), m_index(index) {
    const Element* const* before = kvo::find(former, row->getId());
    m_isNewRise =
        before && *before &&
        !almostEqual(static_cast<const BaseArray*>(*before)->getStep().getOrigin().z, row->getStep().getOrigin().z);
    m_twins = getCopy().m_twins;
    kvo::Set<ElementId> left = getCopy().m_leftOut;
    for (const ElementId id : groups)
        if (const ElementId* twin = kvo::find(m_twins, id)) {
            m_groups[id] = *twin;
            left.insert(id);
        }
    m_originals = left.empty() ? originals : row->listOriginals(left);
    for (const auto& [original, twin] : m_twins)
        if (const auto* group = m_doc->getElementAs<ElementGroup>(twin),
            *first = m_doc->getElementAs<ElementGroup>(original);
            group && first)
            for (const ElementId id : group->listLost(*first))
                m_originals.erase(id);
    kvo::Set<ElementId> all = originals;
    for (const auto& [original, twin] : m_twins)
        all.insert(original);
    for (const ElementId id : all)
        if (row->isOnCopy(id, all))
            m_onCopies.insert(id);
    m_areOnFaces = !row->isInAFamily();
    m_way.trf = row->getWayTo(index);
    const double rise = m_way.trf.getOrigin().z;
    if (!m_isNewRise && vecAlmostEqual(m_way.trf.getZ(), {0.0, 0.0, 1.0}))
        m_way.partners = findLastingPartners(*m_doc, m_twins, rise == 0.0, former);
    if (const double now = getRise(*m_doc, m_way.partners); rise != 0.0 && now != 0.0)
        m_way.trf.setOrigin({m_way.trf.getOrigin().x, m_way.trf.getOrigin().y, now});
    m_way.partners.merge(findStoreyAbove(*m_doc, ElementId(), rise));
}

void CopyUpdate::noteSettings() {
    for (const auto& [twin, names] : getCopy().m_own)
        if (m_doc->getElement(twin))
            m_own.emplace(twin, m_doc->copyElement(twin));
}

Err CopyUpdate::takeOver() {
    m_row->preTouch();
    getCopy().m_twins = m_twins;
    // Elements that the copy no longer needs are deleted now that nothing depends on them any more.
    kvo::Set<ElementId> gone;
    for (const auto& [original, twin] : m_twins)
        if (!m_originals.count(original) && !isInGroup(twin))
            gone.insert(twin);
    if (!gone.empty())
        m_row->deleteTwins(std::move(gone));  // notifies the row, which removes them
    m_twins = getCopy().m_twins;
    Element* group = m_doc->getElement(m_row->getGroupId());
    for (const auto& [original, id] : m_twins) {
        Element* twin = m_doc->getElement(id);
        auto* plane = m_row->isInAFamily() ? asKindOf<SketchPlane>(twin) : nullptr;
        if (plane && !m_row->getStep().isTranslation() && !plane->getSketchId_().isValid() &&
            asKindOf<DatumPlane>(plane->getRefElem_())) {  // a copy in a ring leaves it
            plane->replacePlaneRefPreservingTrf(Owner<PlaneRef>(new DummyPlaneRef(plane->getFrame())));
            m_moving.insert(id);
        }
        if (auto* copied = isInGroup(id) ? nullptr : asKindOf<ElementGroup>(twin))
            copied->takeLevelsOf(m_doc->getElementAs<ElementGroup>(original));
        PEP::clearBindings(twin);  // they follow the original, even if they are higher
        if (auto* form = asKindOf<GenSweep>(twin))
            joinLikeOriginal(*m_doc->getElementAs<GenSweep>(original), form);
        if (group && !twin->getGroupId().isValid())
            group->getGroupHelperForWrite()->addMember(id);  // the row's own group
    }
    m_row->preTouch();  // repeated, because creating and deleting elements queries the row's references
    Arr<ElementId>& members = m_row->m_members[m_index];
    members.clear();
    for (const ElementId id : m_row->m_members[0])
        if (const ElementId* twin = kvo::find(m_twins, id))
            members.push_back(*twin);
    const TwinIds placed = listPlaced();
    const kvo::Set<ElementId> wanted = withPlacingElements(m_doc, {members.begin(), members.end()});
    for (const auto& [original, twin] : placed)
        if (wanted.count(twin) && !isInGroup(twin))
            m_moving.insert(twin);
    if (m_isNewRise) {  // hosts and faces are kept until the copy moves to another storey
        m_hosts.clear();
        m_faces.clear();
    }
    if (m_areOnFaces)
        filterFacesAfterMove(*m_doc, placed, m_way.trf, &m_faces);
    return Err_Success;
}

// Members of repeated groups are moved with their group, which finds their hosts itself. The exceptions are those whose
// original is hosted by a copy, such as a socket on the next room's wall: they would seem to move with their host.
TwinIds CopyUpdate::listPlaced() const {
    TwinIds placed = m_twins;
    std::erase_if(placed, [this](const auto& pair) {
        const Element* original = m_doc->getElement(pair.first);
        return original && m_twins.count(original->getGroupId()) && !m_onCopies.count(pair.first);
    });
    return placed;
}

bool CopyUpdate::isInGroup(ElementId twin) const {
    for (const Element* element = m_doc->getElement(twin); element; element = m_doc->getElement(element->getGroupId()))
        if (std::ranges::any_of(m_groups, [&](const auto& group) { return group.second == element->getId(); }))
            return true;
    return false;
}

// Settings that users gave to the group alone stay.
Err CopyUpdate::moveGroups() {
    for (const auto& [original, id] : m_groups) {
        const auto* first = m_doc->getElementAs<ElementGroup>(original);
        auto* group = m_doc->getElementAs<ElementGroup>(id);
        if (!first || !group)
            continue;
        SettingNames names = m_row->findDifferences(m_index, original, id);
        if (const SettingNames* own = kvo::find(getCopy().m_own, id))
            std::erase_if(names, [own](ElementId name) { return own->count(name) != 0; });
        RegisterSettings::copy(*first, group, &names);
        const Trf way = m_way.trf * group->getWayFrom(*first).trf.invert();
        const kvo::Set<ElementId> moved = withPlacingElements(m_doc, {id}), all = withMembersOfGroups(m_doc, moved);
        if (const Err err = way.isIdentity() ? Err_Success : transformTwins(m_doc, moved, way, nullptr, &all))
            return err;
    }
    return Err_Success;
}

void CopyUpdate::restoreSettings() {
    const FreePlacementScope placing;  // the copy may have to take another height although its group isn't modified
    for (const auto& [twin, state] : m_own) {
        Element* copy = m_doc->getElement(twin);
        const SettingNames* known = kvo::find(getCopy().m_own, twin);
        if (!copy || !known)
            continue;
        SettingNames names = *known;
        RegisterSettings::copy(*state, copy, &names);
        m_row->setOwnSettings(m_index, twin, std::move(names));
    }
}

// If a wall, floor or ceiling isn't repeated with the elements that it hosts, the copies are moved to the local one.
Err BaseArray::updateCopy(int index, const kvo::Set<ElementId>& originals, const kvo::Set<ElementId>& groups,
                          const FormerElements::Map& former) {
    CopyUpdate update(this, index, originals, groups, former);
    bool waits = false;
    Err err = update.run();
    if (!err)
        err = update.moveGroups();
    if (!err && !isInAFamily())
        err = update.findCarriers(false, &waits);
    if (waits && !err)
        callBeforeNextCall<&BaseArray::findCarriersOfAll>(*this);
    return err;
}

Err BaseArray::findCarriersOfAll() {
    bool waits = false;
    for (int i = 1; i < getCount(); ++i)
        if (const Err err = CopyUpdate(this, i, {}, {}, {}).findCarriers(true, &waits))
            return err;
    return Err_Success;
}
