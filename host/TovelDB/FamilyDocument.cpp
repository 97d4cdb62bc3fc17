// Holds the mapping between elements of a family's document and those of the project in both
// directions. The setters replace one map and derive the other, while addBig2SmallPairs merges
// pairs and removePairs drops those whose project element is gone. The maps needn't mirror each
// other exactly, since several small ids may share a big one.
#define A_SOURCE "Family\\FamilyDocument"
#include "TovelDB/FamilyDocument.h"

#include "Ostrel/ADDTable.h"
A_CLASS_DEF(FamilyDocument, AObject, A_CREATE)
A_FIELDS(FamilyDocument, 0, A_F(m_contentDocGUID), A_F(m_small2Big), A_F(m_big2Small), A_F(m_coreIds))

void FamilyDocument::setSmall2BigMap(const ADocument*, const kvo::Map<ElementId, ElementId>& map) {
    m_small2Big = map;
    m_big2Small.clear();
    for (const auto& [small, big] : map)  // ascending: the lowest small id comes first and stays
        m_big2Small.emplace(big, small);
}

void FamilyDocument::setBig2SmallMap(const ADocument*, const kvo::Map<ElementId, ElementId>& map) {
    m_big2Small = map;
    m_small2Big.clear();
    // If two big ids share a small one, the first stays: {100: 5, 101: 5} derives {5: 100}.
    for (const auto& [big, small] : map)
        m_small2Big.emplace(small, big);
}

void FamilyDocument::addBig2SmallPairs(const ADocument* big, const kvo::Map<ElementId, ElementId>& pairs, bool replace) {
    kvo::Map<ElementId, ElementId> map = m_big2Small;
    for (const auto& [bigId, smallId] : pairs) {
        if (replace)
            map[bigId] = smallId;
        else
            map.emplace(bigId, smallId);
    }
    // Small ids beyond the first of a big one stay known.
    kvo::Map<ElementId, ElementId> small2Big = m_small2Big;
    // Clears m_small2Big, which is why it was copied before.
    setBig2SmallMap(big, map);
    // Suppose 5 and 8 both stand for 100, with 100 mapped to 5. Adding 200: 9 derives 5 and 9, and
    // this loop restores 8. emplace leaves the pairs just derived untouched.
    for (const auto& [smallId, bigId] : small2Big)
        if (map.find(bigId) != map.end())
            m_small2Big.emplace(smallId, bigId);
}

void FamilyDocument::clearSmall2BigMap() {
    m_small2Big.clear();
    m_big2Small.clear();
}

void FamilyDocument::removePairs(const kvo::Closure1<ElementId, bool>& isBigIdGone, Arr<ElementId>* removedSmallIds) {
    for (auto it = m_small2Big.begin(); it != m_small2Big.end();) {
        if (!isBigIdGone(it->second)) {
            ++it;
            continue;
        }
        if (removedSmallIds)
            removedSmallIds->append(it->first);
        // erase returns the next position, so the loop advances only for pairs that are kept.
        it = m_small2Big.erase(it);
    }
    std::erase_if(m_big2Small, [&](const auto& pair) { return isBigIdGone(pair.first); });
}

void FamilyDocument::addCoreIds(const kvo::Set<ElementId>& ids) { m_coreIds.insert(ids.begin(), ids.end()); }
