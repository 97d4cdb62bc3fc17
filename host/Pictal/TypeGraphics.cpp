/*
 * Gives curves new ids, marks handles, and hangs symbolic nodes and the envelopes of reference
 * faces into a group. correctGCurveTags() can record which id replaced an old tag and which node
 * has it; markHandles() needs both maps, so it has to run afterwards. Both shift functions lead to
 * group(), which wraps the nodes in filters and passes these to the target or the stuffer. The
 * variants for lists use the same functions for curves sorted by axis.
 */
#include "Pictal/TypeGraphics.h"

#include "Formex/GeomGenerator.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Pictal/GCurve.h"
#include "Pictal/GFilterTable.h"
#include "Pictal/GOutliner.h"

#define A_SOURCE "Graphics\\TypeGraphics"

void correctGCurveTags(GNode* node, GeomGenerator* generator, kvo::Map<int, int>* tags, kvo::Map<int, GNode*>* nodes) {
    if (!node || !generator)
        return;
    // An untagged node gets no id, but the nodes below it are still visited.
    if (const int oldTag = node->getTag(); oldTag != -1) {
        const int kind =
            node->hasFlag(NodeFlag::Reference) ? CurveHistoryKind::ReferenceCurve : CurveHistoryKind::CopiedCurve;
        const int id = generator->updateForCurve(node, CurveHist(kind, oldTag));
        // If several nodes share an old tag, the map keeps the id of the one visited last.
        if (tags)
            (*tags)[oldTag] = id;
        if (nodes)
            (*nodes)[id] = node;
    }
    for (int i = 0; i < node->numSubNodes(); ++i)
        correctGCurveTags(node->getSubNode(i), generator, tags, nodes);
}

void markHandles(const kvo::Set<int>& oldTags, const kvo::Map<int, int>& tags, const kvo::Map<int, GNode*>& nodes) {
    // Goes from the old tag to the new id and from there to the node. Tags missing from either map
    // are skipped.
    for (int oldTag : oldTags)
        if (const int* tag = kvo::find(tags, oldTag))
            if (GNode* const* node = kvo::find(nodes, *tag))
                (*node)->setFlag(NodeFlag::Handle);
}

void markHandles_(GNode* node, const kvo::Set<int>& ids) {
    if (!node)
        return;
    // Compares the tags that the nodes have now, so the ids must come from the same numbering.
    if (ids.contains(node->getTag()))
        node->setFlag(NodeFlag::Handle);
    for (int i = 0; i < node->numSubNodes(); ++i)
        markHandles_(node->getSubNode(i), ids);
}

namespace {
// Adds the node to one filter per viewing direction along the axis. If it isn't moved, a single filter covers both
// directions.
void hang(SymbolicNode& symbol, const Outline* box, GFilterTable* table) {
    // Without an axis there is no direction to test: the node gets a filter without a direction
    // condition and isn't moved, even if there is a box.
    if (symbol.axis < 0) {
        Owner<GFilter> filter = symbol.visibility.createDetailLevelOnlyGFilter();
        filter->attachSubNode(std::move(symbol.node));
        table->acquireFilter(std::move(filter));
        return;
    }
    const XYZ axis = vecGetBasis(symbol.axis);
    for (int sense : {FilterConditionType::SameSense, FilterConditionType::OppositeSense}) {
        Owner<GFilter> filter = symbol.visibility.createDetailLevelOnlyGFilter();
        // With a box, the first pass hangs up a copy and the second the node itself. Without one,
        // the first pass is also the last, and its Parallel condition stands for both senses. The
        // node is moved away in the last pass, so nothing may use it afterwards.
        const bool isLast = !box || sense == FilterConditionType::OppositeSense;
        filter->addCondition(
            Owner<GCondition>(new GConditionDir(box ? sense : int(FilterConditionType::Parallel), axis)));
        Owner<GNode> node = isLast ? std::move(symbol.node) : symbol.node->deepCopy();
        Outline extent;
        if (box && !box->isEmpty() && !GOutliner::computeOutline(node.get(), &extent)) {
            // Moves the lower end of the node along the axis to one side of the box. With axis 2,
            // a box from 0 to 10 and a node starting at 4, the copy for SameSense moves by 10 - 4
            // = 6 and the node for OppositeSense by 0 - 4 = -4.
            const XYZ& side = sense == FilterConditionType::SameSense ? box->getMax() : box->getMin();
            node->transform(Trf::translation((side[symbol.axis] - extent.getMin()[symbol.axis]) * axis));
        }
        filter->attachSubNode(std::move(node));
        table->acquireFilter(std::move(filter));
        if (isLast)
            break;
    }
}

void group(Arr<SymbolicNode>& nodes, const Outline* box, GGroup* target, const kvo::Map<int, bool>& drawOrder,
           DrawOrderStuffer* stuffer) {
    GFilterTable shared;
    for (SymbolicNode& symbol : nodes) {
        if (!symbol.node)
            continue;
        // Only the presence of the member in the map matters here, not the value stored for it.
        if (!stuffer || !drawOrder.contains(symbol.memberIdx)) {
            hang(symbol, box, &shared);
            continue;
        }
        // A separate table and a temporary group keep the filters of this node apart from the
        // shared ones, so that the stuffer gets them under its member index.
        GFilterTable own;
        GGroup holder;
        hang(symbol, box, &own);
        own.attachFiltersToGRep(&holder);
        OwnerArr<GNode> filters;
        // The first sub-node is taken each time until none is left, so the filters keep their
        // order and no longer belong to the group when it is destroyed.
        while (holder.numSubNodes())
            filters.append(holder.detachSubNode(0));
        stuffer->stuff(symbol.memberIdx, filters);
    }
    shared.attachFiltersToGRep(target);
    nodes.clear();
}
}  // namespace

void shiftGCurves(Arr<SymbolicNode>& nodes, const Outline& box, GGroup* target, const kvo::Map<int, bool>& drawOrder,
                  DrawOrderStuffer* stuffer) {
    group(nodes, &box, target, drawOrder, stuffer);
}

void dontReallyShiftGCurves(Arr<SymbolicNode>& nodes, GGroup* target, const kvo::Map<int, bool>& drawOrder,
                            DrawOrderStuffer* stuffer) {
    group(nodes, nullptr, target, drawOrder, stuffer);
}

// ---- Curves in lists ----------------------------------------------------------------------------------------------

void correctGCurveTagsOld(GCurveLists& curves, GeomGenerator* generator, kvo::Map<int, int>* tags,
                          kvo::Map<int, GNode*>* nodes) {
    for (OwnerArr<GCurve>& list : curves)
        for (GCurve* curve : list)
            correctGCurveTags(curve, generator, tags, nodes);
}

void shiftGCurvesOld(GCurveLists& curves, const Outline& box, GGroup* target) {
    constexpr int modelList = 3;
    Arr<SymbolicNode> symbols;
    // Lists 0 to 2 are indexed by axis and get filters. List 3 is attached below without a filter
    // or a shift.
    for (int axis = 0; axis < modelList; ++axis)
        for (int i = 0; i < curves[axis].size(); ++i)
            symbols.push_back({curves[axis].release(i), FamElemVisibility(false), axis, -1});
    shiftGCurves(symbols, box, target);
    for (int i = 0; i < curves[modelList].size(); ++i)
        target->attachSubNode(curves[modelList].release(i));
    for (OwnerArr<GCurve>& list : curves)
        list.clear();
}

// ---- Reference faces ----------------------------------------------------------------------------------------------

bool attachGFaceEnvelope(const Face& face, int displayCode, GGroup* target) {
    // An untagged face only causes a warning and is still processed.
    if (face.getTag() < 0)
        A_WARN("untagged ref face in attachGFaceEnvelope");
    // Only flat faces are covered; for any other surface the function returns false and leaves the
    // target alone.
    const auto* plane = asKindOf<Plane>(face.getSurface());
    Geometry holder;
    const Face* covered = plane ? makeFaceForEnvelope(&holder, *plane, plane->getEnvelope(), FaceHist(), {}) : nullptr;
    if (!covered)
        return false;
    Owner<Face> envelope = covered->copy();
    // The display code is set after the graphics info is taken over, so that the info can't
    // replace it.
    envelope->assignGInfo(face);
    envelope->setDisplayCode(displayCode);
    target->attachSubNode(std::move(envelope));
    return true;
}
