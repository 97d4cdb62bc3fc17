#include "Graphics/FittingGraphics.h"

#include "Ductory/DLLAccess_Ductory.h"
#include "Formex/GenericFaceFinisherBase.h"
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CenterLine.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Journal.h"
#include "Pictal/GCurve.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Selvo/GRepCutVisitor.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/ConnectorManager.h"
#include "TovelDB/Helpers/DesignPropertyManager.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"

#include <cmath>
#include <numbers>

namespace {

DebugModes::DebugMode s_noCenterLines("MEPNotAddCenterLineToFitting", 5, "add center line curves to fitting GRep");

ViewDetailLevel::Enum getDetailLevel(const DBView* view, const FamilyInstance* fitting) {
    return view->getViewDetailLevel(fitting->getCategoryId());
}

bool isTrayOrConduit(ElementId category) { return category == OST_CableTrayFitting || category == OST_ConduitFitting; }

// Trays show their bends from medium detail on, conduits only at full detail.
bool showsBends(const DBView* view, const FamilyInstance* fitting) {
    const ElementId category = fitting->getCategoryId();
    const ViewDetailLevel::Enum level = getDetailLevel(view, fitting);
    return category == OST_CableTrayFitting ? level != ViewDetailLevel::Coarse
                                            : category == OST_ConduitFitting && level == ViewDetailLevel::Detailed;
}

}  // namespace

// ---- Centre lines ----------------------------------------------------------------------------------------------

namespace {
constexpr int kFirstCenterLineId = 10001;

const CenterLine* getCenterLine(const FamilyInstance& fitting) {
    const DesignPropertyManager* properties = fitting.getDesignPropertyManager();
    return properties ? fitting.Element::getADocument()->getElementAs<CenterLine>(properties->centerLineId()) : nullptr;
}
}  // namespace

bool shouldDrawFittingCenterLine(const DBView* view, const FamilyInstance* fitting) {
    if (!view || !fitting || s_noCenterLines || FYI::filePlayingIsOlderThan("2.127"))
        return false;
    const DesignPropertyManager* properties = fitting->getDesignPropertyManager();
    if (!properties || !properties->centerLineId().isValid())
        return false;
    const ElementId category = fitting->getCategoryId();
    const ViewDetailLevel::Enum level = getDetailLevel(view, fitting);
    if (category == OST_DuctFitting)
        return level != ViewDetailLevel::Coarse;
    return (category == OST_PipeFitting || category == OST_ConduitFitting) && level != ViewDetailLevel::Coarse &&
           level != ViewDetailLevel::Middle;
}

void addFittingCenterLineCurves(const DBView* view, const FamilyInstance* fitting, GGroup* graphics) {
    const CenterLine* line = view && fitting && graphics ? getCenterLine(*fitting) : nullptr;
    if (!line)
        return;
    Arr<const GCurve*> curves;
    line->getCurves(&curves);
    Owner<GGroup> group(new GGroup);
    for (int i = 0; i < curves.size(); ++i) {
        Owner<GCurve> copy = curves[i]->copy();
        copy->setTag(kFirstCenterLineId + i);
        copy->setFlags((copy->getFlags() & ~0x1C0u) | 0x24u);
        group->attachSubNode(std::move(copy));
    }
    graphics->attachSubNode(std::move(group));
}

void cutFittingCenterLines(const DBView* view, const FamilyInstance* fitting, const GenericCutterBase* cutter,
                           Owner<GRep>* graphics) {
    if (!cutter || !shouldDrawFittingCenterLine(view, fitting))
        return;
    GRep lines;
    addFittingCenterLineCurves(view, fitting, &lines);
    DummyFaceFinisher plain;
    const Owner<GRep> cut = GRepCutVisitor::cutGRep(fitting, *cutter, plain, &lines, nullptr);
    if (!cut)
        return;
    Arr<const GNode*> curves;
    const kvo::Closure1<const GNode*, int> isCurve = [](const GNode* node) {
        return asKindOf<GCurve>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
    };
    parseForGNodes(cut.get(), isCurve, &curves);
    if (curves.empty())
        return;
    Owner<GGroup> group(new GGroup);
    for (const GNode* curve : curves)
        group->attachSubNode(curve->deepCopy());
    if (!*graphics)
        graphics->reset(fitting->createBaseGRep());
    (*graphics)->attachSubNode(std::move(group));
}

// ---- Plans -----------------------------------------------------------------------------------------------------

// Until connectors exist no fitting is connected, and none has a symbol of its own.
Err generateFittingPlanSymbol(const DBView*, const FamilyInstance* fitting, GGroup*) {
    const ElementId category = fitting->getCategoryId();
    const bool isFitting = category == OST_DuctFitting || category == OST_PipeFitting || isTrayOrConduit(category);
    const bool isAccessory = category == OST_DuctAccessory || category == OST_PipeAccessory;
    return isFitting || isAccessory ? Err_NotApplicable : Err_NotExpressible;
}

Err generateAnnotationScaledFittingSymbol(const DBView* view, const FamilyInstance* fitting, GGroup* graphics) {
    return generateFittingPlanSymbol(view, fitting, graphics);
}

Err maintainElectricalAnnotationOrientation(const DBView* view, const FamilyInstance* device, Trf* trf) {
    if (!view || !device || !trf)
        return Err_InvalidInput;
    const ElementId categories[] = {OST_ElectricalFixtures, OST_TelephoneDevices,     OST_NurseCallDevices,
                                    OST_SecurityDevices,    OST_CommunicationDevices, OST_DataDevices,
                                    OST_FireAlarmDevices,   OST_LightingDevices,      OST_Sprinklers};
    const bool isPlan = view->getViewType() == ViewType::FloorPlan || view->getViewType() == ViewType::CeilingPlan;
    const FamilySymbol* type = device->getComputedSymbol();
    if (!isPlan || !device->isWorkPlaneBasedInst() || !type || !type->isMaintainElectricalAnnotationOrientation() ||
        !isOneOf(device->getCategoryId(), categories))
        return Err_NotApplicable;

    XYZ right, up, eye, normal, direction, origin;
    view->getViewDirections(&right, &up, &eye);
    device->getPlacementNormal(&normal);
    device->getRefDir(&direction);
    device->getInstanceOrigin(&origin);
    const auto turnAbout = [&](const XYZ& axis, double angle) {
        Trf turn;
        turn.setToRotationAtPoint(origin, axis, angle);
        return turn * *trf;
    };
    const auto isParallel = [](const XYZ& a, const XYZ& b) { return vecIsNull(vecCross(a, b)); };
    if (isParallel(eye, normal) && vecDot(eye, normal) > 0.0)
        return Err_NotApplicable;
    if (isParallel(eye, normal) && view->getViewType() == ViewType::CeilingPlan) {
        *trf = turnAbout(up, std::numbers::pi);
        return Err_Success;
    }
    double angle = vecAngle(eye, normal);
    if (angle > std::numbers::pi / 2)
        angle = std::numbers::pi - angle;
    const Trf tilted = turnAbout(direction, -angle);
    if (isParallel(tilted.getZ(), eye)) {
        *trf = tilted;
    } else {
        Trf onto;
        if (Trf::findRigidBodyTrf(origin, direction, normal, origin, right, eye, &onto) != Err_Success)
            return Err_NotApplicable;
        *trf = onto * *trf;
    }
    if (std::abs(std::numbers::pi / 2 - angle) <= c_vecTolerance && device->flippedX() == device->flippedY())
        *trf = turnAbout(eye, std::numbers::pi);
    return Err_Success;
}

// ---- Solids ----------------------------------------------------------------------------------------------------

bool isConnectedBendFitting(const FamilyInstance*) { return false; }  // there are no connectors yet

bool fittingDrawsOwn3dGraphics(const DBView* view, const FamilyInstance* fitting) {
    return showsBends(view, fitting) && isConnectedBendFitting(fitting);
}

void adjustFittingGeometryByConnectors(const DBView* view, const FamilyInstance* fitting, Geometry* solid) {
    if (const DLLAccess_Ductory* systems = DLLAccess_Ductory::getInstance())
        systems->adjustGeometry(view, fitting, solid);
}

void addBendFittingCutGRep(const DBView* view, const FamilyInstance* fitting, const GenericCutterBase* cutter,
                           Owner<GRep>* graphics) {
    const GRep* ofType = fitting->getGRepFromSymbol();
    if (!view || !cutter || !ofType || !showsBends(view, fitting))
        return;
    const bool isBent = isConnectedBendFitting(fitting);
    if (!isBent && fitting->getGRep() && cutter->isAllKept(*fitting->getGRep()))
        return;
    GFilterTestData section = view->initGFilterTestData(fitting);
    section.initWithData(ViewType::Section, section.getDirection(), section.getPoint(), false,
                         section.getDetailLevel());
    Arr<const Geometry*> solids;
    Arr<Trf> trfs;
    parseForGeometry(ofType, section, &solids, &trfs, fitting->getTrf());
    GRep whole;
    for (int i = 0; i < solids.size(); ++i) {
        Owner<Geometry> solid = solids[i]->copy();
        if (solid->transform(trfs[i]) == Err_Success)
            whole.attachSubNode(std::move(solid));
    }
    DummyFaceFinisher plain;
    Owner<GRep> cut = GRepCutVisitor::cutGRep(fitting, *cutter, plain, &whole, nullptr);
    if (!cut)
        return;
    Owner<GGroup> group(new GGroup);
    while (cut->numSubNodes() > 0) {
        Owner<GNode> solid = cut->detachSubNode(0);
        if (isBent)
            adjustFittingGeometryByConnectors(view, fitting, static_cast<Geometry*>(solid.get()));
        group->attachSubNode(std::move(solid));
    }
    if (!*graphics)
        graphics->reset(fitting->createBaseGRep());
    (*graphics)->attachSubNode(std::move(group));
}
