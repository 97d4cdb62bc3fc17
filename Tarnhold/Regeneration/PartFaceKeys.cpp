/*
 * Gives the faces and edges of a part keys that don't depend on how its type numbers them, and
 * puts such keys into older histories. getPartFaceKeys() walks the part's graphics, traces each
 * tag back through the part's copy step and the type's base step, and hashes what it finds.
 * replacePartFaceTags() looks up the tags in copied histories and replaces them by the keys. Both
 * rely on keys being higher than all tags.
 */
#include "Regeneration/PartFaceKeys.h"

#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/FamilyContent/ArrMembHistTable.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Types/FamilySymbol.h"

#include <initializer_list>
#include <utility>
#include <vector>

namespace {

constexpr int kFirstKey = 0x40000000;  // no tag is as high

// Files contain the result, so it must not change.
int makeKey(std::initializer_list<int> source) {
    // The product wraps modulo 2^64, and the shift brings its high bits down to the low 30 bits
    // that are kept. The order of the numbers matters. With bit 30 set, results lie between
    // 0x40000000 and 0x7FFFFFFF, so they are positive.
    unsigned long long hash = 0;
    for (const int number : source) {
        hash = (hash ^ unsigned(number)) * 0x9E3779B97F4A7C15u;
        hash ^= hash >> 32;
    }
    return kFirstKey | int(hash & (kFirstKey - 1));
}

class PartFaceKeys {
public:
    PartFaceKeys(const FamilyInstance& part, const FamilySymbol& type)
        : m_copy(CopyGeomToInstGStep::getCopyStep(&part)), m_type(type.getFamSymBaseGStep()) {
        if (const ArrMembHistTable* members = type.getArrMembHistTable())
            m_arrayMembers = members->getPlaces();
    }

    void addAll(const GNode& node) {
        if (const auto* solid = asKindOf<Geometry>(&node)) {
            for (int i = 0; i < solid->getNumFaces(); ++i)
                add<FaceHist>(solid->getFace(i)->getTag(), FaceHistoryKind::CopiedFace);
            for (int i = 0; i < solid->getNumEdges(); ++i)
                add<EdgeHist>(solid->getEdge(i)->getTag(), EdgeHistoryKind::CopiedEdge);
        }
        for (int i = 0; i < node.numSubNodes(); ++i)
            addAll(*node.getSubNode(i));
    }
    // Moves the map out, so it is called once, after addAll().
    kvo::Map<int, int> take() { return std::move(m_keys); }

private:
    template <class Hist>
    void add(int tag, int copied) {
        // Faces and edges share one map. A tag that occurs again keeps its first key.
        if (tag < 0 || m_keys.contains(tag))
            return;
        int key = getKey<Hist>(tag, copied);
        // If two pieces both give 0x40000005, the second gets 0x40000006. Which one is second
        // depends on the order in addAll(), so changing that order would change keys.
        while (!m_used.insert(key).second)  // a cut can divide a face
            key = kFirstKey | (key + 1);
        m_keys[tag] = key;
    }

    // The part has its own solids if it is cut or joined in the family. Faces that were created by this belong to the
    // part, not to its type. Members of arrays have their own indices in each type, too.
    template <class Hist>
    int getKey(int tag, int copied) const {
        // The part's history leads to the tag in the type, and the type's history to the origin of
        // the face. Where the trail ends, the last tag is hashed alone: if part tag 40 was copied
        // from 7 and the type has no history for 7, the key is made from 7.
        Hist history;
        if (m_copy && (!findHistory(*m_copy, tag, &history) || history.getType() != copied))
            return makeKey({tag});
        const int ofType = m_copy ? history[1] : tag;
        if (!m_type || !findHistory(*m_type, ofType, &history))
            return makeKey({ofType});
        const auto* place = history.getType() == copied ? kvo::find(m_arrayMembers, history[2]) : nullptr;
        return place ? makeKey({copied, history[1], (*place)[0], (*place)[1], (*place)[2]})
                     : makeKey({history[0], history[1], history[2]});
    }
    static bool findHistory(const GeomStep& step, int tag, FaceHist* history) {
        return step.getFaceHistForId(tag, history);
    }
    static bool findHistory(const GeomStep& step, int tag, EdgeHist* history) {
        return step.getEdgeHistForId(tag, history);
    }

    // Null if the part has no copy step; its tags are then taken as those of the type.
    const CopyGeomToInstGStep* m_copy;
    const GeomStep* m_type;
    kvo::Map<int, std::array<int, 3>> m_arrayMembers;
    kvo::Map<int, int> m_keys;
    kvo::Set<int> m_used;
};

}  // namespace

kvo::Map<int, int> getPartFaceKeys(const FamilyInstance& part, const FamilySymbol& type, const GNode& graphics) {
    PartFaceKeys keys(part, type);
    keys.addAll(graphics);
    return keys.take();
}

namespace {
// Replaces the tags in all histories of one kind.
template <class Hist, class Replace>
void replaceTags(const GeomHistTable& histories, int copied,
                 const kvo::Map<int, const kvo::Map<int, int>*>& keysOfMembers, const Replace& replace) {
    // Changes are collected first, so that the table isn't modified while its rows are being read.
    std::vector<std::pair<int, Hist>> replaced;
    for (int row = 0; row < histories.size(); ++row) {
        Hist history(histories.getKeys(row));
        const auto* keys = history.getType() == copied ? kvo::find(keysOfMembers, history[2]) : nullptr;
        // A renewed history holds a key here instead of a tag, so it isn't found and stays as it
        // is.
        const int* key = keys ? kvo::find(**keys, history[1]) : nullptr;
        if (!key)
            continue;
        // If member 3 maps tag 12 to 0x40000ABC, a copied history with 12 at [1] and 3 at [2] gets
        // 0x40000ABC at [1], under the same id.
        history[1] = *key;
        // If the table already has the new history, this row keeps its old one, which avoids a
        // duplicate.
        if (histories.findId(history.data()) < 0)
            replaced.push_back({histories.getId(row), history});
    }
    for (const auto& [id, history] : replaced)
        replace(id, history);
}
}  // namespace

void replacePartFaceTags(GeomGenerator* generator, const kvo::Map<int, const kvo::Map<int, int>*>& keysOfMembers) {
    replaceTags<FaceHist>(generator->getFaceHists(), FaceHistoryKind::CopiedFace, keysOfMembers,
                          [&](int id, const FaceHist& history) { generator->replaceFaceHist(id, history); });
    replaceTags<EdgeHist>(generator->getEdgeHists(), EdgeHistoryKind::CopiedEdge, keysOfMembers,
                          [&](int id, const EdgeHist& history) { generator->replaceEdgeHist(id, history); });
}
