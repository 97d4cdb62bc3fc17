// Positions copies, and finds their hosts there.
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Instances/TwinCarriers.h"
#include "Ostrel/VecOps.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Transactions/CallLater.h"

#include <algorithm>

// All steps are the same, so a row on a wall that becomes curved stays straight.
static Trf repeatStep(const Trf& step, int count) {
    Trf way;
    for (int i = 0; i < count; ++i)
        way = step * way;
    return way;
}

Trf BaseArray::getWayTo(int index) const { return repeatStep(m_step, m_copies[index - 1].m_place); }

Trf BaseArray::getFormerStep(const FormerOriginals& former) const {
    const Element* const* self = kvo::find(former, getId());
    return self && *self ? static_cast<const BaseArray*>(*self)->m_step : m_step;
}

// Members of repeated groups are moved with their group, which finds their hosts itself. The exceptions are those whose
// original is hosted by this copy, such as a socket on the next room's wall: they would seem to move with their host.
TwinIds BaseArray::listTwinsWithoutMembers(int index) const {
    const TwinIds& all = m_copies[index - 1].m_twins;
    kvo::Set<ElementId> copies;
    for (const auto& [original, twin] : all)
        copies.insert(twin);
    TwinIds twins = all;
    std::erase_if(twins, [&](const auto& pair) {
        const Element* original = getDocument()->getElement(pair.first);
        return original && all.count(original->getGroupId()) && !copies.count(findHost(*getDocument(), original));
    });
    return twins;
}

// The hosts determined by the array, by copy.
TwinIds BaseArray::findOwnHosts(int index, const FormerOriginals& former) const {
    const ADocument* doc = getDocument();
    TwinIds hosts;
    if (isInAFamily())
        return hosts;
    for (const auto& [id, twin] : listTwinsWithoutMembers(index)) {
        const auto *original = doc->getElementAs<Instance>(id), *copy = doc->getElementAs<Instance>(twin);
        const ElementId now = findHost(*doc, original), own = findHost(*doc, copy);
        const Element* const* found = kvo::find(former, id);
        const auto* formerOriginal = found && *found ? asKindOf<const Instance>(*found) : original;
        const SettingNames* settings = kvo::find(m_copies[index - 1].m_own, twin);
        if (original && own.isValid() && own != now && findHost(*doc, formerOriginal) == now &&
            !(settings && settings->count(Setting::Host)))
            hosts[twin] = own;
    }
    return hosts;
}

bool BaseArray::hasNewRise(const FormerOriginals& former) const {
    return !almostEqual(getFormerStep(former).getOrigin().z, m_step.getOrigin().z);
}

// Maps the storeys of the originals to those of the copy, including elements without their own level, such as ducts and
// pipes.
static LevelPartners findStoreys(const ADocument& doc, const TwinIds& twins,
                                 const kvo::Map<ElementId, const Element*>& former) {
    LevelPartners storeys = findLevelPartners(doc, twins, former);
    for (const auto& [id, twinId] : twins) {
        const Element* const* before = kvo::find(former, id);
        const Element *original = before && *before ? *before : doc.getElement(id), *twin = doc.getElement(twinId);
        const ElementId from = original && twin ? getStoreyId(*original) : ElementId();
        if (const ElementId to = from.isValid() ? getStoreyId(*twin) : ElementId(); to.isValid())
            storeys.emplace(from, to);
    }
    return storeys;
}

// The heights of levels may have changed since. This can be determined as long as the originals stay on their levels.
Trf BaseArray::getTransformToCopy(int index, const FormerOriginals& former) const {
    const ADocument& doc = *getDocument();
    const ArrayCopy& copy = m_copies[index - 1];
    Trf way = getWayTo(index);
    if (hasNewRise(former) || !vecAlmostEqual(way.getZ(), {0.0, 0.0, 1.0}))
        return way;
    const LevelPartners before = findStoreys(doc, copy.m_twins, former);
    for (const auto& [level, partner] : findStoreys(doc, copy.m_twins, {}))
        if (const ElementId* same = kvo::find(before, level); level != partner && same && *same == partner) {
            way.setOrigin({way.getOrigin().x, way.getOrigin().y, getRise(doc, level, partner)});
            break;
        }
    return way;
}

Err BaseArray::moveCopyToPlace(int index, const Trf& way, const LevelPartners& levels, TwinIds ownFaces) {
    ADocument* doc = getDocument();
    const TwinIds twins = listTwinsWithoutMembers(index);
    kvo::Set<ElementId> moving, staying;
    if (!isInAFamily()) {
        filterFacesAfterMove(*doc, twins, way, &ownFaces);
        for (const auto& [twin, face] : ownFaces)
            staying.insert(twin);
        moving = detachFromFaces(doc, twins, staying);
    }
    const kvo::Set<ElementId> wanted = withPlacingElements(doc, {m_members[index].begin(), m_members[index].end()});
    for (const auto& [original, twin] : twins)
        if (wanted.count(twin))
            moving.insert(twin);
    const double rise = getWayTo(index).getOrigin().z;
    const Err err = transformToStorey(doc, moving, {way, rise, levels});
    return err ? err : returnToFaces(doc, twins, way, ownFaces);
}

// If a wall, floor or ceiling isn't repeated with the elements that it hosts, the copies are moved to the local one.
Err BaseArray::findCarriers(int index, bool isRegenerated, const TwinIds& ownHosts) {
    const Trf way = getTransformToCopy(index, {});
    TwinIds originals;
    for (const auto& [original, twin] : listTwinsWithoutMembers(index))
        originals[twin] = original;
    bool waits = false;
    const Err err = findCarriersOfTwins(getDocument(), originals, ownHosts, way, isRegenerated, &waits);
    if (waits && !err)
        callBeforeNextCall<&BaseArray::findCarriersOfAll>(*this);
    return err;
}

Err BaseArray::findCarriersOfAll() {
    for (int i = 1; i < getCount(); ++i)
        if (const Err err = findCarriers(i, true, {}))
            return err;
    return Err_Success;
}
