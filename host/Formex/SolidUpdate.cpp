#include "Formex/SolidUpdate.h"

#include "Formex/EdgeNames.h"
#include "Formex/GeomEdit.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"

#include <algorithm>
#include <map>
#include <numeric>

using Source = KernelResult::Source;

namespace {
// The position of a piece along its original edge.
double placeAlong(const Edge& old, const Edge& piece) {
    XYZ middle;
    piece.evalxyz(0.5, &middle);
    if (!old.getCurve())
        return vecDot(middle - old.getVertex(0), old.getVertex(1) - old.getVertex(0));
    double param = 0;
    old.getCurve()->projectPoint(middle, nullptr, &param);
    return param;
}

void inheritEdges(const std::vector<Source>& sources, const std::vector<Edge*>& made, const Geometry* operands[2],
                  GeomGenerator* generator, int index) {
    std::map<Source, std::vector<Edge*>> pieces;
    for (std::size_t i = 0; i < made.size(); ++i)
        if (sources[i].operand >= 0)
            pieces[sources[i]].push_back(made[i]);
    for (auto& [source, edges] : pieces) {
        const Geometry& operand = *operands[source.operand];
        inheritEdge(std::move(edges), *operand.getEdge(source.index), operand,
                    source.operand ? generator : operand.getGenerator(), index);
    }
}
}  // namespace

void inheritEdge(std::vector<Edge*> pieces, const Edge& old, const Geometry& operand, GeomGenerator* generator,
                 int index) {
    std::stable_sort(pieces.begin(), pieces.end(),
                     [&old](const Edge* a, const Edge* b) { return placeAlong(old, *a) < placeAlong(old, *b); });
    for (Edge* edge : pieces) {
        edge->assignGInfo(old);
        if (edge != pieces.front())
            edge->setTag(-1);
    }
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
    if (old.getTag() == -1 || operand.getGenerator() == generator)
        return;
    face->setTag(-1);
    if (generator)
        generator->updateForFace(face, FaceHist(FaceHistoryKind::CopiedFace, old.getTag(), index));
}

void SolidUpdate::apply(Geometry* target, const Geometry* other, const BooleanOptions& options) {
    GeomEdit edit(*target);
    const Geometry* operands[2] = {target, other};
    std::vector<Edge*> madeEdges;
    for (int i = 0; i < made->getNumEdges(); ++i)
        madeEdges.push_back(made->getEdge(i));
    inheritEdges(edgeSources, madeEdges, operands, target->getGenerator(), options.index);

    std::vector<Face*> old;               // faces of the target that haven't been matched yet
    std::map<const Face*, double> areas;  // of faces whose former loops are stored by this operation
    for (int i = 0; i < target->getNumFaces(); ++i) {
        old.push_back(target->getFace(i));
        if (options.keepFormerLoops && !GeomEdit::formerLoops(old.back())) {
            areas[old.back()] = old.back()->getArea();
            GeomEdit::keepFormerLoops(old.back());
        }
    }
    std::vector<Face*> rest = old;
    OwnerArr<Face> newFaces;
    // In the order of their sources, which, unlike the kernel's order, is stable: new faces get their ids here.
    std::vector<int> order(made->getNumFaces());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return faceSources[a] < faceSources[b]; });
    for (int i : order) {
        const Source& source = faceSources[i];
        Face* face = made->getFace(i);
        Arr<EdgeLoop> loops;
        for (int k = 0; k < face->getNumLoops(); ++k)
            loops.push_back(*face->getLoop(k));
        GeomEdit::setLoops(face, {});
        if (source.operand == 0) {
            rest[source.index] = nullptr;
            GeomEdit::setLoops(old[source.index], std::move(loops));
            GeomEdit::updateEnvelope(old[source.index]);
            if (auto area = areas.find(old[source.index]);
                area != areas.end() &&
                std::fabs(old[source.index]->getArea() - area->second) <= kVecTolerance * (1 + area->second))
                GeomEdit::setFormerLoops(old[source.index], nullptr);  // nothing was cut off it
            continue;
        }
        GeomEdit::setLoops(face, std::move(loops));
        if (source.operand == 1 && nameOther) {
            face->setFlag(NodeFlag::Live);
            if (target->getGenerator())
                target->getGenerator()->updateForFace(face, nameOther(source.index));
        } else if (source.operand == 1)
            inheritFace(face, *other->getFace(source.index), *other, target->getGenerator(), options.index);
        newFaces.append(GeomEdit::faces(*made).release(i));
    }
    for (Face* face : rest)
        if (face)
            edit.consumeFace(face);
    for (int i = 0; i < newFaces.size(); ++i)
        GeomEdit::faces(*target).append(newFaces.release(i));
    for (int i = 0; i < GeomEdit::edges(*made).size(); ++i)
        GeomEdit::edges(*target).append(GeomEdit::edges(*made).release(i));
    std::vector<Edge*> newEdges;
    for (std::size_t i = 0; i < madeEdges.size(); ++i)
        if (edgeSources[i].operand < 0 ||
            (edgeSources[i].operand == 1 && other->getEdge(edgeSources[i].index)->getTag() == -1))
            newEdges.push_back(madeEdges[i]);
    runAlongOlderFace(newEdges);
    finishAndNameEdges(*target, false, other);
}
