/*
 * Gives new edges ids that follow from the ids of the two faces they connect, plus a number where
 * the same pair of faces meets more than once. nameEdges() first records the ids in use, then
 * groups the unnamed edges by their pair of faces, sorts each group by position and numbers it.
 * finishAndNameEdges() does this for a whole solid, between dropping loose edges and putting the
 * rest in order.
 */
#include "Formex/EdgeNames.h"

#include "Formex/GeomEdit.h"

#include <algorithm>
#include <tuple>
#include <vector>

namespace {
struct Unnamed {
    // low is never greater than high, so a pair compares equal whichever side of the edge each
    // face is on.
    int low, high;  // ids of the faces
    const Face *lowFace, *highFace;
    Edge* edge;
    // Only set by sortAlong(), for groups of several edges.
    double place = 0;
};

// Sorts the common edges of two faces along the intersection of these faces.
void sortAlong(std::vector<Unnamed>::iterator begin, std::vector<Unnamed>::iterator end) {
    auto middleOf = [](const Unnamed& item) {
        XYZ middle;
        item.edge->evalxyz(0.5, &middle);
        return middle;
    };
    XYZ middle = middleOf(*begin);
    // The order of the factors follows the face ids, so the direction doesn't depend on how the
    // edges run. With normals z and x it is y, and the edges are sorted by the y of their middles.
    XYZ along = vecCross(begin->lowFace->getNormal(middle), begin->highFace->getNormal(middle));
    // Parallel normals give no direction, for instance where the faces touch tangentially. The x
    // axis then serves instead.
    if (vecUnit(&along))
        along = {1, 0, 0};
    for (auto item = begin; item != end; ++item)
        item->place = vecDot(middleOf(*item), along);
    std::stable_sort(begin, end, [&](const Unnamed& a, const Unnamed& b) {
        if (std::fabs(a.place - b.place) > 1e-6)
            return a.place < b.place;
        XYZ p = middleOf(a), q = middleOf(b);  // for instance round a circle
        return std::tie(p.x, p.y, p.z) < std::tie(q.x, q.y, q.z);
    });
}

// The cutter's face that contains an edge.
const Face* findFaceAt(const Geometry& cutter, const Edge& edge) {
    XYZ middle;
    edge.evalxyz(0.5, &middle);
    for (int i = 0; i < cutter.getNumFaces(); ++i) {
        const Face* face = cutter.getFace(i);
        double distance = 0;
        int state = 0;
        // The middle must lie on the face's surface and also within its loops. A point on the
        // boundary counts, as its state isn't 0 either. The first such face wins.
        if (!face->projectPntToSurf(middle, nullptr, &distance) &&
            std::fabs(distance) <= cutter.getEpsCntrl().getVertexEps() &&
            !face->pntxyzWithinFace(middle, cutter.getEpsCntrl(), &state) && state)
            return face;
    }
    return nullptr;
}

void nameNewEdges(Geometry& geometry, const Geometry* cutter) {
    GeomGenerator* generator = geometry.getGenerator();
    if (!generator)
        return;
    std::vector<Edge*> edges;
    // Edges that already have an id are passed too, so that their ids count as taken.
    for (int i = 0; i < geometry.getNumEdges(); ++i)
        edges.push_back(geometry.getEdge(i));
    TakenIds taken;
    nameEdges(generator, edges, &taken, cutter);
}
}  // namespace

void TakenIds::set(int id, bool isTaken) {
    // Grows to about twice the need, so that rising ids don't cause a resize each time: id 10
    // makes room for 21. The id -1 of an unnamed edge passes both tests without effect.
    if (id >= int(m_ids.size()))
        m_ids.resize(2 * id + 1);
    if (id >= 0)
        m_ids[id] = isTaken;
}

void nameEdges(GeomGenerator* generator, const std::vector<Edge*>& edges, TakenIds* taken, const Geometry* cutter) {
    std::vector<Unnamed> unnamed;
    for (Edge* edge : edges) {
        // This loop only collects. Naming starts after it, when the ids of all given edges are
        // known.
        taken->set(edge->getTag());
        const Face *low = edge->getFace(0), *high = edge->getFace(1);
        if (edge->getTag() != -1 || (!low && !high))
            continue;
        if (!low || !high) {
            low = low ? low : high;
            high = cutter ? findFaceAt(*cutter, *edge) : nullptr;
        }
        // Without two faces that have ids there is nothing to derive a name from, and the edge
        // stays unnamed.
        if (!high || low->getTag() == -1 || high->getTag() == -1)
            continue;
        if (high->getTag() < low->getTag())
            std::swap(low, high);
        unnamed.push_back({low->getTag(), high->getTag(), low, high, edge});
    }
    // Brings edges with the same pair of faces together, as the grouping below expects.
    std::stable_sort(unnamed.begin(), unnamed.end(), [](const Unnamed& a, const Unnamed& b) {
        return std::tie(a.low, a.high) < std::tie(b.low, b.high);
    });
    for (auto begin = unnamed.begin(); begin != unnamed.end();) {
        auto end = std::find_if(begin, unnamed.end(), [&](const Unnamed& item) {
            return item.low != begin->low || item.high != begin->high;
        });
        if (end - begin > 1)
            sortAlong(begin, end);
        for (int number = 0; begin != end; ++begin, ++number) {
            EdgeHist history(EdgeHistoryKind::FaceMeeting, begin->low, begin->high, number);
            // Skipped numbers stay skipped for the rest of the group: if 0 is taken, the first
            // edge gets 1 and the next one starts at 2.
            while (taken->contains(generator->getEdgeId(history)))
                history.setKey(3, ++number);  // an existing edge already has that name
            taken->set(generator->updateForEdge(begin->edge, history));
            GeomEdit::putOutOfOrder(begin->edge);
        }
    }
}

void runAlongOlderFace(const std::vector<Edge*>& edges) {
    for (Edge* edge : edges) {
        const Face *forward = edge->getFace(0), *back = edge->getFace(1);
        // With face 7 on side 0 and face 3 on side 1, the edge is flipped. An edge with a single
        // face is left alone.
        if (forward && back && unsigned(back->getTag()) < unsigned(forward->getTag()))  // faces without an id come last
            GeomEdit::flip(edge);
    }
}

void finishAndNameEdges(Geometry& geometry, bool idsChanged, const Geometry* cutter) {
    GeomEdit edit(geometry);
    // Loose edges go first, so that they neither get names nor block ids. Ordering comes last,
    // when the ids are final.
    edit.dropLooseEdges();
    nameNewEdges(geometry, cutter);
    edit.putInOrder(idsChanged);
}
