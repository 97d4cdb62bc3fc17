/*
 * Searches a graphics tree depth first for the node that carries the tag of a pick, collecting the
 * path and the transform on the way. PickSearch::find tests a node and passes it to findBelow,
 * which calls find again for whatever hangs below it. The caller's outputs are written only after
 * a hit. getGNodeFromPick doesn't search: it takes the element from the pick and resolves the
 * reference.
 */
#include "TovelDB/Document/FindPickInGRep.h"

#include "Formex/Geometry.h"
#include "Pictal/GInstance.h"
#include "Pictal/GInstanceWalk.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/GeomRef.h"

namespace {

class PickSearch {
public:
    PickSearch(const Pick& pick, bool insideInstances, Arr<const GNode*>* path)
        : m_pick(pick), m_insideInstances(insideInstances), m_path(path) {}

    // `trf` maps the node's coordinates to the element's; on success, it maps those of the result.
    bool find(const GNode* node, Trf* trf, bool isInside) {
        if (!node)
            return false;
        m_path->push_back(node);
        // Equal tags aren't enough: a pick in an instance matches only nodes reached through an
        // instance, and other picks only nodes outside.
        if ((isInside == m_pick.isInstance() && node->getTag() == m_pick.getTag()) || findBelow(node, trf, isInside))
            return true;
        // Each failed branch removes its own node, so after a hit the path holds just the chain
        // from the root to the match.
        m_path->pop_back();
        return false;
    }

private:
    bool findBelow(const GNode* node, Trf* trf, bool isInside) {
        for (int i = 0; i < node->numSubNodes(); ++i)
            if (find(node->getSubNode(i), trf, isInside))
                return true;
        if (const auto* solid = asKindOf<Geometry>(node)) {
            for (int i = 0; i < solid->getNumFaces(); ++i)
                if (find(solid->getFace(i), trf, isInside))
                    return true;
            for (int i = 0; i < solid->getNumEdges(); ++i)
                if (find(solid->getEdge(i), trf, isInside))
                    return true;
        }
        const auto* instance = asKindOf<GInstance>(node);
        if (!instance || !m_insideInstances || !m_pick.isInstance())
            return false;
        const GInstanceWalk walk(*instance);
        // Works on a copy, so a miss leaves the caller's transform as it was. The instance's
        // transform is applied first and the outer one second, which lets nested instances
        // accumulate.
        Trf inside = *trf * instance->getTrf();
        if (!find(walk.getGRep(), &inside, true))
            return false;
        *trf = inside;
        return true;
    }

    const Pick& m_pick;
    bool m_insideInstances;
    Arr<const GNode*>* m_path;
};

}  // namespace

bool findPickInGRep(const GRep* grep, const Pick& pick, bool insideInstances, const DBView*, const GView*,
                    Arr<const GNode*>* path, Trf* trf) {
    Arr<const GNode*> found;
    Trf placed;
    if (!pick.numTags() || !PickSearch(pick, insideInstances, &found).find(grep, &placed, false))
        return false;
    if (path)
        *path = found;
    if (trf)
        *trf = placed;
    return true;
}

const GNode* getGNodeFromPick(const ADocument* doc, const Pick& pick, const GeomRef& ref, ElementId, Trf* trf) {
    const Element* element = doc->getElement(pick.getElemId());
    return element ? getGNodeFromGeomRef(element, ref, trf) : nullptr;
}
