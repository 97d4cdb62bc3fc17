// Cuts the graphics of an instance for a view and decides whether the result is worth displaying.
// cutGRep() starts the traversal, and visitNested() creates a further visitor for the node it
// enters. All these visitors share one set of bits, in which the mark functions note what happened
// to visible nodes, so the outermost visitor can judge the whole tree at the end. The filter data
// is shared too, but is replaced while the contents of a GInstance are visited.
#define A_SOURCE "Elem\\FamInstGRepCutVisitor"
#include "Graphics/FamInstGRepCutVisitor.h"

#include "Ostrel/DbgWarn.h"
#include "Pictal/GFilter.h"
#include "Pictal/GInstance.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Views/DBView.h"

#include <utility>

namespace {
// Separate bits, because a tree usually has nodes with different results and all of them are
// collected in one number.
enum Found : unsigned { Inside = 1, Outside = 2, Cut = 4, Copied = 8 };
constexpr unsigned kInvisible = 0x1C0;
}  // namespace

// The view itself, and a 3D view with the same level of detail. Anything that is only visible in the first is symbolic.
struct FamInstGRepCutVisitor::Views {
    Views(const Element* element, const DBView* view)
        : own(view->initGFilterTestData(element)),
          space(ViewType::ThreeD, nullptr, nullptr, false, view->getViewDetailLevel(element->getCategoryId())) {}

    void transform(const Trf& trf) {
        for (GFilterTestData* data : {&own, &space})
            if (data->getDirection())
                *data = data->transformed(trf);
    }

    GFilterTestData own, space;
};

Owner<GRep> FamInstGRepCutVisitor::cutGRep(const Element* element, const GenericCutterBase& cutter,
                                           GenericFaceFinisherBase& finisher, const GRep* grep, const DBView* view,
                                           int options) {
    if (!grep || cutter.isAllRemoved(*grep))
        return nullptr;
    // Only a warning: the graphics still go through the visitor.
    if (cutter.isAllKept(*grep))
        A_WARN_SEVERITY(5, "GRep fully inside cutter in FamInstGRepCutVisitor::cutGRep().");
    FamInstGRepCutVisitor visitor(element, cutter, finisher, view, options);
    visitor.visitNested(grep);
    Owner<GRep> cut = visitor.getCutGRep();
    // A result can contain nodes and still be unusable, for example if only symbols were copied
    // while the object itself lies outside.
    if (!visitor.hasUsableCutResult() || !cut || cut->numSubNodes() == 0)
        return nullptr;
    if (!visitor.hasBeenReallyCut())
        A_WARN_SEVERITY(5, "!gRepCutVisitor.hasBeenReallyCut() in FamInstGRepCutVisitor::cutGRep().");
    return cut;
}

FamInstGRepCutVisitor::FamInstGRepCutVisitor(const Element* element, const GenericCutterBase& cutter,
                                             GenericFaceFinisherBase& finisher, const DBView* view, int options)
    : GRepCutVisitor(element, cutter, finisher, view, options),
      m_views(std::make_shared<Views>(element, view)),
      m_found(std::make_shared<unsigned>(0)) {}

// Copies the pointers, not the data, so what is noted at this level also reaches the outer ones.
FamInstGRepCutVisitor::FamInstGRepCutVisitor(const FamInstGRepCutVisitor& outer, const GNode* node)
    : GRepCutVisitor(outer, node), m_views(outer.m_views), m_found(outer.m_found) {}

FamInstGRepCutVisitor::~FamInstGRepCutVisitor() = default;

// Unlike visitNode(), runs the action on a new visitor, so this one keeps its own state. An
// excluded node gives 0 and is noted nowhere.
int FamInstGRepCutVisitor::visitNested(const GNode* node) {
    if (isExcluded(node))
        return 0;
    FamInstGRepCutVisitor nested(*this, node);
    return _m_actionMap.run(nested, node);
}

int FamInstGRepCutVisitor::visitNode(const GNode* node) { return isExcluded(node) ? 0 : _m_actionMap.run(*this, node); }

bool FamInstGRepCutVisitor::passesFilter(const GFilter* filter) {
    // Whatever lies below a symbolic filter is symbolic too and isn't tested again.
    if (isSymbolic())
        return true;
    const bool inView = filter->isGoodView(m_views->own), inSpace = filter->isGoodView(m_views->space);
    // Visible in the view but not in 3D means symbolic. Visible only in 3D also passes, but as
    // ordinary graphics to be cut; visible in neither is rejected.
    setSymbolic(inView && !inSpace);
    return inView || inSpace;
}

void FamInstGRepCutVisitor::cutGInstanceImpl(const GInstance* instance) {
    Err err = Err_Success;
    const Trf inward = instance->getTrf().invert(&err);
    // A transform that can't be inverted leaves no way to express the view in the coordinates of
    // the type, so the instance is skipped.
    if (err)
        return;
    // Works on a copy because outer visitors may hold the same object. The previous data is put
    // back below, as the nodes after this instance use the outer coordinates again.
    auto inside = std::make_shared<Views>(*m_views);
    inside->transform(inward);
    const std::shared_ptr<const Views> outside = std::exchange(m_views, std::move(inside));
    GRepCutVisitor::cutGInstanceImpl(instance);
    m_views = outside;
}

// ---- Results for visible nodes ---------------------------------------------------------------------------------

void FamInstGRepCutVisitor::note(const GNode* node, unsigned what) {
    // Invisible nodes leave no bit, so graphics made up of nothing else count as unusable.
    if (!node->hasFlag(kInvisible))
        *m_found |= what;
}

void FamInstGRepCutVisitor::markAsInside(const GNode* node) {
    GRepCutVisitor::markAsInside(node);
    note(node, Inside);
}

void FamInstGRepCutVisitor::markAsOutside(const GNode* node) {
    GRepCutVisitor::markAsOutside(node);
    note(node, Outside);
}

void FamInstGRepCutVisitor::markAsCut(const GNode* node) {
    GRepCutVisitor::markAsCut(node);
    note(node, Cut);
}

void FamInstGRepCutVisitor::markAsCopied(const GNode* node) {
    GRepCutVisitor::markAsCopied(node);
    note(node, Copied);
}

bool FamInstGRepCutVisitor::hasUsableCutResult() const {
    const int viewType = getDBView()->getViewType();
    if (viewType == ViewType::FloorPlan || viewType == ViewType::CeilingPlan)
        return *m_found & (Inside | Cut | Copied);
    // Copied symbols alone count only if nothing lies outside: Copied gives 8 and passes, Copied
    // with Outside gives 12 and fails. In the plans above, 12 is enough.
    return (*m_found & (Inside | Cut)) || (*m_found & (Outside | Copied)) == Copied;
}
