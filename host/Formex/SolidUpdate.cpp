/*
 * Carries the result of a kernel operation over to the target solid, so that surviving faces and
 * edges keep their identity. SolidUpdate::applyAll() hands the work to SolidUpdater::run(), which
 * sorts the result's edges by the solid they come from, lets pieces of the target's edges inherit
 * from them, moves the new loops into the target's own faces and then names the rest solid by
 * solid. These steps share m_steps and m_takenIds and must run in this order. The result is
 * emptied on the way, so an update can be applied only once.
 */
#include "Formex/SolidUpdate.h"

#include "Formex/EdgeNames.h"
#include "Formex/GeomEdit.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <set>

using Source = KernelResult::Source;

namespace {
XYZ middleOf(const Edge& edge) {
    XYZ middle;
    edge.evalxyz(0.5, &middle);
    return middle;
}

// The position of a piece along its original edge.
double placeAlong(const Edge& old, const Edge& piece) {
    // Only good for sorting pieces of the same edge. On a straight edge from 0 to 4, pieces with
    // middles at 1 and 3 give 4 and 12, which aren't lengths; on a curve it is the curve's
    // parameter.
    const XYZ middle = middleOf(piece);
    if (!old.getCurve())
        return vecDot(middle - old.getVertex(0), old.getVertex(1) - old.getVertex(0));
    double param = 0;
    old.getCurve()->projectPoint(middle, nullptr, &param);
    return param;
}

void sortPieces(std::vector<Edge*>* pieces, const Edge& old) {
    std::stable_sort(pieces->begin(), pieces->end(),
                     [&old](const Edge* a, const Edge* b) { return placeAlong(old, *a) < placeAlong(old, *b); });
}
// The first piece represents the edge.
void inheritInfo(const std::vector<Edge*>& pieces, const Edge& old) {
    // An id may occur only once, so all pieces but the first lose it again.
    for (Edge* edge : pieces) {
        edge->assignGInfo(old);
        if (edge != pieces.front())
            edge->setTag(-1);
    }
}
}  // namespace

void inheritEdge(std::vector<Edge*> pieces, const Edge& old, const Geometry& operand, GeomGenerator* generator,
                 int index) {
    sortPieces(&pieces, old);
    inheritInfo(pieces, old);
    // Within the same generator the old id stays valid. An id from another one could clash with
    // the target's, so the first piece gets a new id derived from the old one and the index of its
    // solid, or none without a generator.
    if (old.getTag() == -1 || operand.getGenerator() == generator)
        return;
    pieces.front()->setTag(-1);
    if (generator)
        generator->updateForEdge(pieces.front(), EdgeHist(EdgeHistoryKind::CopiedEdge, old.getTag(), index));
}

void inheritFace(Face* face, const Face& old, const Geometry& operand, GeomGenerator* generator, int index) {
    face->assignGInfo(old);
    face->setRenderStyleId(old.getRenderStyleId());
    face->setFlag(NodeFlag::Live);
    // The same rule as for edges in inheritEdge().
    if (old.getTag() == -1 || operand.getGenerator() == generator)
        return;
    face->setTag(-1);
    if (generator)
        generator->updateForFace(face, FaceHist(FaceHistoryKind::CopiedFace, old.getTag(), index));
}

// ---- Applying an update -------------------------------------------------------------------------------------------

namespace {
// Finds the solid that caused a change of the target: the nearest one, because they are apart from each other.
class Causes {
public:
    explicit Causes(const std::vector<SolidUpdate::Other>& others) : m_boxes(others.size()) {
        for (std::size_t i = 0; i < others.size(); ++i)
            others[i].solid->addToBBox(&m_boxes[i]);
    }
    // Adds up the gaps to a box along the axes; inside it the sum is 0. For a box from 0 to 2 on
    // each axis, the point (5, 1, 3) gives 3 + 0 + 1 = 4. On a tie the earlier solid wins.
    int findAt(const XYZ& point) const {
        const auto distanceTo = [&point](const Outline& box) {
            double distance = 0;
            for (int axis = 0; axis < 3; ++axis)
                distance += std::max({box.getMin()[axis] - point[axis], point[axis] - box.getMax()[axis], 0.0});
            return distance;
        };
        int nearest = 0;
        for (int i = 1; i < int(m_boxes.size()); ++i)
            if (distanceTo(m_boxes[i]) < distanceTo(m_boxes[nearest]))
                nearest = i;
        return nearest;
    }

private:
    std::vector<Outline> m_boxes;
};

// A closed edge starts at its first cut. Returns false if it isn't clear which one that was.
bool startAtFirstCut(std::vector<Edge*>* pieces, const Edge& old, const Causes& causes) {
    if (pieces->size() == 1 || !vecAlmostEqual(old.getVertex(0), old.getVertex(1), kVecTolerance))
        return true;
    // Whether a piece starts (0) or ends (1) at the old start. If both occur, the old start still
    // divides the edge, and it needn't be a cut.
    const auto endsAtStart = [&](int end) {
        return std::any_of(pieces->begin(), pieces->end(), [&](const Edge* piece) {
            return vecAlmostEqual(piece->getVertex(end), old.getVertex(0), kVecTolerance);
        });
    };
    std::vector<int> cuts;
    // The pieces are already sorted along the edge, and the start of each tells which solid made
    // the cut there.
    for (const Edge* piece : *pieces)
        cuts.push_back(causes.findAt(piece->getVertex(0)));
    const auto first = std::min_element(cuts.begin(), cuts.end());
    const auto count = std::count(cuts.begin(), cuts.end(), *first);
    // The lowest index is the solid that would have cut first. With causes 2, 0, 1 the second
    // piece moves to the front. This is clear if all cuts have one cause, or if the first solid
    // made just one and the old start isn't a joint.
    std::rotate(pieces->begin(), pieces->begin() + (first - cuts.begin()), pieces->end());
    return count == int(cuts.size()) || (count == 1 && !(endsAtStart(0) && endsAtStart(1)));
}

// Ids are assigned solid by solid, as if each was combined with the target separately.
class SolidUpdater {
public:
    SolidUpdater(SolidUpdate& update, Geometry* target, const std::vector<SolidUpdate::Other>& others)
        : m_update(update),
          m_made(*update.made),
          m_target(*target),
          m_others(others),
          m_causes(others),
          m_steps(others.size()) {}

    bool run(bool keepFormerLoops) {
        sortEdges();
        // This is the last way out: so far only the result's edges have been changed, not the
        // target.
        if (!inheritOwnEdges())
            return false;
        const std::vector<Face*> rest = replaceLoops(keepFormerLoops);
        for (std::size_t i = 0; i < m_steps.size(); ++i)
            nameStep(m_steps[i], m_others[i]);
        GeomEdit edit(m_target);
        for (Face* face : rest)
            if (face)
                edit.consumeFace(face);
        // release() has to leave the slot in place: the loops here and the lookups by index in
        // nameStep() count on it.
        for (int i = 0; i < m_newFaces.size(); ++i)
            GeomEdit::faces(m_target).append(m_newFaces.release(i));
        for (int i = 0; i < GeomEdit::edges(m_made).size(); ++i)
            GeomEdit::edges(m_target).append(GeomEdit::edges(m_made).release(i));
        edit.finish();
        return true;
    }

private:
    // What one of the other solids changes.
    struct Step {
        std::map<int, std::vector<Edge*>> pieces;  // of its edges, by index
        std::vector<Edge*> newEdges;               // where its faces meet the target's
        std::vector<Edge*> cutEdges;               // pieces that it separated from edges of the target
        std::vector<int> lostEdges;                // ids of edges that it removed
        std::vector<int> faces;                    // its faces, by index in the result
    };

    void sortEdges() {
        for (int i = 0; i < m_made.getNumEdges(); ++i) {
            Edge* edge = m_made.getEdge(i);
            // Operand 0 is the target, and operand k is m_others[k - 1]. An edge without a source
            // goes to the solid that most likely caused it.
            const Source& source = m_update.edgeSources[i];
            if (source.operand == 0)
                m_ownPieces[source.index].push_back(edge);
            else if (source.operand > 0)
                m_steps[source.operand - 1].pieces[source.index].push_back(edge);
            else
                m_steps[findCauseOf(*edge)].newEdges.push_back(edge);
        }
    }
    int findCauseOf(const Edge& newEdge) const {
        // A face from another solid names the cause directly. Only if neither side has one does
        // the nearest box decide.
        for (int side = 0; side < 2; ++side)
            if (const Face* face = newEdge.getFace(side))
                if (const int operand = m_update.faceSources[face->getIndex()].operand; operand > 0)
                    return operand - 1;
        return m_causes.findAt(middleOf(newEdge));
    }

    // Returns false if the pieces don't show how they would have been numbered one by one.
    bool inheritOwnEdges() {
        bool isClear = true;
        for (int i = 0; i < m_target.getNumEdges(); ++i) {
            const Edge& old = *m_target.getEdge(i);
            // Ids of lost edges count as taken too, until nameStep() reaches the solid that
            // removed them. Otherwise an earlier step could reuse an id that would still have been
            // in use.
            m_takenIds.set(old.getTag());
            const auto found = m_ownPieces.find(i);
            if (found == m_ownPieces.end()) {
                m_steps[m_causes.findAt(middleOf(old))].lostEdges.push_back(old.getTag());
                continue;
            }
            std::vector<Edge*>& pieces = found->second;
            sortPieces(&pieces, old);
            // The call mustn't be skipped after an unclear edge: with a single other solid, the
            // pieces are used even then.
            isClear &= startAtFirstCut(&pieces, old, m_causes);
            inheritInfo(pieces, old);
            m_steps[0].cutEdges.push_back(pieces[0]);  // in case it still has no id
            for (std::size_t k = 1; k < pieces.size(); ++k)
                m_steps[m_causes.findAt(pieces[k]->getVertex(0))].cutEdges.push_back(pieces[k]);
        }
        return m_steps.size() == 1 || (isClear && std::none_of(m_steps.begin(), m_steps.end(), cutsCurvesTwice));
    }

    // Pieces of a curve are numbered by their middles, which later solids may have moved.
    static bool cutsCurvesTwice(const Step& step) {
        std::set<std::pair<const Face*, const Face*>> known;
        return std::any_of(step.cutEdges.begin(), step.cutEdges.end(), [&known](const Edge* edge) {
            // Looks for two curved pieces without ids between the same two faces in one step.
            // minmax() makes the pair independent of the sides, so A, B equals B, A.
            return edge->getTag() == -1 && !edge->isStraight() &&
                   !known.insert(std::minmax(edge->getFace(0), edge->getFace(1))).second;
        });
    }

    // Returns the faces of the target that are gone; the others are null.
    std::vector<Face*> replaceLoops(bool keepFormerLoops) {
        std::vector<Face*> old;
        std::map<const Face*, double> areas;  // of faces whose former loops are stored by this operation
        for (int i = 0; i < m_target.getNumFaces(); ++i) {
            old.push_back(m_target.getFace(i));
            if (keepFormerLoops && !GeomEdit::formerLoops(old.back())) {
                // Measured before the loops change, to find out below whether the face lost
                // anything.
                areas[old.back()] = old.back()->getArea();
                GeomEdit::keepFormerLoops(old.back());
            }
        }
        std::vector<Face*> rest = old;
        // In the order of their sources, which, unlike the kernel's order, is stable: new faces get their ids in it.
        std::vector<int> order(m_made.getNumFaces());
        std::iota(order.begin(), order.end(), 0);
        const std::vector<Source>& sources = m_update.faceSources;
        std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return sources[a] < sources[b]; });
        for (const int i : order) {
            const Source& source = sources[i];
            // A face without a source belongs to no step, so it goes straight to the new faces.
            if (source.operand < 0)
                m_newFaces.append(GeomEdit::faces(m_made).release(i));
            if (source.operand > 0)
                m_steps[source.operand - 1].faces.push_back(i);
            if (source.operand != 0)
                continue;
            // The target's own face object survives and only gets new loops, so pointers to it
            // stay valid. The result's face is emptied first, so that two faces don't hold the
            // same loops at once.
            Face *face = old[source.index], *made = m_made.getFace(i);
            Arr<EdgeLoop> loops;
            for (int k = 0; k < made->getNumLoops(); ++k)
                loops.push_back(*made->getLoop(k));
            GeomEdit::setLoops(made, {});
            rest[source.index] = nullptr;
            GeomEdit::setLoops(face, std::move(loops));
            GeomEdit::updateEnvelope(face);
            if (auto area = areas.find(face);
                area != areas.end() && std::fabs(face->getArea() - area->second) <= kVecTolerance * (1 + area->second))
                GeomEdit::setFormerLoops(face, nullptr);  // nothing was cut off it
        }
        return rest;
    }

    void nameStep(const Step& step, const SolidUpdate::Other& other) {
        GeomGenerator* generator = m_target.getGenerator();
        // From this step on, the ids of edges that this solid removed may be used again.
        for (const int id : step.lostEdges)
            m_takenIds.set(id, false);
        std::vector<Edge*> edges = step.cutEdges, newEdges = step.newEdges;
        for (const auto& [index, pieces] : step.pieces) {
            const Edge& old = *other.solid->getEdge(index);
            // Pieces of edges without an id are treated like new edges.
            std::vector<Edge*>& kind = old.getTag() == -1 ? newEdges : edges;
            kind.insert(kind.end(), pieces.begin(), pieces.end());
            inheritEdge(pieces, old, *other.solid, generator, other.index);
        }
        for (const int i : step.faces) {
            Face* face = m_made.getFace(i);
            const int index = m_update.faceSources[i].index;
            // Sewing sets nameOther so that the new end faces are named after the old end instead
            // of as copies of the target's faces.
            if (m_update.nameOther) {
                face->setFlag(NodeFlag::Live);
                if (generator)
                    generator->updateForFace(face, m_update.nameOther(index));
            } else {
                inheritFace(face, *other.solid->getFace(index), *other.solid, generator, other.index);
            }
            m_newFaces.append(GeomEdit::faces(m_made).release(i));
        }
        runAlongOlderFace(newEdges);
        edges.insert(edges.end(), newEdges.begin(), newEdges.end());
        // The first edge between two curved faces defines the direction in which they are numbered.
        std::sort(edges.begin(), edges.end(),
                  [](const Edge* a, const Edge* b) { return a->getIndex() < b->getIndex(); });
        if (generator)
            nameEdges(generator, edges, &m_takenIds, other.solid);
    }

    SolidUpdate& m_update;
    Geometry &m_made, &m_target;
    const std::vector<SolidUpdate::Other>& m_others;
    const Causes m_causes;
    std::vector<Step> m_steps;
    std::map<int, std::vector<Edge*>> m_ownPieces;  // of the target's edges, by index
    TakenIds m_takenIds;
    OwnerArr<Face> m_newFaces;
};
}  // namespace

void SolidUpdate::apply(Geometry* target, const Geometry* other, const BooleanOptions& options) {
    // With a single solid, run() has no way to fail, so its result isn't needed.
    applyAll(target, {{other, options.index}}, options);
}

bool SolidUpdate::applyAll(Geometry* target, const std::vector<Other>& others, const BooleanOptions& options) {
    // There must be at least one other solid. False leaves the target unchanged: the ids might
    // have differed from those of combining the solids one by one.
    return SolidUpdater(*this, target, others).run(options.keepFormerLoops);
}
