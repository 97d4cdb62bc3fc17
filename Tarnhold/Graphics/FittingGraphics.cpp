/*
 * Builds the view-dependent graphics of duct, pipe, cable tray and conduit fittings: centre lines,
 * plan symbols of true size, symbols of constant size on paper, and cut bends. The generators
 * first test category and detail level, then collect the shown nodes of the type's graphics, copy
 * them, move the copies into the document and attach them to the caller's group, so the type's own
 * nodes stay unchanged. Err_NotApplicable means that no such symbol is wanted here,
 * Err_NotExpressible that the category isn't handled. A separate function turns the symbols of
 * electrical devices towards the viewer.
 */
#include "Graphics/FittingGraphics.h"

#include "Connectors/FamilyConnectorEnumerations.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Ductory/MEPConnectorDataModifier.h"
#include "Formex/CurveTools.h"
#include "Formex/GenericFaceFinisherBase.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/CategoryTraits.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CenterLine.h"
#include "Kernova/KernovaKinds.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Journal.h"
#include "Pictal/GCurve.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GRep.h"
#include "Selvo/GRepCutVisitor.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/DesignPropertyManager.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// When set, shouldDrawFittingCenterLine answers false. addFittingCenterLineCurves doesn't look at
// it, so callers have to ask first.
DebugModes::DebugMode s_noCenterLines("MEPNotAddCenterLineToFitting", 5, "add center line curves to fitting GRep");

// The level is that of the fitting's category, which can differ from the level of the view as a
// whole.
ViewDetailLevel::Enum getDetailLevel(const DBView* view, const FamilyInstance* fitting) {
    return view->getViewDetailLevel(fitting->getCategoryId());
}

bool isTrayOrConduit(ElementId category) { return category == OST_CableTrayFitting || category == OST_ConduitFitting; }

// Trays display bends at medium and fine detail, conduits only at fine detail.
bool showsBends(const DBView* view, const FamilyInstance* fitting) {
    const ElementId category = fitting->getCategoryId();
    const ViewDetailLevel::Enum level = getDetailLevel(view, fitting);
    return category == OST_CableTrayFitting ? level != ViewDetailLevel::Coarse
                                            : category == OST_ConduitFitting && level == ViewDetailLevel::Detailed;
}

}  // namespace

// ---- Centre lines ----------------------------------------------------------------------------------------------

namespace {
// The curves are numbered upwards from here in the order of the centre line: the first gets tag
// 10001, the third 10003.
constexpr int kFirstCenterLineId = 10001;

// Null if the fitting has no property manager or the id doesn't lead to a centre line, so callers
// must test the result.
const CenterLine* getCenterLine(const FamilyInstance& fitting) {
    const DesignPropertyManager* properties = fitting.getDesignPropertyManager();
    return properties ? fitting.getDocument()->getElementAs<CenterLine>(properties->centerLineId()) : nullptr;
}
}  // namespace

// Ducts show their centre line at medium and fine detail, pipes and conduits only at fine detail,
// and cable trays not at all. A valid id is required, but the element behind it isn't looked up
// here.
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
    OwnerArr<GCurve> curves;
    line->getCurves(*fitting, &curves);
    Owner<GGroup> group(new GGroup);
    for (int i = 0; i < curves.size(); ++i) {
        Owner<GCurve> curve = curves.release(i);
        curve->setTag(kFirstCenterLineId + i);
        // Clears the bits 0x1C0 and sets 0x24, leaving the others alone: 0x1C1 becomes 0x25.
        curve->setFlags((curve->getFlags() & ~0x1C0u) | 0x24u);
        group->attachSubNode(std::move(curve));
    }
    graphics->attachSubNode(std::move(group));
}

// Adds the parts of the centre line that the cutter leaves. The lines are built anew for this
// instead of being taken from the drawn fitting, so they can be cut apart from its solids.
void cutFittingCenterLines(const DBView* view, const FamilyInstance* fitting, const GenericCutterBase* cutter,
                           Owner<GRep>* graphics) {
    if (!cutter || !shouldDrawFittingCenterLine(view, fitting))
        return;
    GRep lines;
    addFittingCenterLineCurves(view, fitting, &lines);
    if (cutter->isAllKept(lines))
        return;  // the whole fitting is drawn
    DummyFaceFinisher plain;
    const Owner<GRep> cut = GRepCutVisitor::cutGRep(fitting, *cutter, plain, &lines, nullptr);
    Arr<GShownNode> curves;
    // Cutting may leave nested groups. Pass lets the search go on into them, Take collects the
    // curve itself.
    const kvo::Closure1<const GNode*, int> isCurve = [](const GNode* node) {
        return asKindOf<GCurve>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
    };
    parseForShownNodes(cut.get(), view->initGFilterTestData(fitting), isCurve, &curves);
    if (curves.empty())
        return;
    Owner<GGroup> group(new GGroup);
    // The found nodes belong to the cut result, which ends with this function, so copies are
    // attached.
    for (const GShownNode& curve : curves)
        group->attachSubNode(curve.m_node->deepCopy());
    // The representation is created only once there is something to put in, so graphics remains
    // null if no curve is left.
    if (!*graphics)
        graphics->reset(fitting->createBaseGRep());
    (*graphics)->attachSubNode(std::move(group));
}

// ---- Plans -----------------------------------------------------------------------------------------------------

namespace {

bool isDuctOrPipeFitting(ElementId category) { return category == OST_DuctFitting || category == OST_PipeFitting; }
bool isAccessory(ElementId category) { return category == OST_DuctAccessory || category == OST_PipeAccessory; }

// Whether the fitting is drawn in true size as a plan symbol. Trays and conduits need a connected
// elbow. Tees and crosses of ducts qualify at medium detail only, those of pipes at fine detail
// only, and so do pipe fittings in a run. A duct elbow, for example, is refused at every level.
bool hasSymbolAtThisDetail(const DBView* view, const FamilyInstance& fitting, bool isBent) {
    const ElementId category = fitting.getCategoryId();
    const int behavior = fitting.behaviorType();
    if (isTrayOrConduit(category))
        return isBent && (behavior & MEPBehaviorBits::Elbow) && showsBends(view, &fitting);
    const bool isJunction = behavior & (MEPBehaviorBits::Tee | MEPBehaviorBits::Cross);
    if (!isJunction && !((behavior & MEPBehaviorBits::InRun) && category == OST_PipeFitting))
        return false;
    return getDetailLevel(view, &fitting) ==
           (category == OST_DuctFitting ? ViewDetailLevel::Middle : ViewDetailLevel::Detailed);
}

bool hasImportedContent(const FamilySymbol& type) {
    const FamilyBase* family = type.getSymbolFamilyBase();
    // Dereferences family without a test. This holds because the return statement checks family
    // before any_of can call it.
    const auto isImport = [family](const auto& member) {
        return family->getDocument()->template getElementAs<MasterImportSymbol>(member.first) != nullptr;
    };
    return family && std::any_of(family->getContents().begin(), family->getContents().end(), isImport);
}

// Up and down both count as upright. A connector whose coordinate system can't be read counts as
// not upright.
bool runsUpright(const Connector& connector) {
    Trf frame;
    return connector.getCoordinateSystem(&frame) == Err_Success && vecsAreParallel(frame.getZ(), {0, 0, 1});
}

// Whether the edge is a smooth transition between two faces, at least one of them curved.
bool isSmoothEdge(const Edge& edge) {
    // Open edges with a face on one side only, and edges between two planar faces, are ruled out
    // before any normals are evaluated.
    const Face *one = edge.getFace(0), *other = edge.getFace(1);
    if (!one || !other || (one->isPlanar() && other->isPlanar()))
        return false;
    for (int i = 0; i <= edge.getNumInnerPnts() + 1; ++i) {
        const XYZ point = edge.getEdgePntXyz(i);
        if (std::abs(vecDot(one->getNormal(point), other->getNormal(point))) > kVecTolerance)
            return true;
    }
    return false;
}

void hideSmoothFittingEdges(const Geometry& solid) {
    // Only edges with the Normal code are changed; a code that was set to something else is
    // respected.
    for (int i = 0; i < solid.getNumEdges(); ++i)
        if (Edge* edge = solid.getEdge(i); edge->getDisplayCode() == DisplayCode::Normal && isSmoothEdge(*edge))
            edge->setDisplayCode(DisplayCode::Hidden);
}

// The result refers to nodes still owned by ofType, each with its transform and style, so it
// mustn't outlive that representation.
Arr<GShownNode> collectSolidsAndCurves(const GRep* ofType, const DBView* view, const FamilyInstance& fitting) {
    Arr<GShownNode> shown;
    const kvo::Closure1<const GNode*, int> isWanted = [](const GNode* node) {
        return asKindOf<Geometry>(node) || asKindOf<GCurve>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
    };
    parseForShownNodes(ofType, view->initGFilterTestData(&fitting), isWanted, &shown);
    return shown;
}

// A copy in the coordinates of the instance's document. Null if it can't be transformed.
Owner<GNode> copyShownNode(const GShownNode& shown, const Trf& trf) {
    Owner<GNode> copy = shown.m_node->deepCopy();
    // The right factor acts first: the node's own transform places it within the type, then trf
    // places the type in the document.
    if (copy->transform(trf * shown.m_trf) != Err_Success)
        return nullptr;
    // The copy gets the style recorded by the search, by which callers also select nodes.
    copy->setGStyleId(shown.m_gStyleId);
    return copy;
}

ElementId getStyleId(const Element& element, ElementId category) {
    return element.getDocument()->getStyleSettings()->getCategoryTable()->getGStyleId(category, GStyleType::Projection);
}

}  // namespace

// Attaches the solids of the type first, then those curves that have the fitting's own style.
// Existing content of graphics is kept.
Err generateFittingPlanSymbol(const DBView* view, const FamilyInstance* fitting, GGroup* graphics) {
    const ElementId category = fitting->getCategoryId();
    // Accessories are known but have no symbol of this kind, hence a different answer from that
    // for foreign categories below.
    if (isAccessory(category))
        return Err_NotApplicable;
    if (!isDuctOrPipeFitting(category) && !isTrayOrConduit(category))
        return Err_NotExpressible;
    const bool isBent = isConnectedBendFitting(fitting);
    if (!hasSymbolAtThisDetail(view, *fitting, isBent))
        return Err_NotApplicable;
    const ConnectorManager* connectors = fitting->getConnectorManager();
    // The first connector stands for the whole fitting, both for the profile and for the direction
    // tested below.
    const Connector* connector = connectors ? connectors->getAt(0) : nullptr;
    const auto* data = findConnectorModifier<MEPConnectorDataModifier>(connector);
    if (!data)
        return Err_Failure;
    const int behavior = fitting->behaviorType();
    const bool isRound = data->profileType() == ConnectorProfileType::Round;
    // Duct and pipe fittings need a round profile, whereas trays and conduits may have any. A
    // fitting in a run whose first connector is vertical has no symbol either.
    if ((!isRound && isDuctOrPipeFitting(category)) || ((behavior & MEPBehaviorBits::InRun) && runsUpright(*connector)))
        return Err_NotApplicable;
    const FamilySymbol* type = fitting->getComputedSymbol();
    if (!type || !type->getGRep())
        return Err_Failure;
    if (isRound && hasImportedContent(*type))
        return Err_NotApplicable;

    const Arr<GShownNode> shown = collectSolidsAndCurves(type->getGRep(), view, *fitting);
    // The group may already contain nodes from the caller, so success is measured by growth and
    // not by an empty group.
    const int numBefore = graphics->numSubNodes();
    for (const GShownNode& node : shown) {
        // Curves give null here and are skipped; they follow in the second loop, once it's certain
        // that a solid was attached. Solids that can't be transformed are left out as well.
        Owner<GNode> copy = asKindOf<Geometry>(node.m_node) ? copyShownNode(node, fitting->getTrf()) : nullptr;
        if (!copy)
            continue;
        auto* solid = static_cast<Geometry*>(copy.get());
        // Elbows keep their edges. They are adjusted to their connectors instead, provided that
        // they are connected bends.
        if (!(behavior & MEPBehaviorBits::Elbow))
            hideSmoothFittingEdges(*solid);
        else if (isBent)
            adjustFittingGeometryByConnectors(view, fitting, solid);
        graphics->attachSubNode(std::move(copy));
    }
    // Without solids no curves are added either, and an empty symbol counts as success.
    if (graphics->numSubNodes() == numBefore)
        return Err_Success;
    const ElementId style = getStyleId(*fitting, category);
    if (!style.isValid())
        return Err_Failure;
    // Curves of other styles, such as centre lines with a style of their own, are left out.
    for (const GShownNode& node : shown)
        if (asKindOf<GCurve>(node.m_node) && node.m_gStyleId == style)
            if (Owner<GNode> copy = copyShownNode(node, fitting->getTrf()))
                graphics->attachSubNode(std::move(copy));
    return Err_Success;
}

// ---- Symbols with the same size on paper in every plan -----------------------------------------------------------

bool isAnnotationDisplayed(const FamilyInstance& fitting) {
    // A missing parameter, or one that isn't an integer, counts as not displayed.
    const Owner<ParameterValue> display = fitting.getParameterValue(HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY);
    return display && display->isInteger() && display->asInteger() != 0;
}

namespace {

// Duct fittings qualify at coarse detail unless they are in a run, duct accessories at coarse
// detail. Trays and conduits qualify at each level, and what remains, pipes and their accessories,
// at every level but fine.
bool hasScaledSymbolAtThisDetail(const DBView* view, const FamilyInstance& fitting) {
    const ElementId category = fitting.getCategoryId();
    const ViewDetailLevel::Enum level = getDetailLevel(view, &fitting);
    if (category == OST_DuctFitting)
        return level == ViewDetailLevel::Coarse && !(fitting.behaviorType() & MEPBehaviorBits::InRun);
    if (category == OST_DuctAccessory)
        return level == ViewDetailLevel::Coarse;
    return isTrayOrConduit(category) || level != ViewDetailLevel::Detailed;
}

// On paper.
double getSymbolSize(const FamilyInstance& fitting) {
    // Starting value, used if the call below doesn't replace it.
    double inches = 0.125;
    const ADocument* doc = fitting.getDocument();
    DLLAccess_Ductory::getInstance().getFittingSymbolSize(doc, fitting.getCategoryId(), &inches);
    // The same size is passed in feet and in metres: 0.125 inches are about 0.0104 feet or
    // 0.003175 metres.
    return getAUnits(doc)->getUniversalUnits_(inches / 12, inches * 0.3048 / 12);
}

// An invalid id means that no node is treated as a centre line. The version test matches that in
// shouldDrawFittingCenterLine.
ElementId getCenterLineStyleId(const FamilyInstance& fitting) {
    const CenterLine* line = FYI::filePlayingIsOlderThan("2.127") ? nullptr : getCenterLine(fitting);
    return line ? getStyleId(fitting, line->getCategoryId()) : ElementId();
}

// Orientation of the connectors relative to the plan.
struct ConnectorView {
    // Set if at least one connector is unoccupied or doesn't run along the view direction. Stays
    // false only if all are occupied and point along it.
    bool isFreeOrAcross = false;
    bool isUpright = false;  // one points towards the viewer, or away
};

// Both flags gather over all physical connectors, so both can be true, as for an elbow that turns
// from vertical to horizontal in a plan. A connector without a readable coordinate system counts
// as across.
ConnectorView getConnectorView(const ConnectorManager& manager, const XYZ& eye) {
    ConnectorView view;
    Arr<Connector*> connectors;
    manager.getConnectors(&connectors, ConnectorType::MaskPhysical);
    for (const Connector* connector : connectors) {
        Trf frame;
        const bool isAlong =
            connector->getCoordinateSystem(&frame) == Err_Success && vecsAreParallel(frame.getZ(), eye);
        view.isUpright |= isAlong;
        view.isFreeOrAcross |= !isAlong || !manager.isOccupied(connector->connectorId(), ConnectorType::MaskPhysical);
    }
    return view;
}

// The position and scale of the symbol relative to the fitting.
Trf getTrfOfScaledSymbol(const FamilyInstance& fitting, const FamilyInstanceConnectorManager& connectors,
                         double halfSize, double length, bool isFreeOrAcross) {
    constexpr int kInline = 0x6030;
    Trf trf = fitting.getTrf();
    // With halfSize 0.5 and length 0.25 the symbol is doubled. Scaling from the right acts in the
    // fitting's own coordinates, so its origin stays in place. A ratio near zero is skipped, as it
    // would collapse the symbol.
    if (halfSize / length > kVecTolerance)
        trf.scaleRight(halfSize / length);
    if (fitting.getCategoryId() == OST_DuctFitting || !(fitting.behaviorType() & kInline))
        return trf;
    // Here every connector is occupied and seen end-on, so the symbol keeps the size of the
    // fitting.
    if (!isFreeOrAcross)
        return fitting.getTrf();
    // Starts from the present origin and is taken over only on success, so a failure leaves the
    // scaled symbol where the fitting is.
    XYZ origin = trf.getOrigin();
    if (connectors.getConnectorLengthToOriginAndAnnotationScaledOrigin(halfSize, &origin) == Err_Success)
        trf.setOrigin(origin);
    return trf;
}

// Projects curves onto the view plane, including those that are inclined or perpendicular to it.
void attachFlattened(Arr<Owner<GNode>>& curves, const XYZ& eye, GGroup* graphics) {
    GOutliner outliner;
    for (const Owner<GNode>& curve : curves)
        outliner.addGCurve(static_cast<const GCurve*>(curve.get()));
    // One plane for all curves, perpendicular to eye and through the lowest corner of their common
    // outline, so the flattened symbol stays together. This is why the curves are collected first
    // and not projected one by one.
    const Plane plane(eye, outliner.getOutline().getMin());
    // A curve without a projection is dropped. The others take over the graphic attributes of
    // their source, which a newly made curve lacks.
    for (const Owner<GNode>& curve : curves)
        if (Owner<GCurve> flat = projectCurveOnToPlane(static_cast<const GCurve&>(*curve), plane)) {
            flat->assignGInfo(*curve);
            graphics->attachSubNode(std::move(flat));
        }
}

}  // namespace

// Common part of the two functions below: decides whether the symbol applies and where it goes.
// trf and seen are written only on success.
static Err findScaledSymbol(const DBView* view, const FamilyInstance* fitting, Trf* trf, ConnectorView* seen) {
    const ElementId category = fitting->getCategoryId();
    if (!isDuctOrPipeFitting(category) && !isAccessory(category) && !isTrayOrConduit(category))
        return Err_NotExpressible;
    if (!isAnnotationDisplayed(*fitting) || !hasScaledSymbolAtThisDetail(view, *fitting))
        return Err_NotApplicable;
    const auto* connectors = asKindOf<FamilyInstanceConnectorManager>(fitting->getConnectorManager());
    const double length = connectors ? connectors->getConnectorLengthForAnnotationScale() : 0.0;
    const double size = getSymbolSize(*fitting);
    // Length is a divisor in getTrfOfScaledSymbol, so it has to be ruled out as zero here. The
    // style must be valid because the generator selects nodes by it.
    if (length < kVecTolerance || size < kVecTolerance || !fitting->getGRepFromSymbol() ||
        !getStyleId(*fitting, category).isValid())
        return Err_NotApplicable;
    XYZ eye;
    // Dividing by the view scale turns the size on paper into one in the model: a size of 0.01 at
    // a scale of 0.01 gives 1, of which half is passed on.
    view->getViewDirections(nullptr, nullptr, &eye);
    *seen = getConnectorView(*connectors, eye);
    *trf =
        getTrfOfScaledSymbol(*fitting, *connectors, 0.5 * size / view->getViewScale_(), length, seen->isFreeOrAcross);
    return Err_Success;
}

Err getAnnotationScaledSymbolTrf(const DBView* view, const FamilyInstance* fitting, Trf* trf) {
    ConnectorView seen;
    // A fitting that already has a symbol of true size at this detail gets no scaled one. This
    // test is made here and not in generateAnnotationScaledFittingSymbol.
    return hasSymbolAtThisDetail(view, *fitting, isConnectedBendFitting(fitting))  // with the size of the fitting
               ? Err_NotApplicable
               : findScaledSymbol(view, fitting, trf, &seen);
}

Err generateAnnotationScaledFittingSymbol(const DBView* view, const FamilyInstance* fitting, GGroup* graphics) {
    Trf trf;
    ConnectorView seen;
    // Err_Success counts as false, so this returns on every other code, before anything is
    // attached.
    if (const Err err = findScaledSymbol(view, fitting, &trf, &seen))
        return err;
    XYZ eye;
    view->getViewDirections(nullptr, nullptr, &eye);
    const ElementId style = getStyleId(*fitting, fitting->getCategoryId());
    const ElementId centerLineStyle = getCenterLineStyleId(*fitting);
    const Arr<GShownNode> shown = collectSolidsAndCurves(fitting->getGRepFromSymbol(), view, *fitting);
    Arr<Owner<GNode>> flattened;
    for (const GShownNode& node : shown) {
        // The validity test matters: two invalid ids would otherwise be equal, and nodes without a
        // style would pass as centre lines.
        const bool isCenterLine = centerLineStyle.isValid() && node.m_gStyleId == centerLineStyle;
        Owner<GNode> copy = isCenterLine || node.m_gStyleId == style ? copyShownNode(node, trf) : nullptr;
        if (!copy)
            continue;
        const bool isCurve = asKindOf<GCurve>(copy.get());
        // Seen along a connector, symbol curves may stand perpendicular to the plan, so they are
        // set aside for projection. Centre lines and solids are attached as they are.
        if (isCurve && !isCenterLine && seen.isUpright) {
            flattened.push_back(std::move(copy));
            continue;
        }
        // Changes something for centre lines only, as other curves got here by having this style.
        // The scaled symbol thus has a single curve style.
        if (isCurve)
            copy->setGStyleId(style);
        graphics->attachSubNode(std::move(copy));
    }
    if (!flattened.empty())
        attachFlattened(flattened, eye, graphics);
    return Err_Success;
}

// ---- Electrical devices ----------------------------------------------------------------------------------------

Err maintainElectricalAnnotationOrientation(const DBView* view, const FamilyInstance* device, Trf* trf) {
    if (!view || !device || !trf)
        return Err_InvalidInput;
    const bool isPlan = view->getViewType() == ViewType::FloorPlan || view->getViewType() == ViewType::CeilingPlan;
    const FamilySymbol* type = device->getComputedSymbol();
    if (!isPlan || !device->isWorkPlaneBasedInst() || !type || !type->isMaintainElectricalAnnotationOrientation() ||
        !hasTrait(device->getCategoryId(), CategoryTrait::KeepsSymbolUpright))
        return Err_NotApplicable;

    XYZ right, up, eye, normal, direction, origin;
    view->getViewDirections(&right, &up, &eye);
    device->getPlacementNormal(&normal);
    device->getRefDir(&direction);
    device->getInstanceOrigin(&origin);
    // Rotates about an axis through the device's origin, so the symbol turns in place. It reads
    // trf at the time of the call, so a later turn adds to an earlier one.
    const auto turnAbout = [&](const XYZ& axis, double angle) {
        Trf turn;
        turn.setToRotationAtPoint(origin, axis, angle);
        return turn * *trf;
    };
    // True for opposite directions as well, hence the extra sign test below.
    const auto isParallel = [](const XYZ& a, const XYZ& b) { return vecIsNull(vecCross(a, b)); };
    // The device already faces the viewer.
    if (isParallel(eye, normal) && vecDot(eye, normal) > 0.0)
        return Err_NotApplicable;
    // In a ceiling plan a device facing away is turned over by half a turn about the view's up
    // direction, which keeps up as it is.
    if (isParallel(eye, normal) && view->getViewType() == ViewType::CeilingPlan) {
        *trf = turnAbout(up, std::numbers::pi);
        return Err_Success;
    }
    double angle = vecAngle(eye, normal);
    // Reduces the angle to at most a right angle, as the tilt only has to bring the normal onto
    // the line of sight, in either direction: 120 degrees become 60.
    if (angle > std::numbers::pi / 2)
        angle = std::numbers::pi - angle;
    const Trf tilted = turnAbout(direction, -angle);
    // The tilt is kept if it brings the symbol's z axis onto the line of sight. Otherwise a rigid
    // motion is sought that maps the reference direction to the view's right and the normal to
    // eye.
    if (isParallel(tilted.getZ(), eye)) {
        *trf = tilted;
    } else {
        Trf onto;
        if (Trf::findRigidBodyTrf(origin, direction, normal, origin, right, eye, &onto) != Err_Success)
            return Err_NotApplicable;
        *trf = onto * *trf;
    }
    // For a normal lying in the plan, as with a device on a vertical wall, a further half turn
    // follows about the view direction. It's left out if exactly one of the two flips is set.
    if (std::abs(std::numbers::pi / 2 - angle) <= kVecTolerance && device->flippedX() == device->flippedY())
        *trf = turnAbout(eye, std::numbers::pi);
    return Err_Success;
}

// ---- Solids ----------------------------------------------------------------------------------------------------

bool isConnectedBendFitting(const FamilyInstance* fitting) {
    const ConnectorManager* connectors = fitting->getConnectorManager();
    if (!connectors || !isTrayOrConduit(fitting->getCategoryId()) || fitting->partType() == PartType::NotABend34 ||
        !(fitting->behaviorType() & MEPBehaviorBits::Elbow))
        return false;
    const Owner<ParameterValue> kind = fitting->getParameterValue(HYL_CABLETRAYCONDUIT_BENDORFITTING);
    if (!kind || !kind->isInteger() || kind->asInteger() != 1)
        return false;
    // One connected end is enough; connectors of types other than End are ignored.
    for (int i = 0; i < connectors->numConnectors(); ++i) {
        const Connector* connector = connectors->getAt(i);
        if (connector->connectorType() == ConnectorType::End &&
            connectors->isOccupied(connector->connectorId(), ConnectorType::MaskPhysical))
            return true;
    }
    return false;
}

// Both conditions are needed: the view has to show bends at its detail level, and the fitting has
// to be a connected one.
bool fittingDrawsOwn3dGraphics(const DBView* view, const FamilyInstance* fitting) {
    return showsBends(view, fitting) && isConnectedBendFitting(fitting);
}

// Changes the solid in place, so pass a copy and never a node that belongs to the type.
void adjustFittingGeometryByConnectors(const DBView* view, const FamilyInstance* fitting, Geometry* solid) {
    DLLAccess_Ductory::getInstance().adjustGeometry(view, fitting, solid);
}

// Cuts the type's solids for this instance and adds the result to graphics, which is created if
// it's still null. For a connected bend, each remaining solid is then adjusted to the connectors.
void addBendFittingCutGRep(const DBView* view, const FamilyInstance* fitting, const GenericCutterBase* cutter,
                           Owner<GRep>* graphics) {
    const GRep* ofType = fitting->getGRepFromSymbol();
    if (!view || !cutter || !ofType || !showsBends(view, fitting))
        return;
    const bool isBent = isConnectedBendFitting(fitting);
    // The shortcut for an uncut fitting isn't taken for connected bends, whose solids differ from
    // those of the type.
    if (!isBent && fitting->getGRep() && cutter->isAllKept(*fitting->getGRep()))
        return;
    GFilterTestData section = view->initGFilterTestData(fitting);
    // Solids are selected as for a section, whatever the type of the view. Direction, point and
    // detail level are kept from the view.
    section.initWithData(ViewType::Section, section.getDirection(), section.getPoint(), false,
                         section.getDetailLevel());
    Arr<const Geometry*> solids;
    Arr<Trf> trfs;
    // Fills two parallel lists: trfs[i] places solids[i] in the document, as the instance's
    // transform is passed in.
    parseForGeometry(ofType, section, &solids, &trfs, fitting->getTrf());
    GRep whole;
    // The copies are moved into place before cutting, because the cutter works on the whole group
    // in document coordinates. A solid that can't be transformed is left out.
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
    // Takes the first node until none is left, so ownership passes to the new group without
    // another copy.
    while (cut->numSubNodes() > 0) {
        Owner<GNode> solid = cut->detachSubNode(0);
        // The adjustment comes after the cut, so it works on the remaining pieces and not on the
        // full solid.
        if (isBent)
            adjustFittingGeometryByConnectors(view, fitting, static_cast<Geometry*>(solid.get()));
        group->attachSubNode(std::move(solid));
    }
    if (!*graphics)
        graphics->reset(fitting->createBaseGRep());
    (*graphics)->attachSubNode(std::move(group));
}
