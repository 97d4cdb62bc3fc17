// Brings one copy of a row in line with the first member.
#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Instances/MemberOwner.h"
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
    // `originals` are the elements of the first member. `former` contains those that have changed, and the row itself,
    // as they were at the last update.
    CopyUpdate(BaseArray* row, int index, const kvo::Set<ElementId>& originals, const FormerElements& former);

protected:
    Err takeOver() override;
    void noteSettings() override;
    void restoreSettings() override;

private:
    ArrayCopy& getCopy() const { return m_row->m_copies[m_index - 1]; }

    BaseArray* const m_row;
    const int m_index;
    const bool m_isNewRise;                     // the copy moves to another storey
    kvo::Map<ElementId, Owner<Element>> m_own;  // former states of twins with settings of their own
    kvo::Set<ElementId> m_surplus;              // supports and the like that only the copy has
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

CopyUpdate::CopyUpdate(BaseArray* row, int index, const kvo::Set<ElementId>& originals, const FormerElements& former)
    : TwinUpdate(row->getDocument(), former), m_row(row), m_index(index), m_isNewRise(row->hasNewRise(former)) {
    m_twins = getCopy().m_twins;
    m_originals = getCopy().m_leftOut.empty() ? originals : row->listOriginals(getCopy().m_leftOut);
    m_areOnFaces = !row->isInAFamily();
    m_way.trf = row->getWayTo(index);
    const double rise = m_way.trf.getOrigin().z;
    if (!m_isNewRise && vecAlmostEqual(m_way.trf.getZ(), {0.0, 0.0, 1.0}))
        m_way.partners = findLastingPartners(*m_doc, m_twins, rise == 0.0, former);
    if (const double now = getRise(*m_doc, m_way.partners); rise != 0.0 && now != 0.0)
        m_way.trf.setOrigin({m_way.trf.getOrigin().x, m_way.trf.getOrigin().y, now});
    m_way.partners.merge(findStoreyAbove(*m_doc, ElementId(), rise));
}

// A copied handrail or truss can have members that the first one doesn't: it has another type, or has just adapted to a
// changed one by itself. It loses them when it is replaced, and then gets new ones.
void CopyUpdate::noteSettings() {
    kvo::Set<ElementId> twins;
    for (const auto& [original, twin] : m_twins)
        twins.insert(twin);
    for (const ElementId twin : twins)
        if (const auto* owner = m_doc->getElementAs<MemberOwner>(twin))
            for (const auto& [place, id] : owner->getMembers())
                if (const Element* member = m_doc->getElement(id);
                    member && member->isLockedByElement() && !twins.count(id))
                    m_surplus.insert(id);
    for (const auto& [twin, names] : getCopy().m_own)
        if (m_doc->getElement(twin))
            m_own.emplace(twin, m_doc->copyElement(twin));
}

Err CopyUpdate::takeOver() {
    m_row->preTouch();
    getCopy().m_twins = m_twins;
    // Elements that the copy no longer needs are deleted now that nothing depends on them any more.
    kvo::Set<ElementId> gone = std::move(m_surplus);
    for (const auto& [original, twin] : m_twins)
        if (!m_originals.count(original))
            gone.insert(twin);
    if (!gone.empty())
        m_row->deleteTwins(std::move(gone));  // notifies the row, which removes them
    m_twins = getCopy().m_twins;
    auto* group = m_doc->getElementAs<ElementGroup>(m_row->getGroupId());
    for (const auto& [original, id] : m_twins) {
        Element* twin = m_doc->getElement(id);
        auto* plane = m_row->isInAFamily() ? asKindOf<SketchPlane>(twin) : nullptr;
        if (plane && !m_row->getStep().isTranslation() && !plane->getSketchId_().isValid() &&
            asKindOf<DatumPlane>(plane->getRefElem_())) {  // a copy in a ring leaves it
            plane->replacePlaneRefPreservingTrf(Owner<PlaneRef>(new DummyPlaneRef(plane->getFrame())));
            m_moving.insert(id);
        }
        PEP::clearBindings(twin);  // they follow the original, even if they are higher
        if (auto* form = asKindOf<GenSweep>(twin))
            joinLikeOriginal(*m_doc->getElementAs<GenSweep>(original), form);
        if (group && !twin->getGroupId().isValid())
            group->addCreatedMember(id);  // the row's own group
    }
    const Arr<ElementId> members = m_row->getMember(m_index);
    kvo::Set<ElementId> wanted(members.begin(), members.end());
    MemberOwner::addFreeMembers(*m_doc, &wanted);
    wanted = withPlacingElements(m_doc, wanted);
    for (const auto& [original, twin] : m_twins)
        if (wanted.count(twin))
            m_moving.insert(twin);
    if (m_isNewRise) {  // hosts and faces are kept until the copy moves to another storey
        m_hosts.clear();
        m_faces.clear();
    }
    if (m_areOnFaces)
        filterFacesAfterMove(*m_doc, m_twins, m_way.trf, &m_faces);
    return Err_Success;
}

void CopyUpdate::restoreSettings() {
    const FreePlacementScope placing;  // the copy may have to take another height although its group isn't modified
    for (const bool isRaisedWall : {false, true})  // these come last, because they raise their doors and windows
        for (const auto& [twin, state] : m_own) {
            Element* copy = m_doc->getElement(twin);
            const SettingNames* known = kvo::find(getCopy().m_own, twin);
            if (!copy || !known || (known->count(Setting::Base) != 0) != isRaisedWall)
                continue;
            SettingNames names = *known;
            RegisterSettings::copy(*state, copy, &names);
            m_row->setOwnSettings(m_index, twin, std::move(names));
        }
}

// If a wall, floor or ceiling isn't repeated with the elements that it hosts, the copies are moved to the local one.
Err BaseArray::updateCopy(int index, const kvo::Set<ElementId>& originals, const FormerElements::Map& former) {
    CopyUpdate update(this, index, originals, former);
    bool waits = false;
    Err err = update.run();
    if (!err && !isInAFamily())
        err = update.findCarriers(false, &waits);
    if (waits && !err)
        callBeforeNextCall<&BaseArray::findCarriersOfAll>(*this);
    return err;
}

Err BaseArray::findCarriersOfAll() {
    bool waits = false;
    for (int i = 1; i < getCount(); ++i)
        if (const Err err = CopyUpdate(this, i, {}, {}).findCarriers(true, &waits))
            return err;
    return Err_Success;
}
