/*
 * Adapts the graphics of masses to a view, in two separate ways. For mass instances, a visitor
 * walks through the nodes and changes their display codes; for energy analysis, the solids are
 * searched for faces, regions and edges that must not be seen. Both work on the graphics passed in
 * or, if there are none, on a copy of the element's stored graphics, so the stored ones stay as
 * they are. A copy that turns out not to be needed is dropped again, while graphics from the
 * caller are kept in any case.
 */
#include "Graphics/MassInstDisplayGRep.h"

#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/FaceTools.h"
#include "Formex/Geometry.h"
#include "Pictal/GCopyTrfVisitor.h"
#include "Pictal/GRep.h"
#include "Pictal/GVisitor.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ExclusionMgr.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Volumo/DLLAccess_Volumo.h"

#include <algorithm>

namespace {

// Null if the element has no stored graphics, in which case both callers stop without a result.
Owner<GRep> copyStoredGRep(const Element& element) {
    GCopyTrfVisitor copier;
    return element.getGRep() ? copyGNodeToGRep(element.getGRep(), copier) : Owner<GRep>();
}

ElementId getStyle(const DBView* view, ElementId categoryId) {
    return view->getDocument()->getStyleSettings()->getCategoryTable()->getGStyleId(categoryId, GStyleType::Projection);
}

bool showsMassZones(const DBView* view) { return !view->getExclusionMgr(0).isExcluded(getStyle(view, OST_MassZone)); }

// ---- Mass instances --------------------------------------------------------------------------------------------

constexpr int kMassesForced = 2;  // temporarily, by the user

// Nested nodes get a visitor of their own, which takes over the display code and the pointer to
// the change flag. A change at any depth therefore reaches the flag of the caller, which must
// outlive the traversal.
class MassInstVisitor : public GVisitor {
public:
    MassInstVisitor(int displayCode, bool* changed) : m_displayCode(displayCode), m_changed(changed) {}
    MassInstVisitor(const MassInstVisitor& outer, const GNode* node)
        : GVisitor(outer, node), m_displayCode(outer.m_displayCode), m_changed(outer.m_changed) {}

    int visitNested(const GNode* node) override {
        MassInstVisitor nested(*this, node);
        return kActions.run(nested, node);
    }
    int visitNode(const GNode* node) override { return kActions.run(*this, node); }

private:
    static int mark(GVisitor& visitor, const GNode* node) {
        auto& self = static_cast<MassInstVisitor&>(visitor);
        const int code = node->getDisplayCode();
        // Hidden replaces every other code, but Mass replaces only Normal. A node that is already
        // Hidden thus stays so when the target is Mass, and doesn't count as a change.
        if (code != self.m_displayCode && (self.m_displayCode == DisplayCode::Hidden || code == DisplayCode::Normal)) {
            const_cast<GNode*>(node)->setDisplayCode(self.m_displayCode);  // the visitor iterates over a copy
            *self.m_changed = true;
        }
        return node->traverseSubnodes(self);
    }
    static const GVisitorActionMap kActions;

    int m_displayCode;
    bool* m_changed;
};

// Kind7 ends the descent, Kind13 is only passed through on the way to its subnodes, and Kind27 is
// the kind whose code is changed.
const GVisitorActionMap MassInstVisitor::kActions([](GVisitorActionMap& map) {
    map.set(GNodeType::Kind7, [](GVisitor&, const GNode*) { return 0; });
    map.set(GNodeType::Kind13, [](GVisitor& visitor, const GNode* node) { return node->traverseSubnodes(visitor); });
    map.set(GNodeType::Kind27, &MassInstVisitor::mark);
});

}  // namespace

void MassInstDisplayGRep::processMassInst(const Element* element, const DBView* view, Owner<GRep>* graphics) {
    const DLLAccess_Volumo& masses = DLLAccess_Volumo::getInstance();
    if (!masses.isMassInstance(element))
        return;
    const bool isForced = element->getDocument()->getMassDisplayTemporaryOverrideType() == kMassesForced;
    if (!isForced && !masses.doesViewShowMasses(view) && !showsMassZones(view))
        return;
    // Has to be noted before the copy is made, because afterwards the two cases look the same.
    const bool isCopy = !*graphics;
    if (isCopy)
        *graphics = copyStoredGRep(*element);
    if (!*graphics)
        return;
    bool changed = false;
    MassInstVisitor visitor(isForced ? DisplayCode::Hidden : DisplayCode::Mass, &changed);
    (*graphics)->traverseSubnodes(visitor);
    if (!changed && isCopy)
        graphics->reset();
}

// ---- Masses for energy analysis --------------------------------------------------------------------------------

namespace {

constexpr int kDividedFace = 89;  // the history of the remaining region

// One object serves all solids of an element, so its two flags sum up the whole element. The
// view's settings are read once in the constructor.
class MassEAM {
public:
    MassEAM(const Element* element, const DBView* view)
        : m_element(element),
          m_exclusion(view->getExclusionMgr(0)),
          m_showsZones(showsMassZones(view)),
          m_shadeStyle(getStyle(view, OST_MassShade)) {}

    bool isWorthDrawing() const { return m_changed && m_foundVisible; }

    void process(Geometry* solid) {
        Arr<Face*> faces;
        // The faces are listed first because the next loop removes regions through the same solid,
        // which could shift the indexes.
        for (int i = 0; i < solid->getNumFaces(); ++i)
            faces.push_back(solid->getFace(i));
        for (Face* face : faces) {
            hideUnlessSeen(*face);
            removeHiddenRegions(*solid, *face);
        }
        // Edges come after the faces, since their test depends on the display codes set above. An
        // edge disappears only if neither of its faces is seen; a missing face counts as not seen,
        // so the border of a visible face stays.
        Arr<Edge*> edges;
        solid->getEdges(&edges);
        for (Edge* edge : edges)
            if (edge->isActive() && !isSeen(edge->getFace(0)) && !isSeen(edge->getFace(1)))
                edge->setDisplayCode(DisplayCode::Hidden);
    }

private:
    // While zones are shown, a face with any style other than the shade style belongs to a zone.
    // While they aren't, no face does.
    bool isOfZone(const GFace& face) const { return m_showsZones && face.getGStyleId() != m_shadeStyle; }
    bool isSeen(const GFace* face) const {
        return face && !face->isHidden() && m_exclusion.isVisible(*face) && !isOfZone(*face);
    }
    bool hideUnlessSeen(GFace& face) {
        // The view's exclusion already keeps such a face out of sight, so only zone faces need the
        // Hidden code.
        if (!m_exclusion.isVisible(face))
            return false;
        if (isOfZone(face)) {
            face.setDisplayCode(DisplayCode::Hidden);
            return false;
        }
        m_foundVisible = true;
        return true;
    }

    void removeHiddenRegions(Geometry& solid, Face& face) {
        Arr<GFace*> hidden;
        for (int i = 0; i < face.getNumRegions(); ++i)
            if (!hideUnlessSeen(*face.getRegion(i)))
                hidden.push_back(face.getRegion(i));
        if (hidden.empty())
            return;
        // The rest is the region left over after the face was divided. With 3 regions, 2 of them
        // hidden, it is removed as well, so no region remains. With 4 regions and 2 hidden, it
        // stays and its holes are closed. This has to come before the removal, as closeHoles still
        // reads the loops of the hidden regions.
        Face* rest = findDividedFace(face);
        if (rest && !hidden.contains(rest)) {
            if (face.getNumRegions() == hidden.size() + 1)
                hidden.push_back(rest);
            else
                closeHoles(hidden, rest);
        }
        for (GFace* region : hidden)
            solid.removeFace(region, false, nullptr, &face);
        m_changed = true;
        if (face.getNumRegions() > 0)
            face.setGStyleId(ElementId());
    }

    Face* findDividedFace(Face& face) const {
        for (int i = 0; i < face.getNumRegions(); ++i) {
            auto* region = asKindOf<Face>(face.getRegion(i));
            FaceHist history;
            if (region && getFaceHistForId(m_element, region->getTag(), &history) && history.getType() == kDividedFace)
                return region;
        }
        // Without such a region the hidden ones are still removed, but no holes are closed.
        return nullptr;
    }

    // Fills the holes that hidden regions leave in the rest of the face.
    static void closeHoles(const Arr<GFace*>& hidden, const Face* rest) {
        for (GFace* region : hidden) {
            const auto* face = asKindOf<Face>(region);
            // One edge is enough to find the matching loop of the rest. If the rest has no loop at
            // that edge, there is nothing to remove.
            for (int i = 0; face && i < face->getNumLoops(); ++i)
                if (const EdgeLoop* hole = face->getLoop(i)->getEdge(0)->getLoop(rest))
                    removeLoopFromFace(hole);
        }
    }

    const Element* m_element;
    const ExclusionMgr m_exclusion;
    const bool m_showsZones;
    const ElementId m_shadeStyle;
    bool m_changed = false, m_foundVisible = false;
};

// Goes down the tree until it meets a solid and changes that in place; nothing below a solid is
// searched.
void processSolids(MassEAM& masses, GNode* node) {
    if (auto* solid = asKindOf<Geometry>(node)) {
        masses.process(solid);
        return;
    }
    for (int i = 0; i < node->numSubNodes(); ++i)
        processSolids(masses, node->getSubNode(i));
}

}  // namespace

void MassInstDisplayGRep::processMassEAM(const Element* element, const DBView* view, Owner<GRep>* graphics,
                                         bool* drawn) {
    const DLLAccess_Volumo& masses = DLLAccess_Volumo::getInstance();
    if (!masses.isEnergyAnalysisElement(element))
        return;
    const bool isCopy = !*graphics;
    if (isCopy)
        *graphics = copyStoredGRep(*element);
    if (!*graphics)
        return;
    MassEAM display(element, view);
    processSolids(display, graphics->get());
    if (display.isWorthDrawing() || !isCopy)
        return;
    graphics->reset();
    // This is the only place that writes the flag and it never sets it to true, so the caller has
    // to initialize it.
    if (drawn)
        *drawn = false;
}
