/*
 * Walks the graphics of an element and builds a copy from which everything beyond the cutter's
 * planes is gone. The action map sends each kind of node to a handler, which first lets
 * settleWhole() keep or drop the node by its box, and cuts it only if that is undecided. Handlers
 * attach their output to m_target, which groups and instances redirect while their content is
 * visited. Nested visitors share one Result, which collects the flags, the face tags and the root,
 * so getCutGRep() must come after the walk.
 */
#include "Selvo/GRepCutVisitor.h"

#include "Formex/CurveTools.h"
#include "Formex/GenericFaceFinisherBase.h"
#include "Formex/GeomEdit.h"
#include "Formex/Solids.h"
#include "Pictal/GElement.h"
#include "Pictal/GFilter.h"
#include "Pictal/GInstance.h"
#include "Pictal/GInstanceWalk.h"
#include "Pictal/GOutliner.h"
#include "Selvo/CutFaceTags.h"

#include <algorithm>

struct GRepCutVisitor::Result {
    GGroup holder;  // the cut root is its only child
    int nextFaceId = CutFaceTags::First;
    // Both flags can be set, by one node or by different ones. isCut means that something was
    // removed, isUsable that something worth showing is left.
    bool isCut = false, isUsable = false;
};

const GVisitorActionMap GRepCutVisitor::_m_actionMap([](GVisitorActionMap& map) {
    map.set(GNodeType::GGroup, &GRepCutVisitor::cutGroup);
    map.set(GNodeType::GBRep, &GRepCutVisitor::cutSolid);
    map.set(GNodeType::GCurve, &GRepCutVisitor::cutCurve);
    map.set(GNodeType::GInstance, &GRepCutVisitor::cutInstance);
    map.set(GNodeType::Kind27, &GRepCutVisitor::keepOrDrop);
});

Owner<GRep> GRepCutVisitor::cutGRep(const Element* element, const GenericCutterBase& cutter,
                                    GenericFaceFinisherBase& finisher, const GRep* grep, const DBView* view,
                                    int options) {
    // Skips the walk if the cutter removes everything anyway.
    if (!grep || cutter.isAllRemoved(*grep))
        return nullptr;
    GRepCutVisitor visitor(element, cutter, finisher, view, options);
    visitor.visitNested(grep);
    // Controls and other nodes with an empty box don't set isUsable, so graphics that consist only
    // of these give null as well.
    return visitor.hasUsableCutResult() ? visitor.getCutGRep() : nullptr;
}

GRepCutVisitor::GRepCutVisitor(const Element* element, const GenericCutterBase& cutter,
                               GenericFaceFinisherBase& finisher, const DBView* view, int options)
    : m_element(element),
      m_cutter(&cutter),
      m_finisher(&finisher),
      m_view(view),
      m_options(options),
      m_result(new Result) {
    // The holder belongs to the shared Result, so the pointer stays valid for the nested visitors
    // that copy it.
    m_target = &m_result->holder;
}

// Target and cutter are copied as they are at this moment. A handler that redirects them must do
// so before it visits its content.
GRepCutVisitor::GRepCutVisitor(const GRepCutVisitor& outer, const GNode* node)
    : GVisitor(outer, node),
      m_element(outer.m_element),
      m_cutter(outer.m_cutter),
      m_finisher(outer.m_finisher),
      m_view(outer.m_view),
      m_options(outer.m_options),
      m_parentIndex(outer.m_depth + 1),
      m_flags(outer.m_flags),
      m_target(outer.m_target),
      m_result(outer.m_result) {}

GRepCutVisitor::~GRepCutVisitor() = default;

// ---- Traversal ----------------------------------------------------------------------------------------------------

int GRepCutVisitor::visitNested(const GNode* node) {
    if (isExcluded(node))
        return 0;
    // The nested visitor is a plain GRepCutVisitor. A derived class whose overrides should apply
    // at deeper levels must override this method too.
    GRepCutVisitor nested(*this, node);
    return _m_actionMap.run(nested, node);
}

int GRepCutVisitor::visitNode(const GNode* node) { return isExcluded(node) ? 0 : _m_actionMap.run(*this, node); }

// A group whose filter is refused here is left out with its content and sets no flag.
bool GRepCutVisitor::passesFilter(const GFilter*) { return true; }
bool GRepCutVisitor::hasUsableCutResult() const { return m_result->isUsable; }
bool GRepCutVisitor::hasBeenReallyCut() const { return m_result->isCut; }
// The mark methods only set flags and never clear them, so the result doesn't depend on the order
// of the nodes.
void GRepCutVisitor::markAsInside(const GNode*) { m_result->isUsable = true; }
void GRepCutVisitor::markAsOutside(const GNode*) { m_result->isCut = true; }
void GRepCutVisitor::markAsCut(const GNode*) { m_result->isCut = m_result->isUsable = true; }
void GRepCutVisitor::markAsCopied(const GNode*) { m_result->isUsable = true; }

void GRepCutVisitor::attachToResult(Owner<GNode> node) { m_target->attachSubNode(std::move(node)); }

Owner<GRep> GRepCutVisitor::getCutGRep() {
    if (!m_result->holder.numSubNodes())
        return nullptr;
    // Detaching hands the root to the caller, so the graphics can be fetched only once. A root
    // that isn't a GRep is destroyed, and the result is null.
    Owner<GNode> root = m_result->holder.detachSubNode(0);
    return Owner<GRep>(asKindOf<GRep>(root.get()) ? static_cast<GRep*>(root.release()) : nullptr);
}

// ---- Handling of each kind of node --------------------------------------------------------------------------------

// Handles nodes that needn't be cut: these are either kept or removed.
bool GRepCutVisitor::settleWhole(const GNode* node, const Outline& box) {
    // This comes before the test of the position, so symbolic content is kept even on the removed
    // side.
    if (isSymbolic()) {
        attachToResult(node->deepCopy());
        markAsCopied(node);
        return true;
    }
    if (box.isEmpty()) {  // controls and the like are kept with the rest, but don't affect the result
        attachToResult(node->deepCopy());
        return true;
    }
    switch (m_cutter->getPosition(box)) {
        case GenericCutterBase::Removed:
            markAsOutside(node);
            return true;
        case GenericCutterBase::Kept:
            attachToResult(node->deepCopy());
            markAsInside(node);
            return true;
        // The planes may pass through the box, and the caller has to cut the node itself.
        default:
            return false;
    }
}

int GRepCutVisitor::cutGroup(GVisitor& visitor, const GNode* node) {
    auto& self = static_cast<GRepCutVisitor&>(visitor);
    const auto* filter = asKindOf<GFilter>(node);
    if (filter && !self.passesFilter(filter))
        return 0;
    // The copy has the same kind as the group, so that filters keep their conditions and the root
    // remains a GRep.
    Owner<GGroup> shell;
    if (const auto* grep = asKindOf<GRep>(node)) {
        shell = grep->copy();
    } else if (filter) {
        Owner<GFilter> copy(new GFilter);
        copy->assignGConditions(*filter);
        shell = std::move(copy);
    } else {
        shell.reset(new GGroup);
    }
    shell->assignGInfo(*node);
    // While the group is visited, its content is attached to the shell. The outer target must be
    // back before the shell is attached, or it would be attached to itself.
    GGroup* outer = std::exchange(self.m_target, shell.get());
    int result = node->traverseSubnodes(self);
    self.m_target = outer;
    // Empty shells are dropped, so a holder without nodes means that nothing is left.
    if (shell->numSubNodes())
        self.attachToResult(std::move(shell));
    return result;
}

int GRepCutVisitor::cutSolid(GVisitor& visitor, const GNode* node) {
    auto& self = static_cast<GRepCutVisitor&>(visitor);
    Outline box;
    node->addToBBox(&box);
    const auto* solid = asKindOf<Geometry>(node);
    if (!solid || solid->isHidden() || self.settleWhole(node, box))
        return 0;  // faces that are only there to be referenced are found in the element's own graphics
    Owner<Geometry> rest(new Geometry(*solid));
    Arr<Face*> newFaces;
    bool isCut = false;
    for (const Plane& plane : self.m_cutter->getPlanes()) {
        // How far the solid extends past the plane, on the side that is removed. It has to be
        // measured before trimming: a solid up to height 10 and a horizontal plane at height 4
        // that removes what is above give 6.
        const double beyond = rest->getReach(plane.getNorm()).high - vecDot(plane.getOrigin(), plane.getNorm());
        Face* made = nullptr;
        if (!rest->hasFaces() || trimByPlane(rest.get(), plane, nullptr, &made))
            continue;  // if one plane fails to cut, the others still do
        // A plane that only touches the solid doesn't count as a cut.
        isCut = isCut || beyond > rest->getEpsCntrl().getVertexEps();
        if (made)
            newFaces.push_back(made);
    }
    if (!rest->hasFaces()) {
        self.markAsOutside(node);
        return 0;
    }
    // All new faces get their tags before the first one is finished. The counter is shared by all
    // solids: tags run -9999, -10000 and so on, and once -99998 is reached, further faces share
    // it.
    for (Face* face : newFaces)
        if (face->isActive())  // a later plane may have removed it
            face->setTag(std::max(self.m_result->nextFaceId--, CutFaceTags::Last));
    for (Face* face : newFaces)
        if (face->isActive())
            self.m_finisher->finishFace(self.m_element, rest.get(), face);
    // This has to wait until the loops above are done, because newFaces may still point to faces
    // that a later plane has consumed.
    rest->dropConsumedFaces();
    self.attachToResult(std::move(rest));
    // The box can be undecided although no plane removes anything; the solid then counts as kept.
    isCut ? self.markAsCut(node) : self.markAsInside(node);
    return 0;
}

int GRepCutVisitor::cutCurve(GVisitor& visitor, const GNode* node) {
    auto& self = static_cast<GRepCutVisitor&>(visitor);
    const auto& curve = static_cast<const GCurve&>(*node);
    Outline box;
    curve.addToBBox(&box);
    if (self.settleWhole(node, box))
        return 0;
    // The ends of the curve and its intersections with the planes divide it into intervals, each
    // of which is kept or removed as a whole.
    std::vector<double> stops{curve.getEndParam(0), curve.getEndParam(1)};
    for (const Plane& plane : self.m_cutter->getPlanes()) {
        Arr<double> params;
        intersectSurfWithCurve(plane, curve, true, true, &params);
        stops.insert(stops.end(), params.begin(), params.end());
    }
    std::sort(stops.begin(), stops.end());
    // A point is kept if it isn't in front of any plane, so the normals point to the removed side.
    const auto isKept = [&](double param) {
        const XYZ point = curve.getPoint(param, false);
        return std::all_of(self.m_cutter->getPlanes().begin(), self.m_cutter->getPlanes().end(),
                           [&](const Plane& plane) { return plane.signedDistance(point) <= kVecTolerance; });
    };
    Arr<std::pair<double, double>> left;
    double lengthGone = 0;
    for (std::size_t i = 1; i < stops.size(); ++i) {
        const double from = stops[i - 1], to = stops[i];
        // Skips the empty intervals that arise where planes meet the curve at the same place or at
        // its end.
        if (to - from <= kVecTolerance)
            continue;
        // The middle represents the interval, since its ends lie on the planes. For a line from 0
        // to 10 with a plane at 4 that removes the rest, 2 is kept and 7 isn't, which leaves 0 to
        // 4 and a lengthGone of 6.
        if (!isKept((from + to) / 2))
            lengthGone += to - from;
        else if (!left.empty() && from - left.back().second <= kVecTolerance)
            left.back().second = to;  // the curve only touches the plane
        else
            left.push_back({from, to});
    }
    // Each remaining interval becomes a curve of its own, so one curve can yield several.
    for (const auto& [from, to] : left) {
        Owner<GCurve> piece = curve.copy();
        piece->boundCurve(from, to);
        self.attachToResult(std::move(piece));
    }
    // lengthGone is measured in the curve's parameter, so it only tells whether something was
    // removed.
    left.empty() ? self.markAsOutside(node) : lengthGone > 0 ? self.markAsCut(node) : self.markAsInside(node);
    return 0;
}

int GRepCutVisitor::cutInstance(GVisitor& visitor, const GNode* node) {
    static_cast<GRepCutVisitor&>(visitor).cutGInstanceImpl(static_cast<const GInstance*>(node));
    return 0;
}

// The type's graphics are cut in their own coordinates. An instance that isn't cut still refers to its type.
void GRepCutVisitor::cutGInstanceImpl(const GInstance* instance) {
    Outline box;
    GOutliner::computeOutline(instance, &box);
    if (settleWhole(instance, box))
        return;
    Err err = Err_Success;
    const Trf inward = instance->getTrf().invert(&err);
    GInstanceWalk walk(*instance);
    if (err || !walk.getGRep())
        return;
    // Inside another instance, m_cutter is already in the coordinates of the outer type, so the
    // transforms accumulate.
    Owner<GenericCutterBase> local = m_cutter->copy();
    local->transform(inward);
    local->setLocal();
    GGroup holder;
    // Both are redirected before visitNested() copies them, and restored right after, since they
    // point to local objects.
    const GenericCutterBase* outerCutter = std::exchange(m_cutter, local.get());
    GGroup* outerTarget = std::exchange(m_target, &holder);
    visitNested(walk.getGRep());
    m_cutter = outerCutter;
    m_target = outerTarget;
    // The type's content was removed entirely, so no instance is created. The flags were already
    // set during the visit.
    if (!holder.numSubNodes())
        return;
    // The visit started at a GRep, for which cutGroup() attaches a GRep as the only child; the
    // cast below relies on this.
    Owner<GNode> cut = holder.detachSubNode(0);
    Owner<GInstance> copy(new GInstance(instance->getInstanceInfo()));
    copy->assignGInfo(*instance);
    // The new instance carries its own cut graphics, so the type and its other instances stay
    // unchanged.
    copy->embedViewSpecificSymbolGRep(Owner<GRep>(static_cast<GRep*>(cut.release())));
    attachToResult(std::move(copy));
}

int GRepCutVisitor::keepOrDrop(GVisitor& visitor, const GNode* node) {
    auto& self = static_cast<GRepCutVisitor&>(visitor);
    Outline box;
    GOutliner::computeOutline(node, &box);
    // A node that crosses a plane is kept whole and counts as inside, even though part of it
    // extends beyond the cut.
    if (!self.settleWhole(node, box)) {  // it can't be cut
        self.attachToResult(node->deepCopy());
        self.markAsInside(node);
    }
    return 0;
}
