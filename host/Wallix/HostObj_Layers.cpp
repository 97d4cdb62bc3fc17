// The layers of hosts as they are drawn where a view cuts them.
#define A_SOURCE "Wallix\\HostObj_Layers"
#include "Formex/GenericFaceFinisherBase.h"
#include "Ostrel/NotBuilt.h"
#include "Ostrel/Owner.h"
#include "Pictal/GRep.h"
#include "Selvo/GRepCutVisitor.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/FillPatterns.h"
#include "Wallix/GeomJoinData.h"
#include "Wallix/VWall.h"

GRep* HostObj::generateGRep(const DBView* view, bool* visible) {
    const auto* plan = asKindOf<DBViewPlan>(view);
    const int condition = plan ? plan->getViewCondition(this) : PlanViewCondition::Cut;
    *visible = condition == PlanViewCondition::Projection || condition == PlanViewCondition::Cut;
    const Owner<GenericCutterBase> cutter = view && *visible ? view->getConstCutter() : nullptr;
    if (!cutter || !getGRep() || cutter->isAllKept(*getGRep()))
        return nullptr;
    DummyFaceFinisher asItIs;
    Owner<GRep> rest = GRepCutVisitor::cutGRep(this, *cutter, asItIs, getGRep(), view);
    *visible = bool(rest);
    return rest.release();
}

Err HostObj::createCutPatternPlacer_(const Face*, const DBView*, Owner<FillPatternPlacerBase>*) const {
    return Err_Success;
}

bool HostObj::shouldShowCompoundHostStructure_(const DBView* view) const {
    return view && getCompoundStructure_() && view->getViewDetailLevel(getCategoryId()) != ViewDetailLevel::Coarse;
}

GeomJoinData::GeomJoinData(const ControlledDocAccess&, ElementId, bool, bool, int, double) {}

Err GeomJoinData::init(const CompoundStructure&, Geometry*, const Plane*, ElementId, const GraphicOverrides*,
                       ElementId) {
    reportNotBuilt("GeomJoinData::init");
    return Err_Failure;
}

bool GeomJoinData::setCompoundStructure(const CompoundStructure&) { return false; }
Err GeomJoinData::insertFace(Owner<Face>&, int, const FillPatternPlacerBase*) { return Err_Failure; }
void GeomJoinData::setAsProfileFace(Face*) {}
void GeomJoinData::setProfileFaceEdgeTags(Face*) {}
void setLayerEdgeGStylesByFunction(const Arr<Face*>&, const Face*, Geometry*, const VWall*, const DBView*) {}
ElementId faceCutByWhichElem(const Element*, int, const void*) { return notBuilt<ElementId>("faceCutByWhichElem"); }
