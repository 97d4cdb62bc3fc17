#include "Pictal/TypeGraphics.h"

#include "Formex/GeomGenerator.h"
#include "Ostrel/Trf.h"
#include "Pictal/GFilterTable.h"

void correctGCurveTags(GNode* node, GeomGenerator* generator, kvo::Map<int, int>* tags, kvo::Map<int, GNode*>* nodes) {
    if (!node || !generator)
        return;
    if (const int oldTag = node->getTag(); oldTag != -1) {
        const int kind = node->hasFlag(NodeFlag::Reference) ? CurveHistoryKind::ReferenceCurve : CurveHistoryKind::CopiedCurve;
        const int id = generator->updateForCurve(node, CurveHist(kind, oldTag));
        if (tags)
            (*tags)[oldTag] = id;
        if (nodes)
            (*nodes)[id] = node;
    }
    for (int i = 0; i < node->numSubNodes(); ++i)
        correctGCurveTags(node->getSubNode(i), generator, tags, nodes);
}

void markHandles(const kvo::Set<int>& oldTags, const kvo::Map<int, int>& tags, const kvo::Map<int, GNode*>& nodes) {
    for (int oldTag : oldTags)
        if (const int* tag = kvo::find(tags, oldTag))
            if (GNode* const* node = kvo::find(nodes, *tag))
                (*node)->setFlag(NodeFlag::Handle);
}

namespace {
// One filter for each sense in which the view may look along the axis; without moving, one for both.
void hang(SymbolicNode& symbol, const Outline* box, GFilterTable* table) {
    if (symbol.axis < 0) {
        Owner<GFilter> filter = symbol.visibility.createDetailLevelOnlyGFilter();
        filter->attachSubNode(std::move(symbol.node));
        table->acquireFilter(std::move(filter));
        return;
    }
    const XYZ axis = vecGetBasis(symbol.axis);
    for (int sense : {FilterConditionType::SameSense, FilterConditionType::OppositeSense}) {
        Owner<GFilter> filter = symbol.visibility.createDetailLevelOnlyGFilter();
        const bool isLast = !box || sense == FilterConditionType::OppositeSense;
        filter->addCondition(Owner<GCondition>(new GConditionDir(box ? sense : FilterConditionType::Parallel, axis)));
        Owner<GNode> node = isLast ? std::move(symbol.node) : symbol.node->deepCopy();
        Outline extent;
        for (int i = 0; i < node->numSubNodes(); ++i)
            node->getSubNode(i)->addToBBox(&extent);
        node->addToBBox(&extent);
        if (box && !box->isEmpty() && !extent.isEmpty()) {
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
        if (!stuffer || !drawOrder.contains(symbol.memberIdx)) {
            hang(symbol, box, &shared);
            continue;
        }
        GFilterTable own;
        GGroup holder;
        hang(symbol, box, &own);
        own.attachFiltersToGRep(&holder);
        OwnerArr<GNode> filters;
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
