#include "Formex/EdgeNames.h"

#include "Formex/GeomEdit.h"

#include <algorithm>
#include <tuple>
#include <vector>

namespace {
struct Unnamed {
    int low, high;  // the ids of the faces
    Edge* edge;
    double place = 0;
};

// The edges between the same two faces, in order along the line in which these meet.
void sortAlong(std::vector<Unnamed>::iterator begin, std::vector<Unnamed>::iterator end) {
    auto middleOf = [](const Unnamed& item) {
        XYZ middle;
        item.edge->evalxyz(0.5, &middle);
        return middle;
    };
    XYZ middle = middleOf(*begin);
    const Face* low = begin->edge->getFace(begin->edge->getFace(0)->getTag() == begin->low ? 0 : 1);
    XYZ along = vecCross(low->getNormal(middle), begin->edge->getOtherFace(low)->getNormal(middle));
    if (vecUnit(&along))
        along = {1, 0, 0};
    for (auto item = begin; item != end; ++item)
        item->place = vecDot(middleOf(*item), along);
    std::stable_sort(begin, end, [&](const Unnamed& a, const Unnamed& b) {
        if (std::fabs(a.place - b.place) > 1e-6)
            return a.place < b.place;
        XYZ p = middleOf(a), q = middleOf(b);  // as around a circle
        return std::tie(p.x, p.y, p.z) < std::tie(q.x, q.y, q.z);
    });
}

void nameNewEdges(Geometry& geometry) {
    GeomGenerator* generator = geometry.getGenerator();
    if (!generator)
        return;
    std::vector<Unnamed> unnamed;
    std::vector<bool> taken(generator->getGeomTableForWrite().getMaxId() + 1);
    for (int i = 0; i < geometry.getNumEdges(); ++i) {
        Edge* edge = geometry.getEdge(i);
        if (int tag = edge->getTag(); tag >= 0 && tag < int(taken.size()))
            taken[tag] = true;
        if (edge->getTag() != -1 || !edge->getFace(0) || !edge->getFace(1))
            continue;
        int a = edge->getFace(0)->getTag(), b = edge->getFace(1)->getTag();
        if (a != -1 && b != -1)
            unnamed.push_back({std::min(a, b), std::max(a, b), edge});
    }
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
            for (int id = generator->getEdgeId(history); id >= 0 && id < int(taken.size()) && taken[id]; id = generator->getEdgeId(history))
                history.setKey(3, ++number);  // an edge that was there before has that name
            generator->updateForEdge(begin->edge, history);
        }
    }
}
}  // namespace

void finishAndNameEdges(Geometry& geometry, bool idsChanged) {
    GeomEdit edit(geometry);
    edit.dropLooseEdges();
    nameNewEdges(geometry);
    edit.finish(idsChanged);
}
