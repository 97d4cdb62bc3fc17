/*
 * Pairs the ids of a family's elements with those of the project in two maps, one for each
 * direction. Setting either map derives the other, and changes to m_small2Big clear the plain-id
 * cache, which getSmall2BigMap fills again on demand. setBig2SmallMapFromOriginal and removePairs
 * first work out whether anything changes and call preTouchElement before they write; the other
 * setters make no such call.
 */
#include "TovelDB/Families/FamilyDocument.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/WriteAccess.h"

A_CLASS_DEF(FamilyDocument, AObject, A_CREATE)
A_FIELDS(FamilyDocument, 0, A_F(m_contentDocGUID), A_F(m_small2Big), A_F(m_big2Small), A_F(m_coreIds))

const kvo::Map<ElementId, ElementId>& FamilyDocument::getSmall2BigMap() const {
    // An empty cache means that it has yet to be built. The returned reference is to the cache
    // itself, so its contents vanish with the next change to the maps.
    if (m_small2BigIds.empty())
        for (const auto& [small, big] : m_small2Big)
            m_small2BigIds.emplace(small.id(), big);
    return m_small2BigIds;
}

void FamilyDocument::setSmall2BigMap(const ControlledConstDocAccess&, const kvo::Map<ElementId, ElementId>& map) {
    kvo::Map<ForeignElemRef, ElementId> small2Big;
    kvo::Map<ElementId, ForeignElemRef> big2Small;
    for (const auto& [small, big] : map) {  // in ascending order, so the lowest small id wins
        small2Big.emplace(small, big);
        // With 5 and 7 both mapped to 90, m_small2Big gets both pairs, while emplace keeps 90 to 5
        // here and ignores 7.
        big2Small.emplace(big, small);
    }
    // The new maps are built aside and the cache is cleared last, so `map` may be the reference
    // that getSmall2BigMap returned.
    m_small2Big.swap(small2Big);
    m_big2Small.swap(big2Small);
    m_small2BigIds.clear();
}

void FamilyDocument::setBig2SmallMap(const ControlledConstDocAccess&, const kvo::Map<ElementId, ForeignElemRef>& map) {
    m_big2Small = map;
    m_small2Big.clear();
    for (const auto& [big, small] : m_big2Small)
        m_small2Big.emplace(small, big);
    m_small2BigIds.clear();
}

void FamilyDocument::setBig2SmallMapFromOriginal(const kvo::Map<ElementId, ForeignElemRef>& original,
                                                 const kvo::Map<ElementId, ForeignElemRef>& copyOf,
                                                 const WriteAccess<FamilyDocument>& access, bool) {
    kvo::Map<ElementId, ForeignElemRef> map;
    // Joins the two maps on the original's big id: 100 to 7 in `original` and 100 to 250 in
    // `copyOf` give 250 to 7. Elements that have no copy here are dropped.
    for (const auto& [big, small] : original)
        if (const ForeignElemRef* copy = kvo::find(copyOf, big))
            map.emplace(copy->id(), small);
    // Avoids touching the element when the result is what it already holds.
    if (map == m_big2Small)
        return;
    access.preTouchElement();
    setBig2SmallMap(nullptr, map);
}

void FamilyDocument::addBig2SmallPairs(const ControlledConstDocAccess&,
                                       const kvo::Map<ElementId, ForeignElemRef>& pairs, bool replace) {
    m_small2BigIds.clear();
    for (const auto& [big, small] : pairs) {
        const auto [known, isNew] = m_big2Small.emplace(big, small);
        // Replacing 90 to 5 by 90 to 6 must also erase 5 from the other map, or 5 would still lead
        // to 90. Without `replace` a known big id is skipped in both maps.
        if (!isNew && replace) {
            m_small2Big.erase(known->second);
            known->second = small;
        }
        if (isNew || replace)
            m_small2Big[small] = big;
    }
}

void FamilyDocument::addBig2SmallElemIdMap(kvo::Map<ElementId, ElementId>* map) const {
    // The source is in ascending order, so the end is a good hint for an empty map; a poor hint
    // costs time but doesn't change the result.
    for (const auto& [big, small] : m_big2Small)
        map->emplace_hint(map->end(), big, small.id());
}

Arr<ElementId> FamilyDocument::removePairs(const FamilyBase*, const kvo::Closure1<ElementId, bool>& isBigIdGone,
                                           const WriteAccess<FamilyDocument>& access) {
    Arr<ElementId> removed;
    // The small ids are collected first because erasing here would invalidate the loop's iterator.
    // The closure is asked again for m_big2Small below, so it must give the same answer for an id
    // both times.
    for (const auto& [small, big] : m_small2Big)
        if (isBigIdGone(big))
            removed.append(small.id());
    if (removed.empty())
        return removed;
    access.preTouchElement();
    for (ElementId small : removed)
        m_small2Big.erase(ForeignElemRef(small));
    std::erase_if(m_big2Small, [&](const auto& pair) { return isBigIdGone(pair.first); });
    m_small2BigIds.clear();
    return removed;
}

void FamilyDocument::addCoreIds(const kvo::Set<ElementId>& ids) { m_coreIds.insert(ids.begin(), ids.end()); }

kvo::Map<ElementId, ElementId> ForeignElemRefMapUtil::toIdMap(const kvo::Map<ElementId, ForeignElemRef>& map) {
    kvo::Map<ElementId, ElementId> ids;
    for (const auto& [key, ref] : map)
        ids.emplace(key, ref.id());
    return ids;
}

kvo::Map<ElementId, ForeignElemRef> ForeignElemRefMapUtil::fromIdMap(const kvo::Map<ElementId, ElementId>& map) {
    kvo::Map<ElementId, ForeignElemRef> refs;
    for (const auto& [key, id] : map)
        refs.emplace(key, id);
    return refs;
}
