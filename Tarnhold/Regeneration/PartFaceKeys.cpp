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
                add(solid->getFace(i)->getTag(), &PartFaceKeys::getFaceKey);
            for (int i = 0; i < solid->getNumEdges(); ++i)
                add(solid->getEdge(i)->getTag(), &PartFaceKeys::getEdgeKey);
        }
        for (int i = 0; i < node.numSubNodes(); ++i)
            addAll(*node.getSubNode(i));
    }
    kvo::Map<int, int> take() { return std::move(m_keys); }

private:
    void add(int tag, int (PartFaceKeys::*getKey)(int) const) {
        if (tag < 0 || m_keys.contains(tag))
            return;
        int key = (this->*getKey)(tag);
        while (!m_used.insert(key).second)  // a cut can divide a face
            key = kFirstKey | (key + 1);
        m_keys[tag] = key;
    }

    // The part has its own solids if it is cut or joined in the family. Faces that were created by this belong to the
    // part, not to its type.
    int getFaceKey(int tag) const {
        FaceHist history;
        if (!m_copy)
            return getKeyInType(tag);
        return m_copy->getFaceHistForIdAndType(tag, FaceHistoryKind::CopiedFace, &history) ? getKeyInType(history[1])
                                                                                           : makeKey({tag});
    }
    int getEdgeKey(int tag) const {
        EdgeHist history;
        if (!m_copy)
            return getEdgeKeyInType(tag);
        const bool isCopy = m_copy->getEdgeHistForId(tag, &history) && history.getType() == EdgeHistoryKind::CopiedEdge;
        return isCopy ? getEdgeKeyInType(history[1]) : makeKey({tag});
    }
    int getKeyInType(int tag) const {
        FaceHist history;
        if (!m_type || !m_type->getFaceHistForId(tag, &history))
            return makeKey({tag});
        return makeKeyOf(history, FaceHistoryKind::CopiedFace);
    }
    int getEdgeKeyInType(int tag) const {
        EdgeHist history;
        if (!m_type || !m_type->getEdgeHistForId(tag, &history))
            return makeKey({tag});
        return makeKeyOf(history, EdgeHistoryKind::CopiedEdge);
    }
    // Members of arrays have their own indices in each type, too.
    template <class Hist>
    int makeKeyOf(const Hist& history, int copied) const {
        const auto* place = history.getType() == copied ? kvo::find(m_arrayMembers, history[2]) : nullptr;
        return place ? makeKey({copied, history[1], (*place)[0], (*place)[1], (*place)[2]})
                     : makeKey({history[0], history[1], history[2]});
    }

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
    std::vector<std::pair<int, Hist>> replaced;
    for (int row = 0; row < histories.size(); ++row) {
        Hist history(histories.getKeys(row));
        const auto* keys = history.getType() == copied ? kvo::find(keysOfMembers, history[2]) : nullptr;
        const int* key = keys ? kvo::find(**keys, history[1]) : nullptr;
        if (!key)
            continue;
        history[1] = *key;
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
