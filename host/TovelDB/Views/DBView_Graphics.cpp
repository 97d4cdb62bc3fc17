// Which elements a view shows, and how.
#include "Formex/CutKeeper.h"
#include "Formex/GenericFaceFinisherBase.h"
#include "Formex/Plane.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Pictal/GFace.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GInstance.h"
#include "Pictal/GInstanceWalk.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GRep.h"
#include "Pictal/GText.h"
#include "Selvo/GRepCutVisitor.h"
#include "Selvo/GenericCutterBase.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Views/BuildingOutline.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ElementDrawer.h"
#include "TovelDB/Views/ExclusionMgr.h"
#include "TovelDB/Views/FillPatterns.h"
#include "TovelDB/Views/KeptGraphics.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/Presence.h"
#include "TovelDB/Views/RejectedViewRules.h"
#include "TovelDB/Views/SectionSeams.h"
#include "TovelDB/Views/SketchPlaneInfo.h"
#include "TovelDB/Views/StyleSettings.h"
#include "TovelDB/Views/ViewEnvironment.h"
#include "TovelDB/Views/ViewGraphics.h"
#include "TovelDB/Views/Viewer.h"

#include <algorithm>

// The contents of a project's families are visible in their components, not on their own.
static bool isContentOfComponents(const Element& element) {
    const ElementId familyId = element.getFamilyId();
    return familyId.isValid() && familyId != element.getDocument()->getOwnerFamilyId();
}

// Sheets, details and legends only show what was drawn in them. Detail families, however, are edited in such views.
static bool isPaperWithoutModel(const DBView& view) {
    return asKindOf<DBViewDrafting>(&view) && !view.getDocument()->getOwnerFamilyId().isValid();
}

// Null gives false, so getSharedGRep can pass on an element it hasn't checked. Each condition can
// only hide the element; none brings it back.
bool DBView::isElementVisible(const Element* element) const {
    if (!element || asKindOf<ElementType>(element) || isContentOfComponents(*element))
        return false;  // types are visible through their instances
    if (isPaperWithoutModel(*this) && !element->isElementViewSpecific())
        return false;
    const ElemRecAccess record(element);
    // A view-specific element passes only in the view that owns it. Without draw filters,
    // std::all_of is true and hides nothing.
    return !isCategoryHidden(element->getCategoryId()) && element->isVisible(this) &&
           (!element->isElementViewSpecific() || element->getOwnerDBViewId() == getId()) &&
           getPresence(*this, *element) == Presence::There &&
           !element->getRejectedViewRules(&record).getBit(getViewType()) &&
           std::all_of(m_drawFilters.begin(), m_drawFilters.end(),
                       [&](const DrawFilter* filter) { return filter->isShown(*element); });
}

void DBView::addDrawFilter(Owner<DrawFilter> filter) {
    preTouch();
    m_drawFilters.append(std::move(filter));
    markAtomTouched(AtomType::Param);
}

void DBView::setGraphicOverrides(const GraphicOverrides& overrides) {
    preTouch();
    m_overrides = overrides;
}

GFilterTestData DBView::initGFilterTestData(const Element* element) const {
    const auto* plan = asKindOf<DBViewPlan>(this);
    const XYZ point = plan ? XYZ(0.0, 0.0, plan->getCutPlaneElev_()) : m_origin;
    return GFilterTestData(getViewType(), &m_view, &point, false,
                           getViewDetailLevel(element ? element->getCategoryId() : ElementId()));
}

// Returns a cutter for plans, sections and 3D views with a section box. Null means that the view
// doesn't cut, as for elevations; getGraphicsCutByView then leaves the graphics whole.
Owner<GenericCutterBase> DBView::getConstCutter() const {
    if (const auto* plan = asKindOf<DBViewPlan>(this))  // getViewCondition handles the lower limit
        return Owner<GenericCutterBase>(new PlaneCutter(Plane(m_view, XYZ(0.0, 0.0, plan->getCutPlaneElev_()))));
    const auto* section = asKindOf<DBViewSection>(this);
    // The plane is moved against m_view by the setback. The second argument turns the lower bound
    // along the view axis into a distance: -30 gives 30, while a positive bound or a missing
    // viewer gives 0.
    if (section && section->getSectionViewType_() == DBViewSection::SectionOrElevation::Section)
        return Owner<GenericCutterBase>(
            new PlaneCutter(Plane(m_view, m_origin - SectionSeams::getSetback() * m_view),
                            m_viewer ? std::max(0.0, -m_viewer->getBoundOffset(2, 0)) : 0.0));
    if (!asKindOf<DBView3d>(this) || !m_viewer)
        return nullptr;
    XYZ ends[2];
    for (int end = 0; end < 2; ++end)
        for (int axis = 0; axis < 3; ++axis)
            ends[end].data()[axis] = m_viewer->getBoundOffset(axis, end);
    // One axis without extent is enough: bounds of -10 to 10, -10 to 10 and 0 to 0 give no cutter.
    for (int axis = 0; axis < 3; ++axis)
        if (ends[0].data()[axis] >= ends[1].data()[axis])
            return nullptr;  // there is no section box
    Outline box;
    box.addPoint(ends[0]);
    box.addPoint(ends[1]);
    // The bounds are measured along the view's own axes from the target position, so the transform
    // has to go with the box.
    return Owner<GenericCutterBase>(new BoxCutter(box, Trf(m_right, m_up, m_view, m_viewer->getTargetPos())));
}

Owner<GRep> copyGraphics(const SharedConst<GRep>& graphics) {
    return Owner<GRep>(graphics ? static_cast<GRep*>(graphics->deepCopy().release()) : nullptr);
}

Owner<GRep> DBView::getGRep(const Element* element) const { return copyGraphics(getSharedGRep(element)); }

// Tries the sources in order: a drawer found for the element, graphics generated for this view,
// then the element's common graphics. The result is shared; getGRep gives a copy that can be
// modified.
SharedConst<GRep> DBView::getSharedGRep(const Element* element) const {
    if (!isElementVisible(element))
        return nullptr;
    // Stays alive until the return, so both the drawer and generateGRep run within it.
    const SectionSeams::Scope seam(*this, *element);
    if (const ElementDrawer* drawer = ElementDrawer::find(*element))
        return drawer->draw(*element, *this);
    bool isVisible = true;
    SharedConst<GRep> own(const_cast<Element*>(element)->generateGRep(this, &isVisible));
    // Null from generateGRep has two meanings. With isVisible still true, the element's common
    // graphics are used; with false it is hidden, and falling back would show it again.
    return own || !isVisible ? own : element->getSharedGRep();
}

// Prefetches an element while earlier ones are being processed.
static void fetchAhead(const Element* element) {
    constexpr int size = 768;  // the size of the largest class with many elements
    // One prefetch per 64 bytes makes 12 per element. A prefetch is only a hint and doesn't fault,
    // even past the end of a smaller element.
    for (int at = 0; element && at < size; at += 64)
        __builtin_prefetch(reinterpret_cast<const char*>(element) + at);
}

std::vector<ViewGraphics> collectViewGraphics(const DBView* view) {
    std::vector<ViewGraphics> all;
    // The three keepers are declared outside the loop so that they last through all elements.
    const BuildingOutline::Keeper outlineKeeper;
    const SectionSeams::Keeper seamsKeeper;
    const CutKeeper cutKeeper;
    const ADocument* doc = view->getDocument();
    const std::vector<ElementId> ids = doc->getAllElementIds();
    for (std::size_t i = 0; i < ids.size(); ++i) {
        // Adding to i avoids the wraparound that size() - 3 would have with fewer than three ids.
        // With five ids, the first two passes fetch the fourth and fifth element.
        if (i + 3 < ids.size())
            fetchAhead(doc->getElement(ids[i + 3]));
        if (SharedConst<GRep> grep = view->getSharedGRep(doc->getElement(ids[i])))
            all.push_back({ids[i], std::move(grep)});
    }
    return all;
}

namespace {

// Compares exactly and in order, so lists of different length or planes with turned axes count as
// different and lead to another cut.
bool isSame(const Arr<Plane>& a, const Arr<Plane>& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](const Plane& one, const Plane& other) {
        return one.getNorm() == other.getNorm() && one.getOrigin() == other.getOrigin() && one.getX() == other.getX() &&
               one.getY() == other.getY();
    });
}

// The element must have graphics. The remainder is kept with them under the cutter's planes, so a
// later call with the same planes gets the same shared object instead of cutting again.
SharedConst<GRep> cutAsItIs(const Element* element, const GenericCutterBase& cutter, const DBView* view) {
    const GRep& grep = *element->getGRep();
    if (const auto kept = KeptGraphics::get(grep))
        for (const KeptGraphics::Cut& cut : kept->cuts)
            if (isSame(cut.planes, cutter.getPlanes()))
                return cut.rest;

    DummyFaceFinisher asItIs;
    const SharedConst<GRep> rest(GRepCutVisitor::cutGRep(element, cutter, asItIs, &grep, view).release());
    KeptGraphics::add(grep, &KeptGraphics::cuts, {cutter.getPlanes(), rest});
    return rest;
}

}  // namespace

// A null result must be read together with isVisible: true means that nothing was cut and the
// element's usual graphics apply, false that nothing is to be drawn. isVisible is written in every
// case, so it can't be null.
SharedConst<GRep> getGraphicsCutByView(const Element* element, const DBView* view, bool* isVisible) {
    const auto* plan = asKindOf<DBViewPlan>(view);
    // Only plans are asked for a condition. For other views, Cut lets the element go on to the
    // cutter.
    const int condition = plan ? plan->getViewCondition(element) : PlanViewCondition::Cut;
    *isVisible = condition == PlanViewCondition::Projection || condition == PlanViewCondition::Cut;
    const Owner<GenericCutterBase> cutter = view && *isVisible ? view->getConstCutter() : nullptr;
    if (!cutter || !element->getGRep() || cutter->isAllKept(*element->getGRep()))
        return nullptr;
    // Null means that nothing is left. Clearing isVisible then keeps callers from falling back to
    // the uncut graphics.
    SharedConst<GRep> rest = cutAsItIs(element, *cutter, view);
    *isVisible = bool(rest);
    return rest;
}

Owner<GRep> makeGraphicsCutByView(const Element* element, const DBView* view, bool* isVisible) {
    return copyGraphics(getGraphicsCutByView(element, view, isVisible));
}

SharedConst<GRep> drawLinesInReach(const Element& element, const DBView& view) {
    bool isVisible = true;
    const SharedConst<GRep> cut = getGraphicsCutByView(&element, &view, &isVisible);
    return cut || !isVisible ? cut : element.getSharedGRep();
}

// ---- Plans ---------------------------------------------------------------------------------------------------------

void DBViewPlan::setRangeOffsets(double bottom, double depth) {
    preTouch();
    m_bottomOffset = bottom;
    m_depthOffset = depth;
}

void DBViewPlan::setTopOffset(double aboveLevel) {
    preTouch();
    m_topOffset = aboveLevel;
}

// Floors up to a few steps lower, such as terraces, wet rooms and seating pits, with everything on them.
static bool isLowerFloorOf(const DBViewPlan& plan, const Element& element, double top) {
    constexpr double kSteps = 2.0;
    static constexpr ElementId kOnFloors[] = {
        OST_Floors,           OST_Ramps,     OST_Furniture, OST_FurnitureSystems, OST_Casework,
        OST_PlumbingFixtures, OST_Entourage, OST_Parking,   OST_Planting,         OST_SpecialityEquipment};
    // The top is a model height, not one of the reversed values of getViewCondition. With the
    // level at 10, a top at 8.5 passes, one at 8 doesn't.
    return plan.getViewType() == ViewType::FloorPlan && element.getAssocLevelId() == plan.getLevelId() &&
           top > plan.getLevelElevation_() - kSteps && isOneOf(element.getCategoryId(), kOnFloors);
}

// Ignores lines for plans, which are drawn at floor level of the family, however high the component is mounted. Only
// the vertical extent is exact; for upright components it is that of the type, which is cached.
static Outline getBoxOfBody(const GRep& grep) {
    if (const auto kept = KeptGraphics::get(grep); kept && !kept->bodies.empty())
        return kept->bodies[0];
    const kvo::Closure1<const GNode*, bool> isLine = [](const GNode* node) {
        return node->isHidden() || asKindOf<GCurve>(node) || asKindOf<GTextNode>(node);
    };
    GOutliner others(true);
    Outline body;
    for (int i = 0; i < grep.numSubNodes() && !grep.isHidden(); ++i) {
        const GNode* node = grep.getSubNode(i);
        const auto* placed = node->isHidden() ? nullptr : asKindOf<GInstance>(node);
        const XYZ up(0.0, 0.0, 1.0);
        // Upright instances are measured through the box of their type, which other instances can
        // reuse. Turning that box about the vertical can widen it, but keeps its heights. Tilting
        // it would falsify them, so tilted instances go to the outliner instead.
        if (!placed || !vecsAreParallel(placed->getTrf().mapVector(up), up)) {
            others.addGNode(node, &isLine);
        } else if (const GInstanceWalk walk(*placed); walk.getGRep()) {
            Outline ofType = getBoxOfBody(*walk.getGRep());
            ofType.transform(placed->getTrf());
            body.addOutline(ofType);
        }
    }
    // An empty body means that no upright instance contributed, so the outliner has the whole
    // result.
    if (body.isEmpty())  // only cache types, not the elements that contain them
        KeptGraphics::add(grep, &KeptGraphics::bodies, others.getOutline());
    body.addOutline(others.getOutline());
    return body;
}

// Heights are measured away from the viewer, so a ceiling plan can be treated as an inverted floor plan.
int DBViewPlan::getViewCondition(const Element* element) const {
    // Example for a floor plan with its level at 10, the cut at 14, a bottom offset of 0 and a
    // depth offset of -2: the limits become cut -14, bottom -10 and depth -8. A wall from 10 to 20
    // spans -20 to -10 and is Cut. A table from 10 to 12.5 starts at -12.5 and is Projection. A
    // slab from 8 to 9 starts at -9 and is BelowOrAbove, unless isLowerFloorOf accepts it.
    Outline box;
    if (!element || !element->getBBox(&box))
        return 0;
    const double away = m_isCeilingPlan ? 1.0 : -1.0, level = getLevelElevation_();
    const double cut = away * getCutPlaneElev_();
    const double bottom = away * (level + m_bottomOffset), depth = std::max(bottom, away * (level + m_depthOffset));
    double nearest = 0.0, farthest = 0.0;
    // Also sets nearest and farthest for the code below, so it has to run again whenever box
    // changes. An element that merely touches the cut plane isn't cut.
    const auto isCut = [&] {
        nearest = std::min(away * box.getMin().z, away * box.getMax().z);
        farthest = std::max(away * box.getMin().z, away * box.getMax().z);
        return nearest < cut - kVecTolerance && farthest > cut + kVecTolerance;
    };
    // For a component at 16 to 17 with lines at 10, the full box would span a cut at 14 although
    // the body lies above it. The body is only measured when the first test says cut; if it is
    // empty, the full box stays.
    if (isCut() && element->getGRep() && !element->isElementViewSpecific())
        if (const Outline body = getBoxOfBody(*element->getGRep()); !body.isEmpty())
            box = body;
    if (isCut())
        return PlanViewCondition::Cut;
    // The element lies between the viewer and the cut plane. In a floor plan with its level at 10
    // and a top offset of 8, the limit is -18: an element starting at 16 gives -16 and counts, one
    // starting at 19 gives -19 and doesn't.
    if (nearest < cut - kVecTolerance)
        return farthest >= away * (level + m_topOffset) ? PlanViewCondition::BelowOrAbove : 0;
    // The slabs and beams of a level end exactly there. So do the walls of the storey below, which only belong in their
    // own plan.
    const ElementId levelId = element->getAssocLevelId();
    // With the bottom at -10, such an element still gets BelowOrAbove if the depth is -8, but 0 if
    // the depth is also -10.
    if (almostEqual(nearest, bottom) && levelId.isValid() && levelId != m_levelId)
        return nearest < depth - kVecTolerance ? PlanViewCondition::BelowOrAbove : 0;
    // Comes before the depth test, so lower floors count as Projection even beyond the depth.
    if (nearest <= bottom || isLowerFloorOf(*this, *element, box.getMax().z))
        return PlanViewCondition::Projection;
    return nearest <= depth ? PlanViewCondition::BelowOrAbove : 0;
}

Err DBViewPlan::getPlanViewCutPlane_(const GRep*, bool, Plane* plane) const {
    XYZ view;
    getViewDirections(nullptr, nullptr, &view);
    return plane->setArbitraryPlane(view, XYZ(0.0, 0.0, getCutPlaneElev_()));
}

// ---- Styles and fills ----------------------------------------------------------------------------------------------

ExclusionMgr DBView::getExclusionMgr(int) const { return ExclusionMgr(this); }

// The style leads to its category, whose visibility in the view decides. An invalid style is never
// excluded.
bool ExclusionMgr::isExcluded(ElementId styleId) const {
    if (!styleId.isValid())
        return false;
    const CategoryTableInterface* categories = m_view->getDocument()->getStyleSettings()->getCategoryTable();
    return m_view->isCategoryHidden(categories->getCategoryOfGStyle(styleId));
}

bool ExclusionMgr::isVisible(const GNode& node) const { return !node.isHidden() && !isExcluded(node.getGStyleId()); }

// On false, patternId and color keep their values, so an override's own color survives the call in
// getCutPatternOverrides.
bool getCutPatternIdAndColor(const ADocument* doc, ElementId materialId, ElementId* patternId, int* color) {
    const auto* material = doc->getElementAs<MaterialElem>(materialId);
    if (!material || !material->getCutPatternId().isValid())
        return false;
    *patternId = material->getCutPatternId();
    *color = material->getColor();
    return true;
}

bool getCutPatternOverrides(const DBView* view, ElementId categoryId, ElementId* patternId, int* color,
                            ElementId* materialId) {
    const CutFill* fill = view->getGraphicOverrides().getCutFill(categoryId);
    if (!fill)
        return false;
    *patternId = fill->m_patternId;
    *color = fill->m_color;
    *materialId = fill->m_materialId;
    // An override without a pattern borrows both pattern and color from its material. If that has
    // none, the result is still true with an invalid pattern, for which applyFillPattern removes
    // the filling.
    if (!patternId->isValid())
        getCutPatternIdAndColor(view->getDocument(), *materialId, patternId, color);
    return true;
}

bool getCutPatternOverrides(const Element* element, const DBView* view, ElementId* patternId, int* color,
                            ElementId* materialId, bool) {
    return getCutPatternOverrides(view, element->getCategoryId(), patternId, color, materialId);
}

// An invalid pattern id clears the face and succeeds, while a valid id missing from the table is
// an error and changes nothing.
Err applyFillPattern(GFace* face, const ADocument* doc, ElementId patternId, int color, ElementId categoryId,
                     const FillPatternPlacerBase* placer) {
    if (!patternId.isValid()) {
        face->removeFilling();
        return Err_Success;
    }
    StyleSettings* styles = doc->getStyleSettings();
    if (!styles->getFillPatternTable()->getPattern(patternId))
        return Err_InvalidInput;
    GFilling filling;
    filling.setStyleId(styles->getCategoryTable()->getGStyleId(categoryId, GStyleType::Projection));
    filling.placeFaceHatching(nullptr, nullptr, 1.0, false, nullptr, patternId, unsigned(color), true);
    // The placer is optional and fills in the local filling, which is only copied to the face on
    // success.
    const Err err = placer ? placer->placePattern(*face, &filling) : Err_Success;
    if (err == Err_Success)
        *face->getFillingForWrite() = filling;
    return err;
}

// ---- Work plane and paper ------------------------------------------------------------------------------------------

ElementId getCurSketchPlaneIdInEnv(const ADocument* doc, const DBView* view, bool) {
    const SketchPlaneInfo* planes = getSketchPlaneInfo(doc);
    return planes && view ? planes->getCurSPId(view) : ElementId();
}

bool getSketchGridOrCalloutXVecProjection(const DBView* view, const GView*, const XYZ& direction, bool,
                                          XYZOut projected) {
    XYZ eye;
    view->getViewDirections(nullptr, nullptr, &eye);
    // Removes the part along the view direction, which has to be of unit length for this. With an
    // eye of (0, 0, 1), (3, 4, 5) becomes (3, 4, 0) and then (0.6, 0.8, 0).
    XYZ flat = direction - vecDot(direction, eye) * eye;
    // A direction parallel to the view direction has no length left; projected isn't written then.
    if (vecUnit(&flat) != Err_Success)
        return false;
    projected = flat;
    return true;
}

Trf DBViewTransformUtils::getGlobalToViewFrameTrfWithViewScale(const DBView* view) {
    XYZ right, up, eye;
    view->getViewDirections(&right, &up, &eye);
    // The axes and origin form the transform from view to model coordinates, hence the inverse.
    // Scaling follows it, so the view origin still maps to zero.
    Trf toView = Trf(right, up, eye, view->getDeprecatedViewOrigin()).invert();
    toView.scaleLeft(view->getViewScale_());
    return toView;
}
