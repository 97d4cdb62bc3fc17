// What a view shows of the elements of its document.
#define A_SOURCE "View\\DBView_Graphics"
#include "Formex/Plane.h"
#include "Ostrel/NotBuilt.h"
#include "Ostrel/Trf.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GRep.h"
#include "Selvo/GenericCutterBase.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ExclusionMgr.h"
#include "TovelDB/Views/FillPatterns.h"
#include "TovelDB/Views/SketchPlaneInfo.h"
#include "TovelDB/Views/ViewEnvironment.h"
#include "TovelDB/Views/ViewGraphics.h"

void DBView::setGraphicOverrides(const GraphicOverrides& overrides) {
    preTouch();
    m_overrides = overrides;
}

GFilterTestData DBView::initGFilterTestData(const Element* element) const {
    return GFilterTestData(getViewType(), &m_view, &m_origin, false,
                           getViewDetailLevel(element ? element->getCategoryId() : ElementId()));
}

Owner<GenericCutterBase> DBView::getConstCutter() const {
    return notBuilt<Owner<GenericCutterBase>>("DBView::getConstCutter");
}

ExclusionMgr DBView::getExclusionMgr(int) const { return ExclusionMgr(this); }

Owner<GRep> DBView::getGRep(const Element* element) const {
    if (!isElementVisible(element))
        return nullptr;
    bool isVisible = true;
    Owner<GRep> own(const_cast<Element*>(element)->generateGRep(this, &isVisible));
    if (own || !isVisible || !element->getGRep())
        return own;
    return Owner<GRep>(static_cast<GRep*>(element->getGRep()->deepCopy().release()));
}

void DBViewPlan::setRangeOffsets(double bottom, double depth) {
    preTouch();
    m_bottomOffset = bottom;
    m_depthOffset = depth;
}

int DBViewPlan::getViewCondition(const Element*) const {
    reportNotBuilt("DBViewPlan::getViewCondition");
    return PlanViewCondition::Projection;
}

Err DBViewPlan::getPlanViewCutPlane_(const GRep*, bool, Plane* plane) const {
    XYZ view;
    getViewDirections(nullptr, nullptr, &view);
    return plane->setArbitraryPlane(view, XYZ(0.0, 0.0, getCutPlaneElev_()));
}

// ---- Styles and fills: nothing is switched off or overridden yet ---------------------------------------------------

bool ExclusionMgr::isExcluded(ElementId) const { return false; }
bool ExclusionMgr::isVisible(const GNode&) const { return true; }

bool getCutPatternIdAndColor(const ADocument*, ElementId, ElementId*, int*) {
    return notBuilt<bool>("getCutPatternIdAndColor");
}
bool getCutPatternOverrides(const Element*, const DBView*, ElementId*, int*, ElementId*, bool) { return false; }
Err applyFillPattern(GFace*, const ADocument*, ElementId, int, ElementId, const FillPatternPlacerBase*) {
    return notBuilt<Err>("applyFillPattern");
}

std::vector<ViewGraphics> collectViewGraphics(const DBView* view) {
    std::vector<ViewGraphics> all;
    for (const ElementId id : view->getADocument()->getAllElementIds())
        if (Owner<GRep> grep = view->getGRep(view->getADocument()->getElement(id)))
            all.push_back({id, std::move(grep)});
    return all;
}

// ---- Where the view draws ------------------------------------------------------------------------------------------

ElementId getCurSketchPlaneIdInEnv(const ADocument* doc, const DBView* view, bool) {
    const SketchPlaneInfo* planes = getSketchPlaneInfo(doc);
    return planes && view ? planes->getCurSPId(view) : ElementId();
}

bool getSketchGridOrCalloutXVecProjection(const DBView*, const GView*, const XYZ&, bool, XYZOut) {
    return notBuilt<bool>("getSketchGridOrCalloutXVecProjection");
}

Trf DBViewTransformUtils::getGlobalToViewFrameTrfWithViewScale(const DBView*) {
    return notBuilt<Trf>("getGlobalToViewFrameTrfWithViewScale");
}
