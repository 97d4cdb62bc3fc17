/*
 * Assigns material, cut pattern and edge style to the faces that result from cutting an instance.
 * The finisher is handed to the cut visitor, and a short-lived CutFace does the work for each Face
 * it receives. Its steps fill in a shared Fill and run in order of precedence: a later source is
 * mostly asked only for what is still missing. If the instance is joined to a visible partner,
 * such as a column in a wall, the category, patterns and layers of the partner are used. Only the
 * last step writes the fill to the face.
 */
#include "Graphics/FamInstFaceFinisher.h"

#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/GenericFaceFinisherBase.h"
#include "Formex/Geometry.h"
#include "Graphics/FamInstGRepCutVisitor.h"
#include "Graphics/HostLayersOnCuts.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DebugMode.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/DBViewType.h"
#include "TovelDB/Views/FillPatterns.h"
#include "TovelDB/Views/GStyleElem.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/CutLayers.h"
#include "Wallix/StackedWallType.h"
#include "Wallix/VWall.h"

namespace {

// Switched on, it leaves out the see-through flag that cut faces of masses otherwise get in
// CutFace::finish().
DebugModes::DebugMode s_opaqueMasses("OpaqueCutFacesInMassing", 5, "OpaqueCutFacesInMassing");

// ---- Fill patterns ---------------------------------------------------------------------------------------------

struct Fill {
    ElementId material, pattern;
    int color = 0;
    bool isHidden = false;

    // Ignores color and isHidden, so a hidden fill without ids is empty too. Callers that look for
    // a substitute pattern must test isHidden separately.
    bool isEmpty() const { return !material.isValid() && !pattern.isValid(); }
};

// The category is that of the instance, not of its partner. One without a row, such as a
// structural column, gets OST_FillPatterns.
ElementId getDefaultCutPatternCategory(const Element& element) {
    constexpr struct {
        ElementId category, pattern;
    } kRows[] = {{OST_Walls, OST_WallsCutPattern},
                 {OST_Floors, OST_FloorsCutPattern},
                 {OST_Roofs, OST_RoofsCutPattern},
                 {OST_Ceilings, OST_CeilingsCutPattern}};
    const ElementId category = element.getCategoryId();
    for (const auto& row : kRows)
        if (row.category == category)
            return row.pattern;
    return OST_FillPatterns;
}

// The fill is passed by value because the lookup below writes to it; the caller's copy stays as it
// was.
void applyCutFill(const ADocument* doc, Face* face, Fill fill, ElementId patternCategory,
                  const FillPatternPlacerBase* placer = nullptr) {
    if (fill.material.isValid()) {
        // A pattern that was set explicitly keeps its color, and a hidden one isn't replaced by
        // that of the material. The material itself is assigned in either case.
        if (!fill.pattern.isValid() && !fill.isHidden)
            getCutPatternIdAndColor(doc, fill.material, &fill.pattern, &fill.color);
        face->setRenderStyleId(fill.material);
    }
    applyFillPattern(face, doc, fill.pattern, fill.color, patternCategory, placer);
}

// For a stacked wall, the component wall at this height.
const HostObj* getSubWallForCutFace(const HostObj* host, const DBView* view, double height) {
    const auto* wall = asKindOf<VWall>(host);
    if (!wall || !host->isStackedWall())
        return host;
    const int viewType = view->getViewType();
    const bool isPlan = viewType == ViewType::FloorPlan || viewType == ViewType::CeilingPlan;
    // The height matters only in plans, where the cut runs through one component. Other views use
    // the component that getTopOrBottomSubWall returns for 0.
    const VWall* part =
        isPlan ? StackedWallType::getSubWallAtHeight(wall, height) : StackedWallType::getTopOrBottomSubWall(wall, 0);
    // If no component is found, for instance at a height without one, the stacked wall itself is
    // used.
    return part ? part : host;
}

Owner<FillPatternPlacerBase> createCutPatternPlacerForFace(const HostObj* host, const DBView* view, const Face* face,
                                                           const Element& element) {
    XYZ point;
    face->evaluateAtCenterOfEnvelope(&point);
    // The center of the face is mapped by getTrfOfCutFaces first, because its own z isn't the
    // height that the component walls are looked up with.
    const HostObj* wall = getSubWallForCutFace(host, view, getTrfOfCutFaces(element).mapPoint(point).z);
    return wall ? createCutPatternPlacer(*wall, element) : nullptr;
}

// ---- A single cut face -----------------------------------------------------------------------------------------

class CutFace {
public:
    CutFace(const DBView* view, const Element* element, Geometry* geometry, Face* face)
        : m_view(view),
          m_element(element),
          m_geometry(geometry),
          m_face(face),
          m_category(element->getCategoryId()),
          m_isCoarse(view->getViewDetailLevel(m_category) == ViewDetailLevel::Coarse) {}

    // Settings of the view take precedence, followed by those of the category, the adjacent faces, and the type.
    void finish() {
        // Has no effect on the later steps, which fill the face of a mass like any other.
        if (m_category == OST_Mass && !s_opaqueMasses)
            m_face->setFlag(kSeeThroughCut);
        takeMaterialOfView();
        findPartner();
        // Needs the result of findPartner(), and must come before the type is asked for its
        // pattern, which would otherwise win over the view.
        if (m_isJoined)
            takeOverridesOfView();
        // Can change m_category, which styleEdges() uses to find the line style, so these two
        // can't be swapped.
        takeCategoryOfStyles();
        styleEdges();
        takeCoarsePatternOfType();
        fill();
    }

private:
    const ADocument* getDocument() const { return m_element->getDocument(); }
    const CategoryTableInterface& getCategories() const {
        return *getDocument()->getStyleSettings()->getCategoryTable();
    }

    void takeMaterialOfView() {
        const DBViewType* type = m_view->getDBViewType();
        // The id may be invalid, in which case the material is still open and the adjacent faces
        // are asked for it later.
        if (type && m_isCoarse && m_view->getViewType() == ViewType::ThreeD)
            m_fill.material = type->getPocheMatId_();
    }

    // An architectural column looks like the wall that it is in.
    void findPartner() {
        // Without a step, or with a partner that is hidden in this view, the face isn't joined and
        // keeps the settings of its own element.
        const CleanPairGStep* step = CleanPairGStep::getCleanPairStep(m_element, ElementId());
        if (!step || !m_view->isElementVisible(getDocument()->getElement(step->getWithId())))
            return;
        m_partner = getDocument()->getElement(step->getWithId());
        m_partnerCategory = m_partner ? m_partner->getCategoryId() : ElementId();
        // Structural members keep their own look even inside a wall. Their partner is recorded,
        // but every use of it in the later steps also requires m_isJoined.
        m_isJoined = m_category != OST_StructuralColumns && m_category != OST_StructuralFoundation &&
                     m_category != OST_StructuralFraming;
    }

    void takeOverridesOfView() {
        // Whether the fill is hidden depends on the category of the partner, while the overrides
        // below are looked up for the instance itself.
        if (m_view->getGraphicOverrides().isFillHidden(m_partnerCategory, GStyleType::Cut))
            m_fill.isHidden = true;
        else
            getCutPatternOverrides(m_element, m_view, &m_fill.pattern, &m_fill.color, &m_fill.material, true);
    }

    void takeCategoryOfStyles() {
        if (m_isJoined) {
            m_category = m_partnerCategory;
            const ElementId styleId = getCategories().getGStyleId(m_category, GStyleType::Projection);
            // Changes the style of the whole geometry, not just of this face.
            m_geometry->setGStyleId(styleId);
            const auto* style = getDocument()->getElementAs<GStyleElem>(styleId);
            // Kept apart from m_fill, so that it reaches only the host layers and doesn't keep
            // styleEdges() from asking the adjacent faces.
            if (!m_fill.material.isValid() && style)
                m_layerMaterial = style->getMaterialId();
        } else if (m_geometry->getGStyleId().isValid()) {
            m_category = getCategories().getCategoryOfGStyle(m_geometry->getGStyleId());
        }
    }

    void styleEdges() {
        const ElementId style = getCategories().getGStyleId(m_category, GStyleType::Cut);
        // Leaves before the adjacent faces are asked as well, so without a cut style their
        // material isn't used.
        if (!style.isValid())
            return;
        Arr<Edge*> edges;
        m_face->getEdges(&edges);
        for (Edge* edge : edges)
            edge->setGStyleId(style);
        if (!m_fill.material.isValid())
            m_fill.material = getFaceRenderStyleIdFromNeighborFaces(*m_face, false);
    }

    void takeCoarsePatternOfType() {
        const auto* instance = asKindOf<FamilyInstance>(m_element);
        const FamilySymbol* type = instance ? instance->getMasterFamilySymbol() : nullptr;
        // A pattern from the view wins over that of the type, and a hidden fill must not get one
        // again.
        if (!m_isCoarse || !type || m_fill.pattern.isValid() || m_fill.isHidden)
            return;
        unsigned color = 0;
        type->getCoarseScaleParams(&m_fill.pattern, &color);
        m_fill.color = int(color);
    }

    void fill() {
        const ElementId patterns = getDefaultCutPatternCategory(*m_element);
        // Applies to faces that aren't joined at any level of detail. Unless the view is coarse,
        // the host layers are still tried afterwards.
        if (!m_isJoined && !m_fill.isEmpty())
            applyCutFill(getDocument(), m_face, m_fill, patterns);
        const auto* host = asKindOf<HostObj>(m_partner);
        // A joined face in a fine view is treated as in a coarse one if its host doesn't show its
        // layers there.
        if (m_isCoarse || (m_isJoined && host && !host->shouldShowCompoundHostStructure_(m_view))) {
            // The pattern of the host is the last resort: a material alone is enough to skip it,
            // since applyCutFill() then derives the pattern from that material.
            if (m_isJoined && host && m_fill.isEmpty() && !m_fill.isHidden)
                findPatternOfCut(*host, *m_view, &m_fill.pattern, &m_fill.color);
            if (m_isJoined && !m_fill.isEmpty())
                applyCutFill(getDocument(), m_face, m_fill, patterns,
                             createCutPatternPlacerForFace(host, m_view, m_face, *m_element).get());
            return;
        }
        const Err err = finishCutFaceWithHostLayers(m_element, m_view, m_face, m_layerMaterial);
        // Without applicable layers, a joined face falls back on its material. A pattern or color
        // collected earlier is dropped on purpose of the new Fill, while isHidden is carried over
        // so that the pattern stays off.
        if (m_isJoined && err == Err_NotApplicable) {
            Fill ofMaterial;
            ofMaterial.material = m_fill.material;
            ofMaterial.isHidden = m_fill.isHidden;
            applyCutFill(getDocument(), m_face, ofMaterial, OST_FillPatterns);
        }
    }

    const DBView* m_view;
    const Element* m_element;
    Geometry* m_geometry;
    Face* m_face;
    // Must be declared before m_isCoarse, whose initializer reads it. m_category may later become
    // that of the partner, but m_isCoarse keeps the level of detail for the category of the
    // instance.
    ElementId m_category;
    const bool m_isCoarse;

    Fill m_fill;
    ElementId m_layerMaterial;
    const Element* m_partner = nullptr;
    ElementId m_partnerCategory;
    bool m_isJoined = false;
};

class FamInstFaceFinisher : public GenericFaceFinisherBase {
public:
    explicit FamInstFaceFinisher(const DBView* view) : m_view(view) {}
    // Faces of other kinds than Face are left unchanged.
    void finishFace(const Element* element, Geometry* geometry, GFace* face) override {
        if (auto* cut = asKindOf<Face>(face))
            CutFace(m_view, element, geometry, cut).finish();
    }
    // The caller owns the copy. It uses the same view, which must outlive both.
    GenericFaceFinisherBase* clone() const override { return new FamInstFaceFinisher(m_view); }

private:
    const DBView* m_view;
};

}  // namespace

Owner<GRep> cutGRepWithFaceFinisher(const FamilyInstance& instance, const DBView* view, const GenericCutterBase& cutter,
                                    const GRep* grep) {
    FamInstFaceFinisher finisher(view);
    return FamInstGRepCutVisitor::cutGRep(&instance, cutter, finisher, grep, view);
}
